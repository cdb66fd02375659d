#include "scene_editor/textures/InputButtons.h"

#include <imgui.h>

#include "style/Scaled.h"
#include "widgets/Buttons.h"

namespace gui {

InputButtonsResult DrawInputButtons(const InputButtonsParams& params) {
  constexpr const char* kEdit = "\uE244###Edit";
  InputButtonsResult result{.open = params.open};
  if (params.open ? DrawButton(kEdit, "Hide the settings of this texture.")
                  : DrawFlatButton(kEdit, "Show the settings of this texture.")) {
    result.open = !params.open;
  }
  if (ImGui::BeginPopupContextItem("Menu")) {
    result.open |= ImGui::MenuItem("Edit");
    result.clear = ImGui::MenuItem(params.clear_label);
    ImGui::EndPopup();
  }
  ImGui::SameLine(0, 0);
  result.load = DrawFlatButton("\uE0F6###Load", params.load_tooltip);

  // A closed input shows its value in the rest of the line, if that has room for a slider.
  if (!result.open) {
    SameLineIfFits(Scaled(165));
    ImGui::SetNextItemWidth(-FLT_MIN);
  }
  return result;
}

}  // namespace gui
