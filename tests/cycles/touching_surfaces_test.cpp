// Surfaces that lie in the same plane, like the bottom of a box and the floor that it stands on.

#include <gtest/gtest.h>

#include <cmath>

#include "TestScene.h"

using ccl::float3;
using ccl::ShaderGraph;
using ccl::ShaderOutput;

namespace {

// All lengths in the tests are multiples of the size, measured from the foot, so one expected
// value holds for the tiny, the far and the large place alike.
struct Place {
  float3 foot;
  float size;
};
constexpr Place kPlaces[] = {
    {{0, 0, 0}, 1}, {{3.3f, -2.7f, 1.234f}, 0.05f}, {{1000.1f, 700.3f, 12.345f}, 1}, {{-20, 1000, 0.1f}, 30}};

// Makes one closed mesh of 8 shared vertices, so neighbouring faces meet in exactly the same
// corners wherever the box stands.
void AddBox(TestScene& test, const Place& place, ccl::Shader* shader) {
  auto* box = test.scene().create_node<ccl::Mesh>();
  for (int i = 0; i < 8; ++i) {
    // The bits of i choose the side in x, y and z: 5 is (0.5, -0.5, 1). The triangles below rely
    // on this numbering.
    const float3 corner{i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 1.0f : 0.0f};
    box->add_vertex(place.foot + corner * place.size);
  }
  // Two triangles a face, for bottom, top, front, back, left and right, wound so that they face
  // outwards.
  box->set("triangles", ccl::array<int>{0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                                        2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5});
  box->set("smooth", ccl::array<bool>(12, false));
  // The 12 triangles all point to entry 0 of used_shaders, the one shader set below.
  box->set("shader", ccl::array<int>(12, 0));
  box->set("used_shaders", ccl::array<ccl::Shader*>{shader});
  test.Place(box);
}

void AddGround(TestScene& test, const Place& place, float depth, ccl::Shader* shader) {
  // With a depth of 0 this is the plane of the box's bottom, and the two surfaces compete for the
  // same hit.
  const float3 middle = place.foot - float3{0, 0, depth * place.size};
  const float r = 20 * place.size;
  test.AddQuad(middle + float3{-r, -r, 0}, middle + float3{r, -r, 0}, middle + float3{r, r, 0},
               middle + float3{-r, r, 0}, shader);
}

// Lets 60 % of the light through and swallows the rest.
ShaderOutput* Smoke(ShaderGraph& graph) {
  auto* transparent = graph.create_node<ccl::TransparentBsdfNode>();
  transparent->set("color", ccl::make_float3(0.6f));
  return transparent->first_output();
}

TEST(TouchingSurfaces, NoRayThroughABoxMissesTheGroundUnderIt) {
  const auto glass = [](float roughness) {
    return [=](ShaderGraph& graph) {
      auto* node = graph.create_node<ccl::GlassBsdfNode>();
      node->set("roughness", roughness);
      return node->first_output();
    };
  };
  const auto paper = [](ShaderGraph& graph) { return graph.create_node<ccl::TranslucentBsdfNode>()->first_output(); };
  for (const Place& place : kPlaces) {
    // The first entry names the type so that the lambdas after it, each of its own type, can share
    // the list.
    for (const TestScene::Connect& material : {TestScene::Connect(Smoke), {glass(0)}, {glass(0.5f)}, {paper}}) {
      TestScene test(32, 32);
      AddBox(test, place, test.AddShader(material));
      AddGround(test, place, 0, test.scene().default_surface);
      // This is the one light, half a box below an opaque ground. Whether a ray goes straight
      // through, is refracted or is scattered by the box, it must meet the ground first.
      AddGround(test, place, 0.5f, test.AddGlow([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); }));
      test.LookAt(place.foot + float3{1.7f, -2.9f, 3.1f} * place.size, place.foot, 20);
      EXPECT_EQ(test.Render(16).Mean().x, 0) << "light from below the ground";
    }
  }
}

