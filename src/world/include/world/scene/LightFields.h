/*
 * Describes the editable numbers and switches of a light: the table of Light holds what all kinds
 * share, and each kind in its variant has a table of its own.
 */
#pragma once

#include "world/Fields.h"
#include "world/scene/Light.h"

namespace world {

// Serves both watts and watts per square metre; the unit comes from the entry that uses the range.
inline constexpr Range kLightIntensityRange{0, 10000};
inline constexpr Range kLightRadiusRange{0, 10};

template <>
inline constexpr auto kFields<Light> = std::to_array<Field<Light>>({
    {&Light::enabled, "enabled"},
    {&Light::temperature, "temperature", {1500, 10000}, Unit::kKelvin},
});

template <>
inline constexpr auto kFields<AreaLight> = std::to_array<Field<AreaLight>>({
    {&AreaLight::intensity, "intensity", kLightIntensityRange, Unit::kWatts},
    {&AreaLight::spread_degrees, "spread", {0, 180}, Unit::kDegrees},
    {&AreaLight::normalize, "normalize"},
});

template <>
inline constexpr auto kFields<DirectionalLight> = std::to_array<Field<DirectionalLight>>({
    {&DirectionalLight::intensity, "intensity", kLightIntensityRange, Unit::kWattsPerSquareMetre},
    {&DirectionalLight::angle_degrees, "angle", {0, 30}, Unit::kDegrees},
});

template <>
inline constexpr auto kFields<PointLight> = std::to_array<Field<PointLight>>({
    {&PointLight::intensity, "intensity", kLightIntensityRange, Unit::kWatts},
    {&PointLight::radius, "radius", kLightRadiusRange, Unit::kMetres},
});

// The cone angle is half the opening, so 90 opens to 180 degrees. The strength has no unit and a
// narrower range than the intensity that it replaces for an IES distribution.
template <>
inline constexpr auto kFields<SpotLight> = std::to_array<Field<SpotLight>>({
    {&SpotLight::intensity, "intensity", kLightIntensityRange, Unit::kWatts},
    {&SpotLight::radius, "radius", kLightRadiusRange, Unit::kMetres},
    {&SpotLight::cone_angle_degrees, "cone_angle", {1, 90}, Unit::kDegrees},
    {&SpotLight::falloff, "falloff", {0, 1}},
    {&SpotLight::ies_strength, "ies_strength", {0, 100}},
});

}  // namespace world
