/*
 * Pairs each tool with a validator built from its schema and takes calls through fixed steps. Run
 * lets the tool's prepare rework the arguments, checks what is left against the schema and only
 * then calls the handler. The outcome of a tool that isn't read-only goes through FollowChange,
 * along with the arguments that prepare took out.
 */
#include "tools/ToolRegistry.h"

#include <algorithm>
#include <stdexcept>

#include "tools/TakeBack.h"

namespace mcp {
namespace {

// The one that a line of the validator is about; empty for the arguments as a whole.
std::string GetArgumentName(const std::string& error) {
  // "/size/width: ..." gives "size" and "/limit: ..." gives "limit". Without a second separator
  // the count is huge and substr stops at the end of the string.
  return error.starts_with('/') ? error.substr(1, error.find_first_of("/:", 1) - 1) : "";
}

}  // namespace

void ToolRegistry::Add(Tool tool) {
  if (Find(tool.name)) throw std::invalid_argument("Duplicate MCP tool: " + tool.name);
  // Built while the tool still holds its schema. If this throws, entries_ is unchanged.
  util::JsonSchemaValidator validator(tool.input_schema);
  entries_.push_back({std::move(tool), std::move(validator)});
}

// The pointer goes into entries_, so a later Add may leave it dangling.
const Tool* ToolRegistry::Find(std::string_view name) const {
  const auto entry = std::ranges::find_if(entries_, [&](const Entry& entry) { return entry.tool.name == name; });
  return entry == entries_.end() ? nullptr : &entry->tool;
}

json ToolRegistry::ListToJson() const {
  json list = json::array();
  for (const auto& [tool, validator] : entries_) {
    list.push_back({{"name", tool.name},
                    {"title", tool.title},
                    {"description", tool.description},
                    {"inputSchema", tool.input_schema},
                    {"annotations",
                     {{"title", tool.title},
                      {"readOnlyHint", tool.read_only},
                      {"destructiveHint", false},
                      {"openWorldHint", false}}}});
  }
  return list;
}

ToolOutcome ToolRegistry::Run(const Tool& tool, world::World& world, json arguments) const {
  json passed_over = json::object();  // what the tool doesn't get to see
  if (tool.prepare && arguments.is_object()) {
    passed_over = arguments;
    // An outcome from prepare ends the call here, without validation or handler.
    if (auto outcome = tool.prepare(world, arguments)) {
      return FollowChange(tool, world, std::move(*outcome), json::object());
    }
    // Leaves just the names that prepare removed: from {a, b} with b taken out, {b} remains.
    for (const auto& [name, value] : arguments.items()) passed_over.erase(name);
  }
  if (const auto error = ValidateArguments(tool, world, arguments)) {
    Fail("Invalid arguments for {}: {}", tool.name, *error);
  }
  if (tool.read_only) return tool.handler(world, arguments);
  return FollowChange(tool, world, tool.handler(world, arguments), std::move(passed_over));
}

std::optional<std::string> ToolRegistry::ValidateArguments(const Tool& tool, const world::World& world,
                                                           const json& arguments) const {
  // Compares addresses, so a copy of a registered tool counts as unknown.
  const auto entry = std::ranges::find_if(entries_, [&](const Entry& entry) { return &entry.tool == &tool; });
  if (entry == entries_.end()) return "Unknown tool: " + tool.name;

  std::vector<std::string> errors = entry->validator.Validate(arguments).errors;
  // Files aren't bound by the tools' ranges, so what was so before may be out of them.
  std::erase_if(errors, [&](const std::string& error) {
    // The contains check has to come first, since operator[] on a const json needs the key to
    // exist.
    const std::string name = GetArgumentName(error);
    return arguments.contains(name) && WasAnswered(world, tool, name, arguments[name]);
  });
  if (errors.empty()) return std::nullopt;
  return fmt::format("{}", fmt::join(errors, "; "));
}

}  // namespace mcp
