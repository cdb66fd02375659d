/*
 * Lets a tool accept its own earlier answers as arguments. Some helpers take out members that
 * can't or needn't be set. FollowChange accompanies the call to its result, where FinishChange
 * stores the state before the change in the world's context and adds notes on passed-over values
 * that didn't hold. WasAnswered searches those stored states, so it knows only changes that went
 * through FollowChange.
 */
#include "tools/TakeBack.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "util/Text.h"

namespace mcp {
namespace {

// Context value: the newest states before a change, with the kind of thing that had them.
struct PreviousStates {
  std::deque<std::pair<std::string, json>> newest_last;
};

constexpr std::size_t kMostPreviousStates = 200;
constexpr std::size_t kMaxQuoteBytes = 100;

// The kind of thing that a tool changes stands in its name, and in its answer over the new state.
std::string GetSubject(const Tool& tool) { return tool.name.substr(tool.name.find('_') + 1); }

// Also when one of them was made of rounded values.
bool IsSame(const json& a, const json& b) {
  if (!a.is_number() || !b.is_number()) return a == b;
  // The tolerance is 0.002 up to a size of 1 and 0.2 % of a beyond it: 0.5 matches 0.501, and 500
  // matches 500.9.
  return std::abs(a.get<double>() - b.get<double>()) < 0.002 * std::max(1.0, std::abs(a.get<double>()));
}

void FinishChange(const Tool& tool, world::World& world, const json& passed_over, ToolResult& result) {
  if (result.is_error) return;
  // With exceptions off, text that isn't JSON gives a discarded value, which is no object, so such
  // an answer stays as it is.
  json answer = json::parse(result.content.at(0).value("text", ""), nullptr, false);
  if (!answer.is_object()) return;

  // A tool named set_light would have the subject "light"; a name without an underscore is used
  // whole.
  const std::string subject = GetSubject(tool);
  for (const char* key : {"previous", "removed"}) {
    if (!answer.contains(key)) continue;
    auto& states = world.ctx().emplace<PreviousStates>().newest_last;
    if (states.size() == kMostPreviousStates) states.pop_front();
    states.emplace_back(subject, answer[key]);
  }

  const json previous = answer.value("previous", json()), now = answer.value(subject, json());
  if (!previous.is_object() || !now.is_object()) return;
  for (const auto& [name, value] : passed_over.items()) {
    // A note is due only if the value matches neither state: asking for 5 where it was 3 and still
    // is 3 gives one.
    if (name == "id" || IsSame(value, previous.value(name, json())) || IsSame(value, now.value(name, json()))) continue;
    answer["notes"].push_back(
        fmt::format("{} {} had no effect, it is {}: this tool can't set it, or other settings decide it.", name,
                    util::CutText(ToText(value), kMaxQuoteBytes), ToText(now.value(name, json()))));
    result.content[0]["text"] = ToText(answer);
  }
}

}  // namespace

std::string TakeString(json& arguments, std::string_view name) {
  const auto member = arguments.find(name);
  // A member that isn't a string stays among the arguments, where the schema check can still
  // refuse it.
  if (member == arguments.end() || !member->is_string()) return {};
  std::string text = *member;
  arguments.erase(member);
  return text;
}

void PassOver(json& arguments, std::initializer_list<std::string_view> names) {
  for (const std::string_view name : names) {
    if (const auto member = arguments.find(name); member != arguments.end()) arguments.erase(member);
  }
}

void PassOverUnchanged(json& arguments, const json& current) {
  // Names and switches stay, since a call has to set something.
  for (const auto& [name, value] : current.items()) {
    // The loop runs over current, so erasing from arguments doesn't disturb it.
    const auto given = arguments.find(name);
    if (given != arguments.end() && *given == value && !value.is_string() && !value.is_boolean()) {
      arguments.erase(given);
    }
  }
}

bool HasAll(const json& arguments, std::initializer_list<std::string_view> names) {
  // A member that is null counts as present.
  return std::ranges::all_of(names, [&](std::string_view name) { return arguments.contains(name); });
}

ToolOutcome FollowChange(const Tool& tool, world::World& world, ToolOutcome outcome, json passed_over) {
  if (auto* result = std::get_if<ToolResult>(&outcome)) {
    FinishChange(tool, world, passed_over, *result);
    return outcome;
  }
  // Wraps the continuation so that the answer is finished in the frame it comes. The tool is held
  // by reference and has to outlive the call; passed_over is copied, as the parameter is gone by
  // then.
  return [&tool, passed_over, continuation = std::get<ToolContinuation>(std::move(outcome))](world::World& world,
                                                                                             ToolProgress& progress) {
    std::optional<ToolResult> result = continuation(world, progress);
    if (result) FinishChange(tool, world, passed_over, *result);
    return result;
  };
}

bool WasAnswered(const world::World& world, const Tool& tool, const std::string& setting, const json& value) {
  const auto* previous = world.ctx().find<PreviousStates>();
  const auto has_value = [&, subject = GetSubject(tool)](const auto& state) {
    return state.first == subject && state.second.is_object() && state.second.value(setting, json()) == value;
  };
  // Null is ruled out because a state without the setting also reads as null and would match.
  return previous && !value.is_null() && std::ranges::any_of(previous->newest_last, has_value);
}

}  // namespace mcp
