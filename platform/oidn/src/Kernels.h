#pragma once

#include <cstddef>
#include <vector>

#include "Vector.h"

// The loops in which the time goes. They are compiled for several generations of processors; the best that the machine
// can run is taken.
namespace oidn {

// Red, green and blue times the confidence in the pixel, and that confidence.
using Pixel = float __attribute__((vector_size(16)));

// A pixel becomes a weighted average of the window around it; the weights are its predicted kernel.
constexpr int kWindow = 5;
constexpr int kWindowArea = kWindow * kWindow;

// What a head predicts for a pixel. First come the logits of its kernel, which a softmax turns into weights.
constexpr int kLogits = 2 * kGroup;
// Through a sigmoid: the share of the next coarser scale or, after the last filter, of the noisy picture.
constexpr int kBlendLogit = kWindowArea;
// On the five scales: a gain for red, green and blue.
constexpr int kGainLogits = kBlendLogit + 1;
static_assert(kGainLogits + 3 <= kLogits);

// One row of feature vectors on its way through a convolution.
struct ConvolutionRow {
  int num_taps = 0;
  const float* const* inputs = nullptr;  // for each tap the first vector
  int in_channels = 0;
  const float* weights = nullptr;  // [tap][in channel][out channel]
  const float* bias = nullptr;
  bool relu = false;
  float* output = nullptr;
  int out_channels = 0;  // a multiple of kGroup
  int width = 0;
};

// Every `step`th pixel of a row.
struct FilterRow {
  const float* logits = nullptr;
  std::ptrdiff_t logit_step = kLogits;
  const Pixel* window[kWindow] = {};  // its rows, where that of the first pixel begins
  Pixel* output = nullptr;            // red, green, blue and the blend logit
  int step = 1;
  int count = 0;
};

struct Kernels {
  void (*convolve)(const ConvolutionRow& row);
  void (*filter)(const FilterRow& row);
};

// All that this machine can run, the fastest first.
std::vector<Kernels> GetAllKernels();
const Kernels& GetKernels();

}  // namespace oidn
