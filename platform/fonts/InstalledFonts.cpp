/*
 * Finds fonts of the machine by PostScript name, by family and weight, or by the characters of a
 * grapheme cluster. The first request fills an index from Fontconfig's lists and then adds
 * well-known names that other installed fonts can serve; an entry opens its file when its face is
 * first asked for. closest() goes from the exact name over the family to Fontconfig's order of
 * similarity, and forCluster() walks that same order for a font that covers the cluster. The index
 * and both caches live until the process ends, so pointers to entries stay valid.
 */
#include "platform/fonts/InstalledFonts.h"

#include <fontconfig/fontconfig.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <unordered_map>

#include "platform/base/Text.h"

namespace zerafin::InstalledFonts {

namespace {

using Pattern = std::unique_ptr<FcPattern, Releaser<FcPatternDestroy>>;

// One step of weight on two scales: OpenType's 100 to 900, and the trait from -0.8 to 0.62 that
// callers pass in.
struct Weight {
    int openType;
    double trait;
};
// The steps of the trait are uneven, so both conversions pick the nearest row instead of
// calculating.
constexpr Weight weights[] = {{100, -0.8}, {200, -0.6}, {300, -0.4}, {400, 0},   {500, 0.23},
                              {600, 0.3},  {700, 0.4},  {800, 0.56}, {900, 0.62}};

template <class Distance>
Weight nearestWeight(Distance distance) {
    // The first of equally near rows wins, which is the lighter one: 450 is 50 away from both 400
    // and 500 and becomes 400.
    return *std::min_element(
        std::begin(weights), std::end(weights),
        [&](const Weight& a, const Weight& b) { return distance(a) < distance(b); });
}
double traitOf(double openTypeWeight) {
    return nearestWeight([&](const Weight& w) { return std::abs(w.openType - openTypeWeight); })
        .trait;
}
// A trait of 0.5 is 0.06 from 0.56 and 0.1 from 0.4, so it gives 800.
int openTypeWeightOf(double trait) {
    return nearestWeight([&](const Weight& w) { return std::abs(w.trait - trait); }).openType;
}

// Names that artwork takes for granted, and installed fonts of the same widths that serve them. The
// first ones hardly kern, as documents with unkerned text expect, and may be embedded anywhere.
struct StandardFont {
    const char *postScriptName, *family;
    // In order of preference. A row with one name leaves the second null, which the index skips.
    const char* servedBy[2];
};
constexpr StandardFont standardFonts[] = {
    {"Helvetica", "Helvetica", {"LiberationSans", "NimbusSans-Regular"}},
    {"Helvetica-Bold", "Helvetica", {"LiberationSans-Bold", "NimbusSans-Bold"}},
    {"Helvetica-Oblique", "Helvetica", {"LiberationSans-Italic", "NimbusSans-Italic"}},
    {"Helvetica-BoldOblique", "Helvetica", {"LiberationSans-BoldItalic", "NimbusSans-BoldItalic"}},
    {"Times-Roman", "Times", {"LiberationSerif", "NimbusRoman-Regular"}},
    {"Times-Bold", "Times", {"LiberationSerif-Bold", "NimbusRoman-Bold"}},
    {"Times-Italic", "Times", {"LiberationSerif-Italic", "NimbusRoman-Italic"}},
    {"Times-BoldItalic", "Times", {"LiberationSerif-BoldItalic", "NimbusRoman-BoldItalic"}},
    {"Courier", "Courier", {"LiberationMono", "NimbusMonoPS-Regular"}},
    {"Courier-Bold", "Courier", {"LiberationMono-Bold", "NimbusMonoPS-Bold"}},
    {"Courier-Oblique", "Courier", {"LiberationMono-Italic", "NimbusMonoPS-Italic"}},
    {"Courier-BoldOblique", "Courier", {"LiberationMono-BoldItalic", "NimbusMonoPS-BoldItalic"}},
    {"ArialMT", "Arial", {"LiberationSans", "NimbusSans-Regular"}},
    {"Arial-BoldMT", "Arial", {"LiberationSans-Bold", "NimbusSans-Bold"}},
    {"Arial-ItalicMT", "Arial", {"LiberationSans-Italic", "NimbusSans-Italic"}},
    {"Arial-BoldItalicMT", "Arial", {"LiberationSans-BoldItalic", "NimbusSans-BoldItalic"}},
    {"TimesNewRomanPSMT", "Times New Roman", {"LiberationSerif", "NimbusRoman-Regular"}},
    {"TimesNewRomanPS-BoldMT", "Times New Roman", {"LiberationSerif-Bold", "NimbusRoman-Bold"}},
    {"TimesNewRomanPS-ItalicMT",
     "Times New Roman",
     {"LiberationSerif-Italic", "NimbusRoman-Italic"}},
    {"TimesNewRomanPS-BoldItalicMT",
     "Times New Roman",
     {"LiberationSerif-BoldItalic", "NimbusRoman-BoldItalic"}},
    {"CourierNewPSMT", "Courier New", {"LiberationMono", "NimbusMonoPS-Regular"}},
    {"CourierNewPS-BoldMT", "Courier New", {"LiberationMono-Bold", "NimbusMonoPS-Bold"}},
    {"CourierNewPS-ItalicMT", "Courier New", {"LiberationMono-Italic", "NimbusMonoPS-Italic"}},
    {"CourierNewPS-BoldItalicMT",
     "Courier New",
     {"LiberationMono-BoldItalic", "NimbusMonoPS-BoldItalic"}},
    {"Symbol", "Symbol", {"StandardSymbolsPS"}},
    {"ZapfDingbats", "Zapf Dingbats", {"D050000L"}},
};

// An installed font, opened when it is first used and kept: there are only so many.
struct Installed {
    FontFace::Names names;
    std::string file;
    int index = 0;
    int weight = 400, width = 100;
    bool isSlanted = false, isOpenType = false, isColored = false;
    // Borrowed from Fontconfig's pattern, not owned. Null for the entries made from the standard
    // names, so these are not chosen for a cluster.
    const FcCharSet* characters = nullptr;

