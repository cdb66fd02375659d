/*
 * Opens native file dialogs and polls them until they report an answer, a cancellation or that
 * another dialog is in the way. The first test uses queued answers; the second needs a virtual
 * screen, where a real dialog window can appear, and is skipped without one.
 */
#include "dialogs/FileDialogs.h"

#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "nfd_control.h"

// Its names are short and many, so it comes last.
#include "VirtualScreen.h"

namespace {

using gui::DialogState;
using gui::DialogType;

// A result is handed out once and the state is pending again afterwards, so the first one that
// isn't pending has to be kept.
gui::DialogResult WaitForResult(DialogType type) {
  gui::DialogResult result = gui::DrawDialog(type);
  while (result.state == DialogState::kPending) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    result = gui::DrawDialog(type);
  }
  return result;
}

TEST(FileDialogs, TellTheirResultOnce) {
  EXPECT_EQ(gui::DrawDialog(DialogType::kOpenMaterialPacks).state, DialogState::kPending);

  nfd::AnswerNextDialog(nfd::DialogKind::kOpenMultiple, {"/b.zip", "/a.zip"});
  gui::OpenDialog(DialogType::kOpenMaterialPacks);
  EXPECT_THAT(WaitForResult(DialogType::kOpenMaterialPacks).paths, testing::ElementsAre("/b.zip", "/a.zip"));
  EXPECT_EQ(gui::DrawDialog(DialogType::kOpenMaterialPacks).state, DialogState::kPending);

  nfd::AnswerNextDialog(nfd::DialogKind::kPickFolder, {});
  gui::OpenDialog(DialogType::kPickFolder);
  EXPECT_EQ(WaitForResult(DialogType::kPickFolder).state, DialogState::kCancelled);
}

TEST(FileDialogs, CloseWithTheWindow) {
  VirtualScreen screen;
  if (!screen.IsValid()) GTEST_SKIP() << "There is no Xvfb.";

  gui::OpenSaveRenderDialog(true);
  while (!screen.FindWindow()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  // A second dialog is refused as busy while the first one, still open, goes on as pending.
  gui::OpenDialog(DialogType::kOpenImage);
  EXPECT_EQ(gui::DrawDialog(DialogType::kOpenImage).state, DialogState::kBusy);
  EXPECT_EQ(gui::DrawDialog(DialogType::kSaveRender).state, DialogState::kPending);

  gui::CleanupFileDialogs();
  EXPECT_EQ(gui::DrawDialog(DialogType::kOpenImage).state, DialogState::kPending) << "there is no dialog any more";
}

}  // namespace
