/*
 * Builds small scenes in a render session and returns their pixels as floats. The helpers add
 * shaders, geometry and lights to the session's scene; Render then resets the session and blocks
 * until it is done. The session writes half floats into the driver's buffer, and the driver
 * converts them into a picture under its mutex. The progress callback sets is_done under the same
 * mutex and wakes Render. A scene can be changed between two calls of Render and is then rendered
 * anew.
 */
#include "TestScene.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <condition_variable>
#include <mutex>

using ccl::float3;
using ccl::float4;

namespace {

// Splits a half into its sign, 5 bits of exponent and 10 bits of fraction. For 0x3C00 the exponent
// is 15 and the fraction 0, which gives 1024 * 2^-10 = 1. An exponent of 0 marks zero and
// subnormal numbers, which lack the implied 1024.
float FromHalf(std::uint16_t half) {
  const int exponent = half >> 10 & 31;
  const float fraction = static_cast<float>(half & 1023);
  const float value = exponent == 0    ? std::ldexp(fraction, -24)
                      : exponent == 31 ? (fraction == 0 ? INFINITY : NAN)
                                       : std::ldexp(fraction + 1024, exponent - 25);
  return half & 0x8000 ? -value : value;
}

}  // namespace

float3 Picture::Mean(int size) const {
  // Limits the block to the picture, so that the large default covers all of it. With a height of
  // 16 and a size of 2, the rows are 7 and 8.
  const int columns = std::min(size, width), rows = std::min(size, height);
  float3 sum;
  for (int y = (height - rows) / 2; y < (height + rows) / 2; ++y) {
    for (int x = (width - columns) / 2; x < (width + columns) / 2; ++x) sum += Color(x, y);
  }
  return sum / static_cast<float>(columns * rows);
}

// The session fills pixels_ between update_begin and update_end. Other threads read only the
// converted copy in picture, and hold the mutex for it.
class TestScene::Driver : public ccl::DisplayDriver {
 public:
  void next_tile_begin() override {}
  bool update_begin(const Params& params, int, int) override {
    size_ = params.size;
    pixels_.resize(static_cast<std::size_t>(size_.x) * size_.y);
    return true;
  }
  void update_end() override {
    const std::lock_guard lock(mutex);
    picture.width = size_.x;
    picture.height = size_.y;
    picture.pixels.clear();
    for (const ccl::half4& p : pixels_) {
      picture.pixels.push_back({FromHalf(p.x), FromHalf(p.y), FromHalf(p.z), FromHalf(p.w)});
    }
  }
  ccl::half4* map_texture_buffer() override { return pixels_.data(); }
  void unmap_texture_buffer() override {}
  void zero() override {}
  void draw(const Params&) override {}

  std::mutex mutex;
  std::condition_variable changed;
  Picture picture;
  bool is_done = false;

 private:
  Params::Size size_;
  std::vector<ccl::half4> pixels_;
};

TestScene::TestScene(int width, int height, int threads) : width_(width), height_(height) {
  ccl::SessionParams params;
  params.device = ccl::Device::available_devices().front();
  params.device.cpu_threads = threads;
  session_ = std::make_unique<ccl::Session>(params, ccl::SceneParams{});

  auto driver = std::make_unique<Driver>();
  // The session takes over the driver, so this pointer is valid for as long as session_ lives.
  driver_ = driver.get();
  session_->set_display_driver(std::move(driver));
  session_->progress.set_update_callback([this] {
    // The callback also reports steps in between, which are skipped here. An error has to end the
    // wait as well, or Render would block forever.
    if (session_->progress.get_status() != "Rendering Done" && !session_->progress.get_error()) return;
    const std::lock_guard lock(driver_->mutex);
    driver_->is_done = true;
    driver_->changed.notify_all();
  });
  LookAt({0, 0, 0}, {0, 1, 0}, 90);
}

ccl::Shader* TestScene::AddShader(const Connect& make_surface) {
  auto graph = std::make_unique<ccl::ShaderGraph>();
  graph->connect(make_surface(*graph), graph->output()->input("Surface"));
  auto* shader = scene().create_node<ccl::Shader>();
  shader->set_graph(std::move(graph));
  shader->reference();
  return shader;
}

ccl::Shader* TestScene::AddGlow(const Connect& make_color) {
  return AddShader([&](ccl::ShaderGraph& graph) {
    auto* emission = graph.create_node<ccl::EmissionNode>();
    emission->set("strength", 1);
    graph.connect(make_color(graph), emission->input("Color"));
    return emission->first_output();
  });
}

ccl::Mesh* TestScene::AddQuad(float3 a, float3 b, float3 c, float3 d, ccl::Shader* shader) {
  auto* mesh = scene().create_node<ccl::Mesh>();
  mesh->reserve_mesh(4, 2);
  for (const float3 corner : {a, b, c, d}) mesh->add_vertex(corner);
  mesh->set("triangles", ccl::array<int>{0, 1, 2, 0, 2, 3});
  // One entry for each corner of the two triangles, not for each vertex: a, b, c and then a, c, d.
  mesh->set("uv", ccl::array<ccl::float2>{{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}});
  mesh->set("shader", ccl::array<int>{0, 0});
  mesh->set("used_shaders", ccl::array<ccl::Shader*>{shader});
  Place(mesh);
  return mesh;
}

