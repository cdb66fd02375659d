/*
 * Fixture that runs the application without a visible window and lets a simulated user act on it.
 * The user calls DrawFrame whenever time has to pass, and the helpers read the picture's place
 * from the world's context.
 */
#pragma once

#include <gtest/gtest.h>

#include "AppWorld.h"
#include "HomeFolder.h"
#include "TestFolder.h"
#include "User.h"
#include "world/app/AppRequests.h"
#include "world/app/ViewportCamera.h"

namespace application {

// A whole run whose window is drawn into memory, with somebody at it.
class WindowTest : public testing::Test {
 protected:
  WindowTest() {
    // Placed in the context before the first frame, so the scene is there to be imported when the
    // systems start running.
    GetWorld().ctx().emplace<world::SceneImportRequest>(util::Path(kTestFolder) / "../../samples/materials.glb");
  }

  world::World& GetWorld() { return run.world; }
  template <class T>
  T& GetContext() {
    return GetWorld().ctx().get<T>();
  }

  void DrawFrame() {
    world::SystemsRunner& runner = run.systems.GetRunner();
    runner.PreUpdate(GetWorld());
    runner.OnUpdate(GetWorld());
    runner.PostUpdate(GetWorld());
  }

  // The width stays zero until a picture has been laid out.
  void WaitForPicture() {
    user.WaitFor([this] { return GetContext<world::ViewportCamera>().render_result_size.width > 0; });
  }

  void ClickIntoPicture() {
    const cgmath::Rectangle<float> picture = GetRenderResult(GetContext<world::ViewportCamera>());
    user.ClickAt({picture.x + picture.width / 2, picture.y + picture.height / 2});
  }

  // Members are built in this order: the folders outlive the run, and the user goes before the
  // world it refers to.
  HomeFolder home;
  TemporaryFolder folder;
  AppWorld run{config::HostAppDescriptor(config::HostAppDescriptor::Type::kStandalone, "", ""), util::Path(),
               CommandLineOptions{.offscreen_size = cgmath::Size<int>{1024, 800},
                                  .camera_resolution = cgmath::Size<int>{80, 60},
                                  .render_spp = 1}};
  User user{run.world, [this] { DrawFrame(); }};
};

}  // namespace application
