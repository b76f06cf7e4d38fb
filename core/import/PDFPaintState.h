#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/color/SourceColor.h"
#include "core/import/PDFImportColorSpace.h"
#include "core/import/PDFTextInterpreter.h"
#include "core/model/ObjectAppearance.h"
#include "platform/path/Path.h"

namespace zerafin {

// The graphics state that q saves and Q brings back.
struct PDFPaintState {
    // The colour of fills or of strokes.
    struct Channel {
        SourceColor color = SourceColor::rgb(0, 0, 0);
        PDFImportColorSpace space;
        double alpha = 1;
        bool available = true;  // else its paint is omitted, for this reason:
        std::string failure = "unsupported color space or pattern";
    };

    AffineTransform transform;  // from user space to the artboard
    PDFTextStyle text;
    Path clip;  // on the artboard
    Channel fill, stroke;
    // Something here cannot be represented: paint is omitted until an earlier state returns.
    bool unavailable = false;
    ArtworkBlendMode blendMode = ArtworkBlendMode::normal;

    // In user units.
    double width = 1;
    LineCap cap = LineCap::butt;
    LineJoin join = LineJoin::miter;
    double miter = 10;
    std::vector<double> dash;
    double phase = 0;
};

// What each content has for itself, the page's and that of every form while it is drawn.
struct PDFContentState {
    PDFPaintState state;
    std::vector<PDFPaintState> stack;
    PathBuilder path;              // on the artboard
    bool pathUnavailable = false;  // some of it was built in an unavailable state
    std::optional<FillRule> pendingClip;
    PDFTextPosition textPosition;
    std::size_t markedBaseDepth = 0;  // scopes of marked content that were open before
};

}  // namespace zerafin
