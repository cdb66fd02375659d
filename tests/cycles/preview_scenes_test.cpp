// Scenes like those that the product renders previews in.

#include <gtest/gtest.h>

#include <cmath>

#include "TestScene.h"

using ccl::float3;
using ccl::ShaderGraph;

namespace {

TEST(PreviewScenes, StudioReflectsInAMetalSphereAndStaysTransparent) {
  // A bright window at the upper left, behind the camera, in a picture of all directions with the top row first.
  const float3 window = ccl::normalize({-0.62f, -0.55f, 0.56f});
  constexpr int kWidth = 256, kHeight = 128;
  std::vector<float> pixels;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      // Turns a pixel's middle into its direction: row 0 is close to +90 degrees, and the azimuth
      // falls from 180 to -180 degrees as x grows, with +x in the middle.
      const float elevation = ccl::kPi * (0.5f - (y + 0.5f) / kHeight);
      const float azimuth = 2 * ccl::kPi * (0.5f - (x + 0.5f) / kWidth);
      const float3 direction{std::cos(elevation) * std::cos(azimuth), std::cos(elevation) * std::sin(azimuth),
                             std::sin(elevation)};
      // 0.99 is the cosine of about 8 degrees, which is the window's angular radius.
      const float value = ccl::dot(direction, window) > 0.99f ? 20.0f : 0.1f;
      pixels.insert(pixels.end(), {value, value, value, 1});
    }
  }
  TestScene test(64, 64);
  const ccl::ImageHandle image = AddImage(test, kWidth, 4, pixels);
  test.SetBackground([&](ShaderGraph& graph) {
    auto* mapping = graph.create_node<ccl::MappingNode>();
    auto* texture = graph.create_node<ccl::EnvironmentTextureNode>();
    texture->handle = image;
    mapping->set("scale", ccl::make_float3(1, 1, -1));
    graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("Generated"), mapping->input("Vector"));
    graph.connect(mapping->output("Vector"), texture->input("Vector"));
    return texture->output("Color");
  });
  // Hides the background from the camera, which leaves alpha 0 beside the sphere, while
  // reflections still find it.
  test.scene().background->set("transparent", true);
  test.AddSphere({0, 0, 0}, 0.5f, test.AddShader([](ShaderGraph& graph) {
    auto* metal = graph.create_node<ccl::MetallicBsdfNode>();
    metal->set("color", ccl::make_float3(1));
    metal->set("edge_tint", ccl::make_float3(1));
    metal->set("roughness", 0);
    return metal->output("BSDF");
  }));
  // Half the picture spans tan(9.03 degrees) = 0.159 and the sphere's edge appears at 0.153, so
  // the sphere's radius is about 31 of the 32 pixels.
  test.LookAt({0, -3.3f, 0}, {0, 0, 0}, 18.0514f);

  const Picture picture = test.Render(16);

  EXPECT_EQ(picture.At(0, 0).w, 0);
  EXPECT_NEAR(picture.At(32, 32).w, 1, 1e-3f);
  // The middle reflects straight back towards the camera's side, well away from the window, and a
  // colour of 1 doesn't dim the 0.1 found there.
  EXPECT_NEAR(picture.Color(32, 32).x, 0.1f, 0.01f);

  // The window shows where the normal halves the angle between it and the eye.
  float3 center;
  float total = 0;
  for (int y = 0; y < 64; ++y) {
    for (int x = 0; x < 64; ++x) {
      const float light = picture.Color(x, y).x > 5 ? 1.0f : 0.0f;
      center += float3{x + 0.5f, y + 0.5f, 0} * light;
      total += light;
    }
  }
  // Without a bright pixel the divisions below would be by zero.
  ASSERT_GT(total, 0);
  const float3 normal = ccl::normalize(window + float3{0, -1, 0});
  // The normal is about (-0.35, -0.88, 0.32), so the highlight is expected near x = 32 - 10.9 =
  // 21.1 and y = 32 + 9.9 = 41.9, where y counts upwards. The tolerance leaves room for the eye's
  // direction, which varies a little across the sphere.
  EXPECT_NEAR(center.x / total, 32 + 31 * normal.x, 1.5f);
  EXPECT_NEAR(center.y / total, 32 + 31 * normal.z, 1.5f);
}

