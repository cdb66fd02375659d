#pragma once

#include "Random.h"

namespace oidn::training {

enum class Pattern {
  kPlain,
  kCheckers,
  kStripes,
  kWood,
  kMarble,
  kBricks,
  kDots,
  kGlyphs,
  kGrid,
  kWeave,
  kCells,
  kCount
};

// A pattern of two colours that goes on forever.
struct Texture {
  Pattern pattern = Pattern::kPlain;
  Vec a{.8f, .8f, .8f}, b{.2f, .2f, .2f};
  float scale = 1, turn_cos = 1, turn_sin = 0, width = .5f;
  int seed = 0;

  Vec At(float s, float t) const;
};

// Plain with the given probability.
Texture MakeRandomTexture(Random& random, float plain);

}  // namespace oidn::training
