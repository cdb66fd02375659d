#include "WindowTest.h"

#include "TestFolder.h"
#include "main_window/PanelRequests.h"
#include "nfd_control.h"
#include "style/ImGui.h"
#include "world/images/ImageData.h"
#include "world/materials/Texture.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/scene/Camera.h"

namespace application {
namespace {

TEST_F(WindowTest, PicksWhereTheUserClicks) {
  WaitForPicture();
  const auto& camera = GetWorld().get<world::Camera>(GetWorld().view<world::Camera>().front());
  const float distance = camera.perspective_focal_distance;
  ClickIntoPicture();
  EXPECT_EQ(camera.perspective_focal_distance, distance) << "no picker is armed";

  user.Press("Ctrl+F");
  ClickIntoPicture();
  user.WaitFor([&] { return camera.perspective_focal_distance != distance; });

  user.Press("Ctrl+I");
  ClickIntoPicture();
  EXPECT_TRUE(ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup)) << "nothing tells what is there";
}

TEST_F(WindowTest, ShowsTheImageThatTheUserChooses) {
  const world::Entity texture = CreateConstantTextureEntity(GetWorld(), {});
  const util::Path path = util::Path(kTestFolder) / "../../resources/icons/about.png";
  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {path.ToString()});
  texture.Emplace<gui::RequestImageOpenDialog>();

  const auto& data = texture.Get<world::Texture>().data;
  user.WaitFor([&] { return std::holds_alternative<world::ImageTexture>(data); });
  const auto image = GetWorld().GetByUUID(std::get<world::ImageTexture>(data).image_id);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->Get<world::ImageData>().GetCacheKey(), path);
}

TEST_F(WindowTest, SavesThePictureUnderTheChosenName) {
  WaitForPicture();
  for (const auto& [name, expected] : {std::pair{"plain", "plain.png"}, {"render.EXR", "render.EXR"}}) {
    nfd::AnswerNextDialog(nfd::DialogKind::kSave, {(folder / name).string()});
    user.Press("Ctrl+S");
    user.WaitFor([&, file = expected] { return std::filesystem::exists(folder / file); });
  }
}

}  // namespace
}  // namespace application
