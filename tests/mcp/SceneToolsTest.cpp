/*
 * Exercises the camera, picking, environment, selection and light tools through JSON calls against
 * a world that the tests fill by hand. Where a tool needs the engine or SketchUp, it leaves a
 * request in the context and its Call waits; the test then writes the result itself, or polls with
 * a later time to reach the timeout. Creating SketchUp's request queues in the context changes
 * what the tools do, so tests add them at a chosen moment. Many checks are round trips: a
 * "previous" or "removed" answer passed back as arguments has to restore the same state.
 */
#include "ToolTest.h"
#include "world/Find.h"
#include "world/app/AppRequests.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/rendering/Picking.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/scene/LightSelection.h"
#include "world/sketchup/SketchUpIds.h"
#include "world/sketchup/SketchUpLights.h"
#include "world/sketchup/SketchUpRequests.h"
#include "world/sketchup/SketchUpSelection.h"
#include "world/sketchup/SketchUpShadows.h"
#include "world/sketchup/SketchUpView.h"

namespace mcp {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

class CameraTools : public ToolTest {
 protected:
  // The engine's part of a frame. It finds a wall 4 m to the north, with a metre for each pixel.
  void ServePick() {
    // Serves at most one request a frame, so picks that wait at the same time are answered one
    // after another.
    const auto request = world::TakeRequest<world::ProbePickRequest>(world_);
    if (!request) return;
    const cgmath::Point3f point{static_cast<float>(request->pixel.x), 4, static_cast<float>(request->pixel.y)};
    // The result carries the pixel it belongs to. Its depth is the length of the ray, not the
    // distance to the wall, and the normal has length 2, so the tools have to normalize it.
    world_.ctx().insert_or_assign(world::ProbePickResult{
        request->pixel,
        world::PickingResult{
            .hit = true, .position = point, .depth = Length(ToVector(point)), .geometric_normal = {0, -2, 0}}});
  }

