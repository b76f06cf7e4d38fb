/*
 * Opens font bytes with FreeType and HarfBuzz side by side and answers questions about glyphs in
 * font units. The constructor's steps depend on each other: openTables() settles isOpenType and
 * unitsPerEm, which selectUnscaled() and makeShaper() need, and measure() uses both the shaper and
 * the loaded glyphs. Afterwards the HarfBuzz objects are immutable, while FreeType's reader has a
 * current size and one glyph slot that each load overwrites, so glyph loads are serialized by
 * readerMutex. For fonts without a `head` table or a Unicode map, the shaper calls back into this
 * class, which then takes that lock.
 */
#include "platform/fonts/FontFace.h"

#include FT_ADVANCES_H
#include FT_COLOR_H
#include FT_MULTIPLE_MASTERS_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H
#include <harfbuzz/hb-ot.h>
#include <unicode/ucnv.h>

#include <array>
#include <atomic>
#include <cmath>

namespace zerafin {

namespace {

// Opening and closing faces changes the library; everything else stays within a face. It is never
// released, since faces in static storage may outlive it otherwise.
struct Library {
    FT_Library library = nullptr;
    std::mutex mutex;

    Library() { FT_Init_FreeType(&library); }
};

Library& freeType() {
    static Library& library = *new Library;
    return library;
}

// Counting starts at 1, so 0 is never a face's serial.
std::uint64_t nextSerial() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

// The outline calls below expect that no element needs memory: exceptions must not pass through C.
struct OutlineReader {
    std::vector<PathElement> elements;
    Point start;

    explicit OutlineReader(const FT_Outline& outline) {
        // A contour gives at most one element for each of its points, plus a move, a closing line
        // and a close. A square of 4 points reserves 4 + 3 = 7.
        elements.reserve(outline.n_points + 3 * outline.n_contours);
    }

    static Point point(const FT_Vector* v) { return {v->x / 64.0, v->y / 64.0}; }

    // FreeType ends a contour with an explicit line to its start where needed. The close element
    // draws that line already, so it is dropped. The comparison can be exact because both points
    // come from the same integers.
    void closeContour() {
        if (elements.empty()) return;
        if (elements.back().kind == PathElement::line && elements.back().end() == start)
            elements.pop_back();
        elements.push_back({PathElement::close, {}});
    }

