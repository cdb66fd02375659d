/*
 * Fills a world with one small, linked model: a material, a mesh, an object with a light, a
 * component with an instance, layers, an environment and scenes. The parts refer to each other by
 * UUID, so each is created before those that name it. Tests search for the names and numbers used
 * here, so changing one means changing the expected texts too.
 */
#pragma once

#include "world/World.h"
#include "world/scene/Object.h"
#include "world/scene/Relationship.h"
#include "world/sketchup/Skatter.h"
#include "world/sketchup/SketchUpComponents.h"
#include "world/sketchup/SketchUpEnvironment.h"
#include "world/sketchup/SketchUpLayers.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpScenes.h"

// One of everything that the host reports. Returns the object, a triangle of grass.
inline world::Entity AddHostModel(world::World& world) {
  using namespace world;
  const auto id = [](Entity entity) { return entity.Get<util::UUID>(); };

  Material plain;
  plain.Init(MaterialType::kPBR, world);
  const Entity grass = CreateMaterialEntity(world, "Grass", plain);
  // The persistent id, 77, is the one that a scatter stores when this material is chosen, together
  // with the name.
  grass.Emplace<SketchUpMaterial>(SketchUpMaterial{.id = SketchUpMaterialId(5),
                                                   .persistent_id = 77,
                                                   .name = "Grass",
                                                   .workflow = SketchUpMaterialWorkflow::kMetallicRoughness,
                                                   .pbr = SketchUpPbrMaterial()});
  // All three corners lie at the origin, as only the counts matter: 3 vertices, 1 index entry for
  // the triangle, and 1 material for it.
  const TriangleMesh triangle{.vertex = {{}, {}, {}}, .index = {{0, 1, 2}}, .triangle_material = {id(grass)}};
  const Entity mesh = CreateMeshEntity(world, {std::make_shared<const TriangleMesh>(triangle)});
  const Entity object = CreateObjectEntity(world, {.mesh_id = id(mesh)});
  AddChild({object, CreateLightEntity(world, "Lantern", {LightType::kSpot, SpotLight(), "Lantern"}, {})});
  // This replaces a model that is already there, so the function also works after a fixture has
  // made an empty one.
  world.ctx().insert_or_assign(SketchUpModel{.path = "/models/house.skp", .json = "{}", .mesh_id = id(mesh)});

  const Entity bench = CreateComponentDefinitionEntity(world, {SketchUpComponentDefinitionId(8), "Bench", "Of oak"});
  bench.EmplaceOrReplace<SketchUpMeshRef>(SketchUpMeshRef{.mesh_id = id(mesh)});
  const Entity instance = CreateComponentInstanceEntity(world, {.name = "Left bench"});
  // The instance points both ways: to the object at the root of its tree, and to the definition
  // that it is a copy of.
  instance.EmplaceOrReplace<ObjectTreeRoot>(id(object));
  instance.EmplaceOrReplace<SketchUpComponentDefinitionEntityRef>(id(bench));
  instance.Emplace<SkatterCompositionId>("Meadow");

  const Entity layer = CreateLayerEntity(world, {.name = "Plants", .parent_folder_id = SketchUpLayerFolderId(1)});
  // The second id belongs to no layer made here, so the page also has to cope with an entry it
  // can't find.
  CreateLayerFolderEntity(world, {.name = "Outside", .layer_uuids = {id(layer), util::UUID()}})
      .GetOrEmplace<SketchUpRootLayerFolder>();

  const Entity studio = world.CreateEntity("");
  studio.Emplace<SketchUpEnvironment>(SketchUpEnvironment{.name = "Studio", .sun_position = {0, 0.5f}});
  studio.Emplace<SketchUpCurrentEnvironment>();

  world.ctx().emplace<SketchUpView>();
  // Seconds since 1970, in UTC: noon on June 21, 2024.
  world.ctx().emplace<SketchUpShadows>().info.time = 1718971200;
  // One camera of each type. The first gives its angle as a height, which has to be converted to a
  // width, and the second gives 100 inches, which are 2.54 m.
  world.ctx().emplace<SketchUpScenes>().scenes = {
      {.id = SketchUpSceneId(1), .name = "Front", .camera = {.fov = 60, .fov_is_height = true}},
      {.id = SketchUpSceneId(2),
       .name = "Plan",
       .camera = {.type = SketchUpCameraType::kOrthographic, .ortho_height = 100}}};
  return object;
}
