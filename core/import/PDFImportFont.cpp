/*
 * Reads a PDF font dictionary and decodes shown strings into glyphs with their code, text, glyph
 * ID and width. Analysis goes from the name and encoding to the font program, the widths and the
 * Unicode map, and later steps use what earlier ones stored. Decoding then builds each glyph on
 * first use and keeps it by its code. Whatever lacks a reliable mapping throws
 * PDFAppearanceFailure through require, so a font that is returned has passed all checks on its
 * dictionary, while single codes are checked once they are used.
 */
#include "core/import/PDFImportFont.h"

#include <algorithm>

#include "core/import/PDFAppearanceFailure.h"
#include "core/import/PDFGlyphText.h"
#include "platform/base/Text.h"
#include "platform/fonts/Shaping.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumProgramBytes = 4 << 20;
// 131072 bytes, exactly two for each of the 65536 possible CIDs.
constexpr std::size_t maximumGlyphMapBytes = 128 << 10;
constexpr std::size_t maximumShownBytes = 100'000;
constexpr std::size_t maximumDifferences = 512;
constexpr std::size_t maximumWidthEntries = 4096;
constexpr std::int64_t symbolicFlag = 4;

constexpr std::string_view standardFonts[] = {
    "Helvetica",   "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique",
    "Times-Roman", "Times-Bold",     "Times-Italic",      "Times-BoldItalic",
    "Courier",     "Courier-Bold",   "Courier-Oblique",   "Courier-BoldOblique",
};

// NaN fails both comparisons, and negative widths are refused.
bool isMetric(double value) {
    return value >= 0 && value <= 10'000;
}

// Only these fonts may leave out how they are encoded and how wide they are.
bool isStandard(std::string_view subtype, std::string_view face) {
    return subtype == "Type1" && std::ranges::find(standardFonts, face) != std::end(standardFonts);
}

// Without the tag of a subset: "ABCDEF+Name".
std::string faceOf(const std::string& baseFont) {
    // The plus sign must be at index 6 with something after it, so "Abcdef+Name" and "ABCDEF+"
    // stay whole.
    const bool hasTag = baseFont.find('+') == 6 && baseFont.size() > 7 &&
                        std::all_of(baseFont.begin(), baseFont.begin() + 6,
                                    [](char c) { return c >= 'A' && c <= 'Z'; });
    return hasTag ? baseFont.substr(7) : baseFont;
}

// Asks for one byte beyond the limit to tell a stream that is too long from one that just fits.
// Bytes are added to the caller's count before the check, so a refused stream counts as well.
Data streamData(const PDFObject& stream, std::size_t limit, std::int64_t& readBytes) {
    const auto data = stream.streamData(limit + 1);
    if (data) readBytes += static_cast<std::int64_t>(data->size());
    require(data && data->size() <= limit,
            "Font program/mapping is invalid or exceeds supported limits.");
    return *data;
}

// Only a missing key gives the default; a value of the wrong type or out of range throws.
double metric(const PDFObject& dictionary, std::string_view key, double absent) {
    if (dictionary[key].isNull()) return absent;
    const auto number = dictionary[key].number();
    require(number && isMetric(*number), "Invalid PDF font metric.");
    return *number;
}

// The table mixes two forms, a first CID with a list of widths and a first and last CID with one
// width. [1 [500 600] 10 12 700] gives 1 the width 500, 2 the width 600, and 10 to 12 the width
// 700.
std::unordered_map<int, double> parseCIDWidths(const PDFObject& table) {
    std::unordered_map<int, double> widths;
    if (table.isNull()) return widths;
    require(table.isArray() && table.size() <= maximumWidthEntries,
            "Invalid/excessive CID width table.");
    // The step depends on the form of the entry, two or three items, so the body advances i.
    for (std::size_t i = 0; i < table.size();) {
        const auto first = table[i].integer();
        require(first && *first >= 0 && *first <= 0xFFFF, "Invalid CID width entry.");
        if (const PDFObject list = table[i + 1]; list.isArray()) {
            // Keeps the last CID within 0xFFFF: a list that starts at 0xFFFE may hold two widths.
            require(static_cast<std::int64_t>(list.size()) <= 0x10000 - *first,
                    "Excessive CID width range.");
            for (std::size_t k = 0; k < list.size(); ++k) {
                const auto width = list[k].number();
                // A CID that already has a width makes emplace report false, which counts as an
                // overlap.
                require(width && isMetric(*width) && widths.emplace(*first + k, *width).second,
                        "Invalid/overlapping CID widths.");
            }
            i += 2;
            continue;
        }
        const auto last = table[i + 1].integer();
        const auto width = table[i + 2].number();
        require(last && *last >= *first && *last <= 0xFFFF && width && isMetric(*width),
                "Invalid CID width range.");
        // Since overlaps throw, the map cannot grow beyond 65536 entries, however many ranges are
        // listed.
        for (auto cid = *first; cid <= *last; ++cid)
            require(widths.emplace(cid, *width).second, "Overlapping CID widths.");
        i += 3;
    }
    return widths;
}

