#pragma once

#include <stdexcept>

namespace zerafin {

// Why a piece of a page cannot become editable artwork, in a sentence for the page's report.
class PDFAppearanceFailure : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

inline void require(bool condition, const char* failure) {
    if (!condition) throw PDFAppearanceFailure(failure);
}

}  // namespace zerafin
