/*
 * Collects ruler guides, artboard frames and crop marks from Illustrator's private text in one
 * pass over its lines. A line goes to the reader of the current section, and sections only move
 * forward: header, setup, artwork, trailer. In the artwork, m and l lines build up a path, and a
 * paint operator in parentheses followed by a star turns that path into a guide. Text whose
 * structure or size is out of bounds throws a ReadError, while a guide that can't be expressed as
 * a horizontal or vertical segment sets hasUnsupportedGuides and reading goes on.
 */
#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "core/import/IllustratorNativeGuides.h"
#include "platform/base/Text.h"

// Illustrator's private text is PostScript with structuring comments. Nothing of it is executed:
// guides stand there as simple lines that can be recognised, and everything else is passed over.
namespace zerafin {

namespace {

using Guides = IllustratorNativeGuides;

constexpr std::size_t maximumLines = 500'000;
// Longer lines are passed over in header and setup but fail from the artwork on, where a guide or
// the end of a string could be lost with them.
constexpr std::size_t maximumLineBytes = 16'384;
constexpr std::size_t maximumSegments = 1024;
constexpr std::size_t maximumArtboards = 100;
constexpr int maximumLayerDepth = 128;

bool isOneOf(std::string_view text, std::initializer_list<std::string_view> texts) {
    return std::ranges::count(texts, text) > 0;
}

[[noreturn]] void fail() {
    throw Guides::ReadError("Illustrator’s private guide format could not be interpreted.");
}

// Exactly count numbers or nothing: "0 0 612" has three tokens and so gives no result for
// numbers<4>.
template <std::size_t count>
std::optional<std::array<Decimal, count>> numbers(std::string_view text) {
    const auto tokens = words(text);
    if (tokens.size() != count) return std::nullopt;
    std::array<Decimal, count> result;
    for (std::size_t i = 0; i < count; ++i) {
        const auto number = Decimal::parse(tokens[i]);
        if (!number) return std::nullopt;
        result[i] = *number;
    }
    return result;
}

std::string_view withoutSpace(std::string_view line) {
    constexpr std::string_view space = " \t\v\f";
    const auto first = line.find_first_not_of(space);
    if (first == line.npos) return {};
    return line.substr(first, line.find_last_not_of(space) - first + 1);
}

// Strings, arrays, procedures and dictionaries may reach over several lines, which then hold no
// artwork whatever they look like.
class NestingScanner {
  public:
    bool isIdle() const { return stringDepth == 0 && bracketDepth == 0 && !isInHexString; }

    void scan(std::string_view line) {
        for (std::size_t i = 0; i < line.size(); ++i) {
            const char c = line[i];
            // Tells << and >>, the edges of a dictionary, from the single < that opens a hex
            // string.
            const bool isDoubled = i + 1 < line.size() && line[i + 1] == c;
            if (stringDepth > 0) {
                // Jumps over the escaped character, so (a\)b) closes at its last parenthesis, not
                // at the first.
                if (c == '\\') ++i;
                if (c == '(') ++stringDepth;
                if (c == ')') --stringDepth;
            } else if (isInHexString) {
                isInHexString = c != '>';
            } else if (c == '(') {
                ++stringDepth;
            } else if (c == '[' || c == '{' || (c == '<' && isDoubled)) {
                ++bracketDepth;
                i += c == '<';
            } else if (c == ']' || c == '}' || (c == '>' && isDoubled)) {
                // Below 0, the next opening bracket would only bring the depth back to 0 and its
                // content would pass for artwork.
                bracketDepth = std::max(bracketDepth - 1, 0);
                i += c == '>';
            } else if (c == '<') {
                isInHexString = true;
            } else if (c == '%') {
                // Only reached outside strings, where % starts a comment whose brackets don't
                // count.
                return;
            }
        }
    }

