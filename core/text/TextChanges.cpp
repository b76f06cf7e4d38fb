/*
 * Applies one step of editing to spacing or fonts and returns a changed copy. The alternative held
 * by the variant selects the lambda that makes the change. A change of spacing goes through
 * unchecked, whereas one of fonts visits every run and is all or nothing: the first run that can't
 * take it discards the whole copy.
 */
#include "core/text/TextChanges.h"

#include "platform/fonts/Font.h"

namespace zerafin {

namespace {

// Joins the call operators of several lambdas into one overload set, as std::visit needs. A
// variant's alternative that no lambda accepts doesn't compile.
template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};
template <class... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;

// The size at which the font has its target x-height. False for fonts without lower-case letters.
bool fitSizeToXHeight(FontIntent& font) {
    // Measured at size 1, so the x-height is a share of the size: with 0.5, a target of 6 gives
    // size 12. The target must be set, as it is read without a test.
    const double xHeight = Font::closest(font.family, font.face, font.weight, 1).font.xHeight();
    if (xHeight <= 0) return false;
    font.size = *font.targetXHeight / xHeight;
    return true;
}

}  // namespace

TextSpacing TextSpacingChange::applying(TextSpacing spacing) const {
    std::visit(Overloaded{[&](const Tracking& to) { spacing.tracking = to.tracking; },
                          [&](const Leading& to) { spacing.leading = to.leading; },
                          [&](const Kerning& to) {
                              spacing.kerning = to.kerning;
                              // Choosing another kerning later leaves this policy as it is.
                              if (to.kerning == TextKerning::optical) spacing.opticalPolicy = 1;
                          }},
               change);
    return spacing;
}

std::optional<SharedList<TextRun>> TextFontChange::applying(const SharedList<TextRun>& runs) const {
    if (runs.empty()) return std::nullopt;
    std::vector<TextRun> changed = runs.vector();
    // The names refer to the members of the copied run, so assigning to them changes the copy.
    for (auto& [text, font, spacing] : changed) {
        const bool fits = std::visit(Overloaded{[&](const Size& to) {
                                                    font.size = to.size;
                                                    // Otherwise the next change of typeface would
                                                    // compute the size from the old target again.
                                                    font.targetXHeight.reset();
                                                    return true;
                                                },
                                                [&](const XHeight& to) {
                                                    font.targetXHeight = to.xHeight;
                                                    return fitSizeToXHeight(font);
                                                },
                                                [&](const Typeface& to) {
                                                    font.family = to.family, font.face = to.face,
                                                    font.weight = to.weight;
                                                    // Failure is no obstacle here, unlike for XHeight: a
                                                    // typeface without lower-case letters keeps the
                                                    // previous size, and the target waits for the next
                                                    // one.
                                                    if (font.targetXHeight) fitSizeToXHeight(font);
                                                    return true;
                                                },
                                                [&](const Replace& to) {
                                                    font = to.font;
                                                    return true;
                                                }},
                                     change);
        // Tested after the change, so a size derived from an x-height is checked like a given one.
        if (!fits || !font.isValid()) return std::nullopt;
    }
    return SharedList<TextRun>(std::move(changed));
}

}  // namespace zerafin
