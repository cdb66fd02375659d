#include "kernel/path_tracer.h"

#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <array>
#include <bit>
#include <chrono>
#include <vector>

#include "kernel/flush_to_zero.h"
#include "kernel/guiding/training.h"
#include "kernel/integrator.h"

namespace ccl {
namespace {

constexpr int kTileSize = 16;

// A preview takes no longer than about this.
constexpr double kPreviewSeconds = 0.03;

// Offset from the middle of a pixel, spread like the filter.
float2 FilterOffset(const FilmData& film, float2 u) {
  switch (film.filter) {
    case FilterType::kBox:
      return (u - float2{0.5f, 0.5f}) * film.filter_width;
    case FilterType::kGaussian: {
      const float radius = 0.25f * film.filter_width * std::sqrt(-2 * std::log(1 - u.x));
      return UnitToCircle(u.y) * radius;
    }
  }
  return {0, 0};
}

// Rounds to the nearest half; what is too large becomes the largest one.
uint16_t ToHalf(float value) {
  const auto bits = std::bit_cast<uint32_t>(std::clamp(value, -65504.0f, 65504.0f));
  const uint32_t sign = bits >> 16 & 0x8000, magnitude = bits & 0x7fffffff;
  if (magnitude < 0x38800000) {
    // Below the smallest normal half: adding 1/2 moves the bits that stay to the end of the number.
    return static_cast<uint16_t>(sign | (std::bit_cast<uint32_t>(std::bit_cast<float>(magnitude) + 0.5f) - 0x3f000000));
  }
  return static_cast<uint16_t>(sign | (magnitude - 0x38000000 + 0xfff + (magnitude >> 13 & 1)) >> 13);
}

}  // namespace

struct PathTracer::State {
  explicit State(int thread_count) : arena(thread_count > 0 ? thread_count : tbb::task_arena::automatic) {}

  EmbreeDevice device;  // outlives the geometry
  tbb::task_arena arena;

  std::shared_ptr<const TracedGeometry> geometry;
  std::shared_ptr<const EnvironmentLight> background;
  std::unique_ptr<const RenderScene> scene;
  Training training;

  // The image, the bottom row first. Tiles count their samples, so that a pass can be taken up where it was left.
  int width = 0, height = 0, tiles_x = 0;
  std::vector<float4> sums;
  std::vector<int> tile_samples;
  std::vector<float4> preview;
  int samples = 0;

  template <typename Function>
  void ForEachTile(Function f) {
    arena.execute([&] {
      tbb::parallel_for(0, static_cast<int>(tile_samples.size()), [&](int tile) {
        const FlushToZero flush;
        const int x = tile % tiles_x * kTileSize, y = tile / tiles_x * kTileSize;
        f(tile, x, y, std::min(x + kTileSize, width), std::min(y + kTileSize, height));
      });
    });
  }

  // Where a sample around the middle of a square of pixels begins.
  CameraSample Begin(int x, int y, int size, int number) const {
    const Sampler sampler(Hash(static_cast<uint32_t>(y * width + x)), static_cast<uint32_t>(number));
    const Sampler::Points random = sampler.Get(0);
    const float2 offset = FilterOffset(scene->data->film, random[kSampleFilter]);
    const float middle = 0.5f * static_cast<float>(size);
    return {{(static_cast<float>(x) + middle + offset.x) / static_cast<float>(width),
             (static_cast<float>(y) + middle + offset.y) / static_cast<float>(height)},
            random[kSampleLens],
            sampler};
  }

  // Takes a sample of every square of pixels in a part of the image and calls f(x, y, color) with it. Squares that lie
  // together are traced together.
  template <typename Function>
  void TakeSamplesOf(int x0, int y0, int x1, int y1, int size, int number, ShadingSpace& space, Function f) const {
    constexpr int kSide = 4;
    static_assert(kSide * kSide == TracedGeometry::kPacket);
    for (int top = y0; top < y1; top += kSide * size) {
      for (int left = x0; left < x1; left += kSide * size) {
        std::array<CameraSample, TracedGeometry::kPacket> samples;
        std::array<std::pair<int, int>, TracedGeometry::kPacket> places;
        int count = 0;
        for (int y = top; y < std::min(top + kSide * size, y1); y += size) {
          for (int x = left; x < std::min(left + kSide * size, x1); x += size) {
            samples[count] = Begin(x, y, size, number);
            places[count++] = {x, y};
          }
        }
        std::array<float4, TracedGeometry::kPacket> colors;
        TakeSamples(*scene, training.guide(), samples.data(), count, space, colors.data());
        for (int i = 0; i < count; ++i) f(places[i].first, places[i].second, colors[i]);
      }
    }
  }

