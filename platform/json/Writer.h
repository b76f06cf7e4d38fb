#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/json/Context.h"

namespace zerafin::json {

// A value that JSON cannot hold, such as a number that is not finite.
class EncodingError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

enum class Layout {
    compact,  // members in the order written, for programs
    compactSorted,
    pretty,  // one member a line, sorted by key, for people and for keeping
};

// Writes one value. "/" stays as it is; doubles are the shortest text that reads back exactly.
class Writer {
  public:
    explicit Writer(Layout layout = Layout::compact, Context context = {});

    void beginObject();
    void key(std::string_view);  // followed by exactly one value
    void endObject();
    void beginArray();
    void endArray();

    void null();
    void boolean(bool);
    void integer(std::int64_t);
    void unsignedInteger(std::uint64_t);
    void number(double);
    void string(std::string_view);

    const Context& context() const { return coderContext; }
    // The text; the writer is done.
    std::string take();

  private:
    struct Member {
        std::size_t start, keyStart, keyLength;
    };  // offsets into the text
    struct Level {
        bool isObject;
        std::size_t start, firstMember, count;
    };

    void beginValue();
    void breakLine(std::size_t depth);
    void sortMembers(const Level&);
    void appendString(std::string_view);

    const Layout layout;
    Context coderContext;
    std::string text, scratch;
    std::vector<Level> levels;
    std::vector<Member> members;  // of all open objects, outermost first
};

}  // namespace zerafin::json
