/*
 * Keeps the last few picks and shows them in a popup. AddPickResult fills the list, Show asks
 * ImGui to open the popup, and Draw has to run in each frame for it to stay visible. The summary
 * reads the newest pick, the table the whole list. Show and Draw must be called from the same
 * ImGui window and ID scope, because ImGui derives the popup's identity from both.
 */
#include "viewport/ImInfoPickDisplay.h"

#include <fmt/format.h>

#include "config/AppGlobals.h"
#include "main_window/PanelRequests.h"
#include "style/DpiScale.h"
#include "style/ImGui.h"
#include "world/World.h"
#include "world/materials/Material.h"

namespace gui {
namespace {

constexpr std::size_t kMaxResults = 5;
constexpr char kPopup[] = "Pixel Info";

template <class Triple>
void DrawCell(const Triple& value) {
  ImGui::TableNextColumn();
  ImGui::Text("[%.4f, %.4f, %.4f]", value.x, value.y, value.z);
}

}  // namespace

ImInfoPickDisplay::ImInfoPickDisplay() : show_details_(!config::AppGlobals::IsReleaseBuild()) {}

void ImInfoPickDisplay::AddPickResult(const world::PickingResult& result) {
  results_.push_back(result);
  // With five results held, a sixth makes the size 6 and the one at index 0, the oldest, goes.
  if (results_.size() > kMaxResults) results_.erase(results_.begin());
}

void ImInfoPickDisplay::Show() { ImGui::OpenPopup(kPopup); }

void ImInfoPickDisplay::Draw(world::World& world) {
  // back() below needs an element. After "Clear Table" nothing is drawn until the next pick
  // arrives.
  if (results_.empty()) return;

  ImGui::PushStyleColor(ImGuiCol_PopupBg, IM_COL32(40, 41, 42, 255));
  const float padding = 4 * world.ctx().get<DpiScale>().GetScale();
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {padding, padding});
  if (ImGui::BeginPopup(kPopup, ImGuiWindowFlags_AlwaysAutoResize)) {
    // DrawDetails can clear the list and leave this reference dangling, so all that reads it must
    // come before that call.
    const world::PickingResult& newest = results_.back();
    ImGui::AlignTextToFramePadding();
    ImGui::Text("Pixel coordinate: (%d, %d)", newest.pixel.x, newest.pixel.y);
    if (newest.hit) {
      DrawMaterial(world, newest.material);
    } else {
      ImGui::SeparatorText("Environment");
      if (ImGui::Button("Select Environment")) world.ctx().emplace<SelectEnvironmentTabRequest>();
    }
    if (show_details_) DrawDetails();
    if (ImGui::Button("Close")) ImGui::CloseCurrentPopup();
    ImGui::EndPopup();
  }
  ImGui::PopStyleVar();
  ImGui::PopStyleColor();
}

void ImInfoPickDisplay::DrawMaterial(world::World& world, util::UUID id) {
  ImGui::SeparatorText("Material");
  const std::optional<world::Entity> material = world.GetByUUID(id);
  // Results are kept across frames, so the material may be gone by now. Then only the heading
  // remains.
  if (!material) return;

  ImGui::TextUnformatted(fmt::format("Material: {}", material->Get<world::EntityName>().name).c_str());
  if (ImGui::Button("Select Material")) world::SelectMaterial(world, id);
}

void ImInfoPickDisplay::DrawDetails() {
  ImGui::SeparatorText("Details");
  if (ImGui::BeginTable("##Details", 6, ImGuiTableFlags_Borders)) {
    for (const char* header : {"Pixel", "P", "Z", "Ng", "Ns", "UV"}) ImGui::TableSetupColumn(header);
    ImGui::TableHeadersRow();
    // Each result fills exactly six cells, one per column, so TableNextColumn wraps into the next
    // row by itself. The oldest is on top.
    for (const world::PickingResult& result : results_) {
      ImGui::TableNextColumn();
      ImGui::Text("[%d, %d]", result.pixel.x, result.pixel.y);
      DrawCell(result.position);
      ImGui::TableNextColumn();
      ImGui::Text("%.4f", result.depth);
      DrawCell(result.geometric_normal);
      DrawCell(result.shading_normal);
      ImGui::TableNextColumn();
      ImGui::Text("[%.4f, %.4f]", result.uv.x, result.uv.y);
    }
    ImGui::EndTable();
  }
  // Only after the loop, which iterates over the same list.
  if (ImGui::Button("Clear Table")) results_.clear();
}

}  // namespace gui
