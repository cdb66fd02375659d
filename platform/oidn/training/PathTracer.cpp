/*
 * Estimates the light that arrives along a ray by following one random path through the scene.
 * EstimateRadiance traces from surface to surface; at each one that isn't glass or a mirror it
 * samples a lamp or the sky, and the sun, and then lets the chosen lobe pick the next direction.
 * Light from lamps and the sky can be found both ways, so the densities of both are compared to
 * share the weight. Directions must have length 1 throughout.
 */
#include "PathTracer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace oidn::training {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;
// The loop counts from 0, so a path has up to 8 rays.
constexpr int kMaxBounces = 7;
constexpr float kFar = 1e30f;
constexpr float kGlassIor = 1.5f;

struct Frame {
  Vec tangent, bitangent, normal;

  explicit Frame(Vec n) : normal(n) {
    // Crosses with an axis that can't be parallel to the normal, as the product would otherwise be
    // zero.
    tangent = Normalize(std::abs(n.x) > 0.5f ? Cross(n, {0, 1, 0}) : Cross(n, {1, 0, 0}));
    bitangent = Cross(n, tangent);
  }

  // The direction with this cosine to the normal, turned around it.
  Vec At(float cosine, float phi) const {
    // Rounding may push the cosine slightly above 1, and the root of a negative number would be
    // NaN.
    const float sine = std::sqrt(std::max(0.0f, 1 - cosine * cosine));
    return tangent * (sine * std::cos(phi)) + bitangent * (sine * std::sin(phi)) + normal * cosine;
  }
};

struct Hit {
  // Null when the ray left the scene; otherwise it points into the scene's triangles.
  const Triangle* triangle = nullptr;
  Vec position, normal;
};

Hit Trace(const Scene& scene, Vec origin, Vec direction) {
  RTCRayHit ray{};
  // The near limit of 1e-4 keeps a ray from hitting the surface it starts on.
  ray.ray = {origin.x, origin.y, origin.z, 1e-4f, direction.x, direction.y, direction.z, 0, kFar, ~0u, 0, 0};
  ray.hit.geomID = RTC_INVALID_GEOMETRY_ID;
  RTCIntersectContext context;
  rtcInitIntersectContext(&context);
  rtcIntersect1(scene.index.get(), &context, &ray);
  if (ray.hit.geomID == RTC_INVALID_GEOMETRY_ID) return {};

  // Needs the index to number its triangles in the same order as the scene's list.
  const Triangle& t = scene.triangles[ray.hit.primID];
  // Embree's u and v are the weights of the second and third corner.
  const Vec normal = t.na * (1 - ray.hit.u - ray.hit.v) + t.nb * ray.hit.u + t.nc * ray.hit.v;
  return {&t, origin + direction * ray.ray.tfar, Normalize(normal)};
}

bool IsVisible(const Scene& scene, Vec origin, Vec direction, float distance) {
  constexpr float kShort = 0.9995f;  // of the light itself
  RTCRay ray{origin.x,    origin.y, origin.z,          1e-4f, direction.x, direction.y,
             direction.z, 0,        distance * kShort, ~0u,   0,           0};
  RTCIntersectContext context;
  rtcInitIntersectContext(&context);
  rtcOccluded1(scene.index.get(), &context, &ray);
  // Embree sets tfar to minus infinity when something is in the way.
  return ray.tfar > 0;
}

Vec Sky(const Scene& scene, Vec direction) { return Mix(scene.sky_bottom, scene.sky_top, 0.5f + 0.5f * direction.y); }

// The texture, laid on from the side that the surface faces.
Vec SurfaceColor(const Material& material, const Hit& hit) {
  const Vec n{std::abs(hit.normal.x), std::abs(hit.normal.y), std::abs(hit.normal.z)};
  const Vec p = hit.position;
  if (n.x > n.y && n.x > n.z) return material.texture.At(p.z, p.y);
  return n.y > n.z ? material.texture.At(p.x, p.z) : material.texture.At(p.x, p.y);
}

// The density of directions toward a shining triangle, when triangles are chosen by their power.
float LampDensity(const Scene& scene, const Triangle& triangle, Vec direction, float distance) {
  const Vec normal = Normalize(Cross(triangle.b - triangle.a, triangle.c - triangle.a));
  const float brightness = Luminance(scene.materials[triangle.material].emission);
  // The area cancels out: a larger triangle is chosen more often but spreads its points wider. The
  // squared distance over the cosine converts from area to solid angle, and the absolute value
  // lets both sides shine.
  return 2 * brightness / scene.light_power * distance * distance / std::max(std::abs(Dot(normal, direction)), 1e-6f);
}

// How a surface reflects: evenly, or like small mirrors (GGX).
struct Lobe {
  Frame frame;
  Vec view;
  Vec color;
  float alpha = 0;  // 0: evenly

  // Such a lobe is so narrow that a sampled light would almost never fall into it, so callers
  // treat it as a single direction.
  bool IsMirror() const { return alpha > 0 && alpha < 0.01f; }

