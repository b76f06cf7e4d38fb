/*
 * Keeps premultiplied pixels as bytes or floats in one block and paints on them row by row. A
 * paint method brings its source into the sheet's own number type, picks one row function for the
 * blend mode, and forEachRow hands that function the rows of the box with their coverage. Boxes
 * must lie within the extent, so grow has to come before painting. A list shared through bytes()
 * is parted there too, before threads begin on rows of their own. Sheets given as arguments are
 * cast without a check and must have the same depth and colour model.
 */
#include "platform/draw/PixelSheet.h"

#include <array>
#include <bit>
#include <cstring>
#include <type_traits>

#include "platform/draw/Blending.h"

namespace zerafin {
namespace {

// Scale<T> supplies the arithmetic for either number type. Products are held in Wide until narrow
// brings them back to the range of T. No colour number may be larger than the alpha of its pixel:
// the byte shortcuts below rely on that.
template <class T, int components>
class TypedSheet final : public PixelSheet {
    using Scale = blending::Scale<T>;
    using Wide = typename Scale::Wide;
    static constexpr int size = components + 1;  // of a pixel, alpha last

  public:
    // The list is laid out anew for the union of both boxes, since another width changes the
    // offsets of the rows. An extent from 0 to 10 and a wanted box from 5 to 20 give rows of 20
    // pixels.
    void grow(const PixelBox& wanted) override {
        const PixelBox larger = extent.united(wanted);
        // Called even if nothing grows: it parts this list from one handed out by bytes(), which
        // must not be left until several threads paint.
        if (larger == extent) return void(pixels.edit());
        std::vector<T> room(static_cast<std::size_t>(larger.width()) * larger.height() * size);
        // The new numbers begin as zero, so just the old rows need copying. pixel() still goes by
        // the old extent here, which is why the extent changes last.
        for (int y = extent.top; y < extent.bottom; y++)
            std::copy_n(pixel(extent.left, y), extent.width() * size,
                        room.data() + offset(larger, extent.left, y));
        pixels = std::move(room);
        extent = larger;
    }

    // Pixels are shifted in place and the extent stays, so what leaves the box is lost. With a
    // width of 10 and 3 to the right, 7 pixels are kept: they go to columns 3 to 9, and columns 0
    // to 2 are cleared.
    void move(int right, int down) override {
        const int width = extent.width(), height = extent.height();
        const int kept = std::max(width - std::abs(right), 0);
        T* const all = pixels.edit().data();
        const std::size_t rowSize = static_cast<std::size_t>(width) * size;
        for (int i = 0; i < height; i++) {
            // Moving 4 rows down by 1, row 3 takes row 2 first, then row 2 takes row 1. Begun at
            // the top, row 1 would take row 0 and hand it on to all rows below.
            const int y = down > 0 ? height - 1 - i : i;  // rows are read before they are written
            T* to = all + y * rowSize;
            if (kept == 0 || y - down < 0 || y - down >= height) {
                std::fill_n(to, rowSize, T{});
                continue;
            }
            const T* from = all + (y - down) * rowSize;
            // Without a vertical move both ranges lie in the same row and may overlap, which
            // memmove allows. The gap is cleared after the copy, or pixels still to be moved would
            // be lost.
            std::memmove(to + std::max(right, 0) * size, from + std::max(-right, 0) * size,
                         kept * size * sizeof(T));
            std::fill_n(right > 0 ? to : to + kept * size, rowSize - kept * size, T{});
        }
    }

    // One pixel stands for the whole box. It is converted once, and the solid row painters take it
    // again for each place. The span must hold components and alpha.
    void paint(const PixelBox& box, const Coverage& coverage, std::span<const float> color,
               BlendMode mode) override {
        T source[size];
        for (int i = 0; i < size; i++) source[i] = Scale::fromUnit(color[i]);
        const RowPainter painter = rowPainter(mode, true);
        forEachRow(box, [&](int y, T* target) {
            painter(target, source, coverage.row(box.left, y), box.width());
        });
    }

