// What the tracer learns about the light must make a picture cleaner, and change nothing else.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "TestScene.h"
#include "kernel/guiding/guide.h"
#include "kernel/sampling/sampler.h"

using ccl::float3;
using ccl::kPi;

namespace {

// Averages of f / pdf over the samples estimate the integral of f. With f = 1 that is the sphere's
// 4 pi, and with the cosine towards -z it is pi. The second would notice directions that are
// mirrored or misplaced, which the first cannot.
TEST(Guiding, ADirectionMapSamplesWithThePdfThatItReports) {
  ccl::DirectionMap::Values values;
  // From 1 to 7 and never 0: in an empty bin no sample would fall, and the integrals would lack
  // its share.
  for (size_t bin = 0; bin < values.size(); ++bin) values[bin] = static_cast<float>(1 + bin % 7);
  ccl::DirectionMap map;
  map.Set(values);

  constexpr int kSamples = 1 << 16;
  double sphere = 0, lower_cosine = 0;
  int disagreements = 0;
  for (uint32_t i = 0; i < kSamples; ++i) {
    float pdf;
    const float3 direction = map.Sample(ccl::Sampler(1, i).Get(0)[0], pdf);
    disagreements += std::abs(map.Pdf(direction) / pdf - 1) > 1e-3f;
    sphere += 1 / pdf / kSamples;
    lower_cosine += std::max(-direction.z, 0.0f) / pdf / kSamples;
  }
  EXPECT_LT(disagreements, 10);  // on the edges of bins
  EXPECT_NEAR(sphere, 4 * kPi, 0.02);
  EXPECT_NEAR(lower_cosine, kPi, 0.02);
}

TEST(Guiding, LaterBatchesImproveTheRegionsThatTheyLieIn) {
  // Along a line, of which one half gets its light only after the first vertices.
  const auto make = [](float left, float right) {
    // As 37 and 8000 have no common factor, i * 37 % 8000 takes each value once, in scattered
    // order. So every batch has the same evenly spaced places from -1 to just below 1, 4000 of
    // them in each half.
    std::vector<ccl::PathVertex> vertices;
    for (int i = 0; i < 8000; ++i) {
      const float x = static_cast<float>(i * 37 % 8000) / 4000 - 1;
      vertices.push_back({.position = {x, 0, 0}, .far_light = x < 0 ? left : right});
    }
    return vertices;
  };
  const std::vector<ccl::PathVertex> first = make(1, 0);
  ccl::GuideLearner learner(first, 4, false);
  // With the first batch there are four of equal size, and the guide should hold the mean of all:
  // (0 + 8 + 8 + 8) / 4 = 6 on the right, and still 1 on the left.
  for (int i = 0; i < 3; ++i) learner.Add(make(1, 8));
  const ccl::Guide guide = learner.Finish(false);

  EXPECT_FLOAT_EQ(guide.Find({-0.5f, 0, 0}, 0).light, 1);
  EXPECT_FLOAT_EQ(guide.Find({0.5f, 0, 0}, 0).light, 6);
}

// A hollow sphere of radius 1 with a hole at the top, which is 1 % of it. Every place inside sees the same share of
// every other, so all are equally bright. The camera looks at the bottom.
constexpr float kHole = 0.01f, kAlbedo = 0.6f, kOutside = 20;

// Builds the sphere from rows of quads, from the rim of the hole down to the bottom, and sets the
// camera and the bounce limits. Callers choose what lies outside.
void AddHollowSphere(TestScene& test) {
  ccl::Shader* matte = test.AddShader([](ccl::ShaderGraph& graph) {
    auto* diffuse = graph.create_node<ccl::DiffuseBsdfNode>();
    diffuse->set("color", ccl::make_float3(kAlbedo));
    return diffuse->output("BSDF");
  });
  constexpr int kRows = 24, kColumns = 64;
  const auto corner = [](int row, int column) {
    // A cap of half-angle t is (1 - cos t) / 2 of a sphere, so 1 % needs cos t = 0.98, about 11.5
    // degrees. The last row stops just short of the pole, where its lower corners would otherwise
    // fall together.
    const float polar = ccl::mix(std::acos(1 - 2 * kHole), kPi - 1e-4f, static_cast<float>(row) / kRows);
    // The remainder makes the last column end on exactly the corners that the first begins with,
    // so no light leaks through a seam.
    const float azimuth = 2 * kPi * static_cast<float>(column % kColumns) / kColumns;
    return float3{std::sin(polar) * std::cos(azimuth), std::sin(polar) * std::sin(azimuth), std::cos(polar)};
  };
  for (int row = 0; row < kRows; ++row) {
    for (int column = 0; column < kColumns; ++column) {
      test.AddQuad(corner(row, column), corner(row, column + 1), corner(row + 1, column + 1), corner(row + 1, column),
                   matte);
    }
  }
  test.LookAt({0, 0, 0}, {0, 0.3f, -1}, 90);
  // Enough for the light that is cut off not to matter: after 20 bounces 0.594^20 is left, about
  // 3e-5. Both limits have to be raised, as either can end a path.
  for (const char* limit : {"max_bounce", "max_diffuse_bounce"}) test.scene().integrator->set(limit, 20);
}

TEST(Guiding, FindsTheSkyThroughASmallOpening) {
  constexpr int kSamples = 32;
  TestScene test(128, 128);
  AddHollowSphere(test);
  test.SetBackground([](ccl::ShaderGraph& graph) { return Constant(graph, ccl::make_float3(kOutside)); });
  const Picture picture = test.Render(kSamples);

  // At each bounce 1 % of the directions see the sky and 99 % see the wall again, a geometric
  // series: 20 * 0.01 * 0.6 / (1 - 0.6 * 0.99) = 0.2956.
  const float expected = kOutside * kHole * kAlbedo / (1 - kAlbedo * (1 - kHole));
  EXPECT_NEAR(picture.Mean().x, expected, 0.01f * expected);

  float variance = 0;
  for (const ccl::float4& pixel : picture.pixels) variance += ccl::sqr(pixel.x - expected) / (128 * 128);
  // What paths would vary by if they met the hole by luck. Ending after k bounces brings 20 *
  // 0.6^k with a chance of about 1 %, and the squares sum to 0.01 * 144 / 0.64 = 2.25, or 0.070
  // over 32 samples. Guiding has to get below an eighth of it.
  const float by_chance = kHole * ccl::sqr(kOutside * kAlbedo) / (1 - ccl::sqr(kAlbedo)) / kSamples;
  EXPECT_LT(variance, by_chance / 8);
}

TEST(Guiding, WhatAPolishedFloorReflectsIsNoDiffuseBounce) {
  // A lamp lights part of a wall. Without diffuse bounces a floor shows that only in its gloss, whatever lies beneath.
  const auto render = [](float albedo) {
    TestScene test(32, 32);
    test.scene().integrator->set("max_diffuse_bounce", 0);
    test.AddQuad({-3, -3, 0}, {3, -3, 0}, {3, 3, 0}, {-3, 3, 0}, test.AddShader([&](ccl::ShaderGraph& graph) {
      auto* polished = graph.create_node<ccl::PrincipledBsdfNode>();
      polished->set("base_color", ccl::make_float3(albedo));
      polished->set("roughness", 0.3f);
      return polished->output("BSDF");
    }));
    test.AddQuad({-3, 3, 0}, {3, 3, 0}, {3, 3, 3}, {-3, 3, 3}, test.scene().default_surface);
    // The columns turn the lamp's z axis to -y. As it shines along its negative z axis, it faces
    // the wall at y = 3 and not the floor.
    test.AddLight(ccl::LIGHT_SPOT, ccl::transform_from_columns({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {0, 0, 1.5f}),
                  ccl::make_float3(1000))
        ->set("spot_angle", 0.3f);
    test.LookAt({0, -2.5f, 1.5f}, {0, 0, 0}, 30);
    return test.Render(256).Mean().x;
  };
  // With a black base only the gloss is left. A base of 0.3 must not brighten the picture, which
  // it would if light that it scatters passed for a glossy bounce.
  const float expected = render(0);
  EXPECT_NEAR(render(0.3f), expected, 0.05f * expected);
}

// Pixels are compared for exact equality, so even a different order of adding up floats would
// fail.
TEST(Guiding, ARenderDependsNeitherOnThreadsNorOnWhatCameBefore) {
  const auto render = [](int threads, bool after_another) {
    TestScene test(48, 48, threads);
    AddHollowSphere(test);
    test.SetBackground([](ccl::ShaderGraph& graph) { return Constant(graph, ccl::make_float3(kOutside)); });
    test.scene().film->set("filter_type", ccl::FILTER_GAUSSIAN);
    // Wider than a pixel, so samples also count in neighbouring pixels, where the order of work
    // could show.
    test.scene().film->set("filter_width", 2.5f);
    if (after_another) {
      // The other view and sample count leave behind whatever a render keeps. The camera then has
      // to return to exactly what AddHollowSphere set, or the pictures would differ for that
      // reason alone.
      test.LookAt({0, 0, 0}, {0, 1, 0}, 60);
      test.Render(5);
      test.LookAt({0, 0, 0}, {0, 0.3f, -1}, 90);
    }
    return test.Render(12).pixels;
  };
  EXPECT_TRUE(render(1, false) == render(3, true));
}

// Programs number lights and objects by ids that are new in every run.
TEST(Guiding, ARenderDoesNotDependOnTheOrderOfItsLights) {
  const auto render = [](bool is_reversed) {
    TestScene test(32, 32);
    std::vector<std::function<void()>> things;
    things.emplace_back([&] { AddHollowSphere(test); });
    for (int i = 0; i < 7; ++i) {
      const float x = 0.1f * static_cast<float>(i) - 0.3f;
      const ccl::Transform place = ccl::transform_from_columns({1, 0, 0}, {0, 1, x}, {0, -x, 1}, {x, 0.2f, -0.3f});
      const auto strength = ccl::make_float3(static_cast<float>(i + 1));
      // Place and strength are copied, because these functions run after the loop's variables are
      // gone. The scene outlives them and is captured by reference.
      things.emplace_back([&, place, strength] { test.AddLight(ccl::LIGHT_POINT, place, strength); });
      things.emplace_back([&, place, strength] { test.AddLight(ccl::LIGHT_DISTANT, place, strength); });
      things.emplace_back([&, x, strength] {
        test.AddQuad({x, 0.4f, 0}, {x + 0.05f, 0.4f, 0}, {x + 0.05f, 0.5f, 0}, {x, 0.5f, 0},
                     test.AddGlow([&](ccl::ShaderGraph& graph) { return Constant(graph, strength); }));
      });
    }
    // Reverses everything, so the sphere is added last and the lights from the strongest to the
    // weakest.
    if (is_reversed) std::ranges::reverse(things);
    for (const auto& add : things) add();
    test.LookAt({0, 0, 0}, {0, 0.3f, -1}, 90);
    return test.Render(12).pixels;
  };
  EXPECT_TRUE(render(false) == render(true));
}

}  // namespace
