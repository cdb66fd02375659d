/*
 * Runs the denoising filter through its C interface on synthetic pictures and compares the results
 * with what a noiseless picture would show. The picture tests build a Picture from a grey
 * function, pass it through Denoise and judge the result by its error or by single pixels. Random
 * generators start from a fixed seed. The last test provokes errors instead and reads them back
 * from the device.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <vector>

#include "Half.h"
#include "OpenImageDenoise/oidn.h"

namespace {

// RGBA; the filter sees RGB only.
struct Picture {
  int width, height;
  // Four halves a pixel, 8 bytes in all, row after row without padding; the strides in SetImage
  // rely on this.
  std::vector<std::uint16_t> pixels;

  // Calls grey once a pixel, row by row, which matters because the noise functions draw new random
  // numbers in each call. Alpha gets the bare number x, not a half, so that a test can recognise
  // it bit for bit.
  Picture(int width, int height, const std::function<float(int x, int y)>& grey) : width(width), height(height) {
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const std::uint16_t value = oidn::FloatToHalf(grey(x, y));
        pixels.insert(pixels.end(), {value, value, value, static_cast<std::uint16_t>(x)});
      }
    }
  }
  float At(int x, int y) const { return oidn::HalfToFloat(pixels[(static_cast<std::size_t>(y) * width + x) * 4]); }
};

class DenoiserTest : public testing::Test {
 protected:
  ~DenoiserTest() override {
    oidnReleaseFilter(filter_);
    oidnReleaseDevice(device_);
  }

  // The buffer wraps the picture's own memory, so the picture has to live, and its vector must not
  // grow, until the filter has run. Three halves are taken from every 8 bytes, which skips alpha.
  // The release gives up only this reference; the filter keeps its own.
  void SetImage(const char* name, Picture& picture) {
    const OIDNBuffer buffer = oidnNewSharedBuffer(device_, picture.pixels.data(), picture.pixels.size() * 2);
    oidnSetFilterImage(filter_, name, buffer, OIDN_FORMAT_HALF3, picture.width, picture.height, 0, 8,
                       picture.width * 8);
    oidnReleaseBuffer(buffer);
  }

  Picture Denoise(Picture noisy) {
    // The copy gives the output its size and its alpha, which the filter should not touch.
    Picture result = noisy;
    SetImage("color", noisy);
    SetImage("output", result);
    oidnSetFilterBool(filter_, "hdr", true);
    oidnCommitFilter(filter_);
    oidnExecuteFilterAsync(filter_);
    // Execution may still be going on when the call above returns. Without this wait the result
    // could be read, and noisy destroyed, too early.
    oidnSyncDevice(device_);
    EXPECT_EQ(oidnGetDeviceError(device_, nullptr), OIDN_ERROR_NONE);
    return result;
  }

  // Has to be declared before filter_, whose initialiser uses it, and committed before a filter is
  // made from it.
  OIDNDevice device_ = [] {
    const OIDNDevice device = oidnNewDevice(OIDN_DEVICE_TYPE_CPU);
    oidnCommitDevice(device);
    return device;
  }();
  OIDNFilter filter_ = oidnNewFilter(device_, "RT");
};

constexpr int kWidth = 150, kHeight = 130;

// Error against the clean picture, fireflies limited as a screen limits them.
double Error(const Picture& picture, const std::function<float(int, int)>& clean) {
  double sum = 0;
  for (int y = 0; y < kHeight; ++y) {
    // Only the picture is limited, so a reference above 1 must be limited by the caller, as
    // on_screen does below.
    for (int x = 0; x < kWidth; ++x) sum += std::pow(std::min(picture.At(x, y), 1.f) - clean(x, y), 2);
  }
  return std::sqrt(sum / (kWidth * kHeight));
}

TEST_F(DenoiserTest, RemovesNoiseAndFirefliesButKeepsEdges) {
  const auto clean = [](int x, int y) { return (x < 70 ? .2f : .6f) + .001f * static_cast<float>(y); };
  std::mt19937 random(1);
  // Shape 16 has mean 16 and deviation 4, so after the division the light varies by a quarter
  // around 1.
  std::gamma_distribution<float> light(16);  // the sum of 16 samples
  const Picture noisy(kWidth, kHeight,
                      [&](int x, int y) { return random() % 500 == 0 ? 30 : clean(x, y) * light(random) / 16; });

  const Picture result = Denoise(noisy);

  EXPECT_LT(Error(result, clean), Error(noisy, clean) / 8);
  // The step at x = 70 is .4 high, and more than .25 of it must remain within three columns.
  for (int y = 20; y < 100; ++y) EXPECT_GT(result.At(71, y) - result.At(68, y), .25f) << y;
  EXPECT_EQ(result.pixels[4 * 7 + 3], 7) << "alpha";
}

// As the tracer makes a picture: each of 16 samples a pixel counts in all pixels under a gaussian.
Picture Splat(const std::function<float(float x, float y)>& sample) {
  std::vector<float> samples;
  // Sample columns 4 * x to 4 * x + 19 belong to pixel x and lie from -2.375 to 2.375 around it.
  // With two extra pixels on each side the border pixels get all 400 samples too: pixel 149 ends
  // at column 615, the last of 616.
  const auto place = [](int index) { return (static_cast<float>(index) + .5f) / 4 - 2.5f; };
  constexpr int kColumns = 4 * (kWidth + 4), kRows = 4 * (kHeight + 4);
  for (int i = 0; i < kColumns * kRows; ++i) samples.push_back(sample(place(i % kColumns), place(i / kColumns)));
  return {kWidth, kHeight, [&](int x, int y) {
            float sum = 0, weights = 0;
            for (int i = 0; i < 20 * 20; ++i) {
              const float dx = place(i % 20), dy = place(i / 20);
              const float weight = std::exp(-(dx * dx + dy * dy) / (2 * .625f * .625f));
              sum += weight * samples[(4 * y + i / 20) * kColumns + 4 * x + i % 20];
              weights += weight;
            }
            return sum / weights;
          }};
}

TEST_F(DenoiserTest, RemovesSplattedNoiseAroundLampsOfAnyBrightness) {
  for (const float lamp : {1.f, 300.f, 30000.f}) {
    const auto is_lamp = [](float x, float y) { return std::hypot(x - 60, y - 70) < 12; };
    std::mt19937 random(1);
    std::exponential_distribution<float> light;
    const Picture noisy = Splat([&](float x, float y) { return is_lamp(x, y) ? lamp : .2f * light(random); });
    // The blurred rim of the lamp belongs to the right answer, so the reference goes through Splat
    // as well.
    const Picture exact = Splat([&](float x, float y) { return is_lamp(x, y) ? lamp : .2f; });
    const auto on_screen = [&](int x, int y) { return std::min(exact.At(x, y), 1.f); };

    const Picture result = Denoise(noisy);

    EXPECT_LT(Error(result, on_screen), Error(noisy, on_screen) / 3) << lamp;
    EXPECT_NEAR(result.At(60, 70), lamp, .02f * lamp);
  }
}

TEST_F(DenoiserTest, LeavesCleanPicturesAlone) {
  const auto clean = [](int x, int y) {
    return ((x / 10 + y / 10) % 2 == 0 ? .1f : .8f) + .001f * static_cast<float>(x);
  };
  EXPECT_LT(Error(Denoise(Picture(kWidth, kHeight, clean)), clean), .025);
}

// The last pass of a long render must not take more detail than noise.
TEST_F(DenoiserTest, BringsLongRendersCloserToo) {
  const auto grain = [](int x, int y) {
    const auto u = static_cast<float>(x), v = static_cast<float>(y);
    return .3f + .02f * std::sin(1.1f * u + 3 * std::sin(.07f * v)) + .01f * std::sin(.5f * u + .9f * v);
  };
  for (const float samples : {64.f, 1024.f, 16384.f}) {
    std::mt19937 random(1);
    // The relative noise is 1 / sqrt(samples): an eighth, a 32nd and a 128th.
    std::gamma_distribution<float> light(samples);
    const Picture noisy(kWidth, kHeight, [&](int x, int y) { return grain(x, y) * light(random) / samples; });

    // Where next to no noise is left, the picture may come back as it was.
    EXPECT_LE(Error(Denoise(noisy), grain), (samples < 10000 ? .9 : 1) * Error(noisy, grain)) << samples;
  }
}

// A dark room that is seen through a door keeps its grain for longer than the rest of the picture.
TEST_F(DenoiserTest, RemovesGrainFromOnePlaceOfACleanPicture) {
  const auto is_dark = [](int x, int y) { return x >= 60 && x < 80 && y >= 50 && y < 70; };
  std::mt19937 random(1);
  std::gamma_distribution<float> light(60);
  // The dark square covers 400 of 19500 pixels, so a noise level averaged over the picture would
  // come out as almost none.
  const Picture noisy(kWidth, kHeight, [&](int x, int y) { return is_dark(x, y) ? .04f * light(random) / 60 : .5f; });
  const Picture result = Denoise(noisy);
  const auto grain = [&](const Picture& picture) {
    float sum = 0;
    // Leaves out three pixels on each side, where the bright surroundings may blur in.
    for (int y = 53; y < 67; ++y) {
      for (int x = 63; x < 77; ++x) sum += std::pow(picture.At(x, y) - .04f, 2.f);
    }
    return sum;
  };
  EXPECT_LT(grain(result), grain(noisy) / 10);
}

// A lit house fills a tenth of a night.
TEST_F(DenoiserTest, RemovesNoiseFromWhatIsLitInANightPicture) {
  const auto clean = [](int x, int y) { return x >= 50 && x < 94 && y >= 40 && y < 84 ? .6f : 2e-5f; };
  std::mt19937 random(1);
  std::gamma_distribution<float> light(16);
  const Picture noisy(kWidth, kHeight, [&](int x, int y) { return clean(x, y) * light(random) / 16; });
  EXPECT_LT(Error(Denoise(noisy), clean), Error(noisy, clean) / 5);
}

TEST_F(DenoiserTest, KeepsTheLightThatFewPathsFind) {
  // A quarter of the light is in every tenth pixel.
  std::mt19937 random(1);
  // The means are 16 * .15 / 16 = .15 and .1 * .5 = .05, together .2. Dropping the rare light as
  // fireflies would leave about .15.
  std::gamma_distribution<float> common(16, .15f / 16), rare(.1f, .5f);
  const Picture result = Denoise(Picture(kWidth, kHeight, [&](int, int) { return common(random) + rare(random); }));

  EXPECT_LT(Error(result, [](int, int) { return .2f; }), .01);
}

TEST_F(DenoiserTest, TakesPicturesOfAnySize) {
  for (const auto& [width, height] : {std::pair(1, 1), {3, 200}, {65, 2}, {130, 67}, {1100, 20}}) {
    const Picture result = Denoise(Picture(width, height, [](int, int) { return .5f; }));
    EXPECT_NEAR(result.At(width - 1, height - 1), .5f, .01f) << width << "x" << height;
  }
}

TEST_F(DenoiserTest, ReportsWhatIsWrong) {
  const auto error = [&] {
    const char* message = nullptr;
    // Reading an error also clears it, which is why the second of two calls further down gives an
    // empty string.
    oidnGetDeviceError(device_, &message);
    return std::string(message ? message : "");
  };
  EXPECT_EQ(oidnNewDevice(OIDN_DEVICE_TYPE_CUDA), nullptr);
  EXPECT_EQ(oidnNewFilter(device_, "RTLightmap"), nullptr);
  EXPECT_EQ(error(), "Unknown filter: RTLightmap");

  oidnExecuteFilterAsync(filter_);
  EXPECT_EQ(error(), "Changes to the device or the filter are not committed");

  Picture small(4, 4, [](int, int) { return 0.f; });
  SetImage("color", small);
  SetImage("output", small);
  const OIDNBuffer buffer = oidnNewSharedBuffer(device_, small.pixels.data(), small.pixels.size() * 2);
  // Five rows of 32 bytes need 160 bytes, but the buffer has 4 * 4 * 8 = 128. The refused image
  // also leaves the filter without the color set before, as the commit below reports.
  oidnSetFilterImage(filter_, "color", buffer, OIDN_FORMAT_HALF3, 4, 5, 0, 8, 32);
  oidnReleaseBuffer(buffer);
  EXPECT_EQ(error(), "A filter image reaches beyond its buffer");
  EXPECT_EQ(error(), "");
  oidnCommitFilter(filter_);
  EXPECT_EQ(error(), "The filter lacks its color or its output image");
}

}  // namespace
