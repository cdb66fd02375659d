/*
 * Puts a single light through a LightUpdater and checks the light and the object that carries it
 * in the scene. The id stays the same from call to call, so repeated updates change, replace or
 * remove the light of the previous one. The scene has no other geometry, which is why its first
 * entry must be the light.
 */
#include "updater/LightUpdater.h"

#include <gtest/gtest.h>

#include <numbers>

#include "TestMeshes.h"

namespace engine {
namespace {

constexpr util::UUID kLight{7};
constexpr float kPi = std::numbers::pi_v<float>;

class LightUpdaterTest : public testing::Test {
 protected:
  // The one light that is left in the scene, or null.
  const ccl::Light* Update(const world::Light& light, const cgmath::Affine3d& transform = cgmath::kIdentityTransform) {
    updater_.Update(*MakeTable<world::LightRenderData>({{kLight, {light, {transform}}}}));
    return scene_.geometry.empty() ? nullptr : static_cast<const ccl::Light*>(scene_.geometry.front());
  }

  static world::Light MakeLight(const decltype(world::Light::data)& data) {
    world::Light light;
    light.data = data;
    light.mode = world::LightMode::kColor;
    light.color = {1, 0.5f, 0.25f};
    return light;
  }

  ccl::Scene scene_{ccl::SceneParams()};
  LightUpdater updater_{scene_};
};

TEST_F(LightUpdaterTest, ScalesTheColourByTheIntensity) {
  const ccl::Light* light = Update(MakeLight(world::PointLight{.intensity = 100, .radius = 0.5f}));
  EXPECT_EQ(light->light_type, ccl::LIGHT_POINT);
  // The colour (1, 0.5, 0.25) times the intensity of 100.
  EXPECT_EQ(light->strength, ccl::make_float3(100, 50, 25));
  EXPECT_EQ(light->size, 0.5f);
  EXPECT_EQ(scene_.objects.front()->visibility, 2046);
}

TEST_F(LightUpdaterTest, TakesTheColourOfABlackBody) {
  world::Light warm = MakeLight(world::PointLight{});
  warm.mode = world::LightMode::kTemperature;
  warm.temperature = 2700;
  const ccl::float3 strength = Update(warm)->strength;
  EXPECT_GT(strength.x, strength.y);
  EXPECT_GT(strength.y, strength.z);
}

TEST_F(LightUpdaterTest, AreaLightsKeepTheirSizeAndShineAlongZ) {
  const ccl::Light* light = Update(MakeLight(world::AreaLight{.size = {2, 1}}), cgmath::Scaling({2, 2, 2}));
  // The object's transform scales the light as well, so the size is divided by the scale of 2
  // beforehand: 1 * 2 gives the 2 asked for.
  EXPECT_EQ(light->sizeu, 1);
  EXPECT_EQ(light->sizev, 0.5f);
  // The z axis is turned round but keeps its scale.
  EXPECT_EQ(scene_.objects.front()->tfm.z.z, -2);
}

TEST_F(LightUpdaterTest, SpotsOpenTwiceTheirHalfAngle) {
  world::SpotLight spot;
  spot.cone_angle_degrees = 30;
  // 30 degrees on either side of the axis make 60, which is π / 3.
  EXPECT_NEAR(Update(MakeLight(spot))->spot_angle, kPi / 3, 1e-5);
}

TEST_F(LightUpdaterTest, AProfileMakesASpotAPointWithAShaderOfItsOwn) {
  world::SpotLight spot;
  spot.distribution = world::SpotLightDistribution::kIES;
  spot.ies_strength = 3;
  EXPECT_FALSE(Update(MakeLight(spot))->is_enabled) << "without a profile it stays dark";

  spot.ies_profile = world::IesProfile{.display_name = "", .content = "IESNA", .builtin_id = {}};
  const ccl::Light* light = Update(MakeLight(spot));
  EXPECT_TRUE(light->is_enabled);
  EXPECT_EQ(light->light_type, ccl::LIGHT_POINT);
  // The profile's strength of 3 times the red of 1.
  EXPECT_EQ(light->strength.x, 3);
  const ccl::Shader* shader = light->used_shaders[0];
  // The name ends in the light's id, which keeps the shaders of different lights apart.
  EXPECT_EQ(shader->name.string(), "lumentide_ies_light_7");
  EXPECT_EQ(shader->reference_count(), 1);

  spot.distribution = world::SpotLightDistribution::kCone;
  // Without the profile the light goes back to the common shader. Its own one must then have no
  // users left, or it would stay in use for good.
  EXPECT_EQ(Update(MakeLight(spot))->used_shaders[0]->name.string(), "lumentide_light");
  EXPECT_EQ(shader->reference_count(), 0);
}

TEST_F(LightUpdaterTest, SwitchedOffLightsLeaveTheScene) {
  world::Light light = MakeLight(world::DirectionalLight{});
  EXPECT_NE(Update(light), nullptr);
  light.enabled = false;
  EXPECT_EQ(Update(light), nullptr);
  EXPECT_TRUE(scene_.objects.empty());
}

}  // namespace
}  // namespace engine
