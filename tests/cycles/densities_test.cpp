// Samples must fall as densely as the tracer believes when it weighs its ways of finding light against each other.
// Otherwise pictures are a little too bright or too dark, which nobody sees. As is usual for path tracers, a
// chi-squared test counts the samples in the cells of a grid of directions.

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <string>
#include <vector>

#include "TestScene.h"
#include "kernel/bsdf/bsdf.h"
#include "kernel/render_scene.h"
#include "kernel/sampling/warp.h"
#include "scene/scene_packer.h"

using ccl::float2;
using ccl::float3;
using ccl::kPi;

namespace {

// The directions that are looked at: all, or those around an axis.
struct Cone {
  // Need not be z itself, but the frame built around it takes it for its z axis, so it has to be
  // of unit length, as the normalized axis of the sun case is.
  float3 axis{0, 0, 1};
  // One minus the cosine of the half-angle, which makes the solid angle 2 pi times this value: 2
  // gives the 4 pi of the whole sphere, 1 a hemisphere.
  float one_minus_cos = 2;
};

// Two accounts of one distribution. The pdf that comes with a sample and the one computed from the
// bare direction are both per unit of solid angle and must be the same number.
struct Technique {
  // Takes three random numbers. False when the sample is lost, for which the density leaves room.
  std::function<bool(float pick, float2 u, float3& direction, float& pdf)> sample;
  // Is also asked about directions that no sample takes, where it has to return zero.
  std::function<float(float3 direction)> pdf;
};

// Integrates the pdf over the cells to learn how many samples each should get, then draws samples
// and counts them. Three things must hold: both pdfs agree sample by sample, the counts fit cell
// by cell, and the totals fit. The last catches a technique that loses more or fewer samples than
// its density admits.
void ExpectSamplesAsDenseAsTheirPdf(const std::string& description, const Technique& technique, const Cone& cone = {}) {
  // Cells of the same solid angle. The density is looked at in many places of each.
  constexpr int kRows = 24, kColumns = 48, kSteps = 16, kSamples = 200'000;
  const ccl::Frame frame = ccl::FrameAround(cone.axis);
  std::vector<double> expected(kRows * kColumns), found(kRows * kColumns);
  std::mt19937 random(1);
  // Keeps 24 bits, as many as a float holds exactly, so the largest result is 1 - 2^-24. All 32
  // bits could round up to 1, which lies outside the range of a random number here.
  const auto next = [&random] { return static_cast<float>(random() >> 8) * 0x1p-24f; };
  // The solid angle of one step. For the whole sphere that is 4 pi / (24 * 48 * 16 * 16), about
  // 4.3e-5.
  const double share = 2 * kPi * cone.one_minus_cos / (kRows * kColumns * kSteps * kSteps);
  for (int y = 0; y < kRows * kSteps; ++y) {
    for (int x = 0; x < kColumns * kSteps; ++x) {
      // Equal steps in z cover equal solid angles, which is what makes the cells alike. The place
      // within each step is random, so that no regular pattern in the density can line up with the
      // grid.
      const float z = 1 - cone.one_minus_cos * (static_cast<float>(y) + next()) / (kRows * kSteps);
      const float turn = 2 * kPi * (static_cast<float>(x) + next()) / (kColumns * kSteps), r = std::sqrt(1 - z * z);
      const float3 direction = frame.ToWorld({r * std::cos(turn), r * std::sin(turn), z});
      // The integer divisions find the cell of a step: y = 17 and x = 40 give row 1 and column 2,
      // which is index 50.
      expected[y / kSteps * kColumns + x / kSteps] += kSamples * share * technique.pdf(direction);
    }
  }

  int count = 0, disagreements = 0;
  for (int i = 0; i < kSamples; ++i) {
    const float pick = next();
    const float2 u{next(), next()};
    float3 direction;
    float pdf;
    // A lost sample still belongs to the kSamples that the expected counts are based on, so the
    // pdf must integrate to less than 1 by the same share.
    if (!technique.sample(pick, u, direction, pdf)) continue;
    const float3 local = frame.ToLocal(direction);
    // The inverse of the mapping above: on the whole sphere z = 0.5 gives 0.5 / 2 * 24, row 6. The
    // cast cuts towards zero, so a z that rounding has put just above 1 stays in row 0.
    const int row = static_cast<int>((1 - local.z) / cone.one_minus_cos * kRows);
    const float turn = std::atan2(local.y, local.x) / (2 * kPi);
    // The arc tangent covers half a turn to either side, so negative turns move up by one: -0.25
    // becomes 0.75, column 36. A tiny negative turn can round to exactly 1 and give column 48,
    // hence the limit where the sample is counted.
    const int column = static_cast<int>((turn < 0 ? turn + 1 : turn) * kColumns);
    // Outside the cone nothing was integrated, so such samples must not enter the total either.
    if (row >= kRows) continue;
    ++count;
    // Written as a negation so that a NaN, for which every comparison is false, counts as a
    // disagreement.
    disagreements += !(std::abs(technique.pdf(direction) / pdf - 1) < 0.01f);
    ++found[row * kColumns + std::min(column, kColumns - 1)];
  }
  // Half a percent, 1000 of 200,000 samples. With no samples at all this reads 0 < 0 and fails, so
  // a technique that finds nothing cannot pass.
  EXPECT_LT(disagreements, count / 200) << description;  // on the edges of lights

  // Cells with few samples count together. The corner of a light may have been overlooked in them.
  const auto deviation = [](double wanted, double real, double variance) {
    return (real - wanted) * (real - wanted) / variance;
  };
  double chi_squared = 0, rare_expected = 0, rare_found = 0, all_expected = 0;
  // Starts at 1 for the pooled rare cells. The sum has a mean of about the number of cells and a
  // variance of twice that: with all 1152 cells in use and the pool, the limit below is 1268 + 288
  // = 1556.
  int cells = 1;
  for (size_t i = 0; i < expected.size(); ++i) {
    all_expected += expected[i];
    // A count is close enough to a normal distribution only when enough samples are expected. This
    // also keeps cells of zero density from dividing by zero.
    if (expected[i] >= 10) {
      chi_squared += deviation(expected[i], found[i], expected[i]);
      ++cells;
    } else {
      rare_expected += expected[i], rare_found += found[i];
    }
  }
  // The variance is at least 200 samples, so 20 strays where none are expected add just 400 / 200
  // = 2, and an empty pool adds nothing.
  chi_squared += deviation(rare_expected, rare_found, std::max(rare_expected, 0.001 * kSamples));
  // A cone far wider than its light would leave most samples in a handful of cells, and the test
  // would say little about their distribution.
  EXPECT_GT(cells, 20) << description;
  // Six standard deviations, and some room for cells that an edge runs through.
  EXPECT_LT(chi_squared, cells * 1.1 + 6 * std::sqrt(2.0 * cells)) << description;
  EXPECT_NEAR(all_expected / kSamples, static_cast<double>(count) / kSamples, 0.006) << description;
}

// What reaches the origin, on a floor that faces upwards, from one group of a scene's lights.
void ExpectLightSamplesAsDenseAsTheirPdf(const std::string& description, TestScene& test, ccl::LightGroup group,
                                         const Cone& cone) {
  const std::atomic<bool> never = false;
  ccl::EmbreeDevice device;
  ccl::ScenePacker packer;
  test.scene().image_manager->load_images();
  const auto data = packer.Pack(test.scene(), {.width = 1, .height = 1, .full_width = 1, .full_height = 1}, 1);
  const ccl::RenderScene scene(data, ccl::TracedGeometry::Build(device, *data, nullptr, never),
                               ccl::EnvironmentLight::Build(*data, nullptr, never), nullptr);
  const ccl::Receiver receiver{{0, 0, 0}, {0, 0, 1}};
  const auto scratch = std::make_unique<ccl::ClosureList>();

  // Light of zero counts as a lost sample, so pdf_of has to be zero in such directions as well, or
  // the counts would not match.
  const auto sample = [&](float pick, float2 u, float3& direction, float& pdf) {
    ccl::LightSample found;
    if (!scene.lights.Sample(group, receiver, pick, u, *scratch, found)) return false;
    direction = found.direction, pdf = found.pdf;
    return !is_zero(found.light);
  };
  // Any light of the group that lies along the direction could have produced it, so their
  // densities add up. Near lights also need the surface that the ray hits; far ones need the
  // background instead and return before anything is traced.
  const auto pdf_of = [&](float3 direction) {
    const ccl::Ray ray{receiver.position, direction};
    float sum = 0;
    scene.lights.VisitLampsAlong(ray, ~0u, receiver, *scratch, [&](float3, ccl::LightGroup its_group, float pdf) {
      sum += its_group == group ? pdf : 0;
    });
    if (group == ccl::kFarLights) return sum + scene.lights.BackgroundPdf(receiver, direction);
    ccl::Hit hit;
    return scene.geometry->Intersect(ray, ~0u, hit) ? sum + scene.lights.TrianglePdf(receiver, hit, direction) : sum;
  };
  ExpectSamplesAsDenseAsTheirPdf(description, {sample, pdf_of}, cone);
}

TEST(Densities, OfNearLights) {
  using Add = std::function<void(TestScene&)>;
  const auto lamp = [](int type, float3 place, std::vector<std::pair<const char*, float>> sockets) -> Add {
    return [=](TestScene& test) {
      ccl::Light* light =
          test.AddLight(type, ccl::transform_from_columns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, place), {10, 10, 10});
      for (const auto& [name, value] : sockets) light->set(name, value);
    };
  };
  // The corners stay those of the quad, and the skew comes in through the object's transform: with
  // 0.5 the corner (1, 0.5, 1) ends up at (1.25, 0.5, 1). A density that used untransformed
  // corners would fail.
  const auto mesh = [](float3 a, float3 b, float3 c, float3 d, float skew = 0) -> Add {
    return [=](TestScene& test) {
      ccl::Shader* glow = test.AddGlow([](ccl::ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); });
      test.AddQuad(a, b, c, d, glow);
      test.scene().objects.back()->set("tfm",
                                       ccl::transform_from_columns({1, 0, 0}, {skew, 1, 0}, {0, 0, 1}, {0, 0, 0}));
    };
  };
  const Add sphere = lamp(ccl::LIGHT_POINT, {0, 0, 2}, {{"size", 1}});
  const Add rectangle = mesh({-1, -0.5f, 1}, {-1, 0.5f, 1}, {1, 0.5f, 1}, {1, -0.5f, 1});

  const struct {
    const char* description;
    std::vector<Add> lights;
    // Wide enough for the light as seen from the origin. The far rectangle's corner (0.2, 0.1, 2)
    // is at a distance of 2.0125, so one minus its cosine is 0.0062, within the 0.01 given.
    float one_minus_cos;
  } cases[] = {
      {"sphere", {sphere}, 0.2f},
      {"near area lamp", {lamp(ccl::LIGHT_AREA, {0.3f, 0, 1}, {{"size", 1}, {"sizeu", 2}, {"sizev", 1}})}, 1},
      {"far area lamp", {lamp(ccl::LIGHT_AREA, {0, 0, 3}, {{"size", 1}, {"sizeu", 0.4f}, {"sizev", 0.3f}})}, 0.005f},
      {"narrow area lamp",
       {lamp(ccl::LIGHT_AREA, {0.3f, 0, 1}, {{"size", 1}, {"sizeu", 2}, {"sizev", 1}, {"spread", 1.5f}})},
       0.4f},
      {"ellipse", {lamp(ccl::LIGHT_AREA, {0, 0, 1}, {{"size", 1}, {"sizeu", 2}, {"sizev", 1}, {"ellipse", 1}})}, 0.5f},
      {"near rectangle", {rectangle}, 1},
      {"far rectangle", {mesh({-0.2f, -0.1f, 2}, {-0.2f, 0.1f, 2}, {0.2f, 0.1f, 2}, {0.2f, -0.1f, 2})}, 0.01f},
      {"near triangles", {mesh({-1, -0.5f, 1}, {-0.5f, 0.5f, 1}, {1, 0.5f, 1}, {0.5f, -0.5f, 1})}, 1},
      {"far triangles", {mesh({-0.2f, -0.1f, 2}, {-0.1f, 0.1f, 2}, {0.2f, 0.1f, 2}, {0.1f, -0.1f, 2})}, 0.01f},
      {"skewed rectangle", {mesh({-1, -0.5f, 1}, {-1, 0.5f, 1}, {1, 0.5f, 1}, {1, -0.5f, 1}, 0.5f)}, 1},
      {"several",
       {sphere, mesh({-3, -1, 1}, {-3, 1, 1}, {-2, 1, 1}, {-2, -1, 1}),
        mesh({2, -1, 1}, {2, 1, 1}, {3, 1, 1}, {3, 0, 1}),
        lamp(ccl::LIGHT_AREA, {0, 3, 2}, {{"size", 1}, {"sizeu", 2}, {"sizev", 1}})},
       1},
  };
  for (const auto& [description, lights, one_minus_cos] : cases) {
    TestScene test(1, 1);
    for (const Add& add : lights) add(test);
    ExpectLightSamplesAsDenseAsTheirPdf(description, test, ccl::kNearLights, {.one_minus_cos = one_minus_cos});
  }
}

