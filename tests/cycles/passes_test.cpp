// The information views: data of the first surface, without noise and without light.

#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "TestScene.h"

using ccl::float3;
using ccl::ShaderGraph;

namespace {

ccl::Shader* AddColored(TestScene& test, float3 color) {
  return test.AddShader([&](ShaderGraph& graph) {
    auto* surface = graph.create_node<ccl::PrincipledBsdfNode>();
    surface->set("base_color", color);
    return surface->output("BSDF");
  });
}

TEST(Passes, ShowWhatTheFirstSurfaceIs) {
  const float3 color{0.2f, 0.4f, 0.6f};
  // The wall stands at y = 2 and reaches from -2 to 2 in x and z, so the hit at (1, 2, 0.5) has u
  // = 3 / 4 and v = 2.5 / 4. The third value of the UV pass is 1 on a surface.
  const struct {
    int pass;
    float3 expected;
    float tolerance;
  } cases[] = {
      {ccl::PASS_POSITION, {1, 2, 0.5f}, 2e-3f},
      {ccl::PASS_NORMAL, {0, -1, 0}, 1e-3f},
      {ccl::PASS_UV, {0.75f, 0.625f, 1}, 1e-3f},
      {ccl::PASS_DENOISING_ALBEDO, color, 0.05f},
  };
  for (const auto& [pass, expected, tolerance] : cases) {
    TestScene test(1, 1);
    // At 0.01 degrees the pixel covers about 0.0004 of the wall, well within the tolerance for the
    // position.
    test.LookAt({0, 0, 0}, {1, 2, 0.5f}, 0.01f);
    test.AddWall(AddColored(test, color));
    test.scene().film->set("display_pass", pass);
    const float3 shown = test.Render(1).Color(0, 0);
    EXPECT_LT(ccl::len(shown - expected), tolerance)
        << "pass " << pass << " is " << shown.x << ", " << shown.y << ", " << shown.z;
  }
}

TEST(Passes, AlbedoShowsLampsAndTheSkyAsTheyAre) {
  TestScene test(1, 1);
  test.scene().film->set("display_pass", ccl::PASS_DENOISING_ALBEDO);
  test.SetBackground([](ShaderGraph& graph) { return Constant(graph, {0.25f, 0.5f, 1}); });
  EXPECT_LT(ccl::len(test.Render(1).Color(0, 0) - float3{0.25f, 0.5f, 1}), 1e-3f);
  // The wall is added after a render, and the next one has to take it up. Its red of 2 must come
  // through without being cut off at 1.
  test.AddWall(test.AddGlow([](ShaderGraph& graph) { return Constant(graph, {2, 1, 0}); }));
  EXPECT_LT(ccl::len(test.Render(1).Color(0, 0) - float3{2, 1, 0}), 1e-3f);
}

TEST(Passes, AmbientOcclusionIsTheShareOfFreeDirections) {
  // A floor beside an endless wall: half of all directions are free, by their cosine.
  const auto measure = [](float reach) {
    TestScene test(1, 1);
    ccl::Shader* dark = AddColored(test, {0.1f, 0.1f, 0.1f});
    test.AddQuad({-90, -90, 0}, {90, -90, 0}, {90, 90, 0}, {-90, 90, 0}, dark);
    test.AddQuad({-90, 0.1f, 0}, {90, 0.1f, 0}, {90, 0.1f, 90}, {-90, 0.1f, 90}, dark);
    test.LookAt({0, -1, 1}, {0, 0, 0}, 0.01f);
    test.scene().film->set("display_pass", ccl::PASS_AO);
    test.scene().integrator->set("ao_distance", reach);
    return test.Render(1024).Color(0, 0).x;
  };
  // The wall is 0.1 away. A reach of 50 meets it in nearly all directions on its side; one of 0.05
  // ends before it, so no ray hits and the result is exactly 1.
  EXPECT_NEAR(measure(50), 0.5f, 0.02f);
  EXPECT_EQ(measure(0.05f), 1);
}

TEST(Passes, AmbientOcclusionPassesHoles) {
  TestScene test(1, 1);
  test.AddQuad({-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}, AddColored(test, {0.1f, 0.1f, 0.1f}));
  // A leaf that covers the floor from edge to edge, cut out of it completely.
  test.AddQuad({-9, -9, 0.1f}, {9, -9, 0.1f}, {9, 9, 0.1f}, {-9, 9, 0.1f}, test.AddShader([](ShaderGraph& graph) {
    auto* hole = graph.create_node<ccl::TransparentBsdfNode>();
    hole->set("color", ccl::make_float3(1));
    return hole->output("BSDF");
  }));
  test.LookAt({0, -1, 1}, {0, 0, 0}, 0.01f);
  test.scene().film->set("display_pass", ccl::PASS_AO);
  // The leaf is 0.1 above the floor, far within this reach. If rays stopped at it, hardly a
  // direction would be free; a transparent colour of 1 lets them through undimmed, hence exactly
  // 1.
  test.scene().integrator->set("ao_distance", 50);
  EXPECT_EQ(test.Render(16).Color(0, 0).x, 1);
}

}  // namespace
