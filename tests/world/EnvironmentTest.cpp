/*
 * Checks how the sky follows the sun, how sky presets are told apart and where the sun stands for
 * a given place and time. A direction is turned into the elevation and rotation of a NishitaSky,
 * which is also what resetting an environment does with the direction kept in the context of the
 * World. The reset therefore needs the tracking and the shadows to be in the context before it is
 * called.
 */
#include "world/scene/Environment.h"

#include <gtest/gtest.h>

#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/scene/Light.h"
#include "world/scene/SkyPresets.h"
#include "world/sketchup/SketchUpShadows.h"

namespace world {
namespace {

// Rotation is counted from +y towards +x, so {3, 0, 0} gives 90 degrees, and {0, 1, 1} stands 45
// degrees high. The length of the direction has no influence as long as it is not close to zero.
TEST(Environment, PointsTheSunByTheCompass) {
  const struct {
    cgmath::Vector3f direction;
    float elevation;
    float rotation;
  } cases[] = {
      {{0, 1, 0}, 0, 0}, {{3, 0, 0}, 0, 90}, {{0, -1, 0}, 0, 180}, {{-1, 0, 0}, 0, 270}, {{0, 1, 1}, 45, 0},
  };
  for (const auto& [direction, elevation, rotation] : cases) {
    NishitaSky sky;
    EXPECT_TRUE(ApplyNishitaSunDirection(sky, direction));
    EXPECT_NEAR(sky.sun_elevation_degrees, elevation, 1e-4f);
    EXPECT_NEAR(sky.sun_rotation_degrees, rotation, 1e-4f);
  }

  NishitaSky sky;
  // A direction this short is refused, and the sky stays as it was.
  EXPECT_FALSE(ApplyNishitaSunDirection(sky, {0, 0.0005f, 0}));
  EXPECT_EQ(sky, NishitaSky());
}

TEST(Environment, HazeSetsBothDensitiesAndIsReadBack) {
  NishitaSky sky;
  // A haze of 1.5 is read back as 1, while 0.25 below comes back unchanged.
  SetNishitaHaze(sky, 1.5f);
  EXPECT_FLOAT_EQ(sky.air_density, 2.5f);
  EXPECT_FLOAT_EQ(sky.dust_density, 6.0f);
  EXPECT_FLOAT_EQ(GetNishitaHaze(sky), 1.0f);

  SetNishitaHaze(sky, 0.25f);
  EXPECT_FLOAT_EQ(GetNishitaHaze(sky), 0.25f);
}

TEST(Environment, ResetDeletesWhatCameWithTheOldOneAndFollowsTheHostsSun) {
  World world;
  const Entity image = CreateImageEntity(world, {});
  const Entity environment = CreateEnvironmentEntity(
      world, {.type = EnvironmentType::kTexture, .data = TextureEnvironment{.image_id = image.Get<util::UUID>()}});
  const Entity sun = CreateLightEntity(world, "Sun", {}, {});
  // This mark decides which light goes with the environment. The lamp does not have it and stays.
  sun.Emplace<SketchUpEnvironmentLinkedSun>();
  const Entity lamp = CreateLightEntity(world, "Lamp", {}, {});
  world.ctx().emplace<SketchUpNishitaSunTracking>().enabled = true;
  world.ctx().emplace<SketchUpShadows>().sun_direction = {1, 0, 0};
  EXPECT_EQ(GetEnvironmentDependencies(world, environment), image.Get<util::UUID>());

  ResetEnvironment(world, environment);

  EXPECT_FALSE(image.IsValid());
  EXPECT_FALSE(sun.IsValid());
  EXPECT_TRUE(lamp.IsValid());
  EXPECT_TRUE(world.ctx().contains<LightDeleted>());
  // The direction {1, 0, 0} lies on the horizon and a quarter turn from +y, hence 0 and 90
  // degrees.
  const NishitaSky expected{.sun_elevation_degrees = 0.0f, .sun_rotation_degrees = 90.0f};
  EXPECT_EQ(environment.Get<EnvironmentData>(),
            (EnvironmentData{.type = EnvironmentType::kProceduralSky, .data = expected}));
}

TEST(SkyPresets, AreRecognisedWhateverTheSkyWasBefore) {
  NishitaSky sky{.altitude = 3.0f, .power = 9.0f};
  EXPECT_EQ(SkyPresets::Resolve(sky), SkyPresets::Type::kCustom);

  // The sky is not reset between the rounds, so each preset is applied on top of the one before.
  // Values 1 to 7 are presets, and 8 is refused below.
  for (std::uint32_t value = 1; value <= 7; ++value) {
    const auto type = SkyPresets::Type(value);
    EXPECT_TRUE(SkyPresets::Apply(sky, type));
    EXPECT_EQ(SkyPresets::Resolve(sky), type);

    // One degree more breaks the match only for presets that set the elevation. The others leave
    // it to the user and are still recognised.
    sky.sun_elevation_degrees += 1.0f;
    EXPECT_EQ(SkyPresets::Resolve(sky) == type, !SkyPresets::SetsSunElevation(type));
  }
  EXPECT_FALSE(SkyPresets::Apply(sky, SkyPresets::Type(8)));
}

TEST(SketchUpShadows, FindTheSunByPlaceAndTime) {
  constexpr std::int64_t kNoon = 12 * 3600;
  // At latitude 45 the midsummer sun is about 90 - 45 + 23.4 = 68.4 degrees high at noon. Its sine
  // is 0.930, the expected z, and the negative y means south.
  const struct {
    SketchUpShadowInfo info;
    cgmath::Vector3f direction;
  } cases[] = {
      {{.day_of_year = 81, .time = kNoon}, {0.033f, 0.0f, 0.9995f}},
      {{.latitude = 45, .day_of_year = 172, .time = kNoon}, {0.005f, -0.367f, 0.930f}},
      // A time before 1970 counts from midnight too, and summer time is an hour ahead of the sun.
      {{.latitude = 45, .day_of_year = 172, .time = kNoon - 10 * 86'400 - 3600, .daylight_savings = true},
       {0.005f, -0.367f, 0.930f}},
  };
  for (const auto& [info, direction] : cases) {
    const cgmath::Vector3f sun = CalculateSunDirection(info);
    // The expected directions are rounded to about three decimals, which the tolerance has to
    // cover.
    EXPECT_LT(cgmath::Length(sun - direction), 2e-3f) << sun.x << " " << sun.y << " " << sun.z;
    EXPECT_NEAR(cgmath::Length(sun), 1.0f, 1e-5f);
  }
}

}  // namespace
}  // namespace world
