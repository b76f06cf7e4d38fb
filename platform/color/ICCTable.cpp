/*
 * Copies a Lab lookup table out of a Little CMS profile and evaluates it in floating point.
 * Reading accepts only the plain form of curves, grid, curves and gives nothing otherwise; it
 * folds the grid's size into the input curves, so that a curve's result is directly a place in the
 * grid. Converting goes from device numbers through the table to encoded Lab and on to XYZ, or the
 * same way backwards. The finished table holds copies only and no longer needs the profile.
 */
#include "platform/color/ICCTable.h"

#include <lcms2.h>
#include <lcms2_plugin.h>

#include <algorithm>
#include <cmath>
#include <string_view>

namespace zerafin {

namespace {

// Plain int throughout: wider numbers take several times as long to become floats and back.
float evaluate(const std::vector<float>& curve, float value) {
    if (curve.empty()) return value;  // a straight one
    const int last = static_cast<int>(curve.size()) - 1;
    // NaN fails the comparison and becomes 0. The index stops one entry early, so that 1 still has
    // a right neighbour: with five entries, 0.6 gives position 2.4, thus entry 2 and 0.4 of the
    // way to entry 3.
    const float position = (value > 0 ? std::min(value, 1.0f) : 0) * static_cast<float>(last);
    const int index = std::min(static_cast<int>(position), last - 1);
    const float* entry = &curve[index];
    return entry[0] + (position - static_cast<float>(index)) * (entry[1] - entry[0]);
}

std::optional<std::vector<std::vector<float>>> readCurves(const cmsStage* stage,
                                                          std::size_t count) {
    const auto* data = static_cast<const _cmsStageToneCurvesData*>(cmsStageData(stage));
    if (data->nCurves != count) return std::nullopt;
    std::vector<std::vector<float>> curves(count);
    for (std::size_t i = 0; i < count; ++i) {
        const auto* table = cmsGetToneCurveEstimatedTable(data->TheCurves[i]);
        const std::size_t size = cmsGetToneCurveEstimatedTableEntries(data->TheCurves[i]);
        // Evaluation reads two neighbouring entries, so a single one is not enough.
        if (!table || size < 2) return std::nullopt;
        for (std::size_t k = 0; k < size; ++k) curves[i].push_back(table[k] / 65535.0f);
    }
    return curves;
}

using Node = std::array<float, 4>;

Node mix(const Node& a, const Node& b, float t) {
    Node result;
    for (int c = 0; c < 4; ++c) result[c] = a[c] + t * (b[c] - a[c]);
    return result;
}

// Walks from a corner to the opposite one along the axes, the greatest fraction first.
Node tetrahedral(const Node* node, std::array<float, 3> f, std::array<std::size_t, 3> steps) {
    const auto order = [&](int a, int b) {
        const bool swaps = f[a] < f[b];  // as arithmetic: a branch would go either way
        // Negating 1 sets all bits and negating 0 sets none, so the exclusive or either exchanges
        // the two steps or leaves them. Each step must stay with its fraction.
        const std::size_t difference = (steps[a] ^ steps[b]) & -std::size_t{swaps};
        steps[a] ^= difference, steps[b] ^= difference;
        const float greater = std::max(f[a], f[b]);
        f[b] = std::min(f[a], f[b]), f[a] = greater;
    };
    // Three exchanges sort three fractions. 0.2, 0.7, 0.5 become 0.7, 0.5, 0.2, and the four nodes
    // then weigh 0.3, 0.2, 0.3 and 0.2, which add up to 1.
    order(0, 1), order(1, 2), order(0, 1);
    const Node &a = node[0], &b = node[steps[0]], &c = node[steps[0] + steps[1]],
               &d = node[steps[0] + steps[1] + steps[2]];
    Node result;
    for (int i = 0; i < 4; ++i)
        result[i] = (1 - f[0]) * a[i] + (f[0] - f[1]) * b[i] + (f[1] - f[2]) * c[i] + f[2] * d[i];
    return result;
}

// The two sides of CIE Lab, relative to white.
float lightFromLab(float f) {
    return f > 24.0f / 116 ? f * f * f : (108.0f / 841) * (f - 16.0f / 116);
}
float labFromLight(float t) {
    // The cube and the straight piece meet here, near 0.008856. Negative light, which colours
    // outside the gamut can have, takes the straight piece.
    constexpr float limit = 24.0f / 116 * (24.0f / 116) * (24.0f / 116);
    return t > limit ? std::cbrt(t) : (841.0f / 108) * t + 16.0f / 116;
}

constexpr float white[] = {static_cast<float>(cmsD50X), static_cast<float>(cmsD50Y),
                           static_cast<float>(cmsD50Z)};

}  // namespace

std::optional<ICCTable> ICCTable::read(void* profile, Direction direction) {
    if (cmsGetPCS(profile) != cmsSigLabData) return std::nullopt;
    const bool isFromDevice = direction == toXYZ;
    // Tables in floating point come first wherever they exist.
    for (const auto tag : {cmsSigDToB0Tag, cmsSigDToB1Tag, cmsSigBToD0Tag, cmsSigBToD1Tag})
        if (cmsIsTag(profile, tag)) return std::nullopt;
    // The colorimetric table is preferred; the perceptual one stands in where it is absent.
    auto tag = isFromDevice ? cmsSigAToB1Tag : cmsSigBToA1Tag;
    if (!cmsIsTag(profile, tag)) tag = isFromDevice ? cmsSigAToB0Tag : cmsSigBToA0Tag;

    char type[4];
    if (cmsReadRawTag(profile, tag, type, sizeof type) != sizeof type) return std::nullopt;
    const std::string_view typeName(type, sizeof type);
    if (typeName != "mft1" && typeName != "mft2") return std::nullopt;

    const auto* pipeline = static_cast<const cmsPipeline*>(cmsReadTag(profile, tag));
    cmsStage *first, *grid, *last;
    // A further stage, such as a matrix before the curves, makes this fail. The stages still
    // belong to the profile.
    if (!pipeline ||
        !cmsPipelineCheckAndRetreiveStages(pipeline, 3, cmsSigCurveSetElemType, cmsSigCLutElemType,
                                           cmsSigCurveSetElemType, &first, &grid, &last))
        return std::nullopt;

    ICCTable table;
    table.direction = direction;
    // In mft2, 65280 stands for L* 100 and 32768 for a* or b* 0: 32768 / 65535 × labScale × 255 is
    // exactly 128. In mft1, 128 of 255 does the same without scaling.
    table.labScale = typeName == "mft2" ? 65535.0f / 65280 : 1;
    table.inputs = cmsStageInputChannels(grid);
    table.outputs = cmsStageOutputChannels(grid);
    const std::size_t channels = cmsChannelsOf(cmsGetColorSpace(profile));
    const auto isUsual = [](std::size_t count) { return count == 3 || count == 4; };
    // Nodes hold four numbers, so more channels would not fit.
    if (!isUsual(channels) || table.inputs != (isFromDevice ? channels : 3) ||
        table.outputs != (isFromDevice ? 3 : channels))
        return std::nullopt;

    auto inputCurves = readCurves(first, table.inputs),
         outputCurves = readCurves(last, table.outputs);
    if (!inputCurves || !outputCurves) return std::nullopt;
    table.inputCurves = std::move(*inputCurves);
    table.outputCurves = std::move(*outputCurves);
    // A straight output curve is emptied to skip its lookup. The clamping lost with it isn't
    // missed, since mixtures of grid values stay within 0…1. Input curves must keep their entries,
    // as they carry the grid's scale.
    for (auto& curve : table.outputCurves) {
        const float last = static_cast<float>(curve.size() - 1);
        std::size_t i = 0;
        while (i < curve.size() && std::abs(curve[i] - i / last) < 1e-5f) ++i;
        if (i == curve.size()) curve.clear();
    }

    const auto* data = static_cast<const _cmsStageCLutData*>(cmsStageData(grid));
    // The entries are a union, of which the 16-bit side is read below.
    if (data->HasFloatValues) return std::nullopt;
    std::size_t count = 1;
    // The last channel varies fastest, hence the backward loop. Four channels of 9 points get
    // strides 729, 81, 9 and 1, and 6561 nodes. A curve value of 0.5 becomes 4, the middle point.
    for (std::size_t i = table.inputs; i-- > 0;) {
        table.gridSizes[i] = static_cast<int>(data->Params->nSamples[i]);
        if (table.gridSizes[i] < 2) return std::nullopt;
        table.strides[i] = count;
        count *= table.gridSizes[i];
        for (float& value : table.inputCurves[i])
            value *= static_cast<float>(table.gridSizes[i] - 1);
    }
    // Must hold before the copying, which relies on it to stay inside the nodes.
    if (count * table.outputs != data->nEntries) return std::nullopt;
    table.nodes.resize(count);
    for (std::size_t i = 0; i < data->nEntries; ++i)
        table.nodes[i / table.outputs][i % table.outputs] = data->Tab.T[i] / 65535.0f;
    return table;
}

ICCTable::Node ICCTable::lookUp(const Node& input) const {
    const Node* corner = nodes.data();
    Node f{};
    for (std::size_t i = 0; i < inputs; ++i) {
        const float position = evaluate(inputCurves[i], input[i]);
        // The last point belongs to the cell before it: of 9 points, position 8 gives index 7 and
        // fraction 1. The neighbour one stride further thus always exists.
        const int index = std::min(static_cast<int>(position), gridSizes[i] - 2);
        corner += index * strides[i];
        f[i] = position - static_cast<float>(index);
    }

    // The way to interpolate is part of what a profile means: inks tetrahedral, but straight along
    // the first of four; Lab trilinear.
    Node result;
    if (direction == fromXYZ) {
        // Halves the corners of the cell axis by axis: eight to four along the last, then two,
        // then one.
        const auto alongLast = [&](std::size_t offset) {
            return mix(corner[offset], corner[offset + strides[2]], f[2]);
        };
        const auto alongBoth = [&](std::size_t offset) {
            return mix(alongLast(offset), alongLast(offset + strides[1]), f[1]);
        };
        result = mix(alongBoth(0), alongBoth(strides[0]), f[0]);
    } else if (inputs == 3) {
        result = tetrahedral(corner, {f[0], f[1], f[2]}, {strides[0], strides[1], strides[2]});
    } else {
        const std::array<float, 3> rest = {f[1], f[2], f[3]};
        const std::array<std::size_t, 3> steps = {strides[1], strides[2], strides[3]};
        // Two cubes that are neighbours along the first channel, each interpolated over the other
        // three.
        result = mix(tetrahedral(corner, rest, steps),
                     tetrahedral(corner + strides[0], rest, steps), f[0]);
    }
    for (std::size_t i = 0; i < outputs; ++i) result[i] = evaluate(outputCurves[i], result[i]);
    return result;
}

void ICCTable::convert(const float* from, float* to, std::size_t count) const {
    for (std::size_t i = 0; i < count; ++i, from += inputs, to += outputs) {
        Node input{};
        if (direction == toXYZ) {
            std::copy_n(from, inputs, input.begin());
            const Node lab = lookUp(input);
            // Undoes the encoding and the Lab formula in one go. Full lightness with neutral a*
            // and b* makes all three 1, which gives the white of D50.
            const float fy = (100 * labScale * lab[0] + 16) / 116;
            const float fx = fy + (255 * labScale * lab[1] - 128) / 500;
            const float fz = fy - (255 * labScale * lab[2] - 128) / 200;
            to[0] = lightFromLab(fx) * white[0];
            to[1] = lightFromLab(fy) * white[1];
            to[2] = lightFromLab(fz) * white[2];
        } else {
            const float fx = labFromLight(from[0] / white[0]),
                        fy = labFromLight(from[1] / white[1]),
                        fz = labFromLight(from[2] / white[2]);
            // The inverse of the above. Lab beyond the encoding's range is clamped by the input
            // curves.
            input[0] = (116 * fy - 16) / (100 * labScale);
            input[1] = (500 * (fx - fy) + 128) / (255 * labScale);
            input[2] = (200 * (fy - fz) + 128) / (255 * labScale);
            const Node device = lookUp(input);
            std::copy_n(device.begin(), outputs, to);
        }
    }
}

}  // namespace zerafin
