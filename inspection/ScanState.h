#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "inspection/FileReport.h"
#include "inspection/InspectionLimits.h"
#include "platform/pdf/PDFObject.h"

namespace zerafin {

// What the inspection of one file has seen so far, and what it may still spend.
class ScanState {
  public:
    explicit ScanState(const InspectionLimits& limits) : limits(limits) {}

    // Counts one occurrence at the current location. The features are those of the catalogue.
    void record(std::string_view feature, std::string_view detail = {});
    // Something was left out: the report is no longer complete.
    void warn(std::string_view text);

    std::vector<Finding> reportFindings() const;  // in the order of their features

    const InspectionLimits limits;
    std::string location;               // findings are filed under it
    std::vector<std::string> warnings;  // distinct, in the order of their first occurrence
    bool complete = true;
    bool exhausted = false;  // a budget is used up: no more content, no more pages

    std::int64_t operations = 0;  // content operators handled
    std::int64_t resources = 0;   // resource entries inventoried
    std::int64_t decodedBytes = 0;
    std::int64_t paintCount = 0;              // operators that put something on the page
    std::int64_t pathSubpaths = 0;            // of the path under construction
    bool hasPrivateData = false;              // of Illustrator
    bool placeholder = false;                 // a text says that the artwork is not in the PDF part
    std::unordered_set<PDFObject> formStack;  // the forms being scanned

  private:
    std::map<std::string, Finding, std::less<>> findings;
};

// Extends the location for the length of a block.
class ScanLocation {
  public:
    ScanLocation(ScanState& state, std::string_view step)
        : location(state.location), length(location.size()) {
        location += step;
    }
    ~ScanLocation() { location.resize(length); }
    ScanLocation(const ScanLocation&) = delete;

  private:
    std::string& location;
    const std::size_t length;
};

}  // namespace zerafin
