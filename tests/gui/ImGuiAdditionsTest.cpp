#include <algorithm>
#include <array>

#include "InterfaceTest.h"

using enum world::UiInputStepType;

namespace {

class Additions : public InterfaceTest {
 protected:
  using Steps = std::vector<world::UiInputStep>;

  static Steps Press(const std::string& key) {
    return {{.type = kKey, .down = true, .text = key}, {.type = kKey, .down = false, .text = key}};
  }
  static Steps ClickHolding(const std::string& modifier, float x, float y) {
    Steps steps = Click(x, y);
    steps.insert(steps.begin(), {.type = kKey, .down = true, .text = modifier});
    steps.push_back({.type = kKey, .down = false, .text = modifier});
    return steps;
  }
};

TEST_F(Additions, ListsSelectSeveralItems) {
  std::array<bool, 5> selected{};
  std::array<ImVec2, 5> places;
  const auto apply = [&](const ImGuiMultiSelectIO& io) {
    for (const ImGuiSelectionRequest& request : io.Requests) {
      const auto [first, last] = std::minmax(request.RangeFirstItem, request.RangeLastItem);
      const bool all = request.Type == ImGuiSelectionRequestType_SetAll;
      for (int i = 0; i < 5; ++i) {
        if (all || (i >= first && i <= last)) selected[i] = request.Selected;
      }
    }
  };
  const auto draw = [&] {
    ImGui::Begin("List");
    apply(ImGui::BeginMultiSelect(ImGuiMultiSelectFlags_ClearOnEscape));
    for (int i = 0; i < 5; ++i) {
      ImGui::SelectableInMultiSelect(gui::MakeLabel("Light ##", std::to_string(i)).c_str(), selected[i], i);
      places[i] = {ImGui::GetItemRectMin().x + 5, ImGui::GetItemRectMin().y + 5};
    }
    apply(ImGui::EndMultiSelect());
    ImGui::End();
  };
  const auto get = [&] {
    std::string items;
    for (int i = 0; i < 5; ++i) items += selected[i] ? std::to_string(i) : "";
    return items;
  };
  DrawFrame(draw);
  DrawFrame(draw);

  Play(Click(places[1].x, places[1].y), draw);
  EXPECT_EQ(get(), "1");
  Play(ClickHolding("Shift", places[3].x, places[3].y), draw);
  EXPECT_EQ(get(), "123");
  Play(ClickHolding("Ctrl", places[2].x, places[2].y), draw);
  EXPECT_EQ(get(), "13");
  Play(Press("DownArrow"), draw);
  EXPECT_EQ(get(), "3");
  Play(Press("Escape"), draw);
  EXPECT_EQ(get(), "");
}

TEST_F(Additions, ChildrenGrowWithTheirContent) {
  int buttons = 1;
  float height = 0;
  const auto draw = [&] {
    ImGui::SetNextWindowSize({300, 400});
    ImGui::Begin("Parent");
    ImGui::BeginChild("Child", {0, 0}, ImGuiChildFlags_Borders | ImGuiChildFlags_AutoResizeY);
    for (int i = 0; i < buttons; ++i) ImGui::Button("Button");
    ImGui::EndChild();
    height = ImGui::GetItemRectSize().y;
    ImGui::End();
  };
  const auto expect = [&] {
    for (int frame = 0; frame < 3; ++frame) DrawFrame(draw);
    const ImGuiStyle& style = ImGui::GetStyle();
    const auto count = static_cast<float>(buttons);
    const float row = ImGui::GetFontSize() + style.FramePadding.y * 2;
    EXPECT_EQ(height, row * count + style.ItemSpacing.y * (count - 1) + style.WindowPadding.y * 2);
  };
  expect();
  buttons = 4;
  expect();
  buttons = 2;
  expect();
}

TEST_F(Additions, TheUserResizesAChild) {
  ImVec2 border;
  const auto draw = [&] {
    ImGui::SetNextWindowSize({400, 300});
    ImGui::Begin("Parent");
    ImGui::BeginChild("Child", {150, 0}, ImGuiChildFlags_ResizeX);
    ImGui::EndChild();
    border = {ImGui::GetItemRectMax().x + 4, ImGui::GetItemRectMin().y + 20};
    ImGui::End();
  };
  DrawFrame(draw);
  DrawFrame(draw);
  const float x = border.x;
  Play({{.type = kMove, .x = x, .y = border.y},
        {.type = kWait},
        {.type = kButton, .down = true},
        {.type = kMove, .x = x + 40, .y = border.y},
        {.type = kButton, .down = false}},
       draw);
  EXPECT_EQ(border.x, x + 40);
}

}  // namespace
