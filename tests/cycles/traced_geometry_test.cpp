#include "kernel/geometry/traced_geometry.h"

#include <gmock/gmock.h>

#include <optional>

namespace ccl {
namespace {

// A row of squares in the plane y = 0, one for each whole x, and a count of the memory that Embree asks for.
class TracedGeometryTest : public testing::TestWithParam<int> {
 protected:
  TracedGeometryTest() {
    // Twenty triangles on top of each other, so that few instances make a scene that is worth keeping.
    std::vector<int> triangles;
    for (int i = 0; i < 10; ++i) triangles.insert(triangles.end(), {0, 1, 2, 0, 2, 3});
    const std::vector<float3> corners{{-0.4f, 0, -0.4f}, {0.4f, 0, -0.4f}, {0.4f, 0, 0.4f}, {-0.4f, 0, 0.4f}};
    scene_.meshes.push_back({.positions = std::make_shared<std::vector<float3>>(corners),
                             .triangles = std::make_shared<std::vector<int>>(triangles)});
    for (int i = 0; i < GetParam(); ++i)
      instances_.push_back({.object_to_world = At(static_cast<float>(i)), .mesh = 0});

    rtcSetDeviceMemoryMonitorFunction(
        device_.get(),
        [](void* self, ssize_t bytes, bool) {
          auto& test = *static_cast<TracedGeometryTest*>(self);
          return bytes <= 0 || (test.allocated_ += bytes) < test.limit_;
        },
        this);
  }

  static Transform At(float x) { return transform_from_columns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {x, 0, 0}); }

  // Returns the bytes that it took.
  ssize_t Build() {
    allocated_ = 0;
    scene_.instances.Resize(instances_.size());
    for (size_t i = 0; i < instances_.size(); ++i) scene_.instances.Set(i, instances_[i]);
    geometry_ = TracedGeometry::Build(device_, scene_, geometry_, never_);
    return allocated_;
  }

  // The instance at x, on which all three kinds of query have to agree.
  std::optional<uint32_t> Find(float x) {
    const Ray ray{{x, -1, 0.1f}, {0, 1, 0}};
    Hit single, together;
    const bool found = geometry_->Intersect(ray, 1, single);
    geometry_->IntersectTogether(&ray, 1, 1, &together);
    EXPECT_EQ(std::isfinite(together.distance), found);
    EXPECT_EQ(together.instance, single.instance);
    EXPECT_EQ(geometry_->IsOccluded(ray, 1), found);
    return found ? std::optional(single.instance) : std::nullopt;
  }

  std::atomic<ssize_t> allocated_ = 0;
  ssize_t limit_ = std::numeric_limits<ssize_t>::max();
  std::atomic<bool> never_ = false;
  EmbreeDevice device_;
  SceneData scene_;
  std::vector<InstanceData> instances_;
  std::shared_ptr<const TracedGeometry> geometry_;
};

TEST_P(TracedGeometryTest, AnEditLeavesTheOtherInstancesAsTheyWereBuilt) {
  const ssize_t all = Build();

  instances_[3].mesh = InstanceData::kNoMesh;
  EXPECT_EQ(Build(), 0);
  EXPECT_EQ(Find(3), std::nullopt);

  instances_[5].object_to_world = At(-2);
  EXPECT_LT(Build(), all / 10);
  EXPECT_EQ(Find(5), std::nullopt);
  EXPECT_EQ(Find(-2), 5);

  instances_[3].mesh = 0;
  EXPECT_LT(Build(), all / 10);
  EXPECT_EQ(Find(3), 3);
  EXPECT_EQ(Find(4), 4);
}

TEST_P(TracedGeometryTest, FailsWithTheReasonWhenMemoryRunsOut) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "The installed TBB crashes when it cancels a build under this sanitizer.";
#endif
  limit_ = 10'000;
  EXPECT_THAT([&] { Build(); }, testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("not enough memory")));

  limit_ = std::numeric_limits<ssize_t>::max();
  Build();
  EXPECT_EQ(Find(4), 4);
}

INSTANTIATE_TEST_SUITE_P(FlattenedAndInstanced, TracedGeometryTest, testing::Values(5'000, 20'000));

}  // namespace
}  // namespace ccl
