/*
 * Answers what the render shows at a point of the picture. The handler only starts a pick: the
 * answer is put together later, in the continuation that Pick returns, once the engine has
 * responded. A miss is an ordinary answer here and not a failure.
 */
#include "tools/Entities.h"
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/scene/Pick.h"

namespace mcp {
namespace {

ToolResult DescribePick(world::World& world, const world::PickingResult& pick) {
  // The scene's bounds go out with a miss, too, so that a point in the sky still tells how large
  // the scene is.
  json answer = {{"hit", pick.hit}, {"scene_bounds", ToJson(pick.scene_bounds)}};
  if (!pick.hit) return ToolResult::Json(answer);

  answer["position"] = ToJson(pick.position);
  answer["distance"] = Round(pick.depth);
  answer["object_bounds"] = ToJson(pick.object_bounds);
  // A normal of length zero has no direction to normalize, so the key is left out.
  if (Length(pick.geometric_normal) > 0) answer["normal"] = ToJson(Normalize(pick.geometric_normal));
  // Without an entity for the UUID the answer has no material key at all.
  if (const auto material = world.GetByUUID(pick.material)) {
    answer["material"] = {{"id", GetId(*material)}, {"name", GetEntityName(*material)}};
  }
  return ToolResult::Json(answer);
}

ToolOutcome PickPoint(world::World& world, const json& arguments) {
  // DescribePick runs once the engine has answered, with the world as it is then.
  return Pick(world, arguments["x"], arguments["y"], DescribePick);
}

}  // namespace

Tool MakePickPointTool() {
  const json properties = {
      {"x", MakeNumberSchema({0, 1}, "From the left edge of the image (0) to the right edge (1).")},
      {"y", MakeNumberSchema({0, 1}, "From the top edge of the image (0) to the bottom edge (1).")},
  };
  return {
      .name = "pick_point",
      .title = "Pick Point",
      .description =
          "Returns what is at a point of the render image: the position in meters in model space (Z is up), the "
          "surface normal, the distance to the camera, the material, and the bounds of the object there and of the "
          "whole scene. Use it to find where things are, e.g. the table to put a light above, the floor height or the "
          "wall to aim a light at. x and y are fractions of the image width and height, from its top-left corner, so "
          "the center is 0.5, 0.5.",
      .input_schema = MakeObjectSchema(properties, {{"required", {"x", "y"}}}),
      .read_only = true,
      .progress_label = "looking around in the scene",
      .handler = PickPoint,
  };
}

}  // namespace mcp