    // Several threads may ask at once; one opens the file and the others wait for it. The result
    // is kept even if it is null, so callers have to check it, and a file that failed is not tried
    // again.
    std::shared_ptr<const FontFace> face() const {
        std::call_once(opened, [&] {
            handle = FontFace::open(FontBlob(hb_blob_create_from_file_or_fail(file.c_str())), index,
                                    names);
        });
        return handle;
    }

  private:
    mutable std::once_flag opened;
    mutable std::shared_ptr<const FontFace> handle;
};

class Index {
  public:
    static const Index& shared() {
        // Never destroyed, so that entries can still be used while other static objects are torn
        // down. The language makes sure that it is built once.
        static const Index& index = *new Index;
        return index;
    }

    // Instances of a variable font may share their name; then the weight tells them apart.
    const Installed* named(std::string_view postScriptName, int weight = 400) const {
        // Compares PostScript names exactly, including their case, unlike the lookup by family.
        const auto found = byName.find(std::string(postScriptName));
        if (found == byName.end()) return nullptr;
        // Of several files with one name OpenType goes first, then the order of the paths.
        const auto rank = [&](const Installed* font) {
            // Tuples compare from left to right and false comes before true, so the distance in
            // weight decides first and the negated flag puts OpenType ahead.
            return std::tuple(std::abs(font->weight - weight), !font->isOpenType,
                              std::string_view(font->file));
        };
        // A list exists only once a font has been put into it, so there is a smallest element to
        // dereference.
        return *std::min_element(found->second.begin(), found->second.end(),
                                 [&](auto* a, auto* b) { return rank(a) < rank(b); });
    }

    const Installed* nearest(const std::string& family, int weight, bool isSlanted) const {
        // Families are entered in lower case, so the lookup has to convert in the same way.
        const auto found = byFamily.find(asciiLowercased(family));
        if (found == byFamily.end()) return nullptr;
        const auto distance = [&](const Installed* font) {
            // Slant outweighs width, and width outweighs weight: for a bold italic, an italic of
            // 400 is taken before an upright of 700. A width of 100 is normal.
            return std::tuple{font->isSlanted != isSlanted, std::abs(font->width - 100),
                              std::abs(font->weight - weight), !font->isOpenType};
        };
        return *std::min_element(found->second.begin(), found->second.end(),
                                 [&](auto* a, auto* b) { return distance(a) < distance(b); });
    }

