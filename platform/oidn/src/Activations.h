#pragma once

#include <algorithm>
#include <cmath>

// What the outputs of the network's heads mean. With an output of 0 each is near where training should begin.
namespace oidn {

inline float Sigmoid(float x) { return 1 / (1 + std::exp(-x)); }

// How much a pixel counts in every filter. Never 0, so that a window always has a sum to divide by.
inline float Confidence(float logit) { return Sigmoid(logit + 2) + 1e-6f; }

// How much of the noisy picture stays in the result.
inline float NoisyShare(float logit) { return Sigmoid(logit - 4); }

// Gives back the light of the fireflies that the filters left out. Bounded, so that the network can't paint.
constexpr float kGainSlope = 0.05f, kMaxGainChange = 0.5f;
inline float Gain(float logit) { return 1 + std::clamp(kGainSlope * logit, -kMaxGainChange, kMaxGainChange); }

}  // namespace oidn
