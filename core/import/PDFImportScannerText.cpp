/*
 * Turns text operators into native text objects, into glyph outlines, or into reported failures.
 * handleText passes each operator to the interpreter; a resulting paint goes to importText, which
 * compares it with the graphics state and picks appendText or paintTextOutline. A
 * PDFAppearanceFailure thrown anywhere on that path ends up in reportTextFailure, so one bad
 * operator does not stop the scan. What a failure leaves in state and textPosition decides how
 * much of the later content can still be painted.
 */
#include "core/import/ImportedGeometry.h"
#include "core/import/PDFImportScanner.h"

// Text, kept as text where the native one shows the same, and as outlines elsewhere.
namespace zerafin {

void PDFImportScanner::handleText(std::string_view name) {
    std::optional<PDFTextPaint> paint;
    try {
        paint = textInterpreter.handle(name, *scanner, state.text, textPosition);
        if (paint) {
            // The operator has been interpreted before this check, so in marked content that
            // cannot be imported just the paint is dropped.
            if (currentMarkedContent().canImport) importText(*paint);
            return;
        }
    } catch (const PDFAppearanceFailure& failure) {
        return reportTextFailure(name, failure.what());
    }
    // Reached by operators that yield no paint. After 7 Tr the show itself already fails in
    // importText; refusing the state here also keeps a rectangle painted after ET from appearing
    // unclipped.
    if (name == "ET" && textPosition.clips) {
        refuseState(
            "Text clipping requires preserved PDF appearance; dependent artwork is omitted.");
        recordCoverage("text", false);
    }
}

void PDFImportScanner::reportTextFailure(std::string_view name, const std::string& failure) {
    addIssue("Text import: " + failure);
    recordCoverage("text", false);
    recordOutcome("unsupported text", CoverageStatus::unsupported, failure);
    const bool isShow = name == "Tj" || name == "TJ" || name == "'" || name == "\"";
    if (isShow) {
        if (!state.text.font)
            for (const char* feature : {"fonts", "font-selection"}) recordCoverage(feature, false);
        // The advance of the failed string is unknown, so a show that continues from it has no
        // known start. In (\x81)Tj(A)Tj 0 9 Td(A)Tj the second show fails too, while the third has
        // a new position and is imported.
        textPosition.reliable = false;
    } else {
        // A failed operator of another kind, such as 2.5 Tr, leaves the state itself unknown, so
        // later paint is refused as well.
        state.unavailable = true;
    }
}

void PDFImportScanner::importText(const PDFTextPaint& paint) {
    // Recorded before the first throw, so that font coverage is reported even for text that is
    // then refused.
    const bool isInstalled = state.text.font && state.text.font->local();
    recordCoverage("fonts", isInstalled);
    recordCoverage("font-selection", isInstalled);
    // Modes 0 to 2 fill, stroke or do both; 3 is invisible and 4 to 7 add to the clip.
    if (state.unavailable || state.text.mode > 2)
        throw PDFAppearanceFailure(
            "Text depends on unsupported compositing/clipping or invisible rendering; use "
            "preserved PDF appearance.");

    // Any reason leads to outlines. A later one replaces an earlier one, so stroking wins over
    // ActualText, and that over the interpreter's own reason.
    std::optional<std::string> reason = paint.reason;
    if (currentMarkedContent().actualText)
        reason =
            "ActualText replacement semantics are unsupported; visible glyphs are converted to "
            "outlines without inventing text contents.";
    // Just mode 0 has its fill checked here, since mode 1 paints without one.
    if (state.text.mode > 0)
        reason =
            "Stroked PDF text is converted to source glyph outlines; editable text stroke metrics "
            "are not reconstructed.";
    else if (!state.fill.available)
        throw PDFAppearanceFailure("Text fill depends on " + state.fill.failure + ".");

    const AffineTransform transform = paint.transform.concatenating(state.transform);
    // Tested last because it is costly and outlines need no such test: paintPath clips them.
    if (!reason && !isInsideClip(*paint.text, transform))
        reason = "Partially clipped text is converted to clipped source glyph outlines.";
    if (reason)
        paintTextOutline(paint.outline, *reason);
    else
        appendText(paint, transform);
}

// Whatever remains of the glyphs after the clip is subtracted lies outside it. A missing outline
// or a path too complex to subtract counts as outside, which falls back to outlines.
bool PDFImportScanner::isInsideClip(const NativeText& text,
                                    const AffineTransform& transform) const {
    const auto outline = text.path().transformed(transform);
    try {
        return outline && outline->subtracting(state.clip, FillRule::nonZero).isEmpty();
    } catch (const PathTooComplex&) {
        return false;
    }
}

void PDFImportScanner::paintTextOutline(const Path& outline, const std::string& reason) {
    addIssue(reason);
    recordCoverage("text", false);
    recordOutcome("text outlines", CoverageStatus::partial, reason);

    // Painted like any path; the one under construction waits.
    PathBuilder interrupted = std::exchange(path, {});
    // The failure flag and waiting clip belong to the interrupted path. Left in place, they would
    // affect the glyphs that paintPath is about to paint.
    const bool wasUnavailable = std::exchange(pathUnavailable, false);
    const auto waitingClip = std::exchange(pendingClip, {});
    path.append(outline, state.transform);
    // Mode 0 fills, 1 strokes and 2 does both.
    paintPath(state.text.mode != 1, state.text.mode > 0, false);
    path = std::move(interrupted);
    pathUnavailable = wasUnavailable;
    pendingClip = waitingClip;
}

void PDFImportScanner::appendText(const PDFTextPaint& paint, const AffineTransform& transform) {
    SourceColor color = state.fill.color;
    // The object gets no separate opacity, so the fill's alpha must go into its colour.
    color.alpha *= state.fill.alpha;
    if (!checkPaintContext(color.space, color.iccProfile, color.alpha))
        return recordCoverage("text", false);
    color.previewEncoding = groupPreview;
    DrawingObject object = importedObject(*paint.text, std::move(color), state.blendMode);
    object.transform = ObjectTransform::from(transform);
    if (objects.size() >= maximumObjects || !object.isValid())
        throw PDFAppearanceFailure("Recovered text exceeds native geometry/object limits.");
    if (!appendObject(std::move(object))) return recordCoverage("text", false);

    if (state.blendMode != ArtworkBlendMode::normal) recordCoverage("blend-modes", true);
    recordCoverage("text", true);
    std::string detail =
        "Unicode/encoding, locally available font and native spacing validated. Original "
        "paragraph/style structure is not reconstructed.";
    // The text stays editable, but the approximation makes its outcome partial and its text
    // coverage false.
    if (paint.approximation) {
        addIssue(*paint.approximation);
        recordCoverage("text", false);
        detail += " " + *paint.approximation;
    }
    addNote(
        "PDF show operations become independent editable text objects. Original Illustrator "
        "paragraph/style structure is not recovered. Font intent, validated glyph positions and "
        "source paint are retained; embedded fonts are not installed or stored in native files.");
    recordOutcome("editable text",
                  paint.approximation ? CoverageStatus::partial : CoverageStatus::supported,
                  detail);
}

}  // namespace zerafin