TEST(Densities, OfFarLights) {
  const auto sky = [](bool has_sun) {
    return [has_sun](TestScene& test) {
      test.SetBackground([has_sun](ccl::ShaderGraph& graph) {
        auto* texture = graph.create_node<ccl::SkyTextureNode>();
        // 45 degrees, which is where the axis (0, 1, 1) of the sun's cone points. That cone
        // reaches about 4 degrees to each side, so the two must change together.
        texture->set("sun_elevation", kPi / 4);
        texture->set("sun_size", 0.1f);
        texture->set("sun_disc", has_sun);
        return texture->output("Color");
      });
    };
  };
  const auto turned_image = [](TestScene& test) {
    std::vector<float> pixels(32 * 16);
    // Runs through 0, 5, 3, 1, 6, 4, 2, so neighbours differ strongly and one pixel in seven is
    // black, where no sample may count.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<float>(i * 5 % 7);
    const ccl::ImageHandle image = AddImage(test, 32, 1, pixels);
    test.SetBackground([&](ccl::ShaderGraph& graph) {
      auto* mapping = graph.create_node<ccl::MappingNode>();
      // Turns the image away from its own orientation, so a density taken from the pixels without
      // the mapping would peak in the wrong places.
      mapping->set("rotation", ccl::make_float3(0, 0, 1));
      graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("Generated"), mapping->input("Vector"));
      auto* texture = graph.create_node<ccl::EnvironmentTextureNode>();
      texture->handle = image;
      graph.connect(mapping->output("Vector"), texture->input("Vector"));
      return texture->output("Color");
    });
  };

  const struct {
    const char* description;
    std::function<void(TestScene&)> add;
    Cone cone;
  } cases[] = {
      {"distant lamp",
       [](TestScene& test) {
         test.AddLight(ccl::LIGHT_DISTANT, {}, {1, 1, 1})->set("angle", 0.4f);
       },
       {.one_minus_cos = 0.04f}},
      {"computed sky", sky(false), {}},
      {"sun of a computed sky", sky(true), {ccl::normalize(float3{0, 1, 1}), 0.0025f}},
      {"image", turned_image, {}},
  };
  for (const auto& [description, add, cone] : cases) {
    TestScene test(1, 1);
    add(test);
    ExpectLightSamplesAsDenseAsTheirPdf(description, test, ccl::kFarLights, cone);
  }
}

