/*
 * Draws a table of the entities that have both a UUID and a name, and a second window with an
 * editor that fits the chosen one. The Edit button of a row stores the entity's UUID, which is
 * looked up again in each frame, so no entity handle is kept between frames. The second window
 * lives as long as that UUID is set.
 */
#include "debug/EntityExplorer.h"

#include <string>
#include <vector>

#include "scene_editor/Pages.h"
#include "scene_editor/textures/ImageBlock.h"
#include "scene_editor/textures/TextureEditor.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "style/Scopes.h"
#include "widgets/ReadOnlyFields.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/materials/Texture.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"

namespace gui {
namespace {

// Returns whether the user wants to edit it.
bool DrawRow(world::ConstEntity entity) {
  // The Edit buttons share one label, so each row needs an ID scope of its own to tell them apart.
  const ScopedId id(entity.Get<util::UUID>());
  ImGui::TableNextColumn();
  ImGui::AlignTextToFramePadding();
  ImGui::Text("%u", static_cast<unsigned>(entity.GetId()));
  ImGui::TableNextColumn();
  ImGui::TextUnformatted(entity.Get<world::EntityName>().name.c_str());
  ImGui::TableNextColumn();
  ImGui::SetNextItemWidth(-FLT_MIN);
  DrawCopyableId(entity.Get<util::UUID>());
  ImGui::TableNextColumn();
  return ImGui::Button("Edit");
}

// The first component that matches decides, so an entity with several of them gets one editor.
// Without a match the window stays empty.
void DrawFittingEditor(world::World& world, world::Entity entity) {
  if (entity.Has<world::Camera>()) {
    DrawCameraEditor(world);
  } else if (entity.Has<world::EnvironmentData>()) {
    DrawEnvironmentEditor(world);
  } else if (entity.Has<world::ImageData>()) {
    bool reload = false;
    bool new_image = false;
    DrawImage(world, entity, reload, new_image);
  } else if (entity.Has<world::Texture>()) {
    DrawTextureEditor({"Texture", world, entity});
  }
}

}  // namespace

void EntityExplorer::Draw(world::World& world, bool& open) {
  ImGui::SetNextWindowSize(Scaled(620, 480), ImGuiCond_FirstUseEver);
  if (ImGui::Begin("Entity Explorer", &open)) {
    if (ImGui::IsWindowAppearing()) {
      ImGui::SetKeyboardFocusHere();
      filter_.Clear();
    }
    ImGui::SetNextItemShortcut(ImGuiKeyModFlags_Ctrl, world::input::Key::kF);
    filter_.Draw("UUID", -Scaled(44));
    DrawList(world);
  }
  ImGui::End();
  // Stands outside the window above, so the editor is drawn even while the list is collapsed.
  if (edited_) DrawEditor(world);
}

void EntityExplorer::DrawList(const world::World& world) {
  if (!ImGui::BeginTable("EntityExplorer", 4, ImGuiTableFlags_RowBg | ImGuiTableFlags_Borders)) return;
  ImGui::TableSetupColumn("#", ImGuiTableColumnFlags_WidthFixed, Scaled(64));
  ImGui::TableSetupColumn("Name");
  ImGui::TableSetupColumn("UUID");
  ImGui::TableSetupColumn("", ImGuiTableColumnFlags_WidthFixed);
  ImGui::TableHeadersRow();

  // The clipper needs the number of rows in advance and reaches them by index, so the filter runs
  // over all entities first.
  std::vector<entt::entity> rows;
  for (const auto [id, uuid, name] : world.view<const util::UUID, const world::EntityName>().each()) {
    // Compares with the UUID in decimal digits: the filter 12 keeps 9123.
    if (filter_.PassFilter(std::to_string(uuid.Value()).c_str())) rows.push_back(id);
  }
  ImGuiListClipper clipper;
  clipper.Begin(static_cast<int>(rows.size()));
  while (clipper.Step()) {
    for (int i = clipper.DisplayStart; i < clipper.DisplayEnd; ++i) {
      const world::ConstEntity entity = world.GetEntity(rows[static_cast<std::size_t>(i)]);
      if (DrawRow(entity)) edited_ = entity.Get<util::UUID>();
    }
  }
  ImGui::EndTable();
}

void EntityExplorer::DrawEditor(world::World& world) {
  bool open = true;
  // The pivot puts the middle of the window's left edge at the centre of the viewport.
  ImGui::SetNextWindowPos(ImGui::GetMainViewport()->GetCenter(), ImGuiCond_FirstUseEver, {0, 0.5f});
  ImGui::SetNextWindowSizeConstraints(Scaled(400, 300), {FLT_MAX, FLT_MAX});
  if (ImGui::Begin("Entity Editor", &open)) {
    if (const auto entity = world.GetByUUID(*edited_)) DrawFittingEditor(world, *entity);
  }
  ImGui::End();
  // Comes last because DrawFittingEditor's lookup above still reads the UUID in this frame.
  if (!open) edited_.reset();
}

}  // namespace gui