  // Calls f(index, color) with the mean of each pixel, or the preview until it has samples.
  template <typename Function>
  void ForEachPixel(Function f) {
    ForEachTile([&](int tile, int x0, int y0, int x1, int y1) {
      const int count = tile_samples[tile];
      const float scale = count > 0 ? 1 / static_cast<float>(count) : preview.empty() ? 0 : 1;
      const std::vector<float4>& source = count > 0 || preview.empty() ? sums : preview;
      for (int y = y0; y < y1; ++y) {
        for (int x = x0; x < x1; ++x) {
          const size_t index = size_t(y) * width + x;
          const float4& color = source[index];
          f(index, float4{color.x * scale, color.y * scale, color.z * scale, color.w * scale});
        }
      }
    });
  }
};

PathTracer::PathTracer(int thread_count) : state_(std::make_unique<State>(thread_count)) {}
PathTracer::~PathTracer() = default;

bool PathTracer::SetScene(std::shared_ptr<const SceneData> scene, const std::atomic<bool>& cancelled) {
  State& s = *state_;
  const std::unique_ptr<const RenderScene> previous = std::move(s.scene);
  return s.arena.execute([&] {
    auto geometry = TracedGeometry::Build(s.device, *scene, s.geometry, cancelled);
    if (!geometry) return false;
    s.geometry = std::move(geometry);
    auto background = EnvironmentLight::Build(*scene, s.background, cancelled);
    if (!background) return false;
    s.background = std::move(background);

    s.width = std::max(scene->camera.width, 1);
    s.height = std::max(scene->camera.height, 1);
    s.tiles_x = (s.width + kTileSize - 1) / kTileSize;
    s.sums.assign(size_t(s.width) * s.height, float4{});
    s.tile_samples.assign(size_t(s.tiles_x) * ((s.height + kTileSize - 1) / kTileSize), 0);
    s.preview.clear();
    s.samples = 0;
    s.training.Restart();
    s.scene = std::make_unique<RenderScene>(std::move(scene), s.geometry, s.background, previous.get());
    return true;
  });
}

bool PathTracer::RenderPreview(const std::atomic<bool>& cancelled) {
  State& s = *state_;
  s.preview.resize(s.sums.size());

  // Squares of pixels that get smaller for as long as there is time; halving them takes four times as long.
  const auto start = std::chrono::steady_clock::now();
  std::chrono::duration<double> time{};
  for (int size = kTileSize; size > 1 && 5 * time.count() < kPreviewSeconds; size /= 2) {
    s.ForEachTile([&](int, int x0, int y0, int x1, int y1) {
      if (cancelled) return;
      ShadingSpace space;
      s.TakeSamplesOf(x0, y0, x1, y1, size, 0, space, [&](int x, int y, const float4& color) {
        for (int row = y; row < std::min(y + size, y1); ++row) {
          std::fill_n(&s.preview[size_t(row) * s.width + x], std::min(size, x1 - x), color);
        }
      });
    });
    if (cancelled) return false;
    time = std::chrono::steady_clock::now() - start;
  }
  return true;
}

bool PathTracer::RenderPass(int samples, const std::atomic<bool>& cancelled) {
  State& s = *state_;
  const int target = s.samples + samples;
  while (s.samples < target) {
    if (!s.arena.execute([&] { return s.training.CatchUp(*s.scene, s.samples, cancelled); })) return false;
    const int end = std::min(target, s.training.NextLesson());
    s.ForEachTile([&](int tile, int x0, int y0, int x1, int y1) {
      ShadingSpace space;
      for (int& sample = s.tile_samples[tile]; sample < end && !cancelled; ++sample) {
        s.TakeSamplesOf(x0, y0, x1, y1, 1, sample, space, [&](int x, int y, const float4& color) {
          float4& sum = s.sums[size_t(y) * s.width + x];
          sum = {sum.x + color.x, sum.y + color.y, sum.z + color.z, sum.w + color.w};
        });
      }
    });
    if (cancelled) return false;
    s.samples = end;
  }
  return true;
}

int PathTracer::samples() const { return state_->samples; }

void PathTracer::ReadImage(float4* pixels) const {
  state_->ForEachPixel([pixels](size_t index, const float4& pixel) { pixels[index] = pixel; });
}

void PathTracer::ReadImage(half4* pixels) const {
  state_->ForEachPixel([pixels](size_t index, const float4& pixel) {
    pixels[index] = {ToHalf(pixel.x), ToHalf(pixel.y), ToHalf(pixel.z), ToHalf(pixel.w)};
  });
}

}  // namespace ccl
