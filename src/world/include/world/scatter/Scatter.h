#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "cgmath/Color.h"
#include "world/EnumNames.h"
#include "world/Forward.h"

// A scatter covers surfaces of the host's model with many copies of its components, like grass on a lawn. It names them
// by the host's persistent ids and names, which outlive a session; ScatterSources.h has what they stand for.
namespace world {

// kProjection drops the copies from above, like rain; kWrap puts them on every face.
enum class ScatterMode : std::uint32_t { kProjection = 0, kWrap = 1 };

constexpr auto GetEnumNames(ScatterMode) {
  using enum ScatterMode;
  return std::to_array<EnumName<ScatterMode>>({{kProjection, "Projection"}, {kWrap, "Wrap"}});
}

enum class ScatterInputRole : std::uint32_t { kSurface = 0, kObject = 1 };

constexpr auto GetEnumNames(ScatterInputRole) {
  using enum ScatterInputRole;
  return std::to_array<EnumName<ScatterInputRole>>({{kSurface, "Surface"}, {kObject, "Object"}});
}

std::string ToString(ScatterInputRole role);

// kModelRoot is the model's loose geometry: what belongs to no group or component.
enum class ScatterRefType : std::uint32_t { kModelRoot = 0, kInstance = 1, kDefinition = 2 };

constexpr auto GetEnumNames(ScatterRefType) {
  using enum ScatterRefType;
  return std::to_array<EnumName<ScatterRefType>>(
      {{kInstance, "Instance"}, {kModelRoot, "ModelRoot"}, {kDefinition, "Definition"}});
}

inline constexpr std::int64_t kNoPersistentId = -1;

struct ScatterRef {
  ScatterRefType type = ScatterRefType::kInstance;
  std::int64_t persistent_id = kNoPersistentId;
  std::string name;

  friend bool operator==(const ScatterRef&, const ScatterRef&) = default;
};

struct ScatterMaterialRef {
  std::int64_t persistent_id = kNoPersistentId;
  std::string name;

  friend bool operator==(const ScatterMaterialRef&, const ScatterMaterialRef&) = default;
};

struct ScatterInput {
  ScatterInputRole role = ScatterInputRole::kSurface;
  ScatterRef ref;
  std::vector<ScatterMaterialRef> materials;   // surfaces: only the faces painted with one of them; none means all
  std::optional<ScatterMaterialRef> material;  // objects: what the instance was painted with that the object came from
  float weight = 1.0f;                         // objects: how often it is picked compared with the others

  friend bool operator==(const ScatterInput&, const ScatterInput&) = default;
};

struct Scatter {
  bool enabled = true;
  ScatterMode mode = ScatterMode::kProjection;
  std::uint32_t seed = 1;
  float density = 10.0f;  // copies per square metre
  std::uint32_t max_instances = 1'000'000;
  std::vector<ScatterInput> inputs;
  float scale_min = 0.8f;
  float scale_max = 1.2f;
  float rotation_max_degrees = 360.0f;
  float align_to_normal = 0.0f;  // 0 keeps the copies upright, 1 stands them on the surface
  float offset = 0.0f;           // metres along their up axis
  bool swap_y_and_z = false;     // their y axis follows the surface

  friend bool operator==(const Scatter&, const Scatter&) = default;
};

// Notice in the context: at least one scatter was deleted.
struct ScatterDeleted {};

// Makes a scatter with empty sources and instances.
Entity CreateScatterEntity(World& world, const std::string& name, const Scatter& scatter);
void DeleteScatterEntity(World& world, Entity scatter);

// "Scatter", or the first "Scatter 2", "Scatter 3" … that no scatter is called.
std::string MakeUniqueScatterName(const World& world);

// Tells the objects of a scatter apart in the preview and in the editor.
cgmath::RgbColor<float> GetScatterObjectColor(std::size_t index);

// Two references mean the same thing when their persistent ids agree or, where one lacks it, their names.
bool IsSameScatterMaterial(const ScatterMaterialRef& a, const ScatterMaterialRef& b);
bool HasScatterSurfaceMaterial(const ScatterInput& surface, const ScatterMaterialRef& material);
void ToggleScatterSurfaceMaterial(ScatterInput& surface, const ScatterMaterialRef& material);

// False when the scatter has that surface, or that object with that material, already.
bool AddScatterInput(Scatter& scatter, const ScatterInput& input);

}  // namespace world
