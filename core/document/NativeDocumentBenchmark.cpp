/*
 * Times NativeDocumentFormat on a generated document and sets it against plain JSON work on the
 * same text. Decoding is compared with parsing alone, encoding with copying the parsed values into
 * a writer of the same pretty layout. The ratios printed at the end tell what the format itself
 * adds.
 */
#include <chrono>
#include <cstdio>

#include "core/document/NativeDocumentFormat.h"
#include "platform/json/Value.h"
#include "platform/json/Writer.h"

// How much reading and writing a large document costs beyond its JSON.
namespace zerafin {

namespace {

NativeDocumentContent largeContent() {
    Artboard board{.id = UUID::random(), .name = "Board", .bounds = {0, 0, 1000, 1000}};
    std::vector<DrawingObject> objects;
    for (int i = 0; i < 10'000; ++i) {
        // More curves than these would pass the limit on a document's size.
        DrawingGeometry geometry = PolygonGeometry{};
        // Every fourth object is a curve, which makes 2,500 curves and 7,500 polygons.
        if (i % 4 == 0) geometry = ClosedCurve{};
        for (int k = 0; k < 10; ++k) {
            // Three decimals keep the numbers short in the file; an unrounded cosine would take up
            // to 17 digits.
            const auto thousandths = [](double value) { return std::round(value * 1000) / 1000; };
            // The objects stand in a grid of 100 columns and 100 rows, 9.5 apart: number 250 is in
            // column 50 and row 2, around {475, 19}. The ten vertices lie on a circle of radius 1
            // about that point.
            const PathVertex vertex{UUID::random(),
                                    {i % 100 * 9.5 + thousandths(std::cos(k)),
                                     i / 100 * 9.5 + thousandths(std::sin(k))}};
            if (auto* curve = geometry.as<ClosedCurve>())
                curve->nodes.push_back({vertex, {0.25, -0.125}, {-0.25, 0.125}});
            else
                geometry.as<PolygonGeometry>()->vertices.push_back(vertex);
        }
        objects.push_back({.id = UUID::random(),
                           .geometry = std::move(geometry),
                           .artboardID = board.id,
                           .layerID = board.layers[0].id});
    }
    return {.artboards = {board}, .objects = std::move(objects), .palette = {.name = "Palette"}};
}

void copyValue(const json::Value& in, json::Writer& out) {
    if (in.isObject()) {
        out.beginObject();
        in.forEachMember([&](std::string_view key, const json::Value& value) {
            out.key(key), copyValue(value, out);
        });
        out.endObject();
    } else if (in.isArray()) {
        out.beginArray();
        in.forEachElement([&](std::size_t, const json::Value& value) { copyValue(value, out); });
        out.endArray();
    } else if (in.isNumber()) {
        out.number(in.asDouble());
    } else if (in.isString()) {
        out.string(in.asString());
    } else if (in.isNull()) {
        out.null();
    } else {
        // A boolean is what remains after all other kinds were asked for.
        out.boolean(in.asBool());
    }
}

template <class Work>
double bestSeconds(Work work) {
    // Starts above any real time. The shortest of seven runs is the one least disturbed by other
    // work on the machine.
    double best = 1e9;
    for (int i = 0; i < 7; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best = std::min(
            best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

}  // namespace

}  // namespace zerafin

int main() {
    using namespace zerafin;
    const auto content = largeContent();
    const Data text = NativeDocumentFormat::encode(content);
    const json::Document document(text.span());

    const double parse = bestSeconds([&] { json::Document(text.span()).root(); });
    const double read = bestSeconds([&] { NativeDocumentFormat::decode(text.span()); });
    // Works on the document parsed above, so that no parsing is part of this time.
    const double copy = bestSeconds([&] {
        json::Writer writer(json::Layout::pretty);
        copyValue(document.root(), writer);
        writer.take();
    });
    const double write = bestSeconds([&] { NativeDocumentFormat::encode(content); });
    // The counts are plain text and have to be changed together with largeContent.
    std::printf("10,000 objects, 100,000 vertices, %.1f MB\n", text.size() / 1e6);
    std::printf("read   %6.1f ms, %.1f times the JSON parser\n", read * 1e3, read / parse);
    std::printf("write  %6.1f ms, %.1f times the JSON writer\n", write * 1e3, write / copy);
}
