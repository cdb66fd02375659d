#pragma once

#include <array>
#include <cstddef>

#include "cgmath/Color.h"

// Sampled spectra and the colours they are seen as. A spectrum is given as two parallel arrays of `count` (at least 1)
// floats: wavelengths in nanometres, ascending, and the values there.
namespace cgmath {

inline constexpr std::size_t kCieSampleCount = 471;
extern const std::array<float, kCieSampleCount> kCieWavelengths;
extern const std::array<float, kCieSampleCount> kCieX;
extern const std::array<float, kCieSampleCount> kCieY;
extern const std::array<float, kCieSampleCount> kCieZ;

// Linear between the samples; beyond them the first or the last value holds.
float InterpolateSpectrumSamples(const float* wavelengths, const float* values, std::size_t count, float wavelength);

RgbColor<float> FromSampledSpectrum(const float* wavelengths, const float* values, std::size_t count);

// To linear sRGB, unclamped.
RgbColor<float> FromXYZ(const float* xyz);

// Spectral radiance of a black body at `kelvin`. One that isn't hot doesn't shine: 0 kelvin or less gives zeros.
void Blackbody(const float* wavelengths, std::size_t count, float kelvin, float* radiance);

// The same, divided by the radiance at the peak, which becomes 1.
void BlackbodyNormalized(const float* wavelengths, std::size_t count, float kelvin, float* radiance);

}  // namespace cgmath
