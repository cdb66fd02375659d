/*
 * Describes the editable numbers and switches of an environment in one table per struct, so that a
 * full set takes two: that of EnvironmentData and that of the kind its variant holds.
 */
#pragma once

#include "world/Fields.h"
#include "world/scene/Environment.h"

namespace world {

inline constexpr Range kEnvironmentPowerRange{0.01, 100};

// Settings that are no member of their own.
inline constexpr Range kHazeRange{0, 1};
// The rotation of a TextureEnvironment lies in a tuple inside its transform, which a pointer to a
// direct member, as the tables use, can't reach.
inline constexpr Range kHdriRotationRange{0, 360};  // degrees

template <>
inline constexpr auto kFields<EnvironmentData> = std::to_array<Field<EnvironmentData>>({
    {&EnvironmentData::enabled, "enabled"},
    {&EnvironmentData::transparent, "transparent"},
});

template <>
inline constexpr auto kFields<ColorEnvironment> = std::to_array<Field<ColorEnvironment>>({
    {&ColorEnvironment::power, "power", kEnvironmentPowerRange},
});

template <>
inline constexpr auto kFields<TextureEnvironment> = std::to_array<Field<TextureEnvironment>>({
    {&TextureEnvironment::power, "power", kEnvironmentPowerRange},
});

// A negative elevation puts the sun below the horizon. Haze has no entry because it is worked out
// from two of the densities rather than stored.
template <>
inline constexpr auto kFields<NishitaSky> = std::to_array<Field<NishitaSky>>({
    {&NishitaSky::power, "power", kEnvironmentPowerRange},
    {&NishitaSky::sun_elevation_degrees, "sun_elevation", {-90, 90}, Unit::kDegrees},
    {&NishitaSky::sun_rotation_degrees, "sun_rotation", {0, 360}, Unit::kDegrees},
    {&NishitaSky::sun_disk, "sun_disk"},
    {&NishitaSky::sun_size_degrees, "sun_size", {0.01, 1}, Unit::kDegrees},
    {&NishitaSky::sun_intensity, "sun_intensity", {0, 10}},
    {&NishitaSky::ground, "ground"},
    {&NishitaSky::ground_albedo, "ground_albedo", {0, 1}},
    {&NishitaSky::altitude, "altitude", {0, 60000}, Unit::kMetres},
    {&NishitaSky::air_density, "air_density", {0, 10}},
    {&NishitaSky::dust_density, "dust_density", {0, 10}},
    {&NishitaSky::ozone_density, "ozone_density", {0, 10}},
});

}  // namespace world
