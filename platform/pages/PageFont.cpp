#include "platform/pages/PageFont.h"

#include <GlobalParams.h>
#include <fofi/FoFiTrueType.h>
#include <goo/gmem.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <fstream>
#include <iterator>

#include "platform/fonts/FontFace.h"
#include "platform/fonts/InstalledFonts.h"

namespace zerafin {
namespace {

std::vector<GlyphID> takeMap(int* map, int count) {
    const std::vector<GlyphID> glyphs(map, map ? map + count : map);
    gfree(map);
    return glyphs;
}

std::optional<Font> fontFile(const std::string& path) {
    std::ifstream stream(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(stream), {}};
    return Font::fromData(Data(bytes), 1);
}

// Of the kind that the file describes.
std::optional<Font> standardFont(const GfxFont& described) {
    constexpr const char* names[3][4] = {
        {"Helvetica", "Helvetica-Oblique", "Helvetica-Bold", "Helvetica-BoldOblique"},
        {"Times-Roman", "Times-Italic", "Times-Bold", "Times-BoldItalic"},
        {"Courier", "Courier-Oblique", "Courier-Bold", "Courier-BoldOblique"}};
    const int kind = described.isFixedWidth() ? 2 : described.isSerif() ? 1 : 0;
    return Font::installed(names[kind][2 * described.isBold() + described.isItalic()], 1);
}

// A font installed under the name, without the "ABCDEF+" of subsets; else the likest one.
std::optional<Font> installedFont(GfxFont& described, XRef& file) {
    if (const auto& name = described.getName()) {
        const std::size_t plus = name->find('+');
        if (auto font = Font::installed(plus == 6 ? name->substr(7) : *name, 1)) return font;
    }
    // What this finds first is the embedded font, which is of no use when it comes to this.
    const auto place = described.locateFont(&file, nullptr);
    if (place && place->locType == gfxFontLocExternal)
        if (auto font = fontFile(place->path)) return font;
    SysFontType type;
    int number;
    const std::unique_ptr<GooString> path(
        globalParams->findSystemFontFile(&described, &type, &number));
    if (path)
        if (auto font = fontFile(path->toStr())) return font;
    return standardFont(described);
}

}  // namespace

std::shared_ptr<const PageFont> PageFont::load(GfxFont& described, XRef& file) {
    Ref embedded;
    if (described.getEmbeddedFontID(&embedded)) {
        const auto bytes = described.readEmbFontFile(&file);
        auto font = bytes ? Font::fromData(Data(std::span(*bytes)), 1) : std::nullopt;
        if (font) {
            const std::shared_ptr<PageFont> result(new PageFont(std::move(*font)));
            if (result->loadEmbedded(described, described.getType(), *bytes)) return result;
        }
    }
    auto font = installedFont(described, file);
    if (!font) return nullptr;
    const std::shared_ptr<PageFont> result(new PageFont(std::move(*font)));
    if (described.isCIDFont()) {
        const auto& composite = static_cast<const GfxCIDFont&>(described);
        result->mapsByText = true;
        result->hasText = described.hasToUnicodeCMap() || !composite.getCollection() ||
                          composite.getCollection()->toStr() != "Adobe-Identity";
    } else {
        // Tabs and the like have no name, or one that nobody knows.
        const GlyphID blank = result->font.face()->glyphFor(' ');
        result->mapNames(static_cast<Gfx8BitFont&>(described), blank);
        result->measure(static_cast<Gfx8BitFont&>(described));
    }
    return result;
}

bool PageFont::loadEmbedded(GfxFont& described, GfxFontType type,
                            const std::vector<unsigned char>& file) {
    const auto tables = [&] { return FoFiTrueType::make(file.data(), file.size()); };
    switch (type) {
        case fontType1:
        case fontType1C:
        case fontType1COT:
            mapNames(static_cast<Gfx8BitFont&>(described), 0);
            return true;
        case fontTrueType:
        case fontTrueTypeOT: {
            const auto source = tables();
            if (!source) return false;
            glyphs =
                takeMap(static_cast<Gfx8BitFont&>(described).getCodeToGIDMap(source.get()), 256);
            return true;
        }
        case fontCIDType2:
        case fontCIDType2OT:
        case fontCIDType0COT: {
            auto& composite = static_cast<GfxCIDFont&>(described);
            if (const int* map = composite.getCIDToGID()) {
                glyphs.assign(map, map + composite.getCIDToGIDLen());
                return true;
            }
            const auto source = tables();
            if (!source) return type == fontCIDType0COT;
            int count = 0;
            int* map = type == fontCIDType0COT ? source->getCIDToGIDMap(&count)
                                               : composite.getCodeToGIDMap(source.get(), &count);
            glyphs = takeMap(map, count);
            return true;
        }
        default:
            return true;  // a bare CFF font finds its glyphs by the codes themselves
    }
}

void PageFont::mapNames(Gfx8BitFont& described, GlyphID unknown) {
    glyphs.assign(256, unknown);
    for (int code = 0; code < 256; code++) {
        const char* name = described.getCharName(code);
        if (!name) continue;
        const Unicode character = globalParams->mapNameToUnicodeText(name);
        auto glyph = font.glyph(name);
        if (!glyph)
            if (const GlyphID found = font.face()->glyphFor(character)) glyph = found;
        if (!glyph)
            if (const char* other = GfxFont::getAlternateName(name)) glyph = font.glyph(other);
        glyphs[code] = glyph.value_or(u_iscntrl(character) ? unknown : 0);
    }
}

void PageFont::measure(const Gfx8BitFont& described) {
    for (int code = 0; code < 256; code++) widths.push_back(described.getWidth(code));
}

std::optional<Path> PageFont::outline(CharCode code, std::span<const Unicode> text,
                                      const AffineTransform& placement) const {
    if (mapsByText) {
        // Its codes are those of another font.
        if (text.empty() || !hasText) return font.outline(0, placement);
        if (u_iscntrl(text[0])) return std::nullopt;
        // A page may mix scripts that no single font has.
        char16_t units[2];
        int count = 0;
        U16_APPEND_UNSAFE(units, count, text[0]);
        const Font fitting(InstalledFonts::forCluster(font.face(), {units, std::size_t(count)}), 1);
        return fitting.outline(fitting.face()->glyphFor(text[0]), placement);
    }
    const GlyphID glyph = code < glyphs.size() ? glyphs[code] : code;
    if (code < widths.size() && widths[code] > 0) {
        // A wider substitute is squeezed into its place.
        const double advance = font.advance(glyph);
        if (widths[code] < 0.97 * advance)
            return font.outline(glyph, placement.scaled(widths[code] / advance, 1));
    }
    return font.outline(glyph, placement);
}

}  // namespace zerafin