TEST(TouchingSurfaces, LightIsEvenUnderASeeThroughBoxAndInItsShadow) {
  for (const Place& place : kPlaces) {
    TestScene test(32, 32);
    AddBox(test, place, test.AddShader(Smoke));
    AddGround(test, place, 0, test.scene().default_surface);
    // From the left, at 45 degrees.
    test.AddLight(ccl::LIGHT_DISTANT,
                  ccl::transform_from_columns({0, 1, 0}, {1, 0, 1}, ccl::normalize({-1, 0, 1}), {0, 0, 0}),
                  ccl::make_float3(ccl::kPi));
    // At 0 the camera looks through the top of the box, and the sun reaches that ground through
    // the left side. At 1 the camera sees the ground freely, but the light has crossed the top and
    // the right side. Both are two faces, 0.36, and 0.163 in all. The bottom in the plane of the
    // ground must not count, or the first view would be darker.
    for (const float x : {0.0f, 1.0f}) {
      test.LookAt(place.foot + float3{x, 0, 3} * place.size, place.foot + float3{x, 0, 0} * place.size, 10);
      for (const ccl::float4& pixel : test.Render(1).pixels) {
        EXPECT_NEAR(pixel.x, 0.8f * 0.8f * std::sqrt(0.5f) * 0.36f, 1e-3f) << "two faces on the way";
      }
    }
  }
}

