#pragma once

#include <string>
#include <string_view>

// What the reports of inspection and assessment share.
namespace zerafin {

// Now, as ISO 8601 in UTC with whole seconds.
std::string reportTime();
// The system that made the report.
std::string reportEnvironment();

// Keeps a text from a file inside one table cell or line, without HTML, code spans or control
// characters, which a terminal would obey.
std::string markdownCell(std::string_view);

}  // namespace zerafin
