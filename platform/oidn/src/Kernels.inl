// Included once for each generation of processors, into a namespace of its own. Its registers have kLanes floats each
// and room for kSums sums, which belong to at most kMostPixels pixels.

// GCC keeps vectors that are wider than a register in memory.
using Register = float __attribute__((vector_size(4 * kLanes)));
typedef float LooseRegister __attribute__((vector_size(4 * kLanes), aligned(4), may_alias));

static inline LooseRegister& RegisterAt(float* values) { return *reinterpret_cast<LooseRegister*>(values); }
static inline const LooseRegister& RegisterAt(const float* values) {
  return *reinterpret_cast<const LooseRegister*>(values);
}

// Loops over the sums must vanish, or these don't stay in registers.
#define UNROLLED _Pragma("GCC unroll 16")

// Each weight that is loaded serves kPixels pixels, each input kRegisters registers of channels.
template <int kPixels, int kRegisters>
static void ConvolveBlock(const ConvolutionRow& row, int channel, int x) {
  Register sums[kPixels][kRegisters];
  UNROLLED for (int i = 0; i < kPixels; ++i) {
    UNROLLED for (int g = 0; g < kRegisters; ++g) sums[i][g] = RegisterAt(row.bias + channel + g * kLanes);
  }

  const float* weights = row.weights + channel;
  const std::ptrdiff_t in_channels = row.in_channels;
  for (int tap = 0; tap < row.num_taps; ++tap) {
    const float* input = row.inputs[tap] + x * in_channels;
    for (const float* end = input + in_channels; input != end; ++input, weights += row.out_channels) {
      UNROLLED for (int i = 0; i < kPixels; ++i) {
        UNROLLED for (int g = 0; g < kRegisters; ++g) sums[i][g] +=
            input[i * in_channels] * RegisterAt(weights + g * kLanes);
      }
    }
  }

  float* output = row.output + static_cast<std::ptrdiff_t>(x) * row.out_channels + channel;
  UNROLLED for (int i = 0; i < kPixels; ++i) {
    UNROLLED for (int g = 0; g < kRegisters; ++g) {
      if (row.relu) sums[i][g] = sums[i][g] > 0 ? sums[i][g] : Register{};
      RegisterAt(output + i * row.out_channels + g * kLanes) = sums[i][g];
    }
  }
}

// As many pixels at once as fit, from x on; returns where it ended.
template <int kPixels>
static int ConvolveFrom(const ConvolutionRow& row, int x) {
  constexpr int kRegisters = std::min(kSums / kPixels, 3);
  for (; x + kPixels <= row.width; x += kPixels) {
    for (int channel = 0; channel < row.out_channels;) {
      const int registers_left = (row.out_channels - channel) / kLanes;
      if (kRegisters >= 3 && registers_left % 2 == 1 && registers_left >= 3) {
        ConvolveBlock<kPixels, kRegisters>(row, channel, x);
        channel += 3 * kLanes;
      } else if (kRegisters >= 2 && registers_left >= 2) {
        ConvolveBlock<kPixels, std::min(kRegisters, 2)>(row, channel, x);
        channel += 2 * kLanes;
      } else {
        ConvolveBlock<kPixels, 1>(row, channel, x);
        channel += kLanes;
      }
    }
  }
  return x;
}

static void Convolve(const ConvolutionRow& row) {
  ConvolveFrom<1>(row, ConvolveFrom<2>(row, ConvolveFrom<kMostPixels>(row, 0)));
}

static void Filter(const FilterRow& row) {
  for (int i = 0; i < row.count; ++i) {
    const float* logits = row.logits + i * row.logit_step;
    const Vector center = Vector{} + logits[kWindowArea / 2];
    alignas(sizeof(Vector)) float weights[kLogits];
    for (int first = 0; first < kLogits; first += kGroup) {
      Vector values = VectorAt(logits + first) - center;
      Exponentiate(values);
      VectorAt(weights + first) = values;
    }

    Pixel sum{};
    for (int y = 0; y < kWindow; ++y) {
      const Pixel* pixels = row.window[y] + static_cast<std::ptrdiff_t>(i) * row.step;
      for (int x = 0; x < kWindow; ++x) sum += weights[y * kWindow + x] * pixels[x];
    }
    // Dividing by the confidence also normalises the softmax.
    Pixel result = sum * (1 / sum[3]);
    result[3] = logits[kBlendLogit];
    row.output[static_cast<std::ptrdiff_t>(i) * row.step] = result;
  }
}

#undef UNROLLED
