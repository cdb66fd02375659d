// How surfaces scatter light. In a white furnace everything around is white, so a surface that keeps all light
// vanishes.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <string>

#include "TestScene.h"

using ccl::float3;
using ccl::ShaderGraph;
using ccl::ShaderOutput;

namespace {

// A path that is cut off loses its light and would darken the furnace, so the limit is high enough
// for the loss to stay within the tolerance.
constexpr int kBounces = 64;

// Sets the total and the limit for each kind of bounce alike, since the lowest one that applies
// ends a path.
void SetBounces(TestScene& test, int bounces) {
  for (const char* limit :
       {"max_bounce", "max_diffuse_bounce", "max_glossy_bounce", "max_transmission_bounce", "transparent_max_bounce"}) {
    test.scene().integrator->set(limit, bounces);
  }
}

// The mean colour of a sphere in white surroundings, as seen from afar.
float3 RenderFurnace(const TestScene::Connect& make_surface, int samples = 64) {
  TestScene test(24, 24);
  SetBounces(test, kBounces);
  test.SetBackground([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
  test.AddSphere({0, 0, 0}, 0.5f, test.AddShader(make_surface));
  // At a distance of 10, a view of 4 degrees reaches about 0.35 to the sides and 0.49 into the
  // corners. That is less than the radius of 0.5, so every pixel lies on the sphere and no plain
  // background gets into the mean.
  test.LookAt({0, -10, 0}, {0, 0, 0}, 4);
  return test.Render(samples).Mean();
}

template <class Node>
TestScene::Connect WithSockets(const std::function<void(Node&)>& set) {
  // Copies the setter, because the function that is returned gets called after the argument is
  // gone.
  return [set](ShaderGraph& graph) {
    auto* node = graph.create_node<Node>();
    set(*node);
    return node->first_output();
  };
}

TEST(Closures, KeepAllLightAtAnyRoughness) {
  struct Case {
    std::string description;
    TestScene::Connect make_surface;
  };
  // With a colour of 1 nothing may be absorbed, so any result below 1 is light that the closure
  // lost, and any above 1 is light that it made up.
  std::vector<Case> cases = {
      {"diffuse", WithSockets<ccl::DiffuseBsdfNode>([](auto& node) { node.set("color", ccl::make_float3(1)); })},
      {"translucent",
       WithSockets<ccl::TranslucentBsdfNode>([](auto& node) { node.set("color", ccl::make_float3(1)); })},
      {"transparent", WithSockets<ccl::TransparentBsdfNode>([](auto&) {})},
      {"smooth glossy", WithSockets<ccl::GlossyBsdfNode>([](auto& node) {
         node.set("color", ccl::make_float3(1));
         node.set("roughness", 0);
       })},
      {"smooth glass", WithSockets<ccl::GlassBsdfNode>([](auto& node) {
         node.set("color", ccl::make_float3(1));
         node.set("IOR", 1.5f);
       })},
  };
  for (const float roughness : {0.0f, 0.1f, 0.3f, 0.6f, 1.0f}) {
    // One lobe at a time is turned up to 1, over five roughnesses: 25 cases on top of the five
    // above.
    for (const char* kind : {"metallic", "transmission_weight", "coat_weight", "sheen_weight", "none"}) {
      cases.push_back({"principled " + std::string(kind) + " of roughness " + std::to_string(roughness),
                       WithSockets<ccl::PrincipledBsdfNode>([=](auto& node) {
                         node.set("base_color", ccl::make_float3(1));
                         node.set("roughness", roughness);
                         node.set("coat_roughness", roughness);
                         node.set("sheen_roughness", std::max(roughness, 0.1f));
                         // There is no socket called none; it stands for the node without any of
                         // these lobes turned up.
                         if (std::string(kind) != "none") node.set(kind, 1);
                       })});
    }
  }
  for (const auto& [description, make_surface] : cases) {
    const float3 color = RenderFurnace(make_surface);
    EXPECT_NEAR(color.x, 1, 0.02f) << description;
    EXPECT_NEAR(color.z, 1, 0.02f) << description;
  }
}

TEST(Closures, KeepAllLightAtAnyAngleWhateverTheDirectionOfTheBrush) {
  for (const auto& [metallic, roughness] : {std::pair(1, 0.4f), {1, 0.7f}, {1, 1.0f}, {0, 0.7f}}) {
    for (const float anisotropy : {0.0f, 0.5f, 1.0f}) {
      for (const float rotation : {0.0f, 0.1f, 0.25f}) {
        TestScene test(4, 4);
        test.SetBackground([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
        // A flat plate, unlike the sphere, shows a single angle at a time, so an error at one
        // angle can't be hidden by the mean over the others.
        ccl::Mesh* plate = test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0},
                                        test.AddShader(WithSockets<ccl::PrincipledBsdfNode>([&](auto& node) {
                                          node.set("base_color", ccl::make_float3(1));
                                          node.set("metallic", metallic);
                                          node.set("roughness", roughness);
                                          node.set("anisotropic", anisotropy);
                                          node.set("anisotropic_rotation", rotation);
                                        })));
        // The brush direction is measured from the tangent. It is given once per triangle corner,
        // six in all, and runs along x.
        plate->set("tangent", ccl::array<float3>(6, {1, 0, 0}));
        for (const float cosine : {1.0f, 0.3f, 0.1f}) {
          // Puts the camera at distance 1 where the view makes the given cosine with the plate's
          // normal: 0.3 gives a height of 0.3 and a y of about -0.95. The field of view is so
          // narrow that all pixels share this angle.
          test.LookAt({0, -std::sqrt(1 - cosine * cosine), cosine}, {0, 0, 0}, 0.05f);
          EXPECT_NEAR(test.Render(256).Mean().x, 1, 0.02f)
              << "metallic " << metallic << ", roughness " << roughness << ", anisotropy " << anisotropy
              << ", rotation " << rotation << ", cosine " << cosine;
        }
      }
    }
  }
}

// The plain node follows one reflection only and drops light that would hit a second microfacet.
// The loss grows with the roughness: seen straight on, 0.92 comes back at a roughness of 0.5, but
// 0.31 at 1. The principled node in the tests above has to make up for this.
TEST(Closures, PlainGlossyLosesWhatBouncesBetweenMicrofacets) {
  const struct {
    float roughness, cosine, expected;
  } cases[] = {{0.5f, 1, 0.92f}, {0.7f, 1, 0.70f}, {1, 1, 0.31f}, {0.6f, 0.3f, 0.78f}, {1, 0.3f, 0.47f}};
  for (const auto& [roughness, cosine, expected] : cases) {
    TestScene test(4, 4);
    test.SetBackground([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
    test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0},
                 test.AddShader(WithSockets<ccl::GlossyBsdfNode>([&](auto& node) {
                   node.set("color", ccl::make_float3(1));
                   node.set("roughness", roughness);
                 })));
    test.LookAt({0, -std::sqrt(1 - cosine * cosine), cosine}, {0, 0, 0}, 0.05f);
    EXPECT_NEAR(test.Render(1024).Mean().x, expected, 0.015f) << "roughness " << roughness << ", cosine " << cosine;
  }
}

TEST(Closures, MetalReflectsItsColorsAsSeenFromEveryAngle) {
  // Base colour straight on; edge tint times Schlick's curve at the angle whose cosine is 1/7.
  const float3 base{0.9f, 0.6f, 0.3f}, edge{0.5f, 0.8f, 1};
  for (const float cosine : {1.0f, 1 / 7.0f}) {
    TestScene test(1, 1);
    test.SetBackground([](ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
    test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0},
                 test.AddShader(WithSockets<ccl::MetallicBsdfNode>([&](auto& node) {
                   node.set("color", base);
                   node.set("edge_tint", edge);
                   // A perfect mirror has one angle of reflection, so the colour is the
                   // reflectance at that angle and not a mean over many.
                   node.set("roughness", 0);
                 })));
    test.LookAt({0, -std::sqrt(1 - cosine * cosine), cosine}, {0, 0, 0}, 0.05f);
    const float3 color = test.Render(16).Color(0, 0);
    // At a cosine of 1/7 this is (6/7)^5, about 0.463. Red then rises from 0.9 to 0.946, and the
    // edge tint of 0.5 brings it down to about 0.473.
    const float rise = std::pow(1 - cosine, 5.0f);
    const float3 schlick = base + (ccl::make_float3(1) - base) * rise;
    // Seen straight on, the curve hasn't risen at all and the edge tint has no say.
    const float3 expected = cosine == 1 ? base : schlick * edge;
    EXPECT_LT(ccl::len(color - expected), 0.01f) << color.x << ", " << color.y << ", " << color.z;
  }
}

// Which direction a ray takes that meets a pane at z = 0 under 45 degrees, told by the colour behind it.
float3 FollowRay(const TestScene::Connect& make_surface) {
  TestScene test(1, 1);
  test.SetBackground([](ShaderGraph& graph) {
    auto* mapping = graph.create_node<ccl::MappingNode>();
    // Directions have components from -1 to 1, and a colour can't show negative ones, so each is
    // halved and moved up by 0.5. The return below undoes this.
    mapping->set("scale", ccl::make_float3(0.5f));
    mapping->set("location", ccl::make_float3(0.5f));
    graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("Generated"), mapping->input("Vector"));
    return mapping->output("Vector");
  });
  ccl::Mesh* pane = test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}, test.AddShader(make_surface));
  // Normal maps need a tangent; with this one the red channel tips the normal along +x.
  pane->set("tangent", ccl::array<float3>(6, {1, 0, 0}));
  // The ray comes down along (0, 0.707, -0.707), so a mirror flips the sign of z and a pane keeps
  // it.
  test.LookAt({0, -1, 1}, {0, 0, 0}, 0.01f);
  return test.Render(4).Color(0, 0) * 2.0f - ccl::make_float3(1);
}

