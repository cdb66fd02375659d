/*
 * Checks the JSON summary of an empty world, then of one with a camera, a light, a layer and two
 * SketchUp scenes, and at last the printed text. What the world lacks must be absent from the
 * summary.
 */
#include "command_line/SceneDump.h"

#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "world/World.h"
#include "world/scene/Camera.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpLayers.h"
#include "world/sketchup/SketchUpScenes.h"

namespace application {
namespace {

using nlohmann::json;

TEST(SceneDump, SummarizesWhatIsThere) {
  world::World world;
  EXPECT_EQ(SummarizeScene(world), json::object());

  world::CreateCameraEntity(world, {.near_clip_depth = 2});
  world::CreateLightEntity(world, "Lamp", {}, {});
  world::CreateLayerEntity(world, {.name = "Walls", .visible = false});
  auto& scenes = world.ctx().emplace<world::SketchUpScenes>();
  scenes.scenes.resize(2);
  scenes.scenes[0].name = "Plan";
  // The first scene leaves this off, so its summary must have no camera.
  scenes.scenes[1].use_camera = true;
  scenes.scenes[1].camera = {.type = world::SketchUpCameraType::kTwoPointPerspective, .fov = 35};
  scenes.active_scene_id = world::SketchUpSceneId(7);

  // As a const value it can't gain keys through operator[], so contains has to tell whether one is
  // missing.
  const json summary = SummarizeScene(world);
  EXPECT_EQ(summary["camera"]["near_clip_depth"], 2);
  EXPECT_FALSE(summary.contains("environment"));
  const json& host = summary["sketchup"];
  EXPECT_EQ(host["lights"], json::parse(R"([{"name": "Lamp", "type": "Point"}])"));
  EXPECT_EQ(host["layers"], json::parse(R"([{"name": "Walls", "visible": false}])"));
  EXPECT_EQ(host["active_scene_id"], 7);
  EXPECT_EQ(host["scenes"][0]["name"], "Plan");
  EXPECT_FALSE(host["scenes"][0].contains("camera"));
  EXPECT_EQ(host["scenes"][1]["camera"]["type"], "Two-Point Perspective");
  EXPECT_EQ(host["scenes"][1]["camera"]["fov_degrees"], 35);
  EXPECT_FALSE(host.contains("materials"));
}

TEST(SceneDump, PrintsNamesOfAnyBytes) {
  world::World world;
  // The byte FF never occurs in UTF-8, and by default the JSON library throws when it writes such
  // a string. The output must have U+FFFD in its place, the bytes EF BF BD.
  world::CreateLightEntity(world, "L\xFFmp", {}, {});
  testing::internal::CaptureStdout();
  EXPECT_TRUE(PrintScene(world));
  EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::HasSubstr("\"L\xEF\xBF\xBDmp\""));
}

}  // namespace
}  // namespace application
