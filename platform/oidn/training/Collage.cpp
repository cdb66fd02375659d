/*
 * Paints a random picture by laying shaded, textured shapes over each other from back to front.
 * PaintCollage picks the scale and calls Paint, which covers the canvas with a background, then
 * adds shadows, things and sometimes a glow. Each painter builds a Shape and lets ForEachPoint
 * hand it the canvas points nearby, in the shape's own coordinates. The points are changed in
 * place, so the order of painting decides what covers or darkens what.
 */
#include "Collage.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "Texture.h"
#include "util/math.h"

namespace oidn::training {
namespace {

using ccl::float2;
using ccl::float3;
using ccl::kPi;

// A soft step centred on 0: it gives 0 up to x = -0.5, 0.5 at x = 0 and 1 from x = 0.5.
float SmoothStep(float x) {
  x = std::clamp(0.5f + x, 0.0f, 1.0f);
  return x * x * (3 - 2 * x);
}

// A box with round corners that may be sheared, bent, or pointed like a leaf. Lengths are in points.
struct Shape {
  // `along` must have length 1, because ToLocal projects onto it; `half` holds half the length and
  // half the width.
  float2 center, along, half;
  float radius = 0, shear = 0, bend = 0, taper = 0;

  // Measures along the shape and across it, then shifts these coordinates instead of the outline.
  // Distance can so treat a sheared or bent shape as an upright box.
  float2 ToLocal(float2 place) const {
    const float2 p = place - center;
    const float u = p.x * along.x + p.y * along.y, v = p.y * along.x - p.x * along.y;
    return {u + shear * v, v + bend * u * u};
  }
  // Roughly; negative inside.
  float Distance(float2 local) const {
    // Grows with the square of the way to the tip. With a taper of 1 the half width shrinks by a
    // quarter midway and to nothing at local.x = half.x.
    const float narrowing = taper * half.y * local.x * local.x / (half.x * half.x);
    const float x = std::abs(local.x) - half.x + radius, y = std::abs(local.y) + narrowing - half.y + radius;
    // Only beyond both straight sides does the round corner count; elsewhere the nearer side
    // decides.
    return x > 0 && y > 0 ? std::sqrt(x * x + y * y) - radius : std::max(x, y) - radius;
  }
};

// Calls function(point, local, distance) for the points in the shape and within a margin around it.
template <typename Function>
void ForEachPoint(Collage& canvas, const Shape& shape, float margin, const Function& function) {
  // Shear lengthens the reach along the shape, and a bend moves its sides by up to bend * length *
  // length.
  const float length = shape.half.x + std::abs(shape.shear) * shape.half.y + margin;
  const float width = shape.half.y + std::abs(shape.bend) * length * length + margin;
  const float along_x = std::abs(shape.along.x), along_y = std::abs(shape.along.y);
  // The half extents of the upright box around the turned one.
  const float2 reach{along_x * length + along_y * width, along_y * length + along_x * width};
  // Clamping keeps the indices on the canvas, and a shape wholly beside it gets an empty loop. The
  // right and lower bounds are exclusive, hence the + 1 before truncation.
  const auto bound = [&](float value) { return std::clamp(static_cast<int>(value), 0, canvas.size); };
  const int left = bound(shape.center.x - reach.x), right = bound(shape.center.x + reach.x + 1);
  for (int y = bound(shape.center.y - reach.y); y < bound(shape.center.y + reach.y + 1); ++y) {
    for (int x = left; x < right; ++x) {
      const float2 local = shape.ToLocal({static_cast<float>(x), static_cast<float>(y)});
      const float distance = shape.Distance(local);
      if (distance < margin) function(canvas.points[static_cast<std::size_t>(y) * canvas.size + x], local, distance);
    }
  }
}

// Many edges of buildings are nearly upright or level.
Shape MakeShape(Random& random, int canvas_size, float2 half) {
  const auto size = static_cast<float>(canvas_size);
  const float angle = random.Chance(0.5f) ? random.Range(0, 2 * kPi)
                                          : kPi / 2 * static_cast<float>(random.Below(4)) + 0.06f * random.Normal();
  Shape shape{{random.Range(0, size), random.Range(0, size)}, {std::cos(angle), std::sin(angle)}, half};
  // The inner minimum makes the full radius frequent, which turns the ends into half circles. The
  // radius can't exceed the smaller half extent.
  if (random.Chance(0.35f)) shape.radius = std::min(half.x, half.y) * std::min(random.Range(0.1f, 1.4f), 1.0f);
  if (random.Chance(0.4f)) shape.shear = random.Range(-0.8f, 0.8f);
  // Divided by half.x so that the ends move sideways by at most 0.6 of half.x, whatever the size.
  if (random.Chance(0.15f)) shape.bend = random.Range(-0.6f, 0.6f) / half.x;
  return shape;
}

// Its edge crosses the canvas, and its other edges are mostly beyond it.
Shape MakeLargeShape(Random& random, int canvas_size) {
  const auto size = static_cast<float>(canvas_size);
  Shape shape = MakeShape(random, canvas_size, float2{random.LogRange(0.5f, 3), random.LogRange(0.2f, 1)} * size);
  // MakeShape put the centre on the canvas. Moving it across by half the width puts an edge there
  // instead.
  shape.center = shape.center + float2{-shape.along.y, shape.along.x} * shape.half.y;
  return shape;
}

Texture MakeSurface(Random& random, float plain) {
  Texture texture = MakeRandomTexture(random, plain);
  if (random.Chance(0.25f) && texture.pattern != Pattern::kPlain) texture.pattern = Pattern::kWood;
  // Faint patterns are the ones that are hard to tell from noise.
  if (random.Chance(0.5f)) texture.b = mix(texture.a, texture.b, random.LogRange(0.15f, 1));
  const float shade = random.LogRange(0.25f, 1.2f);
  const float3 dye =
      random.Chance(0.3f) ? float3{random.LogRange(0.08f, 1), random.LogRange(0.2f, 1), 1} : float3{1, 1, 1};
  // A dye is strongest in its last channel, and in 70 % of cases the first and last are swapped. A
  // white dye isn't changed by that.
  const float3 tint = (random.Chance(0.3f) ? dye : float3{dye.z, dye.y, dye.x}) * shade;
  texture.a = texture.a * tint, texture.b = texture.b * tint;
  // The scale is a reciprocal length: one unit of the texture spans 7 to 100 points, or 25 to 250
  // for wood.
  texture.scale = 1 / (texture.pattern == Pattern::kWood ? random.LogRange(25, 250) : random.LogRange(7, 100));
  return texture;
}

// Draws the look of the whole shape first, then blends it over the canvas point by point. The new
// surface replaces the light and shadows below it, so a shadow falls only on what was painted
// before it.
void PaintShape(Collage& canvas, const Shape& shape, const Texture& texture, float noisiness, Random& random) {
  // The limit keeps rims and occlusion from growing without end on walls and the background.
  const float thickness = std::min({shape.half.x, shape.half.y, 100.0f});
  // Ambient occlusion of what lies behind.
  const float occlusion = random.Chance(0.5f) ? random.Range(0, 0.6f) : 0;
  // At least 1, since the soft edge below reaches half a point outward.
  const float margin = occlusion > 0 ? 1 + thickness * random.LogRange(0.15f, 1.5f) : 1;

  // The shading: a slope, a rim that turns away, a crease to another face, folds and a highlight.
  const float ambient = std::exp(0.35f * random.Normal());
  const float direct = random.Chance(0.3f) ? 0 : random.Range(0.2f, 1.3f);
  // Divided by the size, so that the light changes about as much across a small shape as across a
  // large one.
  const float2 slope = float2{random.Normal(), random.Normal()} * (0.4f / (shape.half.x + shape.half.y));
  // Without a rim the width is tiny rather than 0, because it is a divisor below.
  const float rim = shape.radius > 0 || random.Chance(0.2f) ? thickness * random.LogRange(0.1f, 1) : 1e-3f;
  const float3 rim_light{0.7f * random.Normal() / shape.half.x, 0.7f * random.Normal() / shape.half.y,
                         random.Range(-0.6f, 0.2f)};
  const float crease = random.Range(-1, 1) * shape.half.y, face = random.Chance(0.5f) ? 0.6f * random.Normal() : 0;
  const float crease_width = random.Chance(0.7f) ? 1.5f : random.LogRange(2, 15);
  const float folds = random.Chance(0.1f) ? random.Range(0.05f, 0.5f) : 0, fold_rate = random.LogRange(0.1f, 1);
  const float highlight = random.Chance(0.15f) ? random.LogRange(0.3f, 4) : 0;
  const float2 spot{random.Range(-0.7f, 0.7f) * shape.half.x, random.Range(-0.7f, 0.7f) * shape.half.y};
  const float2 spot_size = shape.half * random.LogRange(0.08f, 0.6f);
  const float foreshortening = random.LogRange(1, 3);

  ForEachPoint(canvas, shape, margin, [&](CollagePoint& point, float2 p, float distance) {
    // 1 inside the shape and 0 at the margin. Its cube concentrates the darkening close to the
    // edge.
    const float nearness = 1 - std::max(distance, 0.0f) / margin;
    point.ambient *= 1 - occlusion * nearness * nearness * nearness;
    // Smooths the edge over one point: distances of -0.5, 0 and 0.5 give covers of 1, 0.5 and 0.
    const float cover = std::clamp(0.5f - distance, 0.0f, 1.0f);
    if (cover == 0) return;

    // 1 at the edge, falling to 0 at the depth of the rim. Halfway it is 0.5, and its square lets
    // the rim light count by a quarter.
    const float turn = std::max(1 + std::min(distance, 0.0f) / rim, 0.0f);
    // The effects are summed as logarithms, so they multiply the light and can't make it negative.
    float log_light = slope.x * p.x + slope.y * p.y + face * SmoothStep((p.y - crease) / crease_width) +
                      turn * turn * (rim_light.x * p.x + rim_light.y * p.y + rim_light.z);
    // The inner sine shifts the phase, which makes the folds uneven.
    if (folds > 0) log_light += folds * std::sin(fold_rate * p.y + 2 * std::sin(0.37f * fold_rate * p.y));
    if (highlight > 0) {
      const float x = (p.x - spot.x) / spot_size.x, y = (p.y - spot.y) / spot_size.y;
      log_light += highlight / (1 + x * x + y * y);
    }
    // The limit of 4 keeps the factor below about 55 where several effects meet.
    const float light = std::exp(std::min(log_light, 4.0f));
    // Foreshortening packs the texture up to three times as densely across the shape, as on a
    // slanted surface. Visibility returns to 1 because older shadows lie on what is now hidden.
    point = {mix(point.albedo, texture.At(texture.scale * foreshortening * p.y, texture.scale * p.x), cover),
             ccl::mix(point.ambient, ambient * light, cover), ccl::mix(point.direct, direct * light, cover),
             ccl::mix(point.visibility, 1.0f, cover), ccl::mix(point.noisiness, noisiness, cover)};
  });
}

// Its penumbra widens along it.
void PaintShadow(Collage& canvas, Random& random) {
  const Shape shape = random.Chance(0.5f)
                          ? MakeLargeShape(random, canvas.size)
                          : MakeShape(random, canvas.size, {random.LogRange(15, 200), random.LogRange(2, 40)});
  const float penumbra = random.LogRange(2, 50), widening = random.Range(0, 0.8f) / shape.half.x;
  ForEachPoint(canvas, shape, penumbra, [&](CollagePoint& point, float2 p, float distance) {
    // The light is half gone at the edge. The clamp keeps the width positive and at most twice the
    // penumbra, so full light returns within the margin: for a penumbra of 10 the width is at most
    // 20, and the shadow ends at a distance of 10.
    point.visibility *= SmoothStep(distance / (penumbra * std::clamp(1 + widening * p.x, 0.2f, 2.0f)));
  });
}

// Light that falls off from a place.
void PaintGlow(Collage& canvas, Random& random) {
  // So large that it serves only as a turned, perhaps bent, coordinate system around a random
  // place.
  const Shape shape = MakeShape(random, canvas.size, {1e4f, 1e4f});
  const float2 size{random.LogRange(20, 200), random.LogRange(20, 200)};
  const float ambient = random.Range(-0.4f, 0.8f), direct = random.LogRange(0.2f, 5);
  ForEachPoint(canvas, shape, 0, [&](CollagePoint& point, float2 p, float) {
    const float x = p.x / size.x, y = p.y / size.y, nearness = 1 / (1 + x * x + y * y);
    point.ambient *= 1 + ambient * nearness;
    // The divisor darkens the surroundings while the centre gains. A strength of 2 gives 3 / 2 =
    // 1.5 at the centre and 1 / 2 far away.
    point.direct *= (1 + direct * nearness) / (1 + 0.5f * direct);
  });
}

// A wall, a bar, a row of books or slats, leaves, or a block.
void PaintThing(Collage& canvas, Random& random) {
  Texture texture = MakeSurface(random, 0.7f);
  float noisiness = std::exp(0.5f * random.Normal());
  if (random.Chance(0.1f)) {
    // A lamp or the sky.
    noisiness = random.LogRange(1e-5f, 0.1f);
    const float brightness = random.LogRange(1, random.Chance(0.8f) ? 30 : 100000);
    texture.a = texture.a * brightness, texture.b = texture.b * brightness;
  }
  // Holds the texture by reference, so a texture assigned later is used by the next call.
  const auto paint = [&](const Shape& shape) { PaintShape(canvas, shape, texture, noisiness, random); };

  // One draw chooses among the kinds, so the thresholds are cumulative: 15 % walls, 25 % bars, 12
  // % rows, 8 % leaves and 40 % blocks.
  const float kind = random.Uniform();
  if (kind < 0.15f) {
    paint(MakeLargeShape(random, canvas.size));
  } else if (kind < 0.4f) {
    paint(MakeShape(random, canvas.size, {random.LogRange(25, 300), random.LogRange(0.6f, 9)}));
  } else if (kind < 0.52f) {
    Shape shape = MakeShape(random, canvas.size, {random.LogRange(10, 80), random.LogRange(1.5f, 8)});
    // The step is at least one full width, 2 * half.y, so neighbours stand side by side.
    const float step = 2 * shape.half.y * (random.Chance(0.6f) ? 1.05f : random.Range(1, 3)), length = shape.half.x;
    const bool are_alike = random.Chance(0.5f);
    for (int i = 3 + random.Below(12); i > 0; --i) {
      // Scales the first length each time, so that the lengths don't drift along the row.
      if (!are_alike) texture = MakeSurface(random, 1), shape.half.x = length * random.Range(0.8f, 1.1f);
      paint(shape);
      shape.center = shape.center + float2{-shape.along.y, shape.along.x} * step;
    }
  } else if (kind < 0.6f) {
    const float length = random.LogRange(5, 40);
    // Only the random centre of this shape is used.
    const float2 center = MakeShape(random, canvas.size, {1, 1}).center;
    for (int i = 5 + random.Below(25); i > 0; --i) {
      Shape leaf = MakeShape(random, canvas.size, {length, length * random.Range(0.08f, 0.4f)});
      leaf.center = center + float2{random.Normal(), random.Normal()} * (10 + 0.5f * length);
      // This bend replaces the one from MakeShape, so that all leaves curve a little, in
      // proportion to their length.
      leaf.taper = 1, leaf.bend = random.Range(-0.4f, 0.4f) / length;
      paint(leaf);
    }
  } else {
    const float size = random.LogRange(5, 70);
    paint(MakeShape(random, canvas.size, {size, size * random.LogRange(0.3f, 1)}));
  }
}

Collage Paint(int size, int num_things, Random& random) {
  Collage canvas{size, std::vector<CollagePoint>(static_cast<std::size_t>(size) * size)};

  const auto side = static_cast<float>(size);
  // Large enough to cover the canvas at any angle: local coordinates reach at most about 1.41 +
  // 0.8 * 1.41 = 2.5 sides, less than 3.
  Shape background = MakeShape(random, size, {3 * side, 3 * side});
  background.bend = 0;
  PaintShape(canvas, background, MakeSurface(random, 0.55f), 1, random);
  // A shadow comes before its thing, so it darkens the older things and not the new one.
  for (int i = num_things; i > 0; --i) {
    if (random.Chance(0.4f)) PaintShadow(canvas, random);
    if (random.Chance(0.85f)) PaintThing(canvas, random);
  }
  if (random.Chance(0.5f)) PaintShadow(canvas, random);
  if (random.Chance(0.6f)) PaintGlow(canvas, random);
  return canvas;
}

// Averages blocks of factor x factor points. The large size must be a multiple of the factor.
Collage Shrink(const Collage& large, int factor) {
  const int size = large.size / factor;
  Collage small{size, {}};
  for (int i = 0; i < size * size; ++i) {
    // The zeros are needed because the lights of a new point start at 1.
    CollagePoint mean{{}, 0, 0, 0, 0};
    const float share = 1 / static_cast<float>(factor * factor);
    for (int k = 0; k < factor * factor; ++k) {
      // For a small size of 4, a factor of 2, i = 5 and k = 3, this is row 3 and column 3 of the
      // large picture, index 3 * 8 + 3 = 27.
      const CollagePoint& point =
          large.points[(i / size * factor + k / factor) * large.size + i % size * factor + k % factor];
      mean = {mean.albedo + point.albedo * share, mean.ambient + point.ambient * share,
              mean.direct + point.direct * share, mean.visibility + point.visibility * share,
              mean.noisiness + point.noisiness * share};
    }
    small.points.push_back(mean);
  }
  return small;
}

}  // namespace

Collage PaintCollage(int size, Random& random) {
  const auto num_things = static_cast<int>(random.LogRange(3, 32));
  if (random.Chance(0.75f)) return Paint(size, num_things, random);
  // What is far away has detail in every pixel, which is easily taken for noise.
  const int factor = 2 + random.Below(2);
  // More things make up for the larger canvas: 4 times as many for a factor of 2, and 6 times for
  // 3.
  return Shrink(Paint(size * factor, 2 * factor * num_things, random), factor);
}

}  // namespace oidn::training
