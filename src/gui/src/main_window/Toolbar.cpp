/*
 * Draws the row of icon buttons under the menu bar and turns clicks into changes of the world.
 * Pause, resume and zoom leave request tags in the context, the pick and panel buttons switch
 * state there, and denoising and auto exposure are edited in their entities' components. Strip
 * computes the button size, margin and spacing from the window and the style. DrawToolbar uses
 * them for the window's height before it opens the window, and DrawButtons then fills one row from
 * the left and places the last group by its distance from the right edge.
 */
#include "main_window/Toolbar.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "dialogs/FileDialogs.h"
#include "main_window/PanelRequests.h"
#include "main_window/Toggles.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "widgets/Buttons.h"
#include "window/OpenLink.h"
#include "world/Find.h"
#include "world/app/ViewportCamera.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderRequests.h"

namespace gui {
namespace {

using world::PickMode;
using world::RenderState;

// The arguments of one Strip::Add call. It stays an aggregate so that callers can list the first
// fields and leave the rest at their defaults, which make a plain button that can be clicked.
struct Button {
  const char* id;
  const char* icon;  // below resources/icons
  const char* tooltip;
  bool selected = false;
  bool enabled = true;
};

// Puts buttons side by side, in groups.
class Strip {
 public:
  explicit Strip(world::World& world) : world_(world) {}

  // Smaller where a narrow window meets a large scale, so that no button lies over another.
  float GetButtonSize() const {
    // Counts what DrawButtons adds when both picture entities exist: save, pause, three pick,
    // three zoom, three picture, two panel buttons and help. Another button has to be counted here
    // too, or a narrow window gets too little room.
    constexpr float kButtons = 14;
    constexpr float kGaps = 130;  // pixels at scale 1, all together
    const float room = ImGui::GetMainViewport()->Size.x - Scaled(kGaps);
    // At scale 1, a window 550 wide leaves 420 for the buttons, so each is 30. From 634 on they
    // stay at 36, and below 354 at 16. Rounding down keeps them on whole pixels without using more
    // than the room.
    return std::floor(std::clamp(room / kButtons, Scaled(16), Scaled(36)));
  }
  // DrawToolbar adds this above and below the buttons and DrawButtons starts the row at it, so the
  // row is centered only while both take it from here.
  float GetMargin() const { return std::floor(ImGui::GetStyle().FramePadding.y + Scaled(4)); }
  float GetSpacing() const { return std::max(Scaled(2), ImGui::GetStyle().FramePadding.x / 2); }

  // Returns whether it was clicked.
  bool Add(const Button& button) {
    ImGui::BeginDisabled(!button.enabled);
    const std::string icon = std::string("resources/icons/") + button.icon;
    const bool clicked = DrawIconButton(world_, button.id, icon.c_str(), button.tooltip, button.selected,
                                        {GetButtonSize(), GetButtonSize()});
    ImGui::EndDisabled();
    // Leaves the cursor on the same row for whatever comes next. A further SameLine measures from
    // the button again, so it replaces this gap and doesn't add to it.
    ImGui::SameLine(0, GetSpacing());
    return clicked;
  }

  void AddSeparator(float spacing_after = Scaled(10)) const {
    ImGui::SameLine(0, Scaled(10));
    const float x = std::floor(ImGui::GetCursorScreenPos().x);
    const float top = ImGui::GetCursorScreenPos().y;
    ImGui::GetWindowDrawList()->AddLine({x, top + Scaled(4)}, {x, top + GetButtonSize() - Scaled(4)},
                                        IM_COL32(59, 62, 65, 255), std::ceil(Scaled(0.6f)));
    // Measured from the last button, not from the line, because drawing into the draw list doesn't
    // move the cursor. At scale 1 the line lies 10 pixels after the button, and the next button
    // follows 20 pixels after it by default.
    ImGui::SameLine(0, Scaled(10) + spacing_after);
  }