  const world::Entity entity_ =
      world::CreateCameraEntity(world_, {.resolution = {100, 100}, .look_at = {{}, {0, 1, 0}, {0, 0, 1}}});
  world::Camera& camera_ = entity_.Get<world::Camera>();
};

TEST_F(CameraTools, FrameTheRender) {
  const json answer = Ask(
      "set_camera",
      R"({"target": [0, 0, 5], "focal_length": 50, "blurriness": 0.5, "resolution": {"width": 300, "height": 200}})");
  // The fov follows from a 36 mm wide film: 2 * atan(18 / 50) is 39.598 degrees.
  EXPECT_THAT(answer["camera"], Holds(
                                    R"({"target": [0, 0, 5], "fov": 39.598, "focal_length": 50, "blurriness": 0.5,
              "resolution": {"width": 300, "height": 200}})"));
  EXPECT_EQ(answer["previous"]["fov"], 45);
  // The target is straight above the camera, parallel to the old up vector (0, 0, 1), so another
  // up had to be chosen.
  EXPECT_EQ(camera_.look_at.up, cgmath::Vector3f(0, 1, 0));
  EXPECT_TRUE(camera_.perspective_override_fov && camera_.perspective_lens_radius == 0.25f);

  const json orthographic = Ask("set_camera", R"({"projection": "Orthographic"})")["camera"];
  EXPECT_TRUE(orthographic.contains("ortho_height") && !orthographic.contains("fov"));

  ExpectRefusals("set_camera", {{R"({"focus_at": [0, 0], "fov": 9, "position": [1, 1, 1]})",
                                 "focus_at picks in the render as it is, so change position in"},
                                {R"({"focus_at": [0, 0], "auto_focus": true})", "focus_at sets the focus distance"},
                                {R"({"fov": 9, "focal_length": 9})", "Give either fov or focal_length"},
                                {R"({"fov": 9, "fov_from_sketchup": true})", "fov_from_sketchup takes SketchUp's"},
                                {R"({"fov_from_sketchup": false})", "fov_from_sketchup only applies in SketchUp."},
                                {R"({"position": [0, 0, 5], "fov": 9})", "The camera would look at its own position."},
                                {R"({"position": [1e39, 0, 0], "fov": 9})", "1e+39 is too large for position."}});
}

TEST_F(CameraTools, TakeBackWhatTheyAnswer) {
  camera_.resolution = {64, 64};  // less than a call may ask for
  camera_.perspective_focal_distance = 1e6f;
  for (const char* change :
       {R"({"fov": 70, "blurriness": 0.5, "position": [1, 1, 1]})", R"({"projection": "Orthographic"})",
        R"({"focus_distance": 3, "resolution": {"width": 300, "height": 200}})"}) {
    // Each change is undone at once, so the next one starts from the same camera. Passing back has
    // to work even for values that a call couldn't introduce, such as the resolution of 64.
    const json previous = Ask("set_camera", change)["previous"];
    EXPECT_EQ(Ask("set_camera", previous.dump())["camera"], previous) << change;
  }

  // The fov now comes from SketchUp's view. A call with its own fov ends that, and passing back
  // the answer has to resume it, not fix the fov at 45.
  camera_.perspective_override_fov = false;
  Context<world::SketchUpCameraRequests>();
  Context<world::SketchUpView>().camera = {.look_at = camera_.look_at, .fov = 45};
  const json previous = Ask("set_camera", R"({"fov": 70})")["previous"];
  EXPECT_EQ(previous["fov_from_sketchup"], true);
  EXPECT_EQ(Ask("set_camera", previous.dump())["camera"], previous);
}

TEST_F(CameraTools, LeaveTheViewToSketchUp) {
  auto& host = Context<world::SketchUpCameraRequests>();
  ExpectRefusals("set_camera", {{R"({"projection": "Panoramic"})", "In SketchUp the projection follows"}});

  // Three requests wait at the same time. Answers are keyed by request number from 1, so the first
  // is carried out, the second refused and the third left unanswered until it times out, after 15
  // s and by 16 s.
  Call moved = Start("set_camera", R"({"position": [1, 2, 3], "fov": 70})");
  Call refused = Start("set_camera", R"({"target": [1, 2, 3]})");
  Call ignored = Start("set_camera", R"({"target": [1, 2, 3]})");
  EXPECT_FALSE(moved.Poll() || refused.Poll() || ignored.Poll(15));
  EXPECT_EQ(host.requests.at(0).eye, cgmath::Vector3f(1, 2, 3));

  host.answers = {{1, ""}, {2, "Locked"}};
  EXPECT_THAT(GetAnswer(moved.Poll())["camera"],
              Holds(R"({"position": [0, 0, 0], "fov": 70, "fov_from_sketchup": false})"));
  EXPECT_EQ(GetError(refused.Poll()), "SketchUp didn't move its camera: Locked");
  EXPECT_EQ(GetError(ignored.Poll(16)), "SketchUp didn't answer the request.");
  EXPECT_TRUE(host.answers.empty());
}

TEST_F(CameraTools, FocusAlongTheViewAxisAndPickAlongTheRay) {
  // 0.035 of 100 pixels is 3.5, which falls in pixel 3, so the wall is hit at (3, 4, 0). That is 5
  // away along the ray but 4 along the view axis, and the focus distance is the latter.
  Call pick = Start("pick_point", R"({"x": 0.035, "y": 0})");
  Call focus = Start("set_camera", R"({"focus_at": [0.035, 0]})");
  camera_.perspective_auto_focus = true;
  EXPECT_FALSE(pick.Poll() || focus.Poll());
  ServePick();
  EXPECT_THAT(GetAnswer(pick.Poll()), Holds(R"({"position": [3, 4, 0], "distance": 5, "normal": [0, -1, 0]})"));
  const auto focused = focus.Poll();
  EXPECT_THAT(GetAnswer(focused)["camera"], Holds(R"({"focus_distance": 4, "auto_focus": false})"));
  EXPECT_THAT(GetText(focused, 1), HasSubstr("depth_of_field is off"));

  // Never from the result of the pick before.
  Call again = Start("set_camera", R"({"focus_at": [0.035, 0]})");
  // The earlier result for the very same pixel is still in the context, so a matching pixel alone
  // doesn't show that a result is new.
  EXPECT_FALSE(again.Poll());
  ServePick();
  // The camera goes away between the pick and the answer, so the tool has to look it up again
  // before it finishes. camera_ must not be used from here on.
  world_.DeleteEntity(entity_);
  EXPECT_EQ(GetError(again.Poll()), "There's no camera.");
}

TEST_F(CameraTools, AnswerAllOfManyPicksHoweverSlowTheFrames) {
  std::map<int, Call> picks;
  // The extra 0.001 is a tenth of a pixel and keeps a rounding error from moving a pick to the
  // pixel before. The last pick has x exactly 1, which would be pixel 100 and is clamped to 99, as
  // y is.
  for (int i = 0; i <= 20; ++i)
    picks.emplace(i, Start("pick_point", json{{"x", i / 20.0 + (i < 20) * 0.001}, {"y", 1}}.dump()));
  // A frame takes a second here and serves one pick, so the last of the 21 waits about 20 s,
  // longer than the 11 s at which an unserved pick fails below. The time a call spends behind
  // others must not count against it.
  for (int second = 0; !picks.empty(); ++second) {
    for (auto pick = picks.begin(); pick != picks.end();) {
      const auto result = pick->second.Poll(second);
      if (result) {
        EXPECT_EQ(GetAnswer(result)["position"], json::array({std::min(pick->first * 5, 99), 4, 99}));
      }
      pick = result ? picks.erase(pick) : std::next(pick);
    }
    ServePick();
  }

  Call unserved = Start("pick_point", R"({"x": 0, "y": 0})");
  EXPECT_FALSE(unserved.Poll() || unserved.Poll(10));
  EXPECT_THAT(GetError(unserved.Poll(11)), StartsWith("The render engine didn't pick"));
  camera_.resolution = {};
  ExpectRefusals("pick_point", {{R"({"x": 0, "y": 0})", "There's nothing to pick in yet"}});
}

using SceneTools = ToolTest;

TEST_F(SceneTools, SetTheSkyFromPresetOverHazeToDensities) {
  EXPECT_EQ(Ask("set_environment", R"({"sky_preset": "Overcast"})")["environment"]["sky_preset"], "Overcast");
  // The preset is applied first, then haze over its densities, then single densities over haze.
  // The sun at 1.5 degrees remains from Sunset, haze 0 takes the dust away, and as the values no
  // longer match the preset it is called Custom.
  EXPECT_THAT(
      Ask("set_environment",
          R"({"sky_preset": "Sunset", "haze": 0, "air_density": 1, "altitude": 2.5, "power": 0.01})")["environment"],
      Holds(
          R"({"type": "Sky", "sky_preset": "Custom", "sun_elevation": 1.5, "dust_density": 0,
              "air_density": 1, "altitude": 2.5})"));
  EXPECT_EQ(std::get<world::NishitaSky>(world::FindNewest<world::EnvironmentData>(world_)->data).altitude, 2500);

  Context<world::SketchUpNishitaSunTracking>().enabled = true;
  ExpectRefusals("set_environment",
                 {{R"({"hdri": "a", "type": "Sky"})", "Leave out type with hdri"},
                  {R"({"hdri_rotation": 1})",
                   "hdri_rotation only applies to an HDRI environment, and the environment is a Sky environment."},
                  {R"({"type": "Color", "altitude": 1, "haze": 1})",
                   "haze only applies to a Sky environment, and the environment would be a Color environment."},
                  {R"({"sky_preset": "Sunset"})", "The sun follows the SketchUp sun"},
                  {R"({"hdri": "a"})", "The asset library isn't available."}});
}

TEST_F(SceneTools, TakeBackAnyEnvironment) {
  const char* changes[] = {R"({"sky_preset": "Sunset"})",
                           R"({"air_density": 1.23456, "haze": 0.5, "sun_elevation": -3})",
                           R"({"sky_preset": "BlueHour", "power": 3})",
                           R"({"type": "Color", "color": {"r": 1, "g": 0.5, "b": 0}})",
                           R"({"power": 2})",
                           R"({"type": "Sky"})"};
  std::vector<json> states;
  // Each "previous" is the state before that change, so the loop below walks back from the last to
  // the first, like undo. The steps across a change of type work because the answer holds the
  // values that the switch dropped.
  for (const char* change : changes) states.push_back(Ask("set_environment", change)["previous"]);
  for (auto state = states.rbegin(); state != states.rend(); ++state) {
    EXPECT_EQ(Ask("set_environment", state->dump())["environment"], *state);
  }

  json changed = Ask("set_environment", R"({"sky_preset": "Hazy"})")["environment"];
  // The call repeats the whole last answer with one value edited. Haze has to win over the
  // densities that are merely repeated, or the edit would be lost.
  changed["haze"] = 0.25;
  EXPECT_EQ(Ask("set_environment", changed.dump())["environment"]["haze"], 0.25);

  Context<world::SketchUpNishitaSunTracking>().enabled = true;
  json followed = Ask("set_environment", R"({"sun_size": 1})")["previous"];
  EXPECT_EQ(Ask("set_environment", followed.dump())["environment"], followed);
  // The new preset is applied although the sun follows SketchUp, but the sun's rotation can't be,
  // and a note says so instead of a refusal.
  followed["sky_preset"] = "Overcast";
  followed["sun_rotation"] = 12;
  const json overcast = Ask("set_environment", followed.dump());
  EXPECT_EQ(overcast["environment"]["sky_preset"], "Overcast");
  EXPECT_THAT(overcast["notes"].dump(), HasSubstr("sun_rotation 12 had no effect, it is 0"));
}

TEST_F(SceneTools, SayThatAFileIsLoading) {
  Context<world::DisplaySceneLoaderRequest>().path = "/models/villa.skp";
  EXPECT_EQ(Ask("get_scene")["loading"], "villa.skp");
  for (const auto& [tool, arguments] : {std::pair{"get_render_image", "{}"}, {"pick_point", R"({"x": 0, "y": 0})"}}) {
    EXPECT_EQ(GetError(Start(tool, arguments).Poll()), "villa.skp is still loading, try again in a few seconds.");
  }
}

TEST_F(SceneTools, SwitchTheEnvironmentToTheDefaultsOfAType) {
  const util::UUID image =
      world::CreateImageEntity(world_, world::MakeImageDataSource("/own/barn.exr", world::ImageSource::kDisk))
          .Get<util::UUID>();
  world::CreateEnvironmentEntity(
      world_,
      {.type = world::EnvironmentType::kTexture, .data = world::TextureEnvironment{image}, .transparent = true});
  const json turned = Ask("set_environment", R"({"hdri_rotation": 90})");
  EXPECT_FALSE(turned.contains("notes"));
  EXPECT_EQ(Ask("set_environment", turned["previous"].dump())["environment"], turned["previous"]);
  Ask("set_environment", R"({"hdri_rotation": 90})");

  const json color = Ask("set_environment", R"({"type": "Color", "color": {"r": 1, "g": 0.5, "b": 0}})");
  EXPECT_EQ(color["environment"],
            R"({"type": "Color", "enabled": true, "transparent": true, "power": 0.8, "color": {"r": 1,
          "g": 0.5, "b": 0}})"_json);
  EXPECT_THAT(color["previous"], Holds(R"({"type": "HDRI", "hdri": "barn.exr", "hdri_rotation": 90})"));
  // Replacing the environment has deleted its image as well, so this "previous" can't be restored,
  // unlike the one of the rotation above.
  ExpectRefusals("set_environment", {{color["previous"].dump(), R"(The HDRI "barn.exr" was replaced)"}});
  EXPECT_THAT(color["notes"].dump(), StartsWith(R"(["The HDRI barn.exr was replaced.)"));
  EXPECT_FALSE(world_.HasEntityUUID(image));

  Context<world::SketchUpNishitaSunTracking>().enabled = true;
  // The direction points east and up by the same amount, which makes an elevation of 45 degrees
  // and a rotation of 90 from north.
  Context<world::SketchUpShadows>().sun_direction = {1, 0, 1};
  EXPECT_THAT(Ask("set_environment", R"({"type": "Sky"})")["environment"],
              Holds(R"({"sun_elevation": 45, "sun_rotation": 90, "sketchup_sun_tracking": true})"));
}

