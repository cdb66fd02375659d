#include "Denoise.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <utility>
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

float Brightness(Pixel color) { return (color[0] + color[1] + color[2]) / 3; }

// Brings the middle tones to where the network expects them; 0 for a black picture.
float FindExposure(const HalfImage& image) {
  constexpr int kStep = 3;
  std::vector<float> logarithms;
  for (int y = 0; y < image.height; y += kStep) {
    for (int x = 0; x < image.width; x += kStep) {
      const float brightness = Brightness(ReadColor(image, x, y));
      if (brightness > 1e-6f) logarithms.push_back(std::log2(brightness));
    }
  }
  if (logarithms.empty()) return 0;

  // The night around a lit house must not make its walls pass for highlights: what is far darker than the light part of
  // the picture counts less. Lamps and the sun, which are small, don't make a light part.
  constexpr float kLamps = 0.05f, kFarDarker = 6;  // of all pixels; stops
  const auto lightest = logarithms.begin() + static_cast<std::ptrdiff_t>(kLamps * logarithms.size());
  std::ranges::nth_element(logarithms, lightest, std::greater());
  const float far_darker = *lightest - kFarDarker;
  double sum = 0, weights = 0;
  for (const float logarithm : logarithms) {
    const float weight = std::exp2(std::min(logarithm - far_darker, 0.0f));
    sum += weight * logarithm;
    weights += weight;
  }
  return 0.18f / std::exp2(static_cast<float>(sum / weights));
}

// In what is far darker than the middle tones the network takes noise for scratches. Such places are done again, as if
// they were brighter.
void ImproveDarkPlaces(const Picture& noisy, Picture& clean) {
  constexpr float kBlack = 2e-4f, kDark = 0.05f, kBrighter = 8;
  std::vector<std::pair<int, int>> rows(clean.Height());  // where they begin and end
  ForEachRow(clean.Height(), [&](int y) {
    rows[y] = {clean.Width(), 0};
    for (int x = 0; x < clean.Width(); ++x) {
      const float brightness = Brightness(*clean.At(x, y));
      if (brightness > kBlack && brightness < kDark) rows[y] = {std::min(rows[y].first, x), x + 1};
    }
  });
  int left = clean.Width(), right = 0, top = clean.Height(), bottom = 0;
  for (int y = 0; y < clean.Height(); ++y) {
    if (rows[y].second == 0) continue;
    left = std::min(left, rows[y].first), right = std::max(right, rows[y].second);
    top = std::min(top, y), bottom = y + 1;
  }
  if (right == 0) return;

  const auto widen = [](int& begin, int& end, int size) {
    begin = std::max(begin - kSurroundings, 0) / kNetworkStep * kNetworkStep;
    end = std::min((end + kSurroundings + kNetworkStep - 1) / kNetworkStep * kNetworkStep, size);
  };
  widen(left, right, clean.Width());
  widen(top, bottom, clean.Height());
  Picture brighter(right - left, bottom - top);
  ForEachRow(brighter.Height(), [&](int y) {
    for (int x = 0; x < brighter.Width(); ++x) {
      *brighter.At(x, y) = LimitHighlight(kBrighter * *noisy.At(left + x, top + y));
    }
  });
  const Picture improved = RunNetwork(brighter);
  ForEachRow(brighter.Height(), [&](int y) {
    for (int x = 0; x < brighter.Width(); ++x) {
      const Pixel color = *improved.At(x, y) * (1 / kBrighter);
      Pixel& pixel = *clean.At(left + x, top + y);
      pixel += std::clamp(2 - 2 * Brightness(color) / kDark, 0.0f, 1.0f) * (color - pixel);
    }
  });
}

// How much of the network's change to make, by place. The network makes small errors of its own: where all that it
// changes is no larger, less than a step of a screen's 256, the picture is better off as it was. In a picture that is
// clean as a whole, only places that are visibly not get more of it.
class Trust {
 public:
  Trust(const Picture& noisy, const Picture& clean)
      : columns_((noisy.Width() + kBlock - 1) / kBlock), rows_((noisy.Height() + kBlock - 1) / kBlock) {
    std::vector<float> changes(static_cast<std::size_t>(columns_) * rows_);
    ForEachRow(rows_, [&](int row) {
      for (int column = 0; column < columns_; ++column) {
        changes[row * columns_ + column] = MeanChange(noisy, clean, column * kBlock, row * kBlock);
      }
    });
    const float mean = std::accumulate(changes.begin(), changes.end(), 0.0f) / static_cast<float>(changes.size());
    for (const float change : changes) shares_.push_back(std::max(Share(mean / kOwnError), Share(change / kVisible)));
  }

  // Between the middles of the four nearest blocks.
  float At(int x, int y) const {
    const float column = (static_cast<float>(x) + 0.5f) / kBlock - 0.5f;
    const float row = (static_cast<float>(y) + 0.5f) / kBlock - 0.5f;
    const int left = static_cast<int>(std::floor(column)), top = static_cast<int>(std::floor(row));
    const auto share = [&](int i, int j) {
      return shares_[std::clamp(top + j, 0, rows_ - 1) * columns_ + std::clamp(left + i, 0, columns_ - 1)];
    };
    const float right = column - static_cast<float>(left), bottom = row - static_cast<float>(top);
    return std::lerp(std::lerp(share(0, 0), share(1, 0), right), std::lerp(share(0, 1), share(1, 1), right), bottom);
  }

 private:
  static constexpr int kBlock = 8;
  static constexpr float kOwnError = 4e-6f, kVisible = 4e-5f;

  static float Share(float ratio) { return 1 - 1 / (1 + ratio * ratio); }

  // Squared, roughly as a tone curve shows it.
  static float MeanChange(const Picture& noisy, const Picture& clean, int left, int top) {
    const int right = std::min(left + kBlock, noisy.Width()), bottom = std::min(top + kBlock, noisy.Height());
    float sum = 0;
    for (int y = top; y < bottom; ++y) {
      for (int x = left; x < right; ++x) {
        const Pixel color = *noisy.At(x, y), change = *clean.At(x, y) - color, square = change * change;
        const float light = Brightness(color);
        sum += (square[0] + square[1] + square[2]) / (3 * (light + 0.01f) * (1 + light) * (1 + light));
      }
    }
    return sum / static_cast<float>((right - left) * (bottom - top));
  }

  int columns_, rows_;
  std::vector<float> shares_;  // by block
};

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
    Picture clean = RunNetwork(noisy);
    ImproveDarkPlaces(noisy, clean);
    const Trust trust(noisy, clean);
    ForEachRow(v.end - v.begin, [&](int row) {
      const int y = v.begin + row;
      for (int x = h.begin; x < h.end; ++x) {
        const int seen_x = x - h.seen_begin, seen_y = y - v.seen_begin;
        const Pixel before = *noisy.At(seen_x, seen_y);
        const Pixel after = before + trust.At(seen_x, seen_y) * (*clean.At(seen_x, seen_y) - before);
        const Pixel exposed = RestoreHighlight(after, exposure * ReadColor(color, x, y));
        const Pixel result = exposure > 0 ? exposed * (1 / exposure) : Pixel{};
        for (int c = 0; c < 3; ++c) output.At(x, y)[c] = FloatToHalf(std::max(result[c], 0.0f));
      }
    });
  }
}

}  // namespace oidn
