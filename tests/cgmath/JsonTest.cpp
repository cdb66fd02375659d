/*
 * Checks what reading geometry from JSON does with incomplete or unsuitable values: some are
 * filled up, some fall back to a default as a whole, and some throw.
 */
#include "cgmath/Json.h"

#include <gtest/gtest.h>

namespace cgmath {
namespace {

using nlohmann::json;

TEST(Json, PointsMayLackCoordinatesTuplesAndColoursMayNot) {
  const json incomplete = {{"x", 1}, {"y", 2}, {"unknown", 3}};
  EXPECT_EQ(incomplete.get<Point3f>(), (Point3f{1, 2, 0}));
  // Without z the whole tuple stays at its default; x and y are not taken over.
  EXPECT_EQ(incomplete.get<Tuple3<float>>(), (Tuple3<float>{}));
  EXPECT_EQ((json{{"r", 1}, {"g", 1}}.get<RgbColor<float>>()), (RgbColor<float>{}));

  EXPECT_EQ(json().get<Point3f>(), (Point3f{}));
  EXPECT_EQ(json(7).get<Tuple2<float>>(), (Tuple2<float>{}));
  EXPECT_THROW(json::array().get<Point3f>(), json::type_error);
}

TEST(Json, TransformsStartFromTheIdentity) {
  const Affine3d transform = Translation({1, 2, 3}) * Scaling({2, 3, 4});
  EXPECT_EQ(json(transform).get<Affine3d>(), transform);

  EXPECT_EQ(json().get<Affine3d>(), kIdentityTransform);
  // Eight numbers don't fill the matrix, so none of them is used.
  EXPECT_EQ((json{{"m", json::array({1, 2, 3, 4, 5, 6, 7, 8})}}.get<Affine3d>()), kIdentityTransform);
}

}  // namespace
}  // namespace cgmath