ccl::Mesh* TestScene::AddWall(ccl::Shader* shader) {
  return AddQuad({-2, 2, -2}, {2, 2, -2}, {2, 2, 2}, {-2, 2, 2}, shader);
}

ccl::Mesh* TestScene::AddSphere(float3 center, float radius, ccl::Shader* shader, int columns) {
  const int rows = columns / 2;
  auto* mesh = scene().create_node<ccl::Mesh>();
  std::vector<float3> normals;
  std::vector<int> triangles;
  // Rows run from one pole to the other, both included, and each pole is a full row of vertices in
  // the same place. With 4 columns there are 2 rows of quads, 12 vertices and 16 triangles, some
  // of them without area at the poles.
  for (int row = 0; row <= rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const float polar = ccl::kPi * row / rows, turn = 2 * ccl::kPi * column / columns;
      normals.push_back({std::sin(polar) * std::cos(turn), std::sin(polar) * std::sin(turn), std::cos(polar)});
      mesh->add_vertex(center + normals.back() * radius);
      if (row == rows) continue;
      // The remainder joins the last column to the first, so the seam needs no second set of
      // vertices.
      const int a = row * columns + column, b = row * columns + (column + 1) % columns;
      for (const int index : {a, a + columns, b + columns, a, b + columns, b}) triangles.push_back(index);
    }
  }
  mesh->set("triangles", ccl::array<int>(std::move(triangles)));
  mesh->set("N", ccl::array<float3>(std::move(normals)));
  // Counts the triangles, so they must be set by now.
  mesh->set("shader", ccl::array<int>(mesh->num_triangles(), 0));
  mesh->set("used_shaders", ccl::array<ccl::Shader*>{shader});
  Place(mesh);
  return mesh;
}

ccl::Object* TestScene::Place(ccl::Geometry* geometry, const ccl::Transform& transform) {
  auto* object = scene().create_node<ccl::Object>();
  object->set("geometry", geometry);
  object->set("tfm", transform);
  return object;
}

ccl::Light* TestScene::AddLight(int type, const ccl::Transform& transform, float3 strength) {
  // Made at the first light and shared by later ones. Its 0.8 scales every strength, so a caller
  // who needs an exact amount divides by 0.8.
  if (!light_shader_)
    light_shader_ = AddGlow([](ccl::ShaderGraph& graph) { return Constant(graph, {0.8f, 0.8f, 0.8f}); });
  auto* light = scene().create_node<ccl::Light>();
  light->set("light_type", type);
  light->set("strength", strength);
  light->set("used_shaders", ccl::array<ccl::Shader*>{light_shader_});
  Place(light, transform)->set("visibility", 2046);
  return light;
}

void TestScene::SetBackground(const Connect& make_color, float strength) {
  auto graph = std::make_unique<ccl::ShaderGraph>();
  auto* background = graph->create_node<ccl::BackgroundNode>();
  background->set("strength", strength);
  graph->connect(make_color(*graph), background->input("Color"));
  graph->connect(background->output("Background"), graph->output()->input("Surface"));
  ccl::Shader* shader = scene().default_background;
  shader->set_graph(std::move(graph));
  auto* light = scene().create_node<ccl::Light>();
  light->set("light_type", ccl::LIGHT_BACKGROUND);
  // The light uses the shader of the world itself, so what lights the scene is the colour that
  // rays see.
  light->set("used_shaders", ccl::array<ccl::Shader*>{shader});
  Place(light);
}

void TestScene::LookAt(float3 position, float3 target, float fov_degrees) {
  const float3 direction = ccl::normalize(target - position);
  // Looking almost straight up or down, the cross product with z would be close to zero and have
  // no usable direction, so y takes its place.
  const float3 upwards = std::fabs(direction.z) > 0.999f ? float3{0, 1, 0} : float3{0, 0, 1};
  const float3 right = ccl::normalize(ccl::cross(direction, upwards));
  ccl::Camera& camera = *scene().camera;
  // The columns are right, up, forward and the position. Looking along +y, right is +x and up is
  // +z.
  camera.set("matrix", ccl::transform_from_columns(right, ccl::cross(right, direction), direction, position));
  camera.set("fov", fov_degrees / 180 * ccl::kPi);
  camera.set("full_width", width_);
  camera.set("full_height", height_);
  // The view plane follows from the width and height set above, so this has to come after them.
  camera.compute_auto_viewplane();
}

Picture TestScene::Render(int samples) {
  ccl::SessionParams params = session_->rendered_params();
  params.samples = samples;
  ccl::BufferParams buffer;
  buffer.width = buffer.full_width = width_;
  buffer.height = buffer.full_height = height_;
  {
    const std::lock_guard scene_lock(scene().mutex);
    const std::lock_guard lock(driver_->mutex);
    // Cleared together with the reset, while both mutexes are held; otherwise the end of an
    // earlier render would satisfy the wait below.
    driver_->is_done = false;
    session_->reset(params, buffer);
  }
  // The session is started once; later calls rely on the reset alone to set it to work again.
  if (!is_started_) session_->start();
  is_started_ = true;

  std::unique_lock lock(driver_->mutex);
  // The condition is checked before sleeping too, so a render that finishes before this point
  // isn't missed.
  driver_->changed.wait(lock, [&] { return driver_->is_done; });
  EXPECT_EQ(session_->progress.get_error_message(), "");
  return driver_->picture;
}
