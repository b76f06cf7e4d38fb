/*
 * Composes the JSON of a document with one artboard, one layer and one rectangle, in the shape of
 * a given version. The constructor fills a map for each level with the members that the version
 * has; a test may then set, replace or blank entries, and text() nests the levels into one string.
 * text() reads the version back from `top`, so a change there moves the nesting but leaves the
 * members already filled as they are.
 */
#pragma once

#include <map>
#include <string>

namespace zerafin {

// The smallest valid document of any version, open to change: each level maps keys to JSON text.
struct StoredSample {
    using Members = std::map<std::string, std::string>;

    explicit StoredSample(int version) {
        const auto since = [version](int first, Members& members, const char* key,
                                     std::string value) {
            // Version 5, for example, gives the artboard a position and a preview color but no
            // layout, which starts at 10.
            if (version >= first) members[key] = std::move(value);
        };
        top = {{"format", R"("com.zerafin.document")"}, {"version", std::to_string(version)}};
        since(26, top, "defaultArtboardSize", R"({"width":800,"height":600})");

        snapping = {{"pixel", "true"},
                    {"smart", "true"},
                    {"point", "true"},
                    {"edge", "true"},
                    {"guide", "true"},
                    {"grid", "true"},
                    {"scale", R"({"enabled":true,"base":32,"ratio":2})"}};
        since(15, snapping, "glyph", "true");
        palette = {{"name", R"("Mine")"}, {"swatches", "[]"}};
        since(23, palette, "gradientSwatches", "[]");

        artboard = {{"id", id('A')},
                    {"name", R"("Board")"},
                    {"bounds", R"({"x":0,"y":0,"width":100,"height":50})"}};
        since(5, artboard, "position", R"({"x":0,"y":0})");
        since(5, artboard, "previewColor", R"({"source":)" + white + "}");
        since(
            10, artboard, "layout",
            R"({"guides":[],"guidesVisible":true,"grid":{"isVisible":false,"spacingX":10,"spacingY":10,"originX":0,"originY":0}})");
        since(27, artboard, "isVisible", "true");
        since(27, artboard, "isLocked", "false");
        since(34, artboard, "paletteOnly", "false");
        layer = {{"id", id('B')}, {"name", R"("Layer")"}};
        since(6, layer, "isVisible", "true");
        since(6, layer, "isLocked", "false");

        // The two references repeat the IDs given to the artboard and the layer above; a test that
        // changes one side has to change the other to keep them linked.
        object = {{"id", id('C')}, {"artboardID", id('A')}, {"layerID", id('B')}};
        geometry = {{"kind", R"("rectangle")"},
                    {"bounds", R"({"x":1,"y":2,"width":30,"height":40})"}};
        appearance = {{"fill", R"({"solid":{"_0":)" + white + "}}"},
                      {"stroke", R"({"none":{}})"},
                      {"opacity", "1"}};
        strokeStyle = {{"weight", "1"},
                       {"alignment", R"("Inside")"},
                       {"isDashed", "false"},
                       {"dash", "8"},
                       {"gap", "4"}};
        since(30, strokeStyle, "usesLegacyLinePlacement", "false");
    }

    std::string text() const {
        // Needs a bare numeral in `top`: a missing entry makes at() throw, and blank or quoted
        // text makes stoi throw.
        const int version = std::stoi(top.at("version"));
        // What the sample puts together gives way to what a test has set.
        const auto join = [](Members members, const Members& composed) {
            // insert() skips keys that are already there, which is what lets a test's value win.
            // An empty value then drops its key from the text, so setting a member to "" removes
            // it, even one that would have been composed.
            members.insert(composed.begin(), composed.end());
            std::string text = "{";
            for (const auto& [key, value] : members)
                if (!value.empty()) text += (text.size() > 1 ? ",\"" : "\"") + key + "\":" + value;
            return text + "}";
        };
        // Built from the inside out, as each level needs the finished text of the one within.
        // Version 6 has no appearance, version 7 has one without a stroke style, and version 8 has
        // both.
        Members style, painted, layers, shape{{"geometry", join(geometry, {})}}, whole;
        if (version >= 8) style["strokeStyle"] = join(strokeStyle, {});
        if (version >= 7) shape["appearance"] = join(appearance, style);
        if (version >= 6)
            layers["layers"] = "[" + join(layer, {}) + "]";
        else
            whole["layer"] = join(layer, {});
        // Joined only now, when it is settled whether the layer belongs in the artboard. Version 4
        // has a single artboard and a layer beside it, version 5 a list of artboards with the
        // layer still beside it, and version 6 the layer inside.
        const std::string board = join(artboard, layers);
        if (version >= 5)
            whole["artboards"] = "[" + board + "]";
        else
            whole["artboard"] = board;
        if (version >= 11) whole["snapping"] = join(snapping, {});
        if (version >= 19) whole["palette"] = join(palette, {});
        whole["objects"] = "[" + join(object, shape) + "]";
        return join(top, whole);
    }

    // A UUID of one repeated digit, as JSON.
    static std::string id(char digit) {
        std::string text = "\"00000000-0000-4000-8000-000000000000\"";
        // Replaces only the last group. The opening quote is at 0 and the 24 characters before
        // that group take 1 to 24, so its twelve digits are at 25 to 36 and the closing quote at
        // 37 stays. The digit has to be hexadecimal.
        for (int i = 25; i < 37; ++i) text[i] = digit;
        return text;
    }

    static inline const std::string white =
        R"({"space":"srgb","alpha":1,"red":1,"green":1,"blue":1})";

    Members top, snapping, palette, artboard, layer, object, geometry, appearance, strokeStyle;
};

}  // namespace zerafin
