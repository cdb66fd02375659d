#include "tools/ToolRegistry.h"

#include <algorithm>
#include <stdexcept>

namespace mcp {

void ToolRegistry::Add(Tool tool) {
  if (Find(tool.name)) throw std::invalid_argument("Duplicate MCP tool: " + tool.name);
  util::JsonSchemaValidator validator(tool.input_schema);
  entries_.push_back({std::move(tool), std::move(validator)});
}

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
  if (tool.prepare && arguments.is_object()) {
    if (auto outcome = tool.prepare(world, arguments)) return std::move(*outcome);
  }
  if (const auto error = ValidateArguments(tool, arguments)) {
    Fail("Invalid arguments for {}: {}", tool.name, *error);
  }
  return tool.handler(world, arguments);
}

std::optional<std::string> ToolRegistry::ValidateArguments(const Tool& tool, const json& arguments) const {
  const auto entry = std::ranges::find_if(entries_, [&](const Entry& entry) { return &entry.tool == &tool; });
  if (entry == entries_.end()) return "Unknown tool: " + tool.name;

  const auto result = entry->validator.Validate(arguments);
  if (result.is_valid) return std::nullopt;
  return fmt::format("{}", fmt::join(result.errors, "; "));
}

}  // namespace mcp
