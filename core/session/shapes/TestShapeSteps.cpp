/*
 * Supplies a list of named steps that drive a session's shape commands with random arguments. Each
 * step takes the session and the random source, and drops what the command returns, so a refused
 * command doesn't stop the caller. The steps share no state but the session itself, so what one
 * does depends on what earlier ones left there.
 */
#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> shapeSteps() {
    return {
        {"combineSelection",
         [](auto& s, auto& r) {
             s.combineSelection(pick(r, 2) ? BooleanOperation::unite
                                           : BooleanOperation::minusFront);
         }},
        {"subtractFromEach", [](auto& s, auto&) { s.subtractFromEach(); }},
        {"divideSelection", [](auto& s, auto&) { s.divideSelection(); }},
        {"convertStrokeToShape", [](auto& s, auto&) { s.convertStrokeToShape(); }},
        {"createOutlines", [](auto& s, auto&) { s.createOutlines(); }},
        {"setCornerRadius", [](auto& s, auto& r) { s.setCornerRadius(pick(r, 40) - 2); }},
        {"fitAndLinkObjects", [](auto& s, auto&) { s.fitAndLinkObjects(); }},
        {"linkConcentricCorners",
         [](auto& s, auto&) {
             const IDSet& selected = s.selectedIDs();
             // An empty selection has no front. With one object the first and last id are the
             // same, so the link is asked for between an object and itself.
             if (!selected.empty())
                 s.linkConcentricCorners(selected.front(), *(selected.end() - 1));
         }},
        {"unlinkObjects", [](auto& s, auto&) { s.unlinkObjects(); }},
        {"setConcentricInnerRadius",
         [](auto& s, auto& r) { s.setConcentricInnerRadius(pick(r, 30) / 2.0); }},
        {"setConcentricPadding", [](auto& s, auto& r) { s.setConcentricPadding(pick(r, 20) - 1); }},
        {"previewCircularRepeat",
         [](auto& s, auto& r) {
             // The factor makes a double, since braces don't let a computed int narrow to one.
             s.previewCircularRepeat({pick(r, 400) * 1.0, 200}, pick(r, 400));
         }},
        {"clearCircularPreview", [](auto& s, auto&) { s.clearCircularPreview(); }},
        {"setCircularRepeat",
         [](auto& s, auto& r) {
             const Point center = s.snappedCircularCenter({pick(r, 400) / 2.0, 200}, {});
             s.setCircularRepeat(center, pick(r, 6), pick(r, 2) ? 360 : pick(r, 400), pick(r, 2));
         }},
        {"selectWholeCircularRepeat", [](auto& s, auto&) { s.selectWholeCircularRepeat(); }},
        {"expandCircularRepeat", [](auto& s, auto&) { s.expandCircularRepeat(); }},
    };
}

}  // namespace zerafin::test
