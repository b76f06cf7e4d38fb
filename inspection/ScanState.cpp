/*
 * Gathers what a scan meets into one Finding per feature and hands them out as a list for the
 * report. The catalogue holds the fixed title, status and consequence of each feature. At the
 * first occurrence record copies them into a new Finding; afterwards it only raises the count and
 * adds samples of places and details. Callers set the location beforehand, as record files under
 * whatever it holds at that moment. Warnings are kept apart from the findings and also mark the
 * whole state as incomplete.
 */
#include "inspection/ScanState.h"

#include <algorithm>
#include <iterator>

#include "platform/base/Text.h"

namespace zerafin {
namespace {

constexpr std::size_t maximumWarnings = 30;
constexpr std::size_t maximumDetailCharacters = 180;

// The views point to string literals, which last as long as the program. Findings get copies of
// their own.
struct Feature {
    std::string_view key, title;
    CoverageStatus status;
    // Holds for the rows of the catalogue that end with the status.
    std::string_view consequence =
        "Detection alone does not validate editable import. Use Import Illustrator for a per-file "
        "path validation and omission review.";
};

constexpr auto unsupported = CoverageStatus::unsupported;
constexpr auto unassessed = CoverageStatus::unassessed;

// The keys must be distinct, since the search stops at the first match. The order of the rows has
// no effect on the report.
constexpr Feature catalogue[] = {
    {"legacy-ai", "Legacy PostScript Illustrator data", unsupported,
     "The initial importer targets PDF-compatible AI. PostScript is not executed."},
    {"private-semantics", "Illustrator-only editing semantics", unassessed,
     "Original shape kinds, boolean history, private layers, live effects and off-artboard content "
     "cannot be inferred reliably from PDF appearance."},
    {"illustrator-private-data", "Illustrator private editing data", unassessed,
     "Inventory detects the private stream. Eligible imports inspect its native guide records "
     "separately."},
    {"transparency-group", "Transparency groups", unsupported},
    {"annotations", "PDF annotations", unassessed,
     "Annotation appearance streams are outside inspection coverage."},
    {"fonts", "Font resources", unsupported,
     "Font identity is inventoried. Font availability, licensing, embedding and editable text "
     "mapping are not validated."},
    {"color-spaces", "Color spaces", unassessed},
    {"color-spaces-unassessed", "Unrecognized color-space data", unassessed},
    {"transparency", "Nonopaque paint", unassessed},
    {"blend-modes", "Blend modes", unsupported},
    {"soft-masks", "Soft masks", unassessed},
    {"overprint", "Overprint", unsupported},
    {"patterns", "Pattern resources", unassessed,
     "Pattern internals are not traversed; editable and visual support is unassessed."},
    {"shading-resources", "Gradient/shading resources", unsupported},
    {"image-resources", "Image resources", unsupported},
    {"unknown-xobject", "Unknown XObject types", unassessed},
    {"inline-images", "Inline images", unassessed},
    {"unknown-operators", "Unknown PDF operators", unassessed},
    {"path-moves", "Path subpaths", unassessed},
    {"rectangle-paths", "Rectangle path operators", unassessed},
    {"line-segments", "Straight path segments", unassessed},
    {"bezier-curves", "Cubic Bézier segments", unassessed,
     "Curves can represent ellipses or boolean output, but original shape/boolean intent is "
     "unavailable."},
    {"clipping", "Clipping paths", unassessed},
    {"transforms", "Coordinate transforms", unassessed},
    {"stroke-style", "Stroke styles", unassessed},
    {"font-selection", "Text font selections", unsupported},
    {"text", "Text drawing operations", unsupported,
     "PDF text is detected, but editable characters, paragraph structure, spacing and font mapping "
     "are not reconstructed."},
    {"shadings", "Gradient/shading drawing operations", unassessed},
    {"images", "Image/XObject drawing operations", unsupported},
    {"form-xobjects", "Form XObjects", unassessed},
    {"marked-content", "Marked content/layer tags", unassessed,
     "Tags are detected. Editable import resolves supported PDF layer names and default "
     "visibility."},
    {"painted-paths", "Painted vector paths", unassessed},
    {"compound-paths", "Compound contours", unassessed,
     "Multiple subpaths may represent holes or boolean results; original boolean history is not "
     "recoverable."},
    {"filled-paths", "Filled vector paths", unassessed},
    {"stroked-paths", "Stroked vector paths", unassessed},
    {"evenodd-fill", "Even-odd fill rules", unassessed},
};

}  // namespace

void ScanState::record(std::string_view feature, std::string_view detail) {
    // The map compares with std::less<>, so a string_view can be looked up without making a string
    // first.
    auto found = findings.find(feature);
    if (found == findings.end()) {
        // Each feature passed to record needs a row in the catalogue, which is searched only when
        // the feature first occurs. A new key must therefore be added there before anything
        // records it.
        const Feature& entry = *std::find_if(std::begin(catalogue), std::end(catalogue),
                                             [&](const Feature& f) { return f.key == feature; });
        found = findings
                    .emplace(feature, Finding{.feature = std::string(entry.key),
                                              .title = std::string(entry.title),
                                              .status = entry.status,
                                              .consequence = std::string(entry.consequence)})
                    .first;
    }

    Finding& finding = found->second;
    // Counts each occurrence, also when its place and detail are no longer kept.
    finding.count += 1;
    // Keeps the first distinct texts up to the maximum and passes over the rest. With a maximum of
    // 2, the texts A, A, B, C leave A and B, while the count is 4. The linear search is meant for
    // such short lists.
    const auto keep = [](std::vector<std::string>& texts, std::string_view text,
                         std::int64_t maximum) {
        if (std::ssize(texts) < maximum &&
            std::find(texts.begin(), texts.end(), text) == texts.end())
            texts.emplace_back(text);
    };
    keep(finding.locations, location, limits.maximumLocations);
    // Details are shortened before they are compared, so two that agree in their first 180
    // characters are kept as one.
    if (!detail.empty())
        keep(finding.details, firstCharacters(detail, maximumDetailCharacters),
             limits.maximumDetails);
}

void ScanState::warn(std::string_view text) {
    // Comes before the checks on the list: a warning that is a repetition, or one too many after
    // 30, still makes the report incomplete.
    complete = false;
    if (warnings.size() < maximumWarnings &&
        std::find(warnings.begin(), warnings.end(), text) == warnings.end())
        warnings.emplace_back(text);
}

// The map sorts by key, so the list is alphabetical by feature ("annotations" before "fonts"),
// whatever the order of discovery. The findings are copied and the state can go on recording.
std::vector<Finding> ScanState::reportFindings() const {
    std::vector<Finding> list;
    for (const auto& [feature, finding] : findings) list.push_back(finding);
    return list;
}

}  // namespace zerafin