// The font's own glyph for a text, which no other font had to step in for.
std::optional<GlyphID> validatedGlyph(const std::string& text, const Font& font) {
    // Shaping the text shows which glyph layout would really use. More than one run or glyph means
    // that no single glyph stands for the text.
    const ShapedLine line = shapeLine(utf16(text), TextAttributes{font});
    if (line.runs.size() != 1 || line.runs[0].glyphs.size() != 1) return std::nullopt;
    const GlyphRun& run = line.runs[0];
    // A different PostScript name reveals a substitute font, and glyph 0 is the one for missing
    // characters.
    if (run.font.postScriptName() != font.postScriptName() || run.glyphs[0].glyph == 0)
        return std::nullopt;
    return run.glyphs[0].glyph;
}

}  // namespace

// Makes a font ready for decode or throws. The caller's byte count grows with each stream read,
// even if the font is refused later.
std::shared_ptr<PDFImportFont> PDFImportFont::analyse(const PDFObject& dictionary,
                                                      std::int64_t& readBytes) {
    const std::shared_ptr<PDFImportFont> font(new PDFImportFont);
    const auto baseFont = dictionary["BaseFont"].name(), subtype = dictionary["Subtype"].name();
    require(baseFont && baseFont->size() <= 1024 &&
                (subtype == "Type1" || subtype == "TrueType" || subtype == "Type0"),
            "Unsupported font type or missing font identity (including Type 3).");
    font->faceName = faceOf(*baseFont);
    font->localFont = Font::installed(font->faceName, unitSize);
    // Needs faceName, which decides whether the encoding may be missing, and sets codeBytes, which
    // the Unicode map is parsed with.
    font->readEncoding(dictionary, *subtype);

    // A composite font keeps its descriptor and widths in its descendant; readEncoding has made
    // sure that there is exactly one.
    const PDFObject holder = font->isComposite() ? dictionary["DescendantFonts"][0] : dictionary;
    const PDFObject descriptor = holder["FontDescriptor"];
    // Missing flags count as 0, thus as not symbolic. Composite fonts are exempt, as their codes
    // lead to glyph IDs and their text comes from ToUnicode.
    require(font->isComposite() || !(descriptor["Flags"].integer().value_or(0) & symbolicFlag),
            "Symbolic TrueType/Type 1 font mapping is unsupported.");
    // An installed font may step in for a simple font only. Composite codes lead to glyph IDs,
    // which have a meaning only in the program they were written for.
    if (!font->readProgram(descriptor, readBytes)) {
        font->sourceFont = font->localFont;
        require(font->sourceFont.has_value(),
                "The requested font is missing and has no usable embedded outline program.");
        require(!font->isComposite(),
                "Composite glyph IDs require a validated embedded font program.");
    }
    if (font->isComposite())
        font->readCompositeMetrics(holder, readBytes);
    else
        font->readWidths(dictionary, *subtype);

    // Simple fonts can do without this map, as their text also follows from the encoding or from
    // glyph names.
    if (const PDFObject map = dictionary["ToUnicode"]; !map.isNull())
        font->unicode = PDFTextCMap::parse(
            streamData(map, PDFTextCMap::maximumBytes, readBytes).span(), font->codeBytes);
    else
        require(!font->isComposite(), "Composite text has no ToUnicode character mapping.");
    return font;
}