    // All fonts, the most similar first, as the configuration of this machine has it.
    std::vector<const Installed*> sorted(const std::string& family, int weight,
                                         bool isSlanted) const {
        const Pattern wanted(FcPatternCreate());
        FcPatternAddString(wanted.get(), FC_FAMILY,
                           reinterpret_cast<const FcChar8*>(family.c_str()));
        FcPatternAddInteger(wanted.get(), FC_WEIGHT, FcWeightFromOpenType(weight));
        FcPatternAddInteger(wanted.get(), FC_SLANT, isSlanted ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        // The configuration's rules have to be applied before the defaults fill what is still
        // open, and both before sorting.
        FcConfigSubstitute(config, wanted.get(), FcMatchPattern);
        FcDefaultSubstitute(wanted.get());

        std::vector<const Installed*> result;
        FcResult status = FcResultMatch;
        // FcFalse keeps fonts that add no characters to those before them; trimming would remove
        // faces that a caller may want for their looks or colours.
        FcFontSet* sorted = FcFontSort(config, wanted.get(), FcFalse, nullptr, &status);
        if (!sorted) return result;
        // The sorted set refers to the same patterns that the index was built from, so their
        // addresses identify the fonts. Patterns that add() turned away are not found and drop
        // out.
        for (int i = 0; i < sorted->nfont; ++i)
            if (const auto found = byPattern.find(sorted->fonts[i]); found != byPattern.end())
                result.push_back(found->second);
        FcFontSetDestroy(sorted);
        return result;
    }

  private:
    // Holds a reference to the current configuration, because the patterns and character sets that
    // the entries borrow belong to it.
    Index() : config(FcConfigReference(nullptr)) {
        for (const FcSetName set : {FcSetSystem, FcSetApplication})
            if (const FcFontSet* listed = config ? FcConfigGetFonts(config, set) : nullptr)
                for (int i = 0; i < listed->nfont; ++i) add(listed->fonts[i]);
        // This has to come after the real fonts: a standard name that is really installed keeps
        // its own file, and `servedBy` can only be found among fonts already entered.
        for (const auto& standard : standardFonts) {
            if (byName.count(standard.postScriptName)) continue;
            for (const char* name : standard.servedBy) {
                const Installed* server = name ? named(name) : nullptr;
                if (!server) continue;
                // Adding to the deque leaves `server` valid; with a vector it could dangle here.
                Installed& font = fonts.emplace_back();
                // The entry takes the file, weight and slant of the serving font but the standard
                // names, so the opened face goes by the name that was asked for.
                font.names = {standard.postScriptName, standard.family, server->names.weight};
                font.file = server->file, font.index = server->index, font.weight = server->weight;
                font.isSlanted = server->isSlanted, font.isOpenType = server->isOpenType;
                enter(font, {standard.family});
                // The first name that is installed serves; the second is there for machines
                // without it.
                break;
            }
        }
    }

    void add(FcPattern* pattern) {
        const auto text = [&](const char* key, int i) {
            FcChar8* value = nullptr;
            return FcPatternGetString(pattern, key, i, &value) == FcResultMatch
                       ? std::string(reinterpret_cast<const char*>(value))
                       : std::string();
        };
        const auto flag = [&](const char* key) {
            FcBool value = FcFalse;
            return FcPatternGetBool(pattern, key, 0, &value) == FcResultMatch && value == FcTrue;
        };
        // Also reads values that Fontconfig stores as integers. A missing key leaves `otherwise`
        // in place.
        const auto number = [&](const char* key, double otherwise) {
            double value = otherwise;
            FcPatternGetDouble(pattern, key, 0, &value);
            return value;
        };
        // A variable font is also listed as a whole; its named instances are what people choose
        // from.
        if (!flag(FC_SCALABLE) || flag(FC_VARIABLE) || text("fontwrapper", 0) == "WOFF") return;

        Installed& font = fonts.emplace_back();
        font.file = text(FC_FILE, 0);
        // For a named instance of a variable font the upper 16 bits carry the instance, so the
        // index must be passed on whole.
        FcPatternGetInteger(pattern, FC_INDEX, 0, &font.index);
        // Fontconfig has a weight scale of its own, on which regular is 80 and bold 200; they
        // become 400 and 700.
        font.weight = static_cast<int>(
            std::lround(FcWeightToOpenTypeDouble(number(FC_WEIGHT, FC_WEIGHT_REGULAR))));
        font.width = static_cast<int>(number(FC_WIDTH, FC_WIDTH_NORMAL));
        font.isSlanted = number(FC_SLANT, FC_SLANT_ROMAN) > FC_SLANT_ROMAN;
        font.isOpenType = text(FC_FONTFORMAT, 0) != "Type 1";
        font.isColored = flag(FC_COLOR);
        FcCharSet* characters = nullptr;
        if (FcPatternGetCharSet(pattern, FC_CHARSET, 0, &characters) == FcResultMatch)
            font.characters = characters;
        std::vector<std::string> families;
        // A font may list several families, for example in different languages. It can be found
        // under each of them, but the first one becomes its name.
        for (int i = 0; !text(FC_FAMILY, i).empty(); ++i) families.push_back(text(FC_FAMILY, i));
        font.names = {text(FC_POSTSCRIPT_NAME, 0), families.empty() ? "" : families[0],
                      traitOf(font.weight)};
        byPattern[pattern] = &font;
        enter(font, families);
    }

    // A font without a PostScript name can still be found by its family.
    void enter(const Installed& font, const std::vector<std::string>& families) {
        if (!font.names.postScript.empty()) byName[font.names.postScript].push_back(&font);
        for (const auto& family : families) byFamily[asciiLowercased(family)].push_back(&font);
    }

    FcConfig* const config;
    // A deque, because the maps point to its elements and adding at the end doesn't move them. An
    // entry couldn't be moved anyway, as it contains a once_flag.
    std::deque<Installed> fonts;
    std::unordered_map<std::string, std::vector<const Installed*>> byName, byFamily;
    std::unordered_map<const FcPattern*, const Installed*> byPattern;
};

// Sorting asks every font of the machine, so the lists are kept.
using SortedFonts = std::shared_ptr<const std::vector<const Installed*>>;
// The list is shared, so a caller can go on walking it whatever becomes of the cache entry.
SortedFonts sortedFonts(const std::string& family, int weight, bool isSlanted) {
    static auto& cache = *new Cache<std::string, SortedFonts>(64);
    // Arial at 700, slanted, gives "Arial", a line break and "700i". The break keeps a family that
    // ends in digits apart from the weight.
    const std::string key = family + '\n' + std::to_string(weight) + (isSlanted ? "i" : "");
    if (auto known = cache.find(key)) return *known;
    auto sorted = std::make_shared<const std::vector<const Installed*>>(
        Index::shared().sorted(family, weight, isSlanted));
    cache.store(key, sorted);
    return sorted;
}

// The name is all there is to go by, and capitals count: "Times-BoldItalic" is slanted,
// "times-italic" is not.
bool namesSlantedFace(const std::string& face) {
    return face.find("Italic") != std::string::npos || face.find("Oblique") != std::string::npos;
}

// The cluster's characters that need a glyph, in all spellings that shaping can turn into one
// another.
std::vector<std::u32string> spellings(std::u16string_view cluster) {
    std::vector<std::u32string> result;
    const auto add = [&](const icu::UnicodeString& text) {
        std::u32string characters;
        // Joiners, variation selectors and controls need no glyph of their own and are left out. A
        // cluster of nothing else leaves an empty spelling, which any font can show.
        for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1))
            if (const UChar32 c = text.char32At(i);
                !u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) &&
                u_charType(c) != U_CONTROL_CHAR)
                characters += static_cast<char32_t>(c);
        // For "A" all three spellings are equal and one remains. A precomposed é gives two:
        // itself, and e with U+0301.
        if (std::find(result.begin(), result.end(), characters) == result.end())
            result.push_back(std::move(characters));
    };
    // Refers to the cluster's characters without copying them; `false` says that no zero needs to
    // follow them.
    const icu::UnicodeString text(false, cluster.data(), static_cast<int>(cluster.size()));
    add(text);
    UErrorCode status = U_ZERO_ERROR;
    if (const auto* composer = icu::Normalizer2::getNFCInstance(status)) {
        add(composer->normalize(text, status));
        icu::UnicodeString decomposed;
        // Takes each character apart on its own and doesn't sort the marks, which is enough for
        // asking whether a font has them.
        for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
            icu::UnicodeString parts;
            if (composer->getDecomposition(text.char32At(i), parts))
                decomposed += parts;
            else
                decomposed += text.char32At(i);
        }
        add(decomposed);
    }
    return result;
}

