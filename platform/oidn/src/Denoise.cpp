#include "Denoise.h"

#include <oneapi/tbb/blocked_range2d.h>
#include <oneapi/tbb/parallel_for.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Half.h"

namespace oidn {
namespace {

constexpr int kPatch = 3;   // radius
constexpr int kSearch = 8;  // radius
constexpr int kTile = 48;
constexpr int kBorder = kPatch + kSearch;

// Three planes with a mirrored border, so that windows need no bounds.
struct Picture {
  int width, height, stride;
  std::array<std::vector<float>, 3> planes;

  Picture(int width, int height) : width(width), height(height), stride(width + 2 * kBorder) {
    for (auto& plane : planes) plane.resize(static_cast<std::size_t>(stride) * (height + 2 * kBorder));
  }
  float* Row(int channel, int y) { return &planes[channel][static_cast<std::size_t>(y + kBorder) * stride + kBorder]; }
  const float* Row(int channel, int y) const { return const_cast<Picture*>(this)->Row(channel, y); }

  void MirrorBorder() {
    const auto mirror = [](int i, int size) {
      while (i < 0 || i >= size) i = i < 0 ? -1 - i : 2 * size - 1 - i;
      return i;
    };
    for (int c = 0; c < 3; ++c) {
      for (int y = 0; y < height; ++y) {
        float* row = Row(c, y);
        for (int x = 1; x <= kBorder; ++x) {
          row[-x] = row[mirror(-x, width)];
          row[width - 1 + x] = row[mirror(width - 1 + x, width)];
        }
      }
      for (int y = 1; y <= kBorder; ++y) {
        std::copy_n(Row(c, mirror(-y, height)) - kBorder, stride, Row(c, -y) - kBorder);
        std::copy_n(Row(c, mirror(height - 1 + y, height)) - kBorder, stride, Row(c, height - 1 + y) - kBorder);
      }
    }
  }
};

template <typename Function>
void ForRows(int height, const Function& function) {
  tbb::parallel_for(tbb::blocked_range<int>(0, height, 16), [&](const tbb::blocked_range<int>& rows) {
    for (int y = rows.begin(); y < rows.end(); ++y) function(y);
  });
}

// Limits each pixel to what its neighbours make likely: a line has two bright neighbours, a stray sample one at most.
void RemoveFireflies(const Picture& in, Picture& out) {
  ForRows(in.height, [&](int y) {
    for (int x = 0; x < in.width; ++x) {
      float brightest = 0, second = 0, own = 0;
      for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) {
          const float value = in.Row(0, y + dy)[x + dx] + in.Row(1, y + dy)[x + dx] + in.Row(2, y + dy)[x + dx];
          if (dx == 0 && dy == 0) {
            own = value;
          } else if (value > brightest) {
            second = brightest, brightest = value;
          } else {
            second = std::max(second, value);
          }
        }
      }
      const float scale = own > 1.2f * second ? second / own : 1;
      for (int c = 0; c < 3; ++c) out.Row(c, y)[x] = in.Row(c, y)[x] * scale;
    }
  });
  out.MirrorBorder();
}

// How far a pixel strays from its neighbourhood by noise alone, squared, in the compressed domain.
std::vector<float> EstimateVariance(const Picture& picture) {
  constexpr int kCell = 16;
  const int columns = (picture.width + kCell - 1) / kCell, rows = (picture.height + kCell - 1) / kCell;
  std::vector<float> cells(static_cast<std::size_t>(columns) * rows);
  ForRows(rows, [&](int cy) {
    for (int cx = 0; cx < columns; ++cx) {
      double sum = 0;
      int count = 0;
      for (int y = cy * kCell; y < std::min(picture.height, (cy + 1) * kCell); ++y) {
        for (int x = cx * kCell; x < std::min(picture.width, (cx + 1) * kCell); ++x) {
          for (int c = 0; c < 3; ++c) {
            const float *a = picture.Row(c, y - 1) + x, *b = picture.Row(c, y) + x, *d = picture.Row(c, y + 1) + x;
            sum += std::abs(a[-1] - 2 * a[0] + a[1] - 2 * b[-1] + 4 * b[0] - 2 * b[1] + d[-1] - 2 * d[0] + d[1]);
            ++count;
          }
        }
      }
      const double sigma = sum / count * 1.2533 / 6;
      cells[cy * columns + cx] = static_cast<float>(sigma * sigma);
    }
  });

  std::vector<float> variance(static_cast<std::size_t>(picture.width) * picture.height);
  ForRows(picture.height, [&](int y) {
    for (int x = 0; x < picture.width; ++x) {
      const float u = std::clamp((x + .5f) / kCell - .5f, 0.f, columns - 1.f),
                  v = std::clamp((y + .5f) / kCell - .5f, 0.f, rows - 1.f);
      const int iu = static_cast<int>(u), iv = static_cast<int>(v), ju = std::min(iu + 1, columns - 1),
                jv = std::min(iv + 1, rows - 1);
      const float fu = u - iu, fv = v - iv;
      variance[static_cast<std::size_t>(y) * picture.width + x] =
          (cells[iv * columns + iu] * (1 - fu) + cells[iv * columns + ju] * fu) * (1 - fv) +
          (cells[jv * columns + iu] * (1 - fu) + cells[jv * columns + ju] * fu) * fv;
    }
  });
  return variance;
}