TEST_F(SceneTools, TellWhatIsSelected) {
  EXPECT_EQ(Ask("get_selection"), R"({"material": null, "lights": []})"_json);

  const world::Entity renamed = world::CreateMaterialEntity(world_, "Renamed", {});
  renamed.Emplace<world::SketchUpPersistentMaterialId>(7);
  world::CreateMaterialEntity(world_, "Oak", {});
  const world::Entity lamp = world::CreateLightEntity(world_, "Lamp", {}, cgmath::kIdentityTransform);
  Context<world::SelectedMaterial>().id = lamp.Get<util::UUID>();
  Context<world::SelectedLights>().ids = {util::UUID(), lamp.Get<util::UUID>()};
  // The persistent id comes before the name: 7 finds "Renamed" although a material "Oak" exists, 8
  // is unknown and falls back to the name "Oak", and 9 with "Ash" finds nothing, so the key is
  // left out.
  Context<world::SketchUpSelection>().instances = {{.definition = {.name = "Chair"},
                                                    .material = {{7, "Oak"}},
                                                    .top_level = true,
                                                    .bounds = {{{}, {1.23456f, 1, 1}}}},
                                                   {.material = {{8, "Oak"}}},
                                                   {.material = {{9, "Ash"}}}};

  const json selection = Ask("get_selection");
  EXPECT_EQ(selection["material"], nullptr);
  EXPECT_EQ(selection["lights"].size(), 1u);
  EXPECT_THAT(selection["sketchup"][0],
              Holds(R"({"definition": "Chair", "bounds": {"min": [0, 0, 0], "max": [1.235, 1, 1]}})"));
  EXPECT_EQ(selection["sketchup"][0]["material"]["name"], "Renamed");
  EXPECT_EQ(selection["sketchup"][1]["material"]["name"], "Oak");
  EXPECT_FALSE(selection["sketchup"][2].contains("material"));
  EXPECT_EQ(Ask("get_scene")["materials"][0]["name"], "Oak");  // the newest first
}

