/*
 * Checks that panels exclude each other and that zoom and pan keep their promises: a fixed anchor,
 * limits, refused input, and percentages tied to the backing scale. viewSteps() offers named
 * actions on a session, some of which draw their argument from the random source passed in.
 * Expected numbers are compared exactly where the arithmetic has no rounding, and with a tolerance
 * otherwise.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> viewSteps() {
    return {
        {"setShowLayout", [](auto& s, auto& r) { s.setShowLayout(pick(r, 2)); }},
        {"setShowLayers", [](auto& s, auto& r) { s.setShowLayers(pick(r, 2)); }},
        {"toggleArtworkView", [](auto& s, auto&) { s.toggleArtworkView(); }},
        {"togglePixelPreview",
         [](auto& s, auto&) {
             s.togglePixelPreview({100, 100});
         }},
        {"fitAll",
         [](auto& s, auto&) {
             s.fitAll({0, 0, 1000, 800});
             // Fitting makes the zoom depend on the artboards, so it is set back to 1 for whatever
             // step comes next.
             s.setZoom(1, {});
         }},
    };
}

namespace {

TEST(Panels, closeEachOther) {
    TestSession session;
    session.setShowArtboards(true);
    int calls = 0;
    session.onChange = [&] {
        ++calls;
        // The flags add up as 0 or 1. A listener must never see two panels open, or none, halfway
        // through a switch.
        EXPECT_EQ(session.showArtboards() + session.showLayers() + session.showAppearance() +
                      session.showLayout() + session.showSnapping(),
                  1);
    };
    session.setShowLayers(true);
    EXPECT_FALSE(session.showArtboards());
    EXPECT_EQ(calls, 1);
    session.setShowLayout(true);
    session.addGuide(GuideOrientation::vertical);
    session.setShowAppearance(true);
    EXPECT_FALSE(session.showLayers() || session.showLayout());
    EXPECT_FALSE(session.selectedGuideID());
}

TEST(View, keepsWhatIsUnderTheAnchor) {
    TestSession session;
    const Point anchor{300, 200};
    session.setZoom(2, {10, 20});
    const Point under = session.masterPoint(anchor);
    session.setZoom(1000, anchor);
    EXPECT_EQ(session.zoom(), 640);
    EXPECT_NEAR(length(session.masterPoint(anchor) - under), 0, 1e-9);

    const double before = session.zoom();
    // NaN and infinity also fail the range of 1 to 16 for the backing scale.
    for (const double bad : {NAN, INFINITY}) {
        session.setZoom(bad, anchor);
        session.setZoom(2, {bad, 0});
        session.setZoomPercentage(bad, anchor);
        session.updateBackingScale(bad, anchor);
    }
    session.setZoomPercentage(0, anchor);
    EXPECT_EQ(session.zoom(), before);
}

TEST(View, scrollsWhileNothingIsDragged) {
    TestSession session;
    session.setZoom(2, {10, 20});
    const Point seen = session.masterPoint({100, 100});
    session.scroll({30, -5});
    // What was at (100, 100) has moved by the offset (30, -5).
    EXPECT_EQ(session.masterPoint({130, 95}), seen);

    const Point pan = session.pan();
    session.scroll({NAN, 0});
    // The press has to start a drag, or else the next scroll would move the pan.
    session.pressCanvas({100, 100}, {});
    session.scroll({1, 1});
    EXPECT_EQ(session.pan(), pan);
}

TEST(View, showsPixelsOnDemand) {
    TestSession session;
    session.updateBackingScale(2, {});
    session.setZoom(1.5, {});
    session.togglePixelPreview({});
    EXPECT_EQ(session.zoom(), 0.75);
    EXPECT_EQ(session.zoomPercentage(), 150);
    session.setPixelPreview(PixelPreview::actualPixels, {});
    // Choosing a mode outright returns to 100 per cent, here 1 / 2, whereas the toggle above kept
    // the 150.
    EXPECT_EQ(session.zoom(), 0.5);
    session.updateBackingScale(1, {});
    EXPECT_EQ(session.zoomPercentage(), 100);
}

TEST(View, fitsArtboardsWithAMargin) {
    TestSession session;
    // Margins of 80 on both sides leave 1000 of the 1160, just the size of the artboard.
    session.fit({0, 0, 1160, 1160});
    EXPECT_EQ(session.zoom(), 1);
    EXPECT_EQ(session.pan(), (Point{80, 80}));
    session.addArtboard(Point{1000, 0});
    session.fitAll({0, 0, 1160, 700}, 40);
    EXPECT_EQ(session.zoom(), 0.5);
    EXPECT_EQ(session.pan(), (Point{80, 120}));
    // A width of 160 is used up by the margins, so the zoom of the previous fit remains.
    session.fit({0, 0, 160, 700});  // no room
    EXPECT_EQ(session.zoom(), 0.5);
}

}  // namespace
}  // namespace zerafin::test
