/*
 * Deletes the scatter that matches an id or name and answers with the settings it had. The answer
 * is also recorded together with the scatter's state, which is how set_scatter can make it again
 * from that JSON.
 */
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/scatters/ScatterJson.h"
#include "world/World.h"
#include "world/scatter/Scatter.h"

namespace mcp {
namespace {

ToolOutcome RemoveScatter(world::World& world, const json& arguments) {
  const std::string key = arguments["scatter"];
  const auto scatter = FindScatter(world, key);
  if (!scatter) Fail("There's no scatter with the id or name '{}', get_scatters lists them.", key);

  // Must run before the deletion, as it reads the scatter's components and copies its state.
  const json removed = AnswerScatter(world, *scatter);
  world::DeleteScatterEntity(world, *scatter);
  return ToolResult::Json({{"removed", removed}});
}

}  // namespace

Tool MakeRemoveScatterTool() {
  const json properties = {{"scatter", MakeStringSchema("The id or name of the scatter.")}};
  return {
      .name = "remove_scatter",
      .title = "Remove Scatter",
      .description =
          "Removes a scatter and its instances from the render. Returns its settings, so set_scatter can make it "
          "again.",
      .input_schema = MakeObjectSchema(properties, {{"required", {"scatter"}}}),
      .progress_label = "removing a scatter",
      .handler = RemoveScatter,
  };
}

}  // namespace mcp
