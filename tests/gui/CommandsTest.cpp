/*
 * Operates the interface through menus, toolbar buttons, keys and the mouse, and checks what
 * reaches the world's context, its entities or the screen. The fixture sets the rendering state
 * and draws a frame; a test then prepares context values and entities, acts through `user`, and
 * reads the request, pick mode or component that the action left behind. Answers to file dialogs
 * are queued through nfd, which has to happen before the click that opens the dialog. The last
 * test does without the fixture and derives the agent badge's content from plain data.
 */
#include "FakeAssets.h"
#include "InterfaceTest.h"
#include "TemporaryFolder.h"
#include "agents/AgentIndicatorState.h"
#include "assetlibrary/AssetRequests.h"
#include "config/AppGlobals.h"
#include "main_window/PanelRequests.h"
#include "nfd_control.h"
#include "util/Files.h"
#include "world/Dirty.h"
#include "world/app/AgentActivity.h"
#include "world/app/AppRequests.h"
#include "world/materials/Material.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderRequests.h"
#include "world/sketchup/SketchUpMaterial.h"

// After imgui.h.
#include <imgui_internal.h>

namespace {

using world::PickMode;
using world::RenderState;

class Commands : public InterfaceTest {
 protected:
  Commands() : InterfaceTest({1024, 800}) {
    SetState(RenderState::kRendering);
    DrawFrame();
  }

  void SetState(RenderState state) { world.ctx().get<world::EngineState>().state = state; }

  // Takes it out of the context.
  template <class Value>
  std::function<bool()> Posts() {
    // Asking consumes the request, since erase both removes the value and tells whether it was
    // there. A leftover therefore can't pass for the effect of a later command that posts the same
    // type.
    return [this] { return world.ctx().erase<Value>(); };
  }
  std::function<bool()> Arms(PickMode mode) {
    // The comparison also puts the mode back to None, so an armed picker doesn't carry over into
    // the next case. If another mode was armed, the result is false and that mode is reset too.
    return [this, mode] { return std::exchange(world.ctx().get<PickMode>(), PickMode::None) == mode; };
  }
};

TEST_F(Commands, OfTheMenusReachTheWorld) {
  // The commands for selected materials need a selection, and reloading from SketchUp needs an
  // entity with a SketchUp material to mark.
  world.ctx().emplace<asslib::MaterialSelection>().assets = {AddAsset(world, {.id = "oak"})};
  const world::Entity host_material = world.CreateEntity("Brick");
  host_material.Emplace<world::Material>();
  host_material.Emplace<world::SketchUpMaterial>();

  // The order of the rows matters. "Delete" presses the button of the confirmation that the row
  // before it opened, and "Close" shuts the About dialog opened just before it.
  const std::pair<std::vector<Control>, std::function<bool()>> cases[] = {
      {{"Tools", "Zoom", "Zoom In"}, Posts<world::ViewportZoomInRequest>()},
      {{"Tools", "Zoom", "Zoom Out"}, Posts<world::ViewportZoomOutRequest>()},
      {{"Tools", "Zoom", "Zoom to Fit"}, Posts<world::ViewportZoomToFitRequest>()},
      {{"Tools", "Show Light Overlays"}, Posts<gui::ShowLightOverlays>()},
      {{"Tools", "Material Pick"}, Arms(PickMode::Material)},
      {{"Tools", "Camera Focus Pick"}, Arms(PickMode::Dof)},
      {{"Tools", "Info Pick"}, Arms(PickMode::Info)},
      {{"Tools", "Near Clip Depth Pick"}, Arms(PickMode::NearClip)},
      {{"Tools", "Connect AI Agent..."}, Posts<gui::ShowAgentConnectDialog>()},
      {{"Tools", "Reload All Materials from SketchUp"},
       [&] { return host_material.Has<world::ReloadSketchUpMaterial>(); }},
      {{"Assets", "Reload Assets"}, Posts<asslib::ReloadAssetLibraryRequest>()},
      {{"Assets", "Favorite Selected Materials"}, Posts<asslib::FavoriteSelectedMaterialsRequest>()},
      {{"Assets", "Delete Selected Materials"},
       [&] { return user.Sees("Delete from your library and from the disk?"); }},
      {{"Delete"}, Posts<asslib::DeleteSelectedMaterialsRequest>()},
      {{"Assets", "Missing Files..."}, [&] { return user.Sees("All external image files"); }},
      {{"Help", "About Lumentide\u2026"}, [&] { return user.Sees("Lumentide Version"); }},
      {{"Close"}, [&] { return !user.Sees("Lumentide Version"); }},
  };
  for (const auto& [path, has_effect] : cases) {
    // Checked before the command as well, so that an effect which was already there can't count as
    // its result.
    EXPECT_FALSE(has_effect()) << path.back().label;
    user.Choose(path);
    EXPECT_TRUE(has_effect()) << path.back().label;
  }
}

// Clicks through `user` are scripted, while values written to ImGui's IO stand for the real mouse.
// The same menu item has to ignore the first kind and open the dialog for the second.
TEST_F(Commands, OpenASceneOnlyForARealPointer) {
  user.Click("File");
  // Measured while the menu is open, because the real pointer is later placed five pixels inside
  // this rectangle.
  const cgmath::Rectangle<float> item = user.Locate("Open\u2026");
  // A single answer is enough: the scripted click must not open a dialog, so the answer is still
  // waiting when the real click comes.
  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {"/room.glb"});
  user.Click("Open\u2026");
  ASSERT_TRUE(user.Sees("Reset Window Layout")) << "the menu stays, since nothing was chosen";

