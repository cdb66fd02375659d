/*
 * Answers with one JSON object that lists the scatters of the scene, the surfaces they can lie on
 * and the component definitions they can spread. The candidates are collected from the world again
 * on each call, and their ids are persistent ids written as strings, the form in which set_scatter
 * looks them up. Of the three lists, only the surfaces are cut off at a limit.
 */
#include <algorithm>

#include "tools/Entities.h"
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/scatters/ScatterCandidates.h"
#include "tools/scatters/ScatterJson.h"
#include "world/sketchup/SketchUpModel.h"

namespace mcp {
namespace {

constexpr std::size_t kDefaultMaxSurfaces = 40;

json SurfaceToJson(const world::World& world, const ScatterSurfaceInfo& surface) {
  json entry = {{"id", std::to_string(surface.ref.persistent_id)},         {"name", surface.GetName()},
                {"kind", surface.is_group ? "group" : "component"},        {"bounds", ToJson(surface.bounds)},
                {"size", ToJson(surface.bounds.max - surface.bounds.min)}, {"materials", json::array()}};
  for (const util::UUID id : surface.materials) {
    // An id that resolves to nothing is skipped, so fewer names than ids can come out.
    if (const auto material = world.GetByUUID(id)) entry["materials"].push_back(GetEntityName(*material));
  }
  // GetName falls back to the definition's name, so for an unnamed component both entries read the
  // same.
  if (!surface.is_group) entry["definition"] = surface.definition_name;
  return entry;
}

json ObjectToJson(const ScatterObjectInfo& object) {
  json entry = {{"id", std::to_string(object.ref.persistent_id)},
                {"name", object.ref.name},
                {"instances_in_model", object.instances_in_model}};
  // A definition that is only placed inside others has no measured bounds and so gets no size.
  if (!IsEmpty(object.bounds)) entry["size"] = ToJson(object.bounds.max - object.bounds.min);
  return entry;
}

ToolOutcome GetScatters(const world::World& world, const json& arguments) {
  // Has to come first, because the ctx().get<SketchUpModel>() further down needs the model to be
  // in the context.
  RequireSketchUpModel(world);
  json answer = {{"scatters", json::array()}, {"surfaces", json::array()}, {"objects", json::array()}};

  for (const auto id : world.view<const world::Scatter>())
    answer["scatters"].push_back(ScatterToJson(world.GetEntity(id)));

  const std::vector<ScatterSurfaceInfo> surfaces = CollectScatterSurfaces(world);
  const std::size_t max_surfaces = arguments.value("max_surfaces", kDefaultMaxSurfaces);
  // The surfaces come sorted by footprint, so the smallest are the ones left out: of 50 with the
  // default limit, 40 are listed and more_surfaces is 10.
  for (std::size_t i = 0; i < std::min(surfaces.size(), max_surfaces); ++i) {
    answer["surfaces"].push_back(SurfaceToJson(world, surfaces[i]));
  }
  if (surfaces.size() > max_surfaces) answer["more_surfaces"] = surfaces.size() - max_surfaces;
  // CollectScatterSurfaces returns only groups and components, so the loose geometry is mentioned
  // separately, and only if the model's own object is in the world.
  if (world.HasEntityUUID(world.ctx().get<world::SketchUpModel>().object_id)) {
    answer["model_surface"] =
        "The loose geometry of the model, faces outside groups and components, is the surface 'model'.";
  }

  for (const ScatterObjectInfo& object : CollectScatterObjects(world))
    answer["objects"].push_back(ObjectToJson(object));
  return ToolResult::Json(answer);
}

}  // namespace

Tool MakeGetScattersTool() {
  const json properties = {
      {"max_surfaces",
       MakeIntegerSchema({1, 1000}, fmt::format("At most this many surfaces, {} by default.", kDefaultMaxSurfaces))}};
  return {
      .name = "get_scatters",
      .title = "Get Scatters",
      .description =
          "Lists the scatters of the scene and what can be scattered: a scatter places many copies of components "
          "(grass, plants, trees, rocks) over the faces of groups or components, only in the render. Returns the "
          "scatters with their settings and instance count, the surfaces (top-level groups and components, largest "
          "first, with bounds in meters and the materials of their faces) and the objects (component definitions with "
          "their size). Only for SketchUp models.",
      .input_schema = MakeObjectSchema(properties),
      .read_only = true,
      .progress_label = "looking at the scatters",
      .handler = GetScatters,
  };
}

}  // namespace mcp
