/*
 * Supplies the time stamp, the system line and the cell text of reports. The cell text is built in
 * one pass that replaces or escapes whatever would break a Markdown table.
 */
#include "inspection/ReportText.h"

#include <sys/utsname.h>

#include <ctime>

namespace zerafin {

namespace {

// Of the control character at the start of the text; 0 when it is another one.
std::size_t controlCharacterLength(std::string_view text) {
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };
    if (byte(0) < 0x20 || byte(0) == 0x7F) return 1;
    // In UTF-8 the controls U+0080 to U+009F are C2 followed by 80 to 9F. The mask keeps the top
    // three bits: 0x9B gives 0x80 and counts, 0xA0 (the no-break space) gives 0xA0 and doesn't.
    return text.size() > 1 && byte(0) == 0xC2 && (byte(1) & 0xE0) == 0x80 ? 2 : 0;
}

}  // namespace

std::string reportTime() {
    const std::time_t now = std::time(nullptr);
    std::tm parts;
    char text[32];
    return {text, std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", ::gmtime_r(&now, &parts))};
}

std::string reportEnvironment() {
    utsname system;
    ::uname(&system);
    return std::string("macOS compatibility layer on ") + system.sysname + " " + system.release;
}

std::string markdownCell(std::string_view text) {
    std::string cell;
    cell.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (const std::size_t length = controlCharacterLength(text.substr(i))) {
            cell += ' ';
            // The loop adds one more itself, so a control character of two bytes becomes a single
            // space.
            i += length - 1;
            continue;
        }
        switch (text[i]) {
            case '|':
                cell += "\\|";
                break;
            case '<':
                cell += "&lt;";
                break;
            case '>':
                cell += "&gt;";
                break;
            case '`':
                cell += '\'';
                break;
            default:
                cell += text[i];
        }
    }
    return cell;
}

}  // namespace zerafin
