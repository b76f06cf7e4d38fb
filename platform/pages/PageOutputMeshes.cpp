/*
 * Paints Poppler's triangle and patch meshes by turning each triangle or patch into a MeshPart
 * whose points are in pixels. Parts are worked out once to find the extent and the range of their
 * first number, then again for each band of rows, so no list of them is kept. Numbers serve as
 * components directly if the mesh's space is known here, if need be in a group of that space.
 * Otherwise a function converts them, through a table where the colour hangs on a single number.
 */
#include <algorithm>
#include <cmath>

#include "platform/pages/MeshGradient.h"
#include "platform/pages/PageOutput.h"

// Gradients on meshes of triangles and patches.
namespace zerafin {
namespace {

using Numbers = MeshPart::Numbers;
using Components = std::array<float, 4>;
// The transforms in partOf copy the whole array of a GfxColor, however few components its space
// has, so a corner with less room would be overrun.
static_assert(std::tuple_size_v<Numbers> >= gfxColorMaxComps);

MeshPart partOf(GfxGouraudTriangleShading& mesh, int index, const AffineTransform& toPixels) {
    Point a, b, c;
    MeshPart part{};
    if (mesh.isParameterized()) {
        double numbers[3]{};
        mesh.getTriangle(index, &a.x, &a.y, &numbers[0], &b.x, &b.y, &numbers[1], &c.x, &c.y,
                         &numbers[2]);
        for (int i = 0; i < 3; i++) part.corners[i][0] = static_cast<float>(numbers[i]);
    } else {
        GfxColor colors[3];
        mesh.getTriangle(index, &a.x, &a.y, &colors[0], &b.x, &b.y, &colors[1], &c.x, &c.y,
                         &colors[2]);
        for (int i = 0; i < 3; i++)
            std::ranges::transform(colors[i].c, part.corners[i].begin(), colToDbl);
    }
    // A part has four corners, so a triangle repeats its third. That adds nothing to the range
    // that fillMesh takes from the corners.
    part.corners[3] = part.corners[2];
    part.area = std::array{toPixels.apply(a), toPixels.apply(b), toPixels.apply(c)};
    return part;
}

MeshPart partOf(GfxPatchMeshShading& mesh, int index, const AffineTransform& toPixels) {
    const GfxPatch& source = *mesh.getPatch(index);
    MeshPatch patch;
    for (int i = 0; i < 4; i++)
        for (int k = 0; k < 4; k++)
            patch.points[i][k] = toPixels.apply(Point{source.x[i][k], source.y[i][k]});
    MeshPart part{patch, {}};
    // Components are as large as in a GfxColor, though they aren't whole numbers.
    const double one = mesh.isParameterized() ? 1 : gfxColorComp1;
    // The first index of the source runs fastest: corners 0 to 3 are [0][0], [1][0], [0][1] and
    // [1][1].
    for (int i = 0; i < 4; i++)
        std::ranges::transform(source.color[i % 2][i / 2].c, part.corners[i].begin(),
                               [&](double number) { return static_cast<float>(number / one); });
    return part;
}

// Of one number, within a range. Functions and spot colours are slow.
MeshGradient::Colors sampled(const MeshGradient::Colors& colors, float low, float high) {
    constexpr int count = 256;
    std::vector<Components> samples(count + 1);
    for (int i = 0; i <= count; i++) colors({std::lerp(low, high, float(i) / count)}, samples[i]);
    // Equal ends would divide by zero. With a scale of 0, each number gets the first sample, and
    // all samples are then the same anyway.
    const float scale = high > low ? count / (high - low) : 0;
    return [=, samples = std::move(samples)](const Numbers& numbers, Components& components) {
        // From 0 to 1, the number 0.5 falls on sample 128. The number 1 gives place 256, but the
        // index stops at 255, so that index + 1 stays within the 257 samples. In this order, max
        // and min also turn a NaN into 0.
        const float place = std::max(0.f, std::min((numbers[0] - low) * scale, float{count}));
        const int index = std::min(static_cast<int>(place), count - 1);
        for (int i = 0; i < 4; i++)
            components[i] = std::lerp(samples[index][i], samples[index + 1][i], place - index);
    };
}

// The numbers of a mesh, of which the first lies between two, as components of another space.
template <class Shading>
MeshGradient::Colors convertedColors(Shading& shading, float low, float high, PageColors& colors,
                                     const ColorSpace& target) {
    GfxColorSpace& space = *shading.getColorSpace();
    const bool isFunction = shading.isParameterized();
    // Holds the shading, its space and the page's colours by reference, so it mustn't outlive
    // them. What sampled returns no longer needs them, since it takes its samples at once.
    const auto convert = [=, &shading, &space, &colors](const Numbers& numbers,
                                                        Components& components) {
        GfxColor color{};
        if (isFunction)
            shading.getParameterizedColor(numbers[0], &color);
        else
            std::transform(numbers.begin(), numbers.begin() + space.getNComps(), color.c, dblToCol);
        std::ranges::copy(colors.color(space, color).converted(target).components,
                          components.begin());
    };
    if (isFunction || space.getNComps() == 1) return sampled(convert, low, high);
    return convert;
}

}  // namespace

template <class Shading>
bool PageOutput::fillMesh(GfxState* state, Shading& shading, int partCount) {
    useFill(state);
    const AffineTransform toPixels = canvas->toPixels();
    Rect extent = Rect::null();
    float low = INFINITY, high = -INFINITY;
    for (int i = 0; i < partCount; i++) {
        const MeshPart part = partOf(shading, i, toPixels);
        for (const Point p : part.points()) extent = extent.united(p);
        for (const Numbers& corner : part.corners)
            low = std::min(low, corner[0]), high = std::max(high, corner[0]);
    }
    const PixelBox box = PixelBox::around(extent, canvas->clipPixels());
    if (box.isEmpty()) return true;

    // Colours are mixed in the space of the mesh, if that is known here.
    const bool isFunction = shading.isParameterized();
    const auto own = isFunction ? std::nullopt : colors.sameSpace(*shading.getColorSpace());
    const bool isOther = own && *own != *canvas->colorSpace();
    if (isOther) canvas->beginGroup(own);
    // Read only after the group has begun, since mesh and conversion have to match the space that
    // is painted on from here.
    const ColorSpace space = *canvas->colorSpace();
    const MeshGradient::Colors convert =
        own ? nullptr : convertedColors(shading, low, high, colors, space);
    const int numberCount = isFunction ? 1 : shading.getColorSpace()->getNComps();

    // Many pixels at once take much memory. Few at once take a look at all parts for each few.
    const int area = 64 * std::clamp(partCount, 1 << 10, 1 << 14);
    for (PixelBox band = box; band.top < box.bottom; band.top = band.bottom) {
        // At least one row, or a box wider than the area would keep the loop from getting on.
        band.bottom = std::min(box.bottom, band.top + std::max(area / box.width(), 1));
        MeshGradient mesh(band, space.model(), numberCount, convert);
        for (int i = 0; i < partCount; i++) mesh.paint(partOf(shading, i, toPixels));
        // The clip is narrowed to the shape of this band, which the next band lies outside of, so
        // it mustn't last longer than one turn.
        const SavedState outer(*canvas);
        canvas->clip(mesh.shape());
        canvas->fillClip(mesh);
    }
    if (isOther) canvas->endLayer();
    return true;
}

bool PageOutput::gouraudTriangleShadedFill(GfxState* state, GfxGouraudTriangleShading* shading) {
    return fillMesh(state, *shading, shading->getNTriangles());
}

bool PageOutput::patchMeshShadedFill(GfxState* state, GfxPatchMeshShading* shading) {
    return fillMesh(state, *shading, shading->getNPatches());
}

}  // namespace zerafin
