/*
 * Edits a copy of the application settings in a modal dialog. Draw makes the copy when the popup
 * opens, the rows change it in place, and saving writes it back to the context and adds requests
 * to store it and to update the render devices. The interface scale goes another way: it is handed
 * to the shared DpiScale in each frame, and once the popup is found closed it is set from the
 * stored settings, which undoes a change that wasn't saved.
 */
#include "dialogs/settings/SettingsDialog.h"

#include <algorithm>
#include <initializer_list>
#include <string>
#include <utility>

#include "config/AppGlobals.h"
#include "dialogs/Modal.h"
#include "style/Colors.h"
#include "style/DpiScale.h"
#include "widgets/Text.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/rendering/AvailableRenderDevices.h"
#include "world/rendering/RenderRequests.h"

// After imgui.h.
#include <imgui_internal.h>

namespace gui {
namespace {

constexpr char kTitle[] = "Lumentide Settings";
const ImVec2 kSize(540, 640);

template <class DrawControl>
void DrawRow(const char* label, DrawControl draw_control) {
  // The table and many controls have the same fixed id in each row, such as "##Setting" and
  // "##Choice". The label on the id stack keeps them apart, so it must be unique within the
  // dialog.
  ImGui::PushID(label);
  if (ImGui::BeginTable("##Setting", 2, ImGuiTableFlags_SizingStretchProp)) {
    ImGui::TableSetupColumn("Label", ImGuiTableColumnFlags_WidthStretch, 0.48f);
    ImGui::TableSetupColumn("Value", ImGuiTableColumnFlags_WidthStretch, 0.52f);
    ImGui::TableNextColumn();
    DrawLabel(label);
    ImGui::TableNextColumn();
    ImGui::SetNextItemWidth(ImGui::GetContentRegionAvail().x);
    draw_control();
    ImGui::EndTable();
  }
  ImGui::PopID();
}

template <class Value>
struct Choice {
  const char* label;
  Value value;
};

// A stored value that is none of the choices becomes the fallback.
template <class Value>
void DrawChoiceRow(const char* label, Value& value, const std::type_identity_t<Value>& fallback,
                   std::initializer_list<Choice<std::type_identity_t<Value>>> choices) {
  // Searches anew at each call, because `value` may have changed since. The fallback has to be one
  // of the choices, or the label below would be read from the end of the list. type_identity_t
  // leaves the deduction of the type to `value`, so that a literal like "1k" can become a
  // std::string.
  const auto find = [&] { return std::ranges::find(choices, value, &Choice<Value>::value); };
  if (find() == choices.end()) value = fallback;
  DrawRow(label, [&] {
    if (!ImGui::BeginCombo("##Choice", find()->label)) return;
    for (const Choice<Value>& choice : choices) {
      const bool selected = choice.value == value;
      if (ImGui::Selectable(choice.label, selected)) value = choice.value;
      // Opens the list with the present choice in focus.
      if (selected) ImGui::SetItemDefaultFocus();
    }
    ImGui::EndCombo();
  });
}

void DrawAssetLibrary(config::AppSettings& settings) {
  config::PolyHavenSettings& downloads = settings.poly_haven;
  ImGui::SeparatorText("Asset Library");
  DrawRow("Asset author", [&] { ImGui::InputText("##Author", &settings.asset_author_name); });
  DrawChoiceRow("Thumbnail size", settings.asset_thumbnail_size, 1000,
                {{"Small", 1000}, {"Medium", 1001}, {"Large", 1002}});
  DrawChoiceRow("HDRI resolution", downloads.hdri_resolution, "1k",
                {{"1K", "1k"}, {"2K", "2k"}, {"4K", "4k"}, {"8K", "8k"}, {"16K", "16k"}});
  DrawChoiceRow("HDRI format", downloads.hdri_file_format, "exr", {{"EXR", "exr"}, {"HDR", "hdr"}});
  DrawChoiceRow("Texture resolution", downloads.texture_resolution, "1k",
                {{"1K", "1k"}, {"2K", "2k"}, {"4K", "4k"}, {"8K", "8k"}});
  DrawChoiceRow("Texture format", downloads.texture_file_format, "png",
                {{"EXR", "exr"}, {"JPEG", "jpg"}, {"PNG", "png"}});
}

void DrawCpuRendering(config::AppSettings& settings, const engine::RenderDevice& cpu) {
  ImGui::SeparatorText("CPU Rendering");
  ImGui::TextWrapped("%s", cpu.description.c_str());
  DrawRow("Render threads", [&] {
    ImGui::SliderInt("##Threads", &settings.number_of_render_threads, 1, config::AppGlobals::GetNumCpuCores());
  });
}

void DrawGpuRendering(config::AppSettings& settings, const std::set<engine::RenderDevice>& gpus) {
  ImGui::SeparatorText("GPU Rendering");
  if (gpus.empty())
    return DrawWrappedText("No suitable GPU devices found. GPU rendering is disabled.", colors::kWarning);

  // The devices are selected only when the box is switched on. Switching it off leaves the enabled
  // ids as they are.
  if (ImGui::Checkbox("Use GPU Rendering", &settings.use_gpu_rendering) && settings.use_gpu_rendering) {
    world::SelectGpusForRendering(settings, gpus);
  }
  std::set<std::string>& ids = settings.enabled_gpu_device_ids;
  const auto is_enabled = [&](const engine::RenderDevice& gpu) { return ids.contains(gpu.id); };
  for (const engine::RenderDevice& gpu : gpus) {
    bool enabled = is_enabled(gpu);
    // The last enabled GPU can't be switched off while GPU rendering is on. Only devices in the
    // list count: if two ids are enabled and one of them isn't present, the other is the last.
    const bool is_last = enabled && std::ranges::count_if(gpus, is_enabled) == 1;
    ImGui::BeginDisabled(!settings.use_gpu_rendering || is_last);
    // `enabled` is a copy for the checkbox, and the set of ids holds the state. A click removes
    // the id, or adds it if there was nothing to remove.
    if (ImGui::Checkbox(MakeLabel(gpu.description, gpu.id).c_str(), &enabled) && !ids.erase(gpu.id)) ids.insert(gpu.id);
    ImGui::EndDisabled();
  }
}

void ShowScale(world::World& world, float user_scale, bool preview) {
  auto& scale = world.ctx().get<DpiScale>();
  // Compared before the new values are stored. The |= keeps a reload that is already asked for,
  // and the same values in each frame ask for none.
  scale.reload |= user_scale != scale.user_scale || preview != scale.preview;
  scale.user_scale = user_scale;
  scale.preview = preview;
}

}  // namespace

void SettingsDialog::Close() {
  // Level 0 closes the whole stack of popups. The reset after it also empties edited_, so the next
  // Draw returns before the place where it would put the scale back.
  if (ImGui::IsPopupOpen(kTitle)) ImGui::ClosePopupToLevel(0, true);
  *this = {};
}

void SettingsDialog::DrawGeneral(world::World& world) {
  ImGui::SeparatorText("General");
  DrawRow("Interface scale", [&] {
    const auto& scale = world.ctx().get<DpiScale>();
    float user_scale = scale.user_scale;
    // The slider works on the scale in use, and the copy of the settings changes only when the
    // user moves it. A scale in use that differs from the stored one is so not saved by merely
    // opening the dialog.
    if (scale_slider_.Draw(user_scale, scale.content_scale, kSize.x)) edited_->desktop_scale_factor = user_scale;
    // IsItemActive is about the slider just drawn, so the scale counts as a preview for as long as
    // the slider is held.
    ShowScale(world, user_scale, ImGui::IsItemActive());
  });
  ImGui::Checkbox("Send Anonymous Usage Statistics", &edited_->enable_anonymous_usage_data);
}

void SettingsDialog::Draw(world::World& world) {
  auto& context = world.ctx();
  auto& settings = context.get<config::AppSettings>();
  // The request is taken even when another popup is open. It is then dropped and not kept for
  // later.
  if (std::exchange(open_requested_, false) && !ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup)) {
    ImGui::OpenPopup(kTitle);
    edited_ = settings;
  }
  if (!edited_) return;

  // However it was closed, the scale is that of the settings again.
  if (!BeginModal(kTitle, kSize)) {
    // Emptying the copy makes this run once for each closing. Later frames return above.
    edited_.reset();
    return ShowScale(world, GetUsableScale(settings.desktop_scale_factor), false);
  }

  const auto* known_devices = context.find<const world::AvailableRenderDevices>();
  const auto devices = known_devices ? *known_devices : world::AvailableRenderDevices();
  DrawGeneral(world);
  DrawAssetLibrary(*edited_);
  DrawCpuRendering(*edited_, devices.cpu_device);
  DrawGpuRendering(*edited_, devices.gpu_devices);

  BeginModalButtons(2);
  if (DrawPrimaryModalButton("Save changes")) {
    // The next Draw finds the popup closed and sets the scale from these settings, so the saved
    // scale stays.
    settings = *edited_;
    context.emplace<world::SaveAppSettingsRequest>();
    context.emplace<world::UpdateRenderDevicesRequest>();
    ImGui::CloseCurrentPopup();
  }
  if (DrawCancelModalButton()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

}  // namespace gui
