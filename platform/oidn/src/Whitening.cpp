#include "Whitening.h"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "ForEachRow.h"

namespace oidn {
namespace {

// A little less than that of a gaussian of 0.625 pixels, the widest that is splatted.
constexpr float kMostSpill = 0.19f;

constexpr int kBlockSize = 8;

// The energy of the fourth differences along the rows of a block, over that of the second ones; 0 if it has no detail.
// Both are taken of the second differences along the columns, which leaves little of anything but noise.
float Roughness(const Picture& picture, int left, int top) {
  float second = 0, fourth = 0;
  for (int y = top + 1; y + 1 < top + kBlockSize; ++y) {
    float row[kBlockSize];
    for (int i = 0; i < kBlockSize; ++i) {
      const Pixel bend = *picture.At(left + i, y - 1) - 2 * *picture.At(left + i, y) + *picture.At(left + i, y + 1);
      row[i] = bend[0] + bend[1] + bend[2];
    }
    for (int i = 2; i + 2 < kBlockSize; ++i) {
      const float a = row[i - 1] - 2 * row[i] + row[i + 1];
      const float b = row[i - 2] - 4 * row[i - 1] + 6 * row[i] - 4 * row[i + 1] + row[i + 2];
      second += a * a;
      fourth += b * b;
    }
  }
  return second > 1e-12f ? fourth / second : 0;
}

// Of white noise under the blur: the differences' kernels, convolved with that of the blur, give these energies.
float ExpectedRoughness(float spill) {
  return (70 - 504 * spill + 924 * spill * spill) / (6 - 40 * spill + 70 * spill * spill);
}

// The pixels of a row or a column.
struct Line {
  Pixel* first;
  std::ptrdiff_t step;
  int size;

  Pixel& operator[](int i) const { return first[i * step]; }
};

template <typename Function>
void ForEachLine(Picture& picture, const Function& function) {
  ForEachRow(picture.Height(), [&](int y) { function(Line{picture.At(0, y), 1, picture.Width()}); });
  const std::ptrdiff_t row_size = picture.At(0, 1) - picture.At(0, 0);
  ForEachRow(picture.Width(), [&](int x) { function(Line{picture.At(x, 0), row_size, picture.Height()}); });
}

}  // namespace

float EstimateSpill(const Picture& picture) {
  const int columns = picture.Width() / kBlockSize, rows = picture.Height() / kBlockSize;
  std::vector<float> blocks(static_cast<std::size_t>(columns) * rows);
  ForEachRow(rows, [&](int row) {
    for (int i = 0; i < columns; ++i) blocks[row * columns + i] = Roughness(picture, i * kBlockSize, row * kBlockSize);
  });
  std::erase_if(blocks, [](float roughness) { return !(roughness > 0); });
  if (blocks.empty()) return 0;
  const auto median = blocks.begin() + std::ssize(blocks) / 2;
  std::ranges::nth_element(blocks, median);

  float spill = 0;
  while (spill < kMostSpill && ExpectedRoughness(spill) > *median) spill += 0.002f;
  return std::min(spill, kMostSpill);
}

// The blur of a line is a tridiagonal system, which Thomas' algorithm solves.
void Sharpen(Picture& picture, float spill) {
  std::vector<float> pivots(std::max(picture.Width(), picture.Height()));  // their inverses
  pivots[0] = 1 / (1 - spill);
  for (std::size_t i = 1; i < pivots.size(); ++i) pivots[i] = 1 / (1 - 2 * spill - spill * spill * pivots[i - 1]);

  ForEachLine(picture, [&](Line line) {
    const int last = line.size - 1;
    line[0] *= pivots[0];
    for (int i = 1; i < last; ++i) line[i] = (line[i] - spill * line[i - 1]) * pivots[i];
    line[last] = (line[last] - spill * line[last - 1]) / (1 - spill - spill * spill * pivots[last - 1]);
    for (int i = last - 1; i >= 0; --i) line[i] -= spill * pivots[i] * line[i + 1];
  });
}

// What would spill over an edge stays.
void Blur(Picture& picture, float spill) {
  ForEachLine(picture, [spill](Line line) {
    Pixel before = line[0];
    for (int i = 0; i < line.size; ++i) {
      const Pixel own = line[i];
      line[i] += spill * (before + line[std::min(i + 1, line.size - 1)] - 2 * own);
      before = own;
    }
  });
}

}  // namespace oidn
