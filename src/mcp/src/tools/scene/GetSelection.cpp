/*
 * Reports what is selected, from three independent places in the world's context: the SketchUp
 * selection, the selected material and the selected lights. Each may be missing, and the ids in
 * the last two are checked against the world before they are described. SketchUp instances name
 * the host's material, which FindMirror translates to the material entity here.
 */
#include "tools/Entities.h"
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/lights/LightJson.h"
#include "tools/materials/MaterialJson.h"
#include "world/materials/Material.h"
#include "world/scene/LightSelection.h"
#include "world/sketchup/SketchUpIds.h"
#include "world/sketchup/SketchUpSelection.h"

namespace mcp {
namespace {

// The material that mirrors one of the host's: by its id, or else by its name.
std::optional<world::ConstEntity> FindMirror(const world::World& world, const world::ScatterMaterialRef& painted) {
  // An id match beats a name match wherever it turns up, so the loop doesn't stop early. For a
  // painted material with id 7 named "Oak", the entity with host id 7 is returned even if it was
  // renamed and another one is now called "Oak".
  std::optional<world::ConstEntity> by_id, by_name;
  for (const auto id : world.view<const world::Material>()) {
    const world::ConstEntity material = world.GetEntity(id);
    const auto* host_id = material.TryGet<world::SketchUpPersistentMaterialId>();
    // IsValid is asked before Value, so an entity without a usable host id can only match by name.
    if (host_id && host_id->IsValid() && host_id->Value() == painted.persistent_id) by_id = material;
    if (!by_name && GetEntityName(material) == painted.name) by_name = material;
  }
  return by_id ? by_id : by_name;
}

json DescribeInstance(const world::World& world, const world::SketchUpSelectedInstance& selected) {
  json item = {
      {"name", selected.instance.name}, {"definition", selected.definition.name}, {"top_level", selected.top_level}};
  // An unpainted instance and one whose material has no mirror look the same in the answer:
  // neither has a "material" entry.
  if (const auto material = selected.material ? FindMirror(world, *selected.material) : std::nullopt) {
    item["material"] = SummarizeMaterial(*material);
  }
  if (selected.bounds) item["bounds"] = ToJson(*selected.bounds);
  return item;
}

ToolOutcome GetSelection(const world::World& world, const json&) {
  // These two keys are there in each answer, as null or an empty list when nothing is selected.
  // "sketchup" is added only if the context holds a SketchUp selection, so an empty list there
  // means that nothing is selected in SketchUp.
  json answer = {{"material", nullptr}, {"lights", json::array()}};

  if (const auto* selection = world.ctx().find<world::SketchUpSelection>()) {
    answer["sketchup"] = json::array();
    for (const auto& instance : selection->instances) answer["sketchup"].push_back(DescribeInstance(world, instance));
  }
  if (const auto* selected = world.ctx().find<world::SelectedMaterial>(); selected && selected->id) {
    const auto material = world.GetByUUID(*selected->id);
    // The selection stores only an id, which may belong to an entity that is gone or is no
    // material; the answer then stays null.
    if (material && material->Has<world::Material>()) answer["material"] = SummarizeMaterial(*material);
  }
  if (const auto* selected = world.ctx().find<world::SelectedLights>()) {
    for (const util::UUID id : selected->ids) {
      const auto light = world.GetByUUID(id);
      // Ids that no longer lead to a light are skipped, so the list can be shorter than the
      // selection.
      if (light && light->Has<world::Light>()) answer["lights"].push_back(SummarizeLight(*light));
    }
  }
  return ToolResult::Json(answer);
}

}  // namespace

Tool MakeGetSelectionTool() {
  return {
      .name = "get_selection",
      .title = "Get Selection",
      .description =
          "Returns what the user has selected, so 'this material' or 'the selected chair' can be found: the groups and "
          "components selected in SketchUp, with the material painted on them and the bounds in meters of the ones in "
          "the model itself, the material that is selected in the material editor (in SketchUp also by picking it in "
          "SketchUp's Materials panel) and the selected lights.",
      .input_schema = MakeObjectSchema(json::object()),
      .read_only = true,
      .progress_label = "looking at the selection",
      .handler = GetSelection,
  };
}

}  // namespace mcp
