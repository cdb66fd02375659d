// Graphs as the product builds them for its materials, and what light does on them.

#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "TestScene.h"
#include "scene/vertex_normals.h"

using ccl::float3;
using ccl::ShaderGraph;
using ccl::ShaderOutput;

namespace {

ShaderOutput* Emit(ShaderGraph& graph, float3 color) {
  auto* emission = graph.create_node<ccl::EmissionNode>();
  emission->set("color", color);
  emission->set("strength", 1);
  return emission->first_output();
}

// A factor of 0 shows closure1 and a factor of 1 closure2, so callers that pass an opacity put the
// transparent closure first. Without a factor the node keeps its own default.
ShaderOutput* Mix(ShaderGraph& graph, ShaderOutput* factor, ShaderOutput* closure1, ShaderOutput* closure2) {
  auto* mix = graph.create_node<ccl::MixClosureNode>();
  if (factor) graph.connect(factor, mix->input("Fac"));
  graph.connect(closure1, mix->input("Closure1"));
  graph.connect(closure2, mix->input("Closure2"));
  return mix->first_output();
}

TEST(Surfaces, ClosuresAreMixedByTheirFactor) {
  // The 7 lies outside the range on purpose: the node has to clamp it, which leaves no red and a
  // green of 1 instead of 7.
  for (const float factor : {0.0f, 0.25f, 1.0f, 7.0f}) {
    TestScene test(1, 1);
    test.AddWall(test.AddShader([&](ShaderGraph& graph) {
      auto* value = graph.create_node<ccl::ValueNode>();
      value->set("value", factor);
      return Mix(graph, value->output("Value"), Emit(graph, {1, 0, 0}), Emit(graph, {0, 1, 0}));
    }));
    const float3 color = test.Render(1).Color(0, 0);
    EXPECT_NEAR(color.x, 1 - std::min(factor, 1.0f), 1e-3f);
    EXPECT_NEAR(color.y, std::min(factor, 1.0f), 1e-3f);
  }
}

TEST(Surfaces, OpacityLetsTheBackgroundThrough) {
  TestScene test(1, 1);
  test.SetBackground([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
  // Keeps the background's own light out of the picture and leaves alpha to tell how much is
  // covered. Otherwise the white behind would add 0.75 to the wall's 0.25 and the pixel would be
  // 1.
  test.scene().background->set("transparent", true);
  test.AddWall(test.AddShader([&](ShaderGraph& graph) {
    auto* opacity = graph.create_node<ccl::ValueNode>();
    opacity->set("value", 0.25f);
    return Mix(graph, opacity->output("Value"), graph.create_node<ccl::TransparentBsdfNode>()->first_output(),
               Emit(graph, {1, 1, 1}));
  }));

  const ccl::float4 pixel = test.Render(512).At(0, 0);

  EXPECT_NEAR(pixel.w, 0.25f, 0.02f);
  EXPECT_NEAR(pixel.x, 0.25f, 0.02f) << "the colour is multiplied by alpha";
}

TEST(Surfaces, OneSidedEmissionIsDarkBehind) {
  const auto show = [](float3 from) {
    TestScene test(1, 1);
    test.LookAt(from, {0, 2, 0}, 1);
    test.AddWall(test.AddShader([](ShaderGraph& graph) {
      auto* emission = graph.create_node<ccl::EmissionNode>();
      auto* mix = graph.create_node<ccl::MixFloatNode>();
      emission->set("color", ccl::make_float3(1));
      // Backfacing is 0 in front and 1 behind, so the mix gives a = 3 in front and behind it the b
      // that is left at its default, which has to be 0.
      mix->set("a", 3);
      graph.connect(graph.create_node<ccl::GeometryNode>()->output("Backfacing"), mix->input("Factor"));
      graph.connect(mix->output("Result"), emission->input("Strength"));
      return emission->first_output();
    }));
    return test.Render(1).Color(0, 0).x;
  };
  // The camera meets the emission directly, without any light to sample, so the values can be
  // compared exactly.
  EXPECT_EQ(show({0, 0, 0}), 3);
  EXPECT_EQ(show({0, 4, 0}), 0);
}

// A glowing ceiling over a white floor that the camera sees from the side.
float FloorUnderCeiling(TestScene& test, ccl::Shader* ceiling) {
  // The corners run clockwise seen from above, which turns the front of the ceiling down to the
  // floor.
  test.AddQuad({-1, -1, 1}, {-1, 1, 1}, {1, 1, 1}, {1, -1, 1}, ceiling);
  test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}, test.scene().default_surface);
  // The eye is at 0.9, just below the ceiling at 1, so it looks in under the edge and sees the lit
  // floor.
  test.LookAt({0, -3, 0.9f}, {0, 0, 0}, 1);
  return test.Render(256).Mean().x;
}

TEST(Surfaces, EmissionLightsByWhatItShowsToReflectedRays) {
  // A square of 2 by 2 at a distance of 1, seen from under its middle: a form factor of 0.554, times an albedo of 0.8.
  constexpr float kLit = 0.8f * 0.554f;
  TestScene plain(4, 4);
  EXPECT_NEAR(FloorUnderCeiling(plain, plain.AddShader([](ShaderGraph& graph) {
                return Emit(graph, {1, 1, 1});
              })),
              kLit, 0.02f);
  // The camera looks at the floor and not at the ceiling. A ceiling that glows just for camera
  // rays must therefore leave the floor dark, while one that glows for reflected rays lights it in
  // full, even where the light is sampled directly.
  for (const auto& [kind, expected] : {std::pair("Is Camera Ray", 0.0f), {"Is Reflection Ray", kLit}}) {
    TestScene test(4, 4);
    ccl::Shader* ceiling = test.AddShader([&](ShaderGraph& graph) {
      auto* emission = graph.create_node<ccl::EmissionNode>();
      emission->set("color", ccl::make_float3(1));
      graph.connect(graph.create_node<ccl::LightPathNode>()->output(kind), emission->input("Strength"));
      return emission->first_output();
    });
    // The tolerance is a share of what is expected, so for 0 the floor has to be exactly black.
    // For kLit = 0.443 it is 0.022.
    EXPECT_NEAR(FloorUnderCeiling(test, ceiling), expected, 0.05f * expected) << kind;
  }
}

TEST(Surfaces, ObjectShaderLightsTheSceneToo) {
  TestScene test(4, 4);
  ccl::Shader* glow = test.AddShader([](ShaderGraph& graph) { return Emit(graph, {1, 1, 1}); });
  // An index of -1 for both triangles makes them take the shader of their object instead of one
  // from the mesh.
  test.AddQuad({-1, -1, 1}, {-1, 1, 1}, {1, 1, 1}, {1, -1, 1}, nullptr)->set("shader", ccl::array<int>{-1, -1});
  // The ceiling is the first object of the scene, so it has to be added before the floor for
  // front() to find it.
  test.scene().objects.front()->set("shader", glow);
  test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}, test.scene().default_surface);
  test.LookAt({0, -3, 0.9f}, {0, 0, 0}, 1);
  // There are 16 pixels of 16 samples. If 256 independent paths met the ceiling just by chance,
  // the mean would scatter by about 0.025, which is more than the tolerance.
  EXPECT_NEAR(test.Render(16).Mean().x, 0.8f * 0.554f, 0.02f) << "needs the light to be sampled";
}

