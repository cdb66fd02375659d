/*
 * Checks how faces are joined into one mesh and how scenes are counted in frames. A SketchUpMesh
 * is changed face by face or through layers, and BuildAggregateMesh then gives the visible faces
 * as common arrays. The scene test is independent of that and runs a table of cases through
 * CalculateTotalFrames.
 */
#include <gmock/gmock.h>

#include "world/sketchup/SketchUpMesh.h"
#include "world/sketchup/SketchUpScenes.h"

namespace world {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

SketchUpFace MakeTriangle(int id, std::optional<int> material = {}) {
  FaceMesh mesh{.vertices = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}},
                .triangles = {{0, 1, 2}},
                .normals = std::vector<cgmath::Normal3f>(3, {0, 0, 1}),
                .texture_coordinates = std::vector<cgmath::Point2f>(3)};
  if (material) mesh.material_id = SketchUpMaterialId(*material);
  // Face and layer get the same number, so a test can hide a single face through its layer.
  return {.id = SketchUpFaceId(id), .layer_id = SketchUpLayerId(id), .mesh = std::make_shared<FaceMesh>(mesh)};
}

TEST(SketchUpMesh, JoinsItsVisibleFaces) {
  SketchUpMesh mesh;
  EXPECT_THAT(mesh.BuildAggregateMesh({})->vertex, IsEmpty());

  mesh.AddFace(MakeTriangle(1, 7));
  mesh.AddFace(MakeTriangle(2, 7));
  SketchUpFace hidden = MakeTriangle(3);
  hidden.visible = false;
  mesh.AddFace(hidden);
  // The map turns material 7 into UUID 70. Indices of the second triangle are moved up by the
  // three vertices of the first, from 0, 1, 2 to 3, 4, 5.
  const auto joined = mesh.BuildAggregateMesh({{SketchUpMaterialId(7), util::UUID(70)}});

  EXPECT_EQ(joined->vertex.size(), 6);
  EXPECT_EQ(joined->normal.size(), 6);
  EXPECT_THAT(joined->index, ElementsAre(cgmath::Tuple3<int>{0, 1, 2}, cgmath::Tuple3<int>{3, 4, 5}));
  EXPECT_THAT(joined->triangle_material, ElementsAre(util::UUID(70), util::UUID(70)));

  // Face 2 loses its material and face 1 goes; deleting it again does nothing. One triangle stays,
  // with UUID 0 for the lack of a material.
  mesh.ModifyFace(MakeTriangle(2));
  mesh.DeleteFace(SketchUpFaceId(1));
  mesh.DeleteFace(SketchUpFaceId(1));
  EXPECT_THAT(mesh.BuildAggregateMesh({})->triangle_material, ElementsAre(util::UUID(0)));
}

TEST(SketchUpMesh, FacesFollowTheirLayer) {
  SketchUpMesh mesh;
  mesh.AddFace(MakeTriangle(1));
  const std::unordered_map<SketchUpLayerId, bool> hidden = {{SketchUpLayerId(1), false}, {SketchUpLayerId(9), false}};

  // The result tells whether a face changed, so the same map gives false the second time. Layer 9
  // has no face and is ignored.
  EXPECT_TRUE(mesh.OnLayerVisibilityChanged(hidden));
  EXPECT_FALSE(mesh.OnLayerVisibilityChanged(hidden));
  EXPECT_THAT(mesh.BuildAggregateMesh({})->vertex, IsEmpty());
}

TEST(SketchUpScenes, FramesCoverDelaysAndTheTransitionsBetweenScenes) {
  const auto scene = [](double delay, double transition, bool included = true) {
    return SketchUpScene{.delay_time = delay, .transition_time = transition, .include_in_animation = included};
  };
  const PageOptions options{.transition_time = 0.5, .slide_time = 2.0};
  // At 24 frames a second, the third case is 1 s of delay (24), 1.5 s of transition into the next
  // included scene (36) and 2 s of delay (48). Negative times fall back to the page options, 48
  // and 12 frames. An absurdly long delay ends at a million.
  const struct {
    std::vector<SketchUpScene> scenes;
    int frames;
  } cases[] = {
      {{}, 0},
      {{scene(1, 9, false)}, 0},
      {{scene(1, 9), scene(5, 5, false), scene(2, 1.5)}, 24 + 36 + 48},
      {{scene(0, 0), scene(0.01, 0), scene(0, 0.01), scene(0, 0.05)}, 1 + 1 + 1 + 2 + 1},
      {{scene(-1, -1), scene(-1, -1)}, 48 + 12 + 48},
      {{scene(1e300, 0)}, 1'000'000},
  };
  for (const auto& [scenes, frames] : cases) {
    EXPECT_EQ(CalculateTotalFrames({.scenes = scenes, .page_options = options}, 24), frames);
  }
}

}  // namespace
}  // namespace world
