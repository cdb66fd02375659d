#pragma once

#include "pbrtParser/Scene.h"

namespace pbrt {

vec3f XyzToRgb(vec3f xyz);

// The colour of a spectrum under equal energy; a constant 1 has luminance 1.
vec3f SpectrumToRgb(Spectrum spectrum);

// A black body whose strongest wavelength has the value of the scale.
vec3f BlackbodyToRgb(float kelvin, float scale);

}  // namespace pbrt
