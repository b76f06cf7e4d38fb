/*
 * Takes stock of what a page draws and notes it in a ScanState. scanPage() and scanForm() list the
 * resources, then decode the content and read it twice: inspectWords() goes through the raw text
 * for inline images and unknown words, and handleOperators() runs the known operators by the table
 * below. A Do operator leads back into scanForm(), so forms are scanned in the midst of the
 * content that draws them. All levels share the state with its operation and byte counts; once it
 * is exhausted, no further content is decoded or scanned.
 */
#include "inspection/ContentInspection.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <unordered_map>

#include "inspection/ResourceInventory.h"
#include "platform/base/NumberText.h"
#include "platform/base/Text.h"
#include "platform/pdf/ContentScanner.h"
#include "platform/pdf/Syntax.h"

namespace zerafin::PDFInspector {
namespace {

// Counts what is decoded, so a form that is drawn twice uses up its size twice.
constexpr std::int64_t maximumDecodedBytes = 8 << 20;  // of all content of a file
constexpr std::size_t maximumPageStreams = 256;
constexpr std::size_t maximumArrayStrings = 1024;  // of one TJ
constexpr std::size_t maximumStringBytes = 2048;   // a longer text is no notice to the user

// Declared early because the calls form a circle: scanForm, scanContent, handleOperators,
// drawXObject and scanForm again.
void scanContent(const ContentStream&, ScanState&);

// Files without PDF artwork show a page that says so.
void findPlaceholder(const PDFObject& string, ScanState& state) {
    const auto bytes = string.string();
    // One hit is enough for the whole scan. Operands that are no strings, such as the spacing
    // numbers in a TJ array, end here too.
    if (state.placeholder || !bytes || bytes->size() > maximumStringBytes) return;
    // The phrases below must be in lower case to match this text.
    const std::string text = asciiLowercased(string.text().value_or(""));
    state.placeholder = text.find("saved without pdf content") != text.npos ||
                        text.find("create pdf compatible file") != text.npos;
}

void showText(ContentScanner& scanner, ScanState& state) {
    findPlaceholder(scanner.popObject(), state);
}

// Each string of the array is searched by itself, so a phrase split over two of them is not found.
void showTexts(ContentScanner& scanner, ScanState& state) {
    const PDFObject texts = scanner.popArray();
    for (std::size_t i = 0; i < std::min(texts.size(), maximumArrayStrings); ++i)
        findPlaceholder(texts[i], state);
}

// Operands come off in reverse: of "/F1 12 Tf" first the size, then the font.
void selectFont(ContentScanner& scanner, ScanState& state) {
    const auto size = scanner.popNumber();
    const auto font = scanner.popName();
    if (size && font)
        state.record("font-selection", *font + "; nominal Tf size " + numberText(*size) +
                                           "; transformed display size not evaluated");
}

void selectColorSpace(ContentScanner& scanner, ScanState& state) {
    const auto name = scanner.popName();
    if (!name) return;
    const PDFObject space = scanner.content().resource("ColorSpace", *name);
    // A device space such as DeviceRGB is named directly and normally has no resource entry, so
    // the name itself is recorded.
    if (space.isNull())
        state.record("color-spaces", *name);
    else
        inspectColorSpaces(space, state);
}

void applyExtGState(ContentScanner& scanner, ScanState& state) {
    if (const auto name = scanner.popName())
        inspectExtGState(scanner.content().resource("ExtGState", *name), state);
}

// The path ends unpainted, often after serving as a clip. Without the reset its subpaths would
// count towards the next path and make that look compound.
void endPath(ContentScanner&, ScanState& state) {
    state.pathSubpaths = 0;
}

std::optional<Data> decodeContentStream(const PDFObject& stream, ScanState&);

}  // namespace

void scanForm(const PDFObject& form, const ContentStream& enclosing, ScanState& state) {
    state.record("form-xobjects");
    // The stack holds the forms being scanned right now. A form drawn twice in a row is scanned
    // twice, while one that draws itself, directly or through others, is stopped here. The use was
    // recorded above in either case.
    if (std::ssize(state.formStack) >= state.limits.maximumDepth ||
        state.formStack.contains(form)) {
        state.warn("Nested/cyclic Form XObject limit reached.");
        return;
    }
    // Must be matched by the erase below, so no return may come in between; a form left on the
    // stack would be refused at its next use.
    state.formStack.insert(form);

    const PDFObject dictionary = form.streamDictionary();
    const PDFObject own = dictionary["Resources"];
    const PDFObject& resources = own.isDictionary() ? own : dictionary;
    inventoryResources(resources, state);
    if (const auto data = decodeContentStream(form, state)) {
        // The form counts its own subpaths from zero, and afterwards the enclosing path goes on
        // with its count.
        const std::int64_t pathSubpaths = std::exchange(state.pathSubpaths, 0);
        scanContent(ContentStream(*data, resources, &enclosing), state);
        state.pathSubpaths = pathSubpaths;
    }
    state.formStack.erase(form);
}

namespace {

void drawXObject(ContentScanner& scanner, ScanState& state) {
    const auto name = scanner.popName();
    // A missing name gives an empty object, which is no stream either, so both failures end in the
    // same warning.
    const PDFObject object = name ? scanner.content().resource("XObject", *name) : PDFObject();
    if (!object.isStream()) {
        state.warn("An XObject reference could not be resolved.");
    } else if (nameValue(object.streamDictionary(), "Subtype") == "Form") {
        // The form itself is no paint; what it draws adds to the count during its scan.
        scanForm(object, scanner.content(), state);
    } else {
        state.paintCount += 1;
        state.record("images");
    }
}

// Bits that are combined with | and tested with &; fills | strokes is 6.
enum Effect {
    beginsSubpath = 1,
    fills = 2,
    strokes = 4,
    paints = 8,  // something other than a path
    stops = 16,  // what follows is not content
};

// An empty feature records nothing, and a null handler means the operands are ignored.
struct Operator {
    std::string_view name;
    std::string_view feature;  // recorded at each use
    std::string_view detail;
    int effects = 0;
    void (*handle)(ContentScanner&, ScanState&) = nullptr;
};

// All operators that PDF knows. What isn't said of one is of no interest here.
constexpr Operator operators[] = {
    {"m", "path-moves", {}, beginsSubpath},
    {"re", "rectangle-paths", {}, beginsSubpath},
    {"l", "line-segments"},
    {"c", "bezier-curves"},
    {"v", "bezier-curves"},
    {"y", "bezier-curves"},
    {"h"},

    {"S", {}, {}, strokes},
    {"s", {}, {}, strokes},
    {"f", {}, {}, fills},
    {"F", {}, {}, fills},
    {"f*", {}, {}, fills},
    {"B", {}, {}, fills | strokes},
    {"B*", {}, {}, fills | strokes},
    {"b", {}, {}, fills | strokes},
    {"b*", {}, {}, fills | strokes},
    {"n", {}, {}, 0, endPath},
    {"W", "clipping", "nonzero"},
    {"W*", "clipping", "even-odd"},

    {"q"},
    {"Q"},
    {"cm", "transforms"},
    {"w", "stroke-style", "w"},
    {"J", "stroke-style", "J"},
    {"j", "stroke-style", "j"},
    {"M", "stroke-style", "M"},
    {"d", "stroke-style", "d"},
    {"ri"},
    {"i"},
    {"gs", {}, {}, 0, applyExtGState},

    {"CS", {}, {}, 0, selectColorSpace},
    {"cs", {}, {}, 0, selectColorSpace},
    {"SC"},
    {"SCN"},
    {"sc"},
    {"scn"},
    {"G", "color-spaces", "DeviceGray"},
    {"g", "color-spaces", "DeviceGray"},
    {"RG", "color-spaces", "DeviceRGB"},
    {"rg", "color-spaces", "DeviceRGB"},
    {"K", "color-spaces", "DeviceCMYK"},
    {"k", "color-spaces", "DeviceCMYK"},

    {"sh", "shadings", {}, paints},
    {"Do", {}, {}, 0, drawXObject},

    {"BT"},
    {"ET"},
    {"Tf", {}, {}, 0, selectFont},
    {"Tj", "text", {}, paints, showText},
    {"'", "text", {}, paints, showText},
    {"\"", "text", {}, paints, showText},
    {"TJ", "text", {}, paints, showTexts},
    {"Tc"},
    {"Tw"},
    {"Tz"},
    {"TL"},
    {"Tr"},
    {"Ts"},
    {"Td"},
    {"TD"},
    {"Tm"},
    {"T*"},

    {"MP"},
    {"DP"},
    {"BMC", "marked-content"},
    {"BDC", "marked-content"},
    {"EMC"},
    {"BX"},
    {"EX"},
    {"d0"},
    {"d1"},
    {"BI", {}, {}, stops},
    {"ID", {}, {}, stops},
    {"EI"},
};

// The index is built at the first call. Its keys and pointers refer to the constant table, so they
// stay valid for the whole run.
const Operator* findOperator(std::string_view name) {
    static const auto index = [] {
        std::unordered_map<std::string_view, const Operator*> index;
        for (const Operator& entry : operators) index.emplace(entry.name, &entry);
        return index;
    }();
    const auto found = index.find(name);
    return found == index.end() ? nullptr : found->second;
}

// For two rectangles and f* this records painted-paths with the detail f*, compound-paths,
// filled-paths and evenodd-fill. The count then starts anew, since painting ends the path.
void recordPaintedPath(const Operator& painter, ScanState& state) {
    state.paintCount += 1;
    state.record("painted-paths", painter.name);
    if (state.pathSubpaths > 1) state.record("compound-paths");
    if (painter.effects & fills) state.record("filled-paths");
    if (painter.effects & strokes) state.record("stroked-paths");
    if (painter.name.ends_with('*')) state.record("evenodd-fill");
    state.pathSubpaths = 0;
}

// False when the content was not read to its end.
bool handleOperators(const ContentStream& content, ScanState& state) {
    ContentScanner scanner(content);
    while (const auto name = scanner.next()) {
        const Operator* const current = findOperator(*name);
        // Unknown words are skipped here without a warning, as inspectWords() has already reported
        // them.
        if (!current) continue;

        state.operations += 1;
        // With a limit of 100, the 101st operator stops the scan. The flag may also have been set
        // inside a form, in which case the enclosing content stops at its next operator.
        if (state.operations > state.limits.maximumOperations || state.exhausted) {
            state.exhausted = true;
            state.warn("Operator count limit reached.");
            return false;
        }
        // Binary image data follows, whose bytes could be mistaken for operators.
        if (current->effects & stops) {
            state.warn("Inline image stream was not interpreted.");
            return false;
        }

        // Kept in a named variable so that it lasts until the end of this round, through the
        // handler and any form it draws. The 12th operator, if a Do, gives "/op 12 Do".
        const ScanLocation location(
            state, "/op " + std::to_string(state.operations) + " " + std::string(current->name));
        if (current->effects & beginsSubpath) state.pathSubpaths += 1;
        if (current->effects & paints) state.paintCount += 1;
        if (!current->feature.empty()) state.record(current->feature, current->detail);
        if (current->handle) current->handle(scanner, state);
        if (current->effects & (fills | strokes)) recordPaintedPath(*current, state);
    }
    return scanner.isComplete();
}

void scanContent(const ContentStream& content, ScanState& state) {
    // Whatever set exhausted has already given a warning, so a scan that doesn't start adds none.
    if (!state.exhausted && !handleOperators(content, state))
        state.warn("A PDF content scan stopped or failed; later content may be uninspected.");
}

// Generous: what any reader might take for a number is no unknown operator.
bool isNumber(std::string_view word) {
    if (pdf::number(word)) return true;
    // strtod needs a terminating zero, which a view doesn't promise.
    const std::string text(word);
    char* end;
    std::strtod(text.c_str(), &end);
    // The whole word must be used up: "1e5" is a number, "12abc" is not.
    return end == text.c_str() + text.size();
}

// Looks for what a scan of operators passes over in silence.
void inspectWords(std::string_view text, ScanState& state) {
    for (std::size_t i = 0; i < text.size();) {
        const char c = text[i];
        if (c == '%') {
            // In a comment without a line end this is npos, which is beyond the size and ends the
            // loop. The same holds for an unclosed hex string below.
            i = text.find_first_of("\r\n", i);
        } else if (c == '(') {
            // Strings are passed over whole, so the text in "(BI) Tj" doesn't count as an inline
            // image.
            const auto end = pdf::stringEnd(text, i);
            if (!end) return state.warn("Unterminated PDF string.");
            i = *end;
        } else if (c == '/') {
            i = pdf::wordEnd(text, i + 1);
        } else if (text.substr(i, 2) == "<<") {
            // Must be tested before the single "<", or a dictionary would be skipped like a hex
            // string, up to its first ">".
            i += 2;
        } else if (c == '<') {
            // Stops at the ">", which the next round skips as a delimiter.
            i = text.find('>', i);
        } else if (pdf::isSpace(c) || pdf::isDelimiter(c)) {
            i += 1;
        } else {
            const std::size_t end = pdf::wordEnd(text, i);
            const std::string_view word = text.substr(i, end - i);
            i = end;
            if (word == "BI") {
                state.record("inline-images");
                state.warn("Inline image data stops inspection of the rest of its content stream.");
                // The image bytes that follow would show up as unknown words.
                return;
            }
            if (!findOperator(word) && !isNumber(word) && word != "true" && word != "false" &&
                word != "null") {
                // The word can be any bytes, so it is made valid UTF-8 before it is cut to 40
                // characters.
                state.record("unknown-operators", firstCharacters(repairedUTF8(word), 40));
                state.warn("Unknown operators prevent a complete semantic inventory.");
            }
        }
    }
}

// Also inspects the words. Nothing when the content can't or may not be read.
std::optional<Data> decodeContentStream(const PDFObject& stream, ScanState& state) {
    if (state.exhausted) return std::nullopt;
    // Asks for one byte more than is left, so that an overrun shows in the sum below. With
    // 8,388,600 of 8,388,608 bytes used, the limit is 9: eight bytes still fit, the ninth exceeds
    // the total.
    auto data = stream.streamData(maximumDecodedBytes - state.decodedBytes + 1);
    if (!data) {
        state.warn("A content stream could not be decoded.");
        return std::nullopt;
    }
    state.decodedBytes += data->size();
    if (state.decodedBytes > maximumDecodedBytes) {
        state.warn("Decoded content exceeds 8 MiB.");
        state.exhausted = true;
        return std::nullopt;
    }
    inspectWords(data->view(), state);
    return data;
}

}  // namespace

void scanPage(const PDFPage& page, ScanState& state) {
    inventoryResources(page.resources(), state);

    const PDFObject contents = page.dictionary()["Contents"];
    // Contents is either a single stream or an array of them; a single one is treated as a list of
    // one.
    const std::size_t count = contents.isArray() ? contents.size() : 1;
    std::string content;
    for (std::size_t i = 0; i < std::min(count, maximumPageStreams); ++i) {
        const PDFObject stream = contents.isArray() ? contents[i] : contents;
        if (!stream.isStream()) continue;
        // The streams of a page form one sequence, so they are joined before the operators are
        // run. The line break keeps the last word of one from merging with the first of the next,
        // as "q" and "Q" would into "qQ".
        if (const auto data = decodeContentStream(stream, state))
            content.append(data->view()) += '\n';
    }
    if (count > maximumPageStreams) {
        state.warn("Page content stream count exceeded 256.");
        // The call below then runs no operators: of such a page only the resources and the words
        // of its first 256 entries are inspected.
        state.exhausted = true;
    }
    scanContent(ContentStream(Data(content), page.resources()), state);
}

}  // namespace zerafin::PDFInspector
