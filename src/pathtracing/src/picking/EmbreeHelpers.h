#pragma once

#include <embree3/rtcore.h>

#include <memory>
#include <vector>

#include "cgmath/Affine3d.h"
#include "cgmath/Bounds.h"
#include "cgmath/Tuple.h"
#include "cgmath/Vector.h"

// Embree's handles with owners that release them. Its errors are logged.
namespace embree {

using SharedDevice = std::shared_ptr<RTCDeviceTy>;
using SharedScene = std::shared_ptr<RTCSceneTy>;
using SharedGeometry = std::shared_ptr<RTCGeometryTy>;

SharedDevice MakeSharedDevice();
// Both take over the reference that the caller holds.
SharedScene MakeSharedScene(RTCScene scene);
SharedGeometry MakeSharedGeometry(RTCGeometry geometry);

// The few steps that a scene is built of. Geometries are returned committed, scenes have to be committed once they are
// complete.
class EmbreeHelpers {
 public:
  explicit EmbreeHelpers(SharedDevice device) : device_(std::move(device)) {}

  // May read the arrays for as long as the geometry is used. Every index must be that of a vertex.
  SharedGeometry CreateTriangleMesh(const std::vector<cgmath::Point3f>& vertices,
                                    const std::vector<cgmath::Tuple3<int>>& triangles) const;
  SharedScene CreateScene() const;
  SharedGeometry CreateInstance(RTCScene scene, const cgmath::Affine3d& transform) const;

  static cgmath::Bounds3f GetSceneBounds(RTCScene scene);

  void LogDeviceInfo() const;

 private:
  SharedDevice device_;
};

}  // namespace embree
