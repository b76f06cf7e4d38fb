/*
 * Tests the JSON form of colours in both directions, and the limits on a stored profile table. The
 * sample colours carry Display P3 and CMYK profiles. A table, or the permission for preview
 * encodings, reaches the coder through a json::Context, and the same text is accepted or refused
 * depending on it. What breaks the colour rules must end in invalidContent, while missing keys and
 * wrong types stay decoding errors of the JSON reader.
 */
#include <gtest/gtest.h>

#include "core/base/NativeDocumentError.h"
#include "core/color/ColorProfileTable.h"
#include "platform/json/Coding.h"

namespace zerafin {
namespace {

using Space = SourceColor::Space;

// Compared with caught errors, since the type alone doesn't tell which kind of NativeDocumentError
// was thrown.
const NativeDocumentError invalidContent(NativeDocumentError::invalidContent);

SourceColor iccColor() {
    return {.space = Space::iccRGB,
            .components = {0.1, 0.2, 0.3},
            .alpha = 0.5,
            .iccProfile = ColorSpace::displayP3().iccProfile()};
}

// Only iccCMYK may carry a preview encoding, so this is a colour that the reader can accept with
// one.
SourceColor groupColor() {
    return {.space = Space::iccCMYK,
            .components = {0, 0.1, 0.2, 1},
            .previewEncoding = SourceColor::PreviewEncoding::pdfCMYKGroup,
            .iccProfile = SourceColor::defaultCMYKProfile()};
}

json::Context withTable(ColorProfileTable table) {
    json::Context context;
    context.set(std::move(table));
    return context;
}

// The whole text is compared, so the order of the keys is fixed as well, and an absent preview
// encoding or profile must leave no key.
TEST(SourceColorCoding, writesOnlyWhatTheSpaceNeeds) {
    EXPECT_EQ(json::write(SourceColor::rgb(1, 0.5, 0)),
              R"({"space":"srgb","alpha":1,"red":1,"green":0.5,"blue":0})");
    EXPECT_EQ(json::write(SourceColor{.space = Space::gray, .components = {0.25}}),
              R"({"space":"gray-gamma22","alpha":1,"components":[0.25]})");
    // Red reaches 1 at most in sRGB, so 2 is refused before any output.
    EXPECT_THROW(json::write(SourceColor::rgb(2, 0, 0)), NativeDocumentError);
}

TEST(SourceColorCoding, storesSharedProfilesOnce) {
    const std::vector colors = {iccColor(), SourceColor::legacyInk, groupColor(), iccColor()};
    // The Display P3 profile comes in three times, twice with colours and once in the extra list.
    // The CMYK profile of the group colour joins it, which makes two entries.
    const ColorProfileTable table(colors, std::vector{*iccColor().iccProfile});
    ASSERT_EQ(table.profiles().size(), 2u);

    const std::string text = json::write(colors, json::Layout::compact, withTable(table));
    EXPECT_EQ(text.find("\"iccProfile\""), std::string::npos);
    const std::string document = R"({"other":1,"colorProfiles":)" + json::write(table.profiles()) +
                                 R"(,"colors":)" + text + "}";

    json::Document parsed(Data(document).span());
    // The table is itself part of the document, so it is read from the root first. It has to be in
    // the context before the colours are decoded, because their identifiers are looked up there.
    parsed.context.set(ColorProfileTable::fromDocument(parsed.root()));
    std::vector<SourceColor> read;
    json::decode(parsed.root().member("colors"), read);
    EXPECT_EQ(read, colors);
    // The first and the last colour were written with the same identifier and must not end up with
    // a copy of the profile each.
    EXPECT_TRUE(read[0].iccProfile->sharesStorage(*read[3].iccProfile));

    // In full without a table; and a table must know every profile.
    EXPECT_EQ(json::read<std::vector<SourceColor>>(json::write(colors)), colors);
    // The empty table has no identifier for the first colour's profile.
    EXPECT_THROW(json::write(colors, json::Layout::compact, withTable({})), NativeDocumentError);
}

TEST(SourceColorCoding, refusesContradictions) {
    const std::string profile = base64(ColorSpace::displayP3().iccProfile().span());
    const std::string inks = base64(SourceColor::defaultCMYKProfile().span());
    // Too much red and the broken profile come with the right keys and fail only when the finished
    // colour is judged. The other texts fail earlier, at the check of their keys or at the search
    // for the identifier.
    const struct {
        const char* name;
        std::string text;
    } cases[] = {
        {"sRGB with components",
         R"({"space":"srgb","alpha":1,"red":0,"green":0,"blue":0,"components":[]})"},
        {"sRGB with a null profile",
         R"({"space":"srgb","alpha":1,"red":0,"green":0,"blue":0,"iccProfile":null})"},
        {"too much red", R"({"space":"srgb","alpha":1,"red":1.5,"green":0,"blue":0})"},
        {"gray with red", R"({"space":"gray-gamma22","alpha":1,"components":[0],"red":0})"},
        {"P3 with a profile",
         R"({"space":"display-p3","alpha":1,"components":[0,0,0],"iccProfile":")" + profile +
             "\"}"},
        {"ICC without one", R"({"space":"icc-rgb","alpha":1,"components":[0,0,0]})"},
        {"ICC with two",
         R"({"space":"icc-rgb","alpha":1,"components":[0,0,0],"iccProfileID":"a","iccProfile":")" +
             profile + "\"}"},
        {"an identifier without a table",
         R"({"space":"icc-rgb","alpha":1,"components":[0,0,0],"iccProfileID":"a"})"},
        {"a broken profile",
         R"({"space":"icc-rgb","alpha":1,"components":[0,0,0],"iccProfile":"AAAA"})"},
        {"a preview for RGB",
         R"({"previewEncoding":"pdf-cmyk-group","space":"icc-rgb","alpha":1,"components":[0,0,0],"iccProfile":")" +
             profile + "\"}"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // EXPECT_THROW would check the type alone; here the value of the error must match too. An
        // exception of another type isn't caught and fails the test.
        try {
            json::read<SourceColor>(c.text);
            ADD_FAILURE() << "was accepted";
        } catch (const NativeDocumentError& error) {
            EXPECT_EQ(error, invalidContent);
        }
    }
    // What the reader itself misses or doesn't understand is told in its own words.
    for (const char* text :
         {R"({"space":"srgb","alpha":1,"red":0,"green":0})", R"({"space":"SRGB","alpha":1})",
          R"({"space":"lab-d50","alpha":1,"components":["0",0,0]})"})
        EXPECT_THROW(json::read<SourceColor>(std::string_view(text)), json::DecodingError) << text;

