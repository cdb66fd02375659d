/*
 * Draws the SketchUp page as a column of collapsible blocks, from a table of titles and draw
 * functions whose order is the order on the page.
 */
#include "scene_editor/Pages.h"
#include "scene_editor/ScrollRegion.h"
#include "scene_editor/inspectors/SketchUpBlocks.h"
#include "style/Scopes.h"
#include "world/World.h"

namespace gui {

void DrawSketchUpViewer(world::World& world) {
  struct Block {
    const char* title;
    void (*draw)(world::World&);
  };
  constexpr Block kBlocks[] = {
      {"Model", DrawModelBlock},
      {"SketchUp View", DrawViewBlock},
      {"SketchUp Shadows", DrawShadowsBlock},
      {"Scenes", DrawScenesBlock},
      {"Component Definitions", DrawDefinitionsBlock},
      {"Component Instances / Groups", DrawInstancesBlock},
      {"Layers", DrawLayersBlock},
      {"Environments", DrawEnvironmentsBlock},
      {"Materials", DrawMaterialsBlock},
      {"Skatter", DrawSkatterBlock},
      {"Object Tree", DrawObjectTreeBlock},
  };

  const ScrollRegion page("SketchUp Viewer");
  if (!page) return;
  // DrawEnvironmentsBlock and DrawMaterialsBlock fetch the selection with get, which needs it to
  // exist, so it is created before a block runs.
  world.ctx().emplace<SketchUpInspectorSelection>();
  for (const Block& block : kBlocks) {
    // Keeps widgets with equal names in different blocks apart.
    const ScopedId id(block.title);
    if (ImGui::CollapsingHeader(block.title)) block.draw(world);
  }
}

}  // namespace gui
