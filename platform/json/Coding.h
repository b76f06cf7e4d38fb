/*
 * Turns values into calls on a Writer and reads them back from a parsed Value, choosing an
 * overload of encode or decode by type and recursing into the parts. The functions write and read
 * are the way in: they set up the Writer or Document with its context and start the recursion.
 * Records go through encodeFields and decodeFields, which walk the tuple from fields() in its
 * order and pass each member on to encodeMember or decodeMember. Decoding fills an object that
 * exists already and reports trouble by throwing DecodingError, which gains one step of its path
 * at each level on the way out.
 */
#pragma once

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "platform/base/Data.h"
#include "platform/base/EnumText.h"
#include "platform/base/Geometry.h"
#include "platform/base/SharedList.h"
#include "platform/base/UUID.h"
#include "platform/json/Value.h"
#include "platform/json/Writer.h"

// From values to JSON and back. A record states its fields once:
//
//     struct StrokeStyle {
//         double weight = 1;
//         std::optional<double> dash;
//         static constexpr auto fields() {
//             return std::tuple{json::field("weight", &StrokeStyle::weight),
//                               json::field("dash", &StrokeStyle::dash)};
//         }
//     };
//
// An optional without a value is left out and read from an absent member or null. All other members
// are required, and unknown ones ignored. A type with a form of its own has two functions beside
// it:
//
//     void encode(json::Writer&, const Paint&);
//     void decode(const json::Value&, Paint&);
namespace zerafin::json {

template <class Record, class Member>
struct Field {
    std::string_view key;
    Member Record::*member;
    // The first flag matters to encodeFields, the second to decodeFields. Neither is set for
    // field, both for fieldWithDefault, and only the second for newerField.
    bool omitsDefault, mayBeAbsent;
};

// Absence is left to decodeMember, which empties an optional and throws for anything else.
template <class Record, class Member>
constexpr Field<Record, Member> field(std::string_view key, Member Record::*member) {
    return {key, member, false, false};
}

// Left out while it has the value of a fresh record, which an absent member then stands for. Null
// is wrong even for an optional.
template <class Record, class Member>
constexpr Field<Record, Member> fieldWithDefault(std::string_view key, Member Record::*member) {
    return {key, member, true, true};
}

// Always written, but unknown to older texts, for which it has the value of a fresh record. Null is
// wrong.
template <class Record, class Member>
constexpr Field<Record, Member> newerField(std::string_view key, Member Record::*member) {
    return {key, member, false, true};
}

// Has no flags, and encodeFields and decodeFields tell it from Field by which members exist. A
// member named omitsDefault or absent added to the wrong one of the two would change the branch
// taken.
template <class Record, class Member>
struct FieldOrValue {
    std::string_view key;
    Member Record::*member;
    Member absent;
};

// Always written. A text from before the member existed stands for the value given here.
template <class Record, class Member>
constexpr FieldOrValue<Record, Member> fieldOr(std::string_view key, Member Record::*member,
                                               Member absent) {
    return {key, member, absent};
}

template <class T>
concept Record = requires {
    T::fields();
};

template <class T>
struct IsOptional : std::false_type {};
template <class T>
struct IsOptional<std::optional<T>> : std::true_type {};

// Reads one part of a value and adds its place to any failure.
template <class Step, class Read>
void decodeWithin(const Step& step, Read read) {
    // The step comes as a function so that a text such as "[3]" is built only after a failure.
    try {
        read();
    } catch (const DecodingError& error) {
        // The innermost step is added first: "size", then "[1]", then "leaves" make up
        // leaves[1].size. Exceptions of other types pass through without a place.
        throw error.within(step());
    }
}

inline void encode(Writer& out, bool value) {
    out.boolean(value);
}
inline void encode(Writer& out, int value) {
    out.integer(value);
}
inline void encode(Writer& out, std::int64_t value) {
    out.integer(value);
}
inline void encode(Writer& out, std::uint64_t value) {
    out.unsignedInteger(value);
}
inline void encode(Writer& out, double value) {
    out.number(value);
}
inline void encode(Writer& out, const std::string& value) {
    out.string(value);
}
inline void encode(Writer& out, const Data& value) {
    out.string(base64(value.span()));
}
inline void encode(Writer& out, const UUID& value) {
    out.string(value.string());
}
inline void encode(Writer& out, const Point& value) {
    out.beginArray(), out.number(value.x), out.number(value.y), out.endArray();
}
// Origin and size as two pairs: {1, 2, 3, 4} becomes [[1,2],[3,4]].
inline void encode(Writer& out, const Rect& value) {
    out.beginArray(), encode(out, Point{value.x, value.y}),
        encode(out, Point{value.width, value.height});
    out.endArray();
}

inline void decode(const Value& in, bool& value) {
    value = in.asBool();
}
inline void decode(const Value& in, int& value) {
    const auto wide = in.asInteger();
    // Narrowing and comparing finds what an int cannot hold. With 32 bits, 4294967297 narrows to
    // 1, which differs from the original, so it is refused.
    if (wide != static_cast<int>(wide))
        throw DecodingError("The value is not a whole number in range.");
    value = static_cast<int>(wide);
}
inline void decode(const Value& in, std::int64_t& value) {
    value = in.asInteger();
}
inline void decode(const Value& in, std::uint64_t& value) {
    value = in.asUnsigned();
}
inline void decode(const Value& in, double& value) {
    value = in.asDouble();
}
inline void decode(const Value& in, std::string& value) {
    value = in.asString();
}
inline void decode(const Value& in, Data& value) {
    auto bytes = decodeBase64(in.asString());
    if (!bytes) throw DecodingError("The value is not valid Base64.");
    value = std::move(*bytes);
}
inline void decode(const Value& in, UUID& value) {
    const auto id = UUID::parse(in.asString());
    if (!id) throw DecodingError("The value is not a UUID.");
    value = *id;
}
inline void decodePair(const Value& in,
                       const std::function<void(std::size_t, const Value&)>& read) {
    // Checked before any part is read, so the callback sees only the indices 0 and 1. Something
    // that is no array already fails in count().
    if (in.count() != 2) throw DecodingError("The value is not a pair.");
    in.forEachElement(read);
}
inline void decode(const Value& in, Point& value) {
    decodePair(in, [&](std::size_t i, const Value& part) {
        (i == 0 ? value.x : value.y) = part.asDouble();
    });
}
inline void decode(const Value& in, Rect& value) {
    // Collected apart, so the rectangle changes only once both pairs have been read.
    Point parts[2];
    decodePair(in, [&](std::size_t i, const Value& part) { decode(part, parts[i]); });
    value = {parts[0].x, parts[0].y, parts[1].x, parts[1].y};
}

// Declared first, so that lists of records of lists find one another.
template <TextEnum T>
void encode(Writer&, T);
template <TextEnum T>
void decode(const Value&, T&);
template <Record T>
void encode(Writer&, const T&);
template <Record T>
void decode(const Value&, T&);
template <class T>
void encode(Writer&, const std::optional<T>&);
template <class T>
void decode(const Value&, std::optional<T>&);
template <class T>
void encode(Writer&, const std::vector<T>&);
template <class T>
void decode(const Value&, std::vector<T>&);
template <class T>
void encode(Writer&, const SharedList<T>&);
template <class T>
void decode(const Value&, SharedList<T>&);
template <class T>
void encode(Writer&, const std::map<std::string, T>&);
template <class T>
void decode(const Value&, std::map<std::string, T>&);

template <TextEnum T>
void encode(Writer& out, T value) {
    out.string(rawValue(value));
}

template <TextEnum T>
void decode(const Value& in, T& value) {
    const auto known = fromRawValue<T>(in.asString());
    if (!known)
        throw DecodingError("The value \"" + std::string(in.asString()) + "\" is not known.");
    value = *known;
}

template <class T>
void encodeMember(Writer& out, std::string_view key, const T& value) {
    if constexpr (IsOptional<T>::value) {
        // An empty optional must not write its key either, as a key needs a value after it.
        if (value) encodeMember(out, key, *value);
    } else {
        out.key(key);
        encode(out, value);
    }
}

template <class T>
void decodeMember(const Value& in, std::string_view key, T& value) {
    if constexpr (IsOptional<T>::value) {
        const auto member = in.find(key);
        // Comes before the early return, so that a value from earlier use of the object doesn't
        // survive an absent member.
        value.reset();
        if (!member || member->isNull()) return;
        decodeWithin([&] { return key; }, [&] { decode(*member, value.emplace()); });
    } else {
        // Looked up outside decodeWithin because the message for a missing member names the key
        // itself; inside, the key would appear a second time as the place.
        const Value member = in.member(key);
        decodeWithin([&] { return key; }, [&] { decode(member, value); });
    }
}

// The members of a record inside an object that is already open.
template <Record T>
void encodeFields(Writer& out, const T& record) {
    const auto encodeOne = [&](const auto& field) {
        using Member = std::decay_t<decltype(record.*field.member)>;
        // A FieldOrValue has no omitsDefault and is always written. Optionals skip the comparison
        // as well: encodeMember leaves them out when they are empty, and only then. For the rest a
        // fresh T gives the default, so a flag that starts as false is written only when true.
        if constexpr (requires { field.omitsDefault; } && !IsOptional<Member>::value)
            if (field.omitsDefault && record.*field.member == T{}.*field.member) return;
        encodeMember(out, field.key, record.*field.member);
    };
    std::apply([&](const auto&... field) { (encodeOne(field), ...); }, T::fields());
}

template <Record T>
void encode(Writer& out, const T& record) {
    out.beginObject();
    encodeFields(out, record);
    out.endObject();
}

template <Record T>
void decodeFields(const Value& in, T& record) {
    const auto decodeOne = [&](const auto& field) {
        if constexpr (requires { field.absent; }) {
            // Read through an optional, so null counts as absent here and both give the value
            // stated with the field.
            std::optional<std::decay_t<decltype(field.absent)>> value;
            decodeMember(in, field.key, value);
            record.*field.member = value.value_or(field.absent);
        } else {
            if (field.mayBeAbsent) {
                const auto member = in.find(field.key);
                // Assigned rather than left alone, since the record passed in may hold something
                // else than a fresh one.
                if (!member) return void(record.*field.member = T{}.*field.member);
                // Has to be refused before decodeMember, which would take null for an empty
                // optional. No decodeWithin surrounds this line, so the key is given as the place
                // directly.
                if (member->isNull())
                    throw DecodingError("The value is null.", std::string(field.key));
            }
            decodeMember(in, field.key, record.*field.member);
        }
    };
    std::apply([&](const auto&... field) { (decodeOne(field), ...); }, T::fields());
}

template <Record T>
void decode(const Value& in, T& record) {
    decodeFields(in, record);
}

// Null in lists, where nothing can be left out.
template <class T>
void encode(Writer& out, const std::optional<T>& value) {
    if (value)
        encode(out, *value);
    else
        out.null();
}

template <class T>
void decode(const Value& in, std::optional<T>& value) {
    value.reset();
    // Decodes into a newly made value, so nothing of the old one shows through.
    if (!in.isNull()) decode(in, value.emplace());
}

template <class T>
void encode(Writer& out, const std::vector<T>& list) {
    out.beginArray();
    for (const auto& element : list) encode(out, element);
    out.endArray();
}

template <class T>
void decode(const Value& in, std::vector<T>& list) {
    // A long list of what are no records must not take their memory before the first one fails.
    constexpr std::size_t maximumAdvance = (1 << 20) / sizeof(T) + 1;
    list.clear();
    // The first reservation stays near one MiB whatever the count says: at most 131073 elements of
    // 8 bytes, or a single one if an element is larger than a MiB. Longer lists grow as their
    // elements are read.
    list.reserve(std::min(in.count(), maximumAdvance));
    in.forEachElement([&](std::size_t index, const Value& element) {
        decodeWithin([&] { return "[" + std::to_string(index) + "]"; },
                     [&] { decode(element, list.emplace_back()); });
    });
}

template <class T>
void encode(Writer& out, const SharedList<T>& list) {
    encode(out, list.vector());
}

template <class T>
void decode(const Value& in, SharedList<T>& list) {
    // The shared list is replaced only after all elements have been read, so a failure leaves it
    // as it was.
    std::vector<T> elements;
    decode(in, elements);
    list = SharedList<T>(std::move(elements));
}

template <class T>
void encode(Writer& out, const std::map<std::string, T>& map) {
    out.beginObject();
    // Goes through encodeMember, so entries that hold an empty optional are left out rather than
    // written as null.
    for (const auto& [key, value] : map) encodeMember(out, key, value);
    out.endObject();
}

template <class T>
void decode(const Value& in, std::map<std::string, T>& map) {
    map.clear();
    in.forEachMember([&](std::string_view key, const Value& member) {
        // Later members of the same name are skipped without being decoded, so even a wrong type
        // there goes unnoticed. Of "size":1 and "size":2 the map keeps 1.
        const auto [entry, isFirst] = map.try_emplace(std::string(key));
        if (isFirst) decodeWithin([&] { return key; }, [&] { decode(member, entry->second); });
    });
}

template <class T>
std::string write(const T& value, Layout layout = Layout::compact, Context context = {}) {
    Writer writer(layout, std::move(context));
    encode(writer, value);
    return writer.take();
}

template <class T>
T read(std::span<const std::uint8_t> text, Context context = {}) {
    Document document(text);
    // Must be set before decoding starts, because the values only point to the document's context.
    document.context = std::move(context);
    // May start uninitialized, as for a double, so decode has to fill it or throw. The document
    // ends with this function, so T must own its content and not keep views into the text.
    T value;
    decode(document.root(), value);
    return value;
}

template <class T>
T read(std::string_view text, Context context = {}) {
    // Only the type of the bytes changes; they are not copied here.
    return read<T>(std::span(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()),
                   std::move(context));
}

}  // namespace zerafin::json