    // FreeType does not report the end of a contour, so the next move closes the one before. The
    // last one is closed by loadOutline().
    static int move(const FT_Vector* to, void* self) {
        auto& reader = *static_cast<OutlineReader*>(self);
        reader.closeContour();
        reader.start = point(to);
        return reader.add({PathElement::move, {reader.start}});
    }
    static int line(const FT_Vector* to, void* self) {
        return static_cast<OutlineReader*>(self)->add({PathElement::line, {point(to)}});
    }
    static int quadratic(const FT_Vector* control, const FT_Vector* to, void* self) {
        return static_cast<OutlineReader*>(self)->add(
            {PathElement::quadratic, {point(control), point(to)}});
    }
    static int cubic(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to,
                     void* self) {
        return static_cast<OutlineReader*>(self)->add(
            {PathElement::cubic, {point(control1), point(control2), point(to)}});
    }
    int add(const PathElement& element) {
        // Keeps one place free after the new element for the close that closeContour() adds
        // unchecked. With a capacity of 7, elements are accepted up to the sixth. Returning 1
        // makes FreeType stop, and loadOutline() then returns nothing.
        if (elements.size() + 2 > elements.capacity()) return 1;
        elements.push_back(element);
        return 0;
    }
};

// A character's place in the old Macintosh encoding, which many embedded fonts have as their only
// map.
std::optional<unsigned> macRomanCode(char32_t character) {
    static const auto codes = [] {
        std::array<char16_t, 256> characters{};
        UErrorCode status = U_ZERO_ERROR;
        char bytes[256];
        for (int i = 0; i < 256; ++i) bytes[i] = static_cast<char>(i);
        if (UConverter* converter = ucnv_open("macintosh", &status)) {
            // The 256 characters fill the array exactly and leave no room for a terminator, which
            // ICU reports merely as a warning.
            ucnv_toUChars(converter, characters.data(), characters.size(), bytes, 256, &status);
            ucnv_close(converter);
        }
        return characters;
    }();
    // Control codes below 0x20 are never matched. The letter é, U+00E9, is found at 0x8E.
    for (unsigned code = 0x20; code < codes.size(); ++code)
        if (codes[code] == character) return code;
    return std::nullopt;
}

const FontFace& faceOf(void* data) {
    return *static_cast<const FontFace*>(data);
}

hb_bool_t nominalGlyph(hb_font_t*, void* face, hb_codepoint_t character, hb_codepoint_t* glyph,
                       void*) noexcept {
    // Glyph 0 counts as not found, which tells HarfBuzz that the font lacks the character.
    // glyphFor() locks readerMutex, so nobody may shape while holding it.
    return (*glyph = faceOf(face).glyphFor(character)) != 0;
}

hb_position_t horizontalAdvance(hb_font_t*, void* face, hb_codepoint_t glyph, void*) noexcept {
    // An advance of 500.5 units is passed on as 32032.
    return static_cast<hb_position_t>(
        std::lround(faceOf(face).glyph(glyph).advance * FontFace::shaperUnits));
}

hb_font_funcs_t* makeFunctions(bool withAdvances) {
    hb_font_funcs_t* functions = hb_font_funcs_create();
    hb_font_funcs_set_nominal_glyph_func(functions, nominalGlyph, nullptr, nullptr);
    // Functions left unset are answered by the parent font, so an OpenType font keeps the advances
    // of its own tables.
    if (withAdvances)
        hb_font_funcs_set_glyph_h_advance_func(functions, horizontalAdvance, nullptr, nullptr);
    hb_font_funcs_make_immutable(functions);
    return functions;
}

}  // namespace

std::shared_ptr<const FontFace> FontFace::open(FontBlob blob, int index,
                                               std::optional<Names> names) {
    unsigned length = 0;
    const char* bytes = blob ? hb_blob_get_data(blob.get(), &length) : nullptr;
    if (!bytes || length == 0) return nullptr;

    FT_Face reader = nullptr;
    {
        // The library lock must end with this block: the constructor takes it again through
        // variations(), and so does the destructor, and the mutex is not recursive.
        auto& [library, mutex] = freeType();
        const std::lock_guard lock(mutex);
        if (FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(bytes), length, index,
                               &reader))
            return nullptr;
    }
    // From here on the face owns the reader, so the early return below closes it too. FreeType
    // reads the bytes in place, and moving the blob's pointer does not move them.
    std::shared_ptr<FontFace> face(new FontFace(std::move(blob), reader, index));
    // Fonts that have neither scalable outlines nor colours, such as plain black and white bitmap
    // fonts, are refused.
    if (face->glyphCount < 1 || (!FT_IS_SCALABLE(reader) && !face->hasColors)) return nullptr;
    if (names) face->names = std::move(*names);
    return face;
}

FontFace::FontFace(FontBlob fontBlob, FT_Face openedReader, int index)
    : serial(nextSerial()), blob(std::move(fontBlob)), reader(openedReader) {
    glyphCount = static_cast<int>(reader->num_glyphs);
    hasColors = FT_HAS_COLOR(reader);
    if (const char* name = FT_Get_Postscript_Name(reader)) names.postScript = name;
    if (reader->family_name) names.family = reader->family_name;

    openTables(index);
    selectUnscaled();
    makeShaper();
    measure();
}

FontFace::~FontFace() {
    // The shaper may hold a plain pointer to this face, so it goes first. The blob is a member and
    // is released after this body, hence its bytes still exist while FreeType closes the reader.
    font.reset();
    const std::lock_guard lock(freeType().mutex);
    FT_Done_Face(reader);
}

