/*
 * Turns drawing calls into the text of PDF pages and puts the file together with qpdf. Text goes
 * to the topmost of a stack of contents, with the page at the bottom and open layers above it. The
 * current state holds what drawing uses and also what a reader already knows, so that operators
 * aren't repeated. Fills, gradients, pictures and embedded pages pass through one painting step,
 * which sets opacity and blending or makes a mask of what the layer holds. Pages are begun and
 * ended one after the other, and the file is written last.
 */
#include "platform/draw/PDFContext.h"

#include <algorithm>
#include <map>
#include <qpdf/Buffer.hh>
#include <qpdf/Pl_Flate.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFPageObjectHelper.hh>
#include <qpdf/QPDFWriter.hh>

#include "platform/draw/PDFObjects.h"
#include "platform/draw/Rectangles.h"
#include "platform/pdf/PageEmbedder.h"

namespace zerafin {
namespace {

// Coordinates are written in the page's default user space, so the only transforms in the file are
// those of pictures, gradients and pages.
class PDFWriter final : public PDFContext {
  public:
    explicit PDFWriter(std::string_view creator) {
        file.emptyPDF();
        if (creator.empty()) return;
        QPDFObjectHandle info = QPDFObjectHandle::newDictionary();
        info.replaceKey("/Creator", QPDFObjectHandle::newUnicodeString(std::string(creator)));
        file.getTrailer().replaceKey("/Info", file.makeIndirectObject(info));
    }

    void beginPage(const Rect& box) override {
        mediaBox = box.standardized();
        // One content, the page itself, stays at the bottom until the page ends. Whatever writes
        // takes the last one, so there must be one.
        contents.assign(1, {});
        state = {};
        state.clip = mediaBox;
        saved.clear();
    }
    void endPage() override;
    Data finish() override;

    void save() override {
        write("q");
        // What the reader knows is saved too, because Q takes the reader back to what it knew at
        // q.
        saved.push_back(state);
    }
    void restore() override {
        if (saved.empty()) return;
        // Layers begun since the matching save are dropped with their text. After a save and a
        // beginLayer, both numbers are 1, so this restore removes the layer. The Q then lands in
        // the content that has the q.
        while (contents.size() > 1 && contents.back().savedStates >= saved.size())
            contents.pop_back();
        write("Q");
        state = std::move(saved.back());
        saved.pop_back();
    }

    const AffineTransform& transform() const override { return state.transform; }
    void concatenate(const AffineTransform& next) override {
        // The new map applies first, then those before it. No operator is written: points are
        // mapped when a path is written.
        state.transform = next.concatenating(state.transform);
    }
    void clip(const Path&, FillRule) override;
    Rect clipBoundingBox() const override {
        return state.clip.isEmpty() ? Rect::null() : toUser(state.clip);
    }

    void setAlpha(double alpha) override { state.alpha = std::clamp(alpha, 0.0, 1.0); }
    void setBlendMode(BlendMode mode) override { state.mode = mode; }
    void setAntialiasing(bool) override {}  // up to the reader
    void setInterpolation(Interpolation quality) override { state.interpolation = quality; }
    void setFillColor(const Color& color) override { state.color = color; }

    using PDFContext::fill;
    void fill(std::span<const PlacedPath>, FillRule) override;
    void fill(const Rect& rect) override { fill(Path::rectangle(rect), FillRule::nonZero); }
    void drawLinearGradient(const ColorRamp& ramp, Point start, Point end) override {
        const Point along = end - start;
        // Leads (0, 0) to the start and (1, 0) to the end, with a second axis at right angles and
        // of the same length. From (0, 20) to (50, 90) that is {50, 70, -70, 50, 0, 20}. If both
        // points are the same, the determinant is 0 and nothing is drawn.
        drawGradient(ramp, false, {along.x, along.y, -along.y, along.x, start.x, start.y});
    }
    void drawRadialGradient(const ColorRamp& ramp, Point center, double radius) override {
        drawGradient(ramp, true, {radius, 0, 0, radius, center.x, center.y});
    }
    void draw(const Image&, const Rect&) override;
    void draw(const PDFPage&) override;

