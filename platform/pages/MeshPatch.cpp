#include "platform/pages/MeshPatch.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "platform/pages/PageDrawingLimit.h"

namespace zerafin {
namespace {

// In pixels.
constexpr double tolerance = 0.2;    // for control points beside their place on an even line
constexpr double foldedHeight = 3;   // of pieces that may hide each other
constexpr double mostlySeen = 1024;  // much of larger pieces may lie outside the view

using Curve = std::array<Point, 4>;
enum Direction { across, up };  // along the first coordinate of the share, or along the second

// A part of a patch, between two shares.
struct Piece {
    MeshPatch patch;
    Point low, high;

    Curve curve(Direction direction, int i) const {
        const auto& p = patch.points;
        return direction == up ? p[i] : Curve{p[0][i], p[1][i], p[2][i], p[3][i]};
    }
    void setCurve(Direction direction, int i, const Curve& curve) {
        for (int k = 0; k < 4; k++)
            (direction == up ? patch.points[i][k] : patch.points[k][i]) = curve[k];
    }
};

// All lengths are squared.
double square(Point p) {
    return dot(p, p);
}
double length(const Piece& piece, Direction direction) {
    const Curve first = piece.curve(direction, 0), last = piece.curve(direction, 3);
    return std::max(square(first[3] - first[0]), square(last[3] - last[0]));
}

// How far a control point is from its place on an even line.
double bend(const Curve& c) {
    return std::max(square(c[0] * 2 + c[3] - c[1] * 3), square(c[0] + c[3] * 2 - c[2] * 3)) / 9;
}
double bend(const Piece& piece, Direction direction) {
    double greatest = 0;
    for (int i = 0; i < 4; i++) greatest = std::max(greatest, bend(piece.curve(direction, i)));
    return greatest;
}
// How far the middles of both diagonals are from each other, as far as that counts.
double twist(const Piece& piece) {
    const auto& p = piece.patch.points;
    return square(p[0][0] + p[3][3] - p[0][3] - p[3][0]) / 144;
}

std::pair<Curve, Curve> halves(const Curve& c) {
    const auto middle = [](Point a, Point b) { return (a + b) * 0.5; };
    const Point a = middle(c[0], c[1]), b = middle(c[1], c[2]), d = middle(c[2], c[3]);
    const Point ab = middle(a, b), bd = middle(b, d), half = middle(ab, bd);
    return {{c[0], a, ab, half}, {half, bd, d, c[3]}};
}
std::pair<Piece, Piece> halves(const Piece& piece, Direction direction) {
    std::pair<Piece, Piece> result{piece, piece};
    for (int i = 0; i < 4; i++) {
        const auto [first, second] = halves(piece.curve(direction, i));
        result.first.setCurve(direction, i, first);
        result.second.setCurve(direction, i, second);
    }
    const auto coordinate = direction == up ? &Point::y : &Point::x;
    result.first.high.*coordinate = result.second.low.*coordinate =
                                        (piece.low.*coordinate + piece.high.*coordinate) / 2;
    return result;
}

// An edge that is nearly straight becomes so. It then stays the same line however often the pieces
// on either side of it are cut, and no gap opens.
void straightenEdges(Piece& piece) {
    for (const Direction direction : {across, up}) {
        for (const int i : {0, 3}) {
            const Curve c = piece.curve(direction, i);
            const Point a = (c[0] * 2 + c[3]) * (1.0 / 3), b = (c[0] + c[3] * 2) * (1.0 / 3);
            if (bend(c) <= tolerance * tolerance) piece.setCurve(direction, i, {c[0], a, b, c[3]});
        }
    }
}

// Whether parts of the patch are perhaps seen from behind, and hide others.
bool mayFold(const MeshPatch& patch) {
    const auto& p = patch.points;
    bool isLeft = false, isRight = false;
    for (int i = 0; i < 3; i++) {
        for (int k = 0; k < 3; k++) {
            const double turn = cross(p[i + 1][k] - p[i][k], p[i][k + 1] - p[i][k]);
            isLeft |= turn > 0, isRight |= turn < 0;
        }
    }
    return isLeft && isRight;
}

class Cutter {
  public:
    Cutter(const MeshPatch& patch, const PixelBox& view, const MeshPatch::Paint& paint)
        : view(view.rect()), folds(mayFold(patch)), paint(paint) {
        cut({patch, {0, 0}, {1, 1}});
        paintAll();
    }

  private:
    using Corners = std::array<MeshCorner, 4>;

    void cut(Piece piece) {
        PageDrawingLimit::check();
        Point low = piece.patch.points[0][0], high = low;
        for (const Curve& curve : piece.patch.points) {
            for (const Point p : curve) {
                low = {std::min(low.x, p.x), std::min(low.y, p.y)};
                high = {std::max(high.x, p.x), std::max(high.y, p.y)};
            }
        }
        const Rect box = Rect::fromEdges(low.x, low.y, high.x, high.y);
        if (!box.intersects(view)) return;

        straightenEdges(piece);
        const double bentAcross = bend(piece, across), bentUp = bend(piece, up);
        const double twisted = twist(piece);
        const bool isEven = std::max({bentAcross, bentUp, twisted}) <= tolerance * tolerance;
        if (isEven && (!folds || length(piece, up) <= foldedHeight * foldedHeight))
            return add(piece);

        const bool isLarge = std::max(box.width, box.height) > mostlySeen;
        const bool isTwisted = !isEven && twisted > std::max(bentAcross, bentUp);
        Direction direction = isEven || bentUp > bentAcross ? up : across;
        if (isLarge || isTwisted)
            direction = length(piece, up) > length(piece, across) ? up : across;
        const auto [first, second] = halves(piece, direction);
        cut(first);
        cut(second);
    }

    // The greater the second coordinate, the later, and then the greater the first.
    void paintAll() {
        std::ranges::sort(pieces, {}, [](const Corners& corners) {
            const Point middle = corners[0].share + corners[3].share;
            return std::pair(middle.y, middle.x);
        });
        for (const auto& [start, right, above, end] : pieces) {
            paint(start, right, end);
            paint(start, end, above);
        }
        pieces.clear();
    }

    void add(const Piece& piece) {
        constexpr std::size_t most = 1 << 16;  // beyond that, no fold can be made out
        if (pieces.size() == most) paintAll();
        const auto& p = piece.patch.points;
        const Point low = piece.low, high = piece.high;
        pieces.push_back({{{p[0][0], low},
                           {p[3][0], {high.x, low.y}},
                           {p[0][3], {low.x, high.y}},
                           {p[3][3], high}}});
    }

    const Rect view;
    const bool folds;
    const MeshPatch::Paint& paint;
    std::vector<Corners> pieces;
};

}  // namespace

void MeshPatch::cut(const PixelBox& view, const Paint& paint) const {
    Cutter(*this, view, paint);
}

}  // namespace zerafin