void FontFace::openTables(int index) {
    // HarfBuzz takes the font's place in the collection alone. An index of 0x20001 means font 1
    // with named instance 2, and the instance reaches the shaper later as coordinates.
    tables.reset(hb_face_create(blob.get(), index & 0xFFFF));
    const unsigned headLength = [&] {
        const FontBlob head(hb_face_reference_table(tables.get(), HB_TAG('h', 'e', 'a', 'd')));
        return hb_blob_get_length(head.get());
    }();
    // The presence of a `head` table decides whether HarfBuzz can read this font by itself. Type 1
    // and bare CFF have none.
    isOpenType = headLength > 0;
    if (!isOpenType) {
        // Stands in as a face without tables, so that such fonts can be shaped like others. The
        // glyph count has to be given because there is no table to read it from.
        tables.reset(hb_face_create_for_tables(
            [](hb_face_t*, hb_tag_t, void*) { return hb_blob_get_empty(); }, nullptr, nullptr));
        hb_face_set_glyph_count(tables.get(), glyphCount);
    }
    // FreeType tells no units for fonts that are nothing but pictures.
    unitsPerEm = reader->units_per_EM ? reader->units_per_EM : hb_face_get_upem(tables.get());
    // Both libraries must agree on the em. This has to come before the face is made immutable, as
    // later changes would be ignored.
    hb_face_set_upem(tables.get(), unitsPerEm);
    hb_face_make_immutable(tables.get());
}

void FontFace::makeShaper() {
    const auto setUp = [&](hb_font_t* created) {
        // Makes one font unit count as `shaperUnits` in HarfBuzz, which the divisions in measure()
        // and advance() undo.
        hb_font_set_scale(created, unitsPerEm * shaperUnits, unitsPerEm * shaperUnits);
        std::vector<float> coordinates;
        // The coordinates are those that FreeType has set, so both libraries show the same
        // instance. variations() locks readerMutex, which therefore must not be held here.
        for (const auto& axis : variations()) coordinates.push_back(static_cast<float>(axis.value));
        if (!coordinates.empty())
            hb_font_set_var_coords_design(created, coordinates.data(), coordinates.size());
        font.reset(created);
    };
    setUp(hb_font_create(tables.get()));

    const bool hasUnicodeMap = [&] {
        hb_set_t* characters = hb_set_create();
        hb_face_collect_unicodes(tables.get(), characters);
        const bool any = !hb_set_is_empty(characters);
        hb_set_destroy(characters);
        return any;
    }();
    if (!isOpenType || !hasUnicodeMap) {
        // The two function tables are shared by all faces and never released; the face itself is
        // passed as font data below.
        static hb_font_funcs_t* const onlyCharacters = makeFunctions(false);
        static hb_font_funcs_t* const charactersAndAdvances = makeFunctions(true);
        hb_font_make_immutable(font.get());
        // The sub-font keeps its own reference to the parent, so setUp() may replace the pointer
        // that held it.
        setUp(hb_font_create_sub_font(font.get()));
        // The plain `this` stays valid because a face cannot be copied or moved and drops its font
        // in its destructor.
        hb_font_set_funcs(font.get(), isOpenType ? onlyCharacters : charactersAndAdvances, this,
                          nullptr);
    }
    hb_font_make_immutable(font.get());
}

void FontFace::measure() {
    hb_font_extents_t extents{};
    if (isOpenType && hb_font_get_h_extents(font.get(), &extents)) {
        ascent = extents.ascender / double{shaperUnits};
        // HarfBuzz gives depths below the baseline as negative numbers: -12800 becomes a descent
        // of 200 units.
        descent = -extents.descender / double{shaperUnits};
        lineGap = std::max(0.0, extents.line_gap / double{shaperUnits});
    } else {
        ascent = reader->ascender;
        descent = -reader->descender;
        // FreeType's height is the distance between baselines. With 1200 for it, an ascent of 900
        // and a descent of 250, a gap of 50 remains.
        lineGap = std::max(0.0, reader->height - ascent - descent);
    }

    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(reader, FT_SFNT_OS2));
    // FreeType marks a missing table by version 0xFFFF, and the two heights exist from version 2
    // on.
    if (os2 && os2->version != 0xFFFF && os2->version >= 2) {
        capHeight = os2->sCapHeight;
        xHeight = os2->sxHeight;
    }
    // Measures the top of a letter's ink, or gives 0 if the font lacks the letter or it is blank.
    // The load functions can run without the lock here since no other thread knows the face yet.
    const auto heightOf = [&](char32_t letter) {
        const GlyphID id = findGlyph(letter);
        const Rect box = id ? loadGlyph(id).box : Rect::null();
        return box.isNull() ? 0 : std::max(0.0, box.maxY());
    };
    if (capHeight <= 0) capHeight = heightOf('H');
    if (xHeight <= 0) xHeight = heightOf('x');
}

