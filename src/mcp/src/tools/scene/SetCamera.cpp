/*
 * Changes the newest camera and describes it as JSON. TakeBack first drops from the arguments what
 * an earlier answer only repeats, then SetCamera checks the call, keeps the previous state and
 * writes the settings. It ends at once, or with a continuation that waits for a pick (focus_at) or
 * for SketchUp to move its camera. GetCamera writes the format that TakeBack recognizes, so a key
 * added to one of them concerns the other.
 */
#include <algorithm>
#include <cmath>

#include "tools/Entities.h"
#include "tools/FieldSettings.h"
#include "tools/HostRequests.h"
#include "tools/SceneJson.h"
#include "tools/TakeBack.h"
#include "tools/ToolSet.h"
#include "tools/scene/Pick.h"
#include "world/scene/CameraFields.h"
#include "world/scene/Lens.h"
#include "world/scene/PinholeCamera.h"
#include "world/scene/VerticalFov.h"
#include "world/sketchup/SketchUpView.h"

namespace mcp {
namespace {

using world::Camera;

// Used in both directions, so that an answer can be sent back: a blurriness of 0.5 is stored as a
// lens radius of 0.25 and reported as 0.5 again.
constexpr float kBlurrinessPerLensRadius = 2;
// With position and target closer than this, ReadLookAt gets no direction and refuses the call.
constexpr float kMinTargetDistance = 0.0001f;  // metres

// The presence of the request queue in the context is what tells SketchUp from the standalone app
// here.
bool IsInSketchUp(const world::World& world) { return world.ctx().contains<world::SketchUpCameraRequests>(); }

// Fail doesn't return, so the entity is only dereferenced when there is one.
world::Entity GetCameraEntity(world::World& world) {
  const auto entity = world::FindNewestEntity<Camera>(world);
  if (!entity) Fail("There's no camera.");
  return *entity;
}

// Reads the camera anew, so it has to be called after the changes, while `previous` must have been
// taken before them.
ToolResult Report(const world::World& world, const json& previous) {
  return ToolResult::Json({{"camera", GetCamera(world)}, {"previous", previous}});
}

// Compares in degrees, as the two values were rounded separately: a fov of 60 matches a focal
// length that converts to 60.005, but not one that converts to 60.02. Null or missing values match
// nothing.
bool AreSameAngle(const json& fov, const json& focal_length) {
  constexpr double kTolerance = 0.01;  // degrees: both are rounded
  return fov.is_number() && focal_length.is_number() &&
         std::abs(world::FocalLengthToFov(focal_length) - fov.get<double>()) < kTolerance;
}

std::optional<ToolOutcome> TakeBack(world::World& world, json& arguments) {
  // GetCamera answers with both for a perspective camera, which CheckCombination would refuse. The
  // focal length goes, because it's derived from the stored angle. Two values that disagree both
  // stay and are refused there.
  if (HasAll(arguments, {"fov", "focal_length"}) && AreSameAngle(arguments["fov"], arguments["focal_length"])) {
    PassOver(arguments, {"focal_length"});
    // The angle was SketchUp's own, so it has to go as well: fov beside a true fov_from_sketchup
    // is refused.
    if (arguments.value("fov_from_sketchup", json()) == true) PassOver(arguments, {"fov"});
  }
  // GetCamera writes these five for each projection, so a call with all of them counts as a whole
  // camera sent back. With fewer, the rest are plain wishes and stay.
  if (!HasAll(arguments, {"position", "target", "projection", "resolution", "near_clip_depth"})) return std::nullopt;

  // Part of the answer for an orthographic camera, but no setting of this tool.
  PassOver(arguments, {"ortho_height"});
  if (IsInSketchUp(world)) PassOver(arguments, {"projection"});
  // What equals the current camera is no wish to change it. An unchanged fov, for example, would
  // otherwise turn on perspective_override_fov in ReadSettings.
  PassOverUnchanged(arguments, GetCamera(world));
  return std::nullopt;
}

// Runs before anything is written, so a refused call leaves the camera as it was.
void CheckCombination(const json& arguments, bool in_sketchup) {
  if (arguments.contains("focus_at")) {
    // The point is a fraction of the picture that is rendered now. After a change of view or size
    // the same fraction would lie on something else.
    if (const auto framing = FindGiven(arguments, {"position", "target", "fov", "focal_length", "fov_from_sketchup",
                                                   "resolution", "projection"})) {
      Refuse("focus_at picks in the render as it is, so change {} in another call first.", *framing);
    }
    // Only a true auto_focus contradicts the point. False passes, as Focus turns it off anyway.
    if (arguments.contains("focus_distance") || arguments.value("auto_focus", false)) {
      Refuse("focus_at sets the focus distance, leave out focus_distance and auto_focus.");
    }
  }
  if (arguments.contains("fov") && arguments.contains("focal_length")) {
    Refuse("Give either fov or focal_length, they're the same setting.");
  }
  // False beside fov passes, since a given angle overrides SketchUp's in any case.
  if (arguments.value("fov_from_sketchup", false) && FindGiven(arguments, {"fov", "focal_length"})) {
    Refuse("fov_from_sketchup takes SketchUp's field of view, leave out fov and focal_length.");
  }
  if (in_sketchup && arguments.contains("projection")) {
    Refuse("In SketchUp the projection follows SketchUp's camera (Camera > Perspective, Parallel Projection).");
  }
  if (!in_sketchup && arguments.contains("fov_from_sketchup")) Refuse("fov_from_sketchup only applies in SketchUp.");
}

// Empty when the call doesn't move the camera.
std::optional<cgmath::LookAt> ReadLookAt(const json& arguments, const cgmath::LookAt& current) {
  if (!FindGiven(arguments, {"position", "target"})) return std::nullopt;

  // What isn't given comes from the current camera: with only a position, the camera moves and
  // turns to keep its target in view.
  const cgmath::Point3f position = ReadPoint(arguments, "position").value_or(current.position);
  const cgmath::Point3f target = ReadPoint(arguments, "target").value_or(current.target);
  const auto direction = GetDirection(position, target, kMinTargetDistance);
  if (!direction) Refuse("The camera would look at its own position.");

  // An up vector parallel to the view leaves the roll undefined, so Y replaces Z when the camera
  // looks nearly straight up or down. For a unit direction, 0.999 is about 2.6 degrees from the
  // vertical.
  const bool is_vertical = std::abs(direction->z) > 0.999f;
  return cgmath::LookAt{position, target, is_vertical ? cgmath::Vector3f{0, 1, 0} : cgmath::Vector3f{0, 0, 1}};
}

// ReadFields takes the settings that have a field description, the lines after it those that need
// a conversion or have a different form in the JSON. CheckCombination must have run before, as the
// order here would otherwise decide between contradicting settings.
void ReadSettings(const json& arguments, Camera& camera) {
  ReadFields(arguments, camera);
  ReadIfGiven(arguments, "projection", camera.projection_type);
  if (arguments.contains("focal_length")) {
    camera.perspective_horizontal_fov_deg = world::FocalLengthToFov(arguments["focal_length"]);
  }
  // An angle given in either unit detaches the camera from SketchUp's field of view until
  // fov_from_sketchup attaches it again.
  if (FindGiven(arguments, {"fov", "focal_length"})) camera.perspective_override_fov = true;
  if (arguments.value("fov_from_sketchup", false)) camera.perspective_override_fov = false;
  if (arguments.contains("resolution")) {
    camera.resolution = {arguments["resolution"]["width"], arguments["resolution"]["height"]};
  }
  if (arguments.contains("blurriness")) {
    camera.perspective_lens_radius = arguments["blurriness"].get<float>() / kBlurrinessPerLensRadius;
  }
}

// Runs when the pick is answered, maybe many polls after the call. So it looks the camera up again
// instead of keeping a reference, and `previous` is bound from the time of the call.
ToolResult Focus(const json& previous, world::World& world, const world::PickingResult& pick) {
  if (!pick.hit) Fail("There's nothing at focus_at to focus on, e.g. it's the sky.");

  const world::Entity entity = GetCameraEntity(world);
  auto& camera = entity.Get<Camera>();
  // Computed from the camera and the picked position, and not taken from the pick's own depth.
  camera.perspective_focal_distance = world::GetViewDistance(camera, pick.position);
  // The focal distance only counts without auto focus.
  camera.perspective_auto_focus = false;
  entity.MarkDirty();

  ToolResult result = Report(world, previous);
  if (!camera.perspective_enable_dof) {
    result.AddText(ToText({{"note", "depth_of_field is off, so the focus doesn't show yet."}}));
  }
  return result;
}

// The new view comes back as any other that SketchUp reports.
ToolContinuation MoveSketchUpCamera(world::World& world, const cgmath::LookAt& look_at, const json& previous) {
  // Only eye and target are sent. The id finds the answer to this request among those of other
  // calls.
  const std::uint64_t id = AddRequest(world.ctx().get<world::SketchUpCameraRequests>(),
                                      {.eye = ToVector(look_at.position), .target = ToVector(look_at.target)});

  // The captures are copies, because the continuation outlives the call that made it.
  return [id, previous](world::World& world, ToolProgress& progress) -> std::optional<ToolResult> {
    progress.text = "moving the SketchUp camera";
    // No value means that SketchUp hasn't answered yet, an empty text that it has moved the
    // camera, and another text is its error.
    const auto error = TakeAnswer(world.ctx().get<world::SketchUpCameraRequests>(), id, progress);
    if (!error) return std::nullopt;
    if (!error->empty()) Fail("SketchUp didn't move its camera: {}", *error);
    return Report(world, previous);
  };
}

ToolOutcome SetCamera(world::World& world, const json& arguments) {
  const world::Entity entity = GetCameraEntity(world);
  auto& camera = entity.Get<Camera>();
  CheckCombination(arguments, IsInSketchUp(world));
  // Read before the first write, since it can refuse the call, too.
  const auto look_at = ReadLookAt(arguments, camera.look_at);

  const json previous = GetCamera(world);
  // ReadSettings overwrites the resolution, and KeepVerticalFov needs the old one to compare with.
  const cgmath::Size<int> resolution = camera.resolution;
  ReadSettings(arguments, camera);
  world::KeepVerticalFov(entity, resolution);
  // After ReadSettings, which has just cleared the override, so SketchUp's angle shows in this
  // answer already and not only when its view changes next.
  if (const auto* view = world.ctx().find<world::SketchUpView>(); view && arguments.value("fov_from_sketchup", false)) {
    world::ApplySketchUpView(camera, *view);
  }
  entity.MarkDirty();

  if (const auto point = arguments.find("focus_at"); point != arguments.end()) {
    // The other settings of the call, such as depth_of_field, are already written when the pick
    // starts.
    return Pick(world, point->at(0), point->at(1), std::bind_front(Focus, previous));
  }
  // In SketchUp the look-at isn't written here, as the view belongs to SketchUp's camera. The
  // other settings are in place by now.
  if (look_at && IsInSketchUp(world)) return MoveSketchUpCamera(world, *look_at, previous);
  if (look_at) camera.look_at = *look_at;
  return Report(world, previous);
}

}  // namespace

// Null without a camera. Which keys follow the common five depends on the projection, so settings
// without effect in it don't show.
json GetCamera(const world::World& world) {
  const auto* camera = world::FindNewest<Camera>(world);
  if (!camera) return nullptr;

  json answer = {{"position", ToJson(camera->look_at.position)},
                 {"target", ToJson(camera->look_at.target)},
                 {"projection", camera->projection_type},
                 {"resolution", ToJson(camera->resolution)},
                 {"near_clip_depth", Round(camera->near_clip_depth)}};
  if (camera->projection_type == world::ProjectionType::kOrthographic) {
    answer["ortho_height"] = Round(camera->ortho_height);
  }
  if (camera->projection_type == world::ProjectionType::kPerspective) {
    WriteFields(*camera, answer);
    // Past 180 degrees the tangent of the half angle turns negative and the focal length with it,
    // so it's cut off at zero.
    answer["focal_length"] = Round(std::max(0.0f, world::FovToFocalLength(camera->perspective_horizontal_fov_deg)));
    answer["blurriness"] = Round(camera->perspective_lens_radius * kBlurrinessPerLensRadius);
    // The flag is stored the other way round: a camera that overrides the angle doesn't take it
    // from SketchUp.
    if (IsInSketchUp(world)) answer["fov_from_sketchup"] = !camera->perspective_override_fov;
  }
  return answer;
}

Tool MakeSetCameraTool() {
  using enum world::ProjectionType;
  // These names have to match the keys that ReadSettings, ReadLookAt and CheckCombination look
  // for.
  const json properties = {
      {"position", MakeNumberArraySchema("Where the camera is, in meters in model space (Z is up).")},
      {"target",
       MakeNumberArraySchema("The point the camera looks at, in meters. pick_point finds points in the scene.")},
      DescribeField(&Camera::perspective_horizontal_fov_deg, "Horizontal field of view in degrees."),
      {"focal_length",
       MakeNumberSchema(world::kFocalLengthRange,
                        "Focal length in mm of a full-frame camera instead of fov: 24 wide, 50 normal.")},
      {"fov_from_sketchup",
       MakeBooleanSchema("In SketchUp, true takes SketchUp's field of view again after fov or focal_length set one.")},
      {"resolution", MakeObjectSchema({{"width", MakeIntegerSchema(world::kResolutionRange, "Width in pixels.")},
                                       {"height", MakeIntegerSchema(world::kResolutionRange, "Height in pixels.")}},
                                      {{"required", {"width", "height"}},
                                       {"description", "The size of the render, which also sets its aspect ratio."}})},
      DescribeField(&Camera::perspective_enable_dof, "Blurs what is in front of and behind the focus distance."),
      {"blurriness",
       MakeNumberSchema(
           {0, world::kBlurrinessRange.maximum},
           "How strong the depth of field blur is. It's strong already at low values: 0.1 to 0.3 is subtle like a real "
           "camera, 0.5 softens the room around the focus, 2 or more leaves only the focus sharp.")},
      DescribeField(&Camera::perspective_auto_focus, "Focuses on what is in the center of the image."),
      DescribeField(&Camera::perspective_focal_distance, "The distance in meters that is sharp, without auto_focus."),
      {"focus_at",
       {{"type", "array"},
        {"items", MakeNumberSchema({0, 1}, "")},
        {"minItems", 2},
        {"maxItems", 2},
        {"description",
         "Focuses on what is at this point of the render image, [x, y] from 0 to 1 from its top-left corner, like the "
         "focus pick of the render window: it sets focus_distance and turns auto_focus off."}}},
      DescribeField(&Camera::near_clip_depth,
                    "Distance in meters from the camera where the render begins, what is closer is left out: to look "
                    "through a wall into a room, or past something in front of the camera."),
      {"projection",
       MakeEnumSchema({kPerspective, kOrthographic, kPanoramic},
                      "Only in the standalone app, in SketchUp the projection follows SketchUp's camera.")},
  };
  // Without `prepare`, a previous camera sent back as it was answered would fail in
  // CheckCombination, e.g. for having both fov and focal_length.
  return {
      .name = "set_camera",
      .title = "Set Camera",
      .description =
          "Frames the render: moves the camera and changes its field of view, resolution and depth of field. Only the "
          "given settings change, get_scene shows the camera. In SketchUp the view of SketchUp's camera is the "
          "render's, so position and target move SketchUp's camera, while fov, resolution and depth of field are "
          "Lumentide's own. Returns the new and the previous camera: set the previous one to undo a change.",
      .input_schema = MakeObjectSchema(properties, {{"minProperties", 1}}),
      .progress_label = "framing the render",
      .prepare = TakeBack,
      .handler = SetCamera,
  };
}

}  // namespace mcp