class LightTools : public ToolTest {
 protected:
  // Lights with the same persistent id count as copies of one SketchUp light, while the same name
  // with another id is a different light. The light keeps the default type, Point.
  world::Entity AddSketchUpLight(const std::string& name, long long persistent_id) {
    const world::Entity light = world::CreateLightEntity(world_, name, {}, cgmath::kIdentityTransform);
    light.Emplace<world::SketchUpPersistentInstanceId>(persistent_id);
    return light;
  }
};

TEST_F(LightTools, PlaceAimAndRemove) {
  EXPECT_THAT(Ask("place_light", R"({"type": "Area", "position": [0, 0, 2], "shape": "Ellipse"})")["light"],
              Holds(
                  R"({"name": "Area Light", "placed_in": "Lumentide", "direction": [0, 0, -1],
              "shape": "Ellipse", "size": {"width": 0.5, "height": 0.5}})"));
  EXPECT_EQ(
      Ask("set_light", R"({"light": "Area Light", "position": [3, 0, 4], "aim_at": [0, 0, 0]})")["light"]["direction"],
      json::array({-0.6, 0, -0.8}));

  // A light that only moves keeps its roll.
  auto& transform = world::FindNewestEntity<world::Light>(world_)->Get<world::LightToWorld>().transform;
  // Turns the light about the axis it shines along, which leaves its direction as it is.
  // Rebuilding the rotation from the direction would lose this roll.
  const cgmath::Affine3d rolled = transform = cgmath::Rotation({0, 0, 1}, 1);
  Ask("set_light", R"({"light": "Area Light", "position": [1, 1, 1]})");
  EXPECT_EQ(transform, cgmath::Affine3d(rolled.m, {1, 1, 1}));

  // The square of 3e38 overflows a float, so a plain float normalization wouldn't give (1, 0, 0).
  // The light shines along its negative z axis, hence the column (-1, 0, 0) below.
  Ask("place_light", R"({"type": "Directional", "name": "Sun", "position": [0, 0, 0], "direction": [3e38, 0, 0]})");
  EXPECT_EQ(Column(world::FindNewest<world::LightToWorld>(world_)->transform.m, 2), cgmath::Vector3f(-1, 0, 0));
  EXPECT_EQ(Ask("remove_light", R"({"light": "Sun"})")["removed"]["direction"], json::array({1, 0, 0}));
  EXPECT_TRUE(world_.ctx().contains<world::LightDeleted>());
  ExpectRefusals("get_light",
                 {{R"({"light": "Sun"})", "There's no light with the id or name 'Sun', get_scene lists them."}});
}

