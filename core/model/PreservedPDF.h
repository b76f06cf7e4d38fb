#pragma once

#include <optional>
#include <tuple>

#include "platform/base/Data.h"
#include "platform/base/Geometry.h"
#include "platform/json/Coding.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin {

// A page kept as its source drew it, shown as one object.
struct PreservedPDF {
    Rect bounds;  // in document points; the page's media box is stretched to fill it
    Data data;    // a whole document of exactly one page

    static constexpr std::size_t maximumBytes = 16 << 20;

    bool isValid() const;
    // The page, ready to be drawn. Nothing for what is no such document. Equal bytes share one
    // opened document, and the last ones stay open.
    std::optional<PDFPage> loadPage() const;

    static constexpr auto fields() {
        return std::tuple{json::field("bounds", &PreservedPDF::bounds),
                          json::field("data", &PreservedPDF::data)};
    }
    bool operator==(const PreservedPDF&) const = default;
};

}  // namespace zerafin
