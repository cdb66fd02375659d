/*
 * Shows one error at a time in a modal. The Open methods store the text and set a flag, and Draw
 * opens and draws the popup; a newer error replaces the text of the one before.
 */
#include "dialogs/ImPopups.h"

#include <utility>

#include "dialogs/Modal.h"
#include "widgets/ReadOnlyFields.h"

namespace gui {

void ImPopups::OpenImageLoadErrorPopup(const util::Path& path) {
  title_ = "Image Load Error";
  message_ = fmt::format("The image '{}' could not be loaded.", path);
  address_.clear();
  open_requested_ = true;
}

void ImPopups::OpenRenderSaveError(const util::Path& path) {
  title_ = "Render Save Error";
  message_ = fmt::format("The render could not be saved to '{}'.", path);
  address_.clear();
  open_requested_ = true;
}

void ImPopups::OpenLinkError(const std::string& url) {
  title_ = "Open Link";
  message_ = "No browser could be opened for this page:";
  address_ = url;
  open_requested_ = true;
}

void ImPopups::Draw() {
  // OpenPopup and BeginModal need the same ImGui ID scope, so opening waits until here instead of
  // happening in the caller's.
  if (std::exchange(open_requested_, false)) ImGui::OpenPopup(title_);
  if (!title_ || !BeginModal(title_, {440, 64})) return;

  ImGui::TextWrapped("%s", message_.c_str());
  if (!address_.empty()) {
    ImGui::SetNextItemWidth(-FLT_MIN);
    DrawCopyableText(address_);
  }
  if (DrawCloseModalButton()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

}  // namespace gui
