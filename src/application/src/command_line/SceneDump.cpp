/*
 * Builds a JSON summary of the world and prints it. SummarizeScene first stores each kind of
 * settings that the world has under its own key, then adds what SummarizeHost gathers about
 * scenes, materials, lights and layers under "sketchup". Parts that are absent leave no key, which
 * relies on JSON values staying null until something is put into them.
 */
#include "command_line/SceneDump.h"

#include <iostream>
#include <nlohmann/json.hpp>

#include "world/Find.h"
#include "world/SceneSettings.h"
#include "world/documents/Json.h"
#include "world/documents/KeyName.h"
#include "world/sketchup/SketchUpLayers.h"
#include "world/sketchup/SketchUpScenes.h"

namespace application {
namespace {

using nlohmann::json;

// One item for each entity with the component; no list when there is none.
template <class Component, class Describe>
void AddList(const world::World& world, const char* key, json& document, Describe describe) {
  // Indexing turns a null document into an object, and push_back turns a null entry into an array,
  // so the key appears with the first entity.
  for (const entt::entity id : world.view<Component>()) document[key].push_back(describe(world.GetEntity(id)));
}

template <class Component>
json DescribeNameAndType(const world::ConstEntity& entity) {
  // An entity without a name is still listed, with an empty one.
  const auto* name = entity.TryGet<world::EntityName>();
  return {{"name", name ? name->name : ""}, {"type", entity.Get<Component>().type}};
}

json DescribeScene(const world::SketchUpScene& scene) {
  json description = {{"name", scene.name},
                      {"description", scene.description},
                      {"use_camera", scene.use_camera},
                      {"include_in_animation", scene.include_in_animation}};
  // The camera is described only for a scene that uses it; otherwise the key is missing and
  // use_camera is false.
  if (scene.use_camera) {
    description["camera"] = {{"type", world::ToString(scene.camera.type)},
                             {"fov_degrees", scene.camera.fov},
                             {"look_at", scene.camera.look_at}};
  }
  return description;
}

json SummarizeHost(const world::World& world) {
  json host;
  if (const auto* scenes = world.ctx().find<world::SketchUpScenes>()) {
    // Made an array up front, so that a host without scenes shows an empty list rather than null.
    host["scenes"] = json::array();
    for (const world::SketchUpScene& scene : scenes->scenes) host["scenes"].push_back(DescribeScene(scene));
    if (scenes->active_scene_id) host["active_scene_id"] = scenes->active_scene_id->Value();
  }
  AddList<world::Material>(world, "materials", host, DescribeNameAndType<world::Material>);
  AddList<world::Light>(world, "lights", host, DescribeNameAndType<world::Light>);
  AddList<world::SketchUpLayer>(world, "layers", host, [](const world::ConstEntity& entity) {
    const auto& layer = entity.Get<world::SketchUpLayer>();
    return json{{"name", layer.name}, {"visible", layer.visible}};
  });
  return host;
}

}  // namespace

nlohmann::json SummarizeScene(const world::World& world) {
  // Starts as an object, so that a world without settings gives {} and not null.
  json document = json::object();
  world::ForEachKindOfSettings([&]<class Settings>(std::type_identity<Settings>) {
    if (const auto* settings = world::FindNewest<Settings>(world))
      document[world::KeyName<Settings>::value] = *settings;
  });
  // The host is null when it has neither scenes nor listed entities, and then "sketchup" is left
  // out.
  if (json host = SummarizeHost(world); !host.is_null()) document["sketchup"] = std::move(host);
  return document;
}

bool PrintScene(const world::World& world) {
  // Names from files can be any bytes.
  constexpr auto kReplaceInvalidText = nlohmann::json::error_handler_t::replace;
  // With its default error handler, dump throws on text that isn't valid UTF-8. The flush of endl
  // makes a failed write show in the stream's state before it is read below.
  std::cout << SummarizeScene(world).dump(2, ' ', false, kReplaceInvalidText) << std::endl;
  return std::cout.good();
}

}  // namespace application
