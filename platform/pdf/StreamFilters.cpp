/*
 * Gives qpdf its own decoders for flate, LZW and run length, with a cap on what they put out.
 * limitDecodedStreams() registers a maker of Filter objects for each name; qpdf hands a Filter the
 * stream's parameters by setDecodeParms() and then asks getDecodePipeline() for the chain:
 * decoder, Limit and, if rows were predicted, PredictionUndoer. Data is pushed down the chain by
 * write(), and finish() passes the end along, which is when an unfinished row comes out.
 */
#include "platform/pdf/StreamFilters.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <qpdf/Pl_Flate.hh>
#include <qpdf/Pl_RunLength.hh>
#include <qpdf/QPDF.hh>
#include <stdexcept>
#include <vector>

#include "platform/pdf/DocumentSource.h"

namespace zerafin::pdf {
namespace {

using Bytes = std::vector<std::uint8_t>;

// For streams of our own documents. When qpdf has connected the filters, it goes to where the
// stream lies in the file, and the first bytes arrive.
class Limit : public Pipeline {
  public:
    explicit Limit(Pipeline* next) : Pipeline("limit", next) {}

    void write(const unsigned char* data, std::size_t size) override {
        // Decided once, at the first bytes: a seek counted since the chain was built means that
        // they come from a DocumentSource. Later seeks don't change the answer.
        if (!isOurs) isOurs = DocumentSource::seekCount() != seeksBefore;
        if (*isOurs) {
            // Tested before the subtraction, as room is unsigned and would wrap. With 10 bytes
            // left, a block of 11 throws and none of it goes on.
            if (size > room) throw std::length_error("a stream is too large");
            room -= size;
        }
        getNext()->write(data, size);
    }
    void finish() override { getNext()->finish(); }

  private:
    const std::size_t seeksBefore = DocumentSource::seekCount();
    std::optional<bool> isOurs;  // nothing before the first bytes
    std::size_t room = 64 << 20;
};

// Expands codes of 9 to 12 bits, highest bit first. Codes below 256 are single bytes, and an entry
// is the code of a shorter text plus one byte, so texts are chains through the table.
class LZWDecoder : public Pipeline {
  public:
    LZWDecoder(Pipeline* next, bool changesEarly) : Pipeline("LZW", next), early(changesEarly) {}

    void write(const unsigned char* data, std::size_t size) override {
        for (; size > 0 && !atEnd; ++data, --size) {
            // At most 7 bits are left over after a code, so a byte completes no more than one. For
            // 0x80 0x7F the 16 bits shifted right by 7 give 256, a clear, and 7 bits wait.
            bits = bits << 8 | *data;
            bitCount += 8;
            if (bitCount < codeLength) continue;
            bitCount -= codeLength;
            take(bits >> bitCount & ((1u << codeLength) - 1));
        }
    }
    void finish() override { getNext()->finish(); }

  private:
    static constexpr unsigned clear = 256, end = 257, firstEntry = 258, maximumEntries = 4096;

    struct Entry {
        std::uint16_t prefix;
        std::uint8_t last;
    };

    void take(unsigned code) {
        if (code == end) {
            atEnd = true;
        } else if (code == clear) {
            entryCount = firstEntry;
            codeLength = 9;
            previous.clear();
        } else {
            // A code that is about to be defined stands for the previous text and its first byte.
            Bytes text = code < entryCount ? textOf(code) : previous;
            // The text is empty when 258 comes right after a clear, with no previous text to build
            // on. Behind this test, front() has a byte to return.
            if (code > entryCount || text.empty())
                throw std::runtime_error("an undefined LZW code");
            // Example: after code 65, "A", a code 258 that is still free gives "AA", and entry 258
            // becomes {65, 'A'}.
            if (code == entryCount) text.push_back(previous.front());
            // The first code after a clear defines nothing. A full table stays as it is, and codes
            // go on being read with 12 bits.
            if (!previous.empty() && entryCount < maximumEntries)
                entries[entryCount++] = {previousCode, text.front()};
            while (codeLength < 12 && entryCount + early >= 1u << codeLength) ++codeLength;
            getNext()->write(text.data(), text.size());
            previous = std::move(text);
            previousCode = code;
        }
    }

