#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "tools/Tool.h"
#include "util/JsonSchemaValidator.h"

namespace mcp {

// The tools in the order in which agents see them. Once it is filled, any thread may read it.
class ToolRegistry {
 public:
  // Throws for a name that is taken and for a schema that can't be checked.
  void Add(Tool tool);

  // Null when there is none.
  const Tool* Find(std::string_view name) const;

  json ListToJson() const;

  // Checks the arguments and calls the tool, which is one that Find returned. Fails the call when they are wrong.
  ToolOutcome Run(const Tool& tool, world::World& world, json arguments) const;

 private:
  // What is wrong with the arguments, if anything.
  std::optional<std::string> ValidateArguments(const Tool& tool, const world::World& world,
                                               const json& arguments) const;

  struct Entry {
    Tool tool;
    util::JsonSchemaValidator validator;
  };

  std::vector<Entry> entries_;
};

}  // namespace mcp