  float Masking(Vec v) const {
    const float c = std::max(Dot(v, frame.normal), 1e-4f), a2 = alpha * alpha;
    return 2 * c / (c + std::sqrt(a2 + (1 - a2) * c * c));
  }

  // The reflected share of light from the direction, its cosine included, and the density of Sample there.
  Vec Evaluate(Vec light, float& density) const {
    // Stays 0 for light from below the surface, which callers take as a sign to stop.
    density = 0;
    const float cosine = Dot(light, frame.normal);
    if (cosine <= 0) return {};
    if (alpha == 0) {
      // The density equals the cosine's share, so dividing by it later leaves just the colour.
      density = cosine / kPi;
      return color * density;
    }
    const Vec half = Normalize(light + view);
    const float c = Dot(half, frame.normal), a2 = alpha * alpha, k = c * c * (a2 - 1) + 1;
    const float distribution = a2 / (kPi * k * k);
    // The density of the half vector, converted to that of the reflected direction by 4 times its
    // cosine to the view.
    density = distribution * c / (4 * std::max(Dot(half, view), 1e-4f));
    const float facing = std::max(Dot(view, frame.normal), 1e-4f);
    // The cosine of the light cancels against the one in the GGX denominator, so only that of the
    // view remains.
    return color * (distribution * Masking(light) * Masking(view) / (4 * facing));
  }

  Vec Sample(Random& random) const {
    const float phi = 2 * kPi * random.Uniform(), u = random.Uniform();
    if (alpha == 0) return frame.At(std::sqrt(1 - u), phi);
    // Inverts the distribution of half vectors: u = 0 gives the normal itself, and a small alpha
    // keeps the others close to it.
    const Vec half = frame.At(std::sqrt((1 - u) / (1 + (alpha * alpha - 1) * u)), phi);
    // Mirrors the view at the half vector. The result may point below the surface, where Evaluate
    // returns a density of 0.
    return half * (2 * Dot(half, view)) - view;
  }
};

Lobe ChooseLobe(const Material& material, const Hit& hit, Vec normal, Vec view, Random& random) {
  Lobe lobe{.frame = Frame(normal), .view = view, .color = SurfaceColor(material, hit)};
  // Schlick's approximation: near 0 when seen head-on, near 1 at a grazing angle.
  const float grazing = std::pow(1 - std::max(Dot(normal, view), 1e-3f), 5.0f);
  const float coat = material.is_metal          ? 1
                     : material.reflectance > 0 ? material.reflectance + (1 - material.reflectance) * grazing
                                                : 0;
  // The chance of the coat equals its share of the light, so neither lobe needs a further weight.
  // A reflectance of 0.04 seen head-on picks the coat in about 4 % of cases.
  if (!random.Chance(coat)) return lobe;

  // Must stay above 0, because an alpha of 0 means even reflection.
  lobe.alpha = std::max(material.roughness * material.roughness, 1e-3f);
  lobe.color = material.is_metal ? Mix(lobe.color, {1, 1, 1}, grazing) : Vec{1, 1, 1};
  return lobe;
}

// Through the surface or off it, by Fresnel's equations.
Vec PassGlass(Vec direction, Vec normal, bool is_inside, Random& random, bool& is_refracted) {
  const float cosine = -Dot(normal, direction);
  // k is the squared cosine beyond the surface. From inside at a cosine of 0.5 it is 1 - 2.25 *
  // 0.75 = -0.69: no refraction exists, and `reflected` stays 1.
  const float eta = is_inside ? kGlassIor : 1 / kGlassIor, k = 1 - eta * eta * (1 - cosine * cosine);
  float reflected = 1;
  if (k > 0) {
    const float c = std::sqrt(k);
    const float s = (eta * cosine - c) / (eta * cosine + c), p = (eta * c - cosine) / (eta * c + cosine);
    // The mean for both polarizations. Head-on from outside, s and p are both 0.2 in size, so 4 %
    // is reflected.
    reflected = (s * s + p * p) / 2;
  }
  is_refracted = !random.Chance(reflected);
  if (!is_refracted) return direction + normal * (2 * cosine);
  return Normalize(direction * eta + normal * (eta * cosine - std::sqrt(k)));
}