TEST(Closures, MirrorsAndPanesSendRaysTheirWay) {
  // The part of the direction along the pane shrinks from 0.707 to 0.471 on entering, which leaves
  // a z of about -0.882 for a unit vector.
  const float diagonal = std::sqrt(0.5f), refracted = diagonal / 1.5f;  // Snell's law
  const float3 mirrored = FollowRay(WithSockets<ccl::GlossyBsdfNode>([](auto& node) {
    node.set("color", ccl::make_float3(1));
    node.set("roughness", 0);
  }));
  EXPECT_LT(ccl::len(mirrored - float3{0, diagonal, diagonal}), 5e-3f);

  const float3 bent = FollowRay(WithSockets<ccl::RefractionBsdfNode>([](auto& node) {
    node.set("color", ccl::make_float3(1));
    node.set("IOR", 1.5f);
  }));
  EXPECT_LT(ccl::len(bent - float3{0, refracted, -std::sqrt(1 - refracted * refracted)}), 5e-3f);

  // An index of 1 leaves the ray alone, at any roughness.
  const float3 straight = FollowRay(WithSockets<ccl::GlassBsdfNode>([](auto& node) {
    node.set("color", ccl::make_float3(1));
    // With no change of index there is nothing to bend or reflect, so the roughness set next must
    // not scatter the ray either.
    node.set("IOR", 1);
    node.set("roughness", 0.5f);
  }));
  EXPECT_LT(ccl::len(straight - float3{0, diagonal, -diagonal}), 5e-3f);
}

