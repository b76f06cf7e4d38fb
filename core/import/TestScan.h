/*
 * Scans the first page of a PDF given as a string and turns the result into plain values and short
 * texts that tests can compare. scanPage sets up the scanner with the document's colours and
 * optional content, runs it and moves its results into a PageScan. The artwork method then
 * describes each object on one line, in the order in which the scan left them.
 */
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "core/import/PDFImportScanner.h"
#include "core/import/PreservedPage.h"
#include "platform/pdf/TestPDF.h"

// The first page of a small PDF file, scanned as the importer does it.
namespace zerafin::test {

struct PageScan {
    bool isComplete = false;
    std::vector<DrawingObject> objects;
    std::vector<std::string> issues, notes;
    std::vector<ImportOutcome> outcomes;
    std::map<std::string, bool> coverage;
    std::set<std::string> supportedCoverage;
    std::vector<DrawingLayer> layers;
    std::optional<Data> cmykBlendingProfile;

    std::vector<std::string> artwork() const;  // what the objects look like, for comparisons
    std::vector<std::string> outcomeFeatures() const {
        std::vector<std::string> features;
        for (const auto& outcome : outcomes) features.push_back(outcome.feature);
        return features;
    }
};

inline PageScan scanPage(const std::string& pdf) {
    const auto document = PDFDocument::open(Data(std::string_view(pdf)));
    // A file that can't be opened or has no pages gives a default scan, which tests can tell by
    // isComplete being false.
    if (!document || document->pageCount() == 0) return {};
    const PDFPage page = *document->page(1);
    const Size size = page.cropBox().size();
    const Artboard board{.id = UUID::random(), .bounds = {0, 0, size.width, size.height}};
    const auto optionalContent = PDFOptionalContent::read(document->catalog());
    const auto groups = optionalContent ? optionalContent->groups : PDFOptionalContent::Groups();
    const DocumentColors colors = PDFImportColorSpace::outputIntentProfile(*document);

    // The transform turns PDF's upward y into the artboard's downward y: on a page 100 high, y 100
    // becomes 0 and y 0 becomes 100.
    PDFImportScanner scanner(board, 1, size, {1, 0, 0, -1, 0, size.height}, colors, groups);
    const ContentStream content = ContentStream::ofPage(page, 32 << 20);
    // The page group is analysed before the scan, and the preserved page is made only when there
    // is a group.
    if (!page.dictionary()["Group"].isNull())
        scanner.analysePageGroup(page.dictionary(), content, preservedPage(page, size));
    const bool isComplete = scanner.scan(content);
    // This must come after the scan and before the results are moved out below, which leaves the
    // scanner's own members unusable.
    scanner.finishScan();
    return {.isComplete = isComplete,
            .objects = std::move(scanner.objects),
            .issues = std::move(scanner.issues),
            .notes = std::move(scanner.notes),
            .outcomes = std::move(scanner.outcomes),
            .coverage = std::move(scanner.coverage),
            .supportedCoverage = std::move(scanner.supportedCoverage),
            .layers = scanner.importedLayers.layers(),
            .cmykBlendingProfile = std::move(scanner.cmykBlendingProfile)};
}

// "0 50 100 50 ×2 sRGB 0 0 0 /0.5 multiply": the box on the artboard, the contours if there are
// several, the colour, and its alpha and the blend mode if they aren't the usual ones. Text stands
// in place of the contours.
inline std::string describe(const DrawingObject& object) {
    std::ostringstream text;
    const Rect box = object.bounds();
    // Adding 0.0 turns a negative zero into a plain one, which would otherwise print as "-0" and
    // break comparisons.
    text << box.minX() + 0.0 << ' ' << box.minY() + 0.0 << ' ' << box.width << ' ' << box.height;
    // A compound path without contours is marked too, as ×0. Only exactly one contour goes
    // unmentioned.
    if (const auto* compound = object.geometry.as<CompoundPath>();
        compound && compound->contours.size() != 1)
        text << " ×" << compound->contours.size();
    if (const auto* native = object.geometry.as<NativeText>())
        text << " \"" << native->string() << '"';
    // A fill that is neither solid nor a gradient adds nothing to the text.
    if (const auto* solid = object.appearance.fill.solid()) {
        text << ' ' << title(solid->color.space);
        for (const double component : solid->color.components) text << ' ' << component;
        if (solid->color.alpha != 1) text << " /" << solid->color.alpha;
    } else if (object.appearance.fill.gradient()) {
        text << " gradient";
    }
    if (object.appearance.storedBlendMode)
        text << ' ' << rawValue(*object.appearance.storedBlendMode);
    return text.str();
}

inline std::vector<std::string> PageScan::artwork() const {
    std::vector<std::string> descriptions;
    for (const auto& object : objects) descriptions.push_back(describe(object));
    return descriptions;
}

}  // namespace zerafin::test
