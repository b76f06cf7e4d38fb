#include "inspection/ReportText.h"

#include <sys/utsname.h>

#include <ctime>

namespace zerafin {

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
    for (const char c : text) {
        switch (c) {
            case '|':
                cell += "\\|";
                break;
            case '\n':
            case '\r':
                cell += ' ';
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
                cell += c;
        }
    }
    return cell;
}

}  // namespace zerafin
