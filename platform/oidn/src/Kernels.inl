// Included once for each generation of processors, into a namespace of its own; kPixels is how many sums of a group of
// channels its registers hold.

using Vector = float __attribute__((vector_size(4 * kGroup)));
using Integers = int __attribute__((vector_size(4 * kGroup)));
// Clang lowers the alignment only in a typedef.
typedef float LooseVector __attribute__((vector_size(4 * kGroup), aligned(4), may_alias));

// Loops over the pixels must vanish, or their sums don't stay in registers.
#define FOR_EACH_PIXEL _Pragma("GCC unroll 16") for (int i = 0; i < kCount; ++i)

template <int kCount>
static void ConvolvePixels(const ConvolutionRow& row, int channel, int x) {
  Vector sums[kCount];
  FOR_EACH_PIXEL sums[i] = *reinterpret_cast<const LooseVector*>(row.bias + channel);

  const float* weights = row.weights + channel;
  for (int tap = 0; tap < row.num_taps; ++tap) {
    const float* input = row.inputs[tap] + static_cast<std::ptrdiff_t>(x) * row.in_channels;
    for (int c = 0; c < row.in_channels; ++c, weights += row.out_channels) {
      const Vector weight = *reinterpret_cast<const LooseVector*>(weights);
      FOR_EACH_PIXEL sums[i] += input[i * row.in_channels + c] * weight;
    }
  }

  float* output = row.output + static_cast<std::ptrdiff_t>(x) * row.out_channels + channel;
  FOR_EACH_PIXEL {
    if (row.cut_negative) sums[i] = sums[i] > 0 ? sums[i] : Vector{};
    *reinterpret_cast<LooseVector*>(output + i * row.out_channels) = sums[i];
  }
}

// As many pixels at once as fit, from x on; returns where it ended.
template <int kCount>
static int ConvolveFrom(const ConvolutionRow& row, int x) {
  for (; x + kCount <= row.width; x += kCount) {
    for (int channel = 0; channel < row.out_channels; channel += kGroup) ConvolvePixels<kCount>(row, channel, x);
  }
  return x;
}

static void Convolve(const ConvolutionRow& row) {
  ConvolveFrom<1>(row, ConvolveFrom<kPixels / 3>(row, ConvolveFrom<kPixels>(row, 0)));
}

// Replaces x by its exponential, with a relative error of about 1e-5.
static inline void Exponentiate(Vector& x) {
  constexpr float kLimit = 30;
  x = x < -kLimit ? Vector{} - kLimit : x > kLimit ? Vector{} + kLimit : x;
  x *= 1.44269504f;
  const Vector shifted = x + 0x1.8p23f;  // has the nearest whole number in its lowest bits
  const Vector f = x - (shifted - 0x1.8p23f);
  const Vector power =
      1 + f * (0.69314718f + f * (0.24022651f + f * (0.05550411f + f * (0.00961813f + f * 0.00133336f))));
  x = reinterpret_cast<Vector>(reinterpret_cast<Integers>(power) + (reinterpret_cast<Integers>(shifted) << 23));
}

static void Average(const AverageRow& row) {
  for (int i = 0; i < row.count; ++i) {
    const float* advice = row.advice + i * row.advice_step;
    const Vector center = Vector{} + advice[kWindowArea / 2];
    alignas(sizeof(Vector)) float weights[kAdvice];
    for (int first = 0; first < kAdvice; first += kGroup) {
      Vector values = *reinterpret_cast<const LooseVector*>(advice + first) - center;
      Exponentiate(values);
      *reinterpret_cast<Vector*>(weights + first) = values;
    }

    Pixel sum{};
    for (int y = 0; y < kWindow; ++y) {
      const Pixel* pixels = row.window[y] + static_cast<std::ptrdiff_t>(i) * row.step;
      for (int x = 0; x < kWindow; ++x) sum += weights[y * kWindow + x] * pixels[x];
    }
    // Dividing by the trust also takes out the sum of the weights.
    Pixel result = sum * (1 / sum[3]);
    result[3] = advice[kWindowArea];
    row.output[static_cast<std::ptrdiff_t>(i) * row.step] = result;
  }
}

#undef FOR_EACH_PIXEL
