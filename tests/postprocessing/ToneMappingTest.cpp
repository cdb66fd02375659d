/*
 * Recomputes tone mapping on the CPU in double precision and compares it with what the chain draws
 * on the GPU. Expected applies exposure, white balance, tint and vignette, then the operator, then
 * contrast and the sRGB curve; this order matters, since the steps do not commute. Further tests
 * cover special values, information views, the checkered backplate, redrawing after changes and
 * transparency. A change to the formulas in the drawing code needs the same change here.
 */
#include <cmath>

#include "Chain.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"

namespace postprocessing {
namespace {

using Color = std::array<double, 3>;
using world::ToneMappingOperator;

template <class Function>
Color Each(const Color& color, Function function) {
  return {function(color[0]), function(color[1]), function(color[2])};
}

// Approximates the colour of a glowing body, with one fitted curve per channel. The bounds on t
// also keep the arguments of the logarithms and powers positive: log(t - 10) is used only above 19
// and pow(t - 60) only above 66.
Color TemperatureColor(double kelvin) {
  const double t = kelvin / 100;
  const double red = t <= 66 ? 1 : 1.2929362 * std::pow(t - 60, -0.13320476);
  const double green = t <= 66 ? 0.39008158 * std::log(t) - 0.6318414 : 1.1298909 * std::pow(t - 60, -0.075514846);
  const double blue = t >= 66 ? 1 : t <= 19 ? 0 : 0.5432068 * std::log(t - 10) - 1.1962541;
  return Each({red, green, blue}, [](double x) { return std::clamp(x, 0.0, 1.0); });
}

Color ApplyOperator(const world::ToneMappingData& settings, Color rgb) {
  switch (settings.tonemap_operator_type) {
    case ToneMappingOperator::kLinear:
      return rgb;
    case ToneMappingOperator::kReinhard: {
      // One factor for all three channels keeps their ratios. A luminance equal to the white point
      // lands on 1: for 4 the factor is (1 + 4 / 16) / (1 + 4) = 0.25.
      const double luminance = 0.2126 * rgb[0] + 0.7152 * rgb[1] + 0.0722 * rgb[2];
      // The lower bound keeps a white point of 0, which one of the cases uses, from dividing by
      // zero.
      const double white = std::max(settings.reinhard_white_point, 0.0001f);
      if (luminance == 0) return rgb;
      return Each(rgb, [&](double x) { return x * (1 + luminance / (white * white)) / (1 + luminance); });
    }
    case ToneMappingOperator::kACES:
      return Each(
          rgb, [](double x) { return std::clamp(x * (2.51 * x + 0.03) / (x * (2.43 * x + 0.59) + 0.14), 0.0, 1.0); });
    case ToneMappingOperator::kFilmic: {
      // The constant at the end is 0.004 / 0.06, the value of the fraction at x = 0, so black
      // stays black.
      const auto hable = [](double x) {
        return (x * (0.15 * x + 0.05) + 0.004) / (x * (0.15 * x + 0.5) + 0.06) - 0.06666666;
      };
      // Dividing by hable(11.2) sets the white level; with the doubling, an input of 5.6 comes out
      // as 1.
      return Each(rgb, [&](double x) { return hable(2 * x) / hable(11.2); });
    }
    case ToneMappingOperator::kPbrNeutral: {
      const double lowest = std::ranges::min(rgb);
      // Both branches give 0.04 at 0.08, so there is no step. Below that the offset shrinks: a
      // lowest channel of 0.04 loses 0.03 and keeps 0.01.
      const double offset = lowest < 0.08 ? lowest - 6.25 * lowest * lowest : 0.04;
      rgb = Each(rgb, [&](double x) { return x - offset; });
      const double peak = std::ranges::max(rgb);
      if (peak < 0.76) return rgb;
      // Squeezes peaks from 0.76 upwards into the range below 1. A peak of 0.76 stays as it is,
      // and a peak of 1 becomes 1 - 0.0576 / 0.48 = 0.88.
      const double new_peak = 1 - 0.0576 / (peak - 0.52);
      const double grey = 1 - 1 / (0.15 * (peak - new_peak) + 1);
      // Scales the colour down to the new peak and then blends it towards grey of that brightness,
      // more so the more the peak was lowered, so very bright colours fade to white.
      return Each(rgb, [&](double x) { return std::lerp(x * new_peak / peak, new_peak, grey); });
    }
  }
  return rgb;
}

// What the pixel at (u, v) should look like, 0 to 255.
Color Expected(const world::ToneMappingData& settings, const Light& light, double u, double v) {
  Color rgb{light.r, light.g, light.b};
  const Color temperature = TemperatureColor(settings.white_balance_temperature);
  // Temperatures are relative to 6500, where the approximation gives about (1, 0.997, 0.981) and
  // not pure white; dividing by it makes 6500 change nothing.
  const Color neutral = TemperatureColor(6500);
  // A positive tint moves towards magenta: 40 gives 1.06 for red and blue and 0.88 for green.
  const Color tint{1 + settings.white_balance_tint * 0.0015, 1 - settings.white_balance_tint * 0.003,
                   1 + settings.white_balance_tint * 0.0015};
  const double du = std::abs(0.5 - u) * 2;
  const double dv = std::abs(0.5 - v) * 2;
  // The darkening grows with the squared distance from the middle. At a corner du and dv are both
  // 1, so a vignette of 0.7 leaves 0.3 of the light; halfway along an edge it leaves 0.65.
  const double vignette = 1 - (du * du + dv * dv) / 2 * std::clamp(settings.vignette, 0.0f, 1.0f);
  for (std::size_t i = 0; i < 3; ++i) {
    rgb[i] = std::max(rgb[i] * std::exp2(settings.exposure) * temperature[i] / neutral[i] * tint[i], 0.0) * vignette;
  }
  return Each(ApplyOperator(settings, rgb), [&](double x) {
    const double from_middle = std::clamp(x, 0.0, 1.0) - 0.5;
    // Bends the curve around 0.5 and leaves 0, 0.5 and 1 in place. A contrast of 30 gives the
    // exponent 2^-0.3 = 0.81, which moves 0.75 up to about 0.785; a negative contrast pulls values
    // to the middle.
    const double steep = std::pow(std::abs(from_middle) * 2, std::exp2(-0.01 * settings.contrast)) / 2;
    const double contrasted = std::copysign(steep, from_middle) + 0.5;
    const double encoded = contrasted <= 0.0031308 ? 12.92 * contrasted : 1.055 * std::pow(contrasted, 1 / 2.4) - 0.055;
    return encoded * 255;
  });
}

class ToneMapping : public Chain {};

TEST_F(ToneMapping, AgreesWithItsFormulas) {
  constexpr cgmath::Size<int> kSize{16, 8};
  std::vector<Light> frame;
  // Brightness doubles from column to column, from 2^-10 to 2^5, and the row selects the mix of
  // channels.
  for (int i = 0; i < kSize.width * kSize.height; ++i) {
    // Colours of all hues, from black to far above white.
    const float brightness = std::exp2(static_cast<float>(i % 16) - 10);
    const auto channel = [&](int shift) { return brightness * static_cast<float>((i / 16 + shift) % 8); };
    // Alpha runs through 0, 0.5 and 1.
    frame.push_back({channel(0), channel(3), channel(6), static_cast<float>(i % 3) / 2});
  }

  const std::vector<world::ToneMappingData> cases{
      {.tonemap_operator_type = ToneMappingOperator::kLinear},
      {.tonemap_operator_type = ToneMappingOperator::kReinhard, .reinhard_white_point = 4},
      {.tonemap_operator_type = ToneMappingOperator::kReinhard, .reinhard_white_point = 0},
      {.tonemap_operator_type = ToneMappingOperator::kACES},
      {.tonemap_operator_type = ToneMappingOperator::kFilmic},
      {.tonemap_operator_type = ToneMappingOperator::kPbrNeutral},
      {.exposure = -1.5f, .vignette = 0.7f},
      {.white_balance_temperature = 3200, .white_balance_tint = 40, .contrast = 30},
      {.white_balance_temperature = 9000, .white_balance_tint = -60, .contrast = -50},
      {.white_balance_temperature = 1500},
  };
  for (std::size_t i = 0; i < cases.size(); ++i) {
    SCOPED_TRACE(testing::Message() << "case " << i);
    Set(cases[i]);
    const std::vector<Pixel> picture = Show(kSize, frame);
    // An assertion that ends the test, because the loop below indexes both lists with the same p.
    ASSERT_EQ(picture.size(), frame.size());
    for (std::size_t p = 0; p < picture.size(); ++p) {
      const int x = static_cast<int>(p) % kSize.width;
      const int y = static_cast<int>(p) / kSize.width;
      const auto [r, g, b, a] = frame[p];
      // Frames hold colours multiplied by their alpha, so this divides it out again. With an alpha
      // of 0 there is nothing to divide by, and the channels count as they are.
      const Light straight = a > 0 ? Light{r / a, g / a, b / a, a} : frame[p];
      // The half moves to the centre of the pixel, which is where the vignette is evaluated: the
      // first column has u = 0.5 / 16.
      const Color expected = Expected(cases[i], straight, (x + 0.5) / kSize.width, (y + 0.5) / kSize.height);
      // One step of 255 is allowed for rounding and for the GPU's lower precision.
      ASSERT_NEAR(picture[p].x, expected[0], 1) << x << ", " << y;
      ASSERT_NEAR(picture[p].y, expected[1], 1) << x << ", " << y;
      ASSERT_NEAR(picture[p].z, expected[2], 1) << x << ", " << y;
      ASSERT_NEAR(picture[p].w, frame[p].a * 255, 1) << x << ", " << y;
    }
  }
}

TEST_F(ToneMapping, ShowsInfiniteLightAsWhiteAndWhatIsNoNumberAsBlack) {
  const float infinity = std::numeric_limits<float>::infinity();
  const float nan = std::numeric_limits<float>::quiet_NaN();
  // The bare formulas would not tell the two apart: the ACES fraction, for one, turns infinity
  // into infinity / infinity, which is no number either.
  const std::vector<Pixel> picture = Show({2, 1}, {{infinity, infinity, infinity}, {nan, nan, nan}});
  EXPECT_THAT(picture, testing::ElementsAre(Pixel{255, 255, 255, 255}, Pixel{0, 0, 0, 255}));
}

TEST_F(ToneMapping, OnlyEncodesTheDataOfInformationViews) {
  // Strong settings, so that the picture would clearly change if one of them were applied to the
  // normals.
  Set(world::ToneMappingData{.exposure = 3, .vignette = 1, .white_balance_temperature = 2000, .contrast = 80});
  Set(world::RenderMethodData{.method = world::RenderMethod::kShadingNormals});
  // Only the sRGB curve is left: 0.5 becomes 0.735, which is 188 of 255.
  EXPECT_THAT(Show({1, 1}, {{0.5f, 1, 0}}), testing::ElementsAre(Pixel{188, 255, 0, 255}));

  Set(world::RenderMethodData{.method = world::RenderMethod::kGlobalIllumination});
  EXPECT_THAT(Show({1, 1}, {{0.5f, 1, 0}}), testing::Not(testing::ElementsAre(Pixel{188, 255, 0, 255})));
}

TEST_F(ToneMapping, ShowsCheckersBehindATransparentBackground) {
  world::ToneMappingData settings{.backplate_type = world::BackplateType::kCheckers,
                                  .checkers_size = 2,
                                  .checkers_color_even = {0, 0, 1},
                                  .checkers_color_odd = {1, 0, 0}};
  const Pixel even{0, 0, 255, 255}, odd{255, 0, 0, 255};
  const std::vector<Light> transparent(8, Light{0, 0, 0, 0});

  Set(settings);
  // Squares of 2 pixels: columns 0 and 1 are even, 2 and 3 odd, and both rows lie in the same row
  // of squares.
  EXPECT_THAT(Show({4, 2}, transparent), testing::ElementsAre(even, even, odd, odd, even, even, odd, odd));

  // Squares without a size cannot alternate, so the even colour has to fill the picture.
  settings.checkers_size = 0;
  Set(settings);
  EXPECT_THAT(Show({4, 2}, transparent), testing::Each(even));
}

TEST_F(ToneMapping, DrawsAgainOnlyWhenSomethingChanged) {
  const auto is_white = testing::ElementsAre(Pixel{255, 255, 255, 255});
  // Returns a shared pointer by value, so the copy in first keeps the old texture alive for the
  // checks further down.
  const auto output = [&] { return world_.ctx().get<world::ToneMappedResult>().output.texture; };
  Set(world::ToneMappingData{.tonemap_operator_type = ToneMappingOperator::kLinear});
  EXPECT_THAT(Show({1, 1}, {{0.25f, 0.25f, 0.25f}}), testing::Not(is_white));
  const auto first = output();

  Set(world::ToneMappingData{.exposure = 2, .tonemap_operator_type = ToneMappingOperator::kLinear});
  // No new frame is published here; the changed settings alone must cause the drawing. Two steps
  // of exposure turn 0.25 into 1.
  EXPECT_THAT(Show(), is_white);
  EXPECT_EQ(output(), first);
  // Only the operator differs now. It takes 0.04 off the 1 and squeezes the remaining 0.96 to
  // about 0.87, so white is gone.
  Set(world::ToneMappingData{.exposure = 2, .tonemap_operator_type = ToneMappingOperator::kPbrNeutral});
  EXPECT_THAT(Show(), testing::Not(is_white));

  // Another size needs another texture; whoever still shows the old one keeps it.
  Show({2, 1}, {{}, {}});
  EXPECT_NE(output(), first);
  EXPECT_TRUE(first->IsValid());

  Publish(nullptr);
  RunFrame();
  EXPECT_EQ(output(), nullptr);
}

TEST_F(ToneMapping, GivesAColourThatDoesNotDependOnAlpha) {
  // Divided by their alphas, all three are a red of 0.4.
  const auto pixels = Show({3, 1}, {{0.4f, 0, 0, 1}, {0.2f, 0, 0, 0.5f}, {0.1f, 0, 0, 0.25f}});
  EXPECT_EQ(pixels[1].x, pixels[0].x);
  EXPECT_EQ(pixels[2].x, pixels[0].x);
  EXPECT_EQ(pixels[2].w, 64);
}

}  // namespace
}  // namespace postprocessing