TEST(Surfaces, GlassWithTransparentShadowsTintsTheLight) {
  TestScene test(4, 4);
  test.AddLight(ccl::LIGHT_DISTANT, {}, {1, 1, 1});
  test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}, test.scene().default_surface);
  test.AddQuad({-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}, test.AddShader([](ShaderGraph& graph) {
    auto* path = graph.create_node<ccl::LightPathNode>();
    auto* maximum = graph.create_node<ccl::MathNode>();
    auto* transparent = graph.create_node<ccl::TransparentBsdfNode>();
    // The maximum of two flags that are 0 or 1 works as an "or": shadow rays and reflected rays
    // get the tinted transparent closure, and others, such as camera rays, get glass. With glass
    // alone, shadow rays would be blocked.
    maximum->set("math_type", ccl::MATH_MAXIMUM);
    graph.connect(path->output("Is Shadow Ray"), maximum->input("Value1"));
    graph.connect(path->output("Is Reflection Ray"), maximum->input("Value2"));
    graph.connect(Constant(graph, {1, 0.5f, 0}), transparent->input("Color"));
    return Mix(graph, maximum->output("Value"), graph.create_node<ccl::GlassBsdfNode>()->output("BSDF"),
               transparent->output("BSDF"));
  }));
  // The view passes below the pane at a height of 1, so the tint can come just from the light's
  // way down to the floor.
  test.LookAt({0, -3, 0.9f}, {0, 0, 0}, 1);

  const float3 color = test.Render(64).Mean();

  // One 0.8 is the floor's albedo and the other is what a distant light of strength 1 is expected
  // to give as irradiance, which is why tests that want a brightness of 1 set pi / 0.8. Here that
  // is 0.204 for red and half of it for green.
  const float lit = 0.8f * 0.8f / ccl::kPi;
  EXPECT_NEAR(color.x, lit, 0.02f);
  EXPECT_NEAR(color.y, lit / 2, 0.02f);
  EXPECT_NEAR(color.z, 0, 1e-3f);
}

