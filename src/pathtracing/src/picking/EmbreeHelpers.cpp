/*
 * Wraps the Embree calls that build a scene for ray queries. A triangle mesh goes into a scene,
 * and an instance places such a scene, with a transform, inside another one. Vertex and index
 * arrays are lent to Embree where their memory allows it and copied otherwise. The handles are
 * shared pointers that give their reference back to Embree when the last owner goes.
 */
#include "picking/EmbreeHelpers.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cstring>

namespace embree {

namespace {

// Embree reads 16 bytes for each element of 12.
template <class Element>
bool HasRoomBehindTheLast(const std::vector<Element>& elements) {
  // The read of the last element goes 4 bytes beyond it. Spare capacity for one more element
  // covers that with 12 bytes, whatever they contain.
  static_assert(sizeof(Element) == 12);
  return elements.capacity() > elements.size();
}

template <class Element>
void SetBuffer(RTCGeometry geometry, RTCBufferType type, RTCFormat format, const std::vector<Element>& elements,
               bool share) {
  if (share) {
    // Embree keeps this pointer, so the vector must neither reallocate nor go away before the
    // geometry does.
    rtcSetSharedGeometryBuffer(geometry, type, 0, format, elements.data(), 0, sizeof(Element), elements.size());
  } else if (void* copy = rtcSetNewGeometryBuffer(geometry, type, 0, format, sizeof(Element), elements.size())) {
    // Embree allocates this buffer itself, with the room it needs at the end. Without a buffer
    // there is nothing to fill.
    std::memcpy(copy, elements.data(), elements.size() * sizeof(Element));
  }
}

}  // namespace

SharedDevice MakeSharedDevice() {
  const RTCDevice device = rtcNewDevice(nullptr);
  rtcSetDeviceErrorFunction(
      device, [](void*, RTCError, const char* message) { spdlog::info("Embree: {}", message); }, nullptr);
  return {device, rtcReleaseDevice};
}

SharedScene MakeSharedScene(RTCScene scene) { return {scene, rtcReleaseScene}; }
SharedGeometry MakeSharedGeometry(RTCGeometry geometry) { return {geometry, rtcReleaseGeometry}; }

SharedGeometry EmbreeHelpers::CreateTriangleMesh(const std::vector<cgmath::Point3f>& vertices,
                                                 const std::vector<cgmath::Tuple3<int>>& triangles) const {
  // One array without spare room is enough to have both copied.
  const bool share = HasRoomBehindTheLast(vertices) && HasRoomBehindTheLast(triangles);
  if (!share) {
    const std::size_t floats = 3 * vertices.size(), ints = 3 * triangles.size();
    spdlog::debug(
        "Copy geometry buffers because they are not 16-byte aligned: vertices-size={}, vertices-byte-size={}, "
        "indices-size={}, indices-byte-size={}",
        floats, 4 * floats, ints, 4 * ints);
  }

  SharedGeometry geometry = MakeSharedGeometry(rtcNewGeometry(device_.get(), RTC_GEOMETRY_TYPE_TRIANGLE));
  SetBuffer(geometry.get(), RTC_BUFFER_TYPE_VERTEX, RTC_FORMAT_FLOAT3, vertices, share);
  // Signed indices are read as unsigned ones: -1 would become 4294967295, far outside the
  // vertices.
  SetBuffer(geometry.get(), RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT3, triangles, share);
  // Embree takes over the buffers only with the commit, which has to come before that of the
  // scene.
  rtcCommitGeometry(geometry.get());
  return geometry;
}

SharedScene EmbreeHelpers::CreateScene() const {
  SharedScene scene = MakeSharedScene(rtcNewScene(device_.get()));
  // No ray may slip between two triangles.
  rtcSetSceneFlags(scene.get(), RTC_SCENE_FLAG_ROBUST);
  return scene;
}

SharedGeometry EmbreeHelpers::CreateInstance(RTCScene scene, const cgmath::Affine3d& transform) const {
  const auto& [m, t] = transform;
  // Three rows of four, each ending in its part of the translation: (5, 6, 7) ends up at places 3,
  // 7 and 11.
  const float rows[12] = {m(0, 0), m(0, 1), m(0, 2), t.x,     m(1, 0), m(1, 1),
                          m(1, 2), t.y,     m(2, 0), m(2, 1), m(2, 2), t.z};
  SharedGeometry instance = MakeSharedGeometry(rtcNewGeometry(device_.get(), RTC_GEOMETRY_TYPE_INSTANCE));
  // The instanced scene has to be committed before the one that the instance is attached to.
  rtcSetGeometryInstancedScene(instance.get(), scene);
  rtcSetGeometryTransform(instance.get(), 0, RTC_FORMAT_FLOAT3X4_ROW_MAJOR, rows);
  rtcCommitGeometry(instance.get());
  return instance;
}

cgmath::Bounds3f EmbreeHelpers::GetSceneBounds(RTCScene scene) {
  RTCBounds bounds;
  rtcGetSceneBounds(scene, &bounds);
  // Embree pads each corner to four floats; the padding is dropped.
  const auto& [x0, y0, z0, align0, x1, y1, z1, align1] = bounds;
  return {{std::min(x0, x1), std::min(y0, y1), std::min(z0, z1)},
          {std::max(x0, x1), std::max(y0, y1), std::max(z0, z1)}};
}

void EmbreeHelpers::LogDeviceInfo() const {
  const auto get = [this](RTCDeviceProperty property) { return rtcGetDeviceProperty(device_.get(), property); };
  spdlog::info("== Embree Info (version {}.{}.{}) ==", get(RTC_DEVICE_PROPERTY_VERSION_MAJOR),
               get(RTC_DEVICE_PROPERTY_VERSION_MINOR), get(RTC_DEVICE_PROPERTY_VERSION_PATCH));
  spdlog::info("Native Ray4 Supported: {}", get(RTC_DEVICE_PROPERTY_NATIVE_RAY4_SUPPORTED) != 0);
  spdlog::info("Native Ray8 Supported: {}", get(RTC_DEVICE_PROPERTY_NATIVE_RAY8_SUPPORTED) != 0);
  spdlog::info("Native Ray16 Supported: {}", get(RTC_DEVICE_PROPERTY_NATIVE_RAY16_SUPPORTED) != 0);
}

}  // namespace embree
