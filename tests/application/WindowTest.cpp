#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <stdexcept>

#include "TestFolder.h"
#include "AppWorld.h"
#include "HomeFolder.h"
#include "main_window/PanelRequests.h"
#include "nfd_control.h"
#include "style/ImGui.h"
#include "world/app/AppRequests.h"
#include "world/app/UiAutomation.h"
#include "world/app/ViewportCamera.h"
#include "world/images/ImageData.h"
#include "world/materials/Texture.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/scene/Camera.h"

namespace application {
namespace {

// A whole run whose window is drawn into memory, with somebody at it.
class WindowTest : public testing::Test {
 protected:
  WindowTest() {
    run_ = std::make_unique<AppWorld>(config::HostAppDescriptor(config::HostAppDescriptor::Type::kStandalone, "", ""),
                                      util::Path(),
                                      CommandLineOptions{.ui_capture = gui::UiCaptureOptions{{640, 480}},
                                                         .camera_resolution = cgmath::Size<int>{80, 60},
                                                         .render_spp = 1});
    GetWorld().ctx().emplace<world::SceneImportRequest>(util::Path(kTestFolder) / "../../samples/materials.glb");
  }

  world::World& GetWorld() { return run_->world; }
  template <class T>
  T& GetContext() {
    return GetWorld().ctx().get<T>();
  }

  // Draws frames until something has come true, and fails the test if that takes too long.
  void WaitFor(const std::function<bool()>& condition) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!condition()) {
      if (std::chrono::steady_clock::now() > end) throw std::runtime_error("This takes too long.");
      world::SystemsRunner& runner = run_->systems.GetRunner();
      runner.PreUpdate(GetWorld());
      runner.OnUpdate(GetWorld());
      runner.PostUpdate(GetWorld());
    }
  }
  void WaitForPicture() {
    WaitFor([this] { return GetContext<world::ViewportCamera>().render_result_size.width > 0; });
  }

  void Play(std::vector<world::UiInputStep> steps) {
    const auto request = std::make_shared<world::UiAutomationRequest>();
    request->steps = std::move(steps);
    GetContext<world::UiAutomation>().requests.push_back(request);
    WaitFor([&] { return request->done; });
  }
  void PressWithControl(const std::string& key) {
    using enum world::UiInputStepType;
    Play({{.type = kKey, .down = true, .text = "Ctrl"},
          {.type = kKey, .down = true, .text = key},
          {.type = kKey, .down = false, .text = key},
          {.type = kKey, .down = false, .text = "Ctrl"}});
  }
  void ClickIntoPicture() {
    using enum world::UiInputStepType;
    const cgmath::Rectangle<float> picture = GetRenderResult(GetContext<world::ViewportCamera>());
    Play({{.type = kMove, .x = picture.x + picture.width / 2, .y = picture.y + picture.height / 2},
          {.type = kButton, .down = true},
          {.type = kButton, .down = false},
          {.type = kWait, .frames = 2}});
  }

  HomeFolder home_;
  TemporaryFolder folder_;
  std::unique_ptr<AppWorld> run_;
};

TEST_F(WindowTest, PicksWhereTheUserClicks) {
  WaitForPicture();
  const auto& camera = GetWorld().get<world::Camera>(GetWorld().view<world::Camera>().front());
  const float distance = camera.perspective_focal_distance;
  ClickIntoPicture();
  EXPECT_EQ(camera.perspective_focal_distance, distance) << "no picker is armed";

  PressWithControl("F");
  ClickIntoPicture();
  EXPECT_NE(camera.perspective_focal_distance, distance);

  PressWithControl("I");
  ClickIntoPicture();
  EXPECT_TRUE(ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup)) << "nothing tells what is there";
}

TEST_F(WindowTest, ShowsTheImageThatTheUserChooses) {
  const world::Entity texture = CreateConstantTextureEntity(GetWorld(), {});
  const util::Path path = util::Path(kTestFolder) / "../../resources/icons/about.png";
  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {path.ToString()});
  texture.Emplace<gui::RequestImageOpenDialog>();

  const auto& data = texture.Get<world::Texture>().data;
  WaitFor([&] { return std::holds_alternative<world::ImageTexture>(data); });
  const auto image = GetWorld().GetByUUID(std::get<world::ImageTexture>(data).image_id);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->Get<world::ImageData>().GetCacheKey(), path);
}

TEST_F(WindowTest, SavesThePictureUnderTheChosenName) {
  WaitForPicture();
  for (const auto& [name, expected] : {std::pair{"plain", "plain.png"}, {"render.EXR", "render.EXR"}}) {
    nfd::AnswerNextDialog(nfd::DialogKind::kSave, {(folder_ / name).string()});
    PressWithControl("S");
    WaitFor([&, file = expected] { return std::filesystem::exists(folder_ / file); });
  }
}

}  // namespace
}  // namespace application
