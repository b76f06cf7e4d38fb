#include "platform/pages/PageFont.h"

#include <GlobalParams.h>
#include <XRef.h>
#include <fofi/FoFiTrueType.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <fstream>
#include <iterator>

#include "platform/fonts/FontFace.h"
#include "platform/fonts/InstalledFonts.h"
#include "platform/fonts/Shaping.h"
#include "platform/pages/PopplerVersions.h"

namespace zerafin {
namespace {

// Large files that serve many pages.
std::optional<Font> fontFile(const std::string& path) {
    static auto& opened = *new Cache<std::string, Font>(16);
    if (auto known = opened.find(path)) return known;
    std::ifstream stream(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(stream), {}};
    const auto font = Font::fromData(Data(bytes), 1);
    if (font) opened.store(path, *font);
    return font;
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
    if (const auto path = poppler::systemFontFile(described))
        if (auto font = fontFile(*path)) return font;
    return standardFont(described);
}

// Else what Poppler tells as the text are mere codes.
bool tellsText(const GfxCIDFont& described, XRef& file) {
    if (described.hasToUnicodeCMap() || !described.getCollection() ||
        described.getCollection()->toStr() != "Adobe-Identity")
        return true;
    // Some files only name the mapping, "Identity-H": the codes are Unicode.
    const Object dictionary = file.fetch(*described.getID());
    return dictionary.isDict() && dictionary.dictLookup("ToUnicode").isName();
}

bool isInvisible(UChar32 character) {
    return u_charType(character) == U_CONTROL_CHAR || u_isUWhiteSpace(character) ||
           u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

// A wider substitute is squeezed into its place.
AffineTransform squeezed(const AffineTransform& placement, double advance, double room) {
    constexpr double none = 1e-6;  // accents have no width of their own
    return room > none && room < 0.97 * advance ? placement.scaled(room / advance, 1) : placement;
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
    result->isSubstitute = true;
    if (described.isCIDFont())
        result->hasText = tellsText(static_cast<const GfxCIDFont&>(described), file);
    else
        result->mapNames(static_cast<Gfx8BitFont&>(described));
    return result;
}

bool PageFont::loadEmbedded(GfxFont& described, GfxFontType type,
                            const std::vector<unsigned char>& file) {
    const auto tables = [&] { return FoFiTrueType::make(file.data(), file.size(), 0); };
    switch (type) {
        case fontType1:
        case fontType1C:
        case fontType1COT:
            mapNames(static_cast<Gfx8BitFont&>(described));
            return true;
        case fontTrueType:
        case fontTrueTypeOT: {
            const auto source = tables();
            if (!source) return false;
            glyphs = poppler::glyphsByCode(static_cast<Gfx8BitFont&>(described), *source);
            return true;
        }
        case fontCIDType2:
        case fontCIDType2OT:
        case fontCIDType0COT: {
            auto& composite = static_cast<GfxCIDFont&>(described);
            if (composite.getCIDToGIDLen() > 0) {
                const auto& map = composite.getCIDToGID();
                glyphs.assign(&map[0], &map[0] + composite.getCIDToGIDLen());
                return true;
            }
            const auto source = tables();
            if (!source) return type == fontCIDType0COT;
            if (type == fontCIDType0COT) glyphs = poppler::glyphsByCID(*source);
            return true;
        }
        default:
            return true;  // a bare CFF font finds its glyphs by the codes themselves
    }
}

void PageFont::mapNames(Gfx8BitFont& described) {
    glyphs.assign(256, missingGlyph);
    for (int code = 0; code < 256; code++) {
        const char* name = described.getCharName(code);
        if (!name) continue;
        auto glyph = font.glyph(name);
        if (!glyph)
            if (const Unicode character = globalParams->mapNameToUnicodeText(name))
                if (const GlyphID found = font.face()->glyphFor(character)) glyph = found;
        if (!glyph)
            if (const char* other = GfxFont::getAlternateName(name)) glyph = font.glyph(other);
        glyphs[code] = glyph.value_or(missingGlyph);
    }
}

std::optional<Path> PageFont::outline(CharCode code, std::span<const Unicode> text, double room,
                                      const AffineTransform& placement) const {
    const bool isListed = code < glyphs.size();
    const GlyphID glyph = isListed ? glyphs[code] : code;
    if (!isSubstitute) return font.outline(glyph, placement);
    // Where the substitute has other glyphs under the codes, the text tells what to show.
    if (isListed && glyph != missingGlyph)
        return font.outline(glyph, squeezed(placement, font.advance(glyph), room));
    if (hasText && !text.empty()) return spelled(text, room, placement);
    // Tabs and the like have no name, or one that nobody knows.
    return isListed ? std::nullopt : font.outline(missingGlyph, placement);
}

std::optional<Path> PageFont::spelled(std::span<const Unicode> characters, double room,
                                      const AffineTransform& placement) const {
    constexpr Unicode softHyphen = 0xAD;  // pages have it only where it shows
    icu::UnicodeString text;
    for (const Unicode character : characters)
        text.append(static_cast<UChar32>(character == softHyphen ? '-' : character));
    const std::u16string_view units(text.getBuffer(), text.length());

    if (text.countChar32() == 1) {
        const UChar32 character = text.char32At(0);
        if (isInvisible(character)) return std::nullopt;
        // A page may mix scripts that no single font has.
        const Font fitting(InstalledFonts::forCluster(font.face(), units), 1);
        const GlyphID glyph = fitting.face()->glyphFor(character);
        return fitting.outline(glyph, squeezed(placement, fitting.advance(glyph), room));
    }
    // Of a ligature, the substitute may have the letters only.
    const ShapedLine line = shapeLine(units, {font});
    const AffineTransform start = squeezed(placement, line.width, room);
    PathBuilder letters;
    for (const auto& run : line.runs)
        for (const auto& glyph : run.glyphs)
            if (const auto outline = run.font.outline(
                    glyph.glyph, start.translated(glyph.position.x, glyph.position.y)))
                letters.append(*outline);
    return letters.build();
}

}  // namespace zerafin
