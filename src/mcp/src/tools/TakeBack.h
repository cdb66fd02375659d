#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "tools/Entities.h"
#include "tools/Tool.h"

// What a tool answers as the previous state, or as removed, it takes back as it is, so that undoing a change costs one
// call. These help a tool to make its arguments of such an answer (Tool::prepare).
namespace mcp {

// The string of this name, taken out of the arguments. Empty if there is none.
std::string TakeString(json& arguments, std::string_view name);

// Drops members that tell something but can't be set.
void PassOver(json& arguments, std::initializer_list<std::string_view> names);

// Drops the numbers and textures that are so already: answers are rounded, and files aren't bound by the tools' ranges,
// so that setting them again would change them or be refused.
void PassOverUnchanged(json& arguments, const json& current);

bool HasAll(const json& arguments, std::initializer_list<std::string_view> names);

// Follows a call that may change something to its answer: notes there which of the arguments that were passed over ask
// for what isn't so, and keeps the previous state for WasAnswered.
ToolOutcome FollowChange(const Tool& tool, world::World& world, ToolOutcome outcome, json passed_over);

// Whether a setting had this value before a change, by an answer about the same kind of thing.
bool WasAnswered(const world::World& world, const Tool& tool, const std::string& setting, const json& value);

// Context value: what was removed and came back has a new id, while answers from before still name the old one.
struct RenewedIds {
  std::unordered_map<std::string, std::string> by_old_id;

  std::string GetNewest(std::string id) const {
    for (auto found = by_old_id.find(id); found != by_old_id.end(); found = by_old_id.find(id)) id = found->second;
    return id;
  }
};

// Answers name their thing by `id` and `name`, calls by an argument like "light". Refuses an id of another thing than
// the argument names; one of a thing that is gone says nothing.
template <class Component>
void TakeIdentity(world::World& world, json& arguments, const std::string& argument) {
  const RenewedIds& renewed = world.ctx().emplace<RenewedIds>();
  const std::string id = renewed.GetNewest(TakeString(arguments, "id")), name = TakeString(arguments, "name");
  if (arguments.contains(argument) && arguments[argument].is_string()) {
    arguments[argument] = renewed.GetNewest(arguments[argument]);
  }
  std::optional<world::Entity> thing;
  for (const auto entity : world.view<Component>()) {
    if (GetId(world.GetEntity(entity)) == id) thing = world.GetEntity(entity);
  }
  if (!name.empty() && arguments.size() == 1 && arguments.contains(argument)) {
    Refuse("This tool can't give a {} another name.", argument);
  }
  if (!arguments.contains(argument)) {
    if (thing || !name.empty()) arguments[argument] = thing ? id : name;
  } else if (thing) {
    const json& key = arguments[argument];
    if (key != id && key != name && key != GetEntityName(*thing)) {
      Refuse("The id {} is that of another {} than {}.", id, argument, ToText(key));
    }
    arguments[argument] = id;
  }
}

// Context value: the states behind the newest answers, for what an answer only names.
template <class State>
class AnsweredStates {
 public:
  void Add(json answer, State state) {
    if (states_.size() == kMostStates) states_.erase(states_.begin());
    states_.emplace_back(std::move(answer), std::move(state));
  }

  // Null when the answer wasn't given, or long ago.
  const State* Find(const json& answer) const {
    for (auto state = states_.rbegin(); state != states_.rend(); ++state) {
      if (state->first == answer) return &state->second;
    }
    return nullptr;
  }

 private:
  static constexpr std::size_t kMostStates = 200;

  std::vector<std::pair<json, State>> states_;
};

}  // namespace mcp
