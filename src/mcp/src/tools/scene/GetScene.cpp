/*
 * Collects the state of the scene into one JSON object, with a section from each helper and a
 * summary of each material and light. It only reads the world and takes no arguments. During
 * loading it answers either with a short note or with the full scene marked as loading, depending
 * on whether there is a camera yet.
 */
#include "config/HostAppDescriptor.h"
#include "tools/SceneJson.h"
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/lights/LightJson.h"
#include "tools/materials/MaterialJson.h"
#include "tools/render/RenderStatus.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/materials/Material.h"
#include "world/scene/Camera.h"

namespace mcp {
namespace {

ToolOutcome GetScene(const world::World& world, const json&) {
  const auto loading = GetLoadingFile(world);
  // The camera serves as the sign that there is something to describe. Without one the answer ends
  // here, before GetCamera and the other sections are asked.
  if (loading && !world::FindNewest<world::Camera>(world)) {
    return ToolResult::Json(
        {{"loading", *loading}, {"note", "The scene is still loading, call get_scene again in a few seconds."}});
  }

  json scene = {{"render", GetRenderStatus(world)},
                {"camera", GetCamera(world)},
                {"render_settings", GetRenderSettings(world)},
                {"environment", GetEnvironment(world)},
                {"post_processing", GetPostProcessing(world)},
                {"materials", json::array()},
                {"lights", json::array()}};

  // Reached when a file is loading while a camera exists, so the reader can tell that the lists
  // may still change.
  if (loading) scene["loading"] = *loading;
  // Without a descriptor in the context, "app" is left out.
  if (const auto* app = world.ctx().find<config::HostAppDescriptor>()) {
    // Any type other than SketchUp is reported as Standalone.
    const bool is_sketchup = app->GetType() == config::HostAppDescriptor::Type::kSketchUp;
    scene["app"] = {{"host", is_sketchup ? "SketchUp" : "Standalone"},
                    {"name", app->GetAppName()},
                    {"version", app->GetVersionString()}};
  }
  for (const auto id : world.view<const world::Material>()) {
    scene["materials"].push_back(SummarizeMaterial(world.GetEntity(id)));
  }
  for (const auto id : world.view<const world::Light>()) {
    json light = SummarizeLight(world.GetEntity(id));
    // Set here on top of the summary, so a light that is switched off is still listed and can be
    // recognised.
    light["enabled"] = world.get<world::Light>(id).enabled;
    scene["lights"].push_back(std::move(light));
  }
  return ToolResult::Json(scene);
}

}  // namespace

Tool MakeGetSceneTool() {
  return {
      .name = "get_scene",
      .title = "Get Scene",
      .description =
          "Returns an overview of the scene in Lumentide as JSON: the host app (SketchUp or the standalone app), the "
          "render status, the camera, the render settings, the environment, the post processing settings, and the ids, "
          "names and types of all materials and lights. Call this first.",
      .input_schema = MakeObjectSchema(json::object()),
      .read_only = true,
      .progress_label = "reading the scene",
      .handler = GetScene,
  };
}

}  // namespace mcp
