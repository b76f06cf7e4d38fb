/*
 * Tests reading and writing with JSON samples that StoredSample builds for a given version. A test
 * replaces members of such a sample, whose values are ready JSON text and so carry their own
 * quotes, and compares the reason for which the result is refused. Small helpers supply nodes,
 * paints and texts with room for an additional member. Further tests cover round trips, the
 * validation of content changed in memory, and which kinds of files are read at all.
 */
#include "core/document/NativeDocumentFormat.h"

#include <gtest/gtest.h>

#include <functional>

#include "core/document/TestStoredSample.h"
#include "platform/files/Files.h"

namespace zerafin {

namespace {

using Reason = NativeDocumentError::Reason;

// The span points into the given text. A temporary string is fine as an argument within one
// expression, since it lives until the call that reads the span is over.
std::span<const std::uint8_t> bytes(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// Decodes the whole file, session state included, and keeps only the reason of a refusal. No value
// means that the text was accepted.
std::optional<Reason> refusal(std::string_view text) {
    try {
        NativeDocumentFormat::decodeFile(bytes(text));
        return std::nullopt;
    } catch (const NativeDocumentError& error) {
        return error.reason();
    }
}

// What is passed as more goes in before the closing brace, so it has to begin with a comma. The
// digit selects the id, and nodes of one shape need different ones.
std::string node(char digit, int x, int y, const char* more = "") {
    return "{\"id\":" + StoredSample::id(digit) + ",\"x\":" + std::to_string(x) +
           ",\"y\":" + std::to_string(y) + R"(,"inX":0,"inY":0,"outX":0,"outY":0)" + more + "}";
}

// Only the first node gets the additional member, since one node that is too new must be enough
// for a refusal.
std::string triangle(const char* more = "") {
    return "[" + node('1', 0, 0, more) + "," + node('2', 10, 0) + "," + node('3', 0, 10) + "]";
}

std::string solid(const std::string& color) {
    return R"({"solid":{"_0":)" + color + "}}";
}

// Takes additions at two levels: more belongs to the gradient itself, stopMore to both of its
// stops.
std::string gradient(const std::string& more = "", const std::string& stopMore = "") {
    const auto stop = [&](char digit, const char* location) {
        return "{\"id\":" + StoredSample::id(digit) + ",\"location\":" + location +
               ",\"color\":" + StoredSample::white + stopMore + "}";
    };
    return R"({"gradient":{"_0":{"kind":"linear","start":[0,0.5],"end":[1,0.5],"stops":[)" +
           stop('8', "0") + "," + stop('9', "1") + "]" + more + "}}}";
}

// Additions to the font follow its size, and those to the run follow the font. Both begin with a
// comma.
std::string text(const std::string& fontMore = "", const std::string& runMore = "") {
    return R"({"bounds":[[0,0],[40,20]],"runs":[{"text":"Hi","font":{"family":"Helvetica","face":"Helvetica","weight":0,"size":16)" +
           fontMore + "}" + runMore + "}]}";
}

}  // namespace

TEST(NativeDocumentFormat, readsEveryVersionAndWritesItsOwnTwiceAlike) {
    for (int version = 1; version <= NativeDocumentFormat::currentVersion; ++version) {
        SCOPED_TRACE(version);
        const std::string old = StoredSample(version).text();
        // An assertion, because the decoding below would throw for a sample that is refused.
        ASSERT_EQ(refusal(old), std::nullopt);
        const auto file = NativeDocumentFormat::decodeFile(bytes(old));
        // Only the content is written, so the comparison leaves session state out. Whatever
        // version was read, the text written has the current one.
        const Data written = NativeDocumentFormat::encode(file.content);
        EXPECT_EQ(NativeDocumentFormat::decode(written.span()), file.content);
        // Equal bytes from a second pass show that writing doesn't depend on how the content came
        // about.
        EXPECT_EQ(NativeDocumentFormat::encode(NativeDocumentFormat::decode(written.span())),
                  written);
    }
}

// Each feature is refused in the version before it came and accepted from then on.
TEST(NativeDocumentFormat, holdsDocumentsToTheirVersion) {
    const auto kind = [](StoredSample& s, const char* name, const char* key,
                         const std::string& value) {
        // Replaces the whole geometry, so no member of the sample's own shape is left to cause a
        // refusal. Features that only set a member keep the rest of that shape.
        s.geometry = {{"kind", '"' + std::string(name) + '"'}, {key, value}};
    };
    const std::string rgbGray = R"({"space":"gray-gamma22","alpha":1,"components":[1]})";
    const std::string lab = R"({"space":"lab-d50","alpha":1,"components":[50,0,0]})";
    const struct {
        // The first version that accepts the feature. The one before it must refuse the same
        // change.
        int since;
        const char* name;
        std::function<void(StoredSample&)> use;
    } features[] = {
        {2, "ellipse", [&](auto& s) { s.geometry["kind"] = "\"ellipse\""; }},
        {3, "curve", [&](auto& s) { kind(s, "curve", "nodes", triangle()); }},
        {4, "transform",
         [&](auto& s) { s.object["transform"] = R"({"a":1,"b":0,"c":0,"d":1,"tx":5,"ty":0})"; }},
        {9, "rounded",
         [&](auto& s) {
             s.geometry["kind"] = "\"roundedRectangle\"", s.geometry["cornerRadius"] = "3";
         }},
        {12, "text", [&](auto& s) { kind(s, "text", "text", text()); }},
        {13, "spacing",
         [&](auto& s) {
             // Text itself came with version 12, so in the sample of that version only the spacing
             // is too new.
             kind(s, "text", "text", text("", R"(,"spacing":{"tracking":5,"kerning":"Auto"})"));
         }},
        {14, "optical kerning",
         [&](auto& s) {
             // Version 13 already knows spacing, so only the optical kerning and its policy can
             // make it refuse this.
             kind(s, "text", "text",
                  text("", R"(,"spacing":{"tracking":5,"kerning":"Optical","opticalPolicy":1})"));
         }},
        {16, "gray paint", [&](auto& s) { s.appearance["fill"] = solid(rgbGray); }},
        {16, "gray preview",
         [&](auto& s) { s.artboard["previewColor"] = R"({"source":)" + rgbGray + "}"; }},
        {17, "Lab paint", [&](auto& s) { s.appearance["stroke"] = solid(lab); }},
        {18, "gradient", [&](auto& s) { s.appearance["fill"] = gradient(); }},
        {20, "compound", [&](auto& s) { kind(s, "compound", "contours", "[" + triangle() + "]"); }},
        {22, "source gradient",
         [&](auto& s) {
             // Gradients came with version 18, so version 21 can object only to the interpolation.
             s.appearance["fill"] = gradient(R"(,"interpolation":"source-components")");
         }},
        {24, "padding",
         [&](auto& s) { s.object["padding"] = R"({"top":1,"right":1,"bottom":1,"left":1})"; }},
        {29, "open contour",
         [&](auto& s) {
             // The closed contours are there but empty. Compounds have been known since version
             // 20, which leaves the open contours as the only thing new to version 28.
             kind(s, "compound", "contours", "[]");
             s.geometry["openContours"] = "[" + triangle() + "]";
         }},
        {33, "smooth flag",
         [&](auto& s) { kind(s, "curve", "nodes", triangle(R"(,"smooth":false)")); }},
        {36, "frame basis",
         [&](auto& s) { s.object["frameBasis"] = R"({"a":0,"b":1,"c":-1,"d":0,"tx":0,"ty":0})"; }},
        {37, "midpoint",
         [&](auto& s) { s.appearance["fill"] = gradient("", R"(,"midpoint":0.25)"); }},
        {38, "lock", [&](auto& s) { s.object["isLocked"] = "false"; }},
        {39, "swatch link",
         [&](auto& s) {
             // The link needs a swatch with this id to point to. Without it, version 39 would have
             // a reason to refuse the document too.
             s.palette["swatches"] =
                 "[{\"id\":" + s.id('7') + ",\"name\":\"White\",\"color\":" + s.white + "}]";
             s.appearance["fill"] = R"({"solid":{"_0":)" + s.white + ",\"_1\":" + s.id('7') + "}}";
         }},
        {40, "snapping off", [&](auto& s) { s.snapping["pixel"] = "false"; }},
        {40, "fractions",
         [&](auto& s) { s.geometry["bounds"] = R"({"x":1.5,"y":2,"width":30,"height":40})"; }},
        {42, "blend mode", [&](auto& s) { s.appearance["blendMode"] = "\"multiply\""; }},
        {42, "fractional board",
         [&](auto& s) { s.artboard["bounds"] = R"({"x":0,"y":0,"width":100.5,"height":50})"; }},
        {42, "fractional default",
         [&](auto& s) { s.top["defaultArtboardSize"] = R"({"width":0.5,"height":600})"; }},
        {43, "fractional guide",
         [&](auto& s) {
             // Everything but the guide's position is a whole number and the layout is complete,
             // so 1.5 is all that version 42 can object to.
             s.artboard["layout"] =
                 "{\"guides\":[{\"id\":" + s.id('6') +
                 R"(,"orientation":"Vertical","position":1.5}],"guidesVisible":true,)" +
                 R"("grid":{"isVisible":false,"spacingX":10,"spacingY":10,"originX":0,"originY":0}})";
         }},
        {45, "x-height", [&](auto& s) { kind(s, "text", "text", text(R"(,"targetXHeight":8)")); }},
        {46, "group", [&](auto& s) { s.object["groupPath"] = "[" + s.id('5') + "]"; }},
    };
    for (const auto& feature : features) {
        SCOPED_TRACE(feature.name);
        // For the blend mode, for example, these are samples of versions 42 and 41, which get the
        // same change.
        StoredSample now(feature.since), before(feature.since - 1);
        feature.use(now);
        feature.use(before);
        // The text is printed on failure, since the name of the feature doesn't show what the
        // sample made of it.
        EXPECT_EQ(refusal(now.text()), std::nullopt) << now.text();
        EXPECT_EQ(refusal(before.text()), Reason::invalidContent);
    }
}

// Members that every document has from one version on and that none has before.
TEST(NativeDocumentFormat, demandsWhatAVersionAlwaysHas) {
    using Level = StoredSample::Members StoredSample::*;
    const struct {
        int since;
        // Selects the part of the sample that holds the member, so one loop serves artboards,
        // palettes, appearances and the rest.
        Level level;
        const char* key;
        // Null stands for the value that the sample of the first version has itself, which spares
        // writing out a whole layout here.
        const char* value;
    } members[] = {
        {5, &StoredSample::artboard, "position", R"({"x":0,"y":0})"},
        {8, &StoredSample::appearance, "strokeStyle",
         R"({"weight":1,"alignment":"Inside","isDashed":false,"dash":8,"gap":4})"},
        {10, &StoredSample::artboard, "layout", nullptr},
        {15, &StoredSample::snapping, "glyph", "true"},
        {23, &StoredSample::palette, "gradientSwatches", "[]"},
        {26, &StoredSample::top, "defaultArtboardSize", R"({"width":9,"height":9})"},
        {27, &StoredSample::artboard, "isVisible", "true"},
        {30, &StoredSample::strokeStyle, "usesLegacyLinePlacement", "true"},
        {34, &StoredSample::artboard, "paletteOnly", "false"},
    };
    for (const auto& member : members) {
        SCOPED_TRACE(member.key);
        // Both sides of the boundary are tried: an artboard's position, for example, is demanded
        // in version 5 and refused in version 4.
        StoredSample without(member.since);
        (without.*member.level)[member.key] = "";
        EXPECT_EQ(refusal(without.text()), Reason::invalidContent);
        StoredSample tooEarly(member.since - 1);
        (tooEarly.*member.level)[member.key] =
            member.value ? member.value : StoredSample(member.since).artboard.at(member.key);
        EXPECT_EQ(refusal(tooEarly.text()), Reason::invalidContent);
    }
}

TEST(NativeDocumentFormat, givesEarlyDocumentsWhatTheyLacked) {
    // Version 4 comes before the members that later versions demand, such as the stroke style of
    // 8, the layout of 10 and the default artboard size of 26. The values expected below are
    // therefore filled in by reading.
    StoredSample sample(4);
    sample.geometry = {{"kind", "\"rectangle\""},
                       {"bounds", R"({"x":1,"y":2,"width":30,"height":40})"}};
    const auto content = NativeDocumentFormat::decode(bytes(sample.text()));
    // Asserted and not just expected, because the next line takes the first element.
    ASSERT_EQ(content.artboards.size(), 1u);
    const Artboard& board = content.artboards[0];
    ASSERT_EQ(board.layers.size(), 1u);
    EXPECT_EQ(board.layers[0].name, "Layer");
    // The layer is made while reading, so the object has to be moved onto it. A layer id that no
    // artboard has would be refused.
    EXPECT_EQ(content.objects[0].layerID, board.layers[0].id);
    EXPECT_EQ(content.objects[0].appearance, ObjectAppearance::initial());
    EXPECT_EQ(content.palette.name, "Document Palette");
    // These settings still have pixel snapping on, since reading refuses a document from before
    // version 40 without it.
    EXPECT_EQ(content.snapping, SnapSettings::unsnapped);
    EXPECT_EQ(content.defaultArtboardSize, (ArtboardSize{1000, 1000}));
}

TEST(NativeDocumentFormat, dividesACommonLayerAmongItsArtboards) {
    // The sample has one layer for the whole document, while content read from it has layers of
    // its own for each artboard.
    StoredSample sample(5);
    const auto board = [&](char digit) {
        return "{\"id\":" + sample.id(digit) +
               R"(,"name":"B","bounds":{"x":0,"y":0,"width":9,"height":9},)" +
               R"("position":{"x":0,"y":0},"previewColor":{"source":)" + sample.white + "}}";
    };
    // The object belongs to the second board in this order. The first board keeps the id of the
    // common layer, so the object's layer has to change, which the test could not see the other
    // way round.
    sample.top["artboards"] = "[" + board('D') + "," + board('A') + "]";
    const auto content = NativeDocumentFormat::decode(bytes(sample.text()));
    const UUID common = content.artboards[0].layers[0].id, own = content.artboards[1].layers[0].id;
    // The sample's ids are JSON text with quotes, so the quotes are added here before comparing.
    EXPECT_EQ('"' + common.string() + '"', sample.id('B'));
    EXPECT_NE(own, common);
    EXPECT_EQ(content.objects[0].layerID, own);
}

TEST(NativeDocumentFormat, namesTheFirstThingThatIsWrong) {
    StoredSample badName(46), badVersion(46), badPreview(46), nullWindow(46);
    // The space at the end makes it another name, as the format is compared exactly.
    badName.top["format"] = R"("com.zerafin.document ")";
    // The id is well formed but belongs to no artboard of the sample, so it is the link that is
    // refused and not the key.
    badPreview.top["sessionArtboardPreviews"] = "{" + badPreview.id('C') + ":\"Dark\"}";
    // A member that is null isn't the same as one that is absent: the window may be missing but
    // not null.
    nullWindow.top["sessionWindow"] = "null";
    std::string future = StoredSample(46).text();
    // "version": is ten characters long, so this replaces just the two digits. The new number has
    // to stay above currentVersion, so it must rise along with it.
    future.replace(future.find("\"version\":46") + 10, 2, "47");

    const auto nested = [](int depth) { return std::string(depth, '[') + std::string(depth, ']'); };
    // The reasons follow the order of the checks. 32 levels pass the nesting check and fail for
    // lack of a format, while 33 fail at the nesting. Spaces up to the maximum size reach the
    // parser, and one more is refused for its size. Brackets within a string don't count as
    // levels.
    const struct {
        const char* name;
        std::string text;
        Reason reason;
    } cases[] = {
        {"empty", "", Reason::notZerafin},
        {"array", "[]", Reason::notZerafin},
        {"other format", badName.text(), Reason::notZerafin},
        {"newer", future, Reason::unsupportedVersion},
        {"32 levels", nested(32), Reason::notZerafin},
        {"33 levels", nested(33), Reason::tooComplex},
        {"brackets in text", R"({"a":"\"[[[[[[[[[[[[[[[[[[[[[[[[[[[[[[[[[[[[[["})",
         Reason::notZerafin},
        {"closed before opened", "][", Reason::notZerafin},
        {"unfinished text", "{\"a", Reason::notZerafin},
        {"preview of no artboard", badPreview.text(), Reason::invalidContent},
        {"null window", nullWindow.text(), Reason::invalidContent},
        {"too large", std::string(NativeDocumentFormat::maximumBytes + 1, ' '), Reason::tooLarge},
        {"just small enough", std::string(NativeDocumentFormat::maximumBytes, ' '),
         Reason::notZerafin},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(refusal(c.text), c.reason);
    }
}

