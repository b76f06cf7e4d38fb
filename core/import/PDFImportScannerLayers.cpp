/*
 * Keeps a stack of marked-content scopes and puts finished objects on the layers that these scopes
 * name. A new scope starts as a copy of the one around it, so a hidden layer goes on hiding what
 * is nested inside, and closing a scope is a mere pop. applyOptionalContent adds a layer's group
 * to a scope, and appendObject later turns the groups of the innermost scope into a layer ID.
 */
#include <algorithm>

#include "core/import/PDFImportScanner.h"

// Marked content: the source's layers, and text that stands for other text.
namespace zerafin {

namespace {

constexpr std::size_t maximumScopes = 128;
constexpr std::string_view layerLimitIssue =
    "Some PDF layers exceeded the per-artboard layer limit and were omitted.";

}  // namespace

// Gives a copy, which callers may change before they push it. Outside marked content it is the
// default scope.
PDFImportScanner::MarkedContent PDFImportScanner::currentMarkedContent() const {
    return markedContent.empty() ? MarkedContent() : markedContent.back();
}

void PDFImportScanner::beginMarkedContentWithProperties(std::string_view) {
    // Operands are popped from the last to the first, so the properties come before the tag.
    PDFObject properties = scanner->popObject();
    const auto tag = scanner->popName();
    // Its end must find a scope of its own, or it would close the one around it.
    const MarkedContent unresolved{.actualText = true, .canImport = false};
    if (markedContent.size() >= maximumScopes) {
        refuseState("Marked-content nesting exceeds text import limits.");
        return stopScan();
    }
    if (properties.isNull() || !tag) {
        markedContent.push_back(unresolved);
        return refuseState("Unresolved marked content.");
    }

    const bool isLayer = tag == "OC";
    // A name stands for an entry in the Properties resources; a dictionary written in place is
    // used as it is.
    if (const auto name = properties.name()) {
        properties = scanner->content().resource("Properties", *name);
        if (properties.isNull()) {
            markedContent.push_back(unresolved);
            return isLayer ? addIssue("Optional content with unresolved properties was omitted.")
                           : refuseState(
                                 "Unresolved marked-content properties prevent reliable text "
                                 "semantics.");
        }
    }
    if (!properties.isDictionary()) {
        markedContent.push_back(unresolved);
        return isLayer ? addIssue("Optional content with invalid properties was omitted.")
                       : refuseState(
                             "Invalid marked-content properties prevent reliable text semantics.");
    }
    MarkedContent scope = currentMarkedContent();
    // A scope can add the mark but not take back the one it inherits.
    scope.actualText |= !properties["ActualText"].isNull();
    if (isLayer) applyOptionalContent(properties, scope);
    markedContent.push_back(std::move(scope));
}

void PDFImportScanner::beginMarkedContent(std::string_view) {
    if (markedContent.size() >= maximumScopes) {
        state.unavailable = true;
        return stopScan();
    }
    markedContent.push_back(currentMarkedContent());
}

void PDFImportScanner::endMarkedContent(std::string_view) {
    // Within a form drawn inside two open scopes the base depth is 2, so an end operator that
    // finds just those two is refused and doesn't close the caller's.
    if (markedContent.size() <= markedBaseDepth)
        return refuseState("Unbalanced marked-content scope.");
    markedContent.pop_back();
}

void PDFImportScanner::applyOptionalContent(const PDFObject& dictionary, MarkedContent& scope) {
    if (!scope.canImport) return;
    const auto group = visibility.find(dictionary);
    if (group == visibility.end()) {
        scope.canImport = false;
        return addIssue("Optional content with unresolved or conditional visibility was omitted.");
    }
    // A layer nested in itself adds no second level.
    if (std::ranges::count(scope.groups, group->second) > 0) return;
    if (!scope.groups.empty()) hasNestedGroups = true;
    scope.groups.push_back(group->second);
    // Asked only to report the limit early. appendObject asks again for the object's layer and
    // drops the object if there is none.
    if (!importedLayers.layerID(scope.groups, false)) reportLayerLimit();
}

void PDFImportScanner::reportLayerLimit() {
    if (!std::exchange(reportedLayerLimit, true)) addIssue(layerLimitIssue);
}

bool PDFImportScanner::appendObject(DrawingObject object) {
    const auto layerID = importedLayers.layerID(currentMarkedContent().groups, true);
    if (!layerID) {
        reportLayerLimit();
        return false;
    }
    // The vertices are counted before the check, and the object is stored only after it, so one
    // that goes over the budget stays out and ends the scan.
    vertices += object.geometry.vertices().size();
    if (isOverBudget()) {
        stopOverBudget();
        return false;
    }
    object.artboardID = board.id;
    object.layerID = *layerID;
    objects.push_back(std::move(object));
    return true;
}

}  // namespace zerafin
