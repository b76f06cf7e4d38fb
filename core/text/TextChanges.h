#pragma once

#include <optional>
#include <string>
#include <variant>

#include "core/text/TextRun.h"
#include "platform/base/SharedList.h"

namespace zerafin {

// One step of editing the spacing of text: TextSpacingChange{TextSpacingChange::Tracking{20}}.
struct TextSpacingChange {
    struct Tracking {
        double tracking;
    };
    struct Leading {
        std::optional<double> leading;
    };
    struct Kerning {
        TextKerning kerning;
    };

    std::variant<Tracking, Leading, Kerning> change;

    // Checks nothing: the result may be invalid.
    TextSpacing applying(TextSpacing) const;
};

// One step of editing the font of text.
struct TextFontChange {
    struct Size {
        double size;
    };  // gives up a target x-height
    struct XHeight {
        double xHeight;
    };                 // the size follows
    struct Typeface {  // keeps the size, or the target x-height if there is one
        std::string family, face;
        double weight = 0;
    };
    struct Replace {
        FontIntent font;
    };

    std::variant<Size, XHeight, Typeface, Replace> change;

    // Nothing when a run cannot take the change or there is no run.
    std::optional<SharedList<TextRun>> applying(const SharedList<TextRun>&) const;
};

}  // namespace zerafin
