#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/pdf/PDFObject.h"

namespace zerafin {

// The layers of a source document, by the dictionaries that stand for them in it.
struct PDFOptionalContent {
    struct Group {
        PDFObject id;
        std::string name;
        bool isVisible = true;  // in the default view

        bool operator==(const Group&) const = default;
    };
    using Groups = std::unordered_map<PDFObject, Group>;
    // The groups around some content, outermost first.
    using Chain = std::vector<Group>;

    Groups groups;

    // Nothing when the document has no layers, or has them in a form that is refused.
    static std::optional<PDFOptionalContent> read(const PDFObject& catalog);
};

}  // namespace zerafin
