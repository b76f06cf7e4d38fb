/*
 * Writes an artboard as an SVG document and passes finished data on to ExportFileWriter. One
 * SVGWriting lives for one export: objects are appended to the body in drawing order, while
 * definitions, font rules, warnings and the bounds of what shows gather beside it. The head of the
 * file needs all of these, so document() puts the text together after the last object. Anything
 * that can't be represented ends the export with an SVGExportError, and the size is checked as the
 * text grows.
 */
#include "core/export/svg/SVGExporter.h"

#include <algorithm>
#include <utility>

#include "core/export/svg/SVGValues.h"
#include "core/model/stroke/PreparedStrokes.h"
#include "core/text/FontEmbedding.h"
#include "core/text/SVGTextCluster.h"

namespace zerafin {
namespace {

using SVGExporter::number;
using TextPolicy = SVGExportOptions::TextPolicy;

// The name as one word of a style sheet, whatever is in it.
std::string cssIdentifier(std::string_view name) {
    // Other bytes become a backslash, two hex digits and a space. The space ends the escape, so a
    // following letter such as "a" isn't read as a third digit. Digits, hyphens and underscores
    // are escaped only at the start, where they could break the identifier: "9 A" gives \39 \20 A.
    // Bytes from 0x80 pass unchanged, which keeps UTF-8 sequences whole.
    constexpr char digits[] = "0123456789abcdef";
    std::string identifier;
    for (const unsigned char c : name) {
        const bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c >= 0x80;
        const bool isInner = (c >= '0' && c <= '9') || c == '-' || c == '_';
        if (isLetter || (isInner && !identifier.empty()))
            identifier += static_cast<char>(c);
        else
            identifier.append({'\\', digits[c >> 4], digits[c & 15], ' '});
    }
    return identifier;
}

// A gradient with all its stops takes more than a hundred kilobytes.
bool hasManyGradients(const ArtboardArtwork& artwork) {
    constexpr std::size_t many = 128;
    std::size_t count = 0;
    // Fill and stroke count separately, so 64 objects with a gradient in both reach 128 and stay
    // within the limit; one gradient more exceeds it.
    for (const DrawingObject& object : artwork.objects)
        count += (object.appearance.fill.gradient() != nullptr) +
                 (object.appearance.stroke.gradient() != nullptr);
    return count > many;
}

// From the space in which clusters stand to that of the object.
AffineTransform layoutPlace(const NativeText& text) {
    // Stretches the layout over the frame and moves it to the frame's corner. A layout of 100 by
    // 20 in a frame of 200 by 20 at (10, 5) gets the scales 2 and 1 and the offset (10, 5).
    const Size layout = text.layoutSize();
    const Rect& frame = text.bounds;
    return {frame.extentX() / layout.width,
            0,
            0,
            frame.extentY() / layout.height,
            frame.minX(),
            frame.minY()};
}

bool isTranslucent(const Paint& paint) {
    // One translucent stop is enough to make a whole gradient count.
    return std::ranges::any_of(paint.colors(),
                               [](const SourceColor& color) { return color.alpha < 1; });
}

// One export while it runs.
class SVGWriting {
  public:
    // The choice about gradients is made once, before any is written, so it holds for the whole
    // document.
    SVGWriting(const ArtboardArtwork& artwork, const SVGExportOptions& options)
        : artwork(artwork), options(options), state{.thinsGradients = hasManyGradients(artwork)} {}

    SVGExportResult run() {
        checkArtwork();
        addOpeningWarnings();
        // Done for the whole list ahead of the loop, in which writeStroke asks the objects for
        // their parts one by one.
        prepareStrokes(artwork.objects);
        // Positions count from 1 and include skipped references, so an id follows the object's
        // place in the artboard and not the number of groups written.
        for (std::size_t i = 0; i < artwork.objects.size(); i++) write(artwork.objects[i], i + 1);
        // Has to come before the warnings are read, because painting the background is also given
        // the state that holds them.
        Data file = document();
        return {std::move(file), {state.warnings.begin(), state.warnings.end()}};
    }

