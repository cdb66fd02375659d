#pragma once

#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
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
  explicit TestScene(int width = 16, int height = 16, int threads = 0);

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
  ccl::Mesh* AddSphere(ccl::float3 center, float radius, ccl::Shader* shader, int columns = 96);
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

// Delivers pixels from memory, the row at v = 0 first.
template <class T>
class PixelLoader : public ccl::ImageLoader {
 public:
  PixelLoader(int width, int channels, std::vector<T> pixels)
      : width_(width), channels_(channels), pixels_(std::move(pixels)) {}

  bool load_metadata(const ccl::ImageDeviceFeatures&, ccl::ImageMetaData& metadata) override {
    constexpr bool is_float = std::is_same_v<T, float>;
    metadata.channels = channels_;
    metadata.width = static_cast<std::size_t>(width_);
    metadata.height = pixels_.size() / channels_ / width_;
    metadata.byte_size = pixels_.size() * sizeof(T);
    metadata.type = channels_ == 1 ? (is_float ? ccl::IMAGE_DATA_TYPE_FLOAT : ccl::IMAGE_DATA_TYPE_BYTE)
                                   : (is_float ? ccl::IMAGE_DATA_TYPE_FLOAT4 : ccl::IMAGE_DATA_TYPE_BYTE4);
    return !pixels_.empty();
  }
  bool load_pixels(const ccl::ImageMetaData&, void* pixels, std::size_t size, bool) override {
    ++load_count;
    std::memcpy(pixels, pixels_.data(), std::min(size, pixels_.size() * sizeof(T)));
    return true;
  }
  std::string name() const override { return "pixels"; }
  ccl::ustring osl_filepath() const override { return ccl::ustring("pixels"); }
  bool equals(const ccl::ImageLoader& other) const override {
    const auto* loader = dynamic_cast<const PixelLoader*>(&other);
    return loader && loader->pixels_ == pixels_;
  }

  inline static int load_count = 0;

 private:
  int width_, channels_;
  std::vector<T> pixels_;
};

template <class T = float>
inline ccl::ImageHandle AddImage(TestScene& test, int width, int channels, std::vector<T> pixels,
                                 ccl::ExtensionType extension = ccl::EXTENSION_REPEAT,
                                 ccl::ustring colorspace = ccl::u_colorspace_raw) {
  return test.scene().image_manager->add_image(std::make_unique<PixelLoader<T>>(width, channels, std::move(pixels)),
                                               {.extension = extension, .colorspace = colorspace});
}

inline ccl::ShaderOutput* Constant(ccl::ShaderGraph& graph, ccl::float3 color) {
  auto* node = graph.create_node<ccl::ColorNode>();
  node->set("value", color);
  return node->output("Color");
}