 private:
  world::World& world_;
};

// Both buttons share one place in the row. Resume appears only while paused. In the other states
// the pause button is there, but it can be clicked only while rendering, so the row doesn't shift.
void DrawPauseButton(world::World& world, Strip& strip, RenderState state) {
  if (state == RenderState::kPaused) {
    if (strip.Add({"##ResumeButton", "toolbar/resume_render.png", "Resumes the current render."})) {
      world.ctx().emplace<world::ResumeRenderingRequest>();
    }
  } else if (strip.Add({"##PauseButton", "toolbar/pause_render.png", "Pauses the current render.", false,
                        state == RenderState::kRendering})) {
    world.ctx().emplace<world::PauseRenderingRequest>();
  }
}

void DrawPickButtons(world::World& world, Strip& strip, bool enabled) {
  // A copy from before the clicks, so the three buttons agree in this frame and a new mode shows
  // in the next one. The camera editor's NearClip mode selects none of them.
  const PickMode current = world.ctx().get<PickMode>();
  const auto add = [&](PickMode mode, const char* id, const char* icon, const char* tooltip) {
    // A click on the selected button ends picking, and a click on another one switches directly:
    // from Material to Info, then with a second click on Info to None.
    if (strip.Add({id, icon, tooltip, current == mode, enabled})) TogglePickMode(world, mode);
  };
  add(PickMode::Material, "##MaterialPickButton", "toolbar/material_pick_button.png",
      "Click on the render to select and edit the material at that point.");
  add(PickMode::Dof, "##FocusPickButton", "toolbar/focus_pick_button.png",
      "Click on the render to set the depth-of-field focus distance to that point.");
  add(PickMode::Info, "##InfoPickButton", "toolbar/info_pick_button.png",
      "Click on the render to see detailed information about that pixel (color, depth, material, etc.).");
}

void DrawZoomButtons(world::World& world, Strip& strip, bool enabled) {
  if (strip.Add({"##ZoomInButton", "toolbar/zoom_in_icon.png", "Zoom in on the render viewport.", false, enabled})) {
    world.ctx().emplace<world::ViewportZoomInRequest>();
  }
  if (strip.Add({"##ZoomOutButton", "toolbar/zoom_out_icon.png", "Zoom out on the render viewport.", false, enabled})) {
    world.ctx().emplace<world::ViewportZoomOutRequest>();
  }
  if (strip.Add({"##ZoomFitButton", "toolbar/zoom_fit_icon.png", "Zoom to fit the render in the viewport.", false,
                 enabled})) {
    world.ctx().emplace<world::ViewportZoomToFitRequest>();
  }
}

void DrawPictureButtons(world::World& world, Strip& strip, bool can_denoise) {
  // Without such an entity the button is left out and the later ones move up, as each is placed
  // after the one before it.
  if (const auto entity = world::FindNewestEntity<world::ToneMappingData>(world)) {
    // Not marked dirty: the denoiser looks at it in every frame.
    bool& denoise = entity->Get<world::ToneMappingData>().denoise;
    if (strip.Add({"##DenoiseButton", "toolbar/denoise_icon.png", "Toggles AI denoising of the render result.", denoise,
                   can_denoise})) {
      denoise = !denoise;
    }
  }
  if (const auto entity = world::FindNewestEntity<world::AutoExposureData>(world)) {
    bool& enabled = entity->Get<world::AutoExposureData>().enabled;
    if (strip.Add({"##AutoExposureButton", "toolbar/auto_exposure_icon.png",
                   "Toggles automatic exposure adjustment based on scene brightness.", enabled})) {
      enabled = !enabled;
      // The flag was changed in place through a reference, so the entity has to be marked for the
      // change to be noticed.
      entity->MarkDirty();
    }
  }
  if (strip.Add({"##LightOverlayButton", "toolbar/light_overlay_icon.png",
                 "Show/hide clickable light icons in the viewport for easy light selection.",
                 world.ctx().contains<ShowLightOverlays>()})) {
    ToggleFlag<ShowLightOverlays>(world);
  }
}

void DrawPanelButtons(world::World& world, Strip& strip) {
  const float size = strip.GetButtonSize();
  const float gap = std::floor(Scaled(2));
  const ImVec2 corner = ImGui::GetCursorScreenPos();
  // The common background of the two buttons. It has to be drawn before them, since the draw list
  // paints in order and it would cover the icons. Its width is two buttons and the gap: 74 for
  // buttons of 36 and a gap of 2.
  ImGui::GetWindowDrawList()->AddRectFilled(corner, {corner.x + 2 * size + gap, corner.y + size},
                                            IM_COL32(29, 30, 31, 255), ImGui::GetStyle().FrameRounding);

  auto& settings = world.ctx().get<config::AppSettings>();
  const bool editor = world.ctx().contains<ShowSceneEditor>();
  if (strip.Add({"Scene##ToggleSceneEditor", "navigation/scene.png", editor ? "Hide Scene Editor" : "Show Scene Editor",
                 editor})) {
    // ToggleFlag returns the new state, so the setting records what is shown from now on.
    settings.layout_show_scene_editor = ToggleFlag<ShowSceneEditor>(world);
  }
  // Replaces the normal spacing that Add left, so that the second button ends where the background
  // does.
  ImGui::SameLine(0, gap);
  const bool assets = world.ctx().contains<ShowAssetManager>();
  if (strip.Add({"Assets##ToggleAssetManager", "navigation/assets.png",
                 assets ? "Hide Asset Manager" : "Show Asset Manager", assets})) {
    settings.layout_show_asset_manager = ToggleFlag<ShowAssetManager>(world);
  }
}

// Only text: these keys aren't bound here, so a changed shortcut needs its row changed by hand.
void DrawShortcuts() {
  constexpr std::pair<const char*, const char*> kShortcuts[] = {
      {"Ctrl + LMB", "Pan the viewport."},
      {"Ctrl + Scroll", "Zoom the viewport."},
      {"Ctrl + Click", "Edit slider values via text input."},
      {"Ctrl + =", "Viewport zoom in."},
      {"Ctrl + -", "Viewport zoom out."},
      {"Ctrl + 0", "Viewport zoom to fit the render result."},
      {"Ctrl + S", "Save the render result."},
      {"Ctrl + ,", "Show the settings dialog."},
      {"Ctrl + M", "Toggle the material picker."},
      {"Ctrl + F", "Toggle the camera focus picker."},
      {"Ctrl + I", "Toggle the info picker."},
      {"Ctrl + J", "Toggle the near clip depth picker."},
  };
  // EndTable may be called only if BeginTable returned true.
  if (!ImGui::BeginTable("##Shortcuts", 2, ImGuiTableFlags_Borders)) return;
  ImGui::TableSetupColumn("Shortcut");
  ImGui::TableSetupColumn("Action");
  ImGui::TableHeadersRow();
  for (const auto& [shortcut, action] : kShortcuts) {
    ImGui::TableNextColumn();
    ImGui::TextUnformatted(shortcut);
    ImGui::TableNextColumn();
    ImGui::TextUnformatted(action);
  }
  ImGui::EndTable();
}

// Hangs from the right end of the toolbar, and scrolls where the window has no room for it.
void DrawHelpPopup() {
  const float padding = Scaled(8);
  const ImVec2 corner(ImGui::GetWindowPos().x + ImGui::GetWindowWidth() - padding,
                      ImGui::GetWindowPos().y + ImGui::GetWindowHeight());
  // The pivot {1, 0} puts the popup's top right corner at this point, so it grows to the left and
  // down whatever its width.
  ImGui::SetNextWindowPos(corner, ImGuiCond_Always, {1, 0});
  // Limits only the height. In a viewport 800 high at the screen's origin, with the toolbar ending
  // at 80 and a padding of 8, the popup gets at most 712.
  ImGui::SetNextWindowSizeConstraints({0, 0}, {FLT_MAX, ImGui::GetMainViewport()->Size.y - corner.y - padding});
  ImGui::SetNextWindowBgAlpha(0.9f);
  // Pushed before BeginPopup, which reads it, and popped outside the condition, so that the style
  // stack is balanced while the popup is closed too.
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {padding, padding});
  if (ImGui::BeginPopup("##Help")) {
    ImGui::SeparatorText("Getting Help");
    if (ImGui::Button("Open Documentation\u2026")) OpenLink(config::AppGlobals::GetDocumentationUrl());
    ImGui::SeparatorText("Shortcuts");
    DrawShortcuts();
    if (ImGui::Button("Close")) ImGui::CloseCurrentPopup();
    ImGui::EndPopup();
  }
  ImGui::PopStyleVar();
}

void DrawButtons(world::World& world, Strip& strip, bool can_save) {
  const RenderState state = world.ctx().get<world::EngineState>().state;
  const bool has_begun = state != RenderState::kIdle && state != RenderState::kPreProcessing;
  // A failed render has begun but has no scene: zooming still works, while the pick buttons and
  // denoising are disabled.
  const bool has_scene = has_begun && state != RenderState::kFailed;
  const float padding = ImGui::GetStyle().FramePadding.x;

  ImGui::SetCursorPos({padding, strip.GetMargin()});
  if (strip.Add({"##SaveButton", "toolbar/save_button.png", "Save the render as an image to disk.", false, can_save})) {
    OpenSaveRenderDialog(true);
  }
  strip.AddSeparator();
  DrawPauseButton(world, strip, state);
  strip.AddSeparator();
  DrawPickButtons(world, strip, has_scene);
  strip.AddSeparator();
  DrawZoomButtons(world, strip, has_begun);
  DrawPictureButtons(world, strip, has_scene);

  // Has to match what follows: three buttons, the gap of 2 between the panel buttons, 10 before
  // the separator and the spacing after it. With buttons of 36 and a spacing of 4 at scale 1, that
  // is 108 + 12 + 4 = 124. A change there without one here moves the help button off the right
  // margin.
  const float right_group = 3 * strip.GetButtonSize() + Scaled(12) + strip.GetSpacing();
  ImGui::SetCursorPosX(std::floor(ImGui::GetWindowWidth() - right_group - padding));
  DrawPanelButtons(world, strip);
  strip.AddSeparator(strip.GetSpacing());
  if (strip.Add({"##HelpButton", "toolbar/help_icon.png", "Show keyboard shortcuts and links to documentation."})) {
    ImGui::OpenPopup("##Help");
  }
  // Called in each frame, not just on the click, because an ImGui popup lasts only while it is
  // submitted. It must be in the same window and id scope as OpenPopup, or the ids differ.
  DrawHelpPopup();
}

void DrawShadow() {
  const ImVec2 corner = ImGui::GetWindowPos();
  const ImVec2 end(corner.x + ImGui::GetWindowWidth(), corner.y + ImGui::GetWindowHeight());
  constexpr ImU32 kClear = IM_COL32(0, 0, 0, 0);
  constexpr ImU32 kDark = IM_COL32(0, 0, 0, 80);
  // The colors go clockwise from the top left, so the strip darkens toward the toolbar's lower
  // edge.
  ImGui::GetWindowDrawList()->AddRectFilledMultiColor({corner.x, end.y - Scaled(3)}, end, kClear, kClear, kDark, kDark);
}

}  // namespace