// One spelling has to be covered completely. A font with e and U+0301 but no é passes by the
// decomposed spelling.
template <class HasCharacter>
bool canSpell(const std::vector<std::u32string>& spellings, HasCharacter hasCharacter) {
    return std::any_of(spellings.begin(), spellings.end(), [&](const std::u32string& text) {
        return std::all_of(text.begin(), text.end(), hasCharacter);
    });
}

std::shared_ptr<const FontFace> chooseForCluster(const std::shared_ptr<const FontFace>& preferred,
                                                 std::u16string_view cluster) {
    const auto texts = spellings(cluster);
    const bool wantsColors = isEmoji(cluster);
    // Glyph 0 is the one for missing characters, so it counts as not having the character.
    const bool suffices = canSpell(texts, [&](char32_t c) {
        hb_codepoint_t glyph = 0;
        return hb_font_get_nominal_glyph(preferred->shaper(), c, &glyph) && glyph != 0;
    });
    if (suffices && preferred->hasColors == wantsColors) return preferred;

    const auto& names = preferred->names;
    const auto candidates = sortedFonts(names.family, openTypeWeightOf(names.weight),
                                        namesSlantedFace(names.postScript));
    // The first round looks for fonts that are coloured or not, as wanted. If there is none and
    // the preferred font has the characters, it stays; only when it lacks them does the second
    // round accept the other kind. So an emoji is shown in black and white rather than as a
    // missing glyph.
    for (const bool colored : {wantsColors, !wantsColors}) {
        // The character set is checked before face(), so that files which cannot help are not
        // opened.
        for (const Installed* font : *candidates)
            if (font->isColored == colored && font->characters &&
                canSpell(texts, [&](char32_t c) { return FcCharSetHasChar(font->characters, c); }))
                if (auto face = font->face()) return face;
        if (suffices) return preferred;
    }
    return preferred;
}

}  // namespace

