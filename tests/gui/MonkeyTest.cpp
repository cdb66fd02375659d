/*
 * Plays random clicks, keys, texts, drags and wheel turns into the whole interface until the frame
 * counter reaches its limit, then checks that no popup refuses to close. The constructor fills the
 * world with a scene, assets, an agent session and prepared answers for file dialogs, so that the
 * controls have something to act on. The random choices come from one generator seeded with the
 * number of frames.
 */
#include <cstdlib>
#include <random>

#include "FakeAssets.h"
#include "HomeFolder.h"
#include "InterfaceTest.h"
#include "ScreenContents.h"
#include "TestFolder.h"
#include "importers/ImporterFactory.h"
#include "nfd_control.h"
#include "world/app/AgentActivity.h"
#include "world/sketchup/SketchUpScenes.h"
#include "world/systems/TaskSystem.h"

using enum world::UiInputStepType;

namespace {

// Random input. LUMENTIDE_MONKEY_FRAMES lets it go on for longer, and is its seed too.
class Monkey : public InterfaceTest {
 protected:
  Monkey() : InterfaceTest({1024, 800}) {
    setenv("PATH", folder.GetPath().c_str(), 1);  // links find no browser
    // With 4000 frames this queues 400 answers for each kind of dialog, in turn an empty list and
    // the path of the temporary folder.
    for (int i = 0; i < frames / 10; ++i) {
      using enum nfd::DialogKind;
      for (const auto kind : {kOpen, kOpenMultiple, kSave, kPickFolder}) {
        nfd::AnswerNextDialog(kind, i % 2 ? std::vector<std::string>{folder.GetPath()} : std::vector<std::string>{});
      }
    }

    tasks.OnInit(world);
    const util::Path scene = util::Path(kTestFolder) / "../../samples/reading-room.glb";
    importer::CreateImporter(scene, world::GetImageCache(world))->LoadFromFile(scene, world);
    world.ctx().get<world::EngineState>().state = world::RenderState::kRendering;
    world.ctx().emplace<world::AgentActivity>(world::AgentActivity{.url = "here", .sessions = {{"1", "codex"}}});
    world.ctx().emplace<world::SketchUpScenes>().scenes = {{.include_in_animation = true},
                                                           {.include_in_animation = true}};
    DrawFrame();
    for (const char* id : {"a", "b", "c"}) {
      AddAsset(world, {asslib::AssetType::kMaterial, id, id, {}, {id}, {id}});
      AddAsset(world, {asslib::AssetType::kHdri, std::string("sky ") + id, id}, id);
    }
    // Updates the tasks within each frame, so that background work ends while the input goes on.
    widgets = [this] { tasks.OnUpdate(world); };
  }
  // Ends the tasks before the base class shuts down the interface and the world is destroyed.
  ~Monkey() override { tasks.OnDestroy(world); }

  // The values must not be empty, as the remainder would divide by zero; PickPlace checks its
  // controls first.
  template <class Values>
  auto Pick(const Values& values) {
    return values[random() % std::size(values)];
  }

  // Mostly on a control, or little would happen.
  cgmath::Point2f PickPlace() {
    std::vector<ScreenControl> controls = ReadScreenControls();
    if (const ImGuiWindow* modal = ImGui::GetTopMostPopupModal()) {
      // A modal dialog blocks what lies behind it. Controls stay in the list if they are in the
      // dialog itself or in a popup of the same tree, such as an open list.
      std::erase_if(controls, [&](const ScreenControl& control) {
        return control.window->RootWindowPopupTree != modal->RootWindowPopupTree && control.window->RootWindow != modal;
      });
    }
    // One time in eight, or when there are no controls, the place is anywhere in the window.
    const ImRect area = controls.empty() || random() % 8 == 0 ? ImRect(0, 0, 1024, 800) : Pick(controls).place;
    std::uniform_real_distribution<float> fraction;
    return {std::lerp(area.Min.x, area.Max.x, fraction(random)), std::lerp(area.Min.y, area.Max.y, fraction(random))};
  }

  void DoSomething() {
    constexpr const char* kKeys[] = {"Escape", "Enter",  "Tab",        "Space",  "DownArrow", "RightArrow",
                                     "Delete", "Ctrl+A", "Ctrl+Comma", "Ctrl+S", "Ctrl+M",    "Ctrl+Z"};
    // Input that number and label fields may trip over: 1e39 exceeds a float, 99999999999 a 32-bit
    // int, and "##" separates a label from its ID in ImGui.
    constexpr const char* kTexts[] = {"0", "-1", "1e39", "99999999999", "%s%n", "a##b", "\u00e9#"};
    constexpr const char* kModifiers[] = {"", "", "", "Ctrl", "Shift"};

    const cgmath::Point2f place = PickPlace();
    const world::UiInputStep move{.type = kMove, .x = place.x, .y = place.y};
    // 0 to 4 select the rarer actions; the other seven values of twelve are clicks, of which three
    // in five have no modifier.
    const auto dice = random() % 12;
    if (dice == 0) return user.Press(Pick(kKeys));
    if (dice == 1) return user.Type(Pick(kTexts));
    if (dice == 2) return user.DragAt(place, PickPlace());
    if (dice == 3) {
      // The pointer has to move first, because the wheel and the button act where it is.
      user.Play({move, {.type = kWheel, .y = random() % 2 ? 3.0f : -3.0f}});
    } else if (dice == 4) {
      user.Play({move, {.type = kButton, .button = 1, .down = true}, {.type = kButton, .button = 1}});
    } else {
      user.ClickAt(place, Pick(kModifiers));
    }
  }

  // The order of these three matters, as each initializer reads the member before it. A value
  // without a number makes atoi return 0, and the test then plays nothing.
  const char* asked_frames = std::getenv("LUMENTIDE_MONKEY_FRAMES");
  const int frames = asked_frames ? std::atoi(asked_frames) : 4000;
  std::mt19937 random{static_cast<unsigned>(frames)};
  HomeFolder home;
  TemporaryFolder folder;
  world::TaskSystem tasks{1};
};

TEST_F(Monkey, BreaksNothingAndLeavesNoDialogStuck) {
  while (ImGui::GetFrameCount() < frames) DoSomething();

  // A list or a field may be open in the dialog.
  for (int i = 0; i < 3; ++i) user.Press("Escape");
  // A dialog that ignores Escape must offer one of these two buttons.
  if (ImGui::GetTopMostPopupModal()) user.Click(user.Finds("Cancel") ? "Cancel" : "Close");
  EXPECT_FALSE(ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup));
}

}  // namespace
