/*
 * Checks the tangents and signs that genTangSpaceDefault computes for small hand-made triangle
 * lists. Each test fills a Mesh and passes it to Generate, whose callbacks hand positions, normals
 * and texture coordinates to the library and write its results back into the same corners. The
 * tests then read tangent and sign from the mesh they passed in.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <mikktspace.h>

#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

// The tests fill corners by position, so the order of the fields matters. No test expects a sign
// of 0, so a corner that the library never wrote is noticed.
struct Corner {
  std::array<float, 3> position;
  std::array<float, 2> uv;
  std::array<float, 3> normal = {0, 0, 1};
  std::array<float, 3> tangent = {};
  float sign = 0;
};
using Mesh = std::vector<Corner>;  // three a triangle

// There is no index list: vertex 2 of face 1 is corner 3 * 1 + 2 = 5, and shared corners are
// simply repeated.
Corner& At(const SMikkTSpaceContext* context, int face, int vertex) {
  return (*static_cast<Mesh*>(context->m_pUserData))[3 * face + vertex];
}

bool Generate(Mesh& mesh) {
  // Zeroed, so that the callback for the extended results stays null. The lambdas capture nothing
  // because the interface takes plain function pointers; the mesh reaches them through
  // m_pUserData.
  SMikkTSpaceInterface interface = {};
  interface.m_getNumFaces = [](const SMikkTSpaceContext* context) {
    return static_cast<int>(static_cast<Mesh*>(context->m_pUserData)->size() / 3);
  };
  interface.m_getNumVerticesOfFace = [](const SMikkTSpaceContext*, int) { return 3; };
  interface.m_getPosition = [](const SMikkTSpaceContext* context, float out[], int face, int vertex) {
    std::ranges::copy(At(context, face, vertex).position, out);
  };
  interface.m_getNormal = [](const SMikkTSpaceContext* context, float out[], int face, int vertex) {
    std::ranges::copy(At(context, face, vertex).normal, out);
  };
  interface.m_getTexCoord = [](const SMikkTSpaceContext* context, float out[], int face, int vertex) {
    std::ranges::copy(At(context, face, vertex).uv, out);
  };
  interface.m_setTSpaceBasic = [](const SMikkTSpaceContext* context, const float tangent[], float sign, int face,
                                  int vertex) {
    Corner& corner = At(context, face, vertex);
    std::copy_n(tangent, 3, corner.tangent.begin());
    corner.sign = sign;
  };
  SMikkTSpaceContext context = {&interface, &mesh};
  return genTangSpaceDefault(&context);
}

auto IsNear(float x, float y, float z) {
  using testing::FloatNear;
  return testing::ElementsAre(FloatNear(x, 1e-5f), FloatNear(y, 1e-5f), FloatNear(z, 1e-5f));
}

}  // namespace

TEST(TangentSpace, FollowsTheDirectionOfU) {
  struct Case {
    std::array<std::array<float, 2>, 3> uv;
    std::array<float, 3> tangent;
    float sign;
  };
  // The bitangent is sign * cross(normal, tangent). In the second case u grows along y and v along
  // x; cross(z, y) is -x, so the sign must be -1.
  const Case cases[] = {
      {{{{0, 0}, {1, 0}, {0, 1}}}, {1, 0, 0}, 1},    // u along x, v along y
      {{{{0, 0}, {0, 1}, {1, 0}}}, {0, 1, 0}, -1},   // swapped: mirrored
      {{{{1, 0}, {0, 0}, {1, 1}}}, {-1, 0, 0}, -1},  // u against x
      {{{{0, 0}, {0, -1}, {1, 0}}}, {0, 1, 0}, 1},   // turned by a quarter
  };
  for (const auto& [uv, tangent, sign] : cases) {
    Mesh mesh = {{{0, 0, 0}, uv[0]}, {{1, 0, 0}, uv[1]}, {{0, 1, 0}, uv[2]}};

    ASSERT_TRUE(Generate(mesh));

    for (const Corner& corner : mesh) {
      EXPECT_THAT(corner.tangent, IsNear(tangent[0], tangent[1], tangent[2]));
      EXPECT_EQ(corner.sign, sign);
    }
  }
}

TEST(TangentSpace, IsSharedAcrossASmoothEdge) {
  // A roof over the y axis: u runs up on one side and down on the other.
  const std::array<float, 3> up = {0, 0, 1};
  const Corner front = {{0, 0, 1}, {1, 0}, up}, back = {{0, 1, 1}, {1, 1}, up};
  Mesh mesh = {{{-1, 0, 0}, {0, 0}, up}, front, back, front, {{1, 0, 0}, {2, 0}, up}, back};

  ASSERT_TRUE(Generate(mesh));

  // Corners 1 and 3 are both front, 2 and 5 both back. The slopes tilt their tangents up and down,
  // but laid into the plane of the common normal both become (1, 0, 0).
  EXPECT_EQ(mesh[1].tangent, mesh[3].tangent);
  EXPECT_EQ(mesh[2].tangent, mesh[5].tangent);
  EXPECT_THAT(mesh[1].tangent, IsNear(1, 0, 0));
}

TEST(TangentSpace, IsSplitWhereTheTextureIsMirrored) {
  const Corner front = {{0, 0, 0}, {1, 0}}, back = {{0, 1, 0}, {1, 1}};
  // Past the edge u falls from 1 back to 0, so corner 3 needs another tangent than corner 1
  // although their inputs are equal.
  Mesh mesh = {{{-1, 0, 0}, {0, 0}}, front, back, front, {{1, 0, 0}, {0, 0}}, back};

  ASSERT_TRUE(Generate(mesh));

  EXPECT_THAT(mesh[1].tangent, IsNear(1, 0, 0));
  EXPECT_EQ(mesh[1].sign, 1);
  EXPECT_THAT(mesh[3].tangent, IsNear(-1, 0, 0));
  EXPECT_EQ(mesh[3].sign, -1);
}

TEST(TangentSpace, IsAUnitVectorOnTheSurfaceWithoutUsableTextureCoordinates) {
  const float s = std::numbers::sqrt2_v<float> / 2;
  // Three equal coordinates give u no direction, so the tangent has to follow from the normal. A
  // fixed (1, 0, 0) would fail with the first normal, where the dot product would be 1.
  for (const std::array<float, 3> normal : {std::array{1.0f, 0.0f, 0.0f}, {0.0f, 0.0f, -1.0f}, {s, s, 0.0f}}) {
    Mesh mesh = {
        {{0, 0, 0}, {0.5f, 0.5f}, normal}, {{0, 1, 0}, {0.5f, 0.5f}, normal}, {{0, 0, 1}, {0.5f, 0.5f}, normal}};

    ASSERT_TRUE(Generate(mesh));

    for (const auto& [position, uv, n, t, sign] : mesh) {
      EXPECT_NEAR(n[0] * t[0] + n[1] * t[1] + n[2] * t[2], 0, 1e-6);
      EXPECT_NEAR(std::hypot(t[0], t[1], t[2]), 1, 1e-6);
      EXPECT_EQ(sign, 1);
    }
  }
}

TEST(TangentSpace, FailsWithoutTriangles) {
  Mesh mesh;

  EXPECT_FALSE(Generate(mesh));
}

TEST(TangentSpace, ReachesTrianglesWithoutTextureAreaFromTheirNeighbours) {
  // A strip along x of which only the last triangle has an area in the texture, a mirrored one.
  constexpr int kTriangles = 1001;
  Mesh mesh;
  for (int i = 0; i < kTriangles; ++i) {
    const auto at = [&](int column) {
      // Columns up to 1000 map to (0, 0), 1001 to (0, -1) and 1002 to (1, 0), so only triangle
      // 1000 touches three different points.
      const float u = column > kTriangles ? 1 : 0, v = column == kTriangles ? -1 : 0;
      return Corner{{static_cast<float>(column), static_cast<float>(column % 2), 0}, {u, v}};
    };
    mesh.push_back(at(i));
    // Swapping two corners in every other triangle keeps the whole strip wound the same way.
    mesh.push_back(at(i % 2 ? i + 1 : i + 2));
    mesh.push_back(at(i % 2 ? i + 2 : i + 1));
  }

  ASSERT_TRUE(Generate(mesh));

  EXPECT_EQ(mesh.back().sign, -1);
  // The first triangle shares no corner with the last. Without an orientation handed on along the
  // strip it would get 1, as the lone triangles above do.
  EXPECT_EQ(mesh.front().sign, -1);
}
