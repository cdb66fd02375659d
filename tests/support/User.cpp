/*
 * Operates the interface as a person would: finds controls by the text on screen, then plays mouse
 * and key steps at their place. Search draws frames and scrolls until FindInSight has a match, and
 * Get throws if there is none. Actions build a list of steps, which Act completes with a modifier
 * and a rest; Play queues it as a request and draws frames until that is done. Frames advance only
 * through `draw_frame_`, so a place that was found holds only until the interface moves.
 */
#include "User.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <string_view>

#include "ScreenContents.h"
#include "imaging/ImageOutput.h"
#include "world/World.h"

using enum world::UiInputStepType;

namespace {

constexpr int kFramesToRest = 4;
constexpr int kFramesToTooltip = 14;

world::UiInputStep Move(cgmath::Point2f place) { return {.type = kMove, .x = place.x, .y = place.y}; }
world::UiInputStep Button(bool down, int button = 0) { return {.type = kButton, .button = button, .down = down}; }
world::UiInputStep Key(const std::string& key, bool down) { return {.type = kKey, .down = down, .text = key}; }

// Without the icons, which lie in Unicode's area for private use, and the spaces around them.
std::string_view GetWords(std::string_view text) {
  // U+E000 to U+EFFF take three bytes in UTF-8, the first of them 0xEE. An icon, a space and
  // "Save" give "Save"; spaces at the end stay.
  constexpr std::size_t kIconBytes = 3;
  while (text.starts_with(' ') || text.starts_with('\xEE')) text.remove_prefix(text[0] == ' ' ? 1 : kIconBytes);
  return text;
}

template <class Condition>
std::string JoinTexts(const char* separator, Condition condition) {
  std::string joined;
  for (const ScreenText& text : ReadScreenTexts()) {
    if (condition(text)) joined += (joined.empty() ? "" : separator) + text.text;
  }
  return joined;
}

std::string JoinTexts(const char* separator) {
  return JoinTexts(separator, [](const ScreenText&) { return true; });
}

bool IsTooltip(const ScreenText& text) { return text.window->Flags & ImGuiWindowFlags_Tooltip; }

// The nearest one in the same row that begins at `x` or later.
std::optional<ScreenControl> FindToTheRight(const std::vector<ScreenControl>& controls, const ScreenControl& start,
                                            float x) {
  const float y = start.place.GetCenter().y;
  std::optional<ScreenControl> nearest;
  for (const ScreenControl& control : controls) {
    const ImRect& place = control.place;
    if (control.window->RootWindow != start.window->RootWindow) continue;
    // The row is the one in which the start's centre lies. One pixel of overlap is allowed: after
    // a label that ends at 120, a control that begins at 119 still counts.
    if (y < place.Min.y || y > place.Max.y || place.Min.x < x - 1) continue;
    if (!nearest || place.Min.x < nearest->place.Min.x) nearest = control;
  }
  return nearest;
}

// The first one that is drawn under the label.
std::optional<ScreenControl> FindBelow(const std::vector<ScreenControl>& controls, const ScreenControl& label) {
  const auto found = std::ranges::find_if(controls, [&](const ScreenControl& control) {
    return control.window == label.window && control.place.Min.y >= label.place.Max.y;
  });
  return found == controls.end() ? std::nullopt : std::optional(*found);
}

// Several controls can contain a text, such as a button on a wide row; the smallest one wins. A
// text on no control belongs to the nearest control at its right, and without one it stands for
// itself, with id 0 and enabled.
ScreenControl FindControlOf(const std::vector<ScreenControl>& controls, const ScreenText& text) {
  std::optional<ScreenControl> smallest;
  for (const ScreenControl& control : controls) {
    if (control.window != text.window || !control.bounds.Contains(text.place.GetCenter())) continue;
    if (!smallest || control.bounds.GetArea() < smallest->bounds.GetArea()) smallest = control;
  }
  if (smallest) return *smallest;
  const ScreenControl itself{.bounds = text.place, .place = text.place, .window = text.window};
  return FindToTheRight(controls, itself, text.place.Max.x).value_or(itself);
}

// Leaves only those of the topmost popup that has any.
void PreferPopups(std::vector<ScreenControl>& matches) {
  for (int i = GImGui->OpenPopupStack.Size - 1; i >= 0; --i) {
    // A popup that has no window yet contains no match and is passed over. If no popup has a
    // match, all matches stay.
    const ImGuiWindow* popup = GImGui->OpenPopupStack[i].Window;
    const auto is_outside = [popup](const ScreenControl& match) {
      return !popup || (match.window != popup && match.window->RootWindow != popup);
    };
    if (std::ranges::all_of(matches, is_outside)) continue;
    std::erase_if(matches, is_outside);
    return;
  }
}

}  // namespace

