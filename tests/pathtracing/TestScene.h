#pragma once

#include <Imath/half.h>

#include <chrono>
#include <thread>

#include "TestMeshes.h"
#include "cgmath/Angle.h"
#include "config/AppSettings.h"
#include "imaging/Image.h"
#include "pathtracing/PathTracingSystem.h"
#include "world/World.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PathTraceOutput.h"
#include "world/rendering/RenderMethod.h"
#include "world/rendering/RenderRequests.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"

namespace engine {

// A world with a camera above a floor, and the path tracer that renders it. The picture covers the square from (0, 0)
// to (1, 1), its top row at y = 1.
class TestScene {
 public:
  explicit TestScene(int samples = 4, cgmath::Size<int> resolution = {32, 32}) {
    world.ctx().emplace<config::AppSettings>();

    world::Camera view;
    view.projection_type = world::ProjectionType::kOrthographic;
    view.look_at = {{0.5f, 0.5f, 5}, {0.5f, 0.5f, 0}, {0, 1, 0}};
    view.resolution = resolution;
    view.pixel_filter_type = world::PixelFilterType::kNone;
    camera = world::CreateCameraEntity(world, view);

    method = world::CreateRenderMethodEntity(world, {.samples_per_pixel = samples});
    environment =
        world::CreateEnvironmentEntity(world, {.data = world::ColorEnvironment{.rgb = {1, 1, 1}, .power = 1}});

    floor_color = world::CreateConstantTextureEntity(world, {1, 0, 0});
    world::Material red;
    red.data = world::PBRMaterial{};
    red.color_id = floor_color.Get<util::UUID>();
    floor_material = world::CreateMaterialEntity(world, "Red", red);

    square = world::CreateMeshEntity(world, MakeMesh(MakeSquare()));
    world::Object object = MakeObject(square.Get<util::UUID>());
    object.material_id = floor_material.Get<util::UUID>();
    floor = world::CreateObjectEntity(world, object);

    system.OnInit(world);
  }
  ~TestScene() { system.OnDestroy(world); }

  // Puts a wall that faces -y in the place of the floor, and lays it down so that the camera sees it upright. It has no
  // texture coordinates.
  void PutUpAWall() {
    world::TriangleMesh wall = MakeSquare();
    wall.vertex = {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 1}};
    wall.normal.assign(4, {0, -1, 0});
    wall.texture_coord.clear();
    auto& object = floor.Get<world::Object>();
    object.mesh_id = world::CreateMeshEntity(world, MakeMesh(wall)).Get<util::UUID>();
    object.object_to_world = {{1, 0, 0, 0, 0, 1, 0, -1, 0}, {}};
    floor.MarkDirty();
  }

  void Start() { world.ctx().emplace<world::StartRenderingRequest>(); }

  // One frame of the application.
  void Step() {
    system.OnUpdate(world);
    world::ClearDirtyFlagsSystem().OnUpdate(world);
  }

  const world::EngineState& State() const { return world.ctx().get<world::EngineState>(); }
  const world::PathTraceOutput& Output() const { return world.ctx().get<world::PathTraceOutput>(); }
  std::uint32_t SubmittedLevel() const { return world.ctx().get<world::SubmittedSceneUpdateLevel>().level; }

  // Steps until the condition holds; false after a while.
  template <class Condition>
  bool StepUntil(Condition condition) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (std::chrono::steady_clock::now() < deadline) {
      Step();
      if (condition()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
  }

  // Steps until the scene as it is now is rendered to its last sample.
  bool Render() {
    Step();
    return StepUntil(
        [&] { return State().state == world::RenderState::kFinished && State().update_level == SubmittedLevel(); });
  }

  // Linear colour of the newest frame at a pixel counted from the bottom left.
  cgmath::RgbColor<float> Pixel(int x, int y) const {
    const auto& image = *Output().image;
    const unsigned short* pixel = image.GetData() + 4 * (y * image.GetSize().width + x);
    return {imath_half_to_float(pixel[0]), imath_half_to_float(pixel[1]), imath_half_to_float(pixel[2])};
  }
  // In the middle of the picture.
  cgmath::RgbColor<float> Center() const {
    const cgmath::Size<int> size = Output().image->GetSize();
    return Pixel(size.width / 2, size.height / 2);
  }

  world::World world;
  world::Entity camera, method, environment, floor_color, floor_material, square, floor;
  PathTracingSystem system{PathTracingSystemOptions{}};
};

}  // namespace engine