// Non-local means: pixels are averaged by how well their surroundings in the guide agree.
void Average(const Picture& guide, const std::vector<float>& variance, const Picture& source, float strength,
             float bias, Picture& out) {
  constexpr int kWide = kTile + 2 * kPatch;
  tbb::parallel_for(
      tbb::blocked_range2d<int>(0, (source.height + kTile - 1) / kTile, 0, (source.width + kTile - 1) / kTile),
      [&](const auto& tiles) {
        alignas(64) float columns[kTile][kWide], sums[4][kTile][kTile], scale[kTile][kTile];
        for (int ty = tiles.rows().begin(); ty < tiles.rows().end(); ++ty) {
          for (int tx = tiles.cols().begin(); tx < tiles.cols().end(); ++tx) {
            const int x0 = std::min(tx * kTile, std::max(source.width - kTile, 0)),
                      y0 = std::min(ty * kTile, std::max(source.height - kTile, 0));
            const int w = std::min(kTile, source.width), h = std::min(kTile, source.height);
            std::fill_n(&sums[0][0][0], 4 * kTile * kTile, 0.f);
            constexpr float kPatchArea = 3 * (2 * kPatch + 1) * (2 * kPatch + 1);
            for (int y = 0; y < h; ++y) {
              for (int x = 0; x < w; ++x)
                scale[y][x] = 1 / (kPatchArea * strength *
                                   (variance[static_cast<std::size_t>(y0 + y) * source.width + x0 + x] + 1e-7f));
            }
            for (int dy = -kSearch; dy <= kSearch; ++dy) {
              for (int dx = -kSearch; dx <= kSearch; ++dx) {
                for (int y = 0; y < h; ++y) {
                  float* column = columns[y];
                  if (y == 0) {
                    std::fill_n(column, kWide, 0.f);
                    for (int k = -kPatch; k <= kPatch; ++k) {
                      for (int c = 0; c < 3; ++c) {
                        const float *a = guide.Row(c, y0 + k) + x0 - kPatch,
                                    *b = guide.Row(c, std::clamp(y0 + k + dy, -kBorder, source.height - 1 + kBorder)) +
                                         x0 - kPatch + dx;
                        for (int x = 0; x < w + 2 * kPatch; ++x) column[x] += (a[x] - b[x]) * (a[x] - b[x]);
                      }
                    }
                  } else {
                    std::copy_n(columns[y - 1], kWide, column);
                    for (int c = 0; c < 3; ++c) {
                      const int leaving = y0 + y - 1 - kPatch, entering = y0 + y + kPatch;
                      const float *a = guide.Row(c, leaving) + x0 - kPatch,
                                  *b = guide.Row(c, leaving + dy) + x0 - kPatch + dx;
                      const float *d = guide.Row(c, entering) + x0 - kPatch,
                                  *e = guide.Row(c, entering + dy) + x0 - kPatch + dx;
                      for (int x = 0; x < w + 2 * kPatch; ++x)
                        column[x] += (d[x] - e[x]) * (d[x] - e[x]) - (a[x] - b[x]) * (a[x] - b[x]);
                    }
                  }
                  const float *r = source.Row(0, y0 + y + dy) + x0 + dx, *g = source.Row(1, y0 + y + dy) + x0 + dx,
                              *b = source.Row(2, y0 + y + dy) + x0 + dx;
                  for (int x = 0; x < w; ++x) {
                    float distance = 0;
                    for (int k = 0; k <= 2 * kPatch; ++k) distance += column[x + k];
                    const float agreement = std::max(0.f, 1 - std::max(0.f, distance * scale[y][x] - bias));
                    const float weight = agreement * agreement;
                    sums[0][y][x] += weight * r[x], sums[1][y][x] += weight * g[x], sums[2][y][x] += weight * b[x],
                        sums[3][y][x] += weight;
                  }
                }
              }
            }
            for (int c = 0; c < 3; ++c) {
              for (int y = 0; y < h; ++y) {
                for (int x = 0; x < w; ++x) out.Row(c, y0 + y)[x0 + x] = sums[c][y][x] / sums[3][y][x];
              }
            }
          }
        }
      });
  out.MirrorBorder();
}