std::optional<User::Found> User::FindInSight(const Control& wanted) {
  const std::vector<ScreenControl> controls = ReadScreenControls();
  std::vector<ScreenControl> matches;
  for (const ScreenText& text : ReadScreenTexts()) {
    if (IsTooltip(text) || (text.text != wanted.label && GetWords(text.text) != wanted.label)) continue;
    matches.push_back(FindControlOf(controls, text));
  }
  if (matches.empty()) {
    // If no text matches, controls are found by their id, hashed anew from the label and the seed
    // they were added with, so hidden labels such as "##name" work too.
    std::ranges::copy_if(controls, std::back_inserter(matches), [&](const ScreenControl& control) {
      return control.id == ImHashStr(wanted.label.c_str(), 0, control.id_seed);
    });
  }
  PreferPopups(matches);
  if (wanted.index >= std::ssize(matches)) return std::nullopt;

  std::optional<ScreenControl> match = matches[static_cast<std::size_t>(wanted.index)];
  if (wanted.below) match = FindBelow(controls, *match);
  // Each step starts at the right edge of the last control: with three fields in a row and the
  // first one matched, a skip of 2 gives the third.
  for (int i = 0; match && i < wanted.skip; ++i) match = FindToTheRight(controls, *match, match->place.Max.x);
  if (!match) return std::nullopt;
  const ImRect& place = match->place;
  return Found{{place.Min.x, place.Min.y, place.GetWidth(), place.GetHeight()}, match->enabled};
}

std::optional<User::Found> User::Search(const Control& control) {
  Wait(2);
  if (const auto found = FindInSight(control)) return found;

  // Each window that scrolls is looked through from its top, half a page at a time.
  const ImVector<ImGuiWindow*> windows = GImGui->Windows;
  for (ImGuiWindow* window : windows) {
    if (!window->Active || window->ScrollMax.y <= 0 || (window->Flags & ImGuiWindowFlags_NoScrollbar)) continue;
    const float start = window->Scroll.y;
    const float step = std::max(window->Size.y / 2, 1.0f);
    // With a height of 400 and a ScrollMax of 500 the stops are 0, 200, 400 and 600; Dear ImGui
    // limits the last to 500, so the end is seen too. A match leaves the window scrolled, as its
    // place is valid only there.
    for (float y = 0; y < window->ScrollMax.y + step; y += step) {
      ImGui::SetScrollY(window, y);
      Wait(kFramesToRest);
      if (const auto found = FindInSight(control)) return found;
    }
    ImGui::SetScrollY(window, start);
    Wait(kFramesToRest);
  }
  return std::nullopt;
}

User::Found User::Get(const Control& control) {
  if (const auto found = Search(control)) return *found;
  throw std::runtime_error("There is no \"" + control.label + "\" among: " + JoinTexts(" | "));
}

cgmath::Point2f User::GetCenter(const Control& control) {
  const cgmath::Rectangle<float> place = Locate(control);
  return {place.x + place.width / 2, place.y + place.height / 2};
}

bool User::Sees(const std::string& text) {
  Wait(2);
  // Texts are joined with spaces, so a phrase may span neighbours: "Save" followed by "As" is
  // found as "Save As".
  return JoinTexts(" ").find(text) != std::string::npos;
}

std::string User::ReadValue(const Control& control) {
  const auto [x, y, width, height] = Locate(control);
  const ImRect place(x, y, x + width, y + height);
  return JoinTexts(" ",
                   [&](const ScreenText& text) { return !IsTooltip(text) && place.Contains(text.place.GetCenter()); });
}

std::string User::ReadTooltip(const Control& control) { return ReadTooltipAt(GetCenter(control)); }

std::string User::ReadTooltipAt(cgmath::Point2f place) {
  Play({Move(place), {.type = kWait, .frames = kFramesToTooltip}});
  return JoinTexts(" ", IsTooltip);
}

void User::ClickAt(cgmath::Point2f place, const std::string& modifier) {
  // Two clicks in a row are no double click. A frame passes for items that overlap to learn which one is hovered.
  Wait(1);
  std::ranges::fill(ImGui::GetIO().MouseClickedTime, -DBL_MAX);
  Act({Move(place), {.type = kWait}, Button(true), Button(false)}, modifier);
}

