#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

#include "platform/json/Context.h"

namespace zerafin::json {

// A text that is no JSON, a missing member, a value of another type. `what()` is a sentence for
// people that names the place ("artboards[2].name").
class DecodingError : public std::runtime_error {
  public:
    explicit DecodingError(std::string problem, std::string path = "");

    const std::string& path() const { return place; }
    // The same failure seen from one level further out: `step` is "name" or "[2]".
    DecodingError within(std::string_view step) const;

  private:
    std::string problem, place;
};

// One value inside a Document, which must outlive it. Types are strict: a Boolean is no number, and
// a number with a fraction is no integer. The readers without "as" answer; those with it throw.
class Value {
  public:
    bool isNull() const;
    bool isObject() const;
    bool isArray() const;
    bool isNumber() const;
    bool isString() const;

    bool asBool() const;
    std::int64_t asInteger() const;
    std::uint64_t asUnsigned() const;
    double asDouble() const;  // integers too
    std::string_view asString() const;

    // Absent and null are different answers here. Of members with the same name the first counts.
    std::optional<Value> find(std::string_view key) const;
    Value member(std::string_view key) const;
    void forEachMember(const std::function<void(std::string_view key, const Value&)>&) const;

    std::size_t count() const;  // of an array
    void forEachElement(const std::function<void(std::size_t index, const Value&)>&) const;

    const Context& context() const { return *coderContext; }

  private:
    friend class Document;
    struct Element {
        std::uint64_t words[2];
    };  // the parser's own reference

    Value(Element element, const Context* context) : element(element), coderContext(context) {}

    Element element;
    const Context* coderContext;
};

// A parsed text. The bytes may go afterwards.
class Document {
  public:
    static constexpr std::size_t defaultMaximumDepth = 512;

    explicit Document(std::span<const std::uint8_t> text,
                      std::size_t maximumDepth = defaultMaximumDepth);
    ~Document();
    Document(const Document&) = delete;

    // For values read from now on.
    Context context;
    Value root() const;

  private:
    struct Parser;
    std::unique_ptr<Parser> parser;
};

}  // namespace zerafin::json