Picture Compress(const Picture& in) {
  Picture out(in.width, in.height);
  ForRows(in.height, [&](int y) {
    for (int c = 0; c < 3; ++c) {
      for (int x = 0; x < in.width; ++x) out.Row(c, y)[x] = std::log2(1 + 16 * std::max(in.Row(c, y)[x], 0.f));
    }
  });
  out.MirrorBorder();
  return out;
}

Picture Filter(const Picture& noisy, int levels) {
  Picture result(noisy.width, noisy.height), first(noisy.width, noisy.height);
  const Picture guide = Compress(noisy);
  const std::vector<float> variance = EstimateVariance(guide);
  Average(guide, variance, noisy, 1.6f, 1.2f, first);
  Average(Compress(first), variance, noisy, .3f, .0f, result);
  if (levels == 0 || std::min(noisy.width, noisy.height) < 64) return result;

  // What is left of the noise is blotchy: the same on a smaller picture finds it.
  Picture half(noisy.width / 2, noisy.height / 2), half_result = half;
  const auto shrink = [](const Picture& in, Picture& out) {
    for (int c = 0; c < 3; ++c) {
      for (int y = 0; y < out.height; ++y) {
        const float *a = in.Row(c, 2 * y), *b = in.Row(c, 2 * y + 1);
        for (int x = 0; x < out.width; ++x)
          out.Row(c, y)[x] = .25f * (a[2 * x] + a[2 * x + 1] + b[2 * x] + b[2 * x + 1]);
      }
    }
    out.MirrorBorder();
  };
  shrink(noisy, half), shrink(result, half_result);
  const Picture coarse = Filter(half, levels - 1);
  ForRows(noisy.height, [&](int y) {
    for (int c = 0; c < 3; ++c) {
      for (int x = 0; x < noisy.width; ++x) {
        const float u = (x - .5f) * .5f, v = (y - .5f) * .5f;
        const int iu = static_cast<int>(std::floor(u)), iv = static_cast<int>(std::floor(v));
        const auto at = [&](int i, int j) { return coarse.Row(c, j)[i] - half_result.Row(c, j)[i]; };
        const float fu = u - iu, fv = v - iv;
        const float change = (at(iu, iv) * (1 - fu) + at(iu + 1, iv) * fu) * (1 - fv) +
                             (at(iu, iv + 1) * (1 - fu) + at(iu + 1, iv + 1) * fu) * fv;
        result.Row(c, y)[x] = std::max(0.f, result.Row(c, y)[x] + change);
      }
    }
  });
  result.MirrorBorder();
  return result;
}

}  // namespace

void Denoise(const HalfImage& color, const HalfImage& output) {
  Picture raw(color.width, color.height), noisy = raw;
  ForRows(color.height, [&](int y) {
    for (int x = 0; x < color.width; ++x) {
      for (int c = 0; c < 3; ++c) raw.Row(c, y)[x] = HalfToFloat(color.At(x, y)[c]);
    }
  });
  raw.MirrorBorder();
  RemoveFireflies(raw, noisy);
  const Picture result = Filter(noisy, 2);
  ForRows(color.height, [&](int y) {
    for (int x = 0; x < color.width; ++x) {
      for (int c = 0; c < 3; ++c) output.At(x, y)[c] = FloatToHalf(result.Row(c, y)[x]);
    }
  });
}

}  // namespace oidn
