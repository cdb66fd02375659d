/*
 * Checks that fonts and spacing follow the user's scale, and that the fonts contain the letters
 * and icons the interface needs.
 */
#include "style/Style.h"

#include <string_view>

#include "InterfaceTest.h"
#include "style/DpiScale.h"

namespace {

using Style = InterfaceTest;

void ExpectScale(float scale, float font_size) {
  EXPECT_EQ(ImGui::GetIO().Fonts->Fonts[0]->FontSize, font_size);
  EXPECT_EQ(ImGui::GetStyle().WindowPadding.x, 12 * scale);
  EXPECT_EQ(ImGui::GetStyle().FrameRounding, 5 * scale);
}

TEST_F(Style, FollowsTheScaleOfTheUser) {
  DrawFrame();
  ExpectScale(1, 16);

  auto& scale = world.ctx().get<gui::DpiScale>();
  // Going back to 1 shows that each scale starts from the unscaled values. Padding must go 12, 24,
  // 12; scaling the current values would leave it at 24.
  for (const float user_scale : {2.0f, 1.0f}) {
    scale.user_scale = user_scale;
    scale.reload = true;
    DrawFrame();
    ExpectScale(user_scale, 16 * user_scale);
    EXPECT_FALSE(scale.reload);
  }
}

TEST_F(Style, HasLettersAndIconsInOneFace) {
  DrawFrame();
  const ImFont* regular = gui::GetFont(gui::FontFace::kRegular);
  for (const ImWchar character : std::wstring_view(L"aéśčřğőțάЖệ“”–″…€\ue038\ue5f3")) {
    // FindGlyphNoFallback gives null for a missing character, where FindGlyph would return a
    // substitute.
    EXPECT_TRUE(regular->FindGlyphNoFallback(character)) << std::hex << character;
  }
  EXPECT_GE(regular->FindGlyph(L'\ue038')->AdvanceX, 16);
  EXPECT_GT(gui::GetFont(gui::FontFace::kHeader)->FontSize, gui::GetFont(gui::FontFace::kBold)->FontSize);
}

}  // namespace