// Sets the encoding and, for composite fonts, two bytes for each code. Simple fonts may also get
// differences that override single codes.
void PDFImportFont::readEncoding(const PDFObject& dictionary, std::string_view subtype) {
    const PDFObject entry = dictionary["Encoding"];
    if (subtype == "Type0") {
        require(entry.name() == "Identity-H",
                "Only horizontal Identity-H composite encoding is supported; custom/vertical CMaps "
                "need preserved appearance.");
        const PDFObject descendants = dictionary["DescendantFonts"];
        require(descendants.size() == 1 && descendants[0]["Subtype"].name() == "CIDFontType2",
                "Only embedded TrueType CIDFontType2 composite fonts are supported.");
        codeBytes = 2;
        encoding = "Identity-H";
        return;
    }
    // Without an entry the font's built-in encoding would apply, which is known only for the
    // standard fonts.
    require(!entry.isNull() || isStandard(subtype, faceName),
            "A nonstandard built-in font encoding is not a reliable character mapping.");
    // The entry is either the name itself or a dictionary with a BaseEncoding. With neither,
    // StandardEncoding is used.
    encoding =
        (entry.isDictionary() ? entry["BaseEncoding"] : entry).name().value_or("StandardEncoding");
    if (entry.isDictionary() && !entry["Differences"].isNull())
        readDifferences(entry["Differences"]);
    // Unknown names must stop here, because baseEncodingText would read them as WinAnsiEncoding.
    require(isBaseEncoding(encoding) && faceName != "Symbol" && faceName != "ZapfDingbats",
            "Symbolic/custom font encoding has no supported character mapping.");
}

// A number sets the code and each name after it takes the next one: [65 /A /B 97 /a] gives 65 to
// A, 66 to B and 97 to a.
void PDFImportFont::readDifferences(const PDFObject& list) {
    constexpr const char* failure = "Invalid font encoding differences.";
    require(list.isArray() && list.size() <= maximumDifferences,
            "Invalid/excessive font encoding differences.");
    // Empty until the first number, so a name that comes before it fails.
    std::optional<std::int64_t> code;
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (const auto number = list[i].integer()) {
            require(*number >= 0 && *number <= 255, failure);
            code = number;
            continue;
        }
        const auto name = list[i].name();
        // After a name for 255 the code is 256, and one more name fails. So does a second name for
        // the same code.
        require(name && code && *code <= 255 && differences.emplace(*code, *name).second, failure);
        ++*code;
    }
}

// Returns false only if the descriptor has no program at all. One that cannot be used throws, so
// no installed font quietly takes its place.
bool PDFImportFont::readProgram(const PDFObject& descriptor, std::int64_t& readBytes) {
    PDFObject program;
    for (const char* key : {"FontFile2", "FontFile3", "FontFile"}) {
        if (descriptor[key].isNull()) continue;
        // Goes through all three keys, because a second program would leave open which one the PDF
        // means.
        require(program.isNull(), "Ambiguous embedded font programs.");
        program = descriptor[key];
    }
    if (program.isNull()) return false;
    sourceFont = Font::fromData(streamData(program, maximumProgramBytes, readBytes), unitSize);
    require(sourceFont.has_value(), "The embedded font program cannot be validated by this Mac.");
    return true;
}

void PDFImportFont::readCompositeMetrics(const PDFObject& descendant, std::int64_t& readBytes) {
    const PDFObject map = descendant["CIDToGIDMap"];
    // Without a map, or with Identity, cidToGID stays empty and makeGlyph takes the code itself as
    // the glyph ID.
    if (!map.isNull() && map.name() != "Identity")
        cidToGID = streamData(map, maximumGlyphMapBytes, readBytes);
    widths = parseCIDWidths(descendant["W"]);
    defaultWidth = metric(descendant, "DW", 1000);
}

