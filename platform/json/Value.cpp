/*
 * Wraps the simdjson DOM so that its types stay out of the interface. A Document parses the whole
 * text at once and owns the result; a Value is a copied element with a pointer to the document's
 * context, so it must not outlive the Document. The accessors check the type on each call and turn
 * simdjson's error codes into DecodingError.
 */
#include "platform/json/Value.h"

#include <simdjson.h>

#include <bit>
#include <cmath>

namespace zerafin::json {

// The base class is initialized first, so the message is composed before the strings are moved
// into the members.
DecodingError::DecodingError(std::string problem, std::string path)
    : std::runtime_error(path.empty() ? problem : "At " + path + ": " + problem),
      problem(std::move(problem)),
      place(std::move(path)) {}

DecodingError DecodingError::within(std::string_view step) const {
    std::string path(step);
    // An index follows without a dot: "leaves" before "[1].size" gives leaves[1].size, while "[1]"
    // before "size" gives [1].size.
    if (!place.empty() && place.front() != '[') path += '.';
    return DecodingError(problem, path + place);
}

namespace {

using simdjson::dom::element;

template <class Element>
element unwrap(const Element& stored) {
    // The stored form must match simdjson's element in size, or the build stops here.
    static_assert(sizeof(Element) == sizeof(element) && std::is_trivially_copyable_v<element>);
    return std::bit_cast<element>(stored);
}

template <class T>
T require(simdjson::simdjson_result<T> result, const char* kind) {
    T value;
    if (std::move(result).get(value))
        throw DecodingError(std::string("The value is not ") + kind + ".");
    return value;
}

}  // namespace

// The root refers to memory of the parser, so the two are kept together.
struct Document::Parser {
    simdjson::dom::parser parser;
    element root;
};

Document::Document(std::span<const std::uint8_t> text, std::size_t maximumDepth)
    : parser(std::make_unique<Parser>()) {
    // The parser copies the text, and must not be given a null pointer even for nothing.
    auto error =
        text.empty() ? simdjson::EMPTY : parser->parser.allocate(text.size(), maximumDepth);
    // Runs only if room for this length and depth was obtained. Empty text arrives with its error
    // set and ends as invalid JSON.
    if (!error) error = parser->parser.parse(text.data(), text.size()).get(parser->root);
    if (error == simdjson::DEPTH_ERROR) throw DecodingError("The text is nested too deeply.");
    if (error) throw DecodingError("The text is not valid JSON.");
}

// Deleting the Parser needs its full definition, which only stands here.
Document::~Document() = default;

Value Document::root() const {
    // Values get the address of the context, so one assigned to the document later is seen by them
    // too.
    return {std::bit_cast<Value::Element>(parser->root), &context};
}

bool Value::isNull() const {
    return unwrap(element).is_null();
}
bool Value::isObject() const {
    return unwrap(element).is_object();
}
bool Value::isArray() const {
    return unwrap(element).is_array();
}
bool Value::isNumber() const {
    return unwrap(element).is_number();
}
bool Value::isString() const {
    return unwrap(element).is_string();
}

bool Value::asBool() const {
    return require(unwrap(element).get_bool(), "a Boolean");
}
double Value::asDouble() const {
    return require(unwrap(element).get_double(), "a number");
}
std::string_view Value::asString() const {
    return require(unwrap(element).get_string(), "a text");
}

std::int64_t Value::asInteger() const {
    // A double with a fraction, such as 2.5, or one too large, such as 1e300, fails the test below
    // and is then refused by get_int64. The bound is strict because 2^63 itself no longer fits.
    const auto source = unwrap(element);
    // 46.0 is as whole as 46.
    if (double number; source.is_double() && !source.get_double().get(number) &&
                       number == std::trunc(number) && std::abs(number) < 0x1p63)
        return static_cast<std::int64_t>(number);
    return require(source.get_int64(), "a whole number in range");
}

std::uint64_t Value::asUnsigned() const {
    return require(unwrap(element).get_uint64(), "a whole number in range");
}

std::optional<Value> Value::find(std::string_view key) const {
    const auto object = require(unwrap(element).get_object(), "an object");
    simdjson::dom::element found;
    // Takes the first of equal names. A value that is no object has already thrown above, so an
    // error here means absence.
    if (object.at_key(key).get(found)) return std::nullopt;
    return Value(std::bit_cast<Element>(found), coderContext);
}

Value Value::member(std::string_view key) const {
    if (auto value = find(key)) return *value;
    throw DecodingError("The member \"" + std::string(key) + "\" is missing.");
}

void Value::forEachMember(const std::function<void(std::string_view, const Value&)>& visit) const {
    for (const auto& [key, value] : require(unwrap(element).get_object(), "an object"))
        visit(key, Value(std::bit_cast<Element>(value), coderContext));
}

std::size_t Value::count() const {
    // simdjson caps this at 16777215, so for longer lists it is only a lower bound; forEachElement
    // still visits every element.
    return require(unwrap(element).get_array(), "an array").size();
}

void Value::forEachElement(const std::function<void(std::size_t, const Value&)>& visit) const {
    std::size_t index = 0;
    for (const auto value : require(unwrap(element).get_array(), "an array"))
        visit(index++, Value(std::bit_cast<Element>(value), coderContext));
}

}  // namespace zerafin::json
