/*
 * Makes the tool that plays a list of mouse and keyboard events into the UI. CheckEventTypes, set
 * as the tool's prepare step, rejects unknown event names with a readable message; SendUiInput
 * then turns each event into a step, limits the length of the whole sequence and queues it through
 * AskWindow as one request. The names in kEventTypes tie the check, the schema forms and the step
 * enum together.
 */
#include <algorithm>

#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/window/AskWindow.h"
#include "util/Text.h"

namespace mcp {
namespace {

using world::UiInputStepType;

// Limits the sum over a sequence, which the schema can't: it bounds a single wait at 120 frames
// and the list at 256 events. Five waits of 120 add up to 600 and don't exceed it.
constexpr int kMaxFrames = 600;

// By the values of UiInputStepType.
constexpr std::string_view kEventTypes[] = {"move", "button", "wheel", "key", "text", "wait"};

// The schema could only say that an event fits none of its forms.
std::optional<ToolOutcome> CheckEventTypes(world::World&, json& arguments) {
  const json events = arguments.value("events", json());
  // A wrong shape is passed over here, since this step reports nothing but unknown names.
  if (!events.is_array()) return std::nullopt;
  for (const json& event : events) {
    // Null for an event that is no object or has no type, so the test below skips it.
    const json type = event.is_object() ? event.value("type", json()) : json();
    if (type.is_string() && std::ranges::count(kEventTypes, type.get<std::string>()) == 0) {
      Fail("There's no event '{}', the events are {}.", util::CutText(type.get<std::string>(), 40),
           fmt::join(kEventTypes, ", "));
    }
  }
  return std::nullopt;
}

// The position of the name is the enum value: "wheel" is found at 2 and becomes the value 2. A
// name that isn't in the list would give 6, past the last type, so it has to be checked before.
UiInputStepType ReadStepType(const json& name) {
  return static_cast<UiInputStepType>(std::ranges::find(kEventTypes, name.get<std::string>()) - kEventTypes);
}

world::UiInputStep ReadStep(const json& event) {
  world::UiInputStep step{.type = ReadStepType(event["type"])};
  // An event carries only the fields of its own form; the others keep the defaults of the step.
  ReadIfGiven(event, "x", step.x);
  ReadIfGiven(event, "y", step.y);
  ReadIfGiven(event, "button", step.button);
  ReadIfGiven(event, "down", step.down);
  ReadIfGiven(event, "text", step.text);
  // Key names and typed text share one field, and the step's type tells them apart.
  ReadIfGiven(event, "key", step.text);
  ReadIfGiven(event, "frames", step.frames);
  if (step.text.find('\0') != std::string::npos) Fail("Input cannot contain NUL.");
  return step;
}

ToolOutcome SendUiInput(world::World& world, const json& arguments) {
  world::UiAutomationRequest request;
  int frames = 0;
  // Adds up the frames of every step, not just the waits; a step without the field counts with its
  // default.
  for (const json& event : arguments["events"]) frames += request.steps.emplace_back(ReadStep(event)).frames;
  // Checked before anything is queued, so a sequence that is too long has no effect at all.
  if (frames > kMaxFrames) Fail("An input sequence may take at most {} frames.", kMaxFrames);

  return AskWindow(world, std::move(request), [](const world::UiAutomationRequest&) {
    return ToolResult::Text("Input sequence completed; all held inputs released.");
  });
}

// Builds the form of one event. Its type admits a single name and is required, so an event can
// match no more than one form, as oneOf demands.
json MakeUiEventSchema(std::string_view type, json properties, std::vector<std::string_view> required) {
  properties["type"] = {{"type", "string"}, {"enum", {type}}};
  required.push_back("type");
  return MakeObjectSchema(std::move(properties), {{"required", required}});
}

}  // namespace

Tool MakeSendUiInputTool() {
  const json pixel = MakeNumberSchema({0, 8192}, "Framebuffer pixels from the top-left.");
  const json button = MakeIntegerSchema({0, 4}, "0 left, 1 right, 2 middle, 3/4 extra.");
  const json down = MakeBooleanSchema("Press when true, release when false.");
  const json steps = MakeNumberSchema({-100, 100}, "Scroll steps; positive x is right, positive y is up.");
  const json key = {{"type", "string"}, {"minLength", 1}, {"maxLength", 32}};
  const json text = {{"type", "string"}, {"maxLength", 4096}};
  const json frames = MakeIntegerSchema({1, 120}, "Frames to let the UI update.");
  const json forms = {
      MakeUiEventSchema("move", {{"x", pixel}, {"y", pixel}}, {"x", "y"}),
      MakeUiEventSchema("button", {{"button", button}, {"down", down}}, {"button", "down"}),
      MakeUiEventSchema("wheel", {{"x", steps}, {"y", steps}}, {"x", "y"}),
      MakeUiEventSchema("key", {{"key", key}, {"down", down}}, {"key", "down"}),
      MakeUiEventSchema("text", {{"text", text}}, {"text"}),
      MakeUiEventSchema("wait", {{"frames", frames}}, {"frames"}),
  };
  const json events = {{"type", "array"}, {"minItems", 1}, {"maxItems", 256}, {"items", {{"oneOf", forms}}}};
  return {
      .name = "send_ui_input",
      .title = "Send Application Input",
      .description =
          "Injects an ordered sequence into the application's normal UI input handling, one event per frame. Use "
          "move/button down/button up to click, or moves between down/up to drag. Keys use application key names: A-Z, "
          "0-9, Enter, Escape, Tab, Space, Backspace, Delete, LeftArrow, F1, etc.; Ctrl, Shift, Alt and Super are "
          "modifiers. Use text for UTF-8 typing into a focused field. Use wait to allow UI updates. All held buttons "
          "and keys are released at completion or cancellation; holds must stay in one sequence. Sequences are "
          "serialized. Native OS dialogs are outside this interface. Capture the window afterward to inspect the "
          "result.",
      .input_schema = MakeObjectSchema({{"events", events}}, {{"required", {"events"}}}),
      .progress_label = "using the application",
      .prepare = CheckEventTypes,
      .handler = SendUiInput,
  };
}

}  // namespace mcp
