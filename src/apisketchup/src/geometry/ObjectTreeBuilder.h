#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "geometry/InstanceLights.h"
#include "geometry/ModelTables.h"

namespace su {

// The children of an entity of a tree, in the order of their records.
std::vector<world::Entity> GetChildren(world::Entity parent);
// The root and everything below it, parents before their children.
std::vector<world::Entity> GetTree(world::Entity root);

// Whether the world can take so many more entities of instances, and still some of everything else. Lights are few, and
// missed most: they may use most of what is kept back.
bool HasRoomForObjects(const world::World& world, std::size_t entity_count);
bool HasRoomForLights(const world::World& world, std::size_t entity_count);

// Gives an instance at the top of the model a tree that copies the definitions below it: an object for each instance or
// group, which shows its definition's mesh, and a light for each light component.
class ObjectTreeBuilder {
 public:
  ObjectTreeBuilder(world::World& world, const ModelTables& tables, InstanceLights& lights)
      : world_(world), tables_(tables), lights_(lights) {}

  // Builds the tree of an instance entity, or brings it in line with the records. What is right already is left alone
  // and unmarked, so that the renderer's work and the user's selection outlast an edit. `changed_definitions` are those
  // whose children, at any depth, may no longer be what the tree shows. False when parts are missing, because the world
  // has no room for them.
  bool Update(world::Entity instance, const DefinitionIds& changed_definitions) const;
  // Deletes the tree of an instance entity, if it has one.
  void Delete(world::Entity instance) const;

 private:
  struct Node;
  using Records = std::vector<const world::SketchUpInstanceOrGroup*>;

  Node Place(const world::SketchUpInstanceOrGroup& record, std::optional<world::Entity> entity,
             const Node* parent) const;
  world::Entity CreateLight(const world::SketchUpInstanceOrGroup& record, const cgmath::Affine3d& to_world,
                            bool visible) const;
  std::vector<Node> PlaceChildren(const Node& parent, const Records& records) const;
  Records GetShownRecords(const std::vector<DefinitionId>& path) const;
  std::optional<world::Entity> FindRoot(world::Entity instance) const;
  bool MakeFit(Records& records, std::size_t present) const;
  void DeleteTree(world::Entity root) const;

  world::World& world_;
  const ModelTables& tables_;
  InstanceLights& lights_;
};

}  // namespace su
