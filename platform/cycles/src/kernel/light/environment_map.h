#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "util/math.h"

namespace ccl {

struct Texture;

// Directions by what stands out from the mean there: a grid that is laid out like an equirectangular image.
// Within a cell all directions are alike.
class EnvironmentMap {
 public:
  // `measure` gives the brightness of each cell of a row.
  using MeasureRow = std::function<void(int row, std::span<float> cells)>;
  EnvironmentMap(int columns, int rows, const MeasureRow& measure);
  // Each cell counts all that it shows of the image, which is interpolated between its pixels.
  static EnvironmentMap OfImage(const Texture& image);

  // The integral of what exceeds the mean; with 0 there is nothing to sample.
  float excess() const { return row_sums_.back(); }

  // Returns the pdf per solid angle.
  float Sample(float2 u, float3& direction) const;
  float Pdf(float3 direction) const;

 private:
  // Running sums of weights, and where to begin a search in them: at the entry for the last even step before a value.
  struct Sums {
    const float* sums;
    const uint16_t* guide;
    int count;

    void FillGuide(uint16_t* target) const;
    // Returns the element that holds a share of the total, and how far into it that is.
    int Find(float share, float& fraction) const;
  };
  Sums RowSums() const;
  Sums ColumnSums(int row) const;
  float Density(int column, int row) const;
  // The sine of the elevation at the lower border of a row.
  float BorderHeight(int row) const;
  // Solid angle of a cell.
  float CellSize(int row) const;

  int columns_, rows_;
  std::vector<float> row_sums_, column_sums_;
  std::vector<uint16_t> row_guide_, column_guide_;
};

}  // namespace ccl