    const std::string group = json::write(groupColor()), full = json::write(iccColor());
    // Even an empty table in the context rules out a profile written in full.
    EXPECT_THROW(json::read<SourceColor>(full, withTable({})), NativeDocumentError);
    json::Context context;
    context.set(AllowsPreviewEncoding{true});
    EXPECT_EQ(json::read<SourceColor>(group, context), groupColor());
    // Takes the place of the permission set above. The text is the same, so the refusal comes from
    // the context alone.
    context.set(AllowsPreviewEncoding{false});
    EXPECT_THROW(json::read<SourceColor>(group, context), NativeDocumentError);
}

TEST(ColorProfileTable, isCheckedWhenRead) {
    const std::string sound = "\"" + base64(ColorSpace::displayP3().iccProfile().span()) + "\"";
    // Gives a table of count entries named "0", "1" and so on. They all hold the same profile, so
    // the limit is on entries, not on different profiles.
    const auto entries = [&](int count) {
        std::map<std::string, Data> profiles;
        for (int i = 0; i < count; ++i)
            profiles.emplace(std::to_string(i), ColorSpace::displayP3().iccProfile());
        return json::write(profiles);
    };
    // Both sides of each limit: 1024 entries pass and 1025 don't, and an identifier has from 1 to
    // 128 characters. A null table is read without complaint.
    const struct {
        const char* name;
        std::string table;
        bool isAccepted;
    } cases[] = {
        {"none", "null", true},
        {"as many as allowed", entries(1024), true},
        {"one more", entries(1025), false},
        {"an empty identifier", "{\"\":" + sound + "}", false},
        {"a long identifier", "{\"" + std::string(128, 'a') + "\":" + sound + "}", true},
        {"one too long", "{\"" + std::string(129, 'a') + "\":" + sound + "}", false},
        {"a short profile", R"({"a":"AAAA"})", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const json::Document document(Data(R"({"colorProfiles":)" + c.table + "}").span());
        if (c.isAccepted)
            EXPECT_NO_THROW(ColorProfileTable::fromDocument(document.root()));
        else
            EXPECT_THROW(ColorProfileTable::fromDocument(document.root()), NativeDocumentError);
    }
}

}  // namespace
}  // namespace zerafin
