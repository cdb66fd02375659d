#pragma once

#include <cstdint>
#include <vector>

#include "Scene.h"
#include "Tape.h"

namespace oidn::training {

// A noisy picture and what it estimates: another estimate with more samples, which is as good a target as a clean one.
struct Example {
  Node noisy, clean;
};

// Renders of random scenes.
class Examples {
 public:
  // Adds one more, unless its scene is dark.
  void Render(std::uint64_t seed, RTCDevice device);

  // Moves those of another collection here.
  void Take(Examples&& other);

  std::size_t Count() const { return images_.size(); }

  // A piece of one, turned, recoloured, and with anything from 2 samples a pixel to no noise at all.
  Example Pick(Random& random) const;

 private:
  // Half-float colours for each of the batches of samples.
  std::vector<std::vector<std::uint16_t>> images_;
};

}  // namespace oidn::training
