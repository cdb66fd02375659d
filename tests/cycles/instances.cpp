#include <gtest/gtest.h>

#include "TestScene.h"

namespace {

// Moves the sphere, which is made behind the camera, to a place.
ccl::Transform At(float x, float y) {
  return ccl::transform_from_columns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {x, y + 3, 0});
}

// Objects that are dragged about are searched apart from the others: nothing may stay behind or go missing.
TEST(Instances, ShowWhereTheyWereMovedLast) {
  TestScene test(32, 32);
  ccl::Shader* glow = test.AddGlow([](ccl::ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
  ccl::Mesh* sphere = test.AddSphere({0, -3, 0}, 0.3f, glow);
  // Out of sight, and so many that they get a search tree of their own.
  for (int i = 0; i < 2000; ++i) test.Place(sphere, At(0, -5.0f - i));
  ccl::Object* dragged = test.Place(sphere, At(0, 2));

  const auto brightness = [&](float x) {
    const int column = static_cast<int>(16 + 16 * x / 2);
    return test.Render(4).Color(column, 16).x;
  };
  EXPECT_FLOAT_EQ(brightness(0), 1);
  for (const float x : {1.0f, -1.0f, 0.5f}) {
    dragged->set("tfm", At(x, 2));
    dragged->tag_update(&test.scene());
    EXPECT_FLOAT_EQ(brightness(x), 1) << "moved to " << x;
    EXPECT_EQ(brightness(-x), 0) << "left behind at " << -x;
  }
}

}  // namespace
