/*
 * Times the filling of one list of pseudo-random shapes, first with cairo called directly and then
 * through BitmapContext, on RGB and CMYK boards with normal and multiply blending. shapes() builds
 * the list once and both benchmark functions walk through it, so they fill the same geometry with
 * the even-odd rule. Each iteration creates its surface or context afresh, so the cost of making
 * and freeing the pixels is measured too.
 */
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <random>

#include "platform/draw/BitmapContext.h"

// 20,000 shapes on 2000 × 2000 pixels. Compare our own drawing with that of the scan converter's
// library, which is the least it can take, and blended boards with the plain one.
namespace zerafin {
namespace {

constexpr int side = 2000;

struct Shape {
    Path path;
    double red, green, blue;
};

const std::vector<Shape>& shapes() {
    static const std::vector<Shape> all = [] {
        std::mt19937 random(1);
        std::uniform_real_distribution<> unit;
        std::vector<Shape> result;
        for (int i = 0; i < 20'000; i++) {
            // Sizes run from 10 to 100 pixels and corners lie anywhere on the board, so shapes
            // near an edge can reach beyond it.
            const double size = 10 + 90 * unit(random);
            const Point corner{side * unit(random), side * unit(random)};
            PathBuilder path;
            if (i % 3 == 0) {
                path.append(Path::ellipse({corner.x, corner.y, size, size * 0.7}));
            } else {
                path.move(corner);
                // Draws 2 to 6 lines, so 3 to 7 corners with the first: i = 4 gives 2 + 4 = 6
                // lines.
                for (int k = 0; k < 2 + i % 5; k++)
                    path.line(corner + Point{size * unit(random), size * unit(random)});
                path.close();
            }
            // Items in braces are evaluated from left to right, which fixes the order of draws
            // from the generator; arguments in parentheses would leave it to the compiler.
            result.push_back({path.build(), unit(random), unit(random), unit(random)});
        }
        return result;
    }();
    return all;
}

void drawWithCairoAlone(benchmark::State& state) {
    for (auto _ : state) {
        cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, side, side);
        cairo_t* context = cairo_create(surface);
        cairo_set_fill_rule(context, CAIRO_FILL_RULE_EVEN_ODD);
        for (const Shape& shape : shapes()) {
            for (const PathElement& element : shape.path.elements()) {
                const Point(&p)[3] = element.points;
                switch (element.kind) {
                    case PathElement::move:
                        cairo_move_to(context, p[0].x, p[0].y);
                        break;
                    case PathElement::line:
                        cairo_line_to(context, p[0].x, p[0].y);
                        break;
                    case PathElement::close:
                        cairo_close_path(context);
                        break;
                    default:
                        cairo_curve_to(context, p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y);
                }
            }
            cairo_set_source_rgb(context, shape.red, shape.green, shape.blue);
            // Filling also empties cairo's current path, so the next shape starts anew.
            cairo_fill(context);
        }
        cairo_destroy(context);
        cairo_surface_destroy(surface);
    }
}
BENCHMARK(drawWithCairoAlone)->Unit(benchmark::kMillisecond);

void draw(benchmark::State& state, const ColorSpace& space, BlendMode mode) {
    for (auto _ : state) {
        const auto context = BitmapContext::create(side, side, space);
        // Set once for all shapes: inside a layer blending is normal, and this mode applies when
        // the layer ends.
        context->setBlendMode(mode);
        for (const Shape& shape : shapes()) {
            // As artwork is drawn: blended objects are layers.
            if (mode != BlendMode::normal) context->beginLayer();
            context->setFillColor({space, {shape.red, shape.green, shape.blue}});
            context->fill(shape.path, FillRule::evenOdd);
            if (mode != BlendMode::normal) context->endLayer();
        }
    }
}
BENCHMARK_CAPTURE(draw, plain, ColorSpace::sRGB(), BlendMode::normal)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(draw, multiplied, ColorSpace::sRGB(), BlendMode::multiply)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(draw, inks, ColorSpace::genericCMYK(), BlendMode::normal)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(draw, multipliedInks, ColorSpace::genericCMYK(), BlendMode::multiply)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zerafin

BENCHMARK_MAIN();
