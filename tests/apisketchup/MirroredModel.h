/*
 * Gives tests a small model of a host: short functions build records, faces, tags and paints from
 * plain numbers, and a class runs them through the mirror and reads the resulting world. Messages
 * go in through Apply, which wipes the marks of the frame before, sends them in order and updates
 * once. The readers then fetch components by age or by id, or reduce what is drawn to sorted
 * numbers. The builders take and return values, so they can be nested without changing the record
 * that they began with.
 */
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "apisketchup/SketchUpSystem.h"
#include "imaging/ImageCache.h"
#include "world/Find.h"
#include "world/images/ImageCache.h"
#include "world/scene/Object.h"
#include "world/sketchup/SketchUpModel.h"

namespace su {

using DefinitionId = world::SketchUpComponentDefinitionId;
using Record = world::SketchUpInstanceOrGroup;

// What the host would report. Persistent ids are the entity id plus 1000.

// One triangle with a corner at the origin and sides of `size` along x and y.
inline world::SketchUpFace Face(int id, float size = 1.0f, int layer = -1, int material = -1) {
  // The second corner lies at (size, 0, 0), and Drawn and the random test read the size from
  // there.
  world::FaceMesh mesh{{{0, 0, 0}, {size, 0, 0}, {0, size, 0}}, {{0, 1, 2}}, {3, {0, 0, 1}}, {3, {0, 0}}, {}};
  // A negative number leaves the face without paint, so that it can inherit one.
  if (material >= 0) mesh.material_id = world::SketchUpMaterialId(material);
  return {world::SketchUpFaceId(id), world::SketchUpLayerId(layer), true, true,
          std::make_shared<world::FaceMesh>(mesh)};
}

// A parent of 0 is the model.
inline Record Instance(int id, int definition, int parent = 0, float x = 0.0f) {
  Record record;
  record.id = {world::SketchUpComponentInstanceId(id)};
  record.persistent_id = id + 1000;
  record.definition_id = DefinitionId(definition);
  // Left empty for the model, which is how a record at the top is told from one inside a
  // definition.
  if (parent != 0) record.parent_definition_id = DefinitionId(parent);
  record.transform.t.x = x;
  return record;
}

inline Record Lamp(int id, int definition, int parent = 0, world::LightType type = world::LightType::kPoint) {
  Record record = Instance(id, definition, parent);
  // The light carries the same persistent id as its instance: lamp 20 has 1020 in both.
  record.light = {type, record.persistent_id};
  return record;
}

inline Record Hidden(Record record) {
  record.visible = false;
  return record;
}

inline Record OnLayer(Record record, int layer) {
  record.layer_id = world::SketchUpLayerId(layer);
  return record;
}

inline Record Painted(Record record, int material) {
  record.material_id = world::SketchUpMaterialId(material);
  return record;
}

// The children must name this definition as their parent themselves; nothing here fills that in.
inline AddComponentDefinitionMessage AddDefinition(int id, std::vector<Record> children = {}) {
  return {{DefinitionId(id), "Definition " + std::to_string(id), "", std::move(children), id + 1000}};
}

inline AddFacesMessage AddFaces(int definition, std::vector<world::SketchUpFace> faces) {
  return {DefinitionId(definition), std::move(faces)};
}

inline std::optional<world::SketchUpLayerFolderId> FolderId(int id) {
  // Negative stands for no folder, so that a tag or folder is at the top level by default.
  return id < 0 ? std::nullopt : std::optional(world::SketchUpLayerFolderId(id));
}

inline world::SketchUpLayer Layer(int id, bool visible, int folder = -1) {
  return {world::SketchUpLayerId(id), "Tag", visible, FolderId(folder)};
}

inline world::SketchUpLayerFolder Folder(int id, bool visible, int parent = -1) {
  return {world::SketchUpLayerFolderId(id), "Folder", visible, FolderId(parent), {}, {}, {}, {}};
}

inline world::SketchUpMaterial Paint(int id, cgmath::RgbColor<float> color = {0, 1, 0}) {
  world::SketchUpMaterial material;
  material.id = world::SketchUpMaterialId(id);
  material.persistent_id = id + 1000;
  material.name = "Paint " + std::to_string(id);
  material.color = color;
  return material;
}

// A world with nothing but the system under test, and an empty model in it.
class MirroredModel {
 public:
  explicit MirroredModel(bool async_deserialize = false) : system(async_deserialize, {}) {
    // The image cache is in the world before the system sees it.
    world::SetImageCache(world, imaging::AggregateImageCache::MakeCache());
    system.OnInit(world);
    // Sent first, so that it comes before whatever the first Apply sends.
    system.Send(BeginNewModelMessage{});
  }

  // One frame with these messages. The marks and notices that it leaves are its own.
  template <class... Messages>
  void Apply(Messages... messages) {
    // Cleared before the update and not after it, so that a test can still read them when this
    // returns.
    world.clear<world::Dirty>();
    world.ctx().erase<world::ObjectDeleted>();
    world.ctx().erase<world::MeshDeleted>();
    world.ctx().erase<world::LightDeleted>();
    (system.Send(std::move(messages)), ...);
    // One update for the whole batch. Without messages this is still a full frame.
    system.OnUpdate(world);
  }

  std::string Save() {
    SerializeSceneMessage message;
    // The future is taken before the message, with its promise, is moved away.
    auto answer = message.promise.get_future();
    // The answer may take several frames, so empty ones follow until it is there. They also wipe
    // the marks of the frame that began the save.
    Apply(std::move(message));
    while (answer.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) Apply();
    return answer.get();
  }

  // Oldest first.
  template <class Component, class... Others>
  std::vector<world::Entity> All() {
    // Collected into a list of handles, so that a caller may change components while going through
    // it.
    std::vector<world::Entity> entities;
    for (const auto id : world.view<Component, Others...>()) entities.push_back(world.GetEntity(id));
    // The view begins with the newest, so the list is turned round.
    return {entities.rbegin(), entities.rend()};
  }

  // There must be at least one. The result refers to the component in the world, so writing to it
  // is how tests play the user.
  template <class Component>
  Component& Newest() {
    return world::FindNewestEntity<Component>(world).value().template Get<Component>();
  }

  template <class Component>
  Component& Get(util::UUID id) {
    return world.GetByUUID(id).value().Get<Component>();
  }

  // The x of the far corner of each triangle that is drawn: the instance's place plus the face's size.
  std::vector<float> Drawn() {
    std::vector<float> corners;
    for (const auto& [id, object] : world.view<world::Object>().each()) {
      // Objects that are hidden or have no mesh in the world add nothing.
      if (!object.visible || !world.HasEntityUUID(object.mesh_id)) continue;
      const world::TriangleMesh& mesh = *Get<world::Mesh>(object.mesh_id).mesh;
      for (const auto& triangle : mesh.index) {
        // The corner after the first is (size, 0, 0), so a face of size 2 in an instance at 100
        // gives 102.
        corners.push_back(TransformPoint(object.object_to_world, mesh.vertex[triangle.y]).x);
      }
    }
    // Sorted, so that tests don't depend on the order of storage. Equal corners stay as separate
    // entries.
    std::ranges::sort(corners);
    return corners;
  }

  // Declared before the system, so it is destroyed after it.
  world::World world;
  SketchUpSystem system;
};

// GoogleTest makes a new one for each test, so no records or kept settings pass from one test to
// the next.
class MirrorTest : public testing::Test, public MirroredModel {};

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

}  // namespace su
