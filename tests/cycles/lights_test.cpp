// How much light arrives, by the formula for each kind of light.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>

#include "TestScene.h"

using ccl::float3;
using ccl::kPi;

namespace {

// Points the light's -z at the floor from a height, or its +z for distant lights.
ccl::Transform Above(float height) {
  return ccl::transform_from_columns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, height});
}

// The irradiance on a floor at z = 0, seen through its diffuse reflection.
float MeasureIrradiance(TestScene& test, float3 place, int samples = 256) {
  test.AddQuad({-50, -50, 0}, {50, -50, 0}, {50, 50, 0}, {-50, 50, 0}, test.AddShader([](ccl::ShaderGraph& graph) {
    auto* white = graph.create_node<ccl::DiffuseBsdfNode>();
    white->set("color", ccl::make_float3(1));
    return white->output("BSDF");
  }));
  // From below the light, so that it doesn't stand in the way.
  test.LookAt(place + float3{0, -1, 0.3f}, place, 0.05f);
  return test.Render(samples).Mean().x * kPi;
}

TEST(Lights, IrradianceFollowsItsFormula) {
  constexpr float kPower = 10, kEmitted = 0.8f * kPower, kHeight = 2;
  using Sockets = std::function<void(ccl::Light&)>;
  const float3 below{0, 0, 0}, aside{2, 0, 0};
  const float intensity = kEmitted / (4 * kPi);
  const float slanted = intensity / 8 * std::sqrt(0.5f);  // 45 degrees aside

  const struct {
    const char* description;
    int type;
    Sockets set;
    float3 place;
    float expected;
  } cases[] = {
      {"sun", ccl::LIGHT_DISTANT, [](ccl::Light&) {}, below, kEmitted},
      {"sun of ten degrees", ccl::LIGHT_DISTANT, [](ccl::Light& light) { light.set("angle", kPi / 18); }, below,
       kEmitted},
      {"point", ccl::LIGHT_POINT, [](ccl::Light&) {}, below, intensity / 4},
      {"point, aside", ccl::LIGHT_POINT, [](ccl::Light&) {}, aside, slanted},
      {"point with a radius", ccl::LIGHT_POINT, [](ccl::Light& light) { light.set("size", 0.2f); }, below,
       intensity / 4},
      {"spot, inside its cone", ccl::LIGHT_SPOT, [](ccl::Light& light) { light.set("spot_angle", kPi / 3); }, below,
       intensity / 4},
      {"spot, outside", ccl::LIGHT_SPOT, [](ccl::Light& light) { light.set("spot_angle", kPi / 3); }, aside, 0},
      {"spot, in its smooth edge", ccl::LIGHT_SPOT,
       [](ccl::Light& light) {
         // A cone of 60 degrees to each side: (cos 45 - cos 60) / (1 - cos 60) = 0.4142.
         light.set("spot_angle", kPi * 2 / 3);
         light.set("spot_smooth", 1);
       },
       aside, slanted * 0.4142f * 0.4142f * (3 - 2 * 0.4142f)},
      // A small square of 0.1 by 0.1: radiance e P / (4 A), so the irradiance is e P / (4 d^2).
      {"small area", ccl::LIGHT_AREA,
       [](ccl::Light& light) {
         light.set("size", 1);
         light.set("sizeu", 0.1f);
         light.set("sizev", 0.1f);
       },
       below, kEmitted / 16},
      {"small area, aside", ccl::LIGHT_AREA,
       [](ccl::Light& light) {
         light.set("size", 1);
         light.set("sizeu", 0.1f);
         light.set("sizev", 0.1f);
       },
       aside, kEmitted / 4 / 8 * 0.5f},
      {"small ellipse that isn't normalised", ccl::LIGHT_AREA,
       [](ccl::Light& light) {
         light.set("size", 1);
         light.set("sizeu", 0.1f);
         light.set("sizev", 0.2f);
         light.set("ellipse", true);
         light.set("normalize", false);
       },
       below, kEmitted / 4 * (kPi / 4 * 0.1f * 0.2f) / 4},
      // Half the spread h is 60 degrees: (tan h - tan 45) / (tan h - h).
      {"area with less spread", ccl::LIGHT_AREA,
       [](ccl::Light& light) {
         light.set("size", 1);
         light.set("sizeu", 0.1f);
         light.set("sizev", 0.1f);
         light.set("spread", kPi * 2 / 3);
       },
       aside, kEmitted / 4 / 8 * 0.5f * 0.73205f / (1.73205f - kPi / 3)},
  };
  for (const auto& [description, type, set, place, expected] : cases) {
    TestScene test(1, 1);
    set(*test.AddLight(type, Above(kHeight), ccl::make_float3(kPower)));
    EXPECT_NEAR(MeasureIrradiance(test, place), expected, 0.02f * std::max(expected, 0.05f)) << description;
  }
}

