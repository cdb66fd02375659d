/*
 * Gives the numeric settings of a render method their text names and ranges, as a kFields table
 * chosen by type.
 */
#pragma once

#include "world/Fields.h"
#include "world/rendering/RenderMethod.h"

namespace world {

// `method` has no entry. Names can differ from members: samples_per_pixel is "samples", and the
// gi_ prefix is dropped.
template <>
inline constexpr auto kFields<RenderMethodData> = std::to_array<Field<RenderMethodData>>({
    {&RenderMethodData::samples_per_pixel, "samples", {1, 32000}},
    {&RenderMethodData::gi_max_diffuse_depth, "max_diffuse_depth", {0, 16}},
    {&RenderMethodData::gi_max_glossy_depth, "max_glossy_depth", {0, 16}},
    {&RenderMethodData::gi_max_transmission_depth, "max_transmission_depth", {0, 16}},
    {&RenderMethodData::max_transparent_depth, "max_transparent_depth", {0, 128}},
    {&RenderMethodData::highlight_clamp, "highlight_clamp", {0, 1000000}},
    {&RenderMethodData::ao_distance, "ao_distance", {0.001, 100}, Unit::kMetres},
});

}  // namespace world
