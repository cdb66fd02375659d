#pragma once

#include <memory>
#include <vector>

#include "kernel/film/pixel_filter.h"

namespace ccl {

// Pixels from (left, bottom) up to, but without, (right, top).
struct PixelRange {
  int left, bottom, right, top;
};

// The weighted sums of a picture's samples, in tiles. Each tile has sums of its own, also for the pixels of its
// neighbours that its samples reach. So threads need no lock, and a picture doesn't depend on their order.
class SampleBuffer {
 public:
  static constexpr int kTileSize = 16;

  // Begins a picture without samples.
  void Reset(int width, int height, const FilmData& film);

  const PixelFilter& filter() const { return filter_; }
  int tile_count() const { return static_cast<int>(samples_.size()); }

  // The pixels that a tile takes samples of. Those along the edge lie outside the picture, as far as the filter
  // reaches.
  PixelRange SampledPixels(int tile) const;

  // Threads may work on different tiles at once. Each of the tile's pixels gets one sample between Begin and End.
  int samples(int tile) const { return samples_[tile]; }
  void BeginSample(int tile);
  void Add(int tile, int x, int y, float2 place, const float4& color);
  void EndSample(int tile) { ++samples_[tile]; }

  // Writes the means of those of a tile's pixels that are in the picture, in rows of kTileSize, and says which they
  // are.
  PixelRange Resolve(int tile, float4* colors) const;

 private:
  struct Sum {
    float color[4], weight;
  };

  // Along a side of a tile's sums.
  int Side() const { return kTileSize + 2 * filter_.reach(); }
  // Where a tile has the sum of a pixel.
  size_t IndexOf(int tile, int x, int y) const;

  PixelFilter filter_;
  int width_ = 0, height_ = 0, columns_ = 0, rows_ = 0;
  std::vector<int> samples_;     // by tile
  std::unique_ptr<Sum[]> sums_;  // a tile's are cleared by its first sample, which a drag never gets to
  size_t sum_count_ = 0;
};

}  // namespace ccl
