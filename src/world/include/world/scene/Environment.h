#pragma once

#include <cstdint>
#include <variant>

#include "cgmath/Color.h"
#include "cgmath/Vector.h"
#include "util/UUID.h"
#include "world/EnumNames.h"
#include "world/Forward.h"
#include "world/images/ColorSpace.h"
#include "world/scene/Transform.h"

namespace world {

enum class EnvironmentType : std::uint32_t { kColor = 0, kTexture = 1, kProceduralSky = 2 };

constexpr auto GetEnumNames(EnvironmentType) {
  using enum EnvironmentType;
  return std::to_array<EnumName<EnvironmentType>>(
      {{kColor, "Color"}, {kTexture, "Texture"}, {kProceduralSky, "ProceduralSky"}});
}

struct ColorEnvironment {
  cgmath::RgbColor<float> rgb{1.0f, 1.0f, 1.0f};
  float power = 0.8f;

  friend bool operator==(const ColorEnvironment&, const ColorEnvironment&) = default;
};

// An image mapped around the scene. Until one is assigned, the id is a new one that names nothing.
struct TextureEnvironment {
  util::UUID image_id;
  ColorSpace color_space = ColorSpace::kLinear;
  Transform3D transform;
  float power = 0.8f;

  friend bool operator==(const TextureEnvironment&, const TextureEnvironment&) = default;
};

// A physical sky with a sun. The sun's rotation is its compass direction: 0 is north (+Y), 90 east (+X).
struct NishitaSky {
  float ground_albedo = 0.3f;
  bool ground = true;
  bool sun_disk = true;
  float sun_size_degrees = 0.53f;
  float sun_intensity = 1.0f;
  float sun_elevation_degrees = 60.0f;
  float sun_rotation_degrees = 0.0f;
  float altitude = 0.0f;  // metres
  float air_density = 0.6f;
  float dust_density = 0.15f;
  float ozone_density = 3.0f;
  float power = 1.2f;

  friend bool operator==(const NishitaSky&, const NishitaSky&) = default;
};

// What lights the scene from far away and shows behind it. `type` names the kind that `data` holds.
struct EnvironmentData {
  bool enabled = true;
  EnvironmentType type = EnvironmentType::kColor;
  std::variant<ColorEnvironment, TextureEnvironment, NishitaSky> data;
  bool transparent = false;  // transparent to the camera only, for compositing

  friend bool operator==(const EnvironmentData&, const EnvironmentData&) = default;
};
static_assert(HasPlaceOf<decltype(EnvironmentData::data), EnvironmentType::kColor, ColorEnvironment> &&
              HasPlaceOf<decltype(EnvironmentData::data), EnvironmentType::kTexture, TextureEnvironment> &&
              HasPlaceOf<decltype(EnvironmentData::data), EnvironmentType::kProceduralSky, NishitaSky> &&
              std::variant_size_v<decltype(EnvironmentData::data)> == GetEnumNames(EnvironmentType{}).size());

// The environment of a new scene: a clear sky.
EnvironmentData MakeDefaultEnvironment();

Entity CreateEnvironmentEntity(World& world, EnvironmentData environment);

// Back to the default environment. Deletes the image and the host's sun that came with the old one.
void ResetEnvironment(World& world, Entity environment);

void DeleteEnvironmentImage(World& world, Entity environment);

// The image of a texture environment; for the other kinds an id that names nothing.
util::UUID GetEnvironmentDependencies(const World& world, ConstEntity environment);

// One control from 0 (crystal clear) to 1 (very hazy) over the sky's two densities.
float GetNishitaHaze(const NishitaSky& sky);
void SetNishitaHaze(NishitaSky& sky, float haze);

// Points the sky's sun along a direction. False, and nothing changes, for a vector without one.
bool ApplyNishitaSunDirection(NishitaSky& sky, const cgmath::Vector3f& direction);

// Points the sky's sun along the host's, if it is to follow it. Tells whether it did.
bool ApplySketchUpSunIfTracked(const World& world, NishitaSky& sky);

}  // namespace world
