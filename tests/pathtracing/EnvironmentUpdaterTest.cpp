/*
 * Passes environments to one EnvironmentUpdater and inspects the background shader graph and the
 * light that result in the scene. Both outlive a single update, so the tests also cover what an
 * update has to take away again. The sky's ground radiance and horizon are plain functions and are
 * checked without a scene.
 */
#include "updater/EnvironmentUpdater.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "scene/scene.h"
#include "scene/shader_graph.h"
#include "updater/NishitaGround.h"

namespace engine {
namespace {

class EnvironmentUpdaterTest : public testing::Test {
 protected:
  // The node that makes the background.
  const ccl::Node& Update(const world::EnvironmentData& environment,
                          world::RenderMethod method = world::RenderMethod::kGlobalIllumination) {
    world::RenderData data;
    data.environment = std::make_shared<world::EnvironmentData>(environment);
    data.render_method = std::make_shared<world::RenderMethodData>(world::RenderMethodData{.method = method});
    updater_.Update(data);
    // Follows the link into the output's Surface input backwards, so something must be connected
    // there. Callers can then read the sockets of that node directly.
    return *scene_.default_background->graph->output()->input("Surface")->link->parent;
  }

  bool HasNode(std::string_view type) const {
    return std::ranges::any_of(scene_.default_background->graph->nodes,
                               [&](const auto& node) { return node->type->name == type; });
  }

  ccl::Scene scene_{ccl::SceneParams()};
  EnvironmentUpdater updater_{scene_};
};

TEST_F(EnvironmentUpdaterTest, AColourShinesWithItsPower) {
  const ccl::Node& background = Update({.data = world::ColorEnvironment{.rgb = {1, 0.5f, 0}, .power = 2}});
  EXPECT_EQ(background.get<float>("strength"), 2);
  EXPECT_EQ(background.get<ccl::float3>("color"), ccl::make_float3(1, 0.5f, 0));
  // The background shines as a light, which takes one geometry and one object that places it.
  EXPECT_EQ(scene_.geometry.size(), 1u);
  EXPECT_EQ(scene_.objects.size(), 1u);
}

TEST_F(EnvironmentUpdaterTest, WithoutPowerItIsBlackAndNoLight) {
  for (const bool enabled : {true, false}) {
    // Puts a light into the scene first, so that the second update has one to remove.
    Update({.data = world::ColorEnvironment{}});
    // Tests one cause at a time: enabled with power 0, then disabled with power 1.
    const float power = enabled ? 0.0f : 1.0f;
    const ccl::Node& background =
        Update({.enabled = enabled, .data = world::ColorEnvironment{.power = power}, .transparent = true});
    EXPECT_EQ(background.get<ccl::float3>("color"), ccl::make_float3(0));
    EXPECT_TRUE(scene_.geometry.empty());
    EXPECT_TRUE(scene_.objects.empty());
    EXPECT_TRUE(scene_.background->transparent);
  }
}

TEST_F(EnvironmentUpdaterTest, TheSkyIsScaledToTheRangeOfOtherLights) {
  // A power of 20 comes out as strength 1, so the sky's power is divided by 20.
  EXPECT_FLOAT_EQ(Update({.data = world::NishitaSky{.power = 20}}).get<float>("strength"), 1);
}

TEST_F(EnvironmentUpdaterTest, TheBackgroundHasNoNormal) {
  Update({});
  const std::size_t count = scene_.default_background->graph->nodes.size();
  Update({}, world::RenderMethod::kGeometricNormals);
  EXPECT_EQ(scene_.default_background->graph->nodes.size(), count + 2);
}

TEST_F(EnvironmentUpdaterTest, IsBlackWithoutItsImage) {
  EXPECT_EQ(Update({.data = world::TextureEnvironment()}).get<ccl::float3>("color"), ccl::make_float3(0));
  EXPECT_FALSE(HasNode("environment_texture"));
  // Unlike an environment without power, one that lacks its image keeps its light object.
  EXPECT_EQ(scene_.objects.size(), 1u);
}

TEST(NishitaGround, ReflectsTheSkyByItsAlbedo) {
  world::NishitaSky sky;
  const auto radiance = CalcNishitaGroundRadiance(sky);
  EXPECT_GT(radiance.r, 0);

  sky.ground_albedo *= 2;
  // The ground's radiance is proportional to its albedo, so doubling one doubles the other. The
  // tolerance is relative, a thousandth of the value.
  EXPECT_NEAR(CalcNishitaGroundRadiance(sky).g, 2 * radiance.g, 1e-3 * radiance.g);

  sky.sun_disk = false;
  EXPECT_LT(CalcNishitaGroundRadiance(sky).r, radiance.r) << "most of the light comes from the sun";

  sky.ground_albedo = 0;
  EXPECT_EQ(CalcNishitaGroundRadiance(sky), cgmath::RgbColor<float>());
}

TEST(NishitaGround, TheHorizonSinksWithTheAltitude) {
  EXPECT_EQ(CalcNishitaGroundElevation({.altitude = 0}), 0);
  // Seen from the height h above a sphere of radius r, the horizon dips by about sqrt(2h / r): for
  // 10 km above the Earth about 0.056 radians.
  EXPECT_NEAR(CalcNishitaGroundElevation({.altitude = 10'000}), -0.056, 1e-3);
}

}  // namespace
}  // namespace engine
