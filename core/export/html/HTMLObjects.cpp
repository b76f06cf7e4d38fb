// How a single object becomes a part of the page.

#include <utility>

#include "core/export/html/HTMLExportRun.h"
#include "core/export/html/HTMLValues.h"
#include "core/export/png/PNGExporter.h"
#include "core/export/svg/SVGValues.h"
#include "core/text/SVGTextCluster.h"

namespace zerafin {

using HTMLExporter::cssColor, HTMLExporter::cssBoxStyle, HTMLExporter::cssString;
using SVGExporter::number;
using TextPolicy = HTMLExportOptions::TextPolicy;

// Chooses the simplest representation that fits, in a fixed order: a CSS box, then HTML text, then
// an image. A rounded rectangle with a stroke, for example, is no box candidate and has no text,
// so it becomes an image. Notes on fonts and the blend mode come first because they apply
// whichever way is chosen. Reference images are left out without an entry in the report.
void HTMLExportRun::add(const Element& element) {
    const DrawingObject& object = element.object;
    if (object.geometry.is<ReferenceImage>()) return;
    if (const auto* text = object.geometry.as<NativeText>()) addTextNotes(element, *text);
    if (object.appearance.blendMode() != ArtworkBlendMode::normal) addBlendMode(element);

    // With outlines asked for, text is never set as HTML, however simple it is, and goes on to the
    // vector image.
    const NativeText* simpleText =
        options.text == TextPolicy::outlines ? nullptr : HTMLExporter::simpleHTMLText(object);
    if (HTMLExporter::isCSSBoxCandidate(object))
        addBox(element);
    else if (simpleText)
        addText(element, *simpleText);
    else
        addVectorImage(element);
}

// Each entry begins with its own line break, and the text brings its own separator, such as ": "
// or a space.
void HTMLExportRun::reportObject(const Element& element, const std::string& text) {
    report += "\n  Object " + std::to_string(element.number) + text;
}

void HTMLExportRun::addTextNotes(const Element& element, const NativeText& text) {
    const auto join = [](const auto& names) {
        std::string list;
        for (const std::string& name : names) list += (list.empty() ? "" : ", ") + name;
        return list;
    };
    // A set, so a font used by several runs is named once. A run without a face is listed by its
    // family.
    std::set<std::string> names;
    for (const TextRun& run : text.runs)
        names.insert(run.font.face.empty() ? run.font.family : run.font.face);
    reportObject(element,
                 " fonts: " + join(names) + "; " + std::string(rawValue(options.text)) + ".");
    if (const auto missing = text.missingFonts(); !missing.empty())
        warnings.insert("Missing fonts use this Mac's fallback fonts: " + join(missing) + ".");
}

// The rule is tied to the element's id, so it works for a box, text or an image alike. The warning
// is only for artwork with a CMYK profile, since otherwise no profiled composite exists to differ
// from.
void HTMLExportRun::addBlendMode(const Element& element) {
    addRule("#" + element.id(),
            "mix-blend-mode:" + std::string(rawValue(element.object.appearance.blendMode())) + ";");
    if (element.artwork.cmykBlendingProfile)
        warnings.insert(
            "Browsers render live blend modes in RGB. The profiled CMYK composite can look "
            "different.");
}

// Only for objects that pass isCSSBoxCandidate(), as the corner radius is used here without a
// test. Fill and padding are optional, and without a solid fill no background is written.
void HTMLExportRun::addBox(const Element& element) {
    const DrawingObject& object = element.object;
    const std::string radius = number(*object.geometry.cornerRadius());
    std::string style = cssBoxStyle(object) + "border-radius:" + radius + "px;";
    if (const SolidPaint* fill = object.appearance.fill.solid())
        style += "background:" + cssColor(fill->color, warnings) + ";";
    // CSS reads four values clockwise from the top, so their order matters.
    if (const auto& padding = object.padding)
        style += "padding:" + number(padding->top) + "px " + number(padding->right) + "px " +
                 number(padding->bottom) + "px " + number(padding->left) + "px;";
    addRule("#" + element.id(), style);
    body += "<div class=\"object\" id=\"" + element.id() + "\"></div>\n";
    reportObject(element, ": CSS box, resolved radius " + radius + " px.");
}

// Browsers look for families, and some of them find a certain face by a rule alone.
std::string HTMLExportRun::installedFontFamily(const Font& font) {
    const std::string face = cssString(font.postScriptName());
    // The name goes into the map only the first time, so a font used by many clusters still gets a
    // single rule. The family name returned after the face is what a browser tries when the face
    // isn't found.
    if (fonts.families.emplace(font.postScriptName(), face).second)
        fonts.rules += "@font-face{font-family:" + face + ";src:local(" + face + ");}\n";
    return face + "," + cssString(font.familyName());
}

// Sets each cluster as a span of its own at a computed position, so that the browser doesn't
// decide where the next one starts. The spans are placed in layout units, and the inner element
// scales them all to the bounds of the object. Needs text accepted by simpleHTMLText(), which
// guarantees the solid fill used here.
void HTMLExportRun::addText(const Element& element, const NativeText& text) {
    const std::string id = element.id();
    const bool isEmbedded = options.text == TextPolicy::embedded;
    const Size layout = text.layoutSize();
    // Letters that overlap are no darker there when all are made translucent together.
    DrawingObject object = element.object;
    SourceColor color = object.appearance.fill.solid()->color;
    // Moves the alpha of the colour into the opacity of the whole element and leaves the colour
    // opaque. Opacity 0.5 with alpha 0.5 becomes 0.25.
    object.appearance.opacity *= std::exchange(color.alpha, 1);
    addRule("#" + id, cssBoxStyle(object) + "color:" + cssColor(color, warnings) + ";");
    // Text laid out 100 wide in bounds of 150 gets a horizontal scale of 1.5. The two directions
    // are independent, so stretched text stays stretched.
    addRule("#" + id + " .text-layout", "transform:scale(" +
                                            number(text.bounds.extentX() / layout.width) + "," +
                                            number(text.bounds.extentY() / layout.height) + ");");
    body += "<div class=\"object\" id=\"" + id + "\"><div class=\"text-layout\">";
    int clusterNumber = 0;
    for (const SVGTextCluster& cluster : text.svgTextClusters()) {
        const std::string clusterID = id + "-cluster-" + std::to_string(++clusterNumber);
        const Font& font = cluster.resolvedFont;
        const std::string family =
            isEmbedded ? cssString(embeddedFontFamily(font, fonts)) : installedFontFamily(font);
        // In a line as high as the font's size, the baseline is here.
        const double baseline =
            font.ascent() + (cluster.size - font.ascent() - font.descent()) * 0.5;
        const std::string size = number(cluster.size);
        // The line height has to equal the font size, or the baseline computed above would be
        // wrong.
        addRule("#" + clusterID,
                "left:" + number(cluster.x) + "px;top:" + number(cluster.y - baseline) +
                    "px;font-family:" + family + ";font-size:" + size + "px;line-height:" + size +
                    "px;" + (isEmbedded ? fontVariationCSS(font) : ""));
        body += "<span class=\"cluster\" id=\"" + clusterID + "\">" +
                HTMLExporter::htmlText(cluster.text) + "</span>";
    }
    body += "</div></div>\n";
    // The warnings are a set, so this sentence appears once however many texts there are.
    warnings.insert(isEmbedded
                        ? "Fonts are embedded. Browsers may shape text differently. Use Outline "
                          "Text for fixed typography."
                        : "Live text uses installed fonts, which are not embedded. Other "
                          "browsers/Macs may substitute fonts or change glyph metrics. Use "
                          "Outlines for fixed typography.");
    reportObject(element, ": positioned HTML text clusters (simple single-line Latin typography).");
}

// Tries SVG first and returns from inside the try block when that works. An error that a picture
// can solve fills in the fallback and goes on to the PNG below; any other error leaves the method.
// Both attempts draw the same copy of the object, so they differ in format and not in place.
void HTMLExportRun::addVectorImage(const Element& element) {
    // In its place on an artboard of its own. The page does the blending.
    DrawingObject object = element.object;
    object.appearance.storedBlendMode.reset();
    const ArtboardArtwork alone{element.artwork.size, {object}, {}};
    Fallback fallback;
    try {
        const SVGExportResult svg = SVGExporter::export_(alone, {.text = options.text});
        warnings.insert(svg.warnings.begin(), svg.warnings.end());
        reportObject(element, ": SVG fallback (" + std::string(object.kind()) +
                                  "; geometry, stroke, paint or typography requires vector "
                                  "output).");
        return addImage(element, ".svg", svg.data);
    } catch (const SVGExportError& error) {
        // The first string of a fallback is the warning, put after the object's label. The second
        // ends the line in the report and so starts with its own space or full stop.
        if (error.reason == SVGExportError::preservedPDF)
            fallback = {
                "preserved PDF appearance rasterized at 1× to sRGB PNG; editing structure "
                "is not exported.",
                " for preserved PDF appearance."};
        else if (error.reason == SVGExportError::unsupportedText)
            fallback = {
                "glyph appearance rasterized at 1× to sRGB PNG because vector outlines are "
                "unavailable.",
                " for glyph appearance."};
        else
            throw;
        // Without permission for pictures the export stops here, and the error says which object
        // on which artboard needs one. Thrown inside a handler, it isn't caught by the one that
        // follows.
        if (!options.allowRasterFallback)
            throw HTMLExportError::rasterNeeded(element.artboardNumber, element.number);
    } catch (const FontEmbeddingError& error) {
        // Where outlines would do, they are the better way out.
        const auto* text = object.geometry.as<NativeText>();
        // A picture is used only when it is allowed and some glyphs have no outlines. Otherwise
        // the font's error is passed on, since the user can still choose outlines.
        if (!options.allowRasterFallback || !text || !text->hasGlyphsWithoutOutlines()) throw;
        // The error's message is copied into a string, because the fallback is used after the
        // handler has ended.
        fallback = {
            "glyph appearance rasterized at 1× to sRGB PNG because its font cannot be "
            "embedded.",
            std::string(". ") + error.what()};
    }
    addPixelImage(element, alone, fallback);
}

void HTMLExportRun::addPixelImage(const Element& element, const ArtboardArtwork& alone,
                                  const Fallback& fallback) {
    const PNGExportResult png = PNGExporter::export_(alone, {}, task);
    warnings.insert(png.warnings.begin(), png.warnings.end());
    // The label makes this warning particular to the object, unlike the general ones, which merge
    // into one.
    warnings.insert(element.label() + ": " + fallback.warning);
    reportObject(element, ": explicit 1× PNG fallback" + fallback.report);
    addImage(element, ".png", png.data);
}

// The image covers the whole artboard with the object already in its place, so the rule gives the
// artboard's size and needs no transform. The same relative path names the stored file and serves
// as the source in the page, so the two must stay equal.
void HTMLExportRun::addImage(const Element& element, const std::string& extension,
                             const Data& data) {
    const std::string id = element.id(), path = "assets/" + id + extension;
    const Size size = element.artwork.size;
    addFile(path, data);
    addRule("#" + id, "width:" + number(size.width) + "px;height:" + number(size.height) + "px;");
    body += "<img class=\"object\" id=\"" + id + "\" src=\"" + path + "\" alt=\"" +
            std::string(element.object.kind()) + "\">\n";
    warnings.insert(
        "Some objects use SVG/PNG assets. See export-report.txt for each object's representation; "
        "no artwork was silently omitted.");
}

}  // namespace zerafin
