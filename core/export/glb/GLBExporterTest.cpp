/*
 * Checks the exporter from the artwork to the bytes of the file. File splits a GLB into its JSON
 * text and its binary buffer and checks the framing on the way, while filled and export_ build
 * small artboards and run the export. The tests compare JSON, floats and indices with values
 * worked out by hand, then go through refusals and the writing of files.
 */
#include "core/export/glb/GLBExporter.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <limits>

#include "core/model/TestObjects.h"
#include "platform/files/TestFolder.h"
#include "platform/json/Value.h"

namespace zerafin {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

// The parts of a GLB, with its sizes checked.
struct File {
    // The header takes 12 bytes: "glTF", the version and the total length. Each chunk then has its
    // length, its type and its content, so the JSON has its length at byte 12, its type at 16 and
    // its text from 20.
    explicit File(const Data& data) {
        const std::string_view bytes = data.view();
        const auto number = [&](std::size_t at) {
            std::uint32_t value;
            // Copied rather than cast, since the bytes need not be aligned for an integer.
            std::memcpy(&value, bytes.data() + at, sizeof value);
            return value;
        };
        EXPECT_EQ(bytes.substr(0, 4), "glTF");
        EXPECT_EQ(number(4), 2u);
        EXPECT_EQ(number(8), bytes.size());
        EXPECT_EQ(number(12) % 4, 0u);
        EXPECT_EQ(bytes.substr(16, 4), "JSON");
        text = bytes.substr(20, number(12));
        // A file without meshes ends after the JSON, and the buffer stays empty.
        if (bytes.size() == 20 + text.size()) return;
        const std::size_t second = 20 + text.size();
        // The length is given because the type ends in a zero byte, at which a plain literal would
        // stop after three characters.
        EXPECT_EQ(bytes.substr(second + 4, 4), std::string_view("BIN\0", 4));
        buffer = bytes.substr(second + 8, number(second));
        EXPECT_EQ(second + 8 + buffer.size(), bytes.size());
    }
    // The index counts floats from the start of the buffer, not bytes.
    float number(std::size_t index) const {
        float value;
        std::memcpy(&value, buffer.data() + 4 * index, sizeof value);
        return value;
    }

