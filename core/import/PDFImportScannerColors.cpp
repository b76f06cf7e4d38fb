/*
 * Keeps the colour and compositing part of the graphics state, and decides which paints a page
 * group admits. Colour operators write to the fill or stroke channel, each of which can be
 * unavailable alone, while a bad operand or an unsupported state dictionary makes the whole state
 * unavailable. The gs operator runs each entry through applyStateEntry, which applies it or
 * returns the words of a refusal. analysePageGroup has to run before the scan: it sets the blend
 * space and CMYK profile that checkPaintContext then measures paints against.
 */
#include "core/import/ImportedGeometry.h"
#include "core/import/PDFImportScanner.h"
#include "core/import/PreservedPageGroup.h"

// Colours, the extended graphics state, and the page's own transparency group.
namespace zerafin {

namespace {

constexpr std::size_t maximumStateEntries = 64;

// Entries of which only one value leaves the appearance to us.
struct FixedEntry {
    std::string_view key;
    bool value;
    std::string_view refusal, feature;
};
constexpr FixedEntry fixedEntries[] = {
    {"OP", false, "overprint", "overprint"},
    {"op", false, "overprint", "overprint"},
    {"AIS", false, "alpha-is-shape compositing", ""},
    {"TK", true, "non-knockout text compositing", ""},
};

}  // namespace

// The name must not be empty. The result refers into the current state, so what is written through
// it is saved by q and undone by Q.
PDFPaintState::Channel& PDFImportScanner::channel(std::string_view name) {
    return name[0] >= 'A' && name[0] <= 'Z' ? state.stroke : state.fill;
}

void PDFImportScanner::setDeviceColor(std::string_view name) {
    // Setting bit 0x20 makes an ASCII capital small: RG and rg both give r, G gives g. What is
    // neither g nor r is taken as CMYK.
    const char kind = name[0] | 0x20;
    const std::string spaceName = kind == 'g'   ? "DeviceGray"
                                  : kind == 'r' ? "DeviceRGB"
                                                : "DeviceCMYK";
    const auto components = popNumbers(kind == 'g' ? 1 : kind == 'r' ? 3 : 4);
    if (!components) return;

    auto& target = channel(name);
    const auto space = PDFImportColorSpace::lookUp(spaceName, scanner->content(), colors);
    const auto color = space ? space->color(*components, 1) : std::nullopt;
    recordCoverage("color-spaces", color.has_value());
    // An unsupported colour closes this channel only and leaves its old color and space in place;
    // the next valid device colour opens it again.
    target.available = color.has_value();
    if (color) {
        if (space->note) addNote(*space->note);
        target.color = *color;
        target.space = *space;
    } else {
        target.failure =
            "unsupported or invalid " + spaceName + (kind == 'k' ? ": " + colors.cmykNote : "");
    }
}

void PDFImportScanner::setColorSpace(std::string_view name) {
    const auto spaceName = scanner->popName();
    if (!spaceName) return void(state.unavailable = true);

    auto& target = channel(name);
    const auto space = PDFImportColorSpace::lookUp(*spaceName, scanner->content(), colors);
    target.available = space.has_value();
    target.failure =
        "color space /" + *spaceName + " (including unsupported pattern/spot/calibrated colors)";
    if (space) {
        std::vector<double> lowest;
        for (const auto& range : space->ranges) lowest.push_back(range.lower);
        target.space = *space;
        if (const auto color = space->color(lowest, 1)) target.color = *color;
        if (space->note) addNote(*space->note);
    }
    recordCoverage("color-spaces", space.has_value());
}

void PDFImportScanner::setColor(std::string_view name) {
    auto& target = channel(name);
    // After a refused space, target.space is still the earlier one. With RGB before it, /P1 scn
    // would ask for three numbers, fail, and make the whole state unavailable instead of this
    // channel.
    if (!target.available) return;
    const auto components = popNumbers(static_cast<int>(target.space.ranges.size()));
    if (!components) return;
    if (const auto color = target.space.color(*components, 1)) target.color = *color;
}

void PDFImportScanner::applyExtGState(std::string_view) {
    const auto name = scanner->popName();
    const PDFObject dictionary =
        name ? scanner->content().resource("ExtGState", *name) : PDFObject();
    if (!dictionary.isDictionary()) return refuseState("Unresolved graphics state.");

    std::set<std::string> refusals;
    // One entry more than allowed is asked for, so 65 returned entries show an excess without
    // reading the rest. The first 64 are still applied.
    auto entries = dictionary.entries(maximumStateEntries + 1);
    if (entries.size() > maximumStateEntries) {
        refusals.insert("excessive extended graphics-state keys");
        entries.pop_back();
    }
    for (const auto& [key, value] : entries)
        if (auto refusal = applyStateEntry(key, value); !refusal.empty())
            refusals.insert(std::move(refusal));
    if (refusals.empty()) return;

    // A supported blend mode alone has returned above. Beside another refusal its paints are lost
    // too, so it is named: Multiply with overprint gives "blend mode Multiply, overprint", in the
    // order of the set.
    if (state.blendMode != ArtworkBlendMode::normal) {
        refusals.insert("blend mode " + displayWords(state.blendMode));
        recordCoverage("blend-modes", false);
    }
    std::string joined;
    for (const auto& refusal : refusals) joined += (joined.empty() ? "" : ", ") + refusal;
    refuseState("Unsupported " + joined + "; dependent paint requires preserved appearance.");
    recordOutcome("unsupported compositing/state", CoverageStatus::unsupported, joined);
}

// What speaks against the entry, or nothing.
std::string PDFImportScanner::applyStateEntry(std::string_view key, const PDFObject& value) {
    if (key == "Type") return {};
    if (key == "ca") return applyAlpha(state.fill.alpha, value);
    if (key == "CA") return applyAlpha(state.stroke.alpha, value);
    if (key == "BM") return applyBlendMode(value);
    if (key == "RI") return value.name() == "RelativeColorimetric" ? "" : "rendering intent";
    // The overprint mode matters only with overprint on, which the table refuses, so 0 and 1 both
    // pass.
    if (key == "OPM") return value.integer() && *value.integer() < 2 ? "" : "overprint mode";
    if (key == "SMask") {
        if (value.name() == "None") return {};
        recordCoverage("soft-masks", false);
        return "soft mask";
    }
    for (const auto& fixed : fixedEntries) {
        if (key != fixed.key) continue;
        if (value.boolean() == fixed.value) return {};
        if (!fixed.feature.empty()) recordCoverage(fixed.feature, false);
        return std::string(fixed.refusal);
    }
    const std::string invalid = "invalid " + std::string(key);
    // Tests that a boolean is present, not that it is true, so SA false passes too.
    if (key == "SA") return value.boolean() ? "" : invalid;
    if (key == "LW" || key == "ML" || key == "LC" || key == "LJ") {
        const bool isApplied = applyLineParameter(key, value);
        recordCoverage("stroke-style", isApplied);
        return isApplied ? "" : invalid;
    }
    // An unlisted key is refused, not ignored: FL, for example, makes the state unavailable,
    // though entries accepted beside it stay applied.
    return "extended graphics-state /" + std::string(key);
}

std::string PDFImportScanner::applyAlpha(double& alpha, const PDFObject& value) {
    const auto number = value.number();
    if (!number || !(*number >= 0 && *number <= 1)) return "invalid paint alpha";
    alpha = *number;
    if (alpha != 1)
        recordOutcome(
            "paint transparency", CoverageStatus::supported,
            "Independent PDF fill/stroke alpha retained per paint, with Normal compositing.");
    return {};
}

// PDF also allows an array of modes here. It has no name, so it is refused as array/unknown and
// the mode in force stays.
std::string PDFImportScanner::applyBlendMode(const PDFObject& value) {
    const auto name = value.name();
    for (const auto& [mode, text] : artworkBlendModeTexts) {
        std::string pdfName = displayWords(mode);  // "ColorBurn"
        std::erase(pdfName, ' ');
        if (name != pdfName) continue;
        state.blendMode = mode;
        return {};
    }
    recordCoverage("blend-modes", false);
    return "blend mode " + name.value_or("array/unknown");
}

bool PDFImportScanner::applyLineParameter(std::string_view key, const PDFObject& value) {
    if (key == "LC" || key == "LJ") {
        const auto style = value.integer();
        if (!style || *style < 0 || *style > 2) return false;
        if (key == "LC")
            state.cap = lineCap(static_cast<int>(*style));
        else
            state.join = lineJoin(static_cast<int>(*style));
        return true;
    }
    const auto number = value.number();
    // Zero width is PDF's thinnest line, whereas a miter limit under 1 has no meaning, as the
    // miter is at least as long as the line is wide.
    const double least = key == "LW" ? 0 : 1;
    if (!number || !(*number >= least && *number <= 1e7)) return false;
    (key == "LW" ? state.width : state.miter) = *number;
    return true;
}

void PDFImportScanner::analysePageGroup(const PDFObject& pageDictionary,
                                        const ContentStream& content,
                                        const std::optional<PreservedPDF>& candidate) {
    const PDFObject group = pageDictionary["Group"], isolated = group["I"], knockout = group["K"];
    const bool isPlain = group["S"].name() == "Transparency" &&
                         (isolated.isNull() || isolated.boolean()) &&
                         (knockout.isNull() || knockout.boolean() == false);
    const auto space =
        isPlain ? PDFImportColorSpace::parse(group["CS"], content, colors) : std::nullopt;
    // PDF bars Lab as a blending space. Refusing before the scan marks the lowest state, so each q
    // copies the mark and its Q doesn't lift it.
    if (!space || space->space == SourceColor::Space::lab) {
        recordCoverage("transparency-group", false);
        return refuseState(
            "Page transparency groups with unsupported blending require preserved PDF appearance.");
    }

    pageBlendSpace = space;
    if (space->space == SourceColor::Space::iccCMYK && space->profile) {
        // A match here sets cmykBlendingProfile, and with it checkPaintContext admits alpha below
        // 1. Otherwise the page's CMYK paints need full opacity.
        if (candidate && preservedPageHasMatchingCMYKGroup(*candidate, *space->profile)) {
            groupPreview = SourceColor::PreviewEncoding::pdfCMYKGroup;
            cmykBlendingProfile = space->profile;
            addNote(
                "Editable CMYK paints use the page’s embedded profile and Quartz "
                "transparency-group preview.");
        } else {
            addNote(
                "CMYK source inks and profile were retained with direct color conversion. A "
                "matching composited page-group preview was not established.");
        }
    }

    // Gives both channels black before any colour operator. Without a usable DeviceGray they are
    // closed until one succeeds.
    const double black[] = {0};
    const auto gray = PDFImportColorSpace::lookUp("DeviceGray", content, colors);
    const auto color = gray ? gray->color(black, 1) : std::nullopt;
    for (auto* target : {&state.fill, &state.stroke}) {
        target->available = color.has_value();
        if (!color) continue;
        target->color = *color;
        target->space = *gray;
    }
}

bool PDFImportScanner::checkPaintContext(SourceColor::Space space,
                                         const std::optional<Data>& profile, double alpha) {
    // Without a page group everything passes. Within one, space and profile must both match; in an
    // RGB group even matching paint of alpha 0.5 is left out, since transparency needs the CMYK
    // profile.
    const bool isAdmitted =
        !pageBlendSpace || ((alpha == 1 || cmykBlendingProfile) && space == pageBlendSpace->space &&
                            profile == pageBlendSpace->profile);
    if (alpha != 1) recordCoverage("transparency", isAdmitted);
    if (pageBlendSpace) recordCoverage("transparency-group", isAdmitted);
    if (!isAdmitted) {
        if (state.blendMode != ArtworkBlendMode::normal) recordCoverage("blend-modes", false);
        addIssue(
            "Paint with transparency or a different color space in the page group was omitted.");
    }
    return isAdmitted;
}

}  // namespace zerafin
