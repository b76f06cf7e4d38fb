#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "core/text/OpticalKerning.h"
#include "core/text/TextRun.h"
#include "platform/base/Geometry.h"
#include "platform/base/SharedList.h"
#include "platform/fonts/Shaping.h"
#include "platform/path/PlacedPath.h"

namespace zerafin {

// Runs of text set in rows, in layout space: the origin at the top left, y down, points. Immutable.
class TextLayout {
  public:
    // From a cache shared by all threads, or built and kept there.
    static std::shared_ptr<const TextLayout> cached(const SharedList<TextRun>&);

    explicit TextLayout(const SharedList<TextRun>&);

    struct Row {
        double baseline;             // from the top of the layout
        std::uint32_t start;         // where its characters begin in `text`
        std::vector<GlyphRun> runs;  // their indices count from there
    };

    // 1 × 1 without any row when the runs are not valid.
    Size size{1, 1};
    std::vector<Row> rows;
    std::u16string text;
    std::vector<std::string> missingFonts;  // in run order, each once
    OpticalKerningReport opticalKerning;

    // Worked out when first asked for.
    Rect inkBounds() const;            // null without ink
    bool lacksGlyphOutlines() const;   // some glyph shows something but has no outline
    const Path& outline() const;       // the area of all outlines
    Path outlineOfCharacters() const;  // without the boxes that stand for missing ones

    // What a run of glyphs shows: outlines, which may overlap, and all glyphs made otherwise.
    struct RunInk {
        Font font;
        std::vector<PlacedPath> outlines;
        struct Glyph {
            GlyphID glyph;
            AffineTransform placement;
        };
        std::vector<Glyph> others;
        Rect box;  // around all of it
    };
    const std::vector<RunInk>& runInks() const;

    // The glyphs' control polygons together, placed by a map, as far as up to the limit.
    double outlineLength(const AffineTransform& place, double limit) const;

    // Calls back with the run, the glyph and the map from the font's space (y up) to layout space.
    template <class Visitor>
    void visitGlyphs(Visitor visit) const {
        for (const Row& row : rows)
            for (const GlyphRun& run : row.runs)
                for (const ShapedGlyph& glyph : run.glyphs)
                    visit(run, glyph, placement(row, glyph));
    }
    static AffineTransform placement(const Row& row, const ShapedGlyph& glyph) {
        return {1, 0, 0, -1, glyph.position.x, row.baseline - glyph.position.y};
    }

  private:
    void measureInk() const;
    std::vector<RunInk> makeRunInks() const;
    Path unitedOutlines(bool includesMissing) const;

    mutable std::once_flag inkMeasured, outlineMade, runsMade;
    mutable Rect ink = Rect::null();
    mutable bool lacksOutlines = false;
    mutable Path area;
    mutable std::vector<RunInk> inks;
};

}  // namespace zerafin
