/*
 * Gathers weighted samples tile by tile and turns them into mean colours. Reset must come first;
 * then BeginSample, Add for the tile's pixels and EndSample make up one round. Add writes only to
 * its own tile's sums, so a pixel's total may lie spread over adjacent tiles until Resolve joins
 * them.
 */
#include "kernel/film/sample_buffer.h"

#include <algorithm>

namespace ccl {
namespace {

PixelRange Overlap(const PixelRange& a, const PixelRange& b) {
  return {std::max(a.left, b.left), std::max(a.bottom, b.bottom), std::min(a.right, b.right), std::min(a.top, b.top)};
}

PixelRange Grown(const PixelRange& range, int by) {
  return {range.left - by, range.bottom - by, range.right + by, range.top + by};
}

}  // namespace

void SampleBuffer::Reset(int width, int height, const FilmData& film) {
  filter_ = PixelFilter(film);
  width_ = width;
  height_ = height;
  // Rounds up, with the filter's reach on both sides: a width of 32 and a reach of 2 give (32 + 20
  // - 1) / 16 = 3 columns.
  columns_ = (width + Side() - 1) / kTileSize;
  rows_ = (height + Side() - 1) / kTileSize;
  samples_.assign(size_t(columns_) * rows_, 0);

  const size_t count = samples_.size() * Side() * Side();
  // Old sums may stay, since the zeroed counts make BeginSample clear each tile before use.
  if (count == sum_count_) return;
  // Stays zero until the allocation succeeds, so that a later Reset doesn't rely on a block that
  // is gone.
  sum_count_ = 0;
  sums_.reset();
  sums_ = std::make_unique_for_overwrite<Sum[]>(count);
  sum_count_ = count;
}

PixelRange SampleBuffer::SampledPixels(int tile) const {
  const int reach = filter_.reach();
  const int left = tile % columns_ * kTileSize - reach, bottom = tile / columns_ * kTileSize - reach;
  return {left, bottom, std::min(left + kTileSize, width_ + reach), std::min(bottom + kTileSize, height_ + reach)};
}

size_t SampleBuffer::IndexOf(int tile, int x, int y) const {
  // With a reach of 2, tile 0 samples from -2 and holds sums from -4, so pixel (0, 0) is at 4 * 20
  // + 4 = 84.
  const PixelRange reached = Grown(SampledPixels(tile), filter_.reach());
  return (size_t(tile) * Side() + (y - reached.bottom)) * Side() + (x - reached.left);
}

void SampleBuffer::BeginSample(int tile) {
  if (samples_[tile] == 0) std::fill_n(&sums_[size_t(tile) * Side() * Side()], Side() * Side(), Sum{});
}

void SampleBuffer::Add(int tile, int x, int y, float2 place, const float4& color) {
  const auto add = [channels = std::array{color.x, color.y, color.z, color.w}](Sum& sum, float weight) {
    for (int c = 0; c < 4; ++c) sum.color[c] += channels[c] * weight;
    sum.weight += weight;
  };
  const int reach = filter_.reach(), side = Side();
  Sum* row = &sums_[IndexOf(tile, x - reach, y - reach)];
  if (reach == 0) return add(*row, 1);

  // These needn't add up to 1, as Resolve divides by the summed weight.
  const PixelFilter::Weights across = filter_.WeightsAt(place.x), up = filter_.WeightsAt(place.y);
  for (const float weight : up) {
    for (size_t i = 0; i < across.size(); ++i) add(row[i], weight * across[i]);
    row += side;
  }
}

PixelRange SampleBuffer::Resolve(int tile, float4* colors) const {
  const PixelRange own = Overlap(SampledPixels(tile), {0, 0, width_, height_});
  const auto index_of = [&own](int x, int y) { return (y - own.bottom) * kTileSize + x - own.left; };

  Sum totals[kTileSize * kTileSize] = {};
  const int column = tile % columns_, row = tile / columns_;
  // The reach is less than a tile, so only adjacent tiles can hold a share.
  for (int j = std::max(row - 1, 0); j < std::min(row + 2, rows_); ++j) {
    for (int i = std::max(column - 1, 0); i < std::min(column + 2, columns_); ++i) {
      const int other = j * columns_ + i;
      const PixelRange shared = Overlap(own, Grown(SampledPixels(other), filter_.reach()));
      // Without samples, a tile's sums are uninitialised or left from an earlier picture.
      if (samples_[other] == 0 || shared.left >= shared.right) continue;
      for (int y = shared.bottom; y < shared.top; ++y) {
        const Sum* sum = &sums_[IndexOf(other, shared.left, y)];
        for (int x = shared.left; x < shared.right; ++x, ++sum) {
          Sum& total = totals[index_of(x, y)];
          for (int c = 0; c < 4; ++c) total.color[c] += sum->color[c];
          total.weight += sum->weight;
        }
      }
    }
  }
  // Fills all 256 colours, with zero where no weight arrived, even if the picture's edge cuts the
  // tile.
  std::ranges::transform(totals, colors, [](const Sum& total) {
    const float scale = total.weight > 0 ? 1 / total.weight : 0;
    return float4{total.color[0] * scale, total.color[1] * scale, total.color[2] * scale, total.color[3] * scale};
  });
  return own;
}

}  // namespace ccl
