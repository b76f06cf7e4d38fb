/*
 * Lists what a page or a resource dictionary declares and files it in the shared ScanState, which
 * carries the findings, the location and the budget; the inspecting functions return nothing.
 * inventoryResources goes through a table of categories and hands each entry to the function
 * beside its name. That function looks at the entry's dictionary, records features and warns where
 * content stays unread. inspectPrivateData covers the page's own entries and spends none of the
 * resource budget.
 */
#include "inspection/ResourceInventory.h"

#include <algorithm>

#include "platform/base/NumberText.h"
#include "platform/base/Text.h"

namespace zerafin::PDFInspector {
namespace {

void inspectFont(const PDFObject& font, ScanState& state) {
    if (!font.isDictionary()) return;
    const PDFObject descriptor = font["FontDescriptor"];
    // One of the three keys is enough. The program itself isn't read, so the detail says no more
    // than "declared".
    const bool hasProgram = !descriptor["FontFile"].isNull() || !descriptor["FontFile2"].isNull() ||
                            !descriptor["FontFile3"].isNull();
    state.record("fonts", nameValue(font, "BaseFont").value_or("unnamed font") + " (" +
                              nameValue(font, "Subtype").value_or("unknown type") +
                              "; embedded program " + (hasProgram ? "declared" : "not confirmed") +
                              "; ToUnicode " + (font["ToUnicode"].isNull() ? "absent" : "present") +
                              ")");
}

void inspectPattern(const PDFObject&, ScanState& state) {
    state.record("patterns");
    state.warn("Pattern content was not traversed.");
}

void inspectShading(const PDFObject&, ScanState& state) {
    state.record("shading-resources");
}

// Forms are inventoried where the content draws them.
void inspectXObject(const PDFObject& object, ScanState& state) {
    if (!object.isStream()) return;
    const PDFObject dictionary = object.streamDictionary();
    const auto subtype = nameValue(dictionary, "Subtype");
    if (subtype == "Image") {
        // A width or height that is missing or no integer is shown as 0.
        const auto size = [&](const char* key) {
            return std::to_string(dictionary[key].integer().value_or(0));
        };
        // A missing subtype equals neither name, so such an object ends up among the unknown ones
        // below.
        state.record("image-resources",
                     size("Width") + " × " + size("Height") + "; image pixels are not decoded");
    } else if (subtype != "Form") {
        state.record("unknown-xobject");
        state.warn("Unknown XObject content was not traversed.");
    }
}

// The inspecting functions share one signature, even those that ignore the object, so that a new
// category needs only a row here.
constexpr struct {
    std::string_view name;
    void (*inspect)(const PDFObject&, ScanState&);
} categories[] = {
    {"Font", inspectFont},           {"ColorSpace", inspectColorSpaces},
    {"ExtGState", inspectExtGState}, {"Pattern", inspectPattern},
    {"Shading", inspectShading},     {"XObject", inspectXObject},
};

}  // namespace

std::optional<std::string> nameValue(const PDFObject& dictionary, std::string_view key) {
    const auto name = dictionary[key].name();
    return name ? std::optional(std::string(firstCharacters(*name, 120))) : std::nullopt;
}

void inspectPrivateData(const PDFObject& page, ScanState& state) {
    if (page["PieceInfo"]["Illustrator"].isDictionary()) {
        state.hasPrivateData = true;
        state.record("illustrator-private-data");
    }
    // A group without a name under S is still counted; its empty detail is not kept.
    if (const PDFObject group = page["Group"]; group.isDictionary())
        state.record("transparency-group", nameValue(group, "S").value_or(""));
    if (page["Annots"].isArray()) {
        state.record("annotations");
        state.warn("Annotation appearance content was not traversed.");
    }
}

void inventoryResources(const PDFObject& resources, ScanState& state) {
    for (const auto& category : categories) {
        // What is left of the budget, which all calls with the same state share. It never goes
        // below 0, as the difference becomes an unsigned size.
        const std::size_t room =
            std::max<std::int64_t>(state.limits.maximumResources - state.resources, 0);
        // Asking for one entry too many shows whether something is left over. With a limit of 100
        // and 98 used, room is 2 and 3 are requested: a third entry is dropped and reported, while
        // exactly 2 pass without a warning.
        auto entries = resources[category.name].entries(room + 1);
        if (entries.size() > room) {
            entries.pop_back();
            state.warn("Resource inventory limit reached.");
            state.exhausted = true;
        }
        for (const auto& [key, object] : entries) {
            state.resources += 1;
            // Must live until the inspection of this entry is over, so that its findings are filed
            // under the entry's name; the end of the iteration takes the step off again.
            const ScanLocation location(state, "/resource " + std::string(category.name) + "/" +
                                                   std::string(firstCharacters(key, 80)));
            category.inspect(object, state);
        }
    }
}

void inspectColorSpaces(const PDFObject& colorSpace, ScanState& state) {
    // An array names its family in the first element, as in [/ICCBased stream]; a simple color
    // space is just the name. An array that doesn't start with a name is recorded as unassessed.
    const auto family = colorSpace.isArray() ? colorSpace[0].name() : colorSpace.name();
    if (family)
        state.record("color-spaces", *family);
    else if (colorSpace.isArray())
        state.record("color-spaces-unassessed");
}

void inspectExtGState(const PDFObject& graphicsState, ScanState& state) {
    const auto inspectAlpha = [&](const char* key, const char* title) {
        // A missing alpha counts as 1, which is opaque and leaves no finding.
        const double alpha = graphicsState[key].number().value_or(1);
        if (alpha != 1) state.record("transparency", title + numberText(alpha));
    };
    inspectAlpha("ca", "fill alpha ");
    inspectAlpha("CA", "stroke alpha ");

    if (const auto mode = nameValue(graphicsState, "BM"); mode && mode != "Normal")
        state.record("blend-modes", *mode);
    if (graphicsState["SMask"].isDictionary()) {
        state.record("soft-masks");
        state.warn("Soft-mask internals were not traversed.");
    }
    // Strokes and fills have separate keys, but both together still make one occurrence.
    if (graphicsState["OP"].boolean() == true || graphicsState["op"].boolean() == true)
        state.record("overprint");
}

}  // namespace zerafin::PDFInspector