std::shared_ptr<const FontFace> named(std::string_view postScriptName) {
    const Installed* font = Index::shared().named(postScriptName);
    return font ? font->face() : nullptr;
}

Match closest(const std::string& family, const std::string& face, double weight) {
    const int wantedWeight = openTypeWeightOf(weight);
    // Each step falls through to the next when the font's file doesn't open. The weight matters
    // for instances of a variable font that share one name.
    if (const Installed* font = Index::shared().named(face, wantedWeight))
        if (auto opened = font->face()) return {std::move(opened), false};

    const bool isSlanted = namesSlantedFace(face);
    // Another weight of the wanted family doesn't count as a substitute.
    if (const Installed* font = Index::shared().nearest(family, wantedWeight, isSlanted))
        if (auto opened = font->face()) return {std::move(opened), false};

    // Coloured fonts are passed over here, as they would give pictures where text is wanted.
    for (const Installed* font : *sortedFonts(family, wantedWeight, isSlanted))
        if (auto opened = font->isColored ? nullptr : font->face())
            return {std::move(opened), true};
    return {FontFace::lastResort(), true};
}

std::shared_ptr<const FontFace> forCluster(const std::shared_ptr<const FontFace>& preferred,
                                           std::u16string_view cluster) {
    static auto& cache = *new Cache<std::u16string, std::shared_ptr<const FontFace>>(16384);
    // The key is the cluster followed by the serial in four units, so 0x12345 is added as 0x2345,
    // 1, 0, 0. With the tail's length fixed, cluster and serial can't run into each other. An
    // address wouldn't do, since a later font could get that of a freed one.
    std::u16string key(cluster);
    for (int shift = 0; shift < 64; shift += 16)
        key += static_cast<char16_t>(preferred->serial >> shift);
    // Null stands for the preferred font: embedded ones must not live on in here.
    if (const auto known = cache.find(key)) return *known ? *known : preferred;
    auto face = chooseForCluster(preferred, cluster);
    cache.store(key, face == preferred ? nullptr : face);
    return face;
}

// Without a variation selector the first character decides: 😀 is a picture by default, while ❤
// becomes one only with U+FE0F behind it.
bool isEmoji(std::u16string_view cluster) {
    constexpr char16_t textStyle = 0xFE0E, emojiStyle = 0xFE0F;
    if (cluster.find(emojiStyle) != cluster.npos) return true;
    if (cluster.find(textStyle) != cluster.npos) return false;
    std::size_t i = 0;
    UChar32 first;
    // Reads a surrogate pair as one character. It reads before comparing with the size, so the
    // cluster must not be empty.
    U16_NEXT(cluster.data(), i, cluster.size(), first);
    return u_hasBinaryProperty(first, UCHAR_EMOJI_PRESENTATION);
}

}  // namespace zerafin::InstalledFonts