    void paint(const PixelBox& box, const Coverage& coverage, const PixelSource& source,
               double alpha, BlendMode mode) override {
        const int width = std::max(box.width(), 0);
        std::vector<T> row(static_cast<std::size_t>(width) * size);
        std::vector<float> colors;
        const auto opacity = static_cast<float>(alpha);
        const auto read = [&](int y) -> const T* {
            // Byte sheets ask for bytes first, which spares the way through floats. A null answer
            // leads on to the float path below.
            if constexpr (std::is_same_v<T, std::uint8_t>)
                if (const T* bytes = source.bytes(box.left, y, width, row.data())) {
                    // With full alpha the bytes are painted from where they lie. Otherwise they
                    // are faded into the row buffer, which may be the very memory they came in;
                    // fade goes number by number, so that works.
                    if (alpha != 1) fade(bytes, width, Scale::fromUnit(opacity), row.data());
                    return alpha == 1 ? bytes : row.data();
                }
            colors.resize(row.size());
            source.read(box.left, y, width, colors.data());
            for (std::size_t i = 0; i < row.size(); i++)
                row[i] = Scale::fromUnit(colors[i] * opacity);
            return row.data();
        };
        const RowPainter painter = rowPainter(mode, false);
        forEachRow(box, [&](int y, T* target) {
            painter(target, read(y), coverage.row(box.left, y), width);
        });
    }

    // If the other sheet has room for the whole box and alpha is 1, its rows are used directly.
    // Otherwise they pass through a buffer. For a box from 0 to 10 and a sheet from 4 on, fade
    // fills columns 4 to 9, while columns 0 to 3 stay zero from the start.
    void paint(const PixelBox& box, const Coverage& coverage, const PixelSheet& other, double alpha,
               BlendMode mode) override {
        const auto& sheet = static_cast<const TypedSheet&>(other);
        const RowPainter painter = rowPainter(mode, false);
        const T opacity = Scale::fromUnit(static_cast<float>(alpha));
        const PixelBox filled = box.intersected(sheet.extent);
        const bool copies = alpha != 1 || filled != box;
        std::vector<T> row(copies ? static_cast<std::size_t>(box.width()) * size : 0);
        forEachRow(box, [&](int y, T* target) {
            const T* source = row.data();
            if (!copies)
                source = sheet.pixel(box.left, y);
            else if (y >= filled.top && y < filled.bottom && !filled.isEmpty())
                fade(sheet.pixel(filled.left, y), filled.width(), opacity,
                     row.data() + (filled.left - box.left) * size);
            else
                std::ranges::fill(row, T{});
            painter(target, source, coverage.row(box.left, y), box.width());
        });
    }

    // A weighted mean of both pixels, alpha included: at a share of 0.25, an alpha of 1 here and 0
    // there gives 0.75. Unlike normal painting, a transparent pixel there takes away what is here.
    void fadeInto(const PixelSheet& other, const PixelBox& box, const Coverage& coverage,
                  double alpha) override {
        const auto& sheet = static_cast<const TypedSheet&>(other);
        const Wide opacity = Scale::fromUnit(static_cast<float>(alpha));
        forEachRow(box, [&](int y, T* to) {
            const std::uint8_t* covered = coverage.row(box.left, y);
            const T* from = sheet.pixel(box.left, y);
            for (int x = 0; x < box.width(); x++, from += size, to += size) {
                const Wide share =
                    covered ? Scale::narrow(opacity * Scale::coverage(covered[x])) : opacity;
                for (int i = 0; i < size; i++)
                    to[i] = Scale::narrow(from[i] * share + to[i] * (Scale::one - share));
            }
        });
    }

