/*
 * Tabulates the length of a segment up to rising parameters, then turns distances back into
 * parameters. The constructor halves a curve until two halves measure the same as the whole,
 * adding the left half first so that the table stays sorted. The entry {0, 0} gives the first real
 * stretch a predecessor.
 */
#include "platform/path/stroke/ArcLength.h"

namespace zerafin {

ArcLength::ArcLength(const Segment& segment) : segment(segment), stretches{{0, 0}} {
    if (segment.isLine)
        stretches.push_back({1, norm(segment.end() - segment.start())});
    else
        add(0, 1, measure(0, 1), 0);
}

// Gauss and Legendre's rule with eight places.
double ArcLength::measure(double from, double to) const {
    constexpr struct {
        double place, weight;
    } rule[] = {{0.1834346424956498, 0.3626837833783620},
                {0.5255324099163290, 0.3137066458778873},
                {0.7966664774136267, 0.2223810344533745},
                {0.9602898564975363, 0.1012285362903763}};
    const double middle = (from + to) / 2, half = (to - from) / 2;
    double sum = 0;
    for (const auto& [place, weight] : rule)
        sum += weight * (norm(segment.derivative(middle - half * place)) +
                         norm(segment.derivative(middle + half * place)));
    return sum * half;
}

void ArcLength::add(double from, double to, double estimate, int depth) {
    const double middle = (from + to) / 2, first = measure(from, middle),
                 second = measure(middle, to);
    // A NaN or zero estimate ends the halving as well, and the depth limit bounds it at cusps.
    if (depth == 16 || !(std::abs(first + second - estimate) > 1e-10 * estimate)) {
        stretches.push_back({middle, total() + first});
        stretches.push_back({to, total() + second});
    } else {
        add(from, middle, first, depth + 1);
        add(middle, to, second, depth + 1);
    }
}

double ArcLength::parameterAt(double distance) const {
    // The search leaves out the first entry, so that std::prev is valid, and the last, so that a
    // distance beyond the total still finds a stretch.
    const auto end =
        std::lower_bound(stretches.begin() + 1, stretches.end() - 1, distance,
                         [](const Stretch& stretch, double d) { return stretch.distance < d; });
    const Stretch start = *std::prev(end);
    const double stretchLength = end->distance - start.distance;
    if (!(stretchLength > 0)) return end->to;
    const double wanted = std::clamp(distance - start.distance, 0.0, stretchLength);
    double low = start.to, high = end->to, t = low + (high - low) * wanted / stretchLength;
    if (segment.isLine) return t;
    for (int round = 0; round < 40; round++) {
        const double excess = measure(start.to, t) - wanted;
        if (std::abs(excess) <= 1e-12 * total()) break;
        (excess > 0 ? high : low) = t;
        // Newton's step, as length grows with t at the rate of the speed. Where the speed is zero
        // the result isn't finite, fails the comparison below, and the bracket is halved instead.
        const double next = t - excess / norm(segment.derivative(t));
        t = next > low && next < high ? next : (low + high) / 2;
    }
    return t;
}

}  // namespace zerafin
