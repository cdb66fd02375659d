#pragma once

#include <array>
#include <string_view>
#include <variant>

#include "world/Fields.h"
#include "world/materials/Material.h"

// What can be edited in each kind of material: one table a kind, read by the documents, the editor and the agent tools.
namespace world {

// A texture and the constant that a new material has in its place: a colour, or a single value.
template <class M>
struct TextureField {
  util::UUID M::*member;
  std::variant<float, cgmath::RgbColor<float>> default_value;

  constexpr bool IsColor() const { return default_value.index() == 1; }
};

template <class M>
struct FloatField {
  float M::*member;
  double minimum;
  double maximum;
  bool wraps_around = false;  // the maximum means the same as the minimum
};

template <class M>
struct IntField {
  int M::*member;
  int minimum;
  int maximum;
};

template <class M>
struct BoolField {
  bool M::*member;
};

template <class M>
struct ColorField {
  cgmath::RgbColor<float> M::*member;
};

template <class M>
struct TupleField {
  cgmath::Tuple3<float> M::*member;
};

template <class M>
struct MaterialField {
  std::string_view name;
  std::variant<TextureField<M>, FloatField<M>, IntField<M>, BoolField<M>, ColorField<M>, TupleField<M>> value;
  std::string_view description;
};

// Of what all kinds have.
inline constexpr Range kNormalStrengthRange{0, 5};
inline constexpr Range kEmissionPowerRange{0, 1000};  // watts

namespace detail {

inline constexpr std::string_view kRoughness = "0 is a sharp mirror-like reflection, 1 fully matte.";
inline constexpr std::string_view kIor = "Index of refraction: 1.33 water, 1.5 glass and most plastics, 2.42 diamond.";
inline constexpr std::string_view kAnisotropy = "Stretches the highlights in one direction, like on brushed metal.";
inline constexpr std::string_view kAnisotropyRotation = "The direction of the stretched highlights in degrees.";
inline constexpr cgmath::RgbColor<float> kWhite{1.0f, 1.0f, 1.0f};

}  // namespace detail

// clang-format off
inline constexpr std::array<MaterialField<PBRMaterial>, 12> kPbrFields = {{
    {"metallic_id", TextureField<PBRMaterial>{&PBRMaterial::metallic_id, 0.0f},
     "0 is a dielectric like paint or wood, 1 a metal."},
    {"roughness_id", TextureField<PBRMaterial>{&PBRMaterial::roughness_id, 0.5f}, detail::kRoughness},
    {"specular_tint_id", TextureField<PBRMaterial>{&PBRMaterial::specular_tint_id, detail::kWhite},
     "Tints the reflections of a dielectric, white keeps them neutral."},
    {"specular_ior", FloatField<PBRMaterial>{&PBRMaterial::specular_ior, 1.0, 2.7}, detail::kIor},
    {"anisotropic_id", TextureField<PBRMaterial>{&PBRMaterial::anisotropic_id, 0.0f}, detail::kAnisotropy},
    {"aniso_rotation_degrees", IntField<PBRMaterial>{&PBRMaterial::aniso_rotation_degrees, 0, 360},
     detail::kAnisotropyRotation},
    {"sheen_id", TextureField<PBRMaterial>{&PBRMaterial::sheen_id, 0.0f},
     "A soft glow at grazing angles, like on velvet and fabric."},
    {"sheen_tint_id", TextureField<PBRMaterial>{&PBRMaterial::sheen_tint_id, detail::kWhite},
     "The color of the sheen."},
    {"sheen_roughness_id", TextureField<PBRMaterial>{&PBRMaterial::sheen_roughness_id, 0.5f},
     "How far the sheen spreads."},
    {"clearcoat_id", TextureField<PBRMaterial>{&PBRMaterial::clearcoat_id, 0.0f},
     "A clear varnish layer on top, like on car paint or lacquered wood."},
    {"clearcoat_roughness_id", TextureField<PBRMaterial>{&PBRMaterial::clearcoat_roughness_id, 0.0f},
     "The roughness of the clear coating."},
    {"transmission_id", TextureField<PBRMaterial>{&PBRMaterial::transmission_id, 0.0f},
     "How much light passes through, for glass-like PBR materials."},
}};

inline constexpr std::array<MaterialField<GlassMaterial>, 4> kGlassFields = {{
    {"ior", FloatField<GlassMaterial>{&GlassMaterial::ior, 1.0, 2.7}, detail::kIor},
    {"roughness_id", TextureField<GlassMaterial>{&GlassMaterial::roughness_id, 0.0f}, detail::kRoughness},
    {"thin", BoolField<GlassMaterial>{&GlassMaterial::thin},
     "Thin glass without refraction, for windows modelled as a single face."},
    {"transparent_shadows", BoolField<GlassMaterial>{&GlassMaterial::transparent_shadows},
     "Lets light through for shadows, which is faster and brighter behind windows."},
}};

inline constexpr std::array<MaterialField<MetalMaterial>, 6> kMetalFields = {{
    {"metallic_ior", TupleField<MetalMaterial>{&MetalMaterial::metallic_ior},
     "Real part of the complex index of refraction. "
     "Gold (0.18, 0.42, 1.37), silver (0.14, 0.16, 0.13), copper (0.27, 0.68, 1.22)."},
    {"absorption_coefficient", TupleField<MetalMaterial>{&MetalMaterial::absorption_coefficient},
     "Imaginary part of the complex index of refraction. "
     "Gold (3.42, 2.35, 1.77), silver (4.49, 3.19, 2.14), copper (3.61, 2.63, 2.29)."},
    {"tint", ColorField<MetalMaterial>{&MetalMaterial::tint},
     "Colors the metal, for anodized or painted metal. White keeps the color of the metal."},
    {"roughness_id", TextureField<MetalMaterial>{&MetalMaterial::roughness_id, 0.01f}, detail::kRoughness},
    {"anisotropy_id", TextureField<MetalMaterial>{&MetalMaterial::anisotropy_id, 0.0f}, detail::kAnisotropy},
    {"aniso_rotation_degrees", IntField<MetalMaterial>{&MetalMaterial::aniso_rotation_degrees, 0, 360},
     detail::kAnisotropyRotation},
}};

// Water is clamped to its bounds, which are therefore those that a float can hold.
inline constexpr std::array<MaterialField<WaterMaterial>, 9> kWaterFields = {{
    {"tint", ColorField<WaterMaterial>{&WaterMaterial::tint},
     "The color light takes on after traveling through clarity meters of water."},
    {"clarity_m", FloatField<WaterMaterial>{&WaterMaterial::clarity_m, 0.1f, 50.0},
     "How far you see into the water in meters: low is murky, high is clear."},
    {"turbidity", FloatField<WaterMaterial>{&WaterMaterial::turbidity, 0.0, 1.0},
     "Tinted scattering that hides what's under water."},
    {"wave_size_m", FloatField<WaterMaterial>{&WaterMaterial::wave_size_m, 0.05f, 10.0},
     "The wavelength of the main swell in meters."},
    {"wave_strength", FloatField<WaterMaterial>{&WaterMaterial::wave_strength, 0.0, 1.0},
     "0 is a perfectly calm surface."},
    {"wave_detail", FloatField<WaterMaterial>{&WaterMaterial::wave_detail, 0.0, 1.0},
     "Fine ripples on top of the swell."},
    {"wave_direction_deg", FloatField<WaterMaterial>{&WaterMaterial::wave_direction_deg, 0.0, 360.0, true},
     "The direction the waves travel in degrees: 0 is +X, 90 is +Y of the object."},
    {"surface_roughness", FloatField<WaterMaterial>{&WaterMaterial::surface_roughness, 0.0, 0.3f},
     "Softens the reflections."},
    {"reflection", FloatField<WaterMaterial>{&WaterMaterial::reflection, 0.0, 1.0},
     "Caps the reflection, 1 allows mirror-like water."},
}};
// clang-format on

// The table of a kind, for code that works on any of them.
constexpr const auto& GetMaterialFields(const PBRMaterial&) { return kPbrFields; }
constexpr const auto& GetMaterialFields(const GlassMaterial&) { return kGlassFields; }
constexpr const auto& GetMaterialFields(const MetalMaterial&) { return kMetalFields; }
constexpr const auto& GetMaterialFields(const WaterMaterial&) { return kWaterFields; }

}  // namespace world