// The brightness of a floor with a bent normal under a sun from (1, 0, 1), and from the opposite side.
std::pair<float, float> LightFromBothSides(const TestScene::Connect& make_normal) {
  const auto light_from = [&](float x) {
    TestScene test(2, 2);
    ccl::Mesh* floor =
        test.AddQuad({-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}, test.AddShader([&](ShaderGraph& graph) {
          auto* diffuse = graph.create_node<ccl::DiffuseBsdfNode>();
          diffuse->set("color", ccl::make_float3(1));
          graph.connect(make_normal(graph), diffuse->input("Normal"));
          return diffuse->output("BSDF");
        }));
    // A normal map bends along the tangent, so the mesh needs one for each of the 6 corners of its
    // two triangles. The bumps get their slope from the height and do without.
    floor->set("tangent", ccl::array<float3>(6, {1, 0, 0}));
    floor->set("tangent_sign", ccl::array<float>(6, 1));
    // The third column points to the sun, since the light shines against it. With the strength of
    // pi / 0.8, a white surface that faces the sun has a brightness of 1.
    test.AddLight(ccl::LIGHT_DISTANT,
                  ccl::transform_from_columns({0, 1, 0}, {1, 0, -x}, ccl::normalize({x, 0, 1}), {0, 0, 0}),
                  ccl::make_float3(ccl::kPi / 0.8f));
    test.LookAt({0, 0, 3}, {0, 0, 0}, 1);
    return test.Render(16).Mean().x;
  };
  // A normal that stays upright would give the cosine of 45 degrees, 0.707, from both sides. Bent
  // to (1, 0, 1) it faces the first sun and is at a right angle to the second.
  return {light_from(1), light_from(-1)};
}

TEST(Surfaces, NormalMapsBendTheNormalAlongTheTangent) {
  // The colour (1, 0.5, 1) is the direction (1, 0, 1): straight towards the first sun.
  const auto [towards, away] = LightFromBothSides([](ShaderGraph& graph) {
    auto* map = graph.create_node<ccl::NormalMapNode>();
    // A channel c stands for 2c - 1, so 0.5 in green means no bend across the tangent.
    graph.connect(Constant(graph, {1, 0.5f, 1}), map->input("Color"));
    return map->output("Normal");
  });
  EXPECT_NEAR(towards, 1, 0.02f);
  EXPECT_NEAR(away, 0, 0.02f);
}