    Bytes textOf(unsigned code) const {
        Bytes text;
        // Finds the bytes from last to first. It ends because an entry's prefix is always a
        // smaller code than its own.
        for (; code >= firstEntry; code = entries[code].prefix) text.push_back(entries[code].last);
        text.push_back(code);
        std::reverse(text.begin(), text.end());
        return text;
    }

    // Counts as 0 or 1 when the code length is set: codes grow to 10 bits once entryCount is 511
    // with it, 512 without.
    const bool early;
    std::uint32_t bits = 0;
    unsigned bitCount = 0, codeLength = 9, entryCount = firstEntry;
    // Never cleared: only entries from 258 up to entryCount may be read, and a clear just lowers
    // the count.
    std::array<Entry, maximumEntries> entries;
    Bytes previous;
    std::uint16_t previousCode = 0;
    bool atEnd = false;
};

// Both sizes round up to whole bytes: 3 colours of 4 bits make a pixel of 2 bytes, but 2 such
// pixels a row of 3. The bounds in setDecodeParms() keep the product within 64 bits.
struct Prediction {
    int predictor = 1;
    std::size_t columns = 1, colors = 1, bits = 8;

    bool isPNG() const { return predictor >= 10; }
    std::size_t pixelBytes() const { return (colors * bits + 7) / 8; }
    std::size_t rowBytes() const { return (columns * colors * bits + 7) / 8; }
};

// Rows were written as differences from their neighbours to the left and above.
class PredictionUndoer : public Pipeline {
  public:
    PredictionUndoer(Pipeline* next, const Prediction& prediction)
        : Pipeline("prediction", next), prediction(prediction) {}

    void write(const unsigned char* data, std::size_t size) override {
        // A PNG row has one more byte in front, its type.
        const std::size_t rowSize = prediction.rowBytes() + prediction.isPNG();
        while (size > 0) {
            const std::size_t taken = std::min(size, rowSize - row.size());
            // The row grows with the data that arrives and isn't reserved in full, because the
            // file may declare any width.
            row.insert(row.end(), data, data + taken);
            data += taken;
            size -= taken;
            if (row.size() == rowSize) finishRow();
        }
    }
    void finish() override {
        if (!row.empty()) finishRow();
        getNext()->finish();
    }

  private:
    void finishRow() {
        if (prediction.isPNG()) {
            const int type = row.front();
            row.erase(row.begin());
            // Fills with zeros above the first row, and cuts to the length of an unfinished last
            // one. The type byte must be gone by now, or the columns would be shifted by one.
            above.resize(row.size());
            undoPNG(type);
        } else {
            undoTIFF();
        }
        getNext()->write(row.data(), row.size());
        above.swap(row);
        row.clear();
    }

    // Works in place from left to right, so that the left neighbour is already decoded. Sums wrap
    // at 256, and type 0 or an unknown type leaves the row as it is.
    void undoPNG(int type) {
        const std::size_t step = prediction.pixelBytes();
        for (std::size_t i = 0; i < row.size(); ++i) {
            const int left = i < step ? 0 : row[i - step], up = above[i];
            const int corner = i < step ? 0 : above[i - step];
            switch (type) {
                case 1:
                    row[i] += left;
                    break;
                case 2:
                    row[i] += up;
                    break;
                case 3:
                    row[i] += (left + up) / 2;
                    break;
                case 4: {
                    // Chooses the neighbour nearest to left + up - corner; ties go to left, then
                    // up. With left 10, up 20 and corner 10 the target is 20, the distances are
                    // 10, 0 and 10, and up is taken.
                    const int toLeft = std::abs(up - corner), toUp = std::abs(left - corner);
                    const int toCorner = std::abs(left + up - 2 * corner);
                    row[i] += toLeft <= toUp && toLeft <= toCorner ? left
                              : toUp <= toCorner                   ? up
                                                                   : corner;
                    break;
                }
            }
        }
    }