    // At an edge, `after` holds the thing plus a rest of its old backdrop. That rest is taken off
    // and the same part of this backdrop put in. Black at half coverage on 0.8 gives 0.4 in
    // `after`; with 0.2 here the result is 0.4 + 0.1 - 0.4 = 0.1.
    void exchange(const PixelSheet& before, const PixelSheet& after, const PixelBox& box,
                  const Coverage& shape) override {
        const auto &old = static_cast<const TypedSheet&>(before),
                   &fresh = static_cast<const TypedSheet&>(after);
        forEachRow(box, [&](int y, T* to) {
            const std::uint8_t* covered = shape.row(box.left, y);
            const T *was = old.pixel(box.left, y), *is = fresh.pixel(box.left, y);
            for (int i = 0; i < box.width() * size; i++) {
                // i counts numbers, not pixels, so i / size finds the coverage. Without coverage
                // the rest is 0 and `after` is simply copied.
                const Wide rest = covered ? Scale::one - Scale::coverage(covered[i / size]) : 0;
                // The edges of the thing hold a rest of the other backdrop.
                const Wide sum = is[i] + Scale::narrow(to[i] * rest) - Scale::narrow(was[i] * rest);
                // Both products are rounded separately, so the sum may land just outside the range
                // and would wrap round in a byte.
                to[i] = static_cast<T>(std::clamp<Wide>(sum, 0, Scale::one));
            }
        });
    }

    void read(int x, int y, int count, float* values) const override {
        std::transform(pixel(x, y), pixel(x, y) + count * size, values, Scale::toUnit);
    }
    void read(int x, int y, int count, std::uint8_t* values) const override {
        std::transform(pixel(x, y), pixel(x, y) + count * size, values, byte);
    }
    // A sheet of bytes hands out its own list, and a later edit() makes the copy. A sheet of
    // floats converts into a new list at each call.
    SharedList<std::uint8_t> bytes() const override {
        if constexpr (std::is_same_v<T, std::uint8_t>) {
            return pixels;
        } else {
            std::vector<std::uint8_t> result(pixels.size());
            std::transform(pixels.begin(), pixels.end(), result.begin(), byte);
            return result;
        }
    }

  private:
    // Paints `count` pixels with as many source pixels, or all with one. No coverage means full.
    using RowPainter = void (*)(T* target, const T* source, const std::uint8_t* coverage,
                                int count);

    // The box is a parameter because grow needs places in the new box before it becomes the
    // extent. The cast comes before the multiplication, so that large sheets don't overflow an
    // int.
    static std::size_t offset(const PixelBox& box, int x, int y) {
        return (static_cast<std::size_t>(y - box.top) * box.width() + (x - box.left)) * size;
    }
    const T* pixel(int x, int y) const { return pixels.vector().data() + offset(extent, x, y); }

    // Calls `paint` with the number of each row and its first pixel in the box.
    template <class Paint>
    void forEachRow(const PixelBox& box, Paint paint) {
        // The pointer serves all rows of the call, so nothing in between may replace the list.
        T* all = pixels.edit().data();
        for (int y = box.top; y < box.bottom; y++) paint(y, all + offset(extent, box.left, y));
    }

    static std::uint8_t byte(T value) {
        if constexpr (std::is_same_v<T, std::uint8_t>)
            return value;
        else
            return blending::Scale<std::uint8_t>::fromUnit(value);
    }

    static void fade(const T* from, int count, T opacity, T* to) {
        for (int i = 0; i < count * size; i++)
            to[i] = Scale::narrow(static_cast<Wide>(from[i]) * opacity);
    }

    // The pixel with each of its numbers taken as far as the share goes.
    static void reduce(const T* from, Wide share, T* to) {
        if constexpr (std::is_same_v<T, std::uint8_t> && size == 4) {
            // Two numbers at a time, with 16 bits for each.
            std::uint32_t all;
            std::memcpy(&all, from, 4);
            const auto scaled = [&](std::uint32_t pair) {
                // Divides by 255 with rounding, but without a division: 200 at a share of 128 is
                // 25600, plus 128 gives 25728, plus its own upper byte 100 gives 25828, whose
                // upper byte is 100. The largest sum, 65407, still fits in 16 bits, so nothing
                // reaches the neighbour.
                pair = pair * share + 0x800080;
                return (pair + (pair >> 8 & 0xff00ff)) >> 8 & 0xff00ff;
            };
            all = scaled(all & 0xff00ff) | scaled(all >> 8 & 0xff00ff) << 8;
            std::memcpy(to, &all, 4);
        } else {
            for (int i = 0; i < size; i++) to[i] = Scale::narrow(from[i] * share);
        }
    }

