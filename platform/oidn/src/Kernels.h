#pragma once

#include <cstddef>
#include <vector>

// The loops in which the time goes. They are compiled for several generations of processors; the best that the machine
// can run is taken.
namespace oidn {

// Channels are computed in groups of this size.
constexpr int kGroup = 16;

// Red, green and blue times how far the pixel is to be trusted, and that trust.
using Pixel = float __attribute__((vector_size(16)));

// A pixel becomes an average of the window around it.
constexpr int kWindow = 5;
constexpr int kWindowArea = kWindow * kWindow;

// What the network says about a pixel: the logarithm of the weight of each pixel in its window, to be compared with
// that of the middle one, then how much to take over from the next coarser scale, as the argument of a sigmoid.
constexpr int kAdvice = 2 * kGroup;
static_assert(kWindowArea < kAdvice);

// One row of feature vectors on its way through a convolution.
struct ConvolutionRow {
  int num_taps = 0;
  const float* const* inputs = nullptr;  // for each tap the first vector
  int in_channels = 0;
  const float* weights = nullptr;  // [tap][in channel][out channel]
  const float* bias = nullptr;
  bool cut_negative = false;
  float* output = nullptr;
  int out_channels = 0;  // a multiple of kGroup
  int width = 0;
};

// Every `step`th pixel of a row.
struct AverageRow {
  const float* advice = nullptr;
  std::ptrdiff_t advice_step = kAdvice;
  const Pixel* window[kWindow] = {};  // its rows, where that of the first pixel begins
  Pixel* output = nullptr;            // red, green, blue and the advice on the coarser scale
  int step = 1;
  int count = 0;
};

struct Kernels {
  void (*convolve)(const ConvolutionRow& row);
  void (*average)(const AverageRow& row);
};

// All that this machine can run, the fastest first.
std::vector<Kernels> GetAllKernels();
const Kernels& GetKernels();

}  // namespace oidn
