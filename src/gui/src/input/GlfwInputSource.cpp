/*
 * Collects the input that GLFW reports for a window and hands it out as events. The callbacks find
 * the object through the window's user pointer and append to one queue, which keeps the order of
 * arrival until TakeEvents empties it. Pointer positions are converted to framebuffer pixels only
 * then. Key codes pass through the keyboard layout first and are then translated by two tables
 * that rely on the order of the Key enum.
 */
#include "input/GlfwInputSource.h"

#define GLFW_INCLUDE_NONE
#include <GLFW/glfw3.h>

#include <array>
#include <string>
#include <string_view>

namespace gui {

using namespace world::input;

namespace {

// Works only while the window's user pointer is the one set by the constructor, so no other code
// may use that pointer.
GlfwInputSource& Source(GLFWwindow* window) { return *static_cast<GlfwInputSource*>(glfwGetWindowUserPointer(window)); }

bool IsAnyButtonDown(GLFWwindow* window) {
  for (int button = GLFW_MOUSE_BUTTON_1; button <= GLFW_MOUSE_BUTTON_LAST; ++button) {
    if (glfwGetMouseButton(window, button) == GLFW_PRESS) return true;
  }
  return false;
}

// Takes 6 bits for each following byte and puts the rest into the first. U+00E9 gives 0xC0 | 3 and
// 0x80 | 0x29, that is C3 A9. The caller has to keep out surrogates and values above 0x10FFFF.
std::string ToUtf8(unsigned int code_point) {
  const auto byte = [](unsigned int value) { return static_cast<char>(value); };
  const auto following = [&](int shift) { return byte(0x80 | ((code_point >> shift) & 0x3F)); };
  if (code_point < 0x80) return {byte(code_point)};
  if (code_point < 0x800) return {byte(0xC0 | code_point >> 6), following(0)};
  if (code_point < 0x10000) return {byte(0xE0 | code_point >> 12), following(6), following(0)};
  return {byte(0xF0 | code_point >> 18), following(12), following(6), following(0)};
}

// Consecutive key codes of GLFW that are consecutive keys here too.
struct KeyRange {
  int first;
  int last;
  Key key;
};
// A key is found by its distance from the start: GLFW_KEY_C is 2 after GLFW_KEY_A and becomes the
// second key after Key::kA. Reordering the Key enum inside a range would silently swap keys.
constexpr KeyRange kKeyRanges[] = {
    {GLFW_KEY_0, GLFW_KEY_9, Key::k0},
    {GLFW_KEY_A, GLFW_KEY_Z, Key::kA},
    {GLFW_KEY_F1, GLFW_KEY_F24, Key::kF1},
    {GLFW_KEY_CAPS_LOCK, GLFW_KEY_PAUSE, Key::kCapsLock},
    {GLFW_KEY_KP_0, GLFW_KEY_KP_EQUAL, Key::kKeypad0},
    {GLFW_KEY_WORLD_1, GLFW_KEY_WORLD_1, Key::kOem102},
};

// The others, in the order of the keys.
struct KeyList {
  Key first;
  std::array<int, 24> keys;
};
// The position in a list is the distance from its first key, so GLFW_KEY_RIGHT at index 2 is
// Key::kTab + 2. The second list has only 11 entries; the rest of its array is 0, which
// TranslateKey skips.
constexpr KeyList kKeyLists[] = {
    {Key::kTab,
     {GLFW_KEY_TAB,          GLFW_KEY_LEFT,       GLFW_KEY_RIGHT,       GLFW_KEY_UP,         GLFW_KEY_DOWN,
      GLFW_KEY_PAGE_UP,      GLFW_KEY_PAGE_DOWN,  GLFW_KEY_HOME,        GLFW_KEY_END,        GLFW_KEY_INSERT,
      GLFW_KEY_DELETE,       GLFW_KEY_BACKSPACE,  GLFW_KEY_SPACE,       GLFW_KEY_ENTER,      GLFW_KEY_ESCAPE,
      GLFW_KEY_LEFT_CONTROL, GLFW_KEY_LEFT_SHIFT, GLFW_KEY_LEFT_ALT,    GLFW_KEY_LEFT_SUPER, GLFW_KEY_RIGHT_CONTROL,
      GLFW_KEY_RIGHT_SHIFT,  GLFW_KEY_RIGHT_ALT,  GLFW_KEY_RIGHT_SUPER, GLFW_KEY_MENU}},
    {Key::kApostrophe,
     {GLFW_KEY_APOSTROPHE, GLFW_KEY_COMMA, GLFW_KEY_MINUS, GLFW_KEY_PERIOD, GLFW_KEY_SLASH, GLFW_KEY_SEMICOLON,
      GLFW_KEY_EQUAL, GLFW_KEY_LEFT_BRACKET, GLFW_KEY_BACKSLASH, GLFW_KEY_RIGHT_BRACKET, GLFW_KEY_GRAVE_ACCENT}},
};

}  // namespace

GlfwInputSource::GlfwInputSource(GLFWwindow* window) : window_(window) {
  // Must be set before a callback can run, as they all go through Source.
  glfwSetWindowUserPointer(window, this);
  glfwSetCursorPosCallback(window, [](GLFWwindow* w, double x, double y) {
    Source(w).Add(PointerMove{static_cast<float>(x), static_cast<float>(y)});
  });
  glfwSetCursorEnterCallback(window, [](GLFWwindow* w, int entered) {
    // Reports the position at once, so that consumers needn't wait for the next movement to know
    // where the pointer is.
    if (entered) return Source(w).AddPointer();
    // A drag goes on outside.
    if (!IsAnyButtonDown(w)) Source(w).Add(PointerLeave{});
  });
  glfwSetMouseButtonCallback(window, [](GLFWwindow* w, int button, int action, int) {
    // Ctrl must be known before the click arrives, or a Ctrl+click would look like a plain one.
    Source(w).UpdateModifiers();
    if (button <= GLFW_MOUSE_BUTTON_5) Source(w).Add(MouseButton{button, action == GLFW_PRESS});
  });
  glfwSetScrollCallback(window, [](GLFWwindow* w, double dx, double dy) {
    Source(w).Add(Scroll{static_cast<float>(dx), static_cast<float>(dy)});
  });
  glfwSetKeyCallback(
      window, [](GLFWwindow* w, int key, int scan_code, int action, int) { Source(w).OnKey(key, scan_code, action); });
  glfwSetCharCallback(window, [](GLFWwindow* w, unsigned int code_point) { Source(w).OnCharacter(code_point); });
  glfwSetWindowFocusCallback(window, [](GLFWwindow* w, int focused) { Source(w).Add(Focus{focused != 0}); });
  glfwSetWindowRefreshCallback(window, [](GLFWwindow* w) { Source(w).damaged_ = true; });

  // GLFW only reports changes of the focus, so the state at the start has to be asked for.
  const bool focused = glfwGetWindowAttrib(window, GLFW_FOCUSED) != 0;
  Add(Focus{focused});
  if (focused) AddPointer();
}

// The window must still exist here. Without the reset, GLFW would go on calling into a destroyed
// object.
GlfwInputSource::~GlfwInputSource() {
  glfwSetCursorPosCallback(window_, nullptr);
  glfwSetCursorEnterCallback(window_, nullptr);
  glfwSetMouseButtonCallback(window_, nullptr);
  glfwSetScrollCallback(window_, nullptr);
  glfwSetKeyCallback(window_, nullptr);
  glfwSetCharCallback(window_, nullptr);
  glfwSetWindowFocusCallback(window_, nullptr);
  glfwSetWindowRefreshCallback(window_, nullptr);
  glfwSetWindowUserPointer(window_, nullptr);
}

std::vector<Event> GlfwInputSource::TakeEvents() {
  std::vector<Event> events = std::exchange(events_, {});
  int width = 0;
  int height = 0;
  int framebuffer_width = 0;
  int framebuffer_height = 0;
  glfwGetWindowSize(window_, &width, &height);
  glfwGetFramebufferSize(window_, &framebuffer_width, &framebuffer_height);
  // A minimised window can have no size, which would mean dividing by zero below. The events then
  // keep their window coordinates.
  if (width < 1 || height < 1) return events;

  // A window 800 wide with a framebuffer of 1600 has a scale of 2, so x = 100 becomes 200.
  const float scale_x = static_cast<float>(framebuffer_width) / static_cast<float>(width);
  const float scale_y = static_cast<float>(framebuffer_height) / static_cast<float>(height);
  for (Event& event : events) {
    if (auto* move = std::get_if<PointerMove>(&event)) *move = {move->x * scale_x, move->y * scale_y};
  }
  return events;
}

std::optional<Key> GlfwInputSource::TranslateKey(int glfw_key) {
  for (const KeyRange& range : kKeyRanges) {
    if (glfw_key >= range.first && glfw_key <= range.last) {
      return static_cast<Key>(static_cast<int>(range.key) + glfw_key - range.first);
    }
  }
  for (const KeyList& list : kKeyLists) {
    for (size_t i = 0; i < list.keys.size(); ++i) {
      if (list.keys[i] != 0 && list.keys[i] == glfw_key) return static_cast<Key>(static_cast<size_t>(list.first) + i);
    }
  }
  return std::nullopt;
}

// On a German keyboard the key at GLFW_KEY_Y prints "z" and becomes GLFW_KEY_Z. Keys without a
// printed name, and names of several bytes such as "ö" in UTF-8, keep their own code.
int GlfwInputSource::FollowLayout(int glfw_key, const char* printed_name) {
  const std::string_view name = printed_name ? printed_name : "";
  // The keypad is the same everywhere.
  if (name.size() != 1 || (glfw_key >= GLFW_KEY_KP_0 && glfw_key <= GLFW_KEY_KP_EQUAL)) return glfw_key;

  const char character = name[0];
  if (character >= 'a' && character <= 'z') return character - 'a' + GLFW_KEY_A;
  // For these characters the key code of GLFW is the ASCII code, so the character can be returned
  // as it is. Others, such as the "&" on the 1 key of a French keyboard, fall back to the key
  // itself.
  const bool has_key = (character >= 'A' && character <= 'Z') || (character >= '0' && character <= '9') ||
                       std::string_view("' ,-./;=[\\]`").find(character) != std::string_view::npos;
  return has_key ? character : glfw_key;
}

void GlfwInputSource::AddPointer() {
  double x = 0;
  double y = 0;
  glfwGetCursorPos(window_, &x, &y);
  Add(PointerMove{static_cast<float>(x), static_cast<float>(y)});
}

// Asks for the present state instead of counting presses, which also corrects a modifier whose
// release went to another window. Left and right are merged into one key. The events are sent even
// if nothing changed, so consumers must put up with repeats.
void GlfwInputSource::UpdateModifiers() {
  const auto is_down = [this](int left, int right) {
    return glfwGetKey(window_, left) == GLFW_PRESS || glfwGetKey(window_, right) == GLFW_PRESS;
  };
  Add(KeyboardKey{Key::kCtrl, is_down(GLFW_KEY_LEFT_CONTROL, GLFW_KEY_RIGHT_CONTROL)});
  Add(KeyboardKey{Key::kShift, is_down(GLFW_KEY_LEFT_SHIFT, GLFW_KEY_RIGHT_SHIFT)});
  Add(KeyboardKey{Key::kAlt, is_down(GLFW_KEY_LEFT_ALT, GLFW_KEY_RIGHT_ALT)});
  Add(KeyboardKey{Key::kSuper, is_down(GLFW_KEY_LEFT_SUPER, GLFW_KEY_RIGHT_SUPER)});
}

void GlfwInputSource::OnKey(int glfw_key, int scan_code, int action) {
  // Consumers keep what is down as a state, to which a repeat adds nothing. Repeated characters
  // still arrive through OnCharacter.
  if (action == GLFW_REPEAT) return;
  UpdateModifiers();
  const std::optional<Key> key = TranslateKey(FollowLayout(glfw_key, glfwGetKeyName(glfw_key, scan_code)));
  if (key) Add(KeyboardKey{*key, action == GLFW_PRESS});
}

void GlfwInputSource::OnCharacter(unsigned int code_point) {
  // Neither surrogates nor values from 0x110000 on have a form in UTF-8, and ToUtf8 doesn't check.
  const bool is_surrogate = code_point >= 0xD800 && code_point <= 0xDFFF;
  if (code_point < 0x110000 && !is_surrogate) Add(Text{ToUtf8(code_point)});
}

}  // namespace gui