    // The sum must be a pixel too.
    static void add(const T* from, T* to) {
        // The four bytes are added as one number, so a sum above 255 would carry into the next
        // byte. In paintOver the reduced target is at most 255 - alpha and the source at most
        // alpha, which rules that out.
        if constexpr (std::is_same_v<T, std::uint8_t> && size == 4) {
            std::uint32_t some, all;
            std::memcpy(&some, from, size);
            std::memcpy(&all, to, size);
            all += some;
            std::memcpy(to, &all, size);
        } else {
            for (int i = 0; i < size; i++) to[i] += from[i];
        }
    }

    // Calls the operation for every pixel that is covered, with the source as far as it covers.
    template <bool solid, class Operation>
    static void forEachCovered(T* target, const T* source, const std::uint8_t* coverage, int count,
                               Operation operation) {
        // Eight coverage bytes are tested at once to skip empty groups. Of 20 pixels, the last 4
        // don't fill a group: loading 8 bytes would read past the row, so `covered` keeps all its
        // bits and they are looked at singly.
        constexpr int group = 8;
        for (int x = 0; x < count;) {
            std::uint64_t covered = ~std::uint64_t{0};
            if (coverage && x + group <= count) std::memcpy(&covered, coverage + x, group);
            const int end = std::min(x + group, count);
            if (covered == 0) {
                x = end;
                continue;
            }
            for (; x < end; x++) {
                T* to = target + x * size;
                const T* from = solid ? source : source + x * size;
                // Full coverage passes the source on as it is. Partial coverage shrinks colours
                // and alpha together, so the operations need to know nothing of coverage.
                if (!coverage || coverage[x] == 255) {
                    operation(to, from);
                } else if (coverage[x] != 0) {
                    T part[size];
                    reduce(from, Scale::coverage(coverage[x]), part);
                    operation(to, part);
                }
            }
        }
    }

    // Adds the source to what its alpha leaves of the target: an alpha of 0.25 keeps 0.75 of what
    // was there. An opaque source replaces the target.
    template <bool solid>
    static void paintOver(T* target, const T* source, const std::uint8_t* coverage, int count) {
        forEachCovered<solid>(target, source, coverage, count, [](T* to, const T* from) {
            const Wide rest = Scale::one - from[components];
            if (rest == 0) return void(std::memcpy(to, from, size * sizeof(T)));
            reduce(to, rest, to);
            add(from, to);
        });
    }

    // Most pixels lie in stretches that are covered fully, and most of these are opaque or
    // transparent throughout.
    static constexpr int stretch = 8;

    static void paintStretchOver(T* target, const T* source) {
        if constexpr (std::is_same_v<T, std::uint8_t> && size == 4) {
            // Built from bytes in memory order, so that the 255s fall on the two alphas whatever
            // the byte order of the machine.
            constexpr auto opaque = std::bit_cast<std::uint64_t>(
                std::array<std::uint8_t, 8>{0, 0, 0, 255, 0, 0, 0, 255});
            std::uint64_t pairs[4];
            std::memcpy(pairs, source, sizeof pairs);
            // The AND leaves all alpha bits set just when all eight pixels are opaque. The OR is
            // zero just when all their numbers are, and then the target stays as it is.
            if ((pairs[0] & pairs[1] & pairs[2] & pairs[3] & opaque) == opaque)
                return void(std::memcpy(target, source, sizeof pairs));
            if ((pairs[0] | pairs[1] | pairs[2] | pairs[3]) == 0) return;
        }
        paintOver<false>(target, source, nullptr, stretch);
    }