TEST(Closures, NormalsThatTipAwayStillReflectAboveTheSurface) {
  // A normal far to the side turns back towards the surface's own until the reflection grazes.
  const float3 grazing = FollowRay([](ShaderGraph& graph) {
    auto* mirror = graph.create_node<ccl::GlossyBsdfNode>();
    auto* map = graph.create_node<ccl::NormalMapNode>();
    mirror->set("color", ccl::make_float3(1));
    mirror->set("roughness", 0);
    // Twice the colour less 1 is the normal (0.96, 0, 0.28). Mirrored at it, the ray would leave
    // along about (0.38, 0.71, -0.60), which is below the surface.
    graph.connect(Constant(graph, {0.98f, 0.5f, 0.64f}), map->input("Color"));
    graph.connect(map->output("Normal"), mirror->input("Normal"));
    return mirror->first_output();
  });
  const float diagonal = std::sqrt(0.5f);
  // The corrected reflection keeps y and hardly rises above the surface, with a z of only 0.01.
  EXPECT_LT(ccl::len(grazing - float3{diagonal, diagonal, 0.01f}), 5e-3f);
}

TEST(Closures, BounceLimitOfZeroLeavesDirectLight) {
  // Between two white walls every further bounce adds light.
  const auto render = [](int bounces) {
    TestScene test(1, 1);
    SetBounces(test, bounces);
    for (const float side : {-1.0f, 1.0f}) {
      test.AddQuad({-9, side, -9}, {9, side, -9}, {9, side, 9}, {-9, side, 9}, test.scene().default_surface);
    }
    // The division cancels the 0.8 of the shared light shader, which leaves 4 pi spread over all
    // directions. Each wall is one unit away and so receives an irradiance of 1 at its nearest
    // point.
    test.AddLight(ccl::LIGHT_POINT, {}, ccl::make_float3(4 * ccl::kPi / 0.8f));
    test.LookAt({0, -0.5f, 0}, {0, 1, 0}, 0.1f);
    return test.Render(512).Color(0, 0).x;
  };
  const float direct = render(0), once = render(1);
  // A diffuse wall that reflects 0.8 of an irradiance of 1 shows 0.8 / pi, about 0.255. With a
  // limit of 0, light that comes from the lamp without a detour must still count in full.
  EXPECT_NEAR(direct, 0.8f / ccl::kPi, 5e-3f);
  // The margins of 10 and 5 percent ask for a clear gain from each higher limit, not one that
  // noise could feign.
  EXPECT_GT(once, direct * 1.1f);
  EXPECT_GT(render(8), once * 1.05f);
}

}  // namespace
