/*
 * Renders one pixel that sees nothing but a constant background and expects exactly that colour,
 * with a fourth channel of one.
 */
#include "session/session.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "TestScene.h"

using ccl::float3;

namespace {

TEST(Session, RendersASinglePixel) {
  TestScene test(1, 1);
  test.SetBackground([](auto& graph) { return Constant(graph, {0.25f, 0.5f, 2}); });

  const Picture picture = test.Render(3);

  EXPECT_EQ(picture.Color(0, 0), (float3{0.25f, 0.5f, 2}));
  EXPECT_EQ(picture.At(0, 0).w, 1);
}

}  // namespace
