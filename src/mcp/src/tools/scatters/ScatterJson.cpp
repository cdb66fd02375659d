/*
 * Finds scatters and writes them as the JSON that the scatter tools share. ScatterToJson combines
 * the settings with the results that lie in separate components of the same entity: the sources
 * tell which inputs were found, the instances tell how many there are. Either can be absent, and
 * then its entries are left out. AnswerScatter also records the state behind the JSON.
 */
#include "tools/scatters/ScatterJson.h"

#include "tools/Entities.h"
#include "tools/FieldSettings.h"
#include "tools/TakeBack.h"
#include "world/scatter/ScatterFields.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scatter/ScatterSources.h"

namespace mcp {
namespace {

json InputToJson(const world::ScatterInput& input) {
  const bool is_model = input.ref.type == world::ScatterRefType::kModelRoot;
  json entry = {{"id", is_model ? kModelSurfaceId : std::to_string(input.ref.persistent_id)},
                {"name", is_model ? "Loose geometry of the model" : input.ref.name}};
  if (input.role == world::ScatterInputRole::kObject) {
    WriteFields(input, entry);
  } else {
    // A surface that isn't limited to materials gets no "materials" entry at all, which
    // ConvertInputs in SetScatter.cpp reads as an empty list.
    for (const auto& material : input.materials) entry["materials"].push_back(material.name);
  }
  return entry;
}

}  // namespace

std::optional<world::Entity> FindScatter(world::World& world, const std::string& key) {
  for (const auto id : world.view<world::Scatter>()) {
    const world::Entity scatter = world.GetEntity(id);
    // Id and name are compared in the same pass, so the first match of either kind in the view's
    // order wins.
    if (GetId(scatter) == key || GetEntityName(scatter) == key) return scatter;
  }
  return std::nullopt;
}

json ScatterToJson(world::ConstEntity entity) {
  const auto& scatter = entity.Get<world::Scatter>();
  json answer = {{"id", GetId(entity)},
                 {"name", GetEntityName(entity)},
                 {"mode", scatter.mode},
                 {"surfaces", json::array()},
                 {"objects", json::array()}};
  WriteFields(scatter, answer);

  const auto* sources = entity.TryGet<world::ScatterSources>();
  for (std::size_t i = 0; i < scatter.inputs.size(); ++i) {
    const json entry = InputToJson(scatter.inputs[i]);
    answer[scatter.inputs[i].role == world::ScatterInputRole::kObject ? "objects" : "surfaces"].push_back(entry);
    // resolved goes by the index of the inputs. The size check covers sources that hold fewer
    // entries than the scatter has inputs now.
    if (sources && i < sources->resolved.size() && !sources->resolved[i]) answer["not_found"].push_back(entry["name"]);
  }

  if (const auto* instances = entity.TryGet<world::ScatterInstances>()) {
    answer["instances"] = instances->data ? instances->data->transforms.size() : 0;
    answer["surface_area"] = Round(instances->surface_area);
    // The margin hides rounding noise: with a density of 10, an effective 9.9995 isn't reported,
    // but 8 is.
    if (instances->effective_density + 0.001f < scatter.density) {
      answer["effective_density"] = Round(instances->effective_density);
    }
  }
  return answer;
}

json AnswerScatter(world::World& world, world::ConstEntity scatter) {
  json answer = ScatterToJson(scatter);
  // TakeBack in SetScatter.cpp looks states up here by the JSON they were answered with.
  world.ctx().emplace<AnsweredStates<world::Scatter>>().Add(answer, scatter.Get<world::Scatter>());
  return answer;
}

}  // namespace mcp
