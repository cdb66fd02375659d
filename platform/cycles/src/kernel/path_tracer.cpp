/*
 * Turns a scene snapshot into an image on the threads of one arena. SetScene must succeed first:
 * it builds what the snapshot needs and resets the counts. RenderPreview then fills coarse
 * squares, while RenderPass alternates between training the guide and adding samples to the tiles
 * of the buffer; both trace through TakeSamplesOf. ReadImage converts the preview until the first
 * samples are complete, and the buffer from then on.
 */
#include "kernel/path_tracer.h"

#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <array>
#include <bit>
#include <chrono>
#include <vector>

#include "kernel/film/sample_buffer.h"
#include "kernel/flush_to_zero.h"
#include "kernel/guiding/training.h"
#include "kernel/integrator.h"
#include "kernel/sampling/pixel_sampler.h"

namespace ccl {
namespace {

constexpr int kTileSize = SampleBuffer::kTileSize;

// A preview takes no longer than about this.
constexpr double kPreviewSeconds = 0.022;

// Rounds to the nearest half; what is too large becomes the largest one.
uint16_t ToHalf(float value) {
  const auto bits = std::bit_cast<uint32_t>(std::clamp(value, -65504.0f, 65504.0f));
  const uint32_t sign = bits >> 16 & 0x8000, magnitude = bits & 0x7fffffff;
  // Floats from 1/2 to 1 are 2^-24 apart, just as these small halves are, so the addition does the
  // rounding: 2^-24 gives 0x3f000001, which leaves 1.
  if (magnitude < 0x38800000) {
    // Below the smallest normal half: adding 1/2 moves the bits that stay to the end of the number.
    return static_cast<uint16_t>(sign | (std::bit_cast<uint32_t>(std::bit_cast<float>(magnitude) + 0.5f) - 0x3f000000));
  }
  // The exponent bias drops from 127 to 15, which is 112 << 23 = 0x38000000: 1.0 goes from
  // 0x3f800000 to 0x3c00. Adding 0xfff and the lowest bit that stays carries above the middle, and
  // at the middle only when that bit is odd, so ties go to even.
  return static_cast<uint16_t>(sign | (magnitude - 0x38000000 + 0xfff + (magnitude >> 13 & 1)) >> 13);
}

half4 ToHalf(const float4& color) { return {ToHalf(color.x), ToHalf(color.y), ToHalf(color.z), ToHalf(color.w)}; }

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
  int width = 0, height = 0;
  SampleBuffer buffer;
  // Complete for the whole image; single tiles may be ahead after a cancelled pass.
  int samples = 0;

  // One colour for each square of pixels.
  struct Preview {
    int size = 0, columns = 0;
    std::vector<float4> colors;

    // With squares of 8 pixels in 10 columns, pixel (17, 9) is in row 1, column 2, hence at 12.
    size_t IndexOf(int x, int y) const { return size_t(y / size) * columns + x / size; }
  } preview;

  template <typename Function>
  void ForEach(int count, Function f) {
    arena.execute([&] {
      tbb::parallel_for(0, count, [&](int i) {
        // Made inside the task because the floating-point mode belongs to the thread that runs it.
        const FlushToZero flush;
        f(i);
      });
    });
  }