// One pixel an em unit: FreeType then gives coordinates in 1/64 of a unit.
void FontFace::selectUnscaled() const {
    // The size is given in 1/64 of a point, and at 72 dpi a point is a pixel. Faces made of
    // pictures alone have no such size and keep the strike that was selected.
    if (FT_IS_SCALABLE(reader)) FT_Set_Char_Size(reader, unitsPerEm * 64, unitsPerEm * 64, 72, 72);
}

// Font units that a pixel of the largest pictures stands for; 0 without any.
double FontFace::selectLargestStrike() const {
    int best = -1;
    for (int i = 0; i < reader->num_fixed_sizes; ++i)
        if (best < 0 || reader->available_sizes[i].y_ppem > reader->available_sizes[best].y_ppem)
            best = i;
    if (best < 0 || reader->available_sizes[best].y_ppem <= 0 || FT_Select_Size(reader, best))
        return 0;
    // y_ppem is in 1/64 of a pixel: for 2048 units and pictures of 128 pixels it is 8192, which
    // gives 16 units a pixel. The strike stays selected, so callers must use selectUnscaled() when
    // done.
    return unitsPerEm * 64.0 / reader->available_sizes[best].y_ppem;
}

GlyphID FontFace::findGlyph(char32_t character) const {
    // FreeType selects a Unicode map on opening if there is one. Otherwise the first map that can
    // be selected is used, and it stays selected for later calls.
    if (!reader->charmap) {
        for (int i = 0; i < reader->num_charmaps; ++i)
            if (!FT_Set_Charmap(reader, reader->charmaps[i])) break;
        if (!reader->charmap) return 0;
    }
    if (reader->charmap->encoding != FT_ENCODING_APPLE_ROMAN)
        return FT_Get_Char_Index(reader, character);
    // This map is indexed by Macintosh codes, so the character must be translated first.
    const auto code = macRomanCode(character);
    return code ? FT_Get_Char_Index(reader, *code) : 0;
}

