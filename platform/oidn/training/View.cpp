#include "View.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <thread>
#include <utility>
#include <vector>

#include "Half.h"
#include "Random.h"
#include "Scene.h"
#include "session/session.h"

namespace oidn::training {
namespace {

// Keeps the last picture.
class Screen final : public ccl::DisplayDriver {
 public:
  void next_tile_begin() override {}
  bool update_begin(const Params& params, int, int) override {
    pixels.resize(static_cast<std::size_t>(params.size.x) * params.size.y);
    return true;
  }
  void update_end() override {}
  ccl::half4* map_texture_buffer() override { return pixels.data(); }
  void unmap_texture_buffer() override {}
  void zero() override {}
  void draw(const Params&) override {}

  std::vector<ccl::half4> pixels;
};

// The pixel filter decides how the noise of neighbours is related, and some people choose another than the usual one.
void SetUpLikeTheProduct(ccl::Scene& scene, Random& random) {
  const bool is_box = random.Chance(0.08f);
  const float other_width = is_box && random.Chance(0.6f) ? 1 : random.Range(1, 4);
  scene.film->set("filter_type", is_box ? ccl::FILTER_BOX : ccl::FILTER_GAUSSIAN);
  scene.film->set("filter_width", is_box || random.Chance(0.08f) ? other_width : 2.5f);
  for (const char* limit : {"max_bounce", "max_diffuse_bounce", "max_glossy_bounce"}) scene.integrator->set(limit, 5);
  scene.integrator->set("transparent_max_bounce", 64);
  scene.integrator->set("filter_glossy", 1.0f);
  scene.integrator->set("sample_clamp_direct", 10.0f);
  scene.integrator->set("sample_clamp_indirect", 10.0f);
}

// The renderer's random numbers depend on the width of the picture: a margin on both sides makes other ones.
void Render(ccl::Session& session, const Screen& screen, int samples, int margin, View::Image& image) {
  constexpr int kSize = View::kSize;
  const int width = kSize + 2 * margin;
  ccl::SessionParams params = session.rendered_params();
  params.samples = samples;
  {
    const std::lock_guard lock(session.scene->mutex);
    session.scene->camera->set("full_width", width);
    session.scene->camera->set("full_height", kSize);
    session.scene->camera->compute_auto_viewplane();
    session.progress.set_status("");
    session.reset(params, {width, kSize, width, kSize});
  }
  while (session.progress.get_status() != "Rendering Done") std::this_thread::sleep_for(std::chrono::milliseconds(1));

  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) {
      const ccl::half4 pixel = screen.pixels[static_cast<std::size_t>(y) * width + margin + x];
      const std::uint16_t color[] = {pixel.x, pixel.y, pixel.z};
      std::ranges::copy(color, image[y][x]);
    }
  }
}

float Brightness(const std::uint16_t (&color)[3]) {
  return (HalfToFloat(color[0]) + HalfToFloat(color[1]) + HalfToFloat(color[2])) / 3;
}

// How far two renders differ, from 0 to 1, where there is light in any of them.
float MeasureNoise(const View::Image& first, const View::Image& second) {
  float sum = 0;
  int num_lit = 0;
  for (int y = 0; y < View::kSize; ++y) {
    for (int x = 0; x < View::kSize; ++x) {
      const float a = Brightness(first[y][x]), b = Brightness(second[y][x]);
      if (a + b <= 1e-4f) continue;
      sum += std::abs(a - b) / (a + b);
      ++num_lit;
    }
  }
  return num_lit > View::kSize * View::kSize / 2 ? sum / static_cast<float>(num_lit) : 1;
}

// The mean squared step between blocks of pixels, as a logarithm. Noise drops out of the product of two renders.
float MeasureDetail(const View::Image& first, const View::Image& second) {
  constexpr int kBlock = 4, kSteps = View::kSize / kBlock - 1;
  const auto level = [](const View::Image& image, int column, int row) {
    float sum = 1e-3f;
    for (int i = 0; i < kBlock * kBlock; ++i) {
      sum += Brightness(image[row * kBlock + i / kBlock][column * kBlock + i % kBlock]);
    }
    return std::log(sum);
  };
  float sum = 0;
  for (int row = 0; row < kSteps; ++row) {
    for (int column = 0; column < kSteps; ++column) {
      const auto step = [&](const View::Image& image, int right, int up) {
        return std::clamp(level(image, column + right, row + up) - level(image, column, row), -0.5f, 0.5f);
      };
      sum += step(first, 1, 0) * step(second, 1, 0) + step(first, 0, 1) * step(second, 0, 1);
    }
  }
  return sum / (2 * kSteps * kSteps);
}

// Bare walls are quickly learned, and would be most of the views.
bool IsWorthRendering(const View::Image& first, const View::Image& second, Random& random) {
  constexpr float kMostNoise = 0.55f, kEnoughDetail = 0.015f;
  return MeasureNoise(first, second) <= kMostNoise &&
         random.Chance(0.1f + MeasureDetail(first, second) / kEnoughDetail);
}

// Brings the middle tones to where a photographer would have them.
void Expose(View& view) {
  double sum = 0;
  int num_lit = 0;
  for (const auto& row : view.renders[0]) {
    for (const auto& color : row) {
      const float brightness = Brightness(color);
      if (brightness <= 1e-5f) continue;
      sum += std::log(brightness);
      ++num_lit;
    }
  }
  const float exposure = 0.18f / static_cast<float>(std::exp(sum / num_lit));
  std::uint16_t* values = &view.renders[0][0][0][0];
  std::transform(values, values + sizeof(view.renders) / sizeof(*values), values,
                 [exposure](std::uint16_t value) { return FloatToHalf(exposure * HalfToFloat(value)); });
}

}  // namespace

bool RenderRandomView(std::uint64_t seed, View& view) {
  Random random(seed);
  ccl::SessionParams params;
  params.device.cpu_threads = 1;
  ccl::Session session(params, {});
  MakeRandomScene(random, *session.scene);
  SetUpLikeTheProduct(*session.scene, random);
  auto driver = std::make_unique<Screen>();
  const Screen& screen = *driver;
  session.set_display_driver(std::move(driver));
  session.start();

  // Each render has half the samples of the one before. Long renders are few, since they cost as much as many others.
  const float length = random.Uniform();
  const int longest = length < 0.03f ? 1024 : length < 0.28f ? 256 : 64;
  for (int i = View::kNumRenders - 1; i >= 0; --i) {
    view.samples[i] = std::max(longest >> i, 4);
    Render(session, screen, view.samples[i], i, view.renders[i]);
    if (i == View::kNumRenders - 2 && !IsWorthRendering(view.renders[i], view.renders[i + 1], random)) return false;
  }
  Expose(view);
  return true;
}

}  // namespace oidn::training