  // Takes a sample of every square of pixels in a part of the image and calls f(x, y, place, color) with it; `place` is
  // that of the pixel filter. Squares that lie together are traced together.
  template <typename Function>
  void TakeSamplesOf(const PixelRange& range, int size, int number, const Guide& guide, ShadingSpace& space,
                     Function f) const {
    constexpr int kSide = 4;
    static_assert(kSide * kSide == TracedGeometry::kPacket);
    struct Square {
      int x, y;
      float2 place;
    };
    const PixelFilter& filter = buffer.filter();
    const float middle = 0.5f * static_cast<float>(size);
    for (int bottom = range.bottom; bottom < range.top; bottom += kSide * size) {
      for (int left = range.left; left < range.right; left += kSide * size) {
        std::array<CameraSample, TracedGeometry::kPacket> samples;
        std::array<Square, TracedGeometry::kPacket> squares;
        int count = 0;
        for (int y = bottom; y < std::min(bottom + kSide * size, range.top); y += size) {
          for (int x = left; x < std::min(left + kSide * size, range.right); x += size) {
            // The shift by the reach keeps coordinates of pixels up to that far outside the image
            // from going negative, as PixelSampler takes them unsigned.
            const Sampler sampler = PixelSampler(x + filter.reach(), y + filter.reach(), width, number,
                                                 scene->data->integrator.planned_samples);
            const Sampler::Points random = sampler.Get(0);
            const float2 offset = filter.Offset(random[kSamplePlace], random[kSampleFilter]);
            // Places run from 0 to 1 over the image: with a width of 100, pixel 10 has its middle
            // at 0.105.
            samples[count] = {{(static_cast<float>(x) + middle + offset.x) / static_cast<float>(width),
                               (static_cast<float>(y) + middle + offset.y) / static_cast<float>(height)},
                              random[kSampleLens],
                              sampler};
            squares[count++] = {x, y, random[kSamplePlace]};
          }
        }
        std::array<float4, TracedGeometry::kPacket> colors;
        // At the right and top borders a packet may hold fewer than 16 samples, so only the first
        // `count` entries are valid.
        TakeSamples(*scene, guide, samples.data(), count, space, colors.data());
        for (int i = 0; i < count; ++i) f(squares[i].x, squares[i].y, squares[i].place, colors[i]);
      }
    }
  }
};

PathTracer::PathTracer(int thread_count) : state_(std::make_unique<State>(thread_count)) {}
PathTracer::~PathTracer() = default;

bool PathTracer::SetScene(std::shared_ptr<const SceneData> scene, const std::atomic<bool>& cancelled) {
  State& s = *state_;
  // Moving the old scene out leaves none behind if this call is cancelled, and keeps it alive
  // until the new one has taken over what it can.
  const std::unique_ptr<const RenderScene> previous = std::move(s.scene);
  return s.arena.execute([&] {
    auto geometry = TracedGeometry::Build(s.device, *scene, s.geometry, cancelled);
    if (!geometry) return false;
    // Kept at once, so that the next call can start from this geometry even if the background is
    // cancelled.
    s.geometry = std::move(geometry);
    auto background = EnvironmentLight::Build(*scene, s.background, cancelled);
    if (!background) return false;
    s.background = std::move(background);

    s.width = std::max(scene->camera.width, 1);
    s.height = std::max(scene->camera.height, 1);
    s.buffer.Reset(s.width, s.height, scene->film);
    s.preview.colors.clear();
    s.samples = 0;
    // True only for the same geometry object with equal shaders and lights, so never for a first
    // scene or after a cancelled call. This has to come before `scene` is moved away below.
    s.training.Restart(previous && previous->geometry == s.geometry && previous->data->shaders == scene->shaders &&
                       previous->data->lights == scene->lights);
    s.scene = std::make_unique<RenderScene>(std::move(scene), s.geometry, s.background, previous.get());
    return true;
  });
}

bool PathTracer::RenderPreview(const std::atomic<bool>& cancelled) {
  State& s = *state_;

  // Squares of pixels that get smaller for as long as there is time; halving them takes four times as long.
  const auto start = std::chrono::steady_clock::now();
  std::chrono::duration<double> time{};
  // The next round costs about four times the time so far, which makes five times in total. After
  // 4 ms that is 20 ms and it goes on; after 5 ms it stops. The first round runs regardless of
  // time.
  for (int size = kTileSize; size > 1 && 5 * time.count() < kPreviewSeconds; size /= 2) {
    const auto parts = [](int length, int part) { return (length + part - 1) / part; };
    s.preview.size = size;
    s.preview.columns = parts(s.width, size);
    s.preview.colors.resize(size_t(s.preview.columns) * parts(s.height, size));
    // Tiles are at least four squares wide and high, so that packets are full except at the
    // borders of the image.
    const int tile_size = std::max(kTileSize, 4 * size), columns = parts(s.width, tile_size);
    s.ForEach(columns * parts(s.height, tile_size), [&](int tile) {
      if (cancelled) return;
      const int left = tile % columns * tile_size, bottom = tile / columns * tile_size;
      const PixelRange range{left, bottom, std::min(left + tile_size, s.width), std::min(bottom + tile_size, s.height)};
      ShadingSpace space;
      // Each square writes its own color, so the tiles need no lock.
      s.TakeSamplesOf(
          range, size, 0, s.training.earlier_guide(), space,
          [&](int x, int y, float2, const float4& color) { s.preview.colors[s.preview.IndexOf(x, y)] = color; });
    });
    if (cancelled) return false;
    time = std::chrono::steady_clock::now() - start;
  }
  return true;
}

bool PathTracer::RenderPass(int samples, const std::atomic<bool>& cancelled) {
  State& s = *state_;
  const int target = s.samples + samples;
  // May end before the target, once CatchUp has brought `paths` to the limit; the result is still
  // true, and samples() tells how far it got.
  for (int paths = 0; s.samples < target && paths < Training::kMostPathsAtOnce;) {
    if (!s.arena.execute([&] { return s.training.CatchUp(*s.scene, s.samples, cancelled, paths); })) return false;
    // Sampling pauses where the training wants its next turn, so the guide stays the same while
    // tiles are traced: with a target of 16 and a next turn at 4, this round ends at 4.
    const int end = std::min(target, s.training.NextSample());
    s.ForEach(s.buffer.tile_count(), [&](int tile) {
      ShadingSpace space;
      // Cancelling is noticed only between samples, so a sample that was begun is also ended and
      // the count of a tile matches its content.
      while (s.buffer.samples(tile) < end && !cancelled) {
        s.buffer.BeginSample(tile);
        s.TakeSamplesOf(
            s.buffer.SampledPixels(tile), 1, s.buffer.samples(tile), s.training.guide(), space,
            [&](int x, int y, float2 place, const float4& color) { s.buffer.Add(tile, x, y, place, color); });
        s.buffer.EndSample(tile);
      }
    });
    // The common count stays where it was, while tiles keep their own. If one stopped at 5 of 8
    // and another finished, the next call takes 3 more for the first and none for the second.
    if (cancelled) return false;
    s.samples = end;
  }
  return true;
}

int PathTracer::samples() const { return state_->samples; }

void PathTracer::ReadImage(half4* pixels) const {
  State& s = *state_;
  if (s.samples == 0 && !s.preview.colors.empty()) {
    const int size = s.preview.size;
    s.ForEach(s.height, [&](int y) {
      const float4* color = &s.preview.colors[s.preview.IndexOf(0, y)];
      for (int x = 0; x < s.width; x += size) {
        // The last square is cut at the border: with a width of 100 and squares of 32, the one at
        // 96 fills 4 pixels.
        std::fill_n(pixels + size_t(y) * s.width + x, std::min(size, s.width - x), ToHalf(*color++));
      }
    });
    return;
  }
  s.ForEach(s.buffer.tile_count(), [&](int tile) {
    float4 colors[kTileSize * kTileSize];
    const PixelRange range = s.buffer.Resolve(tile, colors);
    for (int y = range.bottom; y < range.top; ++y) {
      // Rows in `colors` are a full tile apart, even where the tile is cut off by the border.
      const float4* color = colors + (y - range.bottom) * kTileSize;
      for (int x = range.left; x < range.right; ++x) pixels[size_t(y) * s.width + x] = ToHalf(*color++);
    }
  });
}

}  // namespace ccl