TEST(TouchingSurfaces, ALightInTheCeilingIsAllThere) {
  constexpr float kHalf = 0.3f;
  for (const Place& place : kPlaces) {
    // The order in which the squares are added must not decide which of them is hit, so both
    // orders are tried.
    for (const bool is_light_first : {false, true}) {
      TestScene test(16, 16);
      // Without bounces the ceiling adds no light of its own to the floor, and the lamp alone is
      // measured.
      test.scene().integrator->set("max_bounce", 0);
      ccl::Shader* glow = test.AddGlow([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
      const float3 middle = place.foot + float3{0, 0, place.size};
      const auto add_square = [&](float half, ccl::Shader* shader) {
        const float3 x{half * place.size, 0, 0}, y{0, half * place.size, 0};
        // The corners run so that the square faces down, to the eye and the floor.
        test.AddQuad(middle - x - y, middle - x + y, middle + x + y, middle + x - y, shader);
      };
      if (is_light_first) add_square(kHalf, glow);
      add_square(5, test.scene().default_surface);
      if (!is_light_first) add_square(kHalf, glow);
      AddGround(test, place, 0, test.scene().default_surface);

      test.LookAt(place.foot + float3{0, -0.7f, 0.5f} * place.size, middle, 10);
      // The view is aimed at the middle of the lamp and stays within it. An exact 1 in all pixels
      // means that the ceiling covers none of it.
      for (const ccl::float4& pixel : test.Render(1).pixels) ASSERT_EQ(pixel.x, 1);

      test.LookAt(place.foot + float3{0, -0.7f, 0.5f} * place.size, place.foot, 1);
      // The form factor of a square seen from under its middle is 4 / pi * sine * atan(sine), here
      // with a sine of 0.287. Times the albedo of 0.8 that makes 0.082. Half side and height scale
      // together, so the size of the place drops out.
      const float sine = kHalf / std::hypot(kHalf, 1.0f), expected = 0.8f / ccl::kPi * 4 * sine * std::atan(sine);
      EXPECT_NEAR(test.Render(64).Mean().x, expected, 0.01f * expected);
    }
  }
}

TEST(TouchingSurfaces, AGlowingGroundIsSeenThroughABox) {
  for (const Place& place : kPlaces) {
    TestScene test(32, 32);
    AddBox(test, place, test.AddShader(Smoke));
    const float3 x{place.size, 0, 0}, y{0, place.size, 0}, middle = place.foot;
    test.AddQuad(middle - x - y, middle + x - y, middle + x + y, middle - x + y, test.AddGlow([](ShaderGraph& graph) {
      return Constant(graph, {1, 1, 1});
    }));
    test.LookAt(place.foot + float3{0, 0, 3} * place.size, place.foot, 10);
    // Just the top of the box dims the glow. If its bottom, in the plane of the light, also
    // counted, this would be 0.36.
    for (const ccl::float4& pixel : test.Render(1).pixels) EXPECT_NEAR(pixel.x, 0.6f, 1e-3f);
  }
}

// Such as letters on a light box, which may lie in the plane of a wall itself.
TEST(TouchingSurfaces, ADarkFaceOnALightIsInFront) {
  for (const Place& place : kPlaces) {
    for (const bool has_wall : {false, true}) {
      for (const bool is_light_first : {false, true}) {
        TestScene test(16, 16);
        test.scene().integrator->set("max_bounce", 0);
        // Takes the middle and half the side in sizes of the place, one size above the foot, so
        // that all squares lie in one plane and face down.
        const auto add_square = [&](float x, float half, ccl::Shader* shader) {
          const float3 middle = place.foot + float3{x, 0, 1} * place.size;
          const float3 edge{half * place.size, 0, 0}, other{0, half * place.size, 0};
          test.AddQuad(middle - edge - other, middle - edge + other, middle + edge + other, middle + edge - other,
                       shader);
        };
        const auto add_light = [&] {
          add_square(0, 1, test.AddGlow([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); }));
        };
        if (is_light_first) add_light();
        if (has_wall) add_square(0, 5, test.scene().default_surface);
        // The wall and this face have the same shader and the same plane, yet the light has to be
        // in front of the wall and behind the face. What sets them apart is their extent: the wall
        // reaches far beyond the light, and the face lies within it.
        add_square(-0.6f, 0.2f, test.scene().default_surface);
        add_square(0.6f, 0.2f, test.AddShader(Smoke));
        if (!is_light_first) add_light();

        // The opaque face is black, since its light lies in its own plane and nothing bounces.
        // Between the faces the light is bare, and the last face lets 0.6 of it through.
        for (const auto& [x, expected] : {std::pair(-0.6f, 0.0f), {0.0f, 1.0f}, {0.6f, 0.6f}}) {
          const float3 eye = place.foot + float3{0, -0.7f, 0.5f} * place.size;
          test.LookAt(eye, place.foot + float3{x, 0, 1} * place.size, 5);
          for (const ccl::float4& pixel : test.Render(1).pixels) ASSERT_NEAR(pixel.x, expected, 1e-3f) << x;
        }
      }
    }
  }
}

// Far from the origin floats are a tenth of a millimetre apart.
TEST(TouchingSurfaces, AThinPaneKeepsItsBackFaceFarFromTheOrigin) {
  for (const float x : {0.0f, 900.0f, 1200.0f, 3000.0f}) {
    TestScene test(4, 4);
    auto* pane = test.scene().create_node<ccl::Mesh>();
    for (int i = 0; i < 8; ++i)
      pane->add_vertex({x + (i & 1 ? 0.004f : 0), i & 2 ? 9.0f : -9.0f, i & 4 ? 9.0f : -9.0f});
    // Just the two large faces, 4 mm apart, looking away from each other; the pane has no rim.
    pane->set("triangles", ccl::array<int>{0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5});
    pane->set("smooth", ccl::array<bool>(4, false));
    pane->set("used_shaders", ccl::array<ccl::Shader*>{test.AddShader([](ShaderGraph& graph) {
                auto* glass = graph.create_node<ccl::GlassBsdfNode>();
                glass->set("color", ccl::make_float3(1));
                glass->set("IOR", 1.5f);
                return glass->first_output();
              })});
    test.Place(pane);
    // Only a ray that leaves the pane as it came meets this.
    test.AddQuad({x + 2, 1.7f, -1}, {x + 2, 1.7f, 1}, {x + 2, 2.3f, 1}, {x + 2, 2.3f, -1},
                 test.AddGlow([](ShaderGraph& graph) {
                   return Constant(graph, {1, 1, 1});
                 }));
    // The ray meets the pane at 45 degrees and, leaving it in the same direction, arrives near y =
    // 2, within the glowing strip from 1.7 to 2.3. If the back face were missed, it would go on at
    // the 28 degrees that it has inside the glass and arrive near 1.07, below the strip.
    test.LookAt({x - 1, -1, 0}, {x, 0, 0}, 1);

    // Glass reflects about 5 % at each face at this angle, so some 0.9 arrives at best.
    EXPECT_GT(test.Render(32).Mean().x, 0.8f) << "at " << x << " m";
  }
}

}  // namespace