TEST(Surfaces, BumpsRiseWithTheHeight) {
  // A height that falls by a metre each metre along x: the normal is (1, 0, 1).
  const auto [towards, away] = LightFromBothSides([](ShaderGraph& graph) {
    auto* separate = graph.create_node<ccl::SeparateXYZNode>();
    auto* height = graph.create_node<ccl::MathNode>();
    auto* bump = graph.create_node<ccl::BumpNode>();
    height->set("math_type", ccl::MATH_MULTIPLY);
    height->set("value2", -1);
    bump->set("distance", 1);
    // Object coordinates are in metres. Generated ones run from 0 to 1 over the 2 metres of the
    // floor and would halve the slope.
    graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("Object"), separate->input("Vector"));
    graph.connect(separate->output("X"), height->input("Value1"));
    graph.connect(height->output("Value"), bump->input("Height"));
    return bump->output("Normal");
  });
  EXPECT_NEAR(towards, 1, 0.02f);
  EXPECT_NEAR(away, 0, 0.02f);
}

TEST(Surfaces, IesLightsShineAsTheirProfileSays) {
  // 1778.3 candela downwards, none from 90 degrees on.
  const std::string profile = "IESNA:LM-63-2002\nTILT=NONE\n1 -1 1 2 1 1 2 0 0 0 1 1 1\n0 90\n0\n1778.3 0\n";
  TestScene test(2, 2);
  // The light's third column points up and it shines against it, so the profile's 0 degrees are
  // straight down.
  auto* light = test.AddLight(ccl::LIGHT_POINT, ccl::transform_from_columns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 2}),
                              {1, 1, 1});
  light->set("used_shaders", ccl::array<ccl::Shader*>{test.AddShader([&](ShaderGraph& graph) {
               auto* ies = graph.create_node<ccl::IESLightNode>();
               auto* emission = graph.create_node<ccl::EmissionNode>();
               ies->set("ies", profile);
               emission->set("color", ccl::make_float3(1));
               graph.connect(ies->output("Fac"), emission->input("Strength"));
               return emission->output("Emission");
             })});
  test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}, test.scene().default_surface);

  // 10 watts a steradian, from two metres, on an albedo of 0.8.
  test.LookAt({0, -3, 1}, {0, 0, 0}, 0.1f);
  // The 1778.3 candela are expected to count as 10 watts a steradian, or 177.83 lumens a watt. The
  // floor then shows 2.5 * 0.8 / pi = 0.637.
  EXPECT_NEAR(test.Render(32).Mean().x, 10 / 4.0f * 0.8f / ccl::kPi, 0.01f);

  // Two metres aside: 9/16 of the intensity on a smooth curve, twice the squared distance, the cosine of 45 degrees.
  test.LookAt({2, -3, 1}, {2, 0, 0}, 0.1f);
  // This expects 0.127. A straight line between the two angles of the profile would give half the
  // intensity and 0.113, which the tolerance rules out.
  EXPECT_NEAR(test.Render(32).Mean().x, 10 * 0.5625f / 8 * std::sqrt(0.5f) * 0.8f / ccl::kPi, 0.01f);
}

