#pragma once

#include <cstdint>
#include <optional>

#include "cgmath/Bounds.h"
#include "cgmath/Size.h"
#include "cgmath/Tuple.h"
#include "cgmath/Vector.h"
#include "util/UUID.h"

// Asking what the render shows at a pixel. Pixels count from the top left.
namespace world {

// Context value: the picker that the viewport has armed.
enum class PickMode : std::uint32_t { None = 0, Dof = 1, Info = 2, Material = 3, NearClip = 4 };

// Context values: one pick each, erased when it was answered.
template <class Mode, Mode kMode>
struct BasePickRequest {
  cgmath::Tuple2<int> pixel{};
};
using DofPickRequest = BasePickRequest<PickMode, PickMode::Dof>;            // focuses the camera there
using InfoPickRequest = BasePickRequest<PickMode, PickMode::Info>;          // answered by a PickingResult
using MaterialPickRequest = BasePickRequest<PickMode, PickMode::Material>;  // selects the material there
using NearClipPickRequest = BasePickRequest<PickMode, PickMode::NearClip>;  // clips the view there

// Context value: a question of a program rather than of the person at the viewport.
struct ProbePickRequest {
  cgmath::Tuple2<int> pixel{};
  cgmath::Size<int> picture_size{};  // in which the pixel is counted; empty for that of the engine's picture
};

// What lies under a pixel. Positions and normals are in world space.
struct PickingResult {
  cgmath::Tuple2<int> pixel{};
  std::uint32_t scene_update_level = 0;
  bool hit = false;
  util::UUID material{0};  // 0 for a surface without a material
  cgmath::Point3f position{};
  float depth = 0.0f;  // metres along the ray
  cgmath::Vector3f geometric_normal{};
  cgmath::Vector3f shading_normal{};
  cgmath::Point2f uv{};
  cgmath::Bounds3f scene_bounds{};
  cgmath::Bounds3f object_bounds{};  // those of the scene when nothing was hit
};

struct ProbePickResult {
  cgmath::Tuple2<int> pixel{};
  std::optional<PickingResult> result;  // empty while nothing renders
};

}  // namespace world
