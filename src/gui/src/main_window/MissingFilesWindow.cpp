/*
 * Lists the image files that the scene refers to but that are missing on disk, and lets the user
 * choose replacements. Draw first takes the answer of a file dialog and then draws the list, which
 * is built anew from the world in each frame. The member replaced_ links the two: it holds the
 * path for which a dialog is open and is empty otherwise. A chosen file is queued as a
 * replacement, and the list shows the row as loading while its images are on their way.
 */
#include "main_window/MissingFilesWindow.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/FileDialogs.h"
#include "dialogs/Modal.h"
#include "gui/ImageLoadingSystem.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/images/ImageLoadRequest.h"
#include "world/images/MissingImages.h"
#include "world/materials/Material.h"
#include "world/scene/Environment.h"

namespace gui {
namespace {

using world::MissingImageFile;

constexpr char kTitle[] = "Missing Files";

// Something in the scene that shows images.
struct ImageUser {
  std::string name;
  std::vector<util::UUID> image_ids;
};

std::vector<ImageUser> FindImageUsers(const world::World& world) {
  std::vector<ImageUser> users;
  for (const auto [id, environment] : world.view<const world::EnvironmentData>().each()) {
    // Null for the other kinds of environment, which have no image to report.
    const auto* texture = std::get_if<world::TextureEnvironment>(&environment.data);
    if (texture) users.push_back({"Environment (HDRI)", {texture->image_id}});
  }
  for (const entt::entity id : world.view<const world::Material>()) {
    const world::ConstEntity material = world.GetEntity(id);
    const auto* name = material.TryGet<world::EntityName>();
    // Materials without images are added too; ListUsers passes over them because they share no id
    // with a file.
    users.push_back(
        {name && !name->name.empty() ? name->name : "Material", GetMaterialDependencies(world, material).image_ids});
  }
  return users;
}

std::string ListUsers(const std::vector<ImageUser>& users, const MissingImageFile& file) {
  std::string list;
  for (const ImageUser& user : users) {
    // The end iterator means that the two lists have no id in common, so this user doesn't show
    // the file. Those that do are joined to a text such as "Environment (HDRI), Oak".
    if (std::ranges::find_first_of(user.image_ids, file.image_ids) == user.image_ids.end()) continue;
    list += (list.empty() ? "" : ", ") + user.name;
  }
  // Nothing found means that the image is used by something FindImageUsers doesn't look at, so a
  // general name is shown.
  return list.empty() ? "Image texture" : list;
}

bool IsLoading(const world::World& world, const MissingImageFile& file) {
  // One image that is loading or waiting to load is enough, as a file can stand behind several
  // image ids.
  return std::ranges::any_of(file.image_ids, [&](util::UUID id) {
    const auto image = world.GetByUUID(id);
    return image && (image->Has<world::ImageLoadInProgress>() || image->Has<world::ImageLoadRequest>());
  });
}

// Returns whether the user wants to replace the file.
bool DrawFile(const MissingImageFile& file, const std::string& users, bool loading) {
  ImGui::TextUnformatted(file.disk_path.GetFileName().ToString().c_str());
  ImGui::TextWrapped("Missing path: %s", file.disk_path.ToString().c_str());
  // The path in the scene is shown only when it differs from the one looked for on disk, to avoid
  // the same line twice.
  if (file.path != file.disk_path) ImGui::TextWrapped("Reference: %s", file.path.ToString().c_str());
  ImGui::TextWrapped("Used by: %s", users.c_str());

  ImGui::BeginDisabled(loading);
  const bool clicked = ImGui::Button("Browse for replacement...");
  ImGui::EndDisabled();
  if (loading) {
    ImGui::SameLine();
    ImGui::TextDisabled("Loading replacement...");
  }
  ImGui::Separator();
  return clicked;
}

}  // namespace

// Also forgets the place and size of the window, so the next opening uses the defaults in Draw. An
// answer that is still awaited isn't given up: replaced_ keeps its value.
void MissingFilesWindow::Reset() {
  open_ = false;
  ImGui::ClearWindowSettings(kTitle);
}

void MissingFilesWindow::Draw(world::World& world) {
  // erase returns whether the request was there, so one request opens the window once and the user
  // can close it again.
  if (world.ctx().erase<world::ShowMissingFilesRequest>()) open_ = true;
  // Comes before the check of open_, so that a file chosen after this window was closed is still
  // used.
  TakeReplacement(world);
  if (!open_) return;

  const ImVec2 room = ImGui::GetMainViewport()->WorkSize;
  // Applies when no place is remembered, so the user can move and resize the window afterwards.
  ImGui::SetNextWindowPos(ImGui::GetMainViewport()->GetCenter(), ImGuiCond_FirstUseEver, {0.5f, 0.5f});
  ImGui::SetNextWindowSize({std::min(Scaled(680), 0.95f * room.x), std::min(Scaled(380), 0.9f * room.y)},
                           ImGuiCond_FirstUseEver);
  if (BeginDialogWindow(kTitle, open_)) DrawList(world);
  ImGui::End();
}

void MissingFilesWindow::TakeReplacement(world::World& world) {
  if (!replaced_) return;

  const DialogResult result = DrawDialog(DialogType::kOpenAnyFile);
  if (result.state == DialogState::kPending) return;
  // Cleared for every final answer, which enables the browse buttons to open a dialog again. A
  // state without a branch below, such as a cancelled dialog, ends here without a message.
  const util::Path missing = *std::exchange(replaced_, std::nullopt);
  if (result.state == DialogState::kBusy) {
    DisplayNotification(world,
                        {world::NotificationSeverity::kWarning, "Close the other file dialog and try again.", {}});
  } else if (result.state == DialogState::kOk) {
    if (!result.paths.front().ExistsAsFile()) {
      return DisplayErrorNotification(world, "The selected replacement file could not be found.");
    }
    QueueMissingImageFileReplacement(world, missing, result.paths.front());
  }
}

void MissingFilesWindow::DrawList(const world::World& world) {
  const std::vector<MissingImageFile> files = world::GetMissingImageFiles(world);
  if (files.empty()) return ImGui::TextUnformatted("All external image files in this scene are available.");

  ImGui::Text("%zu missing image %s", files.size(), files.size() == 1 ? "file" : "files");
  ImGui::TextWrapped("Choose a replacement for each file. All scene references to that file will update.");
  ImGui::Separator();
  const std::vector<ImageUser> users = FindImageUsers(world);
  for (int i = 0; i < static_cast<int>(files.size()); ++i) {
    const MissingImageFile& file = files[static_cast<std::size_t>(i)];
    // The buttons of all rows have the same label, and ImGui tells them apart by this id.
    ImGui::PushID(i);
    // The answer of a dialog that is open belongs to the file that it was opened for.
    if (DrawFile(file, ListUsers(users, file), IsLoading(world, file)) && !replaced_) {
      const util::Path folder = file.disk_path.GetParent();
      // A missing file often lies in a folder that is gone as well; then no starting folder is
      // passed.
      OpenDialog(DialogType::kOpenAnyFile, folder.ExistsAsDirectory() ? std::optional(folder) : std::nullopt);
      replaced_ = file.disk_path;
    }
    ImGui::PopID();
  }
}

}  // namespace gui