// Chooses a point on a lamp or of the sky; the weight against Sample is the balance heuristic.
Vec SampleLight(const Scene& scene, float sky_share, const Hit& hit, const Lobe& lobe, Random& random) {
  Vec direction, light;
  float distance = kFar, density;
  if (random.Chance(sky_share)) {
    // An even draw of the cosine spreads directions evenly over the sphere, hence the density of 1
    // / (4 pi) below.
    direction = Frame({0, 1, 0}).At(random.Range(-1, 1), 2 * kPi * random.Uniform());
    light = Sky(scene, direction);
    density = sky_share / (4 * kPi);
  } else {
    // The search ends before the last entry, so a draw above it through rounding still picks the
    // last lamp.
    const auto chosen = std::lower_bound(scene.light_cdf.begin(), scene.light_cdf.end() - 1, random.Uniform());
    const Triangle& lamp = scene.triangles[scene.lights[chosen - scene.light_cdf.begin()]];
    // Without the root, points would crowd at corner a.
    const float r = std::sqrt(random.Uniform()), v = random.Uniform();
    const Vec to_lamp = lamp.a * (1 - r) + lamp.b * (r * (1 - v)) + lamp.c * (r * v) - hit.position;
    distance = Length(to_lamp);
    direction = to_lamp * (1 / distance);
    light = scene.materials[lamp.material].emission;
    density = (1 - sky_share) * LampDensity(scene, lamp, direction, distance);
  }
  float other_density;
  const Vec reflected = lobe.Evaluate(direction, other_density);
  // The cheap test comes first and spares a shadow ray for light from behind.
  if (other_density <= 0 || !IsVisible(scene, hit.position, direction, distance)) return {};
  // The weight density / (density + other_density) is already multiplied in; it cancels the
  // division by the density.
  return reflected * light * (1 / (density + other_density));
}

Vec SampleSun(const Scene& scene, const Hit& hit, const Lobe& lobe, Random& random) {
  if (Luminance(scene.sun_color) <= 0) return {};
  // Even over the sun's disc. The sun's colour stands for the light of the whole disc, so no
  // division by a density is needed.
  const float cosine = 1 - random.Uniform() * (1 - scene.sun_cosine);
  const Vec direction = Frame(scene.sun_direction).At(cosine, 2 * kPi * random.Uniform());
  float density;
  const Vec reflected = lobe.Evaluate(direction, density);
  if (density <= 0 || !IsVisible(scene, hit.position, direction, kFar)) return {};
  return reflected * scene.sun_color;
}

}  // namespace

Vec EstimateRadiance(const Scene& scene, Vec origin, Vec direction, Random& random) {
  Vec result, throughput{1, 1, 1};
  // How likely the direction was; without a value lights couldn't be sampled, and count in full.
  float density = -1;
  // Without lamps only the sky is sampled, which also keeps SampleLight from searching an empty
  // list.
  const float sky_share = scene.lights.empty() ? 1 : 0.4f;
  const auto weight = [&](float other) { return density < 0 ? 1 : density / (density + other); };

  for (int bounce = 0; bounce <= kMaxBounces; ++bounce) {
    const Hit hit = Trace(scene, origin, direction);
    if (!hit.triangle) {
      Vec light = Sky(scene, direction) * weight(sky_share / (4 * kPi));
      // The sun counts here only if SampleSun had no chance at it, or it would count twice. The
      // division spreads its colour over the solid angle of the disc.
      if (density < 0 && Dot(direction, scene.sun_direction) > scene.sun_cosine) {
        light = light + scene.sun_color * (1 / (2 * kPi * (1 - scene.sun_cosine)));
      }
      return result + throughput * light;
    }
    const Material& material = scene.materials[hit.triangle->material];
    if (Luminance(material.emission) > 0) {
      const float distance = Length(hit.position - origin);
      // Must be the density SampleLight would have had for this lamp from the same origin, or the
      // two weights wouldn't add up to 1.
      const float other = (1 - sky_share) * LampDensity(scene, *hit.triangle, direction, distance);
      return result + throughput * material.emission * weight(other);
    }

    origin = hit.position;
    const bool is_inside = Dot(hit.normal, direction) > 0;
    // Turned toward the side the ray came from, as the lobe and PassGlass expect.
    const Vec normal = is_inside ? hit.normal * -1 : hit.normal;
    if (material.is_glass) {
      bool is_refracted;
      direction = PassGlass(direction, normal, is_inside, random, is_refracted);
      // Tints at each crossing, so a pane with two faces tints twice, while light reflected off it
      // keeps its colour.
      if (is_refracted) throughput = throughput * material.texture.a;
      // Glass blocks the shadow rays of IsVisible, so a light behind it is found only by this path
      // and must count in full.
      density = -1;
      continue;
    }

    const Lobe lobe = ChooseLobe(material, hit, normal, direction * -1, random);
    if (!lobe.IsMirror()) {
      const Vec direct = SampleLight(scene, sky_share, hit, lobe, random) + SampleSun(scene, hit, lobe, random);
      result = result + throughput * direct;
    }
    direction = lobe.Sample(random);
    const Vec reflected = lobe.Evaluate(direction, density);
    if (density <= 0) return result;
    throughput = throughput * reflected * (1 / density);
    // Only after the division above, which needs the real density.
    if (lobe.IsMirror()) density = -1;

    // Paths that carry little end early, and the others make up for them.
    if (bounce > 2) {
      // With a throughput of 0.25 a path survives in one of four cases and then counts four times,
      // so the mean stays the same.
      const float survival = std::min(1.0f, std::max({throughput.x, throughput.y, throughput.z}));
      if (!random.Chance(survival)) return result;
      throughput = throughput * (1 / survival);
    }
  }
  // What further bounces would have added is dropped.
  return result;
}

}  // namespace oidn::training