  private:
    int stringDepth = 0, bracketDepth = 0;
    bool isInHexString = false;
};

class Reader {
  public:
    // Serves one text per Reader: the state isn't reset, and the result is moved out at the end.
    Guides read(std::string_view text) {
        if (!text.starts_with("%!PS-Adobe-")) fail();
        std::size_t lineCount = 0;
        while (!text.empty()) {
            // Either character ends a line, so \r\n leaves an empty line in between, which is
            // skipped without being counted.
            const std::string_view line = text.substr(0, text.find_first_of("\n\r"));
            // The last line may lack an ending, and remove_prefix must not go beyond the text.
            text.remove_prefix(std::min(line.size() + 1, text.size()));
            if (line.empty()) continue;
            if (++lineCount > maximumLines) fail();
            if (line.size() <= maximumLineBytes)
                readLine(withoutSpace(line));
            else if (section >= Section::artwork)
                fail();
        }
        // A layer, block or string still open here points to text cut short or misread, so no
        // guides are returned at all.
        if (layerDepth != 0 || !skippedBlocks.empty() || !nesting.isIdle()) fail();
        finishPendingPoint();
        return std::move(guides);
    }

  private:
    // Declared in the order of the text, as read compares sections with >=.
    enum class Section { header, setup, artwork, trailer };

    // Of the artwork path under construction.
    struct PathInProgress {
        std::optional<Guides::Point> start, end;
        bool isUnsupported = false;
    };

    void readLine(std::string_view line) {
        if (section == Section::header) return readHeader(line);
        if (section == Section::trailer) return;
        // Within an open string or bracket, a line that starts with % is content and must not open
        // a block or close a layer.
        const bool isComment = nesting.isIdle() && line.starts_with('%');
        // Inside a skipped block, startsSkippedBlock isn't asked, so a %%BeginData there is passed
        // over instead of failing.
        if (isComment && (!skippedBlocks.empty() || startsSkippedBlock(line)))
            return readBlockEdge(line);
        if (!skippedBlocks.empty()) return;
        if (section == Section::setup) return readSetup(line);
        if (isComment) return readLayerComment(line);
        if (layerDepth > 0) readArtwork(line);
    }

    void readHeader(std::string_view line) {
        const auto rest = [&](std::string_view key) {
            return line.starts_with(key) ? std::optional(line.substr(key.size())) : std::nullopt;
        };
        if (line == "%%EndComments") {
            section = Section::setup;
        } else if (const auto marks = rest("%AI3_Cropmarks:")) {
            const auto edges = numbers<4>(*marks);
            if (!edges) return;
            const auto [left, bottom, right, top] = *edges;
            // An empty or inverted box is ignored and leaves any earlier crop marks in place.
            if (left < right && bottom < top) guides.cropMarks = {left, bottom, right, top};
        } else if (const auto size = rest("%%Canvassize:")) {
            const auto number = numbers<1>(*size);
            canvasSize = number ? std::optional((*number)[0]) : std::nullopt;
        } else if (const auto scale = rest("%AI24_LargeCanvasScale:")) {
            const auto number = numbers<1>(*scale);
            // Coordinates are taken over as written and nothing here rescales them, so a scale
            // other than 1 can't be read.
            if (!number || (*number)[0] != *Decimal::from(1)) fail();
        }
    }

    static std::string_view keyword(std::string_view line) {
        return line.substr(0, line.find_first_of(" \t\v\f:"));
    }

    bool startsSkippedBlock(std::string_view line) const {
        const std::string_view key = keyword(line);
        if (isOneOf(key, {"%%BeginData", "%%BeginBinary"})) fail();
        if (isOneOf(key, {"%AI5_BeginRaster", "%%BeginDocument", "%%BeginResource", "%%BeginFile",
                          "%%BeginProcSet"}))
            return true;
        // Other private blocks count in the artwork alone. Layers are left to readLayerComment,
        // and what stands between the non-printing marks is read like any artwork.
        return section == Section::artwork && key.starts_with("%AI") &&
               key.find("_Begin") != key.npos &&
               !isOneOf(key, {"%AI5_BeginLayer", "%AI5_Begin_NonPrinting"});
    }

