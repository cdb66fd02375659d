/*
 * Draws the scene editor window from kPages, which ties each section to its label, icon and draw
 * function. Each frame, it gathers a context that tells which sections are on offer, lets tab
 * requests and the visibility rules correct the stored section, and draws the icons and then the
 * page. The icons write to that same stored section, so a click shows its page in the same frame.
 */
#include "scene_editor/SceneEditor.h"

#include <algorithm>
#include <array>

#include "config/AppGlobals.h"
#include "scene_editor/Pages.h"
#include "scene_editor/ScrollRegion.h"
#include "scene_editor/Sections.h"
#include "style/ImGui.h"
#include "widgets/Buttons.h"
#include "world/World.h"
#include "world/scatter/Scatter.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpModel.h"

namespace gui {
namespace {

struct Page {
  SceneEditorSection section;
  const char* label;
  const char* icon_path;
  void (*draw)(world::World&);
};

using enum SceneEditorSection;

// The order here is the order of the icons. A section without an entry gets neither an icon nor a
// page.
constexpr auto kPages = std::to_array<Page>({
    {kCamera, "Camera", "resources/icons/navigation/camera.png", DrawCameraEditor},
    {kEnvironment, "Environment", "resources/icons/navigation/environment.png", DrawEnvironmentEditor},
    {kGeometry, "Geometry", "resources/icons/navigation/geometry.png", DrawGeometryEditor},
    {kSketchUp, "SketchUp", "resources/icons/navigation/sketchup.png", DrawSketchUpViewer},
    {kLights, "Lights", "resources/icons/navigation/lights.png", DrawLightEditor},
    {kMaterials, "Materials", "resources/icons/navigation/materials.png", DrawMaterialEditor},
    {kScatter, "Scatter", "resources/icons/navigation/scatter.png", DrawScatterEditor},
    {kRender, "Render", "resources/icons/navigation/render.png", DrawRenderMethodEditor},
    {kPostProcessing, "Post Processing", "resources/icons/navigation/post_processing.png", DrawPostProcessEditor},
});

// Scatter is available with a SketchUp model, and also without one as long as the world has a
// Scatter.
SceneEditorContext GetContext(const world::World& world) {
  return {
      .internal_build = config::AppGlobals::IsInternalBuild(),
      .has_lights = !world.view<const world::Light>().empty(),
      .scatter_available = world.ctx().contains<world::SketchUpModel>() || !world.view<const world::Scatter>().empty()};
}

void DrawNavigation(world::World& world, const SceneEditorContext& context, SceneEditorSection& selected) {
  const float side = 2.5f * ImGui::GetFontSize();
  // Leaves room for a scroll bar beside the icons, so they keep their full width when it appears.
  if (ImGui::BeginChild("##SceneNavigation", {side + ImGui::GetStyle().ScrollbarSize, 0})) {
    for (const Page& page : kPages) {
      if (!IsSectionVisible(page.section, context)) continue;
      if (DrawIconButton(world, page.label, page.icon_path, page.label, selected == page.section, {side, side})) {
        selected = page.section;
      }
    }
  }
  // ImGui needs EndChild even if BeginChild returned false. The same goes for Begin and End below.
  ImGui::EndChild();
}

void DrawPage(world::World& world, const Page& page) {
  const ScrollRegion region(page.label);
  if (!region) return;
  ImGui::SeparatorText(page.label);
  page.draw(world);
}

}  // namespace

void DrawSceneEditor(world::World& world, ImGuiWindowFlags flags) {
  if (ImGui::Begin("Scene Editor", nullptr,
                   flags | ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse)) {
    const SceneEditorContext context = GetContext(world);
    // Has to come before the selection is fetched below, as it creates the SceneEditorSelection on
    // the first frame.
    UpdateSceneEditorSelection(world, context);
    SceneEditorSection& selected = world.ctx().get<SceneEditorSelection>().section;
    DrawNavigation(world, context, selected);
    ImGui::SameLine(0, 0);
    const auto page = std::ranges::find(kPages, selected, &Page::section);
    if (page != kPages.end()) DrawPage(world, *page);
  }
  ImGui::End();
}

}  // namespace gui
