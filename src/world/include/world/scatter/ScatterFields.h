/*
 * Gives the plain settings of a scatter and of its inputs text names, with ranges for the numbers,
 * in one kFields table for each struct.
 */
#pragma once

#include "world/Fields.h"
#include "world/scatter/Scatter.h"

namespace world {

// `mode` and `inputs` have no entry, so code that handles a whole scatter must treat them
// separately.
template <>
inline constexpr auto kFields<Scatter> = std::to_array<Field<Scatter>>({
    {&Scatter::density, "density", {0, 100000}, Unit::kPerSquareMetre},
    {&Scatter::max_instances, "max_instances", {1, 10000000}},
    {&Scatter::seed, "seed", {0, 1000000}},
    {&Scatter::scale_min, "scale_min", {0.01, 100}},
    {&Scatter::scale_max, "scale_max", {0.01, 100}},
    {&Scatter::rotation_max_degrees, "rotation_max_degrees", {0, 360}, Unit::kDegrees},
    {&Scatter::align_to_normal, "align_to_normal", {0, 1}},
    {&Scatter::offset, "offset", {-100, 100}, Unit::kMetres},
    {&Scatter::swap_y_and_z, "swap_y_and_z"},
    {&Scatter::enabled, "enabled"},
});

// Only the weight is listed.
template <>
inline constexpr auto kFields<ScatterInput> = std::to_array<Field<ScatterInput>>({
    {&ScatterInput::weight, "weight", {0, 100}},
});

}  // namespace world
