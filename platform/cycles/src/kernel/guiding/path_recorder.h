#pragma once

#include <vector>

#include "kernel/guiding/guide.h"
#include "kernel/light/lights.h"

namespace ccl {

// Turns what happens to a training path into vertices. Light is reported as the mean of what it adds to the pixel.
class PathRecorder {
 public:
  explicit PathRecorder(std::vector<PathVertex>& vertices) : vertices_(vertices) {}

  // At a surface. `weight` is what light on it adds to the pixel; without any there is nothing to learn.
  void Arrive(const ShadingPoint& point, float weight, bool is_first, bool is_matte) {
    here_ = {};
    if (!(weight > 1e-6f) || behind_count_ == kMostVertices) return;
    here_ = {vertices_.size(), 1 / weight};
    vertices_.push_back({point.position, Guide::Facing(point.geometric_normal), is_first, is_matte});
  }

  void SampledLight(LightGroup group, float light, float3 direction) {
    if (!here_) return;
    PathVertex& vertex = vertices_[here_.index];
    (group == kFarLights ? vertex.far_light : vertex.near_light) = light * here_.scale;
    if (group == kNearLights) vertex.near_light_bin = DirectionMap::BinOf(direction);
  }

  void SampledOpening(float light, float3 direction, float pdf) {
    if (here_) vertices_[here_.index].through_opening = {light * here_.scale, pdf, DirectionMap::BinOf(direction)};
  }

  void Scattered(float3 direction, float pdf, float bsdf_pdf) {
    last_ = here_;
    if (!here_) return;
    PathVertex& vertex = vertices_[here_.index];
    vertex.is_matte &= std::isfinite(pdf);
    vertex.pdf = pdf;
    vertex.bsdf_pdf = bsdf_pdf;
    vertex.bin = DirectionMap::BinOf(direction);
    behind_[behind_count_++] = here_;
  }

  void Escaped(float light, float3 direction, float pdf) {
    if (last_) vertices_[last_.index].by_chance = {light * last_.scale, pdf, DirectionMap::BinOf(direction)};
  }

  // Any light, however it was found.
  void Found(float light) {
    for (int i = 0; i < behind_count_; ++i) vertices_[behind_[i].index].scattered += light * behind_[i].scale;
  }

 private:
  static constexpr int kMostVertices = 8;

  struct Entry {
    size_t index;
    float scale;  // from the pixel to the vertex; 0 for a surface that is left out

    explicit operator bool() const { return scale > 0; }
  };

  std::vector<PathVertex>& vertices_;
  Entry here_{}, last_{};  // the latter is where the ray began
  Entry behind_[kMostVertices];
  int behind_count_ = 0;
};

}  // namespace ccl
