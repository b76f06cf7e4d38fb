/*
 * Splits a colour glyph into layers, first as outlines with palette colours and, when there are
 * none, as one picture from the font's largest bitmaps. FontFace produces the layers in font units
 * under readerMutex, and Font scales them to its size. Choosing a bitmap size changes the state of
 * the shared reader, so it is set back before the lock is released.
 */
#include "platform/fonts/FontFace.h"

#include FT_COLOR_H

namespace zerafin {

std::vector<Font::ColorLayer> Font::colorLayers(GlyphID glyph) const {
    auto layers = typeface->colorLayers(glyph);
    for (auto& layer : layers) {
        // An outline that cannot be transformed becomes an empty path, so the number and order of
        // layers stay the same.
        if (auto* outline = std::get_if<PaintedOutline>(&layer))
            outline->path = outline->path.transformed(AffineTransform::scale(scale(), scale()))
                                .value_or(Path{});
        else
            std::get<Picture>(layer).box = scaled(std::get<Picture>(layer).box);
    }
    return layers;
}

std::vector<Font::ColorLayer> FontFace::colorLayers(GlyphID id) const {
    std::vector<Font::ColorLayer> layers;
    if (!hasColors || id >= static_cast<GlyphID>(glyphCount)) return layers;
    const std::lock_guard lock(readerMutex);

    FT_Color* palette = nullptr;
    FT_Palette_Data paletteData{};
    // Without a usable palette the outlines are still returned, all in the colour of the text.
    if (FT_Palette_Data_Get(reader, &paletteData) || FT_Palette_Select(reader, 0, &palette))
        palette = nullptr;
    // A zeroed iterator makes FreeType start at the glyph's first layer; each call then moves it
    // on.
    FT_LayerIterator layer{};
    FT_UInt layerGlyph = 0, index = 0;
    constexpr FT_UInt textColor = 0xFFFF;
    while (FT_Get_Color_Glyph_Layer(reader, id, &layerGlyph, &index, &layer)) {
        auto outline = loadOutline(layerGlyph);
        if (!outline) continue;
        std::optional<Color> color;
        // The index comes from the font and must be checked: in a palette of 3 entries, 0 to 2 are
        // valid, and a layer with index 3 gets the text's colour.
        if (index != textColor && palette && index < paletteData.num_palette_entries) {
            const FT_Color& entry = palette[index];
            color = Color{ColorSpace::sRGB(),
                          {entry.red / 255.0, entry.green / 255.0, entry.blue / 255.0},
                          entry.alpha / 255.0};
        }
        layers.push_back(Font::PaintedOutline{std::move(*outline), color});
    }
    if (!layers.empty()) return layers;

    const double unit = selectLargestStrike();
    if (unit > 0 && !FT_Load_Glyph(reader, id, FT_LOAD_COLOR) &&
        reader->glyph->format == FT_GLYPH_FORMAT_BITMAP &&
        reader->glyph->bitmap.pixel_mode == FT_PIXEL_MODE_BGRA) {
        const auto& slot = *reader->glyph;
        const auto& bitmap = slot.bitmap;
        const int width = static_cast<int>(bitmap.width), height = static_cast<int>(bitmap.rows);
        std::vector<std::uint8_t> pixels;
        pixels.reserve(std::size_t{4} * width * height);
        for (int y = 0; y < height; ++y) {
            // Rows lie `pitch` bytes apart, which can differ from 4 * width, so each row's start
            // is computed anew. The inner loop turns FreeType's BGRA into RGBA.
            const std::uint8_t* row = bitmap.buffer + std::ptrdiff_t{y} * bitmap.pitch;
            for (const std::uint8_t* p = row; p < row + 4 * width; p += 4)
                pixels.insert(pixels.end(), {p[2], p[1], p[0], p[3]});
        }
        if (width > 0 && height > 0)
            layers.push_back(
                Font::Picture{Image(width, height, ColorSpace::sRGB(), std::move(pixels)),
                              {slot.bitmap_left * unit, (slot.bitmap_top - height) * unit,
                               width * unit, height * unit}});
    }
    // Also needed when no picture was loaded, since the strike may be selected already and later
    // outlines would come out at its size.
    selectUnscaled();
    return layers;
}

}  // namespace zerafin