// Fills widths by code. A standard font without a table leaves both widths and defaultWidth alone,
// so that makeGlyph asks the font for its own advance.
void PDFImportFont::readWidths(const PDFObject& dictionary, std::string_view subtype) {
    const PDFObject list = dictionary["Widths"];
    if (list.isNull())
        return require(isStandard(subtype, faceName),
                       "A nonstandard font has no explicit PDF width table.");
    const auto first = dictionary["FirstChar"].integer(), last = dictionary["LastChar"].integer();
    // Codes are single bytes, and the list must fit them exactly: 32 to 34 needs three widths.
    require(first && last && *first >= 0 && *last >= *first && *last <= 255 && list.isArray() &&
                static_cast<std::int64_t>(list.size()) == *last - *first + 1,
            "Invalid simple-font width table.");
    for (std::size_t i = 0; i < list.size(); ++i) {
        const auto width = list[i].number();
        require(width && isMetric(*width), "Invalid PDF glyph width.");
        widths.emplace(*first + i, *width);
    }
    // Used for codes outside the table, with 0 if the descriptor names no width.
    defaultWidth = metric(dictionary["FontDescriptor"], "MissingWidth", 0);
}

// Gives one glyph for each code, in the order shown. The length must be a multiple of codeBytes,
// so the second byte of a pair is there to be read.
std::vector<PDFImportFont::Glyph> PDFImportFont::decode(std::string_view bytes) {
    require(bytes.size() <= maximumShownBytes && bytes.size() % codeBytes == 0,
            "Invalid or excessive encoded text length.");
    std::vector<Glyph> shown;
    shown.reserve(bytes.size() / codeBytes);
    for (std::size_t i = 0; i < bytes.size(); i += codeBytes) {
        // The cast keeps bytes from 0x80 on from turning negative.
        int code = static_cast<unsigned char>(bytes[i]);
        // The high byte comes first: 0x01 0x41 is code 0x0141, or 321.
        if (isComposite()) code = code << 8 | static_cast<unsigned char>(bytes[i + 1]);
        auto known = glyphs.find(code);
        // makeGlyph runs before anything is stored, so a code that fails is not kept and throws
        // again next time.
        if (known == glyphs.end()) known = glyphs.emplace(code, makeGlyph(code)).first;
        shown.push_back(known->second);
    }
    return shown;
}

// Finds a glyph ID and a text for the code by one of three routes, lets ToUnicode replace the
// text, and throws if either is missing at the end.
PDFImportFont::Glyph PDFImportFont::makeGlyph(int code) const {
    constexpr const char* unmapped = "A used character code has no reliable Unicode/glyph mapping.";
    std::optional<GlyphID> glyph;
    std::optional<std::string> text;
    if (isComposite()) {
        // The map has two bytes for each CID: code 3 uses bytes 6 and 7 and needs a size of at
        // least 8.
        require(!cidToGID || cidToGID->size() >= 2u * code + 2, "CIDToGID mapping is incomplete.");
        glyph = cidToGID ? (*cidToGID)[2 * code] << 8 | (*cidToGID)[2 * code + 1] : code;
    } else if (const auto name = differences.find(code); name != differences.end()) {
        // The name alone selects the glyph. Its text may still be missing here if ToUnicode
        // supplies it below.
        glyph = source().glyph(name->second);
        text = glyphNameText(name->second);
    } else {
        text = baseEncodingText(code, encoding);
        // The glyph comes from shaping the text, so this must happen before ToUnicode replaces
        // that text.
        if (text) glyph = validatedGlyph(*text, source());
        require(glyph.has_value(), "The encoded character has no validated source glyph.");
    }
    // A map overrides the text found so far even for codes it leaves out, which then fail as
    // unmapped.
    if (unicode) {
        const auto meaning = unicode->values.find(code);
        text = meaning == unicode->values.end() ? std::nullopt : std::optional(meaning->second);
    }
    require(text && glyph && *glyph > 0 && *glyph < static_cast<GlyphID>(source().glyphCount()),
            unmapped);

    // A listed width comes first, then the default, and the font's own advance only if neither is
    // set.
    const auto listed = widths.find(code);
    const double width = listed != widths.end() ? listed->second
                         : defaultWidth         ? *defaultWidth
                                                : source().advance(*glyph);
    // Table widths were checked when read; this one also covers an advance that comes from the
    // font.
    require(isMetric(width), "Invalid glyph advance.");
    return {code, *text, *glyph, width};
}

}  // namespace zerafin
