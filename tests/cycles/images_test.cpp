// Images on surfaces and around the scene: orientation, borders, formats.

#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "TestScene.h"

using ccl::float3;
using ccl::ShaderGraph;

namespace {

// Two by two pixels: red and green in the first row, blue and white in the second.
const std::vector<float> kFourColors = {1, 0, 0, 0, 1, 0, 0, 0, 1, 1, 1, 1};

// The colour and alpha at a place of an image.
float3 ShowAt(TestScene& test, const ccl::ImageHandle& image, float3 position, const char* output = "Color") {
  test.LookAt({0, 0, 0}, {0, 1, 0}, 0.1f);
  // The texture gets a constant coordinate, so the whole wall shows the image's value at that
  // position, wherever the camera's ray meets it. The wall glows, so no light is needed. A call
  // adds a wall to the scene, so two values that are to be compared need two scenes.
  test.AddWall(test.AddGlow([&](ShaderGraph& graph) {
    auto* texture = graph.create_node<ccl::ImageTextureNode>();
    texture->handle = image;
    graph.connect(Constant(graph, position), texture->input("Vector"));
    return texture->output(output);
  }));
  return test.Render(1).Color(0, 0);
}

TEST(Images, FirstRowIsAtTheBottomOfAWall) {
  TestScene test(2, 2);
  // No height is passed: 12 values with 3 channels and 2 pixels in a row make two rows. Extending
  // keeps the opposite border from fading into the outer pixels.
  const ccl::ImageHandle image = AddImage(test, 2, 3, kFourColors, ccl::EXTENSION_EXTEND);
  test.AddWall(test.AddGlow([&](ShaderGraph& graph) {
    auto* texture = graph.create_node<ccl::ImageTextureNode>();
    texture->handle = image;
    return texture->output("Color");
  }));

  const Picture picture = test.Render(256);

  // Interpolation mixes neighbours into a quarter of the wall, which leaves roughly three quarters
  // of the pixel's own colour. The letters name the channels above 0.6: white gives "rgb", an even
  // mix of all four pixels gives nothing.
  const auto strongest = [&](int x, int y) {
    const float3 c = picture.Color(x, y);
    return std::string(c.x > 0.6f ? "r" : "") + (c.y > 0.6f ? "g" : "") + (c.z > 0.6f ? "b" : "");
  };
  EXPECT_EQ(strongest(0, 0), "r");
  EXPECT_EQ(strongest(1, 0), "g");
  EXPECT_EQ(strongest(0, 1), "b");
  EXPECT_EQ(strongest(1, 1), "rgb");
}

TEST(Images, GoOnBeyondTheirBordersAsAsked) {
  // One row: 1, 0, 0, 0.5. The pixels' middles are at 1/8, 3/8, 5/8 and 7/8.
  const struct {
    ccl::ExtensionType extension;
    float u, expected;
  } cases[] = {
      {ccl::EXTENSION_REPEAT, 1.125f, 1},  {ccl::EXTENSION_REPEAT, -0.125f, 0.5f}, {ccl::EXTENSION_REPEAT, 0, 0.75f},
      {ccl::EXTENSION_EXTEND, 1.5f, 0.5f}, {ccl::EXTENSION_EXTEND, -7, 1},         {ccl::EXTENSION_CLIP, 1.125f, 0},
      {ccl::EXTENSION_CLIP, 0.125f, 1},    {ccl::EXTENSION_CLIP, 0, 0.5f},         {ccl::EXTENSION_REPEAT, 0.25f, 0.5f},
  };
  for (const auto& [extension, u, expected] : cases) {
    TestScene test(1, 1);
    // v = 0.5 is the middle of the single row, so values fade along u alone. When repeating, 1.125
    // is 0.125 again, the first pixel's middle, and 0 lies between the last and the first pixel:
    // (0.5 + 1) / 2 = 0.75. Clipping has 0 outside, so the same place gives (0 + 1) / 2 = 0.5.
    // Extending keeps the border pixel's value however far away, as at -7.
    const float3 color = ShowAt(test, AddImage(test, 4, 1, {1, 0, 0, 0.5f}, extension), {u, 0.5f, 0});
    EXPECT_NEAR(color.x, expected, 1e-3f) << "extension " << extension << " at " << u;
  }
}

TEST(Images, EveryNumberOfChannelsGivesColorAndAlpha) {
  using Bytes = std::vector<std::uint8_t>;
  // A byte stands for its value / 255: 51 is 0.2, 102 is 0.4 and 204 is 0.8. One or two channels
  // are grey, the second or fourth is alpha, and without one alpha is 1. The last case also shows
  // that alpha doesn't scale the colour.
  const struct {
    int channels;
    Bytes pixel;
    float3 color;
    float alpha;
  } cases[] = {
      {1, {51}, {0.2f, 0.2f, 0.2f}, 1},
      {2, {51, 102}, {0.2f, 0.2f, 0.2f}, 0.4f},
      {3, {51, 102, 255}, {0.2f, 0.4f, 1}, 1},
      {4, {51, 102, 255, 204}, {0.2f, 0.4f, 1}, 0.8f},
  };
  for (const auto& [channels, pixel, color, alpha] : cases) {
    TestScene test(1, 1), alpha_test(1, 1);
    const float3 shown = ShowAt(test, AddImage(test, 1, channels, pixel), {});
    const float3 shown_alpha = ShowAt(alpha_test, AddImage(alpha_test, 1, channels, pixel), {}, "Alpha");
    EXPECT_LT(ccl::len(shown - color), 2e-3f) << channels << " channels";
    EXPECT_NEAR(shown_alpha.x, alpha, 1e-3f) << channels << " channels";
  }
}

TEST(Images, SrgbIsDecoded) {
  TestScene test(1, 1);
  const auto image = AddImage<std::uint8_t>(test, 1, 3, {188, 0, 255}, ccl::EXTENSION_REPEAT, ccl::u_colorspace_srgb);
  const float3 color = ShowAt(test, image, {});
  // 188 / 255 = 0.737 decodes to ((0.737 + 0.055) / 1.055) ^ 2.4 = 0.503, while 0 and 1 stay as
  // they are.
  EXPECT_NEAR(color.x, 0.503f, 2e-3f);
  EXPECT_EQ(color.y, 0);
  EXPECT_NEAR(color.z, 1, 1e-3f);

  // Half way between black and white pixels lies the middle of the encoded values.
  TestScene between(1, 1);
  const auto edge = AddImage<std::uint8_t>(between, 2, 1, {0, 255}, ccl::EXTENSION_EXTEND, ccl::u_colorspace_srgb);
  // u = 0.5 is midway between the pixels' middles at 0.25 and 0.75. The encoded 0.5 decodes to
  // 0.214; decoding before interpolating would give 0.5.
  EXPECT_NEAR(ShowAt(between, edge, {0.5f, 0.5f, 0}).x, 0.214f, 2e-3f);
}

TEST(Images, MissingOnesAreMagenta) {
  const float3 magenta{1, 0, 1};
  // One scene gets a handle without an image, the other an image without pixels.
  TestScene empty(1, 1), failed(1, 1);
  EXPECT_EQ(ShowAt(empty, {}, {}), magenta);
  EXPECT_EQ(ShowAt(failed, AddImage<float>(failed, 1, 1, {}), {}), magenta);
}

TEST(Images, EqualOnesAreLoadedOnce) {
  TestScene test(1, 1);
  // The count is static, so loads from other tests have to be cleared before the images are added.
  PixelLoader<float>::load_count = 0;
  const ccl::ImageHandle first = AddImage<float>(test, 1, 1, {0.5f}), second = AddImage<float>(test, 1, 1, {0.5f});
  ShowAt(test, first, {});
  ShowAt(test, second, {});
  EXPECT_EQ(PixelLoader<float>::load_count, 1);
}

TEST(Images, BoxProjectionShowsTheImageOnEverySide) {
  // The image tells u in red and v in green, so a pixel of the picture tells which coordinates it got.
  std::vector<float> ramp;
  // A pixel holds the coordinates of its own middle, so away from the borders interpolation gives
  // back u and v themselves.
  for (int y = 0; y < 64; ++y) {
    for (int x = 0; x < 64; ++x) ramp.insert(ramp.end(), {(x + 0.5f) / 64, (y + 0.5f) / 64, 0});
  }
  const float3 p{0.3f, 0.6f, 0.8f};
  const struct {
    float3 side;
    float u, v;
  } cases[] = {
      {{1, 0, 0}, p.y, p.z / 2},  {{-1, 0, 0}, 1 - p.y, p.z / 2}, {{0, 1, 0}, 1 - p.x, p.z / 2},
      {{0, -1, 0}, p.x, p.z / 2}, {{0, 0, 1}, 1 - p.y, p.x / 2},  {{0, 0, -1}, p.y, p.x / 2},
  };
  for (const auto& [side, u, v] : cases) {
    TestScene test(1, 1);
    const ccl::ImageHandle image = AddImage(test, 64, 3, ramp);
    ccl::Shader* shader = test.AddGlow([&](ShaderGraph& graph) {
      auto* texture = graph.create_node<ccl::ImageTextureNode>();
      texture->handle = image;
      texture->set("projection", ccl::IMAGE_PROJECTION_BOX);
      texture->set("projection_blend", 0.2f);
      // Halves the coordinate along the image's height: p.z = 0.8 gives v = 0.4, and p.x = 0.3
      // gives 0.15.
      texture->set("projection_aspect", 0.5f);
      // With a fixed position, the normal of the face is all that tells the sides apart.
      graph.connect(Constant(graph, p), texture->input("Vector"));
      return texture->output("Color");
    });
    // A square around the origin that faces this side.
    const float3 x = std::fabs(side.x) > 0 ? float3{0, 1, 0} : float3{1, 0, 0}, y = ccl::cross(side, x);
    // cross(x, y) is the side again, so the corners run counterclockwise as the camera sees them.
    // For +x, x is (0, 1, 0) and y is (0, 0, 1).
    test.AddQuad(-x - y, x - y, x + y, y - x, shader);
    test.LookAt(side * 3.0f, {0, 0, 0}, 0.1f);
    const float3 color = test.Render(1).Color(0, 0);
    EXPECT_NEAR(color.x, u, 5e-3f) << side.x << side.y << side.z;
    EXPECT_NEAR(color.y, v, 5e-3f) << side.x << side.y << side.z;
  }
}

TEST(Images, EnvironmentsAreTheRightWayRound) {
  // Eight by four pixels that all differ; as the product places them, the middle column looks along +x, the top row up.
  constexpr int kWidth = 8, kHeight = 4;
  std::vector<float> pixels;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) pixels.insert(pixels.end(), {x / 8.0f, y / 4.0f, 1});
  }
  TestScene test(1, 1);
  const ccl::ImageHandle image = AddImage(test, kWidth, 3, pixels);
  test.SetBackground([&](ShaderGraph& graph) {
    auto* coordinate = graph.create_node<ccl::TextureCoordinateNode>();
    auto* mapping = graph.create_node<ccl::MappingNode>();
    auto* texture = graph.create_node<ccl::EnvironmentTextureNode>();
    texture->handle = image;
    // Without this the first row would be at the bottom, as on a wall; turning z over puts it at
    // the top.
    mapping->set("scale", ccl::make_float3(1, 1, -1));
    graph.connect(coordinate->output("Generated"), mapping->input("Vector"));
    graph.connect(mapping->output("Vector"), texture->input("Vector"));
    return texture->output("Color");
  });

  for (const auto& [x, y] : {std::pair(1, 0), {4, 1}, {6, 2}, {7, 3}}) {
    // Aims at the middle of a pixel, where no neighbour mixes in. For (4, 1) the elevation is 22.5
    // degrees and the azimuth -22.5, which has to show red 4 / 8 and green 1 / 4.
    const float elevation = ccl::kPi * (0.5f - (y + 0.5f) / kHeight);
    const float azimuth = 2 * ccl::kPi * (0.5f - (x + 0.5f) / kWidth);
    test.LookAt({0, 0, 0},
                {std::cos(elevation) * std::cos(azimuth), std::cos(elevation) * std::sin(azimuth), std::sin(elevation)},
                0.1f);
    const float3 color = test.Render(1).Color(0, 0);
    EXPECT_NEAR(color.x, x / 8.0f, 5e-3f) << x << ", " << y;
    EXPECT_NEAR(color.y, y / 4.0f, 5e-3f) << x << ", " << y;
  }
}

}  // namespace
