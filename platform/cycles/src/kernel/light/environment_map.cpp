/*
 * Turns brightness over the sphere into a table from which directions are drawn in proportion to
 * their excess over the mean. The constructor has each row measured, subtracts the mean and leaves
 * running sums along the columns of each row and over the rows. Sample searches these sums for a
 * row, then for a column in it, and Pdf looks up the density of the cell that a direction falls
 * in. Guides hold starting points that shorten the searches.
 */
#include "kernel/light/environment_map.h"

#include <tbb/parallel_for.h>

#include <algorithm>

#include "image/texture.h"

namespace ccl {
namespace {

// An image may hold a sun of half a degree.
constexpr int kMostRows = 1024;

// Steps of the guides; a search takes about as many steps as there are elements for each.
constexpr int kGuideSize = 256;

// How much the pixels along one side of an image count in a cell: each fades out over the middles of its neighbours.
struct PixelShares {
  // May be -1, and the last pixel may lie beyond the image too; the user wraps or clamps them.
  int first;
  std::vector<float> shares;

  // The shares of a cell add up to 1. With as many cells as pixels, cell 5 spans 5 to 6 and takes
  // 1/8 of pixel 4, 3/4 of pixel 5 and 1/8 of pixel 6.
  PixelShares(int cell, int cell_count, int pixel_count) {
    const float size = static_cast<float>(pixel_count) / static_cast<float>(cell_count);
    const float begin = static_cast<float>(cell) * size, end = begin + size;
    // The part of a pixel's light that lies before a place.
    const auto before = [](float place, int pixel) {
      // A pixel's light rises and falls linearly within one pixel of its middle. This is the
      // integral of that tent: 0 at x = -1, a half at 0 and 1 at x = 1.
      const float x = std::clamp(place - (static_cast<float>(pixel) + 0.5f), -1.0f, 1.0f);
      return x < 0 ? 0.5f * sqr(1 + x) : 1 - 0.5f * sqr(1 - x);
    };
    first = static_cast<int>(std::floor(begin - 0.5f));
    for (int pixel = first; static_cast<float>(pixel) - 0.5f < end; ++pixel) {
      shares.push_back((before(end, pixel) - before(begin, pixel)) / size);
    }
  }
};

}  // namespace

EnvironmentMap EnvironmentMap::OfImage(const Texture& image) {
  const int rows = std::min(image.height, kMostRows), columns = std::min(image.width, 2 * kMostRows);
  // Shared by all rows, which only read it while they run in parallel.
  std::vector<PixelShares> column_shares;
  for (int column = 0; column < columns; ++column) column_shares.emplace_back(column, columns, image.width);

  return EnvironmentMap(columns, rows, [&](int row, std::span<float> cells) {
    const PixelShares row_shares(row, rows, image.height);
    // Rows of pixels are merged first, at the image's full width, and columns after that, so no
    // cell has to visit its whole block of pixels.
    std::vector<float> line(image.width);
    for (size_t i = 0; i < row_shares.shares.size(); ++i) {
      const int y = std::clamp(row_shares.first + static_cast<int>(i), 0, image.height - 1);
      for (int x = 0; x < image.width; ++x) {
        const float4 pixel = image.Pixel(x, y);
        const float brightness = pixel.x + pixel.y + pixel.z;
        // A single infinite or NaN pixel would spoil the mean and with it the whole table.
        if (brightness > 0 && std::isfinite(brightness)) line[x] += row_shares.shares[i] * brightness;
      }
    }
    for (int column = 0; column < columns; ++column) {
      const auto& [first, shares] = column_shares[column];
      cells[column] = 0;
      for (size_t i = 0; i < shares.size(); ++i) {
        // Left and right edges meet, so columns wrap: at width 8, pixel -1 becomes 7 and pixel 8
        // becomes 0. Adding the width keeps the remainder from being negative.
        cells[column] += shares[i] * line[(first + static_cast<int>(i) + image.width) % image.width];
      }
    }
  });
}

// Needs two passes, because the mean is known only when all rows are measured. `measure` runs on
// several threads at once, each with its own row, whose cells start at 0.
EnvironmentMap::EnvironmentMap(int columns, int rows, const MeasureRow& measure) : columns_(columns), rows_(rows) {
  column_sums_.resize(size_t(columns_) * rows_);
  row_sums_.resize(rows_);
  column_guide_.resize(size_t{kGuideSize} * rows_);
  row_guide_.resize(kGuideSize);
  tbb::parallel_for(0, rows_, [&](int row) {
    const std::span<float> cells(&column_sums_[size_t(columns_) * row], columns_);
    measure(row, cells);
    float sum = 0;
    for (const float cell : cells) sum += cell;
    row_sums_[row] = sum * CellSize(row);
  });

  // Keep what exceeds the mean, as running sums.
  float total = 0;
  for (const float sum : row_sums_) total += sum;
  const float mean = total / (4 * kPi);
  tbb::parallel_for(0, rows_, [&](int row) {
    float* values = &column_sums_[size_t(columns_) * row];
    float sum = 0;
    for (int column = 0; column < columns_; ++column) {
      // The extra thousandth absorbs rounding, so that an even map ends up with no excess at all.
      // The sum overwrites the measured value, which is not needed again.
      sum += std::max(values[column] - mean * 1.001f, 0.0f);
      values[column] = sum;
    }
    // Cells of one row are equally large, so their size matters only between rows.
    row_sums_[row] = sum * CellSize(row);
    ColumnSums(row).FillGuide(&column_guide_[size_t{kGuideSize} * row]);
  });
  // Must come before the guide, which expects running sums.
  for (int row = 1; row < rows_; ++row) row_sums_[row] += row_sums_[row - 1];
  RowSums().FillGuide(row_guide_.data());
}

// The z of a border between rows: -1 below row 0, 0 halfway and 1 above the last row.
float EnvironmentMap::BorderHeight(int row) const {
  return std::sin((static_cast<float>(row) / static_cast<float>(rows_) - 0.5f) * kPi);
}

// A band of the unit sphere has an area of 2 * pi times its height. With 4 columns and 2 rows each
// cell gets pi / 2, and all 8 together 4 * pi.
float EnvironmentMap::CellSize(int row) const {
  return 2 * kPi / static_cast<float>(columns_) * (BorderHeight(row + 1) - BorderHeight(row));
}

// Undoes the running sum to get the cell's own excess, per solid angle. Needs an excess() above 0,
// which EnvironmentLight ensures by checking it or the map's share first.
float EnvironmentMap::Density(int column, int row) const {
  const float* sums = &column_sums_[size_t(columns_) * row];
  return (sums[column] - (column > 0 ? sums[column - 1] : 0)) / excess();
}

float EnvironmentMap::Sample(float2 u, float3& direction) const {
  float row_fraction, column_fraction;
  const int row = RowSums().Find(u.y, row_fraction), column = ColumnSums(row).Find(u.x, column_fraction);

  // Even over the cell's solid angle.
  const float z = mix(BorderHeight(row), BorderHeight(row + 1), row_fraction), r = safe_sqrt(1 - z * z);
  // Halfway up the image lies the horizon, where x and y form a unit vector that r can scale.
  const float3 azimuth = ImagePlaceToDirection({(static_cast<float>(column) + column_fraction) / columns_, 0.5f});
  direction = {r * azimuth.x, r * azimuth.y, z};
  return Density(column, row);
}

float EnvironmentMap::Pdf(float3 direction) const {
  const float2 place = DirectionToImagePlace(direction);
  // A place of exactly 1 would give an index one past the last cell.
  return Density(std::clamp(static_cast<int>(place.x * static_cast<float>(columns_)), 0, columns_ - 1),
                 std::clamp(static_cast<int>(place.y * static_cast<float>(rows_)), 0, rows_ - 1));
}

EnvironmentMap::Sums EnvironmentMap::RowSums() const { return {row_sums_.data(), row_guide_.data(), rows_}; }

EnvironmentMap::Sums EnvironmentMap::ColumnSums(int row) const {
  return {&column_sums_[size_t(columns_) * row], &column_guide_[size_t{kGuideSize} * row], columns_};
}

// For each step, stores the first element whose sum exceeds that part of the total, or the last
// element if none does. Targets only grow, so one pass serves all steps.
void EnvironmentMap::Sums::FillGuide(uint16_t* target) const {
  int element = 0;
  for (int step = 0; step < kGuideSize; ++step) {
    while (element + 1 < count && sums[element] <= sums[count - 1] * step / kGuideSize) ++element;
    target[step] = static_cast<uint16_t>(element);
  }
}

// Expects a share from 0 to below 1. For sums 1, 1, 4 and share 0.5 the target is 2, which finds
// element 2 with fraction (2 - 1) / 3. Element 1 adds nothing and is passed over.
int EnvironmentMap::Sums::Find(float share, float& fraction) const {
  const float target = share * sums[count - 1];
  // The guide's entry is for a share no greater than this one, so searching forward is enough.
  int element = guide[static_cast<int>(share * kGuideSize)];
  while (element + 1 < count && sums[element] <= target) ++element;
  const float begin = element > 0 ? sums[element - 1] : 0, size = sums[element] - begin;
  // Stays below 1 so that the place remains inside its cell.
  fraction = size > 0 ? std::clamp((target - begin) / size, 0.0f, 0x1.fffffep-1f) : 0.5f;
  return element;
}

}  // namespace ccl
