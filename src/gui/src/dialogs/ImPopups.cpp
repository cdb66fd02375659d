#include "dialogs/ImPopups.h"

#include <utility>

#include "dialogs/Modal.h"

namespace gui {

void ImPopups::OpenImageLoadErrorPopup(const util::Path& path) {
  title_ = "Image Load Error";
  message_ = fmt::format("The image '{}' could not be loaded.", path);
  open_requested_ = true;
}

void ImPopups::OpenRenderSaveError(const util::Path& path) {
  title_ = "Render Save Error";
  message_ = fmt::format("The render could not be saved to '{}'.", path);
  open_requested_ = true;
}

void ImPopups::Draw() {
  if (std::exchange(open_requested_, false)) ImGui::OpenPopup(title_);
  if (!title_ || !BeginModal(title_, {440, 64})) return;

  ImGui::TextWrapped("%s", message_.c_str());
  BeginModalButtons(1);
  if (DrawModalButton("Close")) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

}  // namespace gui
