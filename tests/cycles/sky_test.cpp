/*
 * Checks a sky model first by calling it directly and then through rendered scenes. The direct
 * tests fill a buffer of XYZ triples, row by row, and integrate or probe it; ToRgb turns the
 * results into colours. The scene tests build a shader graph for the background of a TestScene,
 * render a white floor and compare its mean with an irradiance. The first direct test and the
 * scene with a SkyTextureNode share their sun, air and strength as well as the three expected
 * values, so these have to change together.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "TestScene.h"
#include "sky_model.h"

namespace {

constexpr float kPi = 3.14159265f;
constexpr int kWidth = 64, kHeight = 128;

struct Rgb {
  float r, g, b;
};

// Reads three floats of XYZ and gives linear RGB with sRGB primaries. Nothing is clamped, so a
// colour outside that gamut has negative components.
Rgb ToRgb(const float* xyz) {
  return {3.2404542f * xyz[0] - 1.5371385f * xyz[1] - 0.4985314f * xyz[2],
          -0.969266f * xyz[0] + 1.8760108f * xyz[1] + 0.041556f * xyz[2],
          0.0556434f * xyz[0] - 0.2040259f * xyz[1] + 1.0572252f * xyz[2]};
}

TEST(Sky, LightsAWhiteFloorAsTheDefaultSkyShould) {
  const float elevation = kPi / 3, size = 0.53f * kPi / 180;
  std::vector<float> pixels(kWidth * kHeight * 3);
  SKY_multiple_scattering_precompute_texture(pixels.data(), 3, kWidth, kHeight, elevation, 0, 0.6f, 0.15f, 3);

  // Irradiance of the upper half, row by row.
  float xyz[3] = {};
  for (int y = kHeight / 2; y < kHeight; ++y) {
    // Elevation grows with the square of the distance from the middle row, which gives the horizon
    // more rows. Row 96 has a = 0.5 and so 22.5 degrees. The clamp keeps the lower edge of row 64,
    // at 63.5, on the horizon.
    const auto sine_at = [](float row) {
      const float a = std::clamp(row / (kHeight / 2) - 1, 0.0f, 1.0f);
      return std::sin(a * a * kPi / 2);
    };
    const float low = sine_at(y - 0.5f), high = sine_at(y + 0.5f);
    for (int x = 0; x < kWidth; ++x) {
      // The integral of sine times cosine over the elevations of a row is half the difference of
      // the squared sines, and a column is 2 pi / kWidth wide. A sky of 1 everywhere would thus
      // add up to about pi.
      for (int c = 0; c < 3; ++c) xyz[c] += pixels[(y * kWidth + x) * 3 + c] * (high * high - low * low) * kPi / kWidth;
    }
  }
  float bottom[3], top[3];
  SKY_multiple_scattering_precompute_sun(elevation, size, 0, 0.6f, 0.15f, 3, bottom, top);
  for (int c = 0; c < 3; ++c) {
    // The texture is summed without the disc of the sun, which is added as its solid angle times
    // the mean of its two edge colours. The sine is for the slant at which it meets the floor.
    xyz[c] += 0.8f * 2 * kPi * (1 - std::cos(size / 2)) * std::sin(elevation) * (bottom[c] + top[c]) / 2;
  }

  const float strength = 1.2f * 0.05f;
  const Rgb white = ToRgb(xyz);
  EXPECT_NEAR(white.r * strength / kPi, 2.7f, 0.1f);
  EXPECT_NEAR(white.g * strength / kPi, 2.3f, 0.1f);
  EXPECT_NEAR(white.b * strength / kPi, 2.05f, 0.1f);
}

TEST(Sky, IsBrightestAroundTheSunAndBlueOverhead) {
  std::vector<float> pixels(kWidth * kHeight * 3);
  SKY_multiple_scattering_precompute_texture(pixels.data(), 3, kWidth, kHeight, 0.5f, 0, 1, 1, 1);
  const auto pixel = [&](int x, int y) { return &pixels[(y * kWidth + x) * 3]; };

  // Inverts the row mapping of the texture: the root of 0.5 / (pi / 2) is 0.564, which leads to
  // row 100.
  const int sun_row = static_cast<int>(kHeight / 2 * (1 + std::sqrt(0.5f / (kPi / 2))));
  EXPECT_GT(pixel(0, sun_row)[1], 3 * pixel(kWidth / 2, sun_row)[1]);
  const Rgb overhead = ToRgb(pixel(0, kHeight - 1));
  EXPECT_GT(overhead.b, 1.5f * overhead.r);
  for (const float value : pixels) ASSERT_TRUE(std::isfinite(value) && value >= 0);
}

TEST(Sky, GroundBeginsLowerFromHigherUp) {
  EXPECT_EQ(SKY_earth_intersection_angle(0), 0);
  // The horizon dips by about the root of 2 h / R: 10 km over a radius of some 6370 km gives
  // 0.056.
  EXPECT_NEAR(SKY_earth_intersection_angle(10000), 0.056f, 5e-4f);
}

TEST(Sky, LowSunIsGoldenAndSetsBelowTheHorizon) {
  float bottom[3], top[3];
  SKY_multiple_scattering_precompute_sun(0.09f, 0.01f, 0, 0.6f, 0.15f, 3, bottom, top);
  const Rgb low = ToRgb(top);
  EXPECT_GT(low.r, 1.3f * low.g);
  EXPECT_GT(low.g, 1.3f * low.b);

  SKY_multiple_scattering_precompute_sun(-0.2f, 0.01f, 0, 0.6f, 0.15f, 3, bottom, top);
  EXPECT_EQ(top[1], 0);
}

TEST(Sky, SceneUnderItHasTheSameLight) {
  TestScene test(4, 4);
  test.SetBackground(
      [](ccl::ShaderGraph& graph) {
        auto* sky = graph.create_node<ccl::SkyTextureNode>();
        sky->set("sun_elevation", kPi / 3);
        sky->set("sun_size", 0.53f * kPi / 180);
        sky->set("altitude", 0);
        sky->set("air_density", 0.6f);
        sky->set("aerosol_density", 0.15f);
        sky->set("ozone_density", 3);
        return sky->output("Color");
      },
      1.2f * 0.05f);
  test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}, test.AddShader([](ccl::ShaderGraph& graph) {
    auto* white = graph.create_node<ccl::DiffuseBsdfNode>();
    white->set("color", ccl::make_float3(1));
    return white->output("BSDF");
  }));
  test.LookAt({0, -3, 3}, {0, 0, 0}, 1);

  const ccl::float3 white = test.Render(64).Mean();

  EXPECT_NEAR(white.x, 2.7f, 0.1f);
  EXPECT_NEAR(white.y, 2.3f, 0.1f);
  EXPECT_NEAR(white.z, 2.05f, 0.1f);
}

// A photographed sky with a sun of one pixel, which is a half-lit pixel wider since the image is interpolated. It has
// to light a floor without fireflies, wherever it is turned to and however bright it is made.
TEST(Sky, TheSunInAnImageIsSampledWithItsSurroundings) {
  constexpr int kImageHeight = 1024, kImageWidth = 2 * kImageHeight, kSunRow = 3 * kImageHeight / 4;
  constexpr float kSky = 0.1f, kSun = 1.6e6f, kPixel = kPi / kImageHeight;
  std::vector<float> pixels(kImageWidth * kImageHeight, kSky);
  pixels[kSunRow * kImageWidth + 77] = kSun;
  const float elevation = (kSunRow + 0.5f - kImageHeight / 2) * kPixel;
  // The even sky gives pi times its radiance. The sun's pixel covers kPixel squared times the
  // cosine of its elevation, and the sine is for the floor: 0.31 + 7.53 = 7.84.
  const float irradiance = kSky * kPi + kSun * kPixel * kPixel * std::cos(elevation) * std::sin(elevation);

  TestScene test(16, 16);
  const ccl::ImageHandle image = AddImage(test, kImageWidth, 1, pixels);
  test.AddQuad({-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}, test.AddShader([](ccl::ShaderGraph& graph) {
    auto* white = graph.create_node<ccl::DiffuseBsdfNode>();
    white->set("color", ccl::make_float3(1));
    return white->output("BSDF");
  }));
  test.LookAt({0, -3, 3}, {0, 0, 0}, 1);
  // A turn about the vertical keeps the sun's elevation, so just the strength changes what is
  // expected: about 2.5, 2.5 and 0.62.
  for (const auto& [turn, strength] : {std::pair(0.0f, 1.0f), {1.0f, 1.0f}, {2.0f, 0.25f}}) {
    test.SetBackground(
        [&](ccl::ShaderGraph& graph) {
          auto* mapping = graph.create_node<ccl::MappingNode>();
          mapping->set("rotation", ccl::make_float3(0, 0, turn));
          graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("Generated"), mapping->input("Vector"));
          auto* texture = graph.create_node<ccl::EnvironmentTextureNode>();
          texture->handle = image;
          graph.connect(mapping->output("Vector"), texture->input("Vector"));
          return texture->output("Color");
        },
        strength);
    const Picture picture = test.Render(64);
    const float expected = irradiance / kPi * strength;
    EXPECT_NEAR(picture.Mean().x, expected, 0.01f * expected) << turn;
    // The mean can be right while a few pixels hold far too much, so the pixels are also checked
    // one by one.
    for (const ccl::float4& pixel : picture.pixels) ASSERT_NEAR(pixel.x, expected, 0.3f * expected) << turn;
  }
}

}  // namespace
