#include "core/snapping/SnapScene.h"

#include <utility>

namespace zerafin {

SnapScene::SnapScene(DrawingObjects objects, Artboard board)
    : allObjects(std::move(objects)), artboard(std::move(board)) {}

// Nothing attracts yet.
SnapResult SnapScene::snapPoint(const SnapQuery&) const {
    return {};
}

SnapResult SnapScene::snapOriginalAngle(const SnapQuery& query) const {
    return snapPoint(query);
}

SnapResult SnapScene::snapMovingBounds(const SnapQuery& query, Point, SnapAxes) const {
    return snapPoint(query);
}

SnapResult SnapScene::snapGuidePosition(const SnapQuery& query, GuideOrientation) const {
    return snapPoint(query);
}

}  // namespace zerafin
