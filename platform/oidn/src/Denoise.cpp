#include "Denoise.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "ForEachRow.h"
#include "Half.h"
#include "Highlights.h"
#include "Network.h"

namespace oidn {
namespace {

// Large pictures are done in parts, each with enough of its surroundings to fit its neighbours.
constexpr int kLargestPart = 1024;
constexpr int kSurroundings = 80;
static_assert(kSurroundings % kNetworkStep == 0);

Pixel ReadColor(const HalfImage& image, int x, int y) {
  Pixel color{};
  for (int c = 0; c < 3; ++c) color[c] = std::max(HalfToFloat(image.At(x, y)[c]), 0.0f);
  return color;
}

// Brings the middle tones to where the network expects them; 0 for a black picture.
float FindExposure(const HalfImage& image) {
  constexpr int kStep = 3;
  double sum = 0;
  int count = 0;
  for (int y = 0; y < image.height; y += kStep) {
    for (int x = 0; x < image.width; x += kStep) {
      const Pixel color = ReadColor(image, x, y);
      const float brightness = (color[0] + color[1] + color[2]) / 3;
      if (brightness <= 1e-6f) continue;
      sum += std::log2(brightness);
      ++count;
    }
  }
  return count > 0 ? 0.18f / std::exp2(static_cast<float>(sum / count)) : 0;
}

// The network makes small errors of its own. Where all that it changes is no larger, less than a step of a screen's
// 256, the picture is better off as it was. Returns how much of the change to make.
float FindTrust(const Picture& noisy, const Picture& clean) {
  std::vector<float> rows(noisy.Height());
  ForEachRow(noisy.Height(), [&](int y) {
    float sum = 0;
    for (int x = 0; x < noisy.Width(); ++x) {
      const Pixel color = *noisy.At(x, y), change = *clean.At(x, y) - color, square = change * change;
      const float light = (color[0] + color[1] + color[2]) / 3;
      // Roughly as a tone curve shows it.
      sum += (square[0] + square[1] + square[2]) / (3 * (light + 0.01f) * (1 + light) * (1 + light));
    }
    rows[y] = sum / static_cast<float>(noisy.Width());
  });
  constexpr float kOwnError = 4e-6f;
  const float ratio = std::accumulate(rows.begin(), rows.end(), 0.0f) / static_cast<float>(rows.size()) / kOwnError;
  return 1 - 1 / (1 + ratio * ratio);
}

// One side of a part: what is written, and what is looked at for it.
struct Span {
  int begin, end;
  int seen_begin, seen_end;
};

Span GetSpan(int index, int count, int size) {
  const int part = (size / count + kNetworkStep - 1) / kNetworkStep * kNetworkStep;
  const int begin = std::min(index * part, size), end = index + 1 == count ? size : std::min(begin + part, size);
  const int seen_begin = std::max(begin - kSurroundings, 0), seen_end = std::min(end + kSurroundings, size);
  const int seen_size = (seen_end - seen_begin + kNetworkStep - 1) / kNetworkStep * kNetworkStep;
  return {begin, end, seen_begin, seen_begin + seen_size};
}

// What stands in for pixels beyond the last one: repeating it would look like a pattern that is worth keeping.
int Mirror(int i, int size) { return i < size ? i : std::max(2 * size - 1 - i, 0); }

}  // namespace

void Denoise(const HalfImage& color, const HalfImage& output) {
  const float exposure = FindExposure(color);
  const int columns = (color.width + kLargestPart - 1) / kLargestPart;
  const int rows = (color.height + kLargestPart - 1) / kLargestPart;
  for (int part = 0; part < columns * rows; ++part) {
    const Span h = GetSpan(part % columns, columns, color.width), v = GetSpan(part / columns, rows, color.height);
    if (h.begin == h.end || v.begin == v.end) continue;

    Picture noisy(h.seen_end - h.seen_begin, v.seen_end - v.seen_begin);
    ForEachRow(noisy.Height(), [&](int y) {
      for (int x = 0; x < noisy.Width(); ++x) {
        *noisy.At(x, y) = LimitHighlight(
            exposure * ReadColor(color, Mirror(h.seen_begin + x, color.width), Mirror(v.seen_begin + y, color.height)));
      }
    });
    const Picture clean = RunNetwork(noisy);
    const float trust = FindTrust(noisy, clean);
    ForEachRow(v.end - v.begin, [&](int row) {
      const int y = v.begin + row;
      for (int x = h.begin; x < h.end; ++x) {
        const Pixel before = *noisy.At(x - h.seen_begin, y - v.seen_begin);
        const Pixel after = before + trust * (*clean.At(x - h.seen_begin, y - v.seen_begin) - before);
        const Pixel exposed = RestoreHighlight(after, exposure * ReadColor(color, x, y));
        const Pixel result = exposure > 0 ? exposed * (1 / exposure) : Pixel{};
        for (int c = 0; c < 3; ++c) output.At(x, y)[c] = FloatToHalf(std::max(result[c], 0.0f));
      }
    });
  }
}

}  // namespace oidn
