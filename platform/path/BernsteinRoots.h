#pragma once

#include <algorithm>
#include <cstddef>

namespace zerafin {

namespace detail {

template <std::size_t N, class Visitor>
void visitBernsteinRoots(const double (&c)[N], double from, double to, Visitor& visit) {
    int changes = 0;
    for (std::size_t i = 1; i < N; i++) changes += (c[i - 1] < 0) != (c[i] < 0);
    if (changes == 0) return;
    const double middle = (from + to) / 2;
    if (to - from < 1e-15 || middle == from || middle == to) {
        if ((c[0] < 0) != (c[N - 1] < 0)) visit(middle);
        return;
    }

    double left[N], right[N];
    std::copy(c, c + N, right);
    for (std::size_t i = 0; i < N; i++) {
        left[i] = right[0];
        for (std::size_t k = 0; k + 1 < N - i; k++) right[k] = (right[k] + right[k + 1]) / 2;
    }
    if (changes == 1) {
        // One root: the sign at the middle tells its half.
        if ((left[N - 1] < 0) == (c[0] < 0))
            visitBernsteinRoots(right, middle, to, visit);
        else
            visitBernsteinRoots(left, from, middle, visit);
        return;
    }
    visitBernsteinRoots(left, from, middle, visit);
    visitBernsteinRoots(right, middle, to, visit);
}

}  // namespace detail

// Calls visit(t), in ascending order, for the places in [0, 1] where a polynomial, given by its
// Bernstein coefficients, becomes negative or ceases to be so.
template <std::size_t N, class Visitor>
void forEachBernsteinRoot(const double (&coefficients)[N], Visitor visit) {
    detail::visitBernsteinRoots(coefficients, 0, 1, visit);
}

}  // namespace zerafin
