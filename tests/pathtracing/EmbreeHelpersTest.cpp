/*
 * Builds an Embree scene from a square, places it in a second scene through an instance, and
 * checks the bounds of both.
 */
#include "picking/EmbreeHelpers.h"

#include <gtest/gtest.h>

#include "TestMeshes.h"

namespace embree {
namespace {

TEST(EmbreeHelpers, LendsAndCopiesMeshes) {
  const EmbreeHelpers helpers(MakeSharedDevice());
  for (const bool has_room : {false, true}) {
    world::TriangleMesh mesh = engine::MakeSquare();
    // Embree may read 16 bytes for a vertex of 12, so the last one needs spare room behind it. The
    // result must be the same with and without such room.
    mesh.vertex.shrink_to_fit();
    if (has_room) {
      mesh.vertex.reserve(5);
      mesh.index.reserve(3);
    }
    const SharedScene square = helpers.CreateScene();
    rtcAttachGeometry(square.get(), helpers.CreateTriangleMesh(mesh.vertex, mesh.index).get());
    rtcCommitScene(square.get());
    EXPECT_EQ(EmbreeHelpers::GetSceneBounds(square.get()), (cgmath::Bounds3f{{0, 0, 0}, {1, 1, 0}}));

    const SharedScene placed = helpers.CreateScene();
    // The matrix is given row by row: x' = 5 - 2y runs from 3 to 5, and y' = 6 + 2x from 6 to 8.
    const cgmath::Affine3d turn{{{0, -2, 0, 2, 0, 0, 0, 0, 2}}, {5, 6, 7}};
    rtcAttachGeometry(placed.get(), helpers.CreateInstance(square.get(), turn).get());
    rtcCommitScene(placed.get());
    EXPECT_EQ(EmbreeHelpers::GetSceneBounds(placed.get()), (cgmath::Bounds3f{{3, 6, 7}, {5, 8, 7}}));
  }
}

}  // namespace
}  // namespace embree
