#pragma once

namespace postprocessing {

// From linear light to sRGB: exposure, white balance, vignette, operator, contrast, transfer curve, backplate.
// imaging/ToneMapper.h has the same curves for small pictures that are made without a GPU.
inline constexpr char kToneMapFragment[] = R"glsl(
uniform int tonemap_operator;
uniform vec2 resolution;
uniform float exposure;
uniform float vignette;
uniform float reinhard_white_point;
uniform float contrast;
uniform int show_checkerboard;
uniform float check_size;
uniform vec3 white_balance;
uniform vec3 check_odd_color;
uniform vec3 check_even_color;
uniform sampler2D render_result_texture;

const int kReinhard = 1;
const int kAces = 2;
const int kFilmic = 3;
const int kPbrNeutral = 4;

// Reinhard's extended operator on luminance.
vec3 Reinhard(vec3 rgb) {
  float luminance = dot(rgb, vec3(0.2126, 0.7152, 0.0722));
  if (luminance == 0) return rgb;
  float white = reinhard_white_point;
  return rgb * (1 + luminance / (white * white)) / (1 + luminance);
}

// Narkowicz's fit of the ACES curve.
vec3 Aces(vec3 x) { return clamp(x * (2.51 * x + 0.03) / (x * (2.43 * x + 0.59) + 0.14), 0, 1); }

vec3 Hable(vec3 x) {
  return (x * (0.15 * x + 0.05) + 0.004) / (x * (0.15 * x + 0.5) + 0.060000002) - 0.06666666;
}
vec3 Filmic(vec3 rgb) { return Hable(2 * rgb) / Hable(vec3(11.2)); }

// The Khronos PBR Neutral curve.
vec3 PbrNeutral(vec3 rgb) {
  float lowest = min(rgb.r, min(rgb.g, rgb.b));
  rgb -= lowest < 0.08 ? lowest - 6.25 * lowest * lowest : 0.04;
  float peak = max(rgb.r, max(rgb.g, rgb.b));
  if (peak < 0.76) return rgb;
  float new_peak = 1 - 0.0576 / (peak - 0.52);
  float desaturation = 1 - 1 / (0.15 * (peak - new_peak) + 1);
  return mix(rgb * new_peak / peak, vec3(new_peak), desaturation);
}

vec3 Contrast(vec3 rgb) {
  vec3 from_middle = clamp(rgb, 0, 1) - 0.5;
  return sign(from_middle) * pow(abs(from_middle) * 2, vec3(exp2(-0.01 * contrast))) * 0.5 + 0.5;
}

vec3 EncodeSrgb(vec3 rgb) {
  return mix(1.055 * pow(rgb, vec3(0.41666666)) - 0.055, 12.92 * rgb, lessThanEqual(rgb, vec3(0.0031308)));
}

vec3 Backplate() {
  if (check_size <= 0) return check_even_color;
  ivec2 cell = ivec2(mod(uv * resolution / check_size, 2));
  return cell.x != cell.y ? check_odd_color : check_even_color;
}

void main() {
  vec4 pixel = texelFetch(render_result_texture, ivec2(gl_FragCoord.xy), 0);

  // The light comes multiplied by alpha; the picture has straight colours.
  if (pixel.a > 1.0 / 510 && pixel.a < 1) pixel.rgb /= pixel.a;

  // Infinite light would turn into black: it counts as very bright, and what is no number as no light.
  vec3 rgb = pixel.rgb * exposure;
  rgb = max(mix(min(rgb, 1e10), vec3(0), isnan(rgb)) * white_balance, 0);
  if (vignette > 0) {
    vec2 distance = abs(0.5 - uv) * 2;
    rgb *= 1 - dot(distance, distance) * 0.5 * min(vignette, 1);
  }
  if (tonemap_operator == kReinhard) rgb = Reinhard(rgb);
  if (tonemap_operator == kAces) rgb = Aces(rgb);
  if (tonemap_operator == kFilmic) rgb = Filmic(rgb);
  if (tonemap_operator == kPbrNeutral) rgb = PbrNeutral(rgb);
  rgb = EncodeSrgb(Contrast(rgb));

  FragColor = show_checkerboard != 0 ? vec4(mix(Backplate(), rgb, pixel.a), 1) : vec4(rgb, pixel.a);
}
)glsl";

}  // namespace postprocessing