float DrawToolbar(world::World& world, bool can_save, float menu_bar_height) {
  constexpr ImGuiWindowFlags kFlags = ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove |
                                      ImGuiWindowFlags_NoScrollWithMouse | ImGuiWindowFlags_NoSavedSettings |
                                      ImGuiWindowFlags_NoFocusOnAppearing | ImGuiWindowFlags_NoBringToFrontOnFocus;

  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  Strip strip(world);
  // Buttons of 36 with a margin of 7 give 50. It is returned even if the window isn't visible, so
  // what the caller places below doesn't jump.
  const float height = strip.GetButtonSize() + 2 * strip.GetMargin();
  ImGui::SetNextWindowPos({screen.Pos.x, screen.Pos.y + menu_bar_height});
  ImGui::SetNextWindowSize({screen.Size.x, height});
  ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, 0);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {0, 0});
  ImGui::PushStyleColor(ImGuiCol_WindowBg, IM_COL32(26, 27, 28, 255));
  const bool visible = ImGui::Begin("##Toolbar", nullptr, kFlags);
  // Begin has read these styles by now. Popping them here keeps them from the popup and the
  // tooltips drawn inside.
  ImGui::PopStyleColor();
  ImGui::PopStyleVar(2);
  if (visible) {
    DrawButtons(world, strip, can_save);
    DrawShadow();
  }
  // ImGui wants End after each Begin, whatever Begin returned.
  ImGui::End();
  return height;
}

}  // namespace gui
