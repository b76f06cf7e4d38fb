/*
 * Checks palette edits made straight on a document session and those made through an editing
 * session. paletteSteps() offers the same commands as named steps that draw their choices from
 * `r`. The tests follow one linked rectangle through edits, deletion and undo, compare what the
 * document shows with what it holds before and after a commit, and end an editing session from
 * inside its own callbacks.
 */
#include <gtest/gtest.h>

#include "core/color/TestPalette.h"
#include "core/session/TestSession.h"
#include "core/session/palette/PaletteEditingSession.h"

namespace zerafin::test {

// Results are ignored, so a step that is refused, say on a read-only palette, simply changes
// nothing.
std::vector<WalkStep> paletteSteps() {
    const auto anySwatch = [](auto& s, auto& r) -> const UUID& {
        return anyID(r, s.palette().swatches);
    };
    const auto channel = [](auto& r) {
        return pick(r, 2) ? PaintChannel::fill : PaintChannel::stroke;
    };
    return {
        {"makeEditablePaletteCopy", [](auto& s, auto&) { s.makeEditablePaletteCopy(); }},
        {"addSwatch", [](auto& s, auto&) { s.addSwatch("Red", red); }},
        {"editSwatch", [=](auto& s, auto& r) { s.editSwatch(anySwatch(s, r), {}, green); }},
        {"deleteSwatch", [=](auto& s, auto& r) { s.deleteSwatch(anySwatch(s, r)); }},
        {"moveSwatch", [=](auto& s, auto& r) { s.moveSwatch(anySwatch(s, r), pick(r, 4)); }},
        {"editPalette",
         [=](auto& s, auto& r) {
             // The caller owns `s`, so the pointer gets a deleter that does nothing. The editing
             // session ends with this step, and its destructor drops whatever was not committed.
             PaletteEditingSession editing(std::shared_ptr<DocumentSession>(&s, [](auto*) {}));
             editing.addSwatch("Blue", blue);
             // The swatch is picked from the document's palette, so it is never the "Blue" just
             // added, which exists in the editing copy alone.
             editing.editSwatch(anySwatch(s, r), {}, red);
             if (pick(r, 2)) editing.undo();
             if (pick(r, 2)) editing.commit();
         }},
        {"applySwatch", [=](auto& s, auto& r) { s.applySwatch(anySwatch(s, r), channel(r)); }},
    };
}

namespace {

TEST(Palette, takesLinkedArtworkAlong) {
    auto hidden = rectangle(2, {0, 0, 9, 9});
    hidden.isLocked = true;
    TestSession session({rectangle(1, {0, 0, 9, 9}), hidden});
    ASSERT_TRUE(session.replacePalette(threeColors()));
    session.select({id(1)});
    ASSERT_TRUE(session.applySwatch(id(2), PaintChannel::fill));
    ASSERT_TRUE(session.editSwatch(id(2), {}, blue));
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(SolidPaint{blue, id(2)}));
    // Deleting the swatch leaves its last color as a plain paint without a link, in the artwork
    // and in the rectangle tool alike.
    ASSERT_TRUE(session.deleteSwatch(id(2)));
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(blue));
    EXPECT_EQ(session.toolSettings().rectangle.fill, Paint(blue));
    // The first undo brings back the swatch and its link, the second turns blue into green again.
    session.undo();
    session.undo();
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(SolidPaint{green, id(2)}));
}

TEST(PaletteEditingSession, showsItsEditsAndMakesOneStep) {
    const auto document = std::make_shared<TestSession>(std::vector{rectangle(1, {0, 0, 9, 9})});
    document->replacePalette(threeColors());
    document->select({id(1)});
    document->applySwatch(id(1), PaintChannel::fill);

    // The temporary session ends with this statement, so the next line must see red again.
    PaletteEditingSession(document).editSwatch(id(1), {}, green);  // given up
    EXPECT_EQ(document->displayedObject(id(1))->appearance.fill, Paint(SolidPaint{red, id(1)}));

    PaletteEditingSession editing(document);
    editing.editSwatch(id(1), {}, blue);
    editing.addSwatch("New", SourceColor::rgb(.5, .5, .5));
    // The preview reaches displayedObject(), while palette() and objects() keep the committed
    // state.
    EXPECT_EQ(document->displayedObject(id(1))->appearance.fill, Paint(SolidPaint{blue, id(1)}));
    EXPECT_EQ(document->palette(), threeColors());
    // It stays while the document is edited, and none of it gets there.
    document->fit({0, 0, 1000, 1000});
    document->select({id(1)});
    ASSERT_TRUE(document->setGeometry(GeometryField::width, 20));
    EXPECT_EQ(document->displayedObject(id(1))->appearance.fill, Paint(SolidPaint{blue, id(1)}));
    EXPECT_EQ(document->objects()[0].appearance.fill, Paint(SolidPaint{red, id(1)}));
    // Takes back "New" alone, not the blue edit before it. The redo restores it, so that the
    // commit carries both.
    editing.undo();
    EXPECT_EQ(names(editing.palette()), "RGB");
    editing.redo();
    int changes = 0;
    document->onChange = [&] { ++changes; };
    ASSERT_TRUE(editing.commit());
    // The commit writes the palette and clears the preview, but the host is to hear of it once.
    EXPECT_EQ(changes, 1);
    document->onChange = {};
    EXPECT_EQ(names(document->palette()), "RGBNew");
    EXPECT_EQ(document->undoManager().undoActionName(), "Choose Palette");
    EXPECT_FALSE(editing.canUndo());

    editing.deleteSwatch(id(1));
    // The document's palette now equals neither the initial nor the edited one, so the commit must
    // be refused.
    document->renamePalette("Changed elsewhere");
    EXPECT_FALSE(editing.commit());
    EXPECT_TRUE(editing.hasChanges());
    // Goes back to the palette of the last commit, where swatch 1 is blue, not to the red of the
    // beginning.
    editing.cancel();
    EXPECT_EQ(document->displayedObject(id(1))->appearance.fill, Paint(SolidPaint{blue, id(1)}));
}

// Whichever of the two tells its host.
TEST(PaletteEditingSession, mayEndWhileItTellsOfAChange) {
    for (const bool documentTells : {false, true})
        for (const auto command : {&PaletteEditingSession::undo, &PaletteEditingSession::cancel}) {
            const auto document = std::make_shared<TestSession>();
            document->replacePalette(threeColors());
            auto editing = std::make_unique<PaletteEditingSession>(document);
            // Done before the callback is set: it gives undo and cancel something to take back
            // without ending the session too early.
            editing->deleteSwatch(id(1));
            (documentTells ? document->onChange : editing->onChange) = [&] { editing.reset(); };
            (*editing.*command)();
            EXPECT_FALSE(editing);
            EXPECT_EQ(document->palette(), threeColors());
        }
}

}  // namespace
}  // namespace zerafin::test