    void beginLayer(const std::optional<ColorSpace>&) override;
    void endLayer() override;
    std::optional<ColorSpace> colorSpace() const override { return std::nullopt; }

  private:
    struct State {
        AffineTransform transform;
        Rect clip;  // a box around what can be drawn on, in page space
        double alpha = 1;
        BlendMode mode = BlendMode::normal;
        Interpolation interpolation = Interpolation::high;
        Color color{ColorSpace::genericGray(), {0}, 1};

        // What a reader knows at this place of the content.
        double writtenAlpha = 1;
        BlendMode writtenMode = BlendMode::normal;
        // Empty while unknown, so that even black is written the first time.
        std::optional<Color> writtenColor;

        // For text that begins anew in a group. There, opacity is 1 and blending normal whatever
        // is around it, but the colour comes from outside and can't be relied on.
        void forgetWritten() {
            writtenAlpha = 1, writtenMode = BlendMode::normal, writtenColor.reset();
        }
    };
    // What a piece of content refers to, by name.
    struct Resources {
        QPDFObjectHandle dictionary = QPDFObjectHandle::newDictionary();
        std::map<QPDFObjGen, std::string> names;

        void add(Resources& other) {
            // Names come from object numbers, so a name that is in both means the same object, and
            // nothing has to be renamed.
            dictionary.mergeResources(other.dictionary);
            names.merge(other.names);
        }
    };
    // Of a page or a layer.
    struct Content {
        std::string text;
        Resources resources;
        State outer;
        // How many states were saved when this began. Those beyond are its own, and their q stands
        // in its text.
        std::size_t savedStates = 0;
        bool blends = false;  // its parts mix with each other in other ways than by covering
        std::optional<ColorSpace> space;  // in which they do
    };

    void write(std::string_view text) { contents.back().text.append(text).push_back('\n'); }
    void write(const AffineTransform& m) {
        for (const double value : {m.a, m.b, m.c, m.d, m.tx, m.ty})
            contents.back().text.append(pdfNumber(value)).push_back(' ');
        write("cm");
    }
    // The name of the object in the current resources, with its slash.
    std::string name(const char* category, const char* prefix, QPDFObjectHandle);
    void writePath(const Path&);
    void useCompositing(double alpha);
    void useColor();
    void drawGradient(const ColorRamp&, bool isRadial, const AffineTransform& rampToUser);
    void drawObject(QPDFObjectHandle, const AffineTransform& place);
    // Sets everything up for what `draw` writes.
    template <class Draw>
    void paint(double alpha, Draw draw);

