/*
 * Ties members of the tone mapping, auto exposure and bloom structs to text names, with a range
 * for each number and a unit where one is given. Each table specializes kFields for its struct, so
 * code that knows only the type finds the right one at compile time.
 */
#pragma once

#include "world/Fields.h"
#include "world/rendering/PostProcessing.h"

namespace world {

template <>
inline constexpr auto kFields<ToneMappingData> = std::to_array<Field<ToneMappingData>>({
    {&ToneMappingData::denoise, "denoise"},
    {&ToneMappingData::exposure, "exposure", {-10, 10}, Unit::kStops},
    {&ToneMappingData::white_balance_temperature, "white_balance_temperature", {2000, 12000}, Unit::kKelvin},
    {&ToneMappingData::white_balance_tint, "white_balance_tint", {-100, 100}},
    {&ToneMappingData::contrast, "contrast", {-100, 100}},
    {&ToneMappingData::vignette, "vignette", {0, 1}},
});

// The names differ from the members: `enabled` goes by "auto_exposure".
template <>
inline constexpr auto kFields<AutoExposureData> = std::to_array<Field<AutoExposureData>>({
    {&AutoExposureData::enabled, "auto_exposure"},
    {&AutoExposureData::compensation, "auto_exposure_compensation", {-5, 5}, Unit::kStops},
});

// `enable` has no entry, so code that walks this table doesn't meet the switch.
template <>
inline constexpr auto kFields<BloomGlareData> = std::to_array<Field<BloomGlareData>>({
    {&BloomGlareData::bloom_power, "bloom_power", {0, 1}},
    {&BloomGlareData::glare_power, "glare_power", {0, 1}},
    {&BloomGlareData::glare_ray_count, "glare_ray_count", {2, 12}},
    {&BloomGlareData::glare_angle, "glare_angle", {0, 360}, Unit::kDegrees},
    {&BloomGlareData::glare_blur, "glare_blur", {0, 1}},
});

}  // namespace world
