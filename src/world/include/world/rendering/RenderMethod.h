/*
 * Describes what the path tracer renders and the limits it works within: samples, depths, distance
 * and clamp. The method picks between the lit image and the passes that show data, and its text
 * names come from GetEnumNames, found through the type of its argument.
 */
#pragma once

#include <cstdint>

#include "world/EnumNames.h"
#include "world/Forward.h"

namespace world {

enum class RenderMethod : std::uint32_t {
  kAlbedo = 0,
  kAmbientOcclusion = 1,
  kGeometricNormals = 2,
  kGlobalIllumination = 3,
  kShadingNormals = 4,
  kTextureCoordinates = 5,
  kWorldCoordinates = 6,
};

// The order here isn't that of the values: kGlobalIllumination is 3 but stands first, so a
// position in the array must not be taken for a value.
constexpr auto GetEnumNames(RenderMethod) {
  using enum RenderMethod;
  return std::to_array<EnumName<RenderMethod>>({{kGlobalIllumination, "GlobalIllumination"},
                                                {kAlbedo, "Albedo"},
                                                {kAmbientOcclusion, "AmbientOcclusion"},
                                                {kGeometricNormals, "GeometricNormals"},
                                                {kShadingNormals, "ShadingNormals"},
                                                {kTextureCoordinates, "TextureCoordinates"},
                                                {kWorldCoordinates, "WorldCoordinates"}});
}

// Everything but the path-traced image shows data instead of light.
constexpr bool IsInfoPass(RenderMethod method) { return method != RenderMethod::kGlobalIllumination; }

// What is rendered, and how well.
struct RenderMethodData {
  RenderMethod method = RenderMethod::kGlobalIllumination;
  int samples_per_pixel = 1024;
  float ao_distance = 10.0f;  // metres
  int gi_max_diffuse_depth = 5;
  int gi_max_glossy_depth = 5;
  int gi_max_transmission_depth = 7;
  float highlight_clamp = 10.0f;  // the brightest value that one sample may add
  int max_transparent_depth = 64;

  // Compares every member, whatever the method: two kGlobalIllumination records that differ only
  // in ao_distance are unequal.
  friend bool operator==(const RenderMethodData&, const RenderMethodData&) = default;
};

Entity CreateRenderMethodEntity(World& world, const RenderMethodData& render_method);

}  // namespace world
