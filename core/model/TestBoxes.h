/*
 * Compares boxes as stored, within 1e-9 a field; a mirrored box doesn't match its upright twin.
 */
#pragma once

#include <gtest/gtest.h>

#include "platform/base/Geometry.h"

namespace zerafin::test {

inline void expectNear(const Rect& a, const Rect& b) {
    EXPECT_NEAR(a.x, b.x, 1e-9);
    EXPECT_NEAR(a.y, b.y, 1e-9);
    EXPECT_NEAR(a.width, b.width, 1e-9);
    EXPECT_NEAR(a.height, b.height, 1e-9);
}

}  // namespace zerafin::test