TEST(Lights, ShiningMeshesLightTheirSurroundingsAsTheirTextureSays) {
  // Corners of parallelograms above the floor, which face it and get brighter with u.
  const struct {
    const char* description;
    float3 a, b, c, d;
  } cases[] = {
      {"near rectangle", {-1, -0.2f, 0.5f}, {-1, 0.2f, 0.5f}, {1, 0.2f, 0.5f}, {1, -0.2f, 0.5f}},
      {"near rectangle from another corner", {-1, 0.2f, 0.5f}, {1, 0.2f, 0.5f}, {1, -0.2f, 0.5f}, {-1, -0.2f, 0.5f}},
      {"far rectangle", {-1, 0.5f, 4}, {1, 0.5f, 4}, {1, -0.5f, 4}, {-1, -0.5f, 4}},
      {"two triangles", {-1, 0.2f, 0.5f}, {0.5f, 0.2f, 0.5f}, {1, -0.2f, 0.5f}, {-0.5f, -0.2f, 0.5f}},
  };
  const float3 place{0.6f, 0.1f, 0};
  for (const auto& [description, a, b, c, d] : cases) {
    constexpr int kSteps = 200;
    float expected = 0;
    for (int i = 0; i < kSteps * kSteps; ++i) {
      const float u = (i % kSteps + 0.5f) / kSteps, v = (i / kSteps + 0.5f) / kSteps;
      const float3 offset = a + (b - a) * u + (c - b) * v - place;
      const float area = len(cross(b - a, c - b)) / (kSteps * kSteps);
      expected += u * area * ccl::sqr(offset.z) / ccl::sqr(ccl::len_squared(offset));
    }

    TestScene test(1, 1);
    test.AddQuad(a, b, c, d, test.AddGlow([](ccl::ShaderGraph& graph) {
      auto* separate = graph.create_node<ccl::SeparateXYZNode>();
      graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("UV"), separate->input("Vector"));
      return separate->output("X");
    }));
    EXPECT_NEAR(MeasureIrradiance(test, place, 1024), expected, 0.02f * expected) << description;
  }
}

TEST(Lights, AShiningPanelDoesNotShadeWhatIsJustBehindIt) {
  // Far from the origin, where rays begin furthest from their surface. The floor is seen from the side, in the gap.
  constexpr float kGap = 0.05f, kHalf = 0.1f;
  const float3 place{40, 0, 0};
  TestScene test(1, 1);
  test.AddQuad(place + float3{-kHalf, -kHalf, kGap}, place + float3{-kHalf, kHalf, kGap},
               place + float3{kHalf, kHalf, kGap}, place + float3{kHalf, -kHalf, kGap},
               test.AddGlow([](ccl::ShaderGraph& graph) { return Constant(graph, ccl::make_float3(1)); }));
  const float sine = kHalf / std::hypot(kHalf, kGap), expected = 4 * sine * std::atan(sine);
  EXPECT_NEAR(MeasureIrradiance(test, place), expected, 0.02f * expected);
}

// A quad of the default surface that also shines, on its front or on both sides.
void AddShiningQuad(TestScene& test, float3 middle, float3 x, float3 y, float strength, bool is_two_sided) {
  ccl::Shader* glow = test.AddShader([&](ccl::ShaderGraph& graph) {
    auto* surface = graph.create_node<ccl::PrincipledBsdfNode>();
    auto* sides = graph.create_node<ccl::MixFloatNode>();
    sides->set("a", strength);
    sides->set("b", is_two_sided ? strength : 0);
    graph.connect(graph.create_node<ccl::GeometryNode>()->output("Backfacing"), sides->input("Factor"));
    graph.connect(sides->output("Result"), surface->input("Emission Strength"));
    return surface->output("BSDF");
  });
  test.AddQuad(middle - x - y, middle + x - y, middle + x + y, middle - x + y, glow);
}