std::optional<Path> FontFace::loadOutline(GlyphID id) const {
    // Hinting would shift points to the pixel grid, and an embedded bitmap would take the
    // outline's place.
    if (!FT_IS_SCALABLE(reader) ||
        FT_Load_Glyph(reader, id, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) ||
        reader->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return std::nullopt;
    static constexpr FT_Outline_Funcs functions{OutlineReader::move,
                                                OutlineReader::line,
                                                OutlineReader::quadratic,
                                                OutlineReader::cubic,
                                                0,
                                                0};
    OutlineReader outline(reader->glyph->outline);
    if (FT_Outline_Decompose(&reader->glyph->outline, &functions, &outline)) return std::nullopt;
    outline.closeContour();
    Path path(std::move(outline.elements));
    const Rect box = path.boundingBox();
    // An outline without extent in either direction counts as blank. A bare horizontal line still
    // has a width and is kept.
    if (box.isNull() || (box.width == 0 && box.height == 0)) return std::nullopt;
    // Clockwise in all fonts, so that those of different formats can be joined.
    const bool isReversed =
        FT_Outline_Get_Orientation(&reader->glyph->outline) == FT_ORIENTATION_POSTSCRIPT;
    return isReversed ? path.reversed() : path;
}

FontFace::Glyph FontFace::loadGlyph(GlyphID id) const {
    Glyph glyph;
    glyph.outline = loadOutline(id);
    FT_Fixed advance = 0;
    // The result is in 1/65536 of a unit: 32768000 is 500. For OpenType fonts the field stays 0,
    // as HarfBuzz supplies their advances.
    if (!isOpenType && !FT_Get_Advance(reader, id, FT_LOAD_NO_HINTING, &advance))
        glyph.advance = advance / 65536.0;
    if (glyph.outline) glyph.box = glyph.outline->boundingBox();
    if (!hasColors) return glyph;

    FT_LayerIterator layer{};
    FT_UInt layerGlyph = 0, color = 0;
    Rect layersBox = Rect::null();
    // Each layer loaded here overwrites the reader's glyph slot, so the glyph's own outline has to
    // be copied out before.
    while (FT_Get_Color_Glyph_Layer(reader, id, &layerGlyph, &color, &layer))
        if (const auto outline = loadOutline(layerGlyph))
            layersBox = layersBox.united(outline->boundingBox());
    // Pictures are tried only if no layer had an outline, in the same order as in colorLayers().
    if (const double unit = layersBox.isNull() ? selectLargestStrike() : 0; unit > 0) {
        if (!FT_Load_Glyph(reader, id, FT_LOAD_COLOR | FT_LOAD_BITMAP_METRICS_ONLY) &&
            reader->glyph->format == FT_GLYPH_FORMAT_BITMAP && reader->glyph->bitmap.width > 0) {
            const auto& slot = *reader->glyph;
            layersBox = {slot.bitmap_left * unit,
                         (slot.bitmap_top - static_cast<int>(slot.bitmap.rows)) * unit,
                         slot.bitmap.width * unit, slot.bitmap.rows * unit};
        }
        selectUnscaled();
    }
    // A glyph with colours loses its plain outline, so hasOutline() is false for it. Ordinary
    // glyphs of a colour font keep theirs.
    if (!layersBox.isNull()) glyph.outline.reset(), glyph.box = layersBox;
    return glyph;
}

FontFace::Glyph FontFace::glyph(GlyphID id) const {
    // The cache is asked before locking, so known glyphs need not wait for the reader. Two threads
    // that miss the same glyph both load it, with the same result.
    if (auto known = glyphs.find(id)) return std::move(*known);
    Glyph glyph;
    // Numbers beyond the last glyph give an empty glyph without asking FreeType.
    if (id < static_cast<GlyphID>(glyphCount)) {
        const std::lock_guard lock(readerMutex);
        glyph = loadGlyph(id);
    }
    if (glyph.outline) outlineBytes += glyph.outline->elements().size_bytes();
    glyphs.store(id, glyph);
    return glyph;
}

std::size_t FontFace::byteCount() const {
    constexpr std::size_t readers = 32 << 10;  // what FreeType and HarfBuzz keep, mostly
    return readers + hb_blob_get_length(blob.get()) + outlineBytes;
}

double FontFace::advance(GlyphID id) const {
    if (id >= static_cast<GlyphID>(glyphCount)) return 0;
    // Takes no lock itself: in fonts that are not OpenType, HarfBuzz comes back through
    // horizontalAdvance() to glyph(), which locks readerMutex.
    return static_cast<double>(hb_font_get_glyph_h_advance(font.get(), id)) / shaperUnits;
}

GlyphID FontFace::glyphFor(char32_t character) const {
    const std::lock_guard lock(readerMutex);
    return findGlyph(character);
}

std::optional<GlyphID> FontFace::glyphNamed(const std::string& name) const {
    const std::lock_guard lock(readerMutex);
    // FreeType answers 0 for unknown names, so asking for the name of glyph 0 gives nothing as
    // well.
    const GlyphID id = FT_Get_Name_Index(reader, name.c_str());
    return id ? std::optional(id) : std::nullopt;
}

std::vector<Font::Axis> FontFace::variations() const {
    std::vector<Font::Axis> axes;
    FT_MM_Var* description = nullptr;
    const std::lock_guard lock(readerMutex);
    if (!FT_HAS_MULTIPLE_MASTERS(reader) || FT_Get_MM_Var(reader, &description)) return axes;
    std::vector<FT_Fixed> coordinates(description->num_axis);
    if (!FT_Get_Var_Design_Coordinates(reader, description->num_axis, coordinates.data())) {
        for (FT_UInt i = 0; i < description->num_axis; ++i) {
            // The tag packs four characters with the first in the highest byte: 0x77676874 is
            // "wght". Values are in 1/65536, so 45875200 is 700.
            const auto tag = static_cast<std::uint32_t>(description->axis[i].tag);
            axes.push_back({{static_cast<char>(tag >> 24), static_cast<char>(tag >> 16),
                             static_cast<char>(tag >> 8), static_cast<char>(tag)},
                            coordinates[i] / 65536.0});
        }
    }
    // FreeType's library lock is taken after readerMutex here. Code that holds the library lock
    // must not wait for a reader, or the two could block each other.
    const std::lock_guard libraryLock(freeType().mutex);
    FT_Done_MM_Var(freeType().library, description);
    return axes;
}

bool FontFace::permitsEditableEmbedding() const {
    constexpr unsigned restricted = 0x2, preview = 0x4, editable = 0x8, bitmapsOnly = 0x200;
    const unsigned permissions = FT_Get_FSType_Flags(reader);
    if (permissions & bitmapsOnly) return false;
    // The most generous permission wins: 0xC, preview and editable together, is allowed, and so is
    // 0, which sets no limits. 0x4 alone is not.
    return (permissions & editable) || !(permissions & (restricted | preview));
}

std::optional<Font::File> FontFace::file() const {
    if (!isOpenType) return std::nullopt;
    const auto dataOf = [](const FontBlob& file) {
        unsigned length = 0;
        const char* bytes = hb_blob_get_data(file.get(), &length);
        return Data(std::string_view(bytes, length));
    };
    const auto hasTable = [&](hb_tag_t tag) {
        const FontBlob table(hb_face_reference_table(tables.get(), tag));
        return hb_blob_get_length(table.get()) > 0;
    };
    const bool isCFF = hasTable(HB_TAG('C', 'F', 'F', ' ')) || hasTable(HB_TAG('C', 'F', 'F', '2'));
    // A file with one font is returned byte for byte. For a collection, the tables of the chosen
    // font are gathered into a new file below.
    if (hb_face_count(blob.get()) == 1) return Font::File{dataOf(blob), isCFF};

    const std::unique_ptr<hb_face_t, Releaser<hb_face_destroy>> single(hb_face_builder_create());
    hb_tag_t tags[64];
    for (unsigned start = 0;;) {
        unsigned count = std::size(tags);
        // `count` goes in as the room in `tags` and comes out as the number written. A font of 70
        // tables takes rounds of 64 and 6, and a third that yields 0 ends the loop.
        hb_face_get_table_tags(tables.get(), start, &count, tags);
        if (count == 0) break;
        for (unsigned i = 0; i < count; ++i) {
            const FontBlob table(hb_face_reference_table(tables.get(), tags[i]));
            hb_face_builder_add_table(single.get(), tags[i], table.get());
        }
        start += count;
    }
    const FontBlob file(hb_face_reference_blob(single.get()));
    if (hb_blob_get_length(file.get()) == 0) return std::nullopt;
    return Font::File{dataOf(file), isCFF};
}

const std::shared_ptr<const FontFace>& FontFace::lastResort() {
    // TrueType with one glyph, a hollow box half an em wide.
    static const auto& face = *new std::shared_ptr<const FontFace>([] {
        static const auto bytes = *decodeBase64(
            "AAEAAAAIAIAAAwAAY21hcAAMAEYAAAEMAAAALGdseWbj/"
            "rEJAAABPAAAAChoZWFkYQpDnAAAAIwAAAA2aGhlYQUWAWAA"
            "AADEAAAAJGhtdHgB9AAyAAABCAAAAARsb2NhAAAAFAAAATgAAAAEbWF4cAAEAAoAAADoAAAAIHBvc3QAAwAAAA"
            "ABZAAA"
            "ACAAAQAAAAEAAMsDU5JfDzz1AAMD6AAAAAAAAAAAAAAAAAAAAAAAMgAAAcICvAAAAAMAAgAAAAAAAAABAAADIP"
            "84AAAB"
            "9AAyADIBwgABAAAAAAAAAAAAAAAAAAAAAQABAAAAAQAIAAIAAAAAAAIAAAAAAAAAAAAAAAAAAAAAAfQAMgAAAA"
            "IAAAAD"
            "AAAAFAADAAEAAAAUAAQAGAAAAAIAAgAAAAD//wAA//"
            "8AAQAAAAAAFAACADIAAAHCArwAAwAHAAAzESERJxEhETIBkDL+"
            "1AK8/UQyAlj9qAAAAwAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA==");
        // The blob refers to the static bytes without owning them, which is why they have to be
        // static and no release function is given.
        return open(FontBlob(hb_blob_create(bytes.view().data(), bytes.size(),
                                            HB_MEMORY_MODE_READONLY, nullptr, nullptr)),
                    0, Names{"LastResort", "Last Resort", 0});
    }());
    return face;
}

}  // namespace zerafin
