#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/base/Data.h"

class QPDFObject;

namespace zerafin {

// A value in a PDF file. It is a handle: cheap to copy, and to be read only while its document is
// open.
//
// References are followed. What is absent or damaged is null, and every read of null or of another
// type gives nothing, so that a chain like catalog["OCProperties"]["D"]["Order"] needs one test at
// its end.
class PDFObject {
  public:
    PDFObject() = default;

    bool isNull() const;
    std::optional<bool> boolean() const;
    std::optional<std::int64_t> integer() const;  // a real is none, not even 640.0
    std::optional<double> number() const;         // integer or real, always finite
    std::optional<std::string> name() const;      // without its slash, always valid UTF-8
    std::optional<std::string> string() const;    // the bytes
    std::optional<std::string> text() const;      // a string as people read it, in UTF-8

    bool isArray() const;
    std::size_t size() const;  // elements; 0 for anything but an array
    PDFObject operator[](std::size_t index) const;

    bool isDictionary() const;
    PDFObject operator[](std::string_view key) const;
    // The first entries in the order of their keys. Ask for one more than you take to learn of
    // others.
    std::vector<std::pair<std::string, PDFObject>> entries(std::size_t maximum = SIZE_MAX) const;

    bool isStream() const;
    PDFObject streamDictionary() const;
    // The bytes behind all filters, or nothing if they can't be decoded or are a coded picture.
    // Decoding stops at the maximum: ask for one byte more than you take to learn of an excess. The
    // /Length in the dictionary stays as the file has it, though the bytes may have been found in
    // spite of it.
    std::optional<Data> streamData(std::size_t maximum) const;

    // The same object of the file, however it was reached; equal content doesn't count. So an
    // object is a key of maps and sets.
    bool operator==(const PDFObject&) const = default;

    // For platform/ only: qpdf's own object.
    explicit PDFObject(std::shared_ptr<QPDFObject> object) : object(std::move(object)) {}
    const std::shared_ptr<QPDFObject>& qpdfObject() const { return object; }

  private:
    std::shared_ptr<QPDFObject> object;
};

}  // namespace zerafin

template <>
struct std::hash<zerafin::PDFObject> {
    std::size_t operator()(const zerafin::PDFObject& object) const noexcept {
        return std::hash<const void*>{}(object.qpdfObject().get());
    }
};