void User::DoubleClick(const Control& control) {
  const cgmath::Point2f place = GetCenter(control);
  // Forgets earlier clicks, so that the first press here isn't taken for the second of a pair.
  std::ranges::fill(ImGui::GetIO().MouseClickedTime, -DBL_MAX);
  Act({Move(place), {.type = kWait}, Button(true), Button(false), Button(true), Button(false)});
}

void User::RightClick(const Control& control) {
  Act({Move(GetCenter(control)), {.type = kWait}, Button(true, 1), Button(false, 1)});
}

void User::ClickByTooltip(const std::string& start) {
  Wait(2);
  for (const ScreenControl& control : ReadScreenControls()) {
    // Resting on each control would take long.
    if (control.place.GetWidth() > 3 * control.place.GetHeight()) continue;
    // The loop runs over a copy of the controls, so the frames drawn while waiting for tooltips
    // don't disturb it.
    const cgmath::Point2f place{control.place.GetCenter().x, control.place.GetCenter().y};
    if (ReadTooltipAt(place).starts_with(start)) return ClickAt(place);
  }
  throw std::runtime_error("No button has the tooltip \"" + start + "\".");
}

void User::Choose(const std::vector<Control>& path) {
  // Each control is searched for only after the click before it, which may have opened the menu
  // that holds it.
  for (const Control& control : path) Click(control);
}

void User::Drag(const Control& control, float right, float down) {
  const cgmath::Point2f from = GetCenter(control);
  DragAt(from, {from.x + right, from.y + down});
}

void User::DragAt(cgmath::Point2f from, cgmath::Point2f to) {
  Wait(1);
  std::ranges::fill(ImGui::GetIO().MouseClickedTime, -DBL_MAX);
  Act({Move(from),
       {.type = kWait},
       Button(true),
       Move({(from.x + to.x) / 2, (from.y + to.y) / 2}),
       Move(to),
       {.type = kWait, .frames = 2},
       Button(false)});
}

// Ctrl and a click turn Dear ImGui's sliders and drag fields into text inputs. Ctrl+A selects the
// old value so that typing replaces it; an empty text types nothing, so Backspace has to clear it.
void User::Enter(const Control& control, const std::string& text) {
  Click(control, "Ctrl");
  Press("Ctrl+A");
  if (text.empty()) Press("Backspace");
  Type(text);
  Press("Enter");
}

void User::Type(const std::string& text) { Act({{.type = kText, .text = text}}); }

void User::Press(const std::string& keys) {
  // "Ctrl+A" gives the modifier "Ctrl" and the key "A"; a key without a plus is pressed alone.
  // Only the first plus divides, so there can be one modifier.
  const std::size_t plus = keys.find('+');
  const std::string key = plus == std::string::npos ? keys : keys.substr(plus + 1);
  Act({Key(key, true), Key(key, false)}, plus == std::string::npos ? "" : keys.substr(0, plus));
}

void User::Act(Steps steps, const std::string& modifier) {
  if (!modifier.empty()) {
    steps.insert(steps.begin(), Key(modifier, true));
    steps.push_back(Key(modifier, false));
  }
  // The frames of rest belong to the request, so they come before it is done.
  steps.push_back({.type = kWait, .frames = kFramesToRest - 1});
  const std::string error = Play(std::move(steps))->error;
  if (!error.empty()) throw std::runtime_error(error);
}

void User::Wait(int frames) {
  for (int frame = 0; frame < frames; ++frame) draw_frame_();
}

void User::WaitFor(const std::function<bool()>& condition) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  // Checked before each frame, so nothing is drawn if it already holds. The limit is real time,
  // not a number of frames.
  while (!condition()) {
    if (std::chrono::steady_clock::now() > end) throw std::runtime_error("This takes too long.");
    draw_frame_();
  }
}

std::shared_ptr<world::UiAutomationRequest> User::Play(Steps steps, bool capture) {
  Wait(1);  // so that there is something to click
  auto request = std::make_shared<world::UiAutomationRequest>();
  request->steps = std::move(steps);
  request->capture_window = capture;
  // The queue and this method share the request, whose results are filled in while WaitFor draws
  // frames.
  world_.ctx().get<world::UiAutomation>().requests.push_back(request);
  WaitFor([&] { return request->done; });
  return request;
}

void User::SaveScreenshot(const std::string& png_path) {
  Wait(kFramesToRest);
  const auto capture = Play({}, true);
  const auto [width, height] = capture->framebuffer_size;
  imaging::ImageOutput().SaveRgba8AsPng(util::Path(png_path), capture->pixels, width, height);
}
