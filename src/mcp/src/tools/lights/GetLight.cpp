/*
 * Looks up a light by id or name and returns its settings in the form that set_light takes.
 */
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/lights/LightJson.h"
#include "world/World.h"

namespace mcp {
namespace {

ToolOutcome GetLight(world::World& world, const json& arguments) {
  return ToolResult::Json(LightToJson(world, FindLight(world, arguments)));
}

}  // namespace

Tool MakeGetLightTool() {
  // DescribeLightArgument returns a name and its schema as a pair; json::object makes a property
  // of it, where bare braces could be read as an array.
  return {
      .name = "get_light",
      .title = "Get Light",
      .description =
          "Returns the settings of a light as set_light takes them, with its position and direction in meters, and "
          "where it was placed: in SketchUp, in Lumentide, or the SketchUp (environment) sun.",
      .input_schema = MakeObjectSchema(json::object({DescribeLightArgument()}), {{"required", {"light"}}}),
      .read_only = true,
      .progress_label = "looking at a light",
      .handler = GetLight,
  };
}

}  // namespace mcp