    void undoTIFF() {
        const std::size_t step = prediction.pixelBytes();
        if (prediction.bits == 8) {
            for (std::size_t i = step; i < row.size(); ++i) row[i] += row[i - step];
        } else {
            // Samples of 16 bits have their high byte first and are added whole, so that the carry
            // gets across: 255 + 2 = 257 is stored as 1, 1.
            for (std::size_t i = step; i + 1 < row.size(); i += 2) {
                const int sum =
                    (row[i] << 8 | row[i + 1]) + (row[i - step] << 8 | row[i - step + 1]);
                row[i] = sum >> 8;
                row[i + 1] = sum;
            }
        }
    }

    const Prediction prediction;
    Bytes row, above;
};

enum class Compression { flate, lzw, runLength };

class Filter : public QPDFStreamFilter {
  public:
    explicit Filter(Compression compression) : compression(compression) {}

    // Null stands for the defaults, and so does a missing key. A value of the wrong type or out of
    // range reads as -1, and a single one refuses the parameters, so that the stream isn't
    // decoded.
    bool setDecodeParms(QPDFObjectHandle parameters) override {
        if (!parameters.isDictionary()) return parameters.isNull();
        const auto read = [&](const char* key, int usual, int least, int greatest) {
            if (!parameters.hasKey(key)) return usual;
            auto value = parameters.getKey(key);
            const bool isGood = value.isInteger() && value.getIntValue() >= least &&
                                value.getIntValue() <= greatest;
            return isGood ? value.getIntValueAsInt() : -1;
        };
        const int predictor = read("/Predictor", 1, 1, 15),
                  columns = read("/Columns", 1, 1, INT32_MAX);
        const int colors = read("/Colors", 1, 1, 64), bits = read("/BitsPerComponent", 8, 1, 16);
        const int early = read("/EarlyChange", 1, 0, 1);
        if (std::min({predictor, columns, colors, bits, early}) < 0) return false;
        if (predictor > 2 && predictor < 10) return false;
        if (predictor == 2 && bits != 8 && bits != 16) return false;

        changesEarly = early == 1;
        prediction = {predictor, std::size_t(columns), std::size_t(colors), std::size_t(bits)};
        return true;
    }

    Pipeline* getDecodePipeline(Pipeline* next) override {
        // The chain is built from its end, and the returned decoder is its head. Limit counts
        // before predictions are undone, which never makes the data longer.
        if (compression != Compression::runLength && prediction.predictor > 1)
            next = add<PredictionUndoer>(next, prediction);
        next = add<Limit>(next);
        switch (compression) {
            case Compression::flate:
                return add<Pl_Flate>("flate", next, Pl_Flate::a_inflate);
            case Compression::lzw:
                return add<LZWDecoder>(next, changesEarly);
            default:
                return add<Pl_RunLength>("run length", next, Pl_RunLength::a_decode);
        }
    }

    // For run length, qpdf then decodes only when asked for its specialized level or above.
    bool isSpecializedCompression() override { return compression == Compression::runLength; }

  private:
    template <class Stage, class... Arguments>
    Pipeline* add(Arguments... arguments) {
        return stages.emplace_back(std::make_unique<Stage>(arguments...)).get();
    }

    const Compression compression;
    Prediction prediction;
    bool changesEarly = true;
    // Owns the stages, while qpdf and the stages themselves hold plain pointers; this object must
    // outlive the decoding. Growth of the vector doesn't move them.
    std::vector<std::unique_ptr<Pipeline>> stages;
};

}  // namespace

void limitDecodedStreams() {
    // A local static is initialized once, even when several threads come here together.
    static const bool isDone = [] {
        const auto install = [](const char* name, Compression compression) {
            QPDF::registerStreamFilter(name, [=] { return std::make_shared<Filter>(compression); });
        };
        install("/FlateDecode", Compression::flate);
        install("/LZWDecode", Compression::lzw);
        install("/RunLengthDecode", Compression::runLength);
        return true;
    }();
    static_cast<void>(isDone);
}

}  // namespace zerafin::pdf
