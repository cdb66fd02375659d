/*
 * Asks in a modal dialog before materials are deleted. The question is a value in the world's
 * context: AskToDeleteMaterials puts it there, and DrawDeletionQuestion opens the popup once,
 * draws it in each frame and removes the value after the popup has closed. Agreeing just leaves a
 * request.
 */
#include "asset_manager/DeletionQuestion.h"

#include <algorithm>
#include <utility>

#include "assetlibrary/AssetRequests.h"
#include "dialogs/Modal.h"
#include "world/World.h"

namespace gui {
namespace {

constexpr const char* kTitle = "Delete Materials";

// Context value.
struct DeletionQuestion {
  asslib::AssetSet materials;
  // Puts off OpenPopup to DrawDeletionQuestion. A popup's ID depends on where it is opened, and
  // the question may be asked inside another popup.
  bool is_new = true;
};

}  // namespace

void AskToDeleteMaterials(world::World& world, const asslib::AssetSet& materials) {
  if (!materials.empty()) world.ctx().insert_or_assign(DeletionQuestion{materials});
}

void DrawDeletionQuestion(world::World& world) {
  auto* question = world.ctx().find<DeletionQuestion>();
  if (!question) return;
  if (std::exchange(question->is_new, false)) ImGui::OpenPopup(kTitle);
  // Three materials make a height of 50 + 72 = 122. From ten on it stays at 290.
  const float rows = static_cast<float>(std::min<std::size_t>(question->materials.size(), 10));
  if (!BeginModal(kTitle, {440, 50 + 24 * rows})) {
    world.ctx().erase<DeletionQuestion>();
    return;
  }

  ImGui::TextWrapped("Delete from your library and from the disk?");
  ImGui::Spacing();
  for (const asslib::AssetPtr& material : question->materials) ImGui::BulletText("%s", material->GetName().c_str());

  BeginModalButtons(2);
  const bool agreed = DrawPrimaryModalButton("Delete");
  if (agreed) world.ctx().emplace<asslib::DeleteSelectedMaterialsRequest>(question->materials);
  if (DrawCancelModalButton() || agreed) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

}  // namespace gui
