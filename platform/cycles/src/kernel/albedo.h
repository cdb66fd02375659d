#pragma once

namespace ccl {

// Share of the light from one direction that rough surfaces scatter back in a single bounce: what layers let through to
// those below, and what energy compensation has to make up for. `cosine` is that of the direction with the normal.
// Read from tables, computed when first needed.

// GGX microfacets that reflect everything; the light that bounces between them is missing.
float GgxAlbedo(float cosine, float roughness);
// Its mean over all directions.
float GgxMeanAlbedo(float roughness);

// Part of GgxAlbedo that comes with FresnelShape of this index of refraction.
float GgxFresnelAlbedo(float cosine, float roughness, float ior);

// Reflection and refraction together by the Fresnel equations.
float GgxGlassAlbedo(float cosine, float roughness, float ior);

float SheenAlbedo(float cosine, float roughness);

}  // namespace ccl