TEST_F(LightTools, SwitchOffHiddenCopiesForGood) {
  AddSketchUpLight("Lamp", 1);
  const world::Entity hidden = AddSketchUpLight("Lamp", 1);
  hidden.Get<world::Light>().enabled = false;
  hidden.Emplace<world::HostLight>().visible = false;
  // Marks a light that is off because SketchUp hides it, not because someone switched it off.
  // Changing the intensity keeps the mark, switching the light off removes it, and switching it on
  // sets the mark again while the light itself stays off.
  hidden.Emplace<world::HiddenByHost>();
  Ask("set_light", R"({"light": "Lamp", "intensity": 3})");
  EXPECT_TRUE(hidden.Has<world::HiddenByHost>());
  Ask("set_light", R"({"light": "Lamp", "enabled": false})");
  EXPECT_FALSE(hidden.Has<world::HiddenByHost>());
  Ask("set_light", R"({"light": "Lamp", "enabled": true})");
  EXPECT_FALSE(hidden.Get<world::Light>().enabled) << "it waits until it is shown";
  EXPECT_TRUE(hidden.Has<world::HiddenByHost>());
}

TEST_F(LightTools, TakeOnlyTheSettingsOfTheKind) {
  const json spot = Ask(
      "place_light", R"({"type": "Spot", "name": "S", "position": [0, 0, 1], "distribution": "IES", "intensity": 5})");
  EXPECT_EQ(spot["light"]["ies_profile"], "lumentide-generic-medium-spot-v1");
  EXPECT_THAT(spot["notes"].dump(), HasSubstr("whose brightness is ies_strength"));
  Ask("set_light", R"({"light": "S", "distribution": "Cone"})");
  EXPECT_THAT(Ask("set_light", R"({"light": "S", "ies_profile": "lumentide-generic-narrow-spot-v1"})")["light"],
              Holds(R"({"distribution": "IES", "ies_profile_name": "Narrow Spot"})"));

  AddSketchUpLight("Host", 1);
  AddSketchUpLight("Sun", 2).Emplace<world::SketchUpSun>();
  // The spot stands at (0, 0, 1), so aiming there gives no direction. /dev/zero has no end, so it
  // can't be read whole before it is refused. A SketchUp light can't be moved here because the
  // context has no request queue for it.
  ExpectRefusals(
      "set_light",
      {{R"({"light": "S", "spread": 1})", "spread doesn't apply to a Spot light, only to Area."},
       {R"({"light": "S", "direction": [1, 0, 0], "aim_at": [1, 0, 0]})", "Give either direction or aim_at"},
       {R"({"light": "S", "intensity": 1, "aim_at": [0, 0, 1]})", "The direction has no length"},
       {R"({"light": "S", "ies_profile": "a", "distribution": "Cone"})", "ies_profile makes the distribution IES"},
       {R"({"light": "S", "ies_profile": "a.ies"})", "'a.ies' is no built-in IES profile"},
       {R"({"light": "S", "ies_profile": "/dev/zero"})", "The IES profile /dev/zero can't be used: "},
       {R"({"light": "Host", "direction": [1, 0, 0]})", "A Point light shines in every direction"},
       {R"({"light": "Host", "position": [1, 0, 0]})", "This light can't be moved here."},
       {R"({"light": "Sun", "position": [1, 0, 0]})", "The SketchUp sun follows"}});
  ExpectRefusals("place_light", {{R"({"type": "Area", "position": [0, 0, 0], "radius": 1})",
                                  "radius doesn't apply to a Area light, only to Point, Spot."}});
  ExpectRefusals("remove_light", {{R"({"light": "Host"})", "This light can't be removed here."},
                                  {R"({"light": "Sun"})", "The SketchUp sun is there while"}});
}