  private:
    void checkArtwork() const;
    void addOpeningWarnings();
    void write(const DrawingObject&, std::size_t number);
    void writeFill(const DrawingObject&, std::size_t number);
    void writeStroke(const DrawingObject&, std::size_t number);
    void writeStrokePart(const StrokePart&, std::size_t number, const std::string& paint);
    template <class Write>
    void writeAsOne(const std::string& maskName, const Rect& box, const std::string& paint,
                    Write writeParts);
    void writeOutlines(const DrawingObject&, const NativeText&);
    void writeLetters(const DrawingObject&, const NativeText&, std::size_t number);
    void writeClusters(const NativeText&, const std::string& paint, double alpha = 1);
    void writeCluster(const SVGTextCluster&, const std::string& paint);
    std::string installedFontFamily(const SVGTextCluster&);
    void writePath(const Path&, const char* fillRule, const std::string& paint);
    Data document();

    // Whether the paint shows, and so takes part in the bounds of the artwork.
    bool counts(const DrawingObject& object, const Paint& paint) const {
        // With any other area nothing is ever included, the bounds stay null and document() takes
        // the whole artboard.
        return options.area == SVGExportOptions::Area::artwork && object.appearance.opacity > 0 &&
               paint.maximumAlpha() > 0;
    }
    void include(const DrawingObject& object, const Path& path) {
        // Paths are in the object's own space and the bounds are in the artboard's. A path that
        // can't be transformed adds nothing.
        const auto placed = path.transformed(object.transform.affine());
        if (placed) include(placed->boundingBox());
    }
    void include(const Rect& box) {
        if (!box.isEmpty()) bounds = bounds.united(box);
    }
    std::string paintAttributes(const DrawingObject& object, const Paint& paint,
                                const AffineTransform& transform = {}) {
        return SVGExporter::paintAttributes(paint, transform, object.geometry.bounds(), state);
    }
    void checkSize() const {
        // Stops a runaway export early. The head, the background and the closing tags aren't
        // counted here, so document() checks the finished length again.
        if (body.size() + state.definitions.size() + fonts.rules.size() > SVGExporter::maximumBytes)
            throw SVGExportError(SVGExportError::tooLarge);
    }