    std::string text, buffer;
};

// The stroke is emptied so that the object yields at most one primitive, its fill.
DrawingObject filled(int number, const Rect& bounds, const SourceColor& color) {
    auto object = test::rectangle(number, bounds);
    object.appearance.fill = color;
    object.appearance.stroke = {};
    return object;
}

GLBExportResult export_(const DrawingObjects& objects, double precision = 0.25,
                        Size size = {100, 100}) {
    return GLBExporter::export_({size, objects, {}}, {precision}, Task());
}

TEST(GLBExporter, laysAreasOnTheGroundFacingUp) {
    const auto result = export_({filled(1, {0, 0, 100, 50}, SourceColor::rgb(1, 0, 0, 0.5))});
    EXPECT_EQ(result.triangleCount, 2u);
    EXPECT_EQ(result.meshCount, 1u);
    EXPECT_THAT(result.warnings, ElementsAre(StartsWith("Transparency uses basic")));

    const File file(result.data);
    // At 100 points to the metre, 100 × 50 points reach [1, 0, 0.5], and the first object lies at
    // height 0. Four corners of 12 bytes make 48 for the positions and 48 for the normals, and six
    // indices of 4 bytes make 24, which is 120 in all. Only the start is compared, as spaces may
    // pad the text.
    EXPECT_THAT(
        file.text,
        StartsWith(
            R"({"accessors":[{"bufferView":0,"componentType":5126,"count":4,"max":[1,0,0.5],)"
            R"("min":[0,0,0],"type":"VEC3"},{"bufferView":1,"componentType":5126,"count":4,)"
            R"("type":"VEC3"},{"bufferView":2,"componentType":5125,"count":6,)"
            R"("type":"SCALAR"}],"asset":{"generator":"Zerafin","version":"2.0"},)"
            R"("bufferViews":[{"buffer":0,"byteLength":48,"byteOffset":0,"target":34962},)"
            R"({"buffer":0,"byteLength":48,"byteOffset":48,"target":34962},)"
            R"({"buffer":0,"byteLength":24,"byteOffset":96,"target":34963}],)"
            R"("buffers":[{"byteLength":120}],"materials":[{"alphaMode":"BLEND",)"
            R"("doubleSided":true,"name":"Object 1 Fill","pbrMetallicRoughness":)"
            R"({"baseColorFactor":[1,0,0,0.5],"metallicFactor":0,"roughnessFactor":0.8}}],)"
            R"("meshes":[{"name":"Object 1","primitives":[{"attributes":{"NORMAL":1,)"
            R"("POSITION":0},"indices":2,"material":0,"mode":4}]}],)"
            R"("nodes":[{"mesh":0,"name":"Object 1"}],"scene":0,"scenes":[{"nodes":[0]}]})"));
    // Floats 0 to 11 are the positions, so the normals start at float 12, and the y of each must
    // be 1.
    for (int corner = 0; corner < 4; corner++) EXPECT_EQ(file.number(12 + 3 * corner + 1), 1);
    // Reads an index from byte 96, where the indices begin, and returns the x and z of its
    // position.
    const auto point = [&](int corner) {
        std::uint32_t index;
        std::memcpy(&index, file.buffer.data() + 96 + 4 * corner, sizeof index);
        return Point{file.number(3 * index), file.number(3 * index + 2)};
    };
    // The two triangles start at corners 0 and 3. A negative cross product in x and z means a
    // positive y of the normal, so the face looks up.
    for (const int first : {0, 3})  // the y of the face's normal, z × x
        EXPECT_LT(cross(point(first + 1) - point(first), point(first + 2) - point(first)), 0);
}

TEST(GLBExporter, numbersObjectsByTheirPlaceAndStacksThem) {
    // Of the four objects only two are seen: the first has no paint and the last starts at x 200
    // on a board 100 wide. The line's fill must not show either, but the numbers and heights still
    // count all four.
    auto line = test::object(2, test::line({10, 10}, {90, 10}, 4));
    line.appearance.fill = SourceColor::rgb(1, 0, 0);
    auto both = filled(3, {10, 10, 50, 50}, SourceColor::rgb(0, 1, 0));
    both.appearance.stroke = SourceColor::rgb(0, 0, 1);
    auto unseen = filled(1, {10, 10, 50, 50}, SourceColor::rgb(0, 1, 0));
    unseen.appearance.fill = {};
    const auto result = export_({unseen, line, both, filled(4, {200, 0, 5, 5}, {})});
    EXPECT_EQ(result.meshCount, 2u);
    const File file(result.data);
    std::vector<std::string> materials;
    std::vector<double> heights;
    const json::Document document(
        std::span(reinterpret_cast<const std::uint8_t*>(file.text.data()), file.text.size()));
    document.root().member("materials").forEachElement([&](std::size_t, const json::Value& in) {
        materials.emplace_back(in.member("name").asString());
    });
    document.root().member("accessors").forEachElement([&](std::size_t, const json::Value& in) {
        // Only accessors of positions have a minimum, and its element 1 is y, the height of the
        // whole primitive.
        if (const auto min = in.find("min"))
            min->forEachElement([&](std::size_t i, const json::Value& value) {
                if (i == 1) heights.push_back(value.asDouble());
            });
    });
    EXPECT_THAT(materials, ElementsAre("Object 2 Stroke", "Object 3 Fill", "Object 3 Stroke"));
    // The writer stores heights as floats, so the expected values are rounded in the same way. The
    // line is at position 1 and has only a stroke, hence 1.5 of 4 steps.
    EXPECT_THAT(heights, ElementsAre(float(0.0001 * 1.5 / 4), float(0.0001 * 2 / 4),
                                     float(0.0001 * 2.5 / 4)));
}

TEST(GLBExporter, writesAFileWithoutMeshes) {
    const auto result = export_({});
    EXPECT_THAT(
        File(result.data).text,
        StartsWith(R"({"asset":{"generator":"Zerafin","version":"2.0"},"scene":0,"scenes":[{}]})"));
    EXPECT_EQ(File(result.data).buffer, "");
}

TEST(GLBExporter, mapsColorsIntoSRGB) {
    const SourceColor green{.space = SourceColor::Space::displayP3, .components = {0, 1, 0}};
    const auto result = export_({filled(1, {0, 0, 9, 9}, green)});
    EXPECT_THAT(result.warnings, ElementsAre(StartsWith("Colors outside sRGB were mapped")));
    // Exact zeros and ones also show that small errors of the conversion don't reach the file.
    EXPECT_THAT(File(result.data).text, testing::HasSubstr(R"("baseColorFactor":[0,1,0,1])"));
}

TEST(GLBExporter, refusesWhatItCannotShow) {
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    const DrawingObject plain = filled(1, {0, 0, 9, 9}, SourceColor::rgb(0, 0, 0));
    // Each case changes its own copy of the plain object, so no change leaks into another case.
    const auto with = [&](auto change) {
        DrawingObject object = plain;
        change(object);
        return DrawingObjects{object};
    };
    const auto text = [&](const std::string& string) {
        return DrawingObjects{test::object(
            1, NativeText::placed({0, 0}, {{string, {"Liberation Sans", "LiberationSans", 0, 8}}},
                                  false))};
    };
    const auto gradient =
        GradientPaint::linear({1, 0}, {{UUID::random(), 0, SourceColor::rgb(0, 0, 0)},
                                       {UUID::random(), 1, SourceColor::rgb(1, 1, 1)}});
    // Some cases break two rules to pin the order of the checks: a size of 0 × 0 with a bad
    // precision must be reported as invalidPrecision.
    const struct {
        const char* name;
        DrawingObjects objects;
        double precision = 0.25;
        Size size{100, 100};
        GLBExportError::Reason reason;
    } cases[] = {
        {"too fine", {}, 0.0099, {0, 0}, GLBExportError::invalidPrecision},
        {"too coarse", {}, 0.2501, {1, 1}, GLBExportError::invalidPrecision},
        {"no precision", {}, nan, {1, 1}, GLBExportError::invalidPrecision},
        {"no width", {}, 0.25, {0, 1}, GLBExportError::invalidArtwork},
        {"too high", {}, 0.25, {1, 10'000'001}, GLBExportError::invalidArtwork},
        {"too many", std::vector(10'001, plain), 0.25, {1, 1}, GLBExportError::invalidArtwork},
        {"gradient on nothing",
         with([&](auto& o) {
             // Off the board, where no triangles could come of it; the paint is refused all the
             // same.
             o.geometry = RectangleGeometry{{500, 0, 9, 9}};
             o.appearance.stroke = gradient;
         }),
         0.25,
         {100, 100},
         GLBExportError::gradient},
        {"blend mode, though unpainted",
         with([&](auto& o) {
             // With no fill and no stroke, only the blend mode is left to be refused.
             o.appearance.fill = {};
             o.appearance.setBlendMode(ArtworkBlendMode::multiply);
         }),
         0.25,
         {100, 100},
         GLBExportError::blendMode},
        {"emoji", text("\U0001F600"), 0.25, {100, 100}, GLBExportError::unsupportedText},
        {"long text", text(std::string(8193, 'a')), 0.25, {100, 100}, GLBExportError::tooComplex},
        {"far away",
         {filled(1, {9'999'000, 0, 999.3, 9}, SourceColor::rgb(0, 0, 0))},
         0.25,
         {10'000'000, 100},
         GLBExportError::precisionLoss},
    };
    // The far edge of the last case, at 9,999,999.3 points, is 99,999.993 m. Floats there are
    // 1/128 m apart, so the nearest is about 0.08 points off, more than the 0.0625 allowed at a
    // precision of 0.25.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        try {
            export_(c.objects, c.precision, c.size);
            ADD_FAILURE();
        } catch (const GLBExportError& error) {
            // The reason is compared and not just the type, as all refusals throw the same class.
            EXPECT_EQ(error.reason, c.reason);
        }
    }
}

TEST(GLBExporter, writesFiles) {
    const TestFolder folder;
    const auto result = export_({});
    const auto file = folder.write("a.glb", "old");
    GLBExporter::write(result, file, {});
    EXPECT_EQ(readFile(file, 1000), result.data);
    EXPECT_THROW(GLBExporter::write(result, folder.path() / "a.gltf", {}), ExportFileError);
    // The second output exists already, so the batch must fail as a whole.
    EXPECT_THROW(
        GLBExporter::writeBatch({{folder.path() / "b.glb", result.data}, {file, result.data}}, {}),
        ExportFileError);
    // This succeeds only if the failed batch left no b.glb behind, because a batch replaces
    // nothing.
    GLBExporter::writeBatch({{folder.path() / "b.glb", result.data}}, {});
    EXPECT_EQ(readFile(folder.path() / "b.glb", 1000), result.data);
}

}  // namespace
}  // namespace zerafin
