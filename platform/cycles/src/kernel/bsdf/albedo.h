#pragma once

#include "kernel/bsdf/microfacet.h"

namespace ccl {

// Share of the light from one direction that rough surfaces scatter back in a single bounce: what layers let through to
// those below, and what energy compensation has to make up for. Directions are in the frame of the surface. Read from
// tables, computed when first needed.

// GGX microfacets that reflect everything; the light that bounces between them is missing.
float GgxAlbedo(float3 incoming, Roughness alpha);
// Its mean over all directions.
float GgxMeanAlbedo(Roughness alpha);

// Part of GgxAlbedo that comes with FresnelShape of this index of refraction.
float GgxFresnelAlbedo(float3 incoming, Roughness alpha, float ior);

// Reflection and refraction together by the Fresnel equations, on evenly rough surfaces.
float GgxGlassAlbedo(float cosine, float alpha, float ior);

float SheenAlbedo(float cosine, float roughness);

}  // namespace ccl