    // Opens a block if none is open, else looks for the end of the innermost. Only documents nest:
    // an inner %%BeginDocument needs its own %%EndDocument before the outer one can close.
    void readBlockEdge(std::string_view line) {
        const std::string_view key = keyword(line);
        if (!skippedBlocks.empty()) {
            const std::string& end = skippedBlocks.back();
            if (key == end || key == end + "--")
                skippedBlocks.pop_back();
            else if (key == "%%BeginDocument" && end == "%%EndDocument")
                skippedBlocks.push_back("%%EndDocument");
            return;
        }
        std::string end(key);
        // "%AI5_BeginRaster" becomes "%AI5_EndRaster", the keyword awaited as the end, with or
        // without a trailing "--".
        for (std::size_t i = 0; (i = end.find("Begin", i)) != end.npos;) end.replace(i, 5, "End");
        skippedBlocks.push_back(std::move(end));
        finishPendingPoint();
    }

    // The artboards are records of named values, each value on the line before its name.
    void readSetup(std::string_view line) {
        constexpr std::string_view pointStart = "%_", pointEnd = " /RealPointRelToROrigin";
        if (line == "%%EndSetup") {
            section = Section::artwork;
            return;
        }
        // Each array starts afresh, so frames of an array with another name don't end up among the
        // artboards.
        if (line == "%_/Array :") {
            frames.clear();
            firstCorner.reset();
            secondCorner.reset();
        }
        if (line.size() >= pointStart.size() + pointEnd.size() && line.starts_with(pointStart) &&
            line.ends_with(pointEnd)) {
            line.remove_prefix(pointStart.size());
            line.remove_suffix(pointEnd.size());
            if (const auto xy = numbers<2>(line)) {
                lastPoint = {(*xy)[0], (*xy)[1]};
                // Leaves before the reset below, so the point is still there for the next line.
                // "%_0 792 /RealPointRelToROrigin" followed by "%_ (PositionPoint1) ," makes 0,
                // 792 the first corner.
                return;
            }
        }
        if (line == "%_ (PositionPoint1) ,") firstCorner = lastPoint;
        if (line == "%_ (PositionPoint2) ,") secondCorner = lastPoint;
        // A record ends here. As y grows upwards, the lower right corner has the greater x and the
        // smaller y: corners 0, 792 and 612, 0 give the frame 0, 0, 612, 792.
        if (line == "%_; ," && firstCorner && secondCorner && firstCorner->x < secondCorner->x &&
            secondCorner->y < firstCorner->y) {
            if (frames.size() >= maximumArtboards) fail();
            frames.push_back({firstCorner->x, secondCorner->y, secondCorner->x, firstCorner->y});
            firstCorner.reset();
            secondCorner.reset();
        }
        // The name follows the array, so frames are held back until it shows that they are
        // artboards.
        if (line == "%_; (ArtboardArray) ,") guides.artboards = frames;
        lastPoint.reset();
    }

    void readLayerComment(std::string_view line) {
        const std::string_view key = keyword(line);
        if (key == "%AI5_BeginLayer") {
            if (++layerDepth > maximumLayerDepth) fail();
        } else if (isOneOf(key, {"%AI5_EndLayer", "%AI5_EndLayer--"})) {
            if (--layerDepth < 0) fail();
        } else if (isOneOf(key, {"%%PageTrailer", "%%Trailer"})) {
            if (layerDepth != 0) fail();
            section = Section::trailer;
        } else {
            return;
        }
        // Neither a path nor a pair of points may reach across the edge of a layer.
        finishPendingPoint();
        path = {};
    }

    void readArtwork(std::string_view line) {
        // Must be asked before the scan, as a line that closes a string from above is idle
        // afterwards but still began inside it. A string opened and closed on the same line, as in
        // "(N) *", does no harm.
        const bool continuesNesting = !nesting.isIdle();
        nesting.scan(line);
        if (continuesNesting || !nesting.isIdle()) {
            finishPendingPoint();
            path = {};
            return;
        }
        if (line.ends_with('*')) {
            const std::string_view mark = withoutSpace(line.substr(0, line.size() - 1));
            if (isOneOf(mark, {"(N)", "(n)", "(S)", "(s)", "(F)", "(f)", "(B)", "(b)"}))
                return finishGuide(mark);
        }
        const auto tokens = words(line);
        if (!tokens.empty()) readPathOperator(tokens);
    }