    // These refer to the caller's objects, so an instance mustn't outlive the call that made it.
    const ArtboardArtwork& artwork;
    const SVGExportOptions& options;
    SVGWriterState state;
    FontEmbeddingState fonts;
    std::string body;
    // Null means that nothing has been included, which document() tells apart from real bounds.
    Rect bounds = Rect::null();  // of what shows, on the artboard
};

void SVGWriting::checkArtwork() const {
    if (!artwork.isValid() || (options.background && !options.background->platformColor()))
        throw SVGExportError(SVGExportError::invalidArtwork);
}

void SVGWriting::addOpeningWarnings() {
    if (options.scale == SVGExportOptions::Scale::blender)
        state.warnings.insert(
            "Blender imports SVG primarily as geometry. Text should use Outline Text; gradients, "
            "clipping, and other appearance may not transfer. Check holes and artwork at the "
            "artboard edge after import.");
    // The profile alone changes nothing worth a warning; it takes an object that blends as well.
    if (artwork.cmykBlendingProfile &&
        std::ranges::any_of(artwork.objects, [](const DrawingObject& object) {
            return object.appearance.blendMode() != ArtworkBlendMode::normal;
        }))
        state.warnings.insert(
            "SVG renders live blend modes in RGB. The profiled CMYK composite can look different.");
}

void SVGWriting::write(const DrawingObject& object, std::size_t position) {
    // References leave no trace in the file, whereas a preserved page, which is artwork, fails the
    // whole export.
    if (object.geometry.is<ReferenceImage>()) return;
    if (object.geometry.is<PreservedPDF>()) throw SVGExportError(SVGExportError::preservedPDF);

    const ObjectAppearance& appearance = object.appearance;
    // Opacity and blend mode sit on the group, so fill and stroke are combined first and then fade
    // or blend as one. On the separate paths, the fill would show through a stroke lying over it.
    body += "<g id=\"object-" + std::to_string(position) + "\" opacity=\"" +
            number(appearance.opacity) + "\"";
    if (appearance.blendMode() != ArtworkBlendMode::normal)
        body.append(" style=\"mix-blend-mode:").append(rawValue(appearance.blendMode())) += '"';
    body += " transform=\"" + SVGExporter::matrixText(object.transform.affine()) + "\">\n";

    const auto* text = object.geometry.as<NativeText>();
    if (text && !text->missingFonts().empty())
        state.warnings.insert("Missing fonts were resolved using this Mac's fallback fonts.");
    // Lines have no fill to write. The fill goes first because later elements paint over earlier
    // ones, and the stroke belongs on top.
    if (!object.geometry.is<LineGeometry>() && !appearance.fill.isNone())
        writeFill(object, position);
    if (!appearance.stroke.isNone()) writeStroke(object, position);
    body += "</g>\n";
    checkSize();
}

void SVGWriting::writePath(const Path& path, const char* fillRule, const std::string& paint) {
    // The paint text is inserted as it is, so it must be complete, escaped attributes;
    // writeStrokePart also uses it to pass a clip-path.
    body.append("<path d=\"").append(SVGExporter::pathData(path));
    body.append("\" fill-rule=\"").append(fillRule).append("\" ").append(paint).append("/>\n");
}

void SVGWriting::writeFill(const DrawingObject& object, std::size_t position) {
    // Text takes its own way for each policy, and both functions extend the bounds themselves, so
    // the lines below are for other shapes.
    if (const auto* text = object.geometry.as<NativeText>())
        return options.text == TextPolicy::outlines ? writeOutlines(object, *text)
                                                    : writeLetters(object, *text, position);
    const Path path = object.geometry.fillPath();
    writePath(path, "evenodd", paintAttributes(object, object.appearance.fill));
    if (counts(object, object.appearance.fill)) include(object, path);
}

void SVGWriting::writeStroke(const DrawingObject& object, std::size_t position) {
    state.warnings.insert(
        "Strokes and editable lines are exported as filled vector contours to preserve alignment, "
        "dashes and pixel geometry.");
    // Made once for all parts, so a gradient is defined once and runs across the whole stroke.
    const std::string paint = paintAttributes(object, object.appearance.stroke);
    const std::vector<StrokePart> parts = object.strokeParts();
    // A single part can't overlap another and is painted directly; an object without parts writes
    // nothing. Several parts are drawn in white into a mask, and the real paint is applied through
    // it.
    if (parts.size() <= 1) {
        for (const StrokePart& part : parts) writeStrokePart(part, position, paint);
    } else {
        writeAsOne("stroke-mask-" + std::to_string(position), boundingBox(parts), paint, [&] {
            for (const StrokePart& part : parts) writeStrokePart(part, position, "fill=\"white\"");
        });
    }
    if (counts(object, object.appearance.stroke))
        for (const StrokePart& part : parts) include(part.boundingBox(object.transform.affine()));
}

// Parts that may overlap: what is translucent mustn't be darker there.
template <class Write>
void SVGWriting::writeAsOne(const std::string& maskName, const Rect& box, const std::string& paint,
                            Write writeParts) {
    // The same box limits the mask and sizes the painted rectangle, so whatever the parts draw
    // outside it is lost. It is in the object's coordinates, which is why the mask uses
    // userSpaceOnUse.
    const std::string area = "x=\"" + number(box.x) + "\" y=\"" + number(box.y) + "\" width=\"" +
                             number(box.width) + "\" height=\"" + number(box.height) + "\" ";
    // With mask-type alpha the mask records coverage. Where two opaque white parts overlap,
    // coverage stays 1, so a paint of alpha 0.5 gives 0.5 there; painting the parts one over the
    // other would give 0.75.
    body += "<mask id=\"" + maskName +
            "\" maskUnits=\"userSpaceOnUse\" style=\"mask-type:alpha\" " + area + ">\n";
    // The callback appends to the body, so its output lands between the mask's tags.
    writeParts();
    body += "</mask>\n<rect " + area + paint + " mask=\"url(#" + maskName + ")\"/>\n";
}

void SVGWriting::writeStrokePart(const StrokePart& part, std::size_t position,
                                 const std::string& paint) {
    std::string clipping;
    // The clip is written just ahead of the path that uses it and is filled by the even-odd rule,
    // whatever rule the part itself has.
    if (part.clip) {
        const std::string name = "stroke-clip-" + std::to_string(position);
        body += "<clipPath id=\"" + name + "\"><path d=\"" + SVGExporter::pathData(*part.clip) +
                "\" clip-rule=\"evenodd\"/></clipPath>\n";
        clipping = " clip-path=\"url(#" + name + ")\"";
    }
    writePath(joined(part.area), part.rule == FillRule::evenOdd ? "evenodd" : "nonzero",
              paint + clipping);
}

void SVGWriting::writeOutlines(const DrawingObject& object, const NativeText& text) {
    const Paint& fill = object.appearance.fill;
    const std::string paint = paintAttributes(object, fill);
    // Refuses the whole export, since such glyphs would otherwise be missing from the outlines.
    if (text.hasGlyphsWithoutOutlines()) throw SVGExportError(SVGExportError::unsupportedText);
    // As one shape, letters that overlap aren't darker there, and a gradient runs through all.
    const std::vector<Path> paths = fill.gradient() || isTranslucent(fill)
                                        ? std::vector{text.normalizedOutlinePath()}
                                        : text.glyphPaths(false);
    for (const Path& path : paths) {
        writePath(path, "nonzero", paint);
        if (counts(object, fill)) include(object, path);
        // Checked after each path, because a single long text can reach the limit well before its
        // object is finished.
        checkSize();
    }
}

void SVGWriting::writeLetters(const DrawingObject& object, const NativeText& text,
                              std::size_t position) {
    const Paint& fill = object.appearance.fill;
    state.warnings.insert(
        options.text == TextPolicy::live
            ? "Live text uses positioned shaped clusters; fonts are not embedded. Other SVG "
              "viewers may reshape text, substitute fonts or render color glyphs differently. Use "
              "Outlines for fixed vector typography."
            : "Fonts are embedded. Some SVG viewers may reshape text or ignore embedded fonts. Use "
              "Outline Text for fixed vector typography.");
    // The bounds come from the glyph shapes found here, although the file holds text that a viewer
    // may set in other fonts.
    if (counts(object, fill))
        for (const Path& path : text.glyphPaths(true)) include(object, path);

    if (const SolidPaint* solid = fill.solid()) {
        // Works on a copy: the color is written opaque and its alpha goes to the group around the
        // clusters. Letters that overlap then don't look darker, and a solid color needs no mask.
        SourceColor color = solid->color;
        const double alpha = std::exchange(color.alpha, 1);
        writeClusters(text, paintAttributes(object, color), alpha);
    } else if (isTranslucent(fill)) {
        // A translucent gradient can't be reduced to one group opacity, so the letters form a mask
        // and the gradient is painted through it in the object's space.
        const Rect ink = text.inkBounds().united(text.bounds);
        // Negative insets enlarge the box: ink of 100 by 20 gives -50 and -10. Letters that reach
        // beyond the box would be cut off by the mask.
        const Rect box = ink.inset(-ink.width / 2, -ink.height / 2);  // other fonts may need more
        writeAsOne("text-mask-" + std::to_string(position), box, paintAttributes(object, fill),
                   [&] { writeClusters(text, "fill=\"white\""); });
    } else {
        // The clusters are drawn inside a group that applies layoutPlace, which would stretch the
        // gradient as well. The inverse cancels that, so the gradient lies as it would on any
        // other shape of the object.
        writeClusters(text, paintAttributes(object, fill, layoutPlace(text).inverted()));
    }
}

void SVGWriting::writeClusters(const NativeText& text, const std::string& paint, double alpha) {
    const AffineTransform place = layoutPlace(text);
    // Inside this group, positions and font sizes are those of the layout; the group's scale fits
    // them to the frame, even when the two directions differ.
    body += "<g transform=\"translate(" + number(place.tx) + " " + number(place.ty) + ") scale(" +
            number(place.a) + " " + number(place.d) + ")\"";
    if (alpha < 1) body += " opacity=\"" + number(alpha) + "\"";
    body += ">\n";
    for (const SVGTextCluster& cluster : text.svgTextClusters()) writeCluster(cluster, paint);
    body += "</g>\n";
}

void SVGWriting::writeCluster(const SVGTextCluster& cluster, const std::string& paint) {
    // Escaping can't help with characters that XML forbids altogether, so the export is refused.
    // The font name is checked too, as it also ends up in the document.
    if (SVGExporter::containsNonXMLCharacter(cluster.text) ||
        SVGExporter::containsNonXMLCharacter(cluster.font))
        throw SVGExportError(SVGExportError::unsupportedText);
    std::string family, fontStyle;
    if (options.text == TextPolicy::embedded) {
        // Embedding is given the shared font state, so fonts used by several clusters or objects
        // gather in one place for the style sheet.
        family = embeddedFontFamily(cluster.resolvedFont, fonts);
        fontStyle = fontVariationCSS(cluster.resolvedFont);
    } else {
        family = installedFontFamily(cluster);
    }
    // Font rules can grow a great deal on a single cluster, so the size is checked here and not
    // just at the end of the object.
    checkSize();
    std::string shifts;
    // The first shift opens the dx attribute and later ones follow after a space. A cluster
    // without shifts gets no attribute at all.
    for (const double shift : cluster.shifts)
        shifts += (shifts.empty() ? " dx=\"" : " ") + number(shift);
    if (!shifts.empty()) shifts += "\"";
    // The position and shifts already place the glyphs, so kerning is turned off to keep a viewer
    // from moving them again, and common ligatures are turned off where the cluster has none.
    // Preserved space keeps runs of blanks from collapsing, and the isolate keeps the cluster's
    // direction apart from its surroundings.
    body += "<text xml:space=\"preserve\" x=\"" + number(cluster.start) + "\" y=\"" +
            number(cluster.y) + "\"" + shifts + " font-family=\"" +
            SVGExporter::escapedXML(family) + "\" font-size=\"" + number(cluster.size) +
            "\" direction=\"" + (cluster.rightToLeft ? "rtl" : "ltr") +
            "\" style=\"unicode-bidi:isolate;font-kerning:none;" +
            (cluster.usesLigatures ? "" : "font-variant-ligatures:no-common-ligatures;") +
            SVGExporter::escapedXML(fontStyle) + "\" " + paint + ">" +
            SVGExporter::escapedXML(cluster.text) + "</text>\n";
}

// Readers look for families, and some of them find a certain face by a rule alone.
std::string SVGWriting::installedFontFamily(const SVGTextCluster& cluster) {
    const std::string face = cssIdentifier(cluster.font);
    // The insertion succeeds once per font name, so repeated clusters add no second rule. The
    // escaped name holds no angle bracket or ampersand, which lets the rule go into the style
    // element without XML escaping.
    if (fonts.families.emplace(cluster.font, face).second)
        fonts.rules += "@font-face{font-family:" + face + ";src:local(" + face + ");}\n";
    // The exact face comes first and its family second, as the fallback for a viewer that can't
    // find the face.
    return face + "," + cssIdentifier(cluster.resolvedFont.familyName());
}

Data SVGWriting::document() {
    // Null when the whole artboard was asked for, but also when nothing in the artwork shows, so
    // an empty drawing still gets a usable size.
    const Rect area =
        bounds.isNull() ? Rect{0, 0, artwork.size.width, artwork.size.height} : bounds;
    const std::string x = number(area.x), y = number(area.y);
    const std::string width = number(area.width), height = number(area.height);
    const bool isBlender = options.scale == SVGExportOptions::Scale::blender;
    // A rectangle's x and y default to 0, so they are left out at the origin.
    const std::string place = area.x == 0 && area.y == 0 ? "" : "x=\"" + x + "\" y=\"" + y + "\" ";
    const std::string frame =
        "<rect " + place + "width=\"" + width + "\" height=\"" + height + "\"";

    std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    // For Blender a unit becomes 10 mm while the viewBox keeps the plain numbers: an area 50 wide
    // is declared as 500mm over a viewBox of 50, which enlarges the drawing without touching a
    // coordinate.
    text += "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" +
            (isBlender ? number(area.width * 10) + "mm" : width) + "\" height=\"" +
            (isBlender ? number(area.height * 10) + "mm" : height) + "\" viewBox=\"" + x + " " + y +
            " " + width + " " + height + "\" color-interpolation=\"sRGB\">\n";
    // Definitions are copied into the text at this point, so whatever is to appear among them must
    // have been added to the state before.
    text += "<defs><clipPath id=\"artboard-clip\">" + frame + "/></clipPath>" + state.definitions;
    if (!fonts.rules.empty()) text += "<style>" + fonts.rules + "</style>";
    text += "</defs>\n<g clip-path=\"url(#artboard-clip)\">\n";
    // Written ahead of the body and therefore behind all objects. It fills the exported area, not
    // necessarily the whole artboard.
    if (options.background)
        text += frame + " " + SVGExporter::paintAttributes(*options.background, {}, area, state) +
                "/>\n";
    // Closes the clipped group and the root element opened above. The body is complete from here
    // on, so document() can run only once.
    body += "</g>\n</svg>";

    // The last check covers the full file, including the head and the background that checkSize
    // leaves out.
    if (text.size() + body.size() > SVGExporter::maximumBytes)
        throw SVGExportError(SVGExportError::tooLarge);
    std::vector<std::uint8_t> bytes;
    bytes.reserve(text.size() + body.size());
    bytes.insert(bytes.end(), text.begin(), text.end());
    bytes.insert(bytes.end(), body.begin(), body.end());
    return Data(std::move(bytes));
}

[[noreturn]] void rethrow(const ExportFileError& error) {
    throw SVGExportError(error.reason == ExportFileError::unsafeDestination
                             ? SVGExportError::unsafeDestination
                             : SVGExportError::destinationExists);
}

}  // namespace

SVGExportResult SVGExporter::export_(const ArtboardArtwork& artwork,
                                     const SVGExportOptions& options) {
    // The temporary lives until run() has returned its result, so its references to the arguments
    // stay valid throughout.
    return SVGWriting(artwork, options).run();
}

void SVGExporter::write(const SVGExportResult& result, const std::filesystem::path& destination,
                        const ExportFileWriter::Paths& protecting, bool replaceExisting) {
    try {
        // Only ExportFileError is translated, so callers get the sentences of SVGExportError;
        // other exceptions pass through unchanged. Unlike the PNG writer, this one leaves the
        // choice of replacing a file to its caller.
        ExportFileWriter::write(result.data, destination, "svg", protecting, replaceExisting);
    } catch (const ExportFileError& error) {
        rethrow(error);
    }
}

void SVGExporter::writeBatch(const std::vector<ExportFileWriter::Output>& outputs,
                             const ExportFileWriter::Paths& protecting) {
    try {
        ExportFileWriter::writeBatch(outputs, "svg", protecting);
    } catch (const ExportFileError& error) {
        rethrow(error);
    }
}

}  // namespace zerafin
