/*
 * Computes colours from coordinates alone: a hash of grid points is smoothed into noise, layers of
 * noise are summed, and the patterns mix their two colours by these and by the place within a
 * cell. There is no state besides the texture's own fields, so the same point gives the same
 * colour each time. Coordinates are counted in cells, as the scale isn't applied here.
 */
#include "Texture.h"

#include "util/math.h"
namespace oidn::training {
namespace {

using ccl::float3;
using ccl::kPi;

// Unsigned arithmetic wraps, so negative coordinates are fine. The shift by 8 leaves 24 bits,
// which a float holds exactly, so the result is at least 0 and stays below 1.
float Hash(int x, int y, int seed) {
  auto h = static_cast<std::uint32_t>(x) * 374761393u + static_cast<std::uint32_t>(y) * 668265263u +
           static_cast<std::uint32_t>(seed) * 2246822519u;
  h = (h ^ (h >> 13)) * 1274126177u;
  return static_cast<float>((h ^ (h >> 16)) >> 8) * 0x1p-24f;
}

float ValueNoise(float x, float y, int seed) {
  const float fx = std::floor(x), fy = std::floor(y);
  const int ix = static_cast<int>(fx), iy = static_cast<int>(fy);
  float u = x - fx, v = y - fy;
  // The curve is flat at both ends, which hides the grid lines: 0.25 becomes 0.0625 * 2.5 = 0.156.
  u = u * u * (3 - 2 * u), v = v * v * (3 - 2 * v);
  const float a = Hash(ix, iy, seed), b = Hash(ix + 1, iy, seed), c = Hash(ix, iy + 1, seed),
              d = Hash(ix + 1, iy + 1, seed);
  return (a + (b - a) * u) * (1 - v) + (c + (d - c) * u) * v;
}

float Fractal(float x, float y, int seed) {
  float sum = 0, weight = .5f;
  // The weights add up to about 1.06, so the sum can slightly exceed 1. With a factor of exactly
  // 2, the grid points of each layer would fall on those of the next.
  for (int i = 0; i < 5; ++i, x *= 2.03f, y *= 2.03f, weight *= .55f) sum += weight * ValueNoise(x, y, seed + i);
  return sum;
}

}  // namespace

float3 Texture::At(float s, float t) const {
  const float u = s * turn_cos - t * turn_sin, v = s * turn_sin + t * turn_cos;
  const float fu = u - std::floor(u), fv = v - std::floor(v);
  const int iu = static_cast<int>(std::floor(u)), iv = static_cast<int>(std::floor(v));
  switch (pattern) {
    case Pattern::kPlain:
      return a;
    case Pattern::kLeaf: {
      const float side = std::abs(fu - .5f);
      // A midrib, and veins that slant away from it equally on both sides. At side 0.1 and fv
      // 0.025 the remainder is 0.005, so the point is on a vein.
      return side < .015f || std::fmod(side + fv, .12f) < .015f ? b : a;
    }
    case Pattern::kCheckers:
      return ((iu + iv) & 1) ? a : b;
    case Pattern::kStripes:
      return fu < width ? a : b;
    case Pattern::kWood: {
      // The plank's number shifts the rings and the grain, so that they don't run on from one
      // plank to the next. The grain varies 20 times faster across a plank than along it.
      const float plank = Hash(iu / 2, 0, seed);
      const float rings = std::sin((u * 6 + 2 * Fractal(u, v * .2f + plank * 9, seed)) * 7);
      const float grain = Fractal(u * 40, v * 2 + plank * 31, seed + 7);
      const float3 c = mix(a, b, std::clamp(.4f + .25f * rings + .5f * (grain - .5f) + .3f * (plank - .5f), 0.f, 1.f));
      return (iu % 2 == 0 && fu < .02f) ? c * .2f : c;
    }
    case Pattern::kMarble:
      return mix(a, b, .5f + .5f * std::sin(8 * Fractal(u, v, seed) + u * 3) * Fractal(u * 3, v * 3, seed + 9));
    case Pattern::kBricks: {
      const float row = v * 2, shifted = u + (static_cast<int>(std::floor(row)) & 1) * .5f;
      const float x = shifted - std::floor(shifted), y = row - std::floor(row);
      // Rows are half a cell high, so 0.12 of a row is as thick as 0.06 of a brick's length.
      if (x < .06f || y < .12f) return b;
      return a * (.6f + .6f * Hash(static_cast<int>(std::floor(shifted)), static_cast<int>(std::floor(row)), seed)) *
             (.8f + .3f * Fractal(u * 8, v * 8, seed));
    }
    case Pattern::kDots:
      return std::hypot(fu - .5f, fv - .5f) < width * .5f ? a : b;
    case Pattern::kGlyphs: {  // lines of blocks that look like print
      const float x = u * 5, y = v * 5;
      const int gx = static_cast<int>(std::floor(x)), gy = static_cast<int>(std::floor(y));
      // The second remainder keeps negative rows in range: -1 becomes 6. Of 7 rows, 5 and 6 are
      // the gap between lines; about a fifth of the words, 5 blocks wide, stay empty.
      if ((((gy % 7) + 7) % 7) >= 5 || Hash(gx / 5, gy / 7, seed) < .2f) return a;
      return Hash(gx, gy, seed) < .5f ? b : a;
    }
    case Pattern::kGrid:
      return fu < width * .1f || fv < width * .1f ? b : a;
    case Pattern::kWeave:
      // The four quarters of a cell get 0.05, 0.45, 0.55 and 0.95 of b.
      return mix(a, b, .5f + .25f * std::copysign(1.f, fu - .5f) + .2f * std::copysign(1.f, fv - .5f));
    case Pattern::kCells: {
      // One point lies in each cell. None of the nine examined can be as far as 9, so both
      // starting values are replaced. Where the two nearest are almost equally far, the point is
      // on a border.
      float nearest = 9, second = 9;
      for (int y = -1; y <= 1; ++y) {
        for (int x = -1; x <= 1; ++x) {
          const float d = std::hypot(x + Hash(iu + x, iv + y, seed) - fu, y + Hash(iu + x, iv + y, seed + 1) - fv);
          if (d < nearest)
            second = nearest, nearest = d;
          else
            second = std::min(second, d);
        }
      }
      return second - nearest < .08f ? b : mix(a, b, nearest * .5f);
    }
    case Pattern::kCount:
      break;
  }
  return a;
}

float Texture::OpacityAt(float s, float t) const {
  if (pattern != Pattern::kLeaf) return 1;
  // Half the leaf's width at height t, for one leaf between 0 and 1: nothing at the ends, and 0.45
  // * 0.8 = 0.36 at t = 0.5.
  return std::abs(s - .5f) < .45f * std::sin(kPi * t) * (1 - .4f * t) ? 1.f : 0.f;
}

Texture MakeRandomTexture(Random& random, float plain) {
  Texture texture;
  texture.pattern = random.Chance(plain)
                        ? Pattern::kPlain
                        : static_cast<Pattern>(2 + random.Below(static_cast<int>(Pattern::kCount) - 2));
  const float saturation = random.Chance(.4f) ? .1f : .8f;
  texture.a = random.Color(.3f, .9f, saturation);
  texture.b = random.Chance(.5f) ? texture.a * random.Range(.3f, .95f) : random.Color(.02f, .9f, saturation);
  texture.scale = random.LogRange(1.5f, 30);
  const float turn = random.Chance(.5f) ? 0 : random.Range(0, kPi);
  texture.turn_cos = std::cos(turn), texture.turn_sin = std::sin(turn);
  texture.width = random.Range(.1f, .9f);
  // Sixteen bits leave room for the small numbers that the patterns add to the seed.
  texture.seed = static_cast<int>(random.Next() & 0xffff);
  return texture;
}

}  // namespace oidn::training
