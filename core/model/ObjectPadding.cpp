#include "core/model/ObjectPadding.h"

#include <algorithm>

#include "core/geometry/Coordinates.h"

namespace zerafin {

ObjectPadding ObjectPadding::setting(PaddingField field, double inset) const {
    ObjectPadding result = *this;
    const bool all = field == PaddingField::all;
    if (all || field == PaddingField::vertical || field == PaddingField::top) result.top = inset;
    if (all || field == PaddingField::horizontal || field == PaddingField::right)
        result.right = inset;
    if (all || field == PaddingField::vertical || field == PaddingField::bottom)
        result.bottom = inset;
    if (all || field == PaddingField::horizontal || field == PaddingField::left)
        result.left = inset;
    return result;
}

std::optional<double> ObjectPadding::value(PaddingField field) const {
    const auto common = [](double a, double b) { return a == b ? std::optional(a) : std::nullopt; };
    switch (field) {
        case PaddingField::all:
            return *this == uniform(top) ? std::optional(top) : std::nullopt;
        case PaddingField::horizontal:
            return common(left, right);
        case PaddingField::vertical:
            return common(top, bottom);
        case PaddingField::top:
            return top;
        case PaddingField::right:
            return right;
        case PaddingField::bottom:
            return bottom;
        case PaddingField::left:
            return left;
    }
    return std::nullopt;
}

bool ObjectPadding::isValid() const {
    const double insets[] = {top, right, bottom, left};
    return std::all_of(std::begin(insets), std::end(insets), [](double inset) {
        return isWhole(inset) && inset >= 0 && isWithinLimit(inset);
    });
}

bool ObjectPadding::isValid(const Rect& box) const {
    return isValid() && box.extentX() >= right + left && box.extentY() >= top + bottom;
}

Rect ObjectPadding::contentBounds(const Rect& box) const {
    return {box.minX() + left, box.minY() + top, box.extentX() - left - right,
            box.extentY() - top - bottom};
}

std::array<Point, 4> ResolvedPaddingBox::contentCorners() const {
    const Rect& box = contentBounds;
    return {
        transform.applying({box.minX(), box.minY()}), transform.applying({box.maxX(), box.minY()}),
        transform.applying({box.maxX(), box.maxY()}), transform.applying({box.minX(), box.maxY()})};
}

Path ResolvedPaddingBox::contentPath() const {
    PathBuilder path;
    const double width = contentBounds.extentX(), height = contentBounds.extentY();
    if (width <= 0 || height <= 0) {
        const auto corners = contentCorners();
        path.move(corners[0]);
        for (std::size_t i = 1; i < corners.size(); ++i) path.line(corners[i]);
        path.close();
        return path.build();
    }

    // What the insets leave of the outer corner, an ellipse when they differ.
    const auto radii = [&](double besideX, double besideY) {
        const Point radius{cornerRadius - besideX, cornerRadius - besideY};
        return radius.x > 0 && radius.y > 0 ? radius : Point{};
    };
    Point topLeft = radii(insets.left, insets.top), topRight = radii(insets.right, insets.top);
    Point bottomRight = radii(insets.right, insets.bottom),
          bottomLeft = radii(insets.left, insets.bottom);

    double fit = 1;
    const std::pair<double, double> sides[] = {{width, topLeft.x + topRight.x},
                                               {width, bottomLeft.x + bottomRight.x},
                                               {height, topLeft.y + bottomLeft.y},
                                               {height, topRight.y + bottomRight.y}};
    for (const auto& [side, sum] : sides)
        if (sum > 0) fit = std::min(fit, side / sum);
    for (Point* radius : {&topLeft, &topRight, &bottomRight, &bottomLeft}) *radius = *radius * fit;

    constexpr double k = 0.44771525016920644;  // from the corner to a control point, for radius 1
    const double left = contentBounds.minX(), right = contentBounds.maxX();
    const double top = contentBounds.minY(), bottom = contentBounds.maxY();
    path.move({left + topLeft.x, top});
    path.line({right - topRight.x, top});
    path.cubic({right - topRight.x * k, top}, {right, top + topRight.y * k},
               {right, top + topRight.y});
    path.line({right, bottom - bottomRight.y});
    path.cubic({right, bottom - bottomRight.y * k}, {right - bottomRight.x * k, bottom},
               {right - bottomRight.x, bottom});
    path.line({left + bottomLeft.x, bottom});
    path.cubic({left + bottomLeft.x * k, bottom}, {left, bottom - bottomLeft.y * k},
               {left, bottom - bottomLeft.y});
    path.line({left, top + topLeft.y});
    path.cubic({left, top + topLeft.y * k}, {left + topLeft.x * k, top}, {left + topLeft.x, top});
    path.close();
    return path.build().transformed(transform.affine()).value_or(Path());
}

}  // namespace zerafin
