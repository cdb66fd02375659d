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

// A veil in front of a lit wall dims what the camera sees and the light that arrives there.
TEST(Instances, LetLightThroughWhereTheyWereMovedLast) {
  TestScene test(32, 32);
  ccl::Shader* veil = test.AddShader([](ccl::ShaderGraph& graph) {
    auto* transparent = graph.create_node<ccl::TransparentBsdfNode>();
    transparent->set("color", ccl::make_float3(0.5f));
    return transparent->output("BSDF");
  });
  test.AddWall(test.scene().default_surface);
  // From behind the camera.
  test.AddLight(ccl::LIGHT_DISTANT, ccl::transform_from_columns({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {0, 0, 0}),
                {1, 1, 1});
  const auto move = [](float x, float y, float z) {
    return ccl::transform_from_columns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {x, y, z});
  };
  // Out of sight, and so many that they get a search tree of their own.
  ccl::Mesh* opaque = test.AddSphere({50, 0, 0}, 0.3f, test.scene().default_surface);
  ccl::Mesh* sheer = test.AddSphere({0, 1, 50}, 0.3f, veil);
  for (int i = 0; i < 100; ++i) {
    test.Place(opaque, move(0, -i, 0));
    test.Place(sheer, move(0, -i, 0));
  }
  ccl::Object* dragged = test.Place(sheer, move(0, 0, 50));

  const auto brightness = [&] { return test.Render(4).Color(16, 16).x; };
  const float bare = brightness();
  EXPECT_GT(bare, 0.1f);
  for (const float x : {0.05f, -0.05f, 0.0f}) {
    dragged->set("tfm", move(x, 0, -50));
    dragged->tag_update(&test.scene());
    EXPECT_NEAR(brightness(), bare / 16, bare / 100) << "two surfaces on the way there and two on the way back";
  }
}

}  // namespace