    // Of 21 pixels, two stretches are done here and 5 are left for paintOver. A solid source is
    // first repeated to fill a stretch, so that both kinds of source go the same way. Below one
    // stretch `repeated` stays unset, as the loop that reads it isn't entered.
    template <bool solid>
    static void paintNormally(T* target, const T* source, const std::uint8_t* coverage, int count) {
        T repeated[stretch * size];
        if (solid && count >= stretch)
            for (int i = 0; i < stretch; i++) std::copy_n(source, size, repeated + i * size);
        int x = 0;
        for (; x + stretch <= count; x += stretch) {
            std::uint64_t covered = ~std::uint64_t{0};
            if (coverage) std::memcpy(&covered, coverage + x, stretch);
            const T* from = solid ? repeated : source + x * size;
            if (covered == ~std::uint64_t{0})
                paintStretchOver(target + x * size, from);
            else if (covered != 0)
                paintOver<false>(target + x * size, from, coverage + x, stretch);
        }
        paintOver<solid>(target + x * size, solid ? source : source + x * size,
                         coverage ? coverage + x : nullptr, count - x);
    }

    // The source counts by itself where the target is missing, the target where the source is
    // missing, and the mode's term stands for the part where both are. The term has to come at the
    // scale of a product of two numbers, as narrow is applied to the whole sum.
    template <class Mode, bool solid>
    static void paintBlended(T* target, const T* source, const std::uint8_t* coverage, int count) {
        forEachCovered<solid>(target, source, coverage, count, [](T* to, const T* from) {
            const Wide sa = from[components], da = to[components];
            if (sa == 0) return;
            for (int i = 0; i < components; i++) {
                const Wide s = from[i], d = to[i];
                to[i] = Scale::narrow(s * (Scale::one - da) + d * (Scale::one - sa) +
                                      Mode::term(s, d, sa, da));
            }
            // Alpha doesn't depend on the mode: 0.5 on 0.5 gives 0.5 + 0.5 * 0.5 = 0.75.
            to[components] = from[components] + Scale::narrow(da * (Scale::one - sa));
        });
    }

    // Hue, saturation, colour and luminosity look at a whole colour. Black ink has no part in them:
    // it comes from the one that gives the luminosity. So does all of a gray.
    template <BlendMode mode, bool solid>
    static void paintWhole(T* target, const T* source, const std::uint8_t* coverage, int count) {
        forEachCovered<solid>(target, source, coverage, count, [](T* to, const T* from) {
            const float sa = Scale::toUnit(from[components]), da = Scale::toUnit(to[components]);
            if (sa <= 0) return;
            // Colours are blended without their alpha, so it is divided out. The early return
            // above and the test of da keep zero from being a divisor.
            std::array<float, components> s, d, mixed;
            for (int i = 0; i < components; i++) {
                s[i] = Scale::toUnit(from[i]) / sa;
                d[i] = da > 0 ? Scale::toUnit(to[i]) / da : 0;
            }
            // For gray this is the result. With four components it settles the last one, since
            // blendWhole replaces the first three.
            mixed = mode == BlendMode::luminosity ? s : d;
            if constexpr (components >= 3) {
                const blending::RGB rgb =
                    blending::blendWhole(mode, {s[0], s[1], s[2]}, {d[0], d[1], d[2]});
                std::ranges::copy(rgb, mixed.begin());
            }
            // Multiplies by alpha again in the same step. With sa = 0.5 and da = 1 it takes half
            // the old colour and half the mixed one.
            for (int i = 0; i < components; i++)
                to[i] = Scale::fromUnit(sa * (1 - da) * s[i] + da * (1 - sa) * d[i] +
                                        sa * da * mixed[i]);
            to[components] = Scale::fromUnit(sa + da - sa * da);
        });
    }

