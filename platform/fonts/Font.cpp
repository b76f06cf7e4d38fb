/*
 * Turns the measures of a shared face, kept in font units, into points for one size. A Font holds
 * just the pointer to the face and the size, so the same face serves every size, and lengths are
 * multiplied by scale() when they are asked for. Counts, names and embedding rights do not depend
 * on the size and pass through unchanged.
 */
#include "platform/fonts/Font.h"

#include "platform/fonts/FontFace.h"
#include "platform/fonts/InstalledFonts.h"

namespace zerafin {

std::optional<Font> Font::installed(std::string_view postScriptName, double size) {
    auto face = InstalledFonts::named(postScriptName);
    return face ? std::optional(Font(std::move(face), size)) : std::nullopt;
}

Font::Match Font::closest(const std::string& family, const std::string& face, double weight,
                          double size) {
    auto match = InstalledFonts::closest(family, face, weight);
    return {Font(std::move(match.face), size), match.isSubstitute};
}

std::optional<Font> Font::fromData(const Data& data, double size) {
    // The blob owns this object: HarfBuzz calls the deleter when the last reference to the blob
    // goes, or at once if it cannot make the blob. Nothing else may delete it.
    auto* owner = new Data(data);
    auto face = FontFace::open(
        FontBlob(hb_blob_create(data.view().data(), data.size(), HB_MEMORY_MODE_READONLY, owner,
                                [](void* owner) { delete static_cast<Data*>(owner); })),
        0);
    return face ? std::optional(Font(std::move(face), size)) : std::nullopt;
}

const std::string& Font::postScriptName() const {
    return typeface->names.postScript;
}
const std::string& Font::familyName() const {
    return typeface->names.family;
}
double Font::weight() const {
    return typeface->names.weight;
}

double Font::ascent() const {
    return typeface->ascent * scale();
}
double Font::descent() const {
    return typeface->descent * scale();
}
double Font::lineGap() const {
    return typeface->lineGap * scale();
}
double Font::capHeight() const {
    return typeface->capHeight * scale();
}
double Font::xHeight() const {
    return typeface->xHeight * scale();
}

int Font::glyphCount() const {
    return typeface->glyphCount;
}
std::optional<GlyphID> Font::glyph(const std::string& name) const {
    return typeface->glyphNamed(name);
}
double Font::advance(GlyphID glyph) const {
    return typeface->advance(glyph) * scale();
}

std::optional<Path> Font::outline(GlyphID glyph, const AffineTransform& placement) const {
    // The face's outline stays in font units. Size and placement are combined into one transform,
    // so the path is converted once. The result is also empty when the transform itself yields
    // nothing.
    const auto outline = typeface->glyph(glyph).outline;
    return outline ? outline->transformed(placement.scaled(scale(), scale())) : std::nullopt;
}

bool Font::hasOutline(GlyphID glyph) const {
    return typeface->glyph(glyph).outline.has_value();
}

Rect Font::boundingBox(GlyphID glyph) const {
    return scaled(typeface->glyph(glyph).box);
}

std::vector<Font::Axis> Font::variations() const {
    return typeface->variations();
}
bool Font::permitsEditableEmbedding() const {
    return typeface->permitsEditableEmbedding();
}
std::optional<Font::File> Font::file() const {
    return typeface->file();
}

double Font::scale() const {
    // At 12 points with 1000 units to the em this is 0.012, so an advance of 500 units becomes 6
    // points.
    return pointSize / typeface->unitsPerEm;
}
Rect Font::scaled(const Rect& box) const {
    return AffineTransform::scale(scale(), scale()).apply(box);
}

}  // namespace zerafin