TEST_F(LightTools, TakeBackWhatTheyAnswer) {
  world::Light downlight;
  downlight.ChangeType(world::LightType::kSpot);
  auto& spot = std::get<world::SpotLight>(downlight.data);
  spot.intensity = 50'000;  // more than a call may ask for
  spot.distribution = world::SpotLightDistribution::kIES;
  spot.ies_profile = world::IesProfile{.display_name = "mine.ies", .content = "IESNA"};
  world::CreateLightEntity(world_, "Downlight", downlight, cgmath::kIdentityTransform);

  for (const char* change : {R"({"light": "Downlight", "ies_profile": "lumentide-generic-narrow-spot-v1"})",
                             R"({"light": "Downlight", "aim_at": [3, 4, 5], "color_mode": "Color"})"}) {
    const json previous = Ask("set_light", change)["previous"];
    EXPECT_EQ(Ask("set_light", previous.dump())["light"], previous) << change;
  }
  json brightest = Ask("set_light", R"({"light": "Downlight", "intensity": 7})")["previous"];
  // Editing one value of an earlier answer doesn't spoil the others: 50000 is still accepted,
  // although it is above the limit and the light has 7 at this moment.
  brightest["temperature"] = 3000;
  EXPECT_THAT(Ask("set_light", brightest.dump())["light"], Holds(R"({"intensity": 50000, "temperature": 3000})"));

  const std::string removed = Ask("remove_light", R"({"light": "Downlight"})")["removed"].dump();
  // This second light makes the name ambiguous, so set_light has to find the light that was placed
  // again by the old id in the answer.
  world::CreateLightEntity(world_, "Downlight", downlight, cgmath::kIdentityTransform);
  json placed = Ask("place_light", removed)["light"], expected = json::parse(removed);
  EXPECT_EQ(Ask("set_light", removed)["light"], placed) << "of the two, the one that had the old id";
  placed.erase("id"), expected.erase("id");
  EXPECT_EQ(placed, expected);

  AddSketchUpLight("Sun", 2).Emplace<world::SketchUpSun>();
  const json sun = Ask("set_light", R"({"light": "Sun", "temperature": 3000})")["previous"];
  EXPECT_EQ(Ask("set_light", sun.dump())["light"], sun);

  json other = sun;
  other["light"] = "Lamp";
  json directional = sun;
  directional["type"] = "Directional";
  // The first call names one light but carries the id of another, and the second gives the sun a
  // type it doesn't have. place_light refuses the id of a light that still exists.
  ExpectRefusals("set_light", {{other.dump(), "The id "}, {directional.dump(), "This is a Point light"}});
  ExpectRefusals("place_light", {{sun.dump(), "The light with the id "}});
}

