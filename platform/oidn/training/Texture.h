#pragma once

#include "Random.h"

namespace oidn::training {

enum class Pattern {
  kPlain,
  kLeaf,  // one of them, the rest is transparent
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

// A pattern of two colours that goes on forever, in cells of size 1.
struct Texture {
  Pattern pattern = Pattern::kPlain;
  ccl::float3 a{.8f, .8f, .8f}, b{.2f, .2f, .2f};
  float scale = 1;  // cells a metre; 0: one for the whole surface
  float turn_cos = 1, turn_sin = 0, width = .5f;
  int seed = 0;

  ccl::float3 At(float s, float t) const;
  float OpacityAt(float s, float t) const;
};

// Plain with the given probability, never a leaf.
Texture MakeRandomTexture(Random& random, float plain);

}  // namespace oidn::training