  ImGui::GetIO().MousePos = {item.x + 5, item.y + 5};
  // Press and release get a frame each, since ImGui derives clicks from how the button changes
  // between frames.
  for (const bool down : {true, false}) {
    ImGui::GetIO().MouseDown[ImGuiMouseButton_Left] = down;
    DrawFrame();
  }
  // The dialog's answer isn't there at once, so frames have to go on until the request appears.
  user.WaitFor([&] { return world.ctx().contains<world::SceneImportRequest>(); });
  EXPECT_EQ(world.ctx().get<world::SceneImportRequest>().path, "/room.glb");
}

TEST_F(Commands, OpenTheManualInTheBrowser) {
  // In place of the program that starts the browser.
  const TemporaryFolder folder;
  // The script appends its first argument to a log beside itself. "$0" is the path it was started
  // by, so the log's name is that path plus ".log".
  const std::string starter = folder.Write("xdg-open", "#!/bin/sh\necho \"$1\" >> \"$0.log\"\n");
  std::filesystem::permissions(starter, std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  // With this folder as the whole of PATH, a lookup of xdg-open finds the script or nothing. The
  // script itself still runs, as /bin/sh is given by its full path and echo is built into the
  // shell. The old value is put back at the end, because the environment belongs to the whole
  // process.
  setenv("PATH", folder.GetPath().c_str(), 1);

  const std::string log = starter + ".log";
  const auto expect_opened = [&](const std::string& url) {
    // The script runs as a separate process, and the shell creates the log before echo fills it,
    // so existence alone isn't enough. The log is removed after the check; otherwise the next call
    // would find the old line and not wait.
    user.WaitFor([&] { return std::filesystem::exists(log) && !util::ReadFile(log)->empty(); });
    EXPECT_EQ(util::ReadFile(log), url + "\n");
    std::filesystem::remove(log);
  };
  using config::AppGlobals;
  user.Choose({"Help", "Get Help\u2026"});
  expect_opened(AppGlobals::GetGettingHelpUrl());
  user.Choose({"Help", "Open Documentation\u2026"});
  expect_opened(AppGlobals::GetDocumentationUrl());
  user.ClickByTooltip("Show keyboard shortcuts");
  user.Click("Open Documentation\u2026");
  expect_opened(AppGlobals::GetDocumentationUrl());

  user.Press("Escape");
  // From here on PATH leads to no program that could open the address, so the interface has to
  // report the failure and show the address itself.
  std::filesystem::remove(starter);
  user.Choose({"Help", "Get Help\u2026"});
  EXPECT_TRUE(user.Sees("No browser could be opened"));
  EXPECT_TRUE(user.Sees(AppGlobals::GetGettingHelpUrl()));
  setenv("PATH", path.c_str(), 1);
}

TEST_F(Commands, ImportAndExportMaterialPacks) {
  nfd::AnswerNextDialog(nfd::DialogKind::kOpenMultiple, {"/a.zip", "/b.zip"});
  user.Choose({"Assets", "Import Materials\u2026"});
  user.WaitFor([&] { return world.ctx().contains<asslib::ImportMaterialsRequest>(); });
  EXPECT_EQ(world.ctx().get<asslib::ImportMaterialsRequest>().paths.size(), 2u);

  // The menu stays open from here on. The export item is disabled without a selection and has to
  // become usable as soon as one exists, without the menu being opened again.
  user.Click("Assets");
  EXPECT_FALSE(user.IsEnabled("Export Selected Materials\u2026"));
  const asslib::AssetPtr oak = AddAsset(world, {.id = "oak"});
  world.ctx().emplace<asslib::MaterialSelection>().assets = {oak};
  // The ".2" must not be taken for a file extension: the expected path is "/oak v1.2.zip", with
  // the ending appended and nothing replaced.
  nfd::AnswerNextDialog(nfd::DialogKind::kSave, {"/oak v1.2"});
  user.Click("Export Selected Materials\u2026");
  user.WaitFor([&] { return world.ctx().contains<asslib::ExportMaterialsRequest>(); });
  EXPECT_EQ(world.ctx().get<asslib::ExportMaterialsRequest>().path, "/oak v1.2.zip");
  EXPECT_EQ(world.ctx().get<asslib::ExportMaterialsRequest>().assets, asslib::AssetSet{oak});
}

TEST_F(Commands, OfTheToolbarWorkInTheirStates) {
  using enum RenderState;
  const world::Entity picture = world.CreateEntity("Picture");
  // The reference stays bound to the component, so the last case below reads the picture's current
  // value and not a copy.
  bool& denoise = picture.Emplace<world::ToneMappingData>().denoise = false;
  struct Case {
    const char* tooltip;
    RenderState disabled_in, enabled_in;
    std::function<bool()> has_effect;
  };
  // Each row pairs a state in which the button must do nothing with one in which it must work.
  const Case cases[] = {
      {"Pauses", kFinished, kRendering, Posts<world::PauseRenderingRequest>()},
      {"Click on the render to select", kFailed, kPaused, Arms(PickMode::Material)},
      {"Click on the render to set", kIdle, kFinished, Arms(PickMode::Dof)},
      {"Click on the render to see", kPreProcessing, kRendering, Arms(PickMode::Info)},
      {"Zoom in", kIdle, kFailed, Posts<world::ViewportZoomInRequest>()},
      {"Zoom out", kPreProcessing, kFinished, Posts<world::ViewportZoomOutRequest>()},
      {"Zoom to fit", kIdle, kPaused, Posts<world::ViewportZoomToFitRequest>()},
      {"Toggles AI denoising", kFailed, kFinished, [&] { return denoise; }},
  };
  for (const Case& c : cases) {
    // The disabled state has to come first. Denoising starts as false, stays false after the
    // ignored click and becomes true after the accepted one; in the reverse order it would still
    // be true in the disabled state and fail the check.
    for (const RenderState state : {c.disabled_in, c.enabled_in}) {
      SetState(state);
      user.ClickByTooltip(c.tooltip);
      EXPECT_EQ(c.has_effect(), state == c.enabled_in) << c.tooltip;
    }
  }

  SetState(kPaused);
  user.ClickByTooltip("Resumes");
  EXPECT_TRUE(world.ctx().contains<world::ResumeRenderingRequest>());
  user.ClickByTooltip("Show/hide clickable light icons");
  EXPECT_TRUE(world.ctx().contains<gui::ShowLightOverlays>());
  user.ClickByTooltip("Show keyboard shortcuts");
  EXPECT_TRUE(user.Sees("Toggle the near clip depth picker."));
}

TEST_F(Commands, OnlyAutoExposureMarksThePictureDirty) {
  const world::Entity picture = world.CreateEntity("Picture");
  picture.Emplace<world::ToneMappingData>();
  const bool& enabled = picture.Emplace<world::AutoExposureData>().enabled = false;
  // Cleared after the components are set up, so that a mark found below can come from the clicks
  // alone.
  picture.Remove<world::Dirty>();

  user.ClickByTooltip("Toggles AI denoising");
  EXPECT_FALSE(picture.Has<world::Dirty>());
  user.ClickByTooltip("Toggles automatic exposure");
  EXPECT_TRUE(enabled);
  EXPECT_TRUE(picture.Has<world::Dirty>());
}

TEST_F(Commands, HidePanelsAndBringThemBack) {
  auto& settings = world.ctx().get<config::AppSettings>();
  // This first reset makes the viewport size recorded next that of the default layout, to be
  // compared after the second reset.
  user.Choose({"File", "Reset Window Layout"});
  const cgmath::Size<float> viewport = world.ctx().get<world::ViewportCamera>().viewport_size;
  // The panel's border lies at 70% of the window's width, near x = 717, and is grabbed two pixels
  // to its left. Dragging it to 500 leaves about 522 of 1024 pixels on the right, a ratio of 0.51,
  // just above the 0.5 checked below.
  user.DragAt({1024 * 0.7f - 2, 300}, {500, 300});
  user.ClickByTooltip("Hide Scene Editor");
  user.ClickByTooltip("Hide Asset Manager");
  EXPECT_FALSE(settings.layout_show_scene_editor || settings.layout_show_asset_manager);
  EXPECT_GT(settings.layout_right_panel_ratio, 0.5f);
  EXPECT_FALSE(user.Sees("No assets available."));

  user.Choose({"File", "Reset Window Layout"});
  // Comparing the whole struct also catches a setting that the reset forgets.
  EXPECT_EQ(settings, config::AppSettings());
  EXPECT_EQ(world.ctx().get<world::ViewportCamera>().viewport_size, viewport);
  EXPECT_TRUE(user.Sees("No assets available."));
}

TEST_F(Commands, StopAndAllowAgents) {
  auto& activity = world.ctx().emplace<world::AgentActivity>();
  activity.sessions = {{"1", "claude-code"}};
  // The label is chosen to break careless drawing: a percent sign would be read in a format
  // string, and ImGui hides what follows "##" in a widget's label.
  activity.active_calls = {{"1", "claude-code", "saving 100% ##"}};
  EXPECT_TRUE(user.Sees("Claude is saving 100% ##"));
  user.Choose({"##OpenAgentPopup", "Stop Agent Access"});
  EXPECT_TRUE(world.ctx().contains<world::StopAgentAccessRequest>());

  // The click merely posts a request. Nothing in this test carries it out, so its outcome is set
  // by hand.
  activity.access_stopped = true;
  user.Choose({"Agent access stopped", "Allow Agent Access"});
  EXPECT_TRUE(world.ctx().contains<world::AllowAgentAccessRequest>());
  // Assigning a new value also drops the sessions, the calls and access_stopped, which leaves
  // awaiting_return as the one thing to show.
  activity = {.awaiting_return = true};
  EXPECT_TRUE(user.Sees("You may have to connect an agent anew in its own app."));

  user.Click("Connect an AI Agent...");
  EXPECT_TRUE(user.Sees("The MCP server isn't running"));
  activity.url = "http://127.0.0.1:1/mcp";
  // The index counts from zero, so this is the second Copy button.
  user.Click({"Copy", 1});
  EXPECT_STREQ(ImGui::GetClipboardText(), "[mcp_servers.lumentide]\nurl = \"http://127.0.0.1:1/mcp\"");
}

TEST_F(Commands, StopAgentsInFrontOfAModalDialog) {
  world.ctx().emplace<world::AgentActivity>().sessions = {{"1", "claude-code"}};
  user.Choose({"Help", "About Lumentide\u2026"});
  // ImGui normally keeps input from windows behind a modal dialog. The badge has to stay within
  // reach all the same, and its popup must not close the dialog.
  user.Choose({"##OpenAgentPopup", "Stop Agent Access"});
  EXPECT_TRUE(world.ctx().contains<world::StopAgentAccessRequest>());
  EXPECT_TRUE(user.Sees("Lumentide Version")) << "the dialog stays";
  user.Click("Close");
  EXPECT_FALSE(user.Sees("Lumentide Version"));
}

TEST_F(Commands, StopAnAgentInTheNarrowestViewport) {
  auto& activity = world.ctx().emplace<world::AgentActivity>();
  // A client name of 161 characters can't fit into the narrow viewport, so the badge has to
  // shorten its text to stay inside and clickable.
  activity.active_calls = {{"1", std::string(161, 'x'), "waiting for 30000 samples", 0.5f}};
  user.DragAt({1024 * 0.7f - 2, 300}, {0, 300});
  const auto badge = user.Locate("##OpenAgentPopup");
  EXPECT_GE(badge.x, 0);
  EXPECT_LT(badge.x + badge.width, world.ctx().get<world::ViewportCamera>().viewport_size.width);
  user.Choose({"##OpenAgentPopup", "Stop Agent Access"});
  EXPECT_TRUE(world.ctx().contains<world::StopAgentAccessRequest>());
}

TEST_F(Commands, NoAgentClicksWhileTheUserMayStopIt) {
  world.ctx().emplace<world::AgentActivity>().sessions = {{"1", "claude-code"}};
  const auto badge = user.Locate("##OpenAgentPopup");
  // The step presses the button without moving first, so it acts wherever the pointer happens to
  // be.
  const auto click = [] {
    auto request = std::make_shared<world::UiAutomationRequest>();
    request->steps = {{.type = world::UiInputStepType::kButton, .down = true}};
    return request;
  };
  auto& requests = world.ctx().get<world::UiAutomation>().requests;

  // The user's hand, which no script moves.
  ImGui::GetIO().MousePos = {badge.x + 9, badge.y + 9};
  // The first frames without a press let the interface notice the pointer on the badge; the press
  // and release after them then open the popup by the user's own hand.
  for (const bool down : {false, true, false}) {
    ImGui::GetIO().MouseDown[ImGuiMouseButton_Left] = down;
    user.Wait(2);
  }
  const auto first = click(), second = click();
  requests.push_back(first);
  user.Wait(10);
  // Ten frames would be plenty for one step, so a request that isn't done is being held back by
  // the open popup.
  EXPECT_FALSE(first->done);
  EXPECT_TRUE(user.Sees("Stop Agent Access"));

  // The pointer is still on the badge, so the script's click opens the popup again. That doesn't shut it out.
  ImGui::ClosePopupsOverWindow(nullptr, false);
  user.Wait(10);
  EXPECT_TRUE(first->done);
  EXPECT_TRUE(user.Sees("Stop Agent Access"));
  // The popup is open here too, but a script's click opened it, so this request has to go through.
  requests.push_back(second);
  user.Wait(10);
  EXPECT_TRUE(second->done);
}

TEST(AgentBadge, SaysWhatMattersMost) {
  using enum gui::AgentIndicatorState::Kind;
  using namespace std::chrono_literals;
  // Taken once and passed in, so the ages of 2499 and 2500 ms below are exact, however long the
  // test runs.
  const auto now = std::chrono::steady_clock::now();
  const world::AgentCall call{"1", "codex", "looking", 0.5f};
  // Both client names are shown as "Claude", so these two sessions count as one agent. "claude"
  // and "codex" remain two, and then the badge gives their number instead of a name.
  const std::vector<world::AgentSession> one{{"1", "Claude Code"}, {"2", "claude-desktop"}};
  // A finished call is shown for less than 2500 ms: at 2499 ms "saving" is still active, at 2500
  // ms the badge falls back to the sessions. With several calls the first is described and the
  // rest are counted, as in "(+1)". Stopped access takes precedence even over a running call.
  const std::pair<world::AgentActivity, gui::AgentIndicatorState> cases[] = {
      {{}, {}},
      {{.sessions = one}, {kConnected, "Claude", "connected"}},
      {{.sessions = {{"1", "claude"}, {"2", "codex"}}}, {kConnected, "", "2 agents connected"}},
      {{.active_calls = {call, {}}}, {kActive, "Codex", "looking (+1)", 0.5f}},
      {{.last_finished = now - 2499ms, .last_client = "codex", .last_label = "saving"}, {kActive, "Codex", "saving"}},
      {{.sessions = one, .last_finished = now - 2500ms}, {kConnected, "Claude", "connected"}},
      {{.active_calls = {call}, .access_stopped = true}, {kAccessStopped, "", "Agent access stopped"}},
  };
  for (const auto& [activity, state] : cases)
    EXPECT_EQ(gui::GetAgentIndicatorState(activity, now), state) << state.detail;
}

}  // namespace