    // Comes before the two members that are built with a reference to it, so that it exists first
    // and goes last.
    QPDF file;
    PDFObjects objects{file};
    PageEmbedder pages{file};
    Rect mediaBox;
    std::vector<Content> contents;  // the page, and the layers that are open
    State state;
    std::vector<State> saved;
};

std::string PDFWriter::name(const char* category, const char* prefix, QPDFObjectHandle object) {
    Resources& resources = contents.back().resources;
    // A new entry is an empty string, which means that the object has no name here yet. The object
    // must be an indirect one: direct ones all have the number 0 and would share a name. Object 12
    // with the prefix /G becomes /G12.
    std::string& key = resources.names[object.getObjGen()];
    if (!key.empty()) return key;
    // Unique in the file, so that a layer can become a part of what is around it.
    key = prefix + std::to_string(object.getObjectID());
    if (!resources.dictionary.hasKey(category))
        resources.dictionary.replaceKey(category, QPDFObjectHandle::newDictionary());
    resources.dictionary.getKey(category).replaceKey(key, object);
    return key;
}

void PDFWriter::writePath(const Path& path) {
    std::string& text = contents.back().text;
    const auto put = [&](std::initializer_list<Point> points, const char* operation) {
        for (const Point p : points) appendPDFCoordinate(text, p.x), appendPDFCoordinate(text, p.y);
        text.append(operation).push_back('\n');
    };
    // The operator takes a corner and a size, so the size goes in as if it were a second point.
    if (const auto rectangle = tracedRectangle(path))
        return put({rectangle->origin(), {rectangle->width, rectangle->height}}, "re");
    Point current, start;
    for (const PathElement& element : path.elements()) {
        const Point(&p)[3] = element.points;
        switch (element.kind) {
            case PathElement::move:
                // Kept because closing leads back here, and a quadratic curve that follows needs
                // to know where it starts.
                put({p[0]}, "m"), start = p[0];
                break;
            case PathElement::line:
                put({p[0]}, "l");
                break;
            case PathElement::quadratic:
                // PDF has no quadratic curves. The same curve as a cubic has its control points
                // two thirds of the way from either end to the single one: from 0 to 6 with the
                // control at 3, they are 2 and 4.
                put({current + (p[0] - current) * (2.0 / 3), p[1] + (p[0] - p[1]) * (2.0 / 3),
                     p[1]},
                    "c");
                break;
            case PathElement::cubic:
                put({p[0], p[1], p[2]}, "c");
                break;
            case PathElement::close:
                write("h");
                break;
        }
        current = element.kind == PathElement::close ? start : element.end();
    }
}

void PDFWriter::clip(const Path& path, FillRule rule) {
    const auto mapped = path.transformed(state.transform);
    const Rect box = mapped ? mapped->boundingBox() : Rect::null();
    // This box only narrows what is reported; the exact shape is left to the reader.
    state.clip = state.clip.intersected(box);
    // With no path to clip to, nothing may show any more. An empty rectangle does that, while
    // leaving the clip out would show everything.
    if (box.isNull())
        write("0 0 0 0 re");
    else
        writePath(*mapped);
    // W takes effect with the operator that ends the path, and n ends it without painting.
    write(rule == FillRule::evenOdd ? "W* n" : "W n");
}

void PDFWriter::useCompositing(double alpha) {
    // Noted before the early return: a mode that the reader already knows still makes this content
    // one that needs a group.
    if (state.mode != BlendMode::normal) contents.back().blends = true;
    if (state.writtenAlpha == alpha && state.writtenMode == state.mode) return;
    write(name("/ExtGState", "/G", objects.graphicsState(alpha, state.mode)) + " gs");
    state.writtenAlpha = alpha;
    state.writtenMode = state.mode;
}

void PDFWriter::useColor() {
    if (state.writtenColor == state.color) return;
    const ColorSpace space = writtenSpace(state.color.space);
    const Color color = state.color.converted(space);
    std::string text;
    // Held to 0 to 1, whatever the conversion gives.
    for (int i = 0; i < space.componentCount(); i++)
        text += pdfNumber(std::clamp(color.components[i], 0.0, 1.0)) + " ";
    if (space == ColorSpace::sRGB())
        write(text + "rg");
    else
        write(name("/ColorSpace", "/C", objects.colorSpace(space)) + " cs " + text + "sc");
    state.writtenColor = state.color;
}

void PDFWriter::fill(std::span<const PlacedPath> paths, FillRule rule) {
    // Joined into one path, so that paths that overlap are painted in one go and a translucent
    // colour isn't laid on twice.
    const auto mapped = joined(paths).transformed(state.transform);
    if (!mapped || mapped->isEmpty()) return;
    // PDF colours have no opacity of their own. A state of 0.5 and a colour of 0.7 are painted
    // with 0.35.
    paint(state.alpha * state.color.alpha, [&] {
        useColor();
        writePath(*mapped);
        write(rule == FillRule::evenOdd ? "f*" : "f");
    });
}

template <class Draw>
void PDFWriter::paint(double alpha, Draw draw) {
    if (state.mode == BlendMode::clear) return;  // nothing written can be taken away
    if (state.mode != BlendMode::sourceIn) {
        useCompositing(alpha);
        return draw();
    }
    // What the layer holds so far becomes the mask of what is drawn now.
    Content& content = contents.back();
    // Closes what this content has opened, so that its text is complete as a form of its own.
    // States saved before it began have their q elsewhere.
    for (std::size_t i = content.savedStates; i < saved.size(); i++) write("Q");
    QPDFObjectHandle form = objects.group(content.text, content.resources.dictionary, mediaBox);
    content.text.clear();
    content.resources = {};
    // Opens as many again, since later restores will each write a Q. What set opacity, blending
    // and colour is now inside the form, so none of these states may count on it.
    for (std::size_t i = content.savedStates; i < saved.size(); i++) {
        write("q");
        saved[i].forgetWritten();
    }
    state.forgetWritten();
    write("q");
    write(name("/ExtGState", "/G", objects.softMask(form, false)) + " gs");
    // In a group, since it may need a mask of its own.
    const State before = state;
    contents.push_back({.savedStates = saved.size()});
    useCompositing(alpha);
    draw();
    state = before;
    const Content inside = std::move(contents.back());
    contents.pop_back();
    write(
        name("/XObject", "/X", objects.group(inside.text, inside.resources.dictionary, mediaBox)) +
        " Do");
    // Ends the mask, which would otherwise apply to everything that follows.
    write("Q");
}

void PDFWriter::drawGradient(const ColorRamp& ramp, bool isRadial,
                             const AffineTransform& rampToUser) {
    const AffineTransform map = rampToUser.concatenating(state.transform);
    const auto stops = ramp.stops();
    if (stops.empty() || !map.isFinite() || map.determinant() == 0) return;
    // If all stops are equally opaque, one number is enough: 0.5 in a state of 0.8 becomes 0.4.
    // Otherwise the opacities need a mask.
    const bool isEven = std::ranges::all_of(
        stops, [&](const ColorRamp::Stop& stop) { return stop.alpha == stops[0].alpha; });
    paint(isEven ? state.alpha * stops[0].alpha : state.alpha, [&] {
        write("q");
        if (!isEven) {
            // A content of its own, so that the names used by the mask go to the resources of its
            // form. It needs the same map, as the form is in page space.
            contents.push_back({.savedStates = saved.size()});
            write(map);
            write(name("/Shading", "/S",
                       objects.shading(ramp, isRadial, PDFObjects::Shown::opacity)) +
                  " sh");
            QPDFObjectHandle form =
                objects.group(contents.back().text, contents.back().resources.dictionary, mediaBox);
            // In grey, so that the shades aren't converted on their way to becoming opacities.
            form.getDict().getKey("/Group").replaceKey("/CS",
                                                       QPDFObjectHandle::newName("/DeviceGray"));
            contents.pop_back();
            write(name("/ExtGState", "/G", objects.softMask(form, true)) + " gs");
        }
        write(map);
        write(name("/Shading", "/S", objects.shading(ramp, isRadial)) + " sh");
        // Takes back the map and the mask, as paths that follow are written in page space.
        write("Q");
    });
}

void PDFWriter::draw(const Image& image, const Rect& rect) {
    if (rect.isEmpty() || !state.transform.isFinite()) return;
    const Rect frame = rect.standardized();
    // A picture fills the unit square in PDF, and this stretches that to the frame.
    const AffineTransform place{frame.width, 0, 0, frame.height, frame.x, frame.y};
    // A JPEG can't be turned in its own data without coding it anew, so its turn comes first in
    // the map, within the unit square.
    const AffineTransform turn = image.jpeg() ? image.jpeg()->toUpright : AffineTransform();
    drawObject(objects.image(image, state.interpolation),
               turn.concatenating(place).concatenating(state.transform));
}

void PDFWriter::drawObject(QPDFObjectHandle object, const AffineTransform& place) {
    paint(state.alpha, [&] {
        write("q");
        if (!place.isIdentity()) write(place);
        write(name("/XObject", "/X", object) + " Do");
        write("Q");
    });
}

void PDFWriter::draw(const PDFPage& page) {
    if (!state.transform.isFinite() || state.transform.determinant() == 0) return;
    drawObject(pages.form(page), state.transform);
}

void PDFWriter::beginLayer(const std::optional<ColorSpace>& space) {
    Content layer;
    layer.space = space;
    layer.outer = state;
    layer.savedStates = saved.size();
    contents.push_back(std::move(layer));
    // Opacity and mode are for the layer as a whole and are used when it ends. Its parts start
    // without them, but keep transform, clip and colour.
    state.alpha = 1;
    state.mode = BlendMode::normal;
    state.forgetWritten();
}

void PDFWriter::endLayer() {
    // The last content is the page, which isn't a layer, so a call too many does nothing.
    if (contents.size() < 2) return;
    while (saved.size() > contents.back().savedStates) restore();
    Content layer = std::move(contents.back());
    contents.pop_back();
    // Brings back the opacity and mode for the layer, and what the reader knows of the content
    // around it.
    state = std::move(layer.outer);
    if (layer.text.empty()) return;
    if (layer.blends || layer.space || state.alpha != 1 || state.mode != BlendMode::normal) {
        QPDFObjectHandle form = objects.group(layer.text, layer.resources.dictionary, mediaBox);
        if (layer.space)
            form.getDict().getKey("/Group").replaceKey("/CS", objects.colorSpace(*layer.space));
        // No map is needed, because the text of the layer is in page space already.
        return drawObject(form, {});
    }

    // Looks the same without a group.
    useCompositing(1);
    // Keeps the layer's clips and colours from what follows, so that the state brought back is
    // true again. The compositing set before is what the layer took for granted at its start.
    write("q");
    contents.back().text += layer.text;
    write("Q");
    // The text that was taken over refers to its objects by name, so they must be found here too.
    contents.back().resources.add(layer.resources);
}

void PDFWriter::endPage() {
    while (contents.size() > 1) endLayer();
    while (!saved.empty()) restore();
    QPDFObjectHandle page = QPDFObjectHandle::newDictionary();
    page.replaceKey("/Type", QPDFObjectHandle::newName("/Page"));
    page.replaceKey("/MediaBox",
                    pdfArray({mediaBox.minX(), mediaBox.minY(), mediaBox.maxX(), mediaBox.maxY()}));
    QPDFObjectHandle resources = contents[0].resources.dictionary;
    // Opaque paths in normal mode lead to neither entry, as a page starts with opacity 1 and
    // normal blending known.
    if (resources.hasKey("/ExtGState") || resources.hasKey("/XObject")) {
        // Where colours may mix, readers for print would mix them as inks. Other pages keep their
        // inks as they are, and can be imported again.
        QPDFObjectHandle group = QPDFObjectHandle::newDictionary();
        group.replaceKey("/S", QPDFObjectHandle::newName("/Transparency"));
        group.replaceKey("/CS", QPDFObjectHandle::newName("/DeviceRGB"));
        page.replaceKey("/Group", group);
    }
    page.replaceKey("/Resources", resources);
    page.replaceKey("/Contents", objects.pageContent(contents[0].text));
    QPDFPageDocumentHelper(file).addPage(QPDFPageObjectHelper(file.makeIndirectObject(page)),
                                         false);
    // Nothing can be drawn until the next page begins, as there is no content to write to.
    contents.clear();
}

Data PDFWriter::finish() {
    // Must come before the writer, which puts the catalog in the file as it finds it.
    pages.completeCatalog();
    Pl_Flate::setCompressionLevel(PDFObjects::compressionLevel);  // for the whole process
    QPDFWriter writer(file);
    writer.setOutputMemory();
    writer.setMinimumPDFVersion("1.7");
    writer.setObjectStreamMode(qpdf_o_disable);
    // The identifier is made from the content instead of the time, so that it doesn't differ from
    // one run to the next.
    writer.setDeterministicID(true);
    writer.write();
    const auto buffer = writer.getBufferSharedPointer();
    return Data(std::span<const std::uint8_t>(buffer->getBuffer(), buffer->getSize()));
}

}  // namespace

std::unique_ptr<PDFContext> PDFContext::create(std::string_view creator) {
    return std::make_unique<PDFWriter>(creator);
}

}  // namespace zerafin