TEST(Surfaces, AovPassHoldsWhatShadersWriteForItsName) {
  TestScene test(2, 2);
  test.SetBackground([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
  test.AddWall(test.AddShader([](ShaderGraph& graph) {
    auto* normal = graph.create_node<ccl::OutputAOVNode>();
    normal->set("name", "GeometricNormal");
    graph.connect(graph.create_node<ccl::GeometryNode>()->output("True Normal"), normal->input("Color"));
    auto* other = graph.create_node<ccl::OutputAOVNode>();
    // No pass has this name, so its sevens must not end up in the pass for the normal.
    other->set("name", "Other");
    graph.connect(Constant(graph, {7, 7, 7}), other->input("Color"));
    return graph.create_node<ccl::DiffuseBsdfNode>()->output("BSDF");
  }));
  auto* pass = test.scene().create_node<ccl::Pass>();
  pass->set("type", ccl::PASS_AOV_COLOR);
  pass->set("name", "GeometricNormal");
  test.scene().film->set("display_pass", ccl::PASS_AOV_COLOR);

  // The wall faces the camera along -y. A negative component also shows that the pass is not cut
  // off at zero.
  EXPECT_LT(ccl::len(test.Render(4).Mean() - float3{0, -1, 0}), 1e-3f);

  // The shader still writes both names after their pass is gone, and the picture has to come out
  // as usual. The display pass is set back because the one it named no longer exists.
  test.scene().delete_node(pass);
  test.scene().film->set("display_pass", ccl::PASS_COMBINED);
  EXPECT_GT(test.Render(4).Mean().y, 0.5f);
}

// As exchange formats for CAD deliver them: without normals, and each side of the cylinder cut from corner to corner.
TEST(Surfaces, NormalsThatAreMadeForAMeshStandUpright) {
  constexpr int kSides = 12;
  std::vector<float3> vertices;
  std::vector<int> triangles;
  for (int i = 0; i < kSides; ++i) {
    const float angle = 2 * ccl::kPi * static_cast<float>(i) / kSides;
    for (const float z : {0.0f, 3.0f}) vertices.push_back({std::cos(angle), std::sin(angle), z});
    // Even vertices are at the bottom and odd ones at the top. For the last side, i = 11, the
    // remainder leads from 22 back to 0 and closes the ring without doubled vertices.
    const int low = 2 * i, next = 2 * ((i + 1) % kSides);
    triangles.insert(triangles.end(), {low, next, next + 1, low, next + 1, low + 1});
  }
  const auto normals = ccl::ComputeVertexNormals(vertices, triangles);
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    // The radius is 1, so x and y of a vertex are its normal. A vertex touches two triangles of
    // one side and one of the other; counting triangles, or weighing them by area, would turn the
    // normal by about 5 degrees to the first. Weights by angle are even, 90 degrees on either
    // side.
    EXPECT_LT(ccl::len((*normals)[i] - float3{vertices[i].x, vertices[i].y, 0}), 1e-5f) << i;
  }
}

TEST(Surfaces, ACoarseSmoothSphereIsLitAsItsNormalsSayUpToTheTerminator) {
  TestScene test(32, 32);
  test.AddSphere({0, 0, 0}, 1, test.AddShader([](ccl::ShaderGraph& graph) {
    auto* matte = graph.create_node<ccl::DiffuseBsdfNode>();
    matte->set("color", ccl::make_float3(1));
    return matte->first_output();
  }),
                 12);
  const ccl::float3 to_sun = ccl::normalize({1, -0.2f, 0.3f});
  // Builds a right-handed frame whose third axis points to the sun. This needs a sun that is not
  // straight up, where the cross product would be zero.
  const ccl::float3 side = ccl::normalize(ccl::cross({0, 0, 1}, to_sun));
  test.AddLight(ccl::LIGHT_DISTANT, ccl::transform_from_columns(side, ccl::cross(to_sun, side), to_sun, {}),
                ccl::make_float3(ccl::kPi / 0.8f));
  test.LookAt({0, -20, 0}, {0, 0, 0}, 3.5f);

  const Picture lit = test.Render(16);
  // Just the pass changes between the two renders, so a pixel of one picture shows the same point
  // as in the other.
  test.scene().film->set("display_pass", ccl::PASS_NORMAL);
  const Picture normals = test.Render(16);

  for (int y = 0; y < 32; ++y) {
    for (int x = 0; x < 32; ++x) {
      // Near the terminator a flat face can already be turned from the sun while its smooth normal
      // still faces it. Shading has to follow the normal there, without dark facets.
      ASSERT_NEAR(lit.Color(x, y).x, std::max(ccl::dot(normals.Color(x, y), to_sun), 0.0f), 0.02f) << x << ", " << y;
    }
  }
}

}  // namespace
