/*
 * Gives random text steps for driving a session, then tests the text commands one by one. The
 * tests follow a text from the press that creates it through typing, previewing and applying a
 * font, and then try the limits: the length of one text, the size of the document and the number
 * of dashes. Refusals are checked by the returned value, and mostly by the status or the unchanged
 * document too.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> textSteps() {
    return {
        {"createText",
         [](auto& s, auto& r) {
             s.createText({pick(r, 400) * 1.0, pick(r, 400) * 1.0});
         }},
        {"setTextFont",
         [](auto& s, auto& r) {
             // Starting at 8 keeps the size above zero whatever is picked; the second pick decides
             // whether the tool remembers the font.
             s.setTextFont({.family = "Liberation Sans", .size = 8.0 + pick(r, 30)}, pick(r, 2));
         }},
        {"setTextSpacing",
         [](auto& s, auto& r) {
             s.setTextSpacing({TextSpacingChange::Tracking{pick(r, 9) * 1.0}});
         }},
    };
}

namespace {

TEST(Text, isCreatedWhereThePointerIsAndRemembersItsFont) {
    TestSession session;
    session.setTool(EditorTool::text);
    // A press with the text tool creates the text at once and asks the caller to edit it with its
    // content selected.
    const auto pressed = session.pressCanvas({100.4, 50}, {});
    const auto* edit = std::get_if<CanvasPressResult::EditText>(&pressed.action);
    ASSERT_TRUE(edit && edit->selectAll);
    EXPECT_EQ(session.selectedText()->bounds.origin(), (Point{100, 50}));
    EXPECT_EQ(session.tool(), EditorTool::selection);
    EXPECT_EQ(session.status(), "Click to select · Drag handles to resize");

    const FontIntent serif{.family = "Liberation Serif", .size = 20};
    // The last argument is what the tool remembers; the font within the runs alone wouldn't change
    // its settings.
    ASSERT_TRUE(session.setTextRuns({{.text = "Ag", .font = serif}}, edit->objectID, serif));
    EXPECT_EQ(session.selectedText()->string(), "Ag");
    EXPECT_EQ(session.toolSettings().font, serif);
    EXPECT_TRUE(session.missingTextFonts().empty());

    // The preview shows in selectedText(), while objects() keeps the committed size of 20.
    session.previewTextFont(TextFontChange{TextFontChange::Size{40}});
    EXPECT_EQ(session.selectedText()->runs[0].font.size, 40);
    EXPECT_EQ(session.objects()[0].geometry.as<NativeText>()->runs[0].font.size, 20);
    ASSERT_TRUE(session.applyTextFont({TextFontChange::Size{30}}, false));
    EXPECT_EQ(session.selectedText()->runs[0].font.size, 30);  // the preview is over
    EXPECT_FALSE(session.applyTextFont({TextFontChange::Size{0}}, false));
    EXPECT_EQ(session.status(), "The text has a font, size or spacing that can't be used.");
}

TEST(Text, hasALimitForEachAndForTheWholeDocument) {
    TestSession session;
    const FontIntent font{.family = "Liberation Sans"};
    const std::string longest(100'000, 'a');
    // Ten texts of 100,000 characters fill the document's allowance; the other value is one
    // character over the limit for a single text.
    const SharedList<TextRun> tenth{{.text = longest, .font = font}},
        tooLong{{.text = longest, .font = font}, {.text = "a", .font = font}};
    const auto first = session.createText({0, 0}, tenth);
    ASSERT_TRUE(first);
    EXPECT_FALSE(session.setTextRuns(tooLong, *first));
    EXPECT_EQ(session.status(),
              "A text can have at most 100,000 characters. Split it into several.");
    EXPECT_FALSE(session.createText({0, 0}, tooLong));
    for (int i = 1; i < 10; ++i) ASSERT_TRUE(session.createText({0, 0}, tenth));
    const auto content = session.documentContent();
    session.setTool(EditorTool::text);
    // One character is well within the limit for a text, so it is the document's limit that
    // refuses. The content stays as it was, and so does the tool, which changes after a successful
    // commit.
    EXPECT_FALSE(session.createText({0, 0}, SharedList<TextRun>{{.text = "a", .font = font}}));
    EXPECT_EQ(session.documentContent(), content);
    EXPECT_EQ(session.tool(), EditorTool::text);
    EXPECT_EQ(session.status(), "The document would exceed the supported complexity limits.");
}

TEST(Text, thatADocumentBringsAlongMayBeTooLongButNotGrow) {
    const auto letters = [](std::size_t count) {
        return SharedList<TextRun>{
            {.text = std::string(count, 'a'), .font = {.family = "Liberation Sans"}}};
    };
    // Handing the text to the session directly goes past the length check of the editing commands.
    TestSession session({blackText(std::string(100'005, 'a'))});
    const UUID text = session.objects()[0].id;
    EXPECT_FALSE(session.setTextRuns(letters(100'006), text));
    // Still over 100,000 but shorter than before, so it passes. From here on 100,004 is the length
    // to compare with, and 100,005 counts as growth.
    EXPECT_TRUE(session.setTextRuns(letters(100'004), text));
    EXPECT_FALSE(session.setTextRuns(letters(100'005), text));
}

TEST(Text, isOnlyRefusedForDashesThatAreSeen) {
    const SharedList<TextRun> runs{
        {.text = std::string(400, 'a'), .font = {.family = "Liberation Sans", .size = 48}}};
    for (const bool isPainted : {true, false}) {
        auto text = blackText("a");
        // Both rounds ask for the same dashes, one every 4 units around 400 large letters; they
        // differ in whether the stroke has a paint.
        text.appearance.strokeStyle = {.isDashed = true, .dash = 2, .gap = 2};
        text.appearance.stroke = isPainted ? Paint(SourceColor::rgb(0, 0, 0)) : Paint();
        TestSession session({text});
        EXPECT_EQ(session.setTextRuns(runs, text.id), !isPainted);
        if (isPainted) {
            EXPECT_TRUE(session.status().starts_with("The stroke would have too many dashes."));
        }
        // The refused edit leaves the dashes on, while the accepted one has switched off those of
        // the unpainted stroke.
        EXPECT_EQ(session.objects()[0].appearance.strokeStyle.isDashed, isPainted);
    }
}

}  // namespace
}  // namespace zerafin::test
