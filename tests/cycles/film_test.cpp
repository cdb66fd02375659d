// How samples become pixels.

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "TestScene.h"

namespace {

// Three tiles wide and high, the last ones cut off.
constexpr int kSize = 40;

ccl::Shader* AddWhiteGlow(TestScene& test) {
  return test.AddGlow([](ccl::ShaderGraph& graph) { return Constant(graph, ccl::make_float3(1)); });
}

void SetFilter(TestScene& test, int type, float width) {
  test.scene().film->set("filter_type", type);
  test.scene().film->set("filter_width", width);
}

TEST(Film, AnEdgeHasTheProfileOfTheFilter) {
  struct Case {
    int type;
    float width;
  };
  // Too narrow to splat, splatted, and wider than a splat.
  for (const auto [type, width] : {Case{ccl::FILTER_BOX, 3}, Case{ccl::FILTER_GAUSSIAN, 1},
                                   Case{ccl::FILTER_GAUSSIAN, 2.5f}, Case{ccl::FILTER_GAUSSIAN, 6}}) {
    // Of what lies less than so far to the right of a pixel's middle, or above it.
    const auto share = [type = type, width = width](float distance) {
      if (type == ccl::FILTER_BOX) return ccl::saturate(0.5f + distance / width);
      return 0.5f + 0.5f * std::erf(distance / (0.25f * width * std::numbers::sqrt2_v<float>));
    };
    // One edge is near the border of two tiles, the other just outside the picture.
    constexpr float kRight = 14.3f, kTop = kSize + 0.2f;
    TestScene test(kSize, kSize);
    SetFilter(test, type, width);
    const float right = 2 * kRight / kSize - 1, top = 2 * kTop / kSize - 1;
    test.AddQuad({-9, 1, -9}, {right, 1, -9}, {right, 1, top}, {-9, 1, top}, AddWhiteGlow(test));
    const Picture picture = test.Render(1024);

    float worst = 0;
    for (int y = 0; y < kSize; ++y) {
      for (int x = 0; x < kSize; ++x) {
        const float expected =
            share(kRight - 0.5f - static_cast<float>(x)) * share(kTop - 0.5f - static_cast<float>(y));
        worst = std::max(worst, std::abs(picture.At(x, y).x - expected));
      }
    }
    EXPECT_LT(worst, 0.015f) << "filter " << type << " of width " << width;
  }
}

// So far out of focus that each ray goes where its point of the lens says. A share of them ends on a white wall.
class BlurredWall : public testing::Test {
 protected:
  BlurredWall() {
    test_.LookAt({0, 0, 0}, {0, 1, 0}, 0.001f);
    test_.scene().camera->set("aperturesize", 1);
    test_.scene().camera->set("focaldistance", 1);
    test_.AddQuad({-9, 2, -9}, {0.3f, 2, -9}, {0.3f, 2, 0.55f}, {-9, 2, 0.55f}, AddWhiteGlow(test_));
  }

  // Of the means of blocks of pixels.
  static float Variance(const Picture& picture, int block) {
    const int blocks = picture.width / block;
    const float mean = picture.Mean().x;
    float sum = 0;
    for (int i = 0; i < blocks * blocks; ++i) {
      float error = 0;
      for (int k = 0; k < block * block; ++k) {
        error += picture.At(i % blocks * block + k % block, i / blocks * block + k / block).x - mean;
      }
      sum += ccl::sqr(error / static_cast<float>(block * block));
    }
    return sum / static_cast<float>(blocks * blocks);
  }

  TestScene test_{128, 128};
};

TEST_F(BlurredWall, ASampleCountsInAllPixelsUnderTheFilter) {
  const float alone = Variance(test_.Render(4), 1);
  SetFilter(test_, ccl::FILTER_GAUSSIAN, 2.5f);
  EXPECT_LT(Variance(test_.Render(4), 1), alone / 3);
}

TEST_F(BlurredWall, TheErrorsOfNeighboursCancel) {
  const Picture picture = test_.Render(4);
  const float if_independent = Variance(picture, 1) / (8 * 8);
  EXPECT_LT(Variance(picture, 8), if_independent / 3);
}

}  // namespace
