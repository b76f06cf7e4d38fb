/*
 * Tests the payload of copied objects, and the copying and pasting that a session builds on it.
 * Texts of older versions are made from current output: payload() encodes the objects, cuts out
 * members that the older version did not write and changes the version number, after which
 * decode() must accept or refuse the result. Other tests edit such a text directly, or paste into
 * sessions and compare objects, selection, status and undo. clipboardSteps() stands outside the
 * unnamed namespace, so that a walk defined elsewhere can take copy and paste as one of its steps.
 */
#include <gtest/gtest.h>

#include "core/document/NativeDocumentFormat.h"
#include "core/model/ConcentricCorners.h"
#include "core/session/TestSession.h"
#include "core/session/clipboard/ClipboardPayload.h"
#include "platform/draw/Image.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin::test {

// An empty selection gives no copy, and the result of the paste is ignored, so neither a missing
// copy nor a refused paste fails the step. The limit keeps repeated pastes from growing the
// document without end. It is checked before the paste: 59 objects that are all selected can still
// become 118.
std::vector<WalkStep> clipboardSteps() {
    return {{"copyAndPaste", [](auto& s, auto&) {
                 const auto copied = s.copySelection();
                 if (copied && s.objects().size() < 60) s.paste(*copied);
             }}};
}

namespace {

// Takes a member out wherever it stands. Its value may hold no brackets in texts.
void remove(std::string& text, const std::string& key) {
    // The comma in front belongs to what is sought, so a member that comes first in its object is
    // not found. Erasing that comma with the member leaves the following comma or brace to
    // continue the text correctly.
    const std::string start = ",\"" + key + "\":";
    for (auto from = text.find(start); from != std::string::npos; from = text.find(start)) {
        int depth = 0;
        auto to = from + start.size();
        // The value ends at the first comma or closing brace at depth 0. In [null], the opening
        // bracket raises the depth to 1, its partner brings it back to 0, and the comma after it
        // stops the loop. The text must be well formed, as nothing else bounds the loop.
        for (; depth > 0 || (text[to] != ',' && text[to] != '}'); ++to)
            depth += (text[to] == '[' || text[to] == '{') - (text[to] == ']' || text[to] == '}');
        text.erase(from, to - from);
    }
}

// A payload as the given version of the program would have written it, provided that it knew all
// that the objects have.
std::string payload(const DrawingObjects& objects, int version) {
    std::string text(ClipboardPayload::encode(objects).value().view());
    const auto none = [&](auto has) { return std::ranges::none_of(objects, has); };
    if (version < 22) remove(text, "usesLegacyLinePlacement");
    // A list goes only if no object uses it. Otherwise it stays in the text of a version that did
    // not know it, which is what decode() must then refuse.
    if (version < 19 && none([](auto& o) { return o.concentricOuterID.has_value(); }))
        remove(text, "concentricOuterIndices");
    if (version < 18 && none([](auto& o) { return o.padding.has_value(); }))
        remove(text, "paddings");
    // This goes even where the style differs from the default, so below version 7 its values are
    // lost and decode() has to fill them in.
    if (version < 7) remove(text, "strokeStyle");
    if (version < 6 && none([](auto& o) { return o.appearance != defaultAppearance(o.geometry); }))
        remove(text, "appearances");
    // Relies on the version being the first value in the text that begins with 33. The colon is
    // kept and two digits are replaced, so :33 becomes :5 or :21.
    return text.replace(text.find(":33") + 1, 2, std::to_string(version));
}

bool isRead(const std::string& text) {
    return ClipboardPayload::decode(Data(text).span()).has_value();
}

DrawingObject painted(Paint fill) {
    auto result = rectangle(1, {0, 0, 10, 10});
    result.appearance.fill = std::move(fill);
    return result;
}

// Works on its own copy and hands it back, so a table of cases can alter one detail of a shared
// object such as box without affecting the other cases.
DrawingObject changed(DrawingObject object, const std::function<void(DrawingObject&)>& change) {
    change(object);
    return object;
}

// Makes a text object of a single run with the letter A, whose spacing or font the callback may
// change before the text is placed.
DrawingObject written(const std::function<void(TextRun&)>& change) {
    TextRun run{"A", {.family = "Liberation Sans"}};
    change(run);
    return object(1, NativeText::placed({}, {run}, true));
}

TEST(Clipboard, holdsBackWhatAVersionCouldNotHave) {
    // The vertices have fixed ids because the case with welds refers to them: it joins vertex 10
    // of this triangle to vertex 20 of an open curve.
    const ClosedCurve triangle{{{vertex(10, {0, 0})}, {vertex(11, {9, 0})}, {vertex(12, {0, 9})}}};
    const auto curved = [&](const std::function<void(CompoundPath&)>& change) {
        CompoundPath path{.contours = {triangle}};
        change(path);
        return object(1, path);
    };
    const auto gradient = [](const std::function<void(GradientPaint&)>& change) {
        auto paint = GradientPaint::initial(GradientPaint::Kind::radial, SourceColor::rgb(1, 0, 0));
        change(paint);
        return painted(paint);
    };
    const auto box = rectangle(1, {0, 0, 90, 90});
    const Data picture = Image(1, 1, ColorSpace::sRGB(), {0, 0, 0, 255}).png();
    const SourceColor ink{.space = SourceColor::Space::iccCMYK,
                          .components = {0, 1, 0, 0},
                          .iccProfile = SourceColor::defaultCMYKProfile()};
    // Differs from ink in nothing but the encoding of its preview, which moves the first version
    // that can hold it from 12 to 30.
    SourceColor previewedInk = ink;
    previewedInk.previewEncoding = SourceColor::PreviewEncoding::pdfCMYKGroup;
    const auto padded = changed(box, [](auto& o) { o.padding = ObjectPadding::uniform(10); });
    // The children are numbered from 2, since the padded rectangle around them has id 1. One child
    // needs version 19, two need version 20.
    const auto family = [&](int children) {
        DrawingObjects list;
        for (int i = 0; i < children; ++i) list.push_back(rectangle(i + 2, {0, 0, 9, 9}));
        return fitAndLinkRectangles(padded, list);
    };

    // The number in each case is the first version whose payload may hold these objects. A new
    // feature of the format needs a case here with the version that brought it.
    const struct {
        const char* name;
        int since;
        DrawingObjects objects;
    } cases[] = {
        {"rectangle", 2, {box}},
        {"rounded rectangle", 8, {rectangle(1, {0, 0, 90, 90}, 5)}},
        {"text", 9, {written([](auto&) {})}},
        {"text spacing", 10, {written([](auto& run) {
             run.spacing = TextSpacing{.tracking = 5};
         })}},
        {"optical kerning", 11, {written([](auto& run) {
             run.spacing = TextSpacing{.kerning = TextKerning::optical, .opticalPolicy = 1};
         })}},
        {"colour space",
         12,
         {painted(SourceColor{.space = SourceColor::Space::displayP3, .components = {1, 0, 0}})}},
        {"colour profile", 12, {painted(ink)}},
        {"Lab",
         13,
         {painted(SourceColor{.space = SourceColor::Space::lab, .components = {50, 0, 0}})}},
        {"gradient", 14, {gradient([](auto&) {})}},
        {"compound path", 15, {curved([](auto&) {})}},
        {"preserved page", 16, {object(1, PreservedPDF{{0, 0, 9, 9}, Data(onePagePDF(""))})}},
        {"flat gradient", 17, {gradient([](auto& paint) { paint.radialAspect = 0.5; })}},
        {"padding", 18, {padded}},
        {"linked rectangles", 19, family(1)},
        {"linked family", 20, family(2)},
        {"open line", 21, {curved([](auto& path) {
             path.lines = {line({0, 20}, {9, 20})};
         })}},
        {"welds", 23, {curved([](auto& path) {
             path.openContours = {OpenCurve{{{vertex(20, {0, 0})}, {vertex(21, {0, -9})}}}};
             path.welds = {{id(10), id(20)}};
         })}},
        {"smooth point", 24, {curved([](auto& path) {
             path.editNodes([](auto& node) { node.smooth = false; });
         })}},
        {"picture", 25, {object(1, ReferenceImage{{0, 0, 9, 9}, picture})}},
        {"turned frame",
         26,
         {changed(
             box,
             [](auto& o) { o.frameBasis = ObjectTransform{.a = 0, .b = 1, .c = -1, .d = 0}; })}},
        {"midpoint", 27, {gradient([](auto& paint) { paint.stops.edit()[0].midpoint = 0.4; })}},
        {"swatch", 28, {painted(SolidPaint{SourceColor::rgb(0, 0, 0), id(9)})}},
        {"fraction", 29, {rectangle(1, {0.5, 0, 9, 9})}},
        {"fractional line", 29, {object(1, line({0, 0}, {10.5, 0}))}},
        {"preview encoding", 30, {painted(previewedInk)}},
        {"blend mode",
         31,
         {changed(box, [](auto& o) { o.appearance.setBlendMode(ArtworkBlendMode::multiply); })}},
        {"x-height", 32, {written([](auto& run) { run.font.targetXHeight = 9; })}},
        {"group", 33, {changed(box, [](auto& o) { o.groupPath = {id(9)}; })}},
        {"mirrored picture",
         33,
         {changed(object(1, ReferenceImage{{0, 0, 9, 9}, picture}),
                  [](auto& o) { o.transform.a = -1; })}},
    };
    // The range goes one past the current version, so each case also shows that 34 is refused. For
    // the padded box, 17 must fail because payload() leaves its list in, and 18 to 33 must
    // succeed. Even the plain rectangle is refused in version 1.
    for (const auto& c : cases)
        for (int version = 1; version <= 34; ++version)
            EXPECT_EQ(isRead(payload(c.objects, version)), version >= c.since && version <= 33)
                << c.name << " in version " << version;
}

TEST(Clipboard, demandsTheListsOfItsVersion) {
    const DrawingObjects one{rectangle(1, {0, 0, 90, 90})};
    // Only the first occurrence is replaced. Replacing the first brace therefore puts a new member
    // at the very front of the payload.
    const auto edited = [&](int version, const std::string& text, const std::string& by) {
        std::string result = payload(one, version);
        const auto place = result.find(text);
        EXPECT_NE(place, std::string::npos) << text;
        return result.replace(place, text.size(), by);
    };
    // There is one object, so each list must have exactly one entry: an empty list of paddings or
    // an extra transform is refused. A list is also refused before its version, even if it holds
    // only null, as frameBases is in 25 but not in 26. A member with an unknown name does no harm,
    // and neither do empty colorProfiles in version 11.
    const struct {
        int version;
        std::string text, by;
        bool isRead;
    } cases[] = {
        {18, R"("paddings":[null])", R"("paddings":[])", false},
        {18, R"("paddings":[null])", R"("paddings":null)", false},
        {18, R"(,"paddings":[null])", "", false},
        {17, "{", R"({"paddings":[null],)", false},
        {19, R"("concentricOuterIndices":[null])", R"("concentricOuterIndices":[1])", false},
        {25, "{", R"({"frameBases":[null],)", false},
        {26, "{", R"({"frameBases":[null],)", true},
        {32, "{", R"({"groupPaths":[],)", false},
        {33, "{", R"({"groupPaths":[[]],)", true},
        {33, "{", R"({"groupPaths":[],)", false},
        {33, "{", R"({"unknown":[],)", true},
        {11, "{", R"({"colorProfiles":{},)", true},
        {33, R"("transforms":[)", R"("transforms":[null,)", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(isRead(edited(c.version, c.text, c.by)), c.isRead)
            << c.version << ": " << c.text << " by " << c.by;

    std::string empty =
        payload({object(1, CompoundPath{.contours = {ClosedCurve{{{vertex(10, {0, 0})},
                                                                  {vertex(11, {9, 0})},
                                                                  {vertex(12, {0, 9})}}}}})},
                20);
    // The payload must be readable before the edit, or the refusal after it would prove nothing.
    // Open lines came with version 21, so in version 20 even an empty list of them is refused.
    ASSERT_TRUE(isRead(empty));
    empty.insert(empty.find(R"("contours")"), R"("lines":[],)");
    EXPECT_FALSE(isRead(empty));
    // Deep nesting that is never closed must also end in a plain refusal.
    EXPECT_FALSE(isRead(std::string(2'000, '[')));
}

TEST(Clipboard, fillsInWhatEarlyVersionsLeftOut) {
    const auto read = [](const DrawingObject& object, int version) {
        return ClipboardPayload::decode(Data(payload({object}, version)).span()).value()[0];
    };
    const auto stroke = object(1, line({0, 0}, {9, 0}, 3));
    EXPECT_EQ(read(stroke, 5).appearance.fill, ObjectAppearance::line().fill);
    // Version 6 keeps the appearances but has lost strokeStyle, so the weight of 1 comes from
    // decode().
    EXPECT_EQ(read(stroke, 6).appearance.strokeStyle.weight, 1);
    // Version 21 lacks the flag, and decode() takes its absence as the legacy placement. From 22
    // on the flag is in the text and its written value, false, is read.
    EXPECT_TRUE(read(stroke, 21).appearance.strokeStyle.usesLegacyLinePlacement);
    EXPECT_FALSE(read(stroke, 22).appearance.strokeStyle.usesLegacyLinePlacement);
}

TEST(Clipboard, carriesGroupsAndLinksToAnotherDocument) {
    const auto linked =
        fitAndLinkRectangles(changed(rectangle(1, {0, 0, 90, 90}),
                                     [](auto& o) { o.padding = ObjectPadding::uniform(10); }),
                             {rectangle(2, {0, 0, 9, 9})});
    TestSession from(
        {linked[0], linked[1], rectangle(3, {200, 0, 9, 9}), rectangle(4, {300, 0, 9, 9})});
    from.select({id(3), id(4)});
    ASSERT_TRUE(from.groupSelection());
    from.selectAll();

    TestSession to;
    const auto before = to.documentContent();
    ASSERT_TRUE(to.paste(from.copySelection().value()));
    const auto& pasted = to.objects();
    ASSERT_EQ(pasted.size(), 4u);
    // Ids are fresh in the other document, so the link is compared with the new id of the outer
    // rectangle, not with the old one. The group likewise gets a new path that both members share.
    EXPECT_EQ(pasted[1].concentricOuterID, pasted[0].id);
    EXPECT_EQ(pasted[2].groupPath, pasted[3].groupPath);
    EXPECT_NE(pasted[2].groupPath, from.objects()[2].groupPath);
    EXPECT_EQ(pasted[3].bounds(), from.objects()[3].bounds());
    EXPECT_EQ(to.selectedIDs(), IDSet::of(pasted));
    // One undo must take back all four objects, as the paste is a single edit.
    to.undo();
    EXPECT_EQ(to.documentContent(), before);

    from.select({id(2)});  // without its parent
    ASSERT_TRUE(to.paste(from.copySelection().value()));
    EXPECT_FALSE(to.objects()[0].concentricOuterID);
}

TEST(Clipboard, keepsColoursButNotForeignSwatches) {
    TestSession session;
    const auto& swatch = session.palette().swatches.front();
    const auto paste = [&](Paint fill) {
        return session.paste(*ClipboardPayload::encode({painted(std::move(fill))}));
    };
    // Here both the id and the colour agree with a swatch of the palette, so the link survives the
    // paste.
    ASSERT_TRUE(paste(SolidPaint{swatch.color, swatch.id}));
    EXPECT_EQ(session.objects().back().appearance.fill, Paint(SolidPaint{swatch.color, swatch.id}));
    const SourceColor odd = SourceColor::rgb(0.123, 0.456, 0.789);
    // The id exists in the palette but its swatch has another colour. The link is dropped and the
    // colour that was copied wins.
    ASSERT_TRUE(paste(SolidPaint{odd, swatch.id}));
    EXPECT_EQ(session.objects().back().appearance.fill, Paint(odd));

    session.setPaletteOnly(true, session.activeArtboardID());
    // The palette has no swatch with this id, so the link goes. The bare colour is still one of
    // the palette, which is enough for Palette Only.
    EXPECT_TRUE(paste(SolidPaint{swatch.color, id(9)}));
    EXPECT_FALSE(paste(odd));
    EXPECT_EQ(session.status(), "Palette Only · pasted paint must be in the active palette");
    ASSERT_TRUE(session.importReferenceImage(picture()));  // it shows no paint
    EXPECT_TRUE(session.paste(session.copySelection().value()));
    EXPECT_FALSE(session.paste(Data(std::string_view("<svg/>"))));
    EXPECT_EQ(session.status(), "The clipboard has no artwork that this version can paste.");
    session.setLayerLocked(session.layer().id, true);
    // The colour is permitted, so the locked layer is what must stop this paste.
    EXPECT_FALSE(paste(swatch.color));
}

TEST(Clipboard, copiesNothingThatCouldNotBePasted) {
    EXPECT_FALSE(TestSession().copySelection());
    std::vector<DrawingObject> many(10'001, rectangle(1, {0, 0, 9, 9}));
    EXPECT_FALSE(ClipboardPayload::encode(many));
    // Characters that need six bytes each.
    auto text = blackText(std::string(300'000, '\1'));
    // 300,000 characters of six bytes make 1.8 million bytes, which fits under the limit of
    // 2,097,152. With the second text it would be 3.6 million, so copying both is refused.
    EXPECT_TRUE(ClipboardPayload::encode({text}));
    auto other = text;
    other.id = id(2);
    TestSession session({text, other});
    session.selectAll();
    EXPECT_FALSE(session.copySelection());
    EXPECT_EQ(session.status(),
              "This is too large to copy: the clipboard takes artwork of up to 2 MiB.");
}

}  // namespace
}  // namespace zerafin::test