TEST(PreviewScenes, GlowingSphereLightsItsRoom) {
  TestScene test(1, 1);
  test.AddSphere({0, 0, 0}, 0.5f, test.AddShader([](ShaderGraph& graph) {
    auto* surface = graph.create_node<ccl::PrincipledBsdfNode>();
    auto* strength = graph.create_node<ccl::MixFloatNode>();
    strength->set("a", 1.5f);
    // Black and with an IOR of 1 the surface reflects nothing, so the camera sees its emission
    // alone.
    surface->set("base_color", ccl::make_float3(0));
    surface->set("IOR", 1);
    // The factor is 0 on the outside, which picks "a", a strength of 1.5.
    graph.connect(graph.create_node<ccl::GeometryNode>()->output("Backfacing"), strength->input("Factor"));
    graph.connect(strength->output("Result"), surface->input("Emission Strength"));
    return surface->output("BSDF");
  }));
  test.AddQuad({-8, -8, -2}, {8, -8, -2}, {8, 8, -2}, {-8, 8, -2}, test.scene().default_surface);

  test.LookAt({0, -3.6f, 0}, {0, 0, 0}, 0.1f);
  EXPECT_NEAR(test.Render(1).Color(0, 0).x, 1.5f, 1e-3f);

  // Below a sphere of radius r at a distance d the irradiance is pi L (r / d)^2.
  test.LookAt({0, -3.6f, -1.5f}, {0, 0, -2}, 0.1f);
  // A floor that reflects 0.8 sends back 0.8 / pi of the irradiance, so pi drops out: 0.8 * 1.5 /
  // 16 = 0.075.
  EXPECT_NEAR(test.Render(1024).Color(0, 0).x, 0.8f * 1.5f * ccl::sqr(0.5f / 2), 3e-3f);
}

TEST(PreviewScenes, WaterTintsTheGroundByItsDepth) {
  constexpr float kTint = 0.5f, kDepth = 2;
  TestScene test(1, 1);
  test.AddQuad({-9, -9, -kDepth}, {9, -9, -kDepth}, {9, 9, -kDepth}, {-9, 9, -kDepth}, test.scene().default_surface);
  test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}, test.AddShader([](ShaderGraph& graph) {
    // Camera rays see the refracted ground, light on its way up or down is absorbed by the way below the surface.
    auto* refraction = graph.create_node<ccl::RefractionBsdfNode>();
    refraction->set("color", ccl::make_float3(1));
    refraction->set("IOR", 1.33f);
    auto* path = graph.create_node<ccl::LightPathNode>();
    auto* separate = graph.create_node<ccl::SeparateXYZNode>();
    auto* is_below = graph.create_node<ccl::MathNode>();
    auto* length = graph.create_node<ccl::MathNode>();
    auto* absorption = graph.create_node<ccl::GammaNode>();
    auto* transparent = graph.create_node<ccl::TransparentBsdfNode>();
    auto* mix = graph.create_node<ccl::MixClosureNode>();
    is_below->set("math_type", ccl::MATH_LESS_THAN);
    is_below->set("value2", 0);
    length->set("math_type", ccl::MATH_MULTIPLY);
    absorption->set("color", ccl::make_float3(kTint));
    // Incoming points back to where the ray came from, so its z is negative for rays that arrive
    // from the ground.
    graph.connect(graph.create_node<ccl::GeometryNode>()->output("Incoming"), separate->input("Vector"));
    graph.connect(separate->output("Z"), is_below->input("Value1"));
    graph.connect(is_below->output("Value"), length->input("Value1"));
    graph.connect(path->output("Ray Length"), length->input("Value2"));
    // From below the exponent is 1 * length, so two metres give 0.5 ^ 2 = 0.25. From above it is 0
    // * length, and 0.5 ^ 0 = 1 leaves the light as it is.
    graph.connect(length->output("Value"), absorption->input("Gamma"));
    graph.connect(absorption->output("Color"), transparent->input("Color"));
    // A factor of 1 picks the second closure, so camera rays refract and skip the absorption. The
    // tint therefore enters once, with the light that reaches the ground, and not again on the way
    // to the eye.
    graph.connect(path->output("Is Camera Ray"), mix->input("Fac"));
    graph.connect(transparent->output("BSDF"), mix->input("Closure1"));
    graph.connect(refraction->output("BSDF"), mix->input("Closure2"));
    return mix->output("Closure");
  }));
  // 0.8 of the strength arrives, which makes the irradiance pi. The ground's 0.8 turns that into a
  // radiance of 0.8, and the tint of 0.25 into 0.2.
  test.AddLight(ccl::LIGHT_DISTANT, {}, ccl::make_float3(ccl::kPi / 0.8f));
  test.LookAt({1, 0, 5}, {1, 0, 0}, 0.1f);  // away from where two triangles meet

  // Light falls straight down on the white ground, two metres through the water.
  EXPECT_NEAR(test.Render(16).Color(0, 0).x, 0.8f * std::pow(kTint, kDepth), 5e-3f);
}

}  // namespace