    void readPathOperator(const std::vector<std::string_view>& tokens) {
        const std::string_view name = tokens.back();
        // Points are read without a transform, so one that changes the coordinates would put later
        // guides in the wrong place.
        if (isOneOf(name, {"concat", "cm", "translate", "rotate", "scale", "setmatrix"})) fail();
        if (tokens.size() == 3 && isOneOf(name, {"m", "l", "L"})) {
            const auto x = Decimal::parse(tokens[0]), y = Decimal::parse(tokens[1]);
            // Doesn't settle the pending point, since this may be the start of its partner.
            // Operands that aren't numbers fall through and are treated like an unknown operator.
            if (x && y) return addPoint(name == "m", {*x, *y});
        }
        // May stand between the two points of a pair without parting them.
        if (name == "As") return;
        finishPendingPoint();
        if (isOneOf(name, {"N", "n", "S", "s", "F", "f", "B", "b"}))
            path = {};  // artwork, no guide
        else if (path.start || isOneOf(name, {"c", "C", "v", "V", "y", "Y", "h", "H"}))
            path.isUnsupported = true;
    }

    // A path can hold one m and one l after it. A second of either, or an l first, marks it
    // unsupported: "0 0 m", "9 0 l", "9 5 l" is no longer a straight guide.
    void addPoint(bool isMove, Guides::Point point) {
        auto& target = isMove ? path.start : path.end;
        if (target || (!isMove && !path.start))
            path.isUnsupported = true;
        else
            target = point;
    }

    void finishGuide(std::string_view mark) {
        const PathInProgress guide = std::exchange(path, {});
        if (!guide.isUnsupported) {
            // A mark without any path before it is no guide and isn't reported.
            if (!guide.start) return;
            if (!guide.end && mark == "(N)") return addPointGuide(*guide.start);
        }
        finishPendingPoint();
        // An end implies a start, as addPoint refuses an l without an m.
        if (guide.end && !guide.isUnsupported)
            addSegment(*guide.start, *guide.end);
        else
            guides.hasUnsupportedGuides = true;
    }

    // A guide across the whole canvas may be written as two points on its edges.
    void addPointGuide(Guides::Point point) {
        if (pendingPoint && canvasSize && *canvasSize > Decimal() &&
            spansCanvas(*pendingPoint, point)) {
            addSegment(*pendingPoint, point);
            pendingPoint.reset();
            return;
        }
        finishPendingPoint();
        pendingPoint = point;
    }

    bool spansCanvas(Guides::Point a, Guides::Point b) const {
        const auto isApart = [&](Decimal p, Decimal q) {
            return std::max(p, q) - std::min(p, q) == *canvasSize;
        };
        return (a.x == b.x && isApart(a.y, b.y)) || (a.y == b.y && isApart(a.x, b.x));
    }

    // Called wherever a pair can no longer come about; a point left alone has no direction and
    // counts as an unsupported guide.
    void finishPendingPoint() {
        if (pendingPoint) guides.hasUnsupportedGuides = true;
        pendingPoint.reset();
    }

    void addSegment(Guides::Point a, Guides::Point b) {
        // True if both coordinates agree, a segment without length, or if both differ, a slanted
        // one. Neither can be a ruler guide.
        if ((a.x == b.x) == (a.y == b.y)) {
            guides.hasUnsupportedGuides = true;
            return;
        }
        if (guides.segments.size() >= maximumSegments) fail();
        guides.segments.push_back({a, b});
    }

    Guides guides;
    Section section = Section::header;
    std::optional<Decimal> canvasSize;
    std::vector<std::string> skippedBlocks;  // the keywords that end them, innermost last
    // Fed with artwork lines inside layers only, so it stays idle in the setup.
    NestingScanner nesting;
    int layerDepth = 0;
    PathInProgress path;
    std::optional<Guides::Point> pendingPoint;  // a guide of one point that waits for another

    // Of the array being read; copied to the guides once its name is known.
    std::vector<Guides::Frame> frames;
    std::optional<Guides::Point> firstCorner, secondCorner;  // upper left, lower right
    std::optional<Guides::Point> lastPoint;                  // of the line before
};

}  // namespace

Guides Guides::parse(std::span<const std::uint8_t> privateText) {
    return Reader().read({reinterpret_cast<const char*>(privateText.data()), privateText.size()});
}

}  // namespace zerafin
