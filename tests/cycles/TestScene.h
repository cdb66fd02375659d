#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "scene/shader_nodes.h"
#include "session/session.h"
#include "util/math.h"

// Small scenes that are rendered through the library's interface, to read numbers off their pixels.

struct Picture {
  int width = 0, height = 0;
  std::vector<ccl::float4> pixels;  // the bottom row first

  ccl::float4 At(int x, int y) const { return pixels[static_cast<std::size_t>(y) * width + x]; }
  ccl::float3 Color(int x, int y) const { return {At(x, y).x, At(x, y).y, At(x, y).z}; }
  // Of a block of pixels around the middle; all of them by default.
  ccl::float3 Mean(int size = 1 << 20) const;
};

class TestScene {
 public:
  // A camera at the origin that looks along +y, with z up and a field of view of 90 degrees, in a black world.
  explicit TestScene(int width = 16, int height = 16);

  ccl::Scene& scene() { return *session_->scene; }
  ccl::Session& session() { return *session_; }

  using Connect = std::function<ccl::ShaderOutput*(ccl::ShaderGraph&)>;
  // A shader whose surface is the output that is returned.
  ccl::Shader* AddShader(const Connect& make_surface);
  // The same for a colour that the surface sends out, to see a value as it is.
  ccl::Shader* AddGlow(const Connect& make_color);

  // Corners in the order around the front, with u from the first to the second and v from the second to the third.
  ccl::Mesh* AddQuad(ccl::float3 a, ccl::float3 b, ccl::float3 c, ccl::float3 d, ccl::Shader* shader);
  // A wall that fills the view, two metres away, facing the camera; u grows to the right and v upwards.
  ccl::Mesh* AddWall(ccl::Shader* shader);
  ccl::Mesh* AddSphere(ccl::float3 center, float radius, ccl::Shader* shader);
  ccl::Object* Place(ccl::Geometry* geometry, const ccl::Transform& transform = {});
  // With the shared light shader of the product: it sends out 0.8.
  ccl::Light* AddLight(int type, const ccl::Transform& transform, ccl::float3 strength);
  void SetBackground(const Connect& make_color, float strength = 1);

  void LookAt(ccl::float3 position, ccl::float3 target, float fov_degrees);

  // Waits for the last sample.
  Picture Render(int samples);

 private:
  class Driver;

  int width_, height_;
  std::unique_ptr<ccl::Session> session_;
  Driver* driver_;
  ccl::Shader* light_shader_ = nullptr;
  bool is_started_ = false;
};

inline ccl::ShaderOutput* Constant(ccl::ShaderGraph& graph, ccl::float3 color) {
  auto* node = graph.create_node<ccl::ColorNode>();
  node->set("value", color);
  return node->output("Color");
}