    // The target's alpha limits the source: an opaque source on an alpha of 0.5 gives 0.5 at full
    // coverage. A transparent source empties the target as far as it is covered, so such pixels
    // can't be skipped.
    template <bool solid>
    static void paintInside(T* target, const T* source, const std::uint8_t* coverage, int count) {
        for (int x = 0; x < count; x++, target += size, source += solid ? 0 : size) {
            const Wide share = coverage ? Scale::coverage(coverage[x]) : Scale::one;
            // Taken before the loop, whose last step overwrites the target's alpha.
            const Wide there = Scale::narrow(target[components] * share);
            for (int i = 0; i < size; i++)
                target[i] = Scale::narrow(source[i] * there + target[i] * (Scale::one - share));
        }
    }

    // Coverage alone decides; neither the colour nor the alpha of the source counts. The unused
    // parameter makes the function fit RowPainter.
    template <bool solid>
    static void erase(T* target, const T*, const std::uint8_t* coverage, int count) {
        if (!coverage) return void(std::fill_n(target, count * size, T{}));
        for (int x = 0; x < count; x++, target += size) {
            const Wide rest = Scale::one - Scale::coverage(coverage[x]);
            for (int i = 0; i < size; i++) target[i] = Scale::narrow(target[i] * rest);
        }
    }

    // The mode is looked up once per paint call, so the row functions need no switch. A value that
    // no case names is painted normally.
    template <bool solid>
    static RowPainter rowPainter(BlendMode mode) {
        switch (mode) {
            case BlendMode::normal:
                return paintNormally<solid>;
            case BlendMode::darken:
                return paintBlended<blending::Darken, solid>;
            case BlendMode::multiply:
                return paintBlended<blending::Multiply, solid>;
            case BlendMode::colorBurn:
                return paintBlended<blending::ColorBurn, solid>;
            case BlendMode::lighten:
                return paintBlended<blending::Lighten, solid>;
            case BlendMode::screen:
                return paintBlended<blending::Screen, solid>;
            case BlendMode::colorDodge:
                return paintBlended<blending::ColorDodge, solid>;
            case BlendMode::overlay:
                return paintBlended<blending::Overlay, solid>;
            case BlendMode::softLight:
                return paintBlended<blending::SoftLight, solid>;
            case BlendMode::hardLight:
                return paintBlended<blending::HardLight, solid>;
            case BlendMode::difference:
                return paintBlended<blending::Difference, solid>;
            case BlendMode::exclusion:
                return paintBlended<blending::Exclusion, solid>;
            case BlendMode::hue:
                return paintWhole<BlendMode::hue, solid>;
            case BlendMode::saturation:
                return paintWhole<BlendMode::saturation, solid>;
            case BlendMode::color:
                return paintWhole<BlendMode::color, solid>;
            case BlendMode::luminosity:
                return paintWhole<BlendMode::luminosity, solid>;
            case BlendMode::sourceIn:
                return paintInside<solid>;
            case BlendMode::clear:
                return erase<solid>;
        }
        return paintNormally<solid>;
    }
    // `solid` must be true just when the source is a single pixel, or the painters would step past
    // its end.
    static RowPainter rowPainter(BlendMode mode, bool solid) {
        return solid ? rowPainter<true>(mode) : rowPainter<false>(mode);
    }

    // Rows of the extent from the top, without gaps, `size` numbers a pixel. The length fits the
    // extent, so both have to change together.
    SharedList<T> pixels;
};

// The template argument counts components without alpha. Callers must expect null, which is what
// Lab yields.
template <class T>
std::unique_ptr<PixelSheet> createSheet(ColorModel model) {
    switch (model) {
        case ColorModel::gray:
            return std::make_unique<TypedSheet<T, 1>>();
        case ColorModel::rgb:
            return std::make_unique<TypedSheet<T, 3>>();
        case ColorModel::cmyk:
            return std::make_unique<TypedSheet<T, 4>>();
        case ColorModel::lab:
            return nullptr;
    }
    return nullptr;
}

}  // namespace

std::unique_ptr<PixelSheet> PixelSheet::create(ColorModel model, BitmapContext::Depth depth) {
    return depth == BitmapContext::Depth::float32 ? createSheet<float>(model)
                                                  : createSheet<std::uint8_t>(model);
}

}  // namespace zerafin
