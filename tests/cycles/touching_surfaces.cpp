// Surfaces that lie in the same plane, like the bottom of a box and the floor that it stands on.

#include <gtest/gtest.h>

#include <algorithm>

#include "TestScene.h"

using ccl::float3;
using ccl::ShaderGraph;
using ccl::ShaderOutput;

namespace {

// The foot is the middle of a box's bottom and the size is its edge. Cameras and ground scale with
// it, so the expected values are the same for all places.
struct Place {
  float3 foot;
  float size;
};
// Rounding differs between the places: near 1000 floats are 0.00006 apart, near the origin far
// less.
constexpr Place kPlaces[] = {
    {{0, 0, 0}, 1}, {{3.3f, -2.7f, 1.234f}, 0.05f}, {{1000.1f, 700.3f, 12.345f}, 1}, {{-20, 1000, 0.1f}, 30}};

void AddBox(TestScene& test, const Place& place, ccl::Shader* shader) {
  const auto corner = [&](float x, float y, float z) {
    return place.foot + float3{x - 0.5f, y - 0.5f, z} * place.size;
  };
  const float3 a = corner(0, 0, 0), b = corner(1, 0, 0), c = corner(1, 1, 0), d = corner(0, 1, 0);
  const float3 e = corner(0, 0, 1), f = corner(1, 0, 1), g = corner(1, 1, 1), h = corner(0, 1, 1);
  // The corners run so that the six faces look outwards; the bottom goes backwards from d to a for
  // that. The first entry names its type so that the braces after it can be deduced.
  for (const auto& [p, q, r, s] :
       {std::array{d, c, b, a}, {e, f, g, h}, {a, b, f, e}, {b, c, g, f}, {c, d, h, g}, {d, a, e, h}}) {
    test.AddQuad(p, q, r, s, shader)->set("smooth", ccl::array<bool>(2, false));
  }
}

// The depth counts in sizes of the place. At 0 the ground lies exactly in the plane of the box's
// bottom.
void AddGround(TestScene& test, const Place& place, float depth, ccl::Shader* shader) {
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
    for (const TestScene::Connect& material : {TestScene::Connect(Smoke), {glass(0)}, {glass(0.5f)}, {paper}}) {
      TestScene test(32, 32);
      AddBox(test, place, test.AddShader(material));
      AddGround(test, place, 0, test.scene().default_surface);
      AddGround(test, place, 0.5f, test.AddGlow([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); }));
      test.LookAt(place.foot + float3{1.7f, -2.9f, 3.1f} * place.size, place.foot, 20);
      // The glow under the opaque ground is the scene's one light, so a single ray that slips past
      // the ground makes the mean more than 0.
      EXPECT_EQ(test.Render(16).Mean().x, 0) << "light from below the ground";
    }
  }
}

TEST(TouchingSurfaces, ShadowsOfSeeThroughBoxesAreEven) {
  for (const Place& place : kPlaces) {
    TestScene test(32, 32);
    AddBox(test, place, test.AddShader(Smoke));
    AddGround(test, place, 0, test.scene().default_surface);
    // From the left, at 45 degrees.
    test.AddLight(ccl::LIGHT_DISTANT,
                  ccl::transform_from_columns({0, 1, 0}, {1, 0, 1}, ccl::normalize({-1, 0, 1}), {0, 0, 0}),
                  ccl::make_float3(ccl::kPi));
    // The view lies wholly in the shadow beside the box, where the light has come through the top
    // and the right side.
    test.LookAt(place.foot + float3{1, 0, 3} * place.size, place.foot + float3{1, 0, 0} * place.size, 10);
    for (const ccl::float4& pixel : test.Render(1).pixels) {
      // Light of 0.8, an albedo of 0.8, the cosine of 45 degrees and 0.6 for each of two faces
      // give 0.163; the pi of the strength cancels out.
      EXPECT_NEAR(pixel.x, 0.8f * 0.8f * std::sqrt(0.5f) * 0.36f, 1e-3f) << "through two faces";
    }
  }
}

}  // namespace
