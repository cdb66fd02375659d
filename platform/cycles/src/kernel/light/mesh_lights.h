#pragma once

#include <array>
#include <map>
#include <memory>
#include <vector>

#include "kernel/geometry/surface.h"
#include "kernel/light/light_tree.h"
#include "kernel/sampling/solid_angle.h"

namespace ccl {

// The triangles that give light, of all instances of meshes.
class MeshLights {
 public:
  MeshLights() = default;

  // Appends one emitter for each instance that emits. Takes over from `previous`, which may be null, what did not
  // change.
  MeshLights(const SceneData& scene, const Surfaces& surfaces, const MeshLights* previous,
             std::vector<Emitter>& emitters);

  // A point on the emissive instance with this number, and its pdf per solid angle. False when nothing of it reaches
  // the receiver.
  bool Sample(uint32_t number, const Receiver& receiver, float pick, float2 u, Hit& hit, float3& direction,
              float& pdf) const;

  // The number of an instance, or kNone.
  static constexpr uint32_t kNone = ~0u;
  uint32_t Find(uint32_t instance) const;
  // With which pdf Sample finds the point where a ray from the receiver met the triangle.
  float Pdf(uint32_t number, const Receiver& receiver, const Hit& hit, float3 direction) const;

  // A triangle in the world, or a rectangle of two.
  struct PlacedPatch {
    float3 corner, edge_x, edge_y;
    float3 normal;              // as of a triangle in the world, whatever the patch is
    VisiblePatch::Shape shape;  // the instance's transform may pull a rectangle askew

    // In its own plane nobody sees a patch. A rounding error off that, it would fill half of all directions.
    bool IsVisibleTo(const Receiver& receiver) const {
      return std::abs(dot(normal, corner - receiver.position)) > receiver.position_error * len(normal);
    }
    // Spreads numbers from 0 to 1 over the patch.
    float3 PointAt(float2 u) const;
    VisiblePatch SeenFrom(float3 place) const { return {corner - place, edge_x, edge_y, shape}; }
  };

  // So many of all patches at most, evenly chosen.
  std::vector<PlacedPatch> SomePatches(size_t most) const;

 private:
  // A triangle, or a rectangle that consists of it and the next one. The edges begin at one corner of the triangle and
  // follow its order; `opposite` is the next triangle's corner across.
  struct Patch {
    static constexpr uint8_t kNone = 3;
    uint32_t triangle;
    uint8_t corner = 0, opposite = kNone;

    bool IsRectangle() const { return opposite != kNone; }
    // A place as parts of both edges.
    void SetHit(float2 place, Hit& hit) const;
  };

  // All that a part is made from.
  struct Source {
    SharedArray<float3> positions;
    SharedArray<int> triangles, shader;
    // For each of the mesh's shaders and last for the instance's: in front and behind, if that is the same everywhere.
    std::vector<float> emission;
    // Otherwise the program itself, and what else tells where it shines.
    std::vector<std::shared_ptr<const ShaderProgram>> programs;
    SharedArray<float2> uv;
    std::array<float, 2> uv_scale{};  // of the instance

    friend auto operator<=>(const Source&, const Source&) = default;
  };
  // Of one mesh, in its own space.
  struct Part {
    std::vector<Patch> patches;  // by emitter, their triangles ascending
    LightTree tree;
  };
  struct Instance {
    uint32_t index;  // in the scene, ascending
    const Part* part;
    Transform object_to_world, world_to_object;
    SharedArray<PlacedPatch> placed;  // by emitter; null when there are too many

    Receiver ToObject(const Receiver& receiver) const;
  };

  // Whether a triangle and the next one make up a rectangle; then the patch of the triangle becomes that.
  static bool MakeRectangle(const float3 (&triangle)[3], const float3 (&next)[3], Patch& patch);
  static PlacedPatch Place(const Surfaces& surfaces, uint32_t instance, const Patch& patch);
  PlacedPatch GetPlaced(const Instance& instance, uint32_t emitter) const;
  static SharedArray<PlacedPatch> PlaceAll(const Surfaces& surfaces, const Instance& instance,
                                           const MeshLights* previous);
  static Source SourceOf(const SceneData& scene, const InstanceData& instance);
  // The mean of what a triangle sends to its brighter side.
  static float MeasureTriangle(const Surfaces& surfaces, const ShaderProgram& program, uint32_t instance,
                               uint32_t triangle, int places);
  static std::unique_ptr<Part> MakePart(const SceneData& scene, const Surfaces& surfaces, uint32_t instance);

  const Surfaces* surfaces_ = nullptr;
  std::map<Source, std::shared_ptr<const Part>> parts_;  // null where nothing emits after all
  std::vector<Instance> instances_;
};

}  // namespace ccl
