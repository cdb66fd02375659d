/*
 * Finds one material by id or name and answers with its settings, leaving the world unchanged.
 */
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/materials/MaterialJson.h"
#include "world/World.h"

namespace mcp {
namespace {

ToolOutcome GetMaterial(world::World& world, const json& arguments) {
  // FindMaterial fails the call if no material matches or if several share the name, so
  // MaterialToJson is given exactly one.
  return ToolResult::Json(MaterialToJson(world, FindMaterial(world, arguments)));
}

}  // namespace

Tool MakeGetMaterialTool() {
  return {
      .name = "get_material",
      .title = "Get Material",
      .description =
          "Returns the settings of a material, as set_material takes them. A setting that holds a texture, e.g. an "
          "image, shows as {\"texture\": type, \"image\": file name} instead of a value.",
      .input_schema = MakeObjectSchema(json::object({DescribeMaterialArgument()}), {{"required", {"material"}}}),
      .read_only = true,
      .progress_label = "looking at a material",
      .handler = GetMaterial,
  };
}

}  // namespace mcp
