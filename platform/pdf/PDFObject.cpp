/*
 * Gives typed, forgiving access to qpdf's objects. Each accessor makes a qpdf handle of the object
 * it holds, asks for the type first and answers with nothing, null or an empty result if it
 * doesn't fit. Lookups wrap what they find in a PDFObject again, so they can be chained across
 * missing entries. Names are turned into text on the way out and back into their possible
 * spellings for a lookup. Streams are decoded into a sink that stops at the caller's limit.
 */
#include "platform/pdf/PDFObject.h"

#include <algorithm>
#include <qpdf/Pipeline.hh>
#include <qpdf/QPDFObjectHandle.hh>
#include <stdexcept>

#include "platform/base/Text.h"
#include "platform/pdf/Syntax.h"

namespace zerafin {
namespace {

// More filters in a row than this are an attack: each takes memory and stack.
constexpr std::size_t maximumFilters = 8;

// Of an absent object qpdf says that it has no type at all, not even null.
QPDFObjectHandle handle(const PDFObject& object) {
    return {object.qpdfObject()};
}

PDFObject wrap(QPDFObjectHandle object) {
    return PDFObject(object.getObj());
}

// Keeps what arrives until it is full, and then ends the decoding by an exception that qpdf
// catches.
class BoundedSink : public Pipeline {
  public:
    explicit BoundedSink(std::size_t maximum) : Pipeline("sink", nullptr), maximum(maximum) {}

    void write(const unsigned char* data, std::size_t size) override {
        // bytes never grows beyond maximum, so the subtraction can't wrap around. With a maximum
        // of 101, a first write of 10,000 bytes keeps 101.
        const std::size_t taken = std::min(size, maximum - bytes.size());
        bytes.insert(bytes.end(), data, data + taken);
        // Data that fits exactly doesn't throw: 5 bytes at a maximum of 5 end the normal way.
        if (taken < size) {
            isFull = true;
            throw std::length_error("enough decoded");
        }
    }
    void finish() override {}

    const std::size_t maximum;
    std::vector<std::uint8_t> bytes;
    // Tells a decoding that was stopped at the limit from one that failed, as qpdf reports both as
    // a failure.
    bool isFull = false;
};

}  // namespace

bool PDFObject::isNull() const {
    return !object || handle(*this).isNull();
}

std::optional<bool> PDFObject::boolean() const {
    auto value = handle(*this);
    return value.isBool() ? std::optional(value.getBoolValue()) : std::nullopt;
}

std::optional<std::int64_t> PDFObject::integer() const {
    auto value = handle(*this);
    return value.isInteger() ? std::optional<std::int64_t>(value.getIntValue()) : std::nullopt;
}

std::optional<double> PDFObject::number() const {
    auto value = handle(*this);
    // Integers count as numbers too, whereas integer() doesn't accept reals.
    if (value.isInteger()) return static_cast<double>(value.getIntValue());
    return value.isReal() ? pdf::number(value.getRealValue()) : std::nullopt;
}

std::optional<std::string> PDFObject::name() const {
    auto value = handle(*this);
    return value.isName() ? std::optional(pdf::nameText(value.getName())) : std::nullopt;
}

std::optional<std::string> PDFObject::string() const {
    auto value = handle(*this);
    return value.isString() ? std::optional(value.getStringValue()) : std::nullopt;
}

std::optional<std::string> PDFObject::text() const {
    auto value = handle(*this);
    // Unlike string(), which returns the bytes as they are, this has qpdf convert them from the
    // encoding of the string.
    return value.isString() ? std::optional(repairedUTF8(value.getUTF8Value())) : std::nullopt;
}

bool PDFObject::isArray() const {
    return handle(*this).isArray();
}

std::size_t PDFObject::size() const {
    auto value = handle(*this);
    return value.isArray() ? value.getArrayNItems() : 0;
}

PDFObject PDFObject::operator[](std::size_t index) const {
    // size() is 0 for anything but an array, so this one comparison covers the wrong type as well
    // as the range, and it comes before the index is narrowed to int.
    return index < size() ? wrap(handle(*this).getArrayItem(static_cast<int>(index))) : PDFObject();
}

bool PDFObject::isDictionary() const {
    return handle(*this).isDictionary();
}

PDFObject PDFObject::operator[](std::string_view key) const {
    auto dictionary = handle(*this);
    if (!dictionary.isDictionary()) return {};
    // One text can be written with different bytes in a file, such as é in one byte or two. The
    // first spelling that the dictionary has wins.
    for (const std::string& name : pdf::nameSpellings(key))
        if (dictionary.hasKey(name)) return wrap(dictionary.getKey(name));
    return {};
}

std::vector<std::pair<std::string, PDFObject>> PDFObject::entries(std::size_t maximum) const {
    std::vector<std::pair<std::string, PDFObject>> entries;
    auto dictionary = handle(*this);
    if (!dictionary.isDictionary()) return entries;
    for (auto& [key, value] : dictionary.getDictAsMap()) {
        // Null entries are left out and don't use up the maximum.
        if (entries.size() >= maximum) break;
        if (!value.isNull()) entries.emplace_back(pdf::nameText(key), wrap(value));
    }
    return entries;
}

bool PDFObject::isStream() const {
    return handle(*this).isStream();
}

PDFObject PDFObject::streamDictionary() const {
    auto stream = handle(*this);
    return stream.isStream() ? wrap(stream.getDict()) : PDFObject();
}

std::optional<Data> PDFObject::streamData(std::size_t maximum) const {
    auto stream = handle(*this);
    // A single filter is a name rather than an array and has size 0, so it passes. Eight in a row
    // are accepted, nine are not.
    if (!stream.isStream() || streamDictionary()["Filter"].size() > maximumFilters)
        return std::nullopt;

    BoundedSink sink(maximum);
    try {
        constexpr auto level = qpdf_dl_specialized;  // everything but pictures
        // Without a pipeline nothing is decoded; qpdf only says whether it could undo all the
        // filters at this level. That turns pictures and unknown filters away before any work is
        // done.
        if (!stream.pipeStreamData(nullptr, 0, level)) return std::nullopt;
        bool isDecoded = false;
        // This overload returns whether the data came through without errors. A full sink makes it
        // false too, but then the bytes kept so far are the result.
        if (!stream.pipeStreamData(&sink, &isDecoded, 0, level, true) && !sink.isFull)
            return std::nullopt;
    } catch (const std::exception&) {  // impossible filter parameters
        return std::nullopt;
    }
    return Data(std::move(sink.bytes));
}

}  // namespace zerafin
