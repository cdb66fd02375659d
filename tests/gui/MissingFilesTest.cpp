#include "InterfaceTest.h"
#include "TestFolder.h"
#include "nfd_control.h"
#include "world/app/Notifications.h"
#include "world/images/ImageData.h"
#include "world/images/ImageLoadRequest.h"

namespace {

const util::Path kFolder = kTestFolder;
const util::Path kExistingFile = kFolder / "MissingFilesTest.cpp";

class MissingFiles : public InterfaceTest {
 protected:
  MissingFiles() {
    const util::Path path = kFolder / "100%s ##missing.png";
    image = CreateImageEntity(world, {{}, world::DiskImageRef{path, path}, std::nullopt});
    world.ctx().emplace<world::ShowMissingFilesRequest>();
  }

  // Clicks the button of the only file and lets the dialog end with this answer.
  void ReplaceBy(const util::Path& answer) {
    nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {answer.ToString()});
    user.Click("Browse for replacement...");
  }

  world::Entity image;
};

TEST_F(MissingFiles, AreReplacedByWhatTheUserChooses) {
  ReplaceBy(kExistingFile);
  user.WaitFor([&] { return image.Has<world::ImageLoadRequest>(); });
  EXPECT_EQ(image.Get<world::ImageLoadRequest>().path, kExistingFile);
}

TEST_F(MissingFiles, StayWhenTheReplacementIsGoneToo) {
  // The viewport takes the message in the next frame, which may still belong to the click.
  bool told = false;
  widgets = [&] { told |= world.ctx().contains<world::DisplayNotificationRequests>(); };
  ReplaceBy(kFolder / "gone.png");
  user.WaitFor([&] { return told; });
  EXPECT_FALSE(image.Has<world::ImageLoadRequest>());
}

}  // namespace
