/*
 * Shows the modal with the version, the system and a table of the libraries with links to their
 * projects and licenses. OpenAboutDialog only marks the popup as open, and DrawAboutDialog draws
 * it in the frames that follow until it is closed.
 */
#include "dialogs/AboutDialog.h"

#include <algorithm>

#include "config/AppGlobals.h"
#include "dialogs/Credits.h"
#include "dialogs/Modal.h"
#include "style/Scaled.h"

namespace gui {
namespace {

// Serves both to open the popup and to draw it. ImGui finds a popup by this text, so both must use
// the same.
constexpr char kTitle[] = "About Lumentide";

void DrawPicture(thumbnails::ImTextureCache& textures) {
  constexpr char kPicture[] = "resources/icons/about.png";
  const auto picture = textures.GetResource(kPicture);
  if (!picture) return;

  // It has two pixels for each of scale 1.
  const auto [width, height] = picture->GetSize();
  ImGui::Image(picture->GetImTextureId(), Scaled(static_cast<float>(width) / 2, static_cast<float>(height) / 2));
}

void DrawCredits() {
  constexpr ImGuiTableFlags kFlags = ImGuiTableFlags_Resizable | ImGuiTableFlags_RowBg | ImGuiTableFlags_BordersOuterH |
                                     ImGuiTableFlags_BordersV | ImGuiTableFlags_SizingStretchSame |
                                     ImGuiTableFlags_ScrollY;
  // Fills the height that is left, but takes at least eight lines, so the table stays readable in
  // a low dialog.
  const float height = std::max(8 * ImGui::GetTextLineHeightWithSpacing(), ImGui::GetContentRegionAvail().y);
  if (!ImGui::BeginTable("OSS Credits", 2, kFlags, {0, height})) return;
  // Keeps the header row in place while the credits scroll.
  ImGui::TableSetupScrollFreeze(0, 1);
  ImGui::TableSetupColumn("Name");
  ImGui::TableSetupColumn("License");
  ImGui::TableHeadersRow();
  for (const Credit& credit : kCredits) {
    ImGui::TableNextColumn();
    ImGui::TextLinkOpenURL(credit.name, credit.project_url);
    ImGui::TableNextColumn();
    ImGui::TextLinkOpenURL(credit.license, credit.license_url);
  }
  ImGui::EndTable();
}

}  // namespace

void OpenAboutDialog() { ImGui::OpenPopup(kTitle, ImGuiPopupFlags_NoOpenOverExistingPopup); }

void DrawAboutDialog(thumbnails::ImTextureCache& textures, const config::HostAppDescriptor* host) {
  using config::AppGlobals;
  if (!BeginModal(kTitle, {500, 500})) return;

  DrawPicture(textures);
  ImGui::Text("Lumentide Version %s", AppGlobals::GetVersionString().c_str());
  ImGui::Text("Build Time: %s", config::GetBuildTime().c_str());
  if (host) ImGui::Text("%s %s", host->GetAppName().c_str(), host->GetVersionString().c_str());
  ImGui::TextWrapped("%s", AppGlobals::GetSystemInfo().c_str());
  ImGui::TextWrapped("%s", AppGlobals::GetOsInfo().c_str());
  ImGui::Separator();
  ImGui::TextWrapped("Lumentide is proudly powered by open-source software libraries.");
  DrawCredits();

  // Also closes the content area and the colours that BeginModal left open, so it has to run
  // before EndPopup in each frame that got past BeginModal.
  if (DrawCloseModalButton()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

}  // namespace gui
