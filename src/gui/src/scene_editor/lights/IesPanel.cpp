/*
 * Draws the light pattern section of a spot light: a gallery of built-in IES profiles, the import
 * of a custom one, and a preview. A built-in profile reaches the light through Choose, which also
 * repeats the change on the other edited lights and clears an old import error. An import is only
 * begun here; its errors are read back from IesLightEditorState under the UUID of the displayed
 * light. The preview just shows the state and thumbnail components found on that light.
 */
#include "scene_editor/lights/IesPanel.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <cmath>

#include "resources/IesProfileCatalog.h"
#include "scene_editor/CaptureSubject.h"
#include "scene_editor/lights/IesProfiles.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "thumbnails/ImTextureCache.h"
#include "thumbnails/Thumbnail.h"
#include "widgets/Buttons.h"
#include "widgets/Text.h"
#include "world/World.h"

namespace gui {
namespace {

using world::IesLightPreviewStatus;

void Choose(LightPage& page, world::SpotLight& spot, const world::IesProfile& profile) {
  SelectIesProfile(spot, profile);
  // The lambda holds its own copy of the profile, so it does not depend on how long the caller's
  // reference lasts.
  page.edit.Repeat<world::SpotLight>([profile](world::SpotLight& other) { SelectIesProfile(other, profile); });
  // In the context, emplace returns the state that is already there and creates one only if it is
  // missing. Erasing a UUID without an error does nothing.
  page.world.ctx().emplace<IesLightEditorState>().import_errors.erase(page.displayed.Get<util::UUID>());
}

// Text of 40 by 14 pixels around (100, 50) starts at (80, 43). The end pointer is passed along
// because a string_view need not end in a null.
void DrawCenteredText(const ImVec2& center, ImU32 color, std::string_view text) {
  const char* end = text.data() + text.size();
  const ImVec2 size = ImGui::CalcTextSize(text.data(), end);
  ImGui::GetWindowDrawList()->AddText({center.x - size.x / 2, center.y - size.y / 2}, color, text.data(), end);
}

// A tick in the upper right corner of the last item.
void DrawBadge() {
  // With a radius of 11 and a centre 15 from both edges, the circle stays 4 units inside the
  // corner. As the place comes from the last item, this must be called before another item is
  // submitted.
  const ImVec2 center(ImGui::GetItemRectMax().x - Scaled(15), ImGui::GetItemRectMin().y + Scaled(15));
  ImGui::GetWindowDrawList()->AddCircleFilled(center, Scaled(11), colors::kAccent);
  DrawCenteredText(center, colors::kTextOnAccent, "\uE06D");
}

// Returns whether it was clicked.
bool DrawTile(world::World& world, const resources::BuiltinIesProfile& entry, bool selected, float width) {
  // The tiles share the labels "##Thumbnail" and "Preview", so without this scope their clicks
  // would be mixed up.
  const ScopedId id(entry.id.c_str());
  const float margin = Scaled(4);
  // ImageButton adds the padding around the picture. At a scale of 1, a width of 100 leaves 92 for
  // the picture and 4 on each side. The lower limit keeps the size positive in a very narrow
  // panel.
  const float side = std::clamp(width - 2 * margin, 1.0f, Scaled(112));
  const auto picture = world.ctx().get<thumbnails::ImTextureCache>().GetResource(entry.thumbnail_resource);
  bool clicked = false;
  {
    const ScopedStyle padding(ImGuiStyleVar_FramePadding, {margin, margin});
    const ScopedStyle border(ImGuiStyleVar_FrameBorderSize, selected ? Scaled(2) : 0);
    const ScopedColors accent{{ImGuiCol_Border, colors::kAccent}};
    clicked = picture ? ImGui::ImageButton("##Thumbnail", picture->GetImTextureId(), {side, side})
                      : ImGui::Button("Preview", {side, side});
  }
  // The badge and the tooltip refer to the last item, so both have to come before the name is
  // drawn.
  if (selected) DrawBadge();
  SetTooltipIfAny(entry.description.c_str());
  DrawWrappedText(entry.profile.display_name);
  return clicked;
}

void DrawGallery(LightPage& page, world::SpotLight& spot) {
  const float room = ImGui::GetContentRegionAvail().x;
  const int columns = room >= Scaled(300) ? 3 : 2;
  // One width for all: those of the columns differ by a pixel.
  const float gap = 2 * ImGui::GetStyle().CellPadding.x;
  // There is one gap fewer than there are columns, hence the gap added to the room. With room 308,
  // gap 8 and three columns this gives floor(316 / 3 - 8) = 97, and 3 * 97 + 2 * 8 = 307 fits.
  const float width = std::floor((room + gap) / static_cast<float>(columns) - gap);
  if (!ImGui::BeginTable("##IesProfileGallery", columns, ImGuiTableFlags_SizingStretchSame | ImGuiTableFlags_NoClip)) {
    return;
  }
  for (const resources::BuiltinIesProfile& entry : resources::GetBuiltinIesProfileCatalog()) {
    ImGui::TableNextColumn();
    // A custom profile has no builtin_id and so matches no tile.
    const bool selected = spot.ies_profile && spot.ies_profile->builtin_id == entry.id;
    if (DrawTile(page.world, entry, selected, width)) Choose(page, spot, entry.profile);
  }
  ImGui::EndTable();
}

// Downloads are often named by a hash, which tells the user nothing.
const char* GetTitle(const std::string& file_name, float max_width) {
  // Without a dot, rfind gives npos and the whole name is taken.
  const std::string stem = file_name.substr(0, file_name.rfind('.'));
  // Only long names count as a hash: "deadbeef.ies" has 8 hex digits and is shown, while 32 such
  // digits give the general title. The unsigned char matters because isxdigit is undefined for
  // negative values.
  const bool is_hash = stem.size() >= 24 && std::ranges::all_of(stem, [](unsigned char c) { return std::isxdigit(c); });
  const bool fits = ImGui::CalcTextSize(file_name.c_str()).x <= max_width;
  // The result may point into file_name, so the caller must keep that string alive while using it.
  return file_name.empty() || is_hash || !fits ? "Custom IES profile" : file_name.c_str();
}

// Needs a light that has a profile, which DrawImport checks before the call.
void DrawCustomProfile(LightPage& page, world::SpotLight& spot) {
  {
    const Card card({.background = colors::kSection, .border = colors::kAccent, .border_size = Scaled(2)});
    // Refers into the profile that Remove replaces, so it must not be read after that button was
    // handled.
    const std::string& name = spot.ies_profile->display_name;
    ImGui::TextUnformatted("\uE0C2");
    ImGui::SameLine();
    ImGui::TextUnformatted(GetTitle(name, ImGui::GetContentRegionAvail().x - Scaled(30)));
    ImGui::SetItemTooltip("Source file: %s", name.c_str());
    DrawWrappedText("Imported photometric profile", ImGui::GetColorU32(ImGuiCol_TextDisabled));

    constexpr const char* kReplace = "\uE3DE  Replace...";
    const float room = ImGui::GetContentRegionAvail().x;
    const float half = (room - ImGui::GetStyle().ItemSpacing.x) / 2;
    // With room 208 and spacing 8, half is 100: a Replace label that needs more puts the buttons
    // on rows of their own. There the width -FLT_MIN stretches them to the right edge.
    const bool side_by_side = GetButtonWidth(kReplace) <= half;
    const ImVec2 size(side_by_side ? half : -FLT_MIN, 0);
    if (DrawButton(kReplace, "Choose a different .ies file.", true, size)) {
      BeginIesProfileImport(page.world, page.displayed, page.targets);
    }
    if (side_by_side) ImGui::SameLine();
    if (DrawButton("\uE18C  Remove", "Remove the custom profile and use Medium Spot.", true, size)) {
      Choose(page, spot, resources::GetDefaultBuiltinIesProfile().profile);
    }
  }
  // Drawn after the inner block has ended and the card with it, so that it does not land on the
  // Remove button.
  DrawBadge();
}

void DrawImport(LightPage& page, world::SpotLight& spot) {
  // A profile without a builtin_id is an imported one. A light with a built-in profile, or with
  // none, gets the import button instead.
  if (spot.ies_profile && !spot.ies_profile->builtin_id) {
    DrawCustomProfile(page, spot);
  } else if (DrawButton("\uE32A  Import custom IES...", "Choose an .ies light profile from your computer.", true,
                        {-FLT_MIN, 0})) {
    BeginIesProfileImport(page.world, page.displayed, page.targets);
  }

  const auto& errors = page.world.ctx().emplace<IesLightEditorState>().import_errors;
  const auto error = errors.find(page.displayed.Get<util::UUID>());
  if (error != errors.end()) DrawWrappedText(error->second, colors::kError);
}

void DrawPreview(world::ConstEntity light) {
  const auto* state = light.TryGet<world::IesLightPreviewState>();
  // A light without a preview state counts as ready. The failed status can therefore only come
  // from an existing state, which is why its error is read without a check below.
  const IesLightPreviewStatus status = state ? state->status : IesLightPreviewStatus::kReady;
  const bool updating = status == IesLightPreviewStatus::kPending || status == IesLightPreviewStatus::kRendering;
  const auto* thumbnail = light.TryGet<thumbnails::Thumbnail>();

  DrawLabel("Preview");
  const float room = ImGui::GetContentRegionAvail().x;
  const float side = std::min(room, Scaled(320));
  ImGui::SetCursorPosX(ImGui::GetCursorPosX() + std::floor((room - side) / 2));
  // Drawing on the canvas does not move the layout on, so the dummy reserves the square and
  // supplies its corners.
  ImGui::Dummy({side, side});
  const ImVec2 from = ImGui::GetItemRectMin();
  const ImVec2 to = ImGui::GetItemRectMax();
  const ImVec2 center(from.x + side / 2, from.y + side / 2);
  const float rounding = Scaled(4);
  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  if (thumbnail && thumbnail->texture) {
    canvas.AddImageRounded(thumbnail->texture->GetImTextureId(), from, to, {0, 0}, {1, 1}, IM_COL32_WHITE, rounding);
  } else {
    canvas.AddRectFilled(from, to, ImGui::GetColorU32(ImGuiCol_FrameBg), rounding);
    canvas.AddRect(from, to, ImGui::GetColorU32(ImGuiCol_Border), rounding);
    // Left out while updating, because the status message goes to the same centre.
    if (!updating) DrawCenteredText(center, colors::kSecondaryText, "Preview will appear here");
  }
  if (updating) {
    // A darkening layer over the last picture, which stays visible until a new one replaces it.
    canvas.AddRectFilled(from, to, IM_COL32(0, 0, 0, 155), rounding);
    DrawCenteredText(center, colors::kText, GetIesLightPreviewStatusMessage(status));
  }
  if (status == IesLightPreviewStatus::kFailed) {
    DrawWrappedText(fmt::format("{} {}", GetIesLightPreviewStatusMessage(status), state->error), colors::kError);
  }
}

}  // namespace

// The gallery comes before the import part, so a tile clicked in this frame has already cleared
// the import error and replaced a custom profile when DrawImport looks at them.
void DrawIesPanel(LightPage& page, world::SpotLight& spot) {
  MarkCaptureSubject(page.world);
  DrawLabel("Light Pattern", "Shape of the light beam, based on a photometric (IES) profile.");
  DrawGallery(page, spot);
  DrawImport(page, spot);
  page.layout.AddSpacing();
  DrawPreview(page.displayed);
}

// Returns views of string literals, which stay valid. The ready status gives an empty view, and
// the text for a failure ends in a colon because DrawPreview appends the error.
std::string_view GetIesLightPreviewStatusMessage(IesLightPreviewStatus status) {
  switch (status) {
    case IesLightPreviewStatus::kPending:
    case IesLightPreviewStatus::kRendering:
      return "Updating preview...";
    case IesLightPreviewStatus::kFailed:
      return "Preview failed:";
    case IesLightPreviewStatus::kReady:
      break;
  }
  return {};
}

}  // namespace gui
