/*
 * Tries out additions to ImGui with small windows that the tests draw themselves. A test assigns
 * its drawing code to `widgets`, which runs in each frame, and then operates the result through
 * `user`; state shared by the two lives in the test's local variables.
 */
#include <algorithm>
#include <array>

#include "InterfaceTest.h"

namespace {

using Additions = InterfaceTest;

TEST_F(Additions, ListsSelectSeveralItems) {
  std::array<bool, 5> selected{};
  int active = -1;
  const auto apply = [&](const ImGuiMultiSelectIO& io) {
    for (const ImGuiSelectionRequest& request : io.Requests) {
      // A range selected upwards can arrive with its ends swapped, so they are put in order first.
      // Both ends belong to the range.
      const auto [first, last] = std::minmax(request.RangeFirstItem, request.RangeLastItem);
      const bool all = request.Type == ImGuiSelectionRequestType_SetAll;
      for (int i = 0; i < 5; ++i) {
        if (all || (i >= first && i <= last)) selected[i] = request.Selected;
      }
    }
  };
  widgets = [&] {
    ImGui::SetNextWindowSize({300, 300});
    ImGui::Begin("List");
    if (ImGui::BeginListBox("##Lights")) {
      // The selection is kept by the caller. Requests from the beginning are applied before the
      // items are drawn, and those from the end after the items have seen the clicks.
      apply(ImGui::BeginMultiSelect(ImGuiMultiSelectFlags_ClearOnEscape, active));
      for (int i = 0; i < 5; ++i) {
        ImGui::SelectableInMultiSelect(gui::MakeLabel("Light ##", std::to_string(i)).c_str(), selected[i], i);
      }
      apply(ImGui::EndMultiSelect());
      ImGui::EndListBox();
    }
    ImGui::End();
  };
  const auto get = [&] {
    std::string items;
    for (int i = 0; i < 5; ++i) items += selected[i] ? std::to_string(i) : "";
    return items;
  };

  user.Click({"Light ##", 1});
  EXPECT_EQ(get(), "1");
  user.Click({"Light ##", 3}, "Shift");
  EXPECT_EQ(get(), "123");
  user.Click({"Light ##", 2}, "Ctrl");
  EXPECT_EQ(get(), "13");
  // The keyboard goes on from the item clicked last, number 2, and selects the next one alone.
  user.Press("DownArrow");
  EXPECT_EQ(get(), "3");
  user.Press("Escape");
  EXPECT_EQ(get(), "");

  active = 0;
  user.Click({"Light ##", 1}, "Shift");
  EXPECT_EQ(get(), "01") << "a range starts at what was selected elsewhere";
}

TEST_F(Additions, LongTooltipsWrap) {
  std::string text = "This";
  for (int i = 0; i < 40; ++i) text += " goes on";
  widgets = [&] {
    ImGui::Begin("Parent");
    ImGui::Button("Quality");
    ImGui::SetItemTooltip("%s", text.c_str());
    ImGui::End();
  };
  EXPECT_EQ(user.ReadTooltip("Quality"), text);
}

TEST_F(Additions, RowsAreFoundByTheLabelBeforeThem) {
  std::array<float, 2> values{};
  widgets = [&] {
    ImGui::SetNextWindowSize({300, 200});
    ImGui::Begin("Parent");
    // Pushes the row far below the visible part of the window, so that it has to be scrolled into
    // view first.
    ImGui::Dummy({10, 1000});
    ImGui::AlignTextToFramePadding();
    ImGui::TextUnformatted("Far down");
    ImGui::SameLine();
    ImGui::DragFloat2("##values", values.data());
    ImGui::End();
  };
  // The label itself leads to the first field of its row and Next() to the one after it, so 2.5
  // lands in the second value.
  user.Enter(Control("Far down").Next(), "2.5");
  EXPECT_EQ(values, (std::array{0.0f, 2.5f}));
  EXPECT_EQ(user.ReadValue("Far down"), "0.000");
}

TEST_F(Additions, TheUserResizesAChild) {
  ImVec2 border;
  widgets = [&] {
    ImGui::SetNextWindowSize({400, 300});
    ImGui::Begin("Parent");
    ImGui::BeginChild("Child", {150, 0}, ImGuiChildFlags_ResizeX);
    ImGui::EndChild();
    border = {ImGui::GetItemRectMax().x + 4, ImGui::GetItemRectMin().y + 20};
    ImGui::End();
  };
  user.Wait(2);
  // Copied, because `widgets` updates the border in each frame while it is being dragged.
  const float x = border.x;
  user.DragAt({x, border.y}, {x + 40, border.y});
  EXPECT_EQ(border.x, x + 40);
}

}  // namespace
