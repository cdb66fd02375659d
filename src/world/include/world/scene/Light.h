#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>

#include "cgmath/Affine3d.h"
#include "cgmath/Color.h"
#include "cgmath/Size.h"
#include "world/EnumNames.h"
#include "world/Forward.h"

namespace world {

enum class LightType : std::uint32_t { kArea = 0, kDirectional = 1, kPoint = 2, kSpot = 3 };

constexpr auto GetEnumNames(LightType) {
  using enum LightType;
  return std::to_array<EnumName<LightType>>(
      {{kArea, "Area"}, {kDirectional, "Directional"}, {kPoint, "Point"}, {kSpot, "Spot"}});
}

// Where a light's colour comes from.
enum class LightMode : std::uint32_t { kColor = 0, kTemperature = 1 };

constexpr auto GetEnumNames(LightMode) {
  using enum LightMode;
  return std::to_array<EnumName<LightMode>>({{kColor, "Color"}, {kTemperature, "Temperature"}});
}

struct AreaLight {
  enum class Shape : std::uint32_t { kEllipse = 0, kRectangle = 1 };

  Shape shape = Shape::kRectangle;
  float intensity = 10.0f;       // watts
  float spread_degrees = 10.0f;  // 180 is diffuse
  bool normalize = true;         // keeps the power when the size changes
  cgmath::Size<float> size;      // metres

  friend bool operator==(const AreaLight&, const AreaLight&) = default;
};

constexpr auto GetEnumNames(AreaLight::Shape) {
  using enum AreaLight::Shape;
  return std::to_array<EnumName<AreaLight::Shape>>({{kEllipse, "Ellipse"}, {kRectangle, "Rectangle"}});
}

struct DirectionalLight {
  float intensity = 10.0f;      // watts per square metre
  float angle_degrees = 0.53f;  // angular diameter of the source

  friend bool operator==(const DirectionalLight&, const DirectionalLight&) = default;
};

struct PointLight {
  float intensity = 1.0f;  // watts
  float radius = 0.0f;     // metres

  friend bool operator==(const PointLight&, const PointLight&) = default;
};

enum class SpotLightDistribution : std::uint32_t { kCone = 0, kIES = 1 };

constexpr auto GetEnumNames(SpotLightDistribution) {
  using enum SpotLightDistribution;
  return std::to_array<EnumName<SpotLightDistribution>>({{kCone, "Cone"}, {kIES, "IES"}});
}

struct IesProfile {
  std::string display_name;
  std::string content;                    // the text of the photometric file
  std::optional<std::string> builtin_id;  // when it came from the catalogue

  friend bool operator==(const IesProfile&, const IesProfile&) = default;
};

struct SpotLight {
  float intensity = 10.0f;           // watts
  float radius = 0.0f;               // metres
  float cone_angle_degrees = 30.0f;  // half the opening angle
  float falloff = 0.3f;              // 0 is a sharp edge
  SpotLightDistribution distribution = SpotLightDistribution::kCone;
  std::optional<IesProfile> ies_profile;
  float ies_strength = 1.0f;  // takes the place of the intensity for an IES distribution

  friend bool operator==(const SpotLight&, const SpotLight&) = default;
};

// `type` names the kind that `data` holds.
struct Light {
  LightType type = LightType::kPoint;
  std::variant<AreaLight, DirectionalLight, PointLight, SpotLight> data = PointLight{};
  std::string name;
  bool enabled = true;
  LightMode mode = LightMode::kTemperature;
  float temperature = 5600.0f;  // kelvin
  cgmath::RgbColor<float> color{0.93f, 0.93f, 0.76f};

  // Gives the light the defaults of a kind, also when it is of that kind already.
  void ChangeType(LightType new_type);

  friend bool operator==(const Light&, const Light&) = default;
};
static_assert(HasPlaceOf<decltype(Light::data), LightType::kArea, AreaLight> &&
              HasPlaceOf<decltype(Light::data), LightType::kDirectional, DirectionalLight> &&
              HasPlaceOf<decltype(Light::data), LightType::kPoint, PointLight> &&
              HasPlaceOf<decltype(Light::data), LightType::kSpot, SpotLight> &&
              std::variant_size_v<decltype(Light::data)> == GetEnumNames(LightType{}).size());

// Where a light is. It shines along its local Z axis; a directional one against it.
struct LightToWorld {
  cgmath::Affine3d transform;

  friend bool operator==(const LightToWorld&, const LightToWorld&) = default;
};

// Tag: the light follows the host's sun and shadow settings.
struct SketchUpSun {};

// Tag: the light was made for the sun of a host environment.
struct SketchUpEnvironmentLinkedSun {};

// Notice in the context: at least one light was deleted.
struct LightDeleted {};

Entity CreateLightEntity(World& world, const std::string& name, const Light& light,
                         const cgmath::Affine3d& light_to_world);
void DeleteLightEntity(World& world, Entity light);

// Deletes the lights that were made for the sun of a host environment.
void DeleteSketchUpLinkedSun(World& world);

}  // namespace world