TEST(NativeDocumentFormat, refusesGeometryOfMixedKinds) {
    // A single vertex, where a line needs two ends. The member's name is right, so only the number
    // is wrong.
    const std::string vertices = "[{\"id\":" + StoredSample::id('1') + R"(,"x":0,"y":0}])";
    const struct {
        const char* name;
        // Takes the place of the sample's whole geometry, so each case has to name all the members
        // it wants.
        StoredSample::Members geometry;
    } cases[] = {
        {"radius of a plain rectangle",
         {{"kind", "\"rectangle\""},
          {"bounds", R"({"x":1,"y":2,"width":30,"height":40})"},
          {"cornerRadius", "2"}}},
        {"negative size",
         {{"kind", "\"ellipse\""}, {"bounds", R"({"x":1,"y":2,"width":-30,"height":40})"}}},
        {"line with one end", {{"kind", "\"line\""}, {"vertices", vertices}, {"thickness", "1"}}},
        {"unknown kind",
         {{"kind", "\"Rectangle\""}, {"bounds", R"({"x":1,"y":2,"width":30,"height":40})"}}},
        {"no content", {{"kind", "\"compound\""}}},
        {"damaged picture",
         {{"kind", "\"image\""}, {"image", R"({"bounds":[[0,0],[9,9]],"data":"AAAA"})"}}},
        {"damaged page",
         {{"kind", "\"pdf\""}, {"pdf", R"({"bounds":[[0,0],[9,9]],"data":"JVBERi0="})"}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The current version knows each kind of geometry, so none of these can be refused for
        // being too new.
        StoredSample sample(46);
        sample.geometry = c.geometry;
        EXPECT_EQ(refusal(sample.text()), Reason::invalidContent);
    }
}

TEST(NativeDocumentFormat, keepsProfilesOnceAndSessionStateWhole) {
    auto content = NativeDocumentFormat::decode(bytes(StoredSample(46).text()));
    const Data cmyk = SourceColor::defaultCMYKProfile();
    auto& board = content.artboards.edit()[0];
    // The same profile is used by the artboard here and by the fill below, which gives the writer
    // a chance to store it twice.
    board.cmykBlendingProfile = cmyk;
    content.objects.edit(0).appearance.fill = SourceColor{.space = SourceColor::Space::iccCMYK,
                                                          .components = {0.1, 0.2, 0.3, 0.4},
                                                          .iccProfile = cmyk};

    // Sets each part of the session state, so that the comparison after reading would show the
    // loss of any of them.
    NativeDocumentFile file{.content = content,
                            .sessionWindow = NativeDocumentWindowState{1200, 800, false},
                            .sessionArtboardPreviews = {{board.id, ArtboardPreview::dark}},
                            .sessionToolSettings = DrawingToolSettings::initial(content.palette)};
    const Data written = NativeDocumentFormat::encode(file);
    EXPECT_EQ(NativeDocumentFormat::decodeFile(written.span()), file);
    // A second copy of the profile would push the text beyond this size, while one copy and the
    // rest of the document stay below it.
    EXPECT_LT(written.size(), 2 * cmyk.size());

    // An invalid window makes encode() throw. It isn't left out silently, which would break the
    // promise that a file comes back equal.
    file.sessionWindow->width = 0.5;
    EXPECT_THROW(NativeDocumentFormat::encode(file), NativeDocumentError);
}

TEST(NativeDocumentContent, refusesWhatCouldNotBeOpenedAgain) {
    const auto valid = NativeDocumentFormat::decode(bytes(StoredSample(46).text()));
    // Each copy gets an id of its own, as the accepted case of 10,000 shows. The list is built
    // apart because the loop still reads the first object of the old one.
    const auto addObjects = [](NativeDocumentContent& c, std::size_t count) {
        std::vector<DrawingObject> objects;
        for (std::size_t i = 0; i < count; ++i) objects.push_back(c.objects[0].duplicated(0, 0));
        c.objects = std::move(objects);
    };
    // One object too many is reported as too complex even when the artboards are missing too, so
    // the limit on objects counts before that error. Without the additional object, the missing
    // artboard is invalid content.
    const struct {
        const char* name;
        std::function<void(NativeDocumentContent&)> edit;
        // Empty for content that has to be accepted.
        std::optional<Reason> reason;
    } cases[] = {
        {"unchanged", [](auto&) {}, {}},
        {"10,000 objects", [&](auto& c) { addObjects(c, 10'000); }, {}},
        {"one more, and no artboard", [&](auto& c) { addObjects(c, 10'001), c.artboards = {}; },
         Reason::tooComplex},
        {"no artboard", [](auto& c) { c.artboards = {}; }, Reason::invalidContent},
        {"blank layer name", [](auto& c) { c.artboards.edit()[0].layers.edit()[0].name = "\t\n"; },
         Reason::invalidContent},
        {"name of bytes that are no text",
         [](auto& c) { c.artboards.edit()[0].layers.edit()[0].name = "a\xFF"; },
         Reason::invalidContent},
        {"same id for object and layer",
         [](auto& c) { c.objects.edit(0).id = c.objects[0].layerID; }, Reason::invalidContent},
        {"unknown layer", [](auto& c) { c.objects.edit(0).layerID = UUID::random(); },
         Reason::invalidContent},
        {"group named like an object",
         [](auto& c) { c.objects.edit(0).groupPath = {c.objects[0].id}; }, Reason::invalidContent},
        {"turned-over rectangle",
         [](auto& c) {
             // Width and height of -20 describe the area from 30 to 50 from its far corner. They
             // are refused and not turned around.
             c.objects.edit(0).geometry = RectangleGeometry{{50, 50, -20, -20}};
         },
         Reason::invalidContent},
        {"endless artboard", [](auto& c) { c.defaultArtboardSize.width = INFINITY; },
         Reason::invalidContent},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Starts from the valid content again, so that no case inherits the change of the one
        // before.
        auto content = valid;
        c.edit(content);
        std::optional<Reason> reason;
        try {
            // Called without an earlier content, so all of it is checked and not just what the
            // edit changed.
            content.validate();
        } catch (const NativeDocumentError& error) {
            reason = error.reason();
        }
        EXPECT_EQ(reason, c.reason);
    }
}

TEST(NativeDocumentFormat, readsRegularFilesOnly) {
    const TemporaryFolder folder("zerafin-test-");
    // Gives "read" on success and the message of a refusal otherwise, so one comparison covers
    // both. A std::system_error passes through, which the last check relies on.
    const auto refusalOf = [](const std::filesystem::path& path) {
        try {
            NativeDocumentFormat::read(path);
            return std::string("read");
        } catch (const NativeDocumentError& error) {
            return std::string(error.what());
        }
    };
    // read() doesn't look at the bytes, so an empty file is read although decodeFile() would
    // refuse it.
    writeFileAtomically(folder.path() / "empty", "");
    // The target can be read, so the refusal below is due to the link alone.
    std::filesystem::create_symlink(folder.path() / "empty", folder.path() / "link");
    const std::string notZerafin = NativeDocumentError(Reason::notZerafin).what();
    EXPECT_EQ(refusalOf(folder.path() / "empty"), "read");
    EXPECT_EQ(refusalOf(folder.path()), notZerafin);
    EXPECT_EQ(refusalOf(folder.path() / "link"), notZerafin);
    // A device that never ends: it is refused for not being a regular file, and not after reading
    // up to the size limit.
    EXPECT_EQ(refusalOf("/dev/zero"), notZerafin);
    // The code for a missing file isn't among those that read() translates, so the caller gets the
    // system's own error.
    EXPECT_THROW(NativeDocumentFormat::read(folder.path() / "missing"), std::system_error);
}

}  // namespace zerafin