TEST_F(LightTools, SayWhatTheyCantSet) {
  AddSketchUpLight("Lamp", 1);
  // Next to a setting that can be changed, the name is passed over with a note. Alone it is
  // refused, since the call would do nothing.
  EXPECT_THAT(Ask("set_light", R"({"light": "Lamp", "name": "Moon", "temperature": 3000})")["notes"].dump(),
              HasSubstr(R"(name \"Moon\" had no effect, it is \"Lamp\")"));
  ExpectRefusals("set_light", {{R"({"light": "Lamp", "name": "Moon"})", "This tool can't give a light another name."}});
}

TEST_F(LightTools, TreatCopiesAsOneLight) {
  const world::Entity copies[] = {AddSketchUpLight("Pendant", 1), AddSketchUpLight("Pendant", 1)};
  // Clears the marks left from creating the lights, so that those seen below come from set_light.
  world_.clear<world::Dirty>();
  EXPECT_THAT(Ask("set_light", R"({"light": "Pendant", "temperature": 2700})")["light"],
              Holds(R"({"copies": 2, "placed_in": "SketchUp"})"));
  for (const world::Entity copy : copies)
    EXPECT_TRUE(copy.Get<world::Light>().temperature == 2700 && copy.Has<world::Dirty>());

  AddSketchUpLight("Pendant", 2);
  ExpectRefusals("get_light", {{R"({"light": "Pendant"})", "There are several lights named 'Pendant'"}});
}

TEST_F(LightTools, WaitForSketchUpAndThenForTheLight) {
  auto& host = Context<world::SketchUpLightRequests>();
  Call place = Start("place_light", R"({"type": "Point", "position": [1, 2, 3], "intensity": 40})");
  EXPECT_FALSE(place.Poll());
  EXPECT_TRUE(host.requests.at(0).position == cgmath::Vector3f(1, 2, 3) && !host.requests[0].direction);
  // The answer names the new light, but that light has to arrive in the world before its intensity
  // can be set. The call goes on waiting for one with the persistent id 5.
  host.answers[1] = {.persistent_id = 5};
  EXPECT_FALSE(place.Poll());
  const world::Entity light = AddSketchUpLight("L", 5);
  EXPECT_EQ(GetAnswer(place.Poll())["light"]["intensity"], 40);

  Call move = Start("set_light", R"({"light": "L", "position": [0, 0, 9]})");
  host.answers[2] = {.error = "Locked"};
  EXPECT_EQ(GetError(move.Poll()), "SketchUp couldn't do it: Locked");

  Call stays = Start("remove_light", R"({"light": "L"})"), goes = Start("remove_light", R"({"light": "L"})");
  host.answers = {{3, {5}}, {4, {5}}};
  // Both removals are answered, but the light is still in the world. One call runs into its
  // timeout; the other ends once the light is deleted and still answers with its name.
  EXPECT_FALSE(stays.Poll() || goes.Poll());
  EXPECT_EQ(GetError(stays.Poll(16)), "SketchUp made the change, but the light didn't reach Lumentide.");
  world::DeleteLightEntity(world_, light);
  EXPECT_EQ(GetAnswer(goes.Poll())["removed"]["name"], "L");
}

}  // namespace
}  // namespace mcp