TEST(Lights, AShiningFaceDoesNotLightItself) {
  // Turned and away from the origin, so that no place on it lies exactly in its plane.
  const float3 middle{1.7f, 2.3f, 0.9f}, front = ccl::normalize(float3{0.3f, -0.8f, 0.4f});
  const float3 x = ccl::normalize(cross(front, {0.1f, 0.2f, 1})), y = cross(front, x);
  for (const float distance : {1.0f, 50.0f}) {
    for (const bool from_behind : {false, true}) {
      TestScene test(16, 16);
      AddShiningQuad(test, middle, x, y, 30, false);
      test.LookAt(middle + front * (from_behind ? -distance : distance), middle, 60 / distance);
      for (const ccl::float4& pixel : test.Render(8).pixels) {
        ASSERT_FLOAT_EQ(pixel.x, from_behind ? 0 : 30) << (from_behind ? "behind" : "in front") << " from " << distance;
      }
    }
  }
}

TEST(Lights, APanelIsNoBrighterForTheFloorThanItsEmission) {
  constexpr float kHeight = 0.5f, kHalf = 0.4f;
  TestScene test(1, 1);
  test.scene().integrator->set("max_bounce", 1);  // what the floor sends back to the panel stays out
  AddShiningQuad(test, {0, 0, kHeight}, {kHalf, 0, 0}, {0, kHalf, 0}, 1, true);
  const float sine = kHalf / std::hypot(kHalf, kHeight), expected = 4 * sine * std::atan(sine);
  EXPECT_NEAR(MeasureIrradiance(test, {0, 0, 0}, 1024), expected, 0.01f * expected);
}

TEST(Lights, ShiningBodiesLightLikeTheirOutside) {
  constexpr float kRadius = 0.3f, kHeight = 2;
  TestScene test(1, 1);
  test.AddSphere({0, 0, kHeight}, kRadius,
                 test.AddGlow([](ccl::ShaderGraph& graph) { return Constant(graph, ccl::make_float3(10)); }));
  const float expected = 10 * kPi * ccl::sqr(kRadius / kHeight);
  EXPECT_NEAR(MeasureIrradiance(test, {0, 0, 0}, 1024), expected, 0.01f * expected);
}

TEST(Lights, ObjectScaleCountsInTheSizeOfAreaLights) {
  TestScene test(1, 1);
  auto* light = test.AddLight(ccl::LIGHT_AREA, ccl::transform_from_columns({2, 0, 0}, {0, 3, 0}, {0, 0, 1}, {0, 0, 2}),
                              {10, 10, 10});
  light->set("size", 1);
  light->set("sizeu", 0.05f);
  light->set("sizev", 0.05f);
  light->set("normalize", false);
  EXPECT_NEAR(MeasureIrradiance(test, {0, 0, 0}), 8 / 4.0f * (0.1f * 0.15f) / 4, 2e-4f);
}

