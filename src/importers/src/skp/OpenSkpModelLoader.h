#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "apisketchup/SketchUpSystem.h"
#include "openskp/Placements.h"
#include "openskp/SkpModel.h"

namespace importer {

// Sends a parsed model as the messages that the host would send. What can't be used is logged and left out.
class OpenSkpModelLoader {
 public:
  OpenSkpModelLoader(su::SketchUpSystem& system, const openskp::SkpModel& model, const openskp::Placements& placements);

  void LoadModel(const util::Path& path);

 private:
  void LoadMaterials();
  void LoadLayers();
  void LoadGeometry();
  void LoadFaces(world::SketchUpComponentDefinitionId id, const openskp::GeometryBuilder& geometry);
  std::optional<world::SketchUpInstanceOrGroup> ConvertInstance(
      const openskp::Instance& instance, std::optional<world::SketchUpComponentDefinitionId> parent);

  // Null for an unknown one.
  const world::SketchUpLayer* FindLayer(const std::string& name) const;
  const openskp::Material* FindMaterial(std::optional<openskp::Id> id) const;

  su::SketchUpSystem& system_;
  const openskp::SkpModel& model_;
  const openskp::Placements& placements_;
  std::unordered_map<std::string, world::SketchUpLayer> layers_;
  int next_free_id_;  // for instances that have none
};

}  // namespace importer