TEST(Densities, OfBsdfs) {
  ccl::ShadingPoint point;
  point.normal = point.geometric_normal = {0, 0, 1};
  // Slanted, so that lobes are not symmetric about the normal and errors in azimuth show. For
  // glass from within, its sine of 0.670 is just beyond the critical 1 / 1.5 = 0.667: the flat
  // surface would reflect everything, and only the tilted facets of a rough one refract.
  point.incoming = ccl::normalize(float3{0.6f, 0.2f, 0.7f});
  const float3 white{1, 1, 1}, up = point.normal;

  ccl::PrincipledParameters layers;
  layers.normal = up;
  layers.roughness = 0.4f;
  layers.coat_weight = 0.5f;
  layers.coat_roughness = 0.3f;
  layers.sheen_weight = 0.5f;
  layers.transmission_weight = 0.3f;
  layers.metallic = 0.2f;
  const struct {
    const char* description;
    std::function<void(ccl::ClosureList&)> add;
  } cases[] = {
      {"diffuse", [&](auto& list) { AddDiffuse(list, point, white, up); }},
      {"diffuse under a bumped normal",
       [&](auto& list) {
         // Tilted by about 27 degrees, so part of the hemisphere around this normal lies below the
         // real surface. Samples and density must treat that part alike.
         AddDiffuse(list, point, white, ccl::normalize(float3{-0.5f, 0, 1}));
       }},
      {"translucent", [&](auto& list) { AddTranslucent(list, point, white, up); }},
      {"glossy", [&](auto& list) { AddGlossy(list, point, white, up, 0.5f); }},
      {"brushed metal",
       [&](auto& list) {
         AddMetallic(list, point, white, up, 0.6f, white, white, {0.7f, 0.1f, {1, 0, 0}});
       }},
      {"refraction", [&](auto& list) { AddRefraction(list, point, white, up, 0.5f, 1.5f); }},
      {"glass", [&](auto& list) { AddGlass(list, point, white, up, 0.5f, 1.5f); }},
      {"glass from within", [&](auto& list) { AddGlass(list, point, white, up, 0.5f, 1 / 1.5f); }},
      {"principled", [&](auto& list) { AddPrincipled(list, point, white, layers); }},
  };
  for (const auto& [description, add] : cases) {
    // A new list for each case, since the functions add to what is there.
    const auto closures = std::make_unique<ccl::ClosureList>();
    add(*closures);
    const auto sample = [&](float pick, float2 u, float3& direction, float& pdf) {
      ccl::BsdfSample found;
      if (!SampleBsdf(*closures, point, pick, u, found)) return false;
      direction = found.outgoing, pdf = found.pdf;
      return true;
    };
    // The default cone is the whole sphere, as several of the closures send light below the
    // surface. The density must cover all closures in the list, not just the one that made the
    // sample.
    ExpectSamplesAsDenseAsTheirPdf(
        description, {sample, [&](float3 direction) { return EvaluateBsdf(*closures, point, direction).pdf; }});
  }
}

}  // namespace