TEST(Lights, ShowInReflectionsButNotToTheCamera) {
  TestScene test(1, 1);
  auto* light = test.AddLight(ccl::LIGHT_AREA, ccl::transform_from_columns({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {0, 1, 0}),
                              {10, 10, 10});
  light->set("size", 1);
  light->set("normalize", false);
  // It shines along +y, onto a mirror behind it that the camera sees through it.
  test.AddWall(test.AddShader([](ccl::ShaderGraph& graph) {
    auto* mirror = graph.create_node<ccl::GlossyBsdfNode>();
    mirror->set("color", ccl::make_float3(1));
    mirror->set("roughness", 0);
    return mirror->output("BSDF");
  }));
  test.LookAt({0, 0, 0}, {0, 1, 0}, 1);
  EXPECT_NEAR(test.Render(64).Mean().x, 2, 0.03f);
}

// Twenty even lamps stand around, of which none must be taken for more than the narrow one.
TEST(Lights, NarrowProfilesShineAsTheirTableSays) {
  const struct {
    const char* description;
    std::string vertical, candela;
    float angle_degrees;  // from the lamp's axis to the place
    float expected_candela;
  } cases[] = {
      {"dark from ten degrees on", "0 5 10 90", "5000 5000 0 0", 0, 5000},
      {"with light beside the beam", "0 8 12 90", "5000 5000 100 100", 0, 5000},
      {"beside the beam", "0 8 12 90", "5000 5000 100 100", 30, 100},
      {"to the side", "0 35 45 55 90", "0 0 5000 0 0", 45, 5000},
  };
  for (const auto& [description, vertical, candela, angle_degrees, expected_candela] : cases) {
    constexpr float kHeight = 3, kEvenPower = 10;
    const float angle = angle_degrees * kPi / 180;
    const auto count = static_cast<int>(std::ranges::count(vertical, ' ')) + 1;

    TestScene test(1, 1);
    float expected = expected_candela / 177.83f * ccl::sqr(std::cos(angle) / kHeight) * std::cos(angle);
    for (int i = 0; i < 20; ++i) {
      test.AddLight(ccl::LIGHT_POINT, Above(kHeight), ccl::make_float3(kEvenPower));
      expected += 0.8f * kEvenPower / (4 * kPi) / ccl::sqr(kHeight);
    }
    auto* lamp = test.AddLight(
        ccl::LIGHT_POINT,
        ccl::transform_from_columns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {-kHeight * std::tan(angle), 0, kHeight}),
        ccl::make_float3(1));
    lamp->set("used_shaders", ccl::array<ccl::Shader*>{test.AddGlow([&](ccl::ShaderGraph& graph) {
                auto* profile = graph.create_node<ccl::IESLightNode>();
                profile->set("ies", "TILT=NONE\n1 1000 1 " + std::to_string(count) + " 1 1 1 0 0 0 1 1 50\n" +
                                        vertical + "\n0\n" + candela + "\n");
                return profile->output("Fac");
              })});
    EXPECT_NEAR(MeasureIrradiance(test, {0, 0, 0}, 64), expected, 0.03f * expected) << description;
  }
}

TEST(Lights, ALitWindowInADarkFacadeIsALight) {
  // One pixel of 129 x 129 shines. Only direct light counts, so nothing finds it by chance.
  constexpr int kSize = 129;
  constexpr float kHalf = 5, kHeight = 6;
  std::vector<float> pixels(kSize * kSize);
  pixels[kSize * kSize / 2] = 1e5f;
  TestScene test(1, 1);
  test.scene().integrator->set("max_bounce", 0);
  test.AddQuad({-kHalf, -kHalf, kHeight}, {-kHalf, kHalf, kHeight}, {kHalf, kHalf, kHeight}, {kHalf, -kHalf, kHeight},
               test.AddGlow([&](ccl::ShaderGraph& graph) {
                 auto* image = graph.create_node<ccl::ImageTextureNode>();
                 image->handle = AddImage(test, kSize, 1, pixels);
                 return image->output("Color");
               }));
  // Between pixels the image fades, which leaves a pixel's worth of light.
  const float expected = 1e5f * ccl::sqr(2 * kHalf / kSize) / ccl::sqr(kHeight);
  EXPECT_NEAR(MeasureIrradiance(test, {0, 0, 0}, 1 << 16), expected, 0.05f * expected);
}

TEST(Lights, ManyDimOnesDontHideAnother) {
  // A thousand lamps far away, and one close by that gives nearly all of the light.
  TestScene test(1, 1);
  for (int i = 0; i < 1000; ++i) {
    const ccl::Transform far_away{{1, 0, 0, -40 + static_cast<float>(i % 40) * 2}, {0, 1, 0, 30}, {0, 0, 1, 5}};
    test.AddLight(ccl::LIGHT_POINT, far_away, {1, 1, 1});
  }
  test.AddLight(ccl::LIGHT_POINT, Above(1), {100, 100, 100});
  const float expected = 80 / (4 * kPi);
  EXPECT_NEAR(MeasureIrradiance(test, {0, 0, 0}, 64), expected, 0.05f * expected);
}

TEST(Lights, ClampScalesBrightContributionsDown) {
  TestScene test(1, 1);
  test.SetBackground([](ccl::ShaderGraph& graph) { return Constant(graph, {6, 3, 0}); });
  test.scene().integrator->set("sample_clamp_direct", 1);
  const float3 color = test.Render(4).Color(0, 0);
  EXPECT_LT(ccl::len(color - float3{2, 1, 0}), 5e-3f) << color.x << ", " << color.y << ", " << color.z;
}

}  // namespace
