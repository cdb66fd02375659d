/*
 * Builds the table of material settings: for each one its key, its description for a schema and
 * the material types that have it. The keys and descriptions are written by hand in
 * DescribeSettings, while MakeSettings finds the types by visiting the fields of a default
 * material of each kind. GetMaterialSettings builds the table once and hands out the same one from
 * then on.
 */
#include "tools/materials/MaterialSettings.h"

#include <algorithm>

namespace mcp {
namespace {

using world::Emission;
using world::GlassMaterial;
using world::Material;
using world::MetalMaterial;
using world::PBRMaterial;
using world::WaterMaterial;

// Several types have some of them, in fields of the same name and range.
std::vector<json> DescribeSettings() {
  // Each entry is a pair of the field's name and its schema, which MakeSettings reads as [0] and
  // [1]. A field that several types share is listed once, through whichever type is named here,
  // because the types are matched by name later. A field without an entry here doesn't get into
  // the table.
  return {
      DescribeField(&Material::color_id, "The base color, in linear RGB."),
      DescribeField(&Material::opacity_id, "1 is opaque, 0 fully transparent, like a cutout."),
      DescribeField(&PBRMaterial::metallic_id, "0 is a dielectric like paint or wood, 1 a metal."),
      DescribeField(&PBRMaterial::roughness_id, "0 is a sharp mirror-like reflection, 1 fully matte."),
      DescribeField(&PBRMaterial::specular_ior,
                    "Index of refraction: 1.33 water, 1.5 glass and most plastics, 2.42 diamond."),
      DescribeField(&PBRMaterial::transmission_id, "How much light passes through, for glass-like PBR materials."),
      DescribeField(&PBRMaterial::sheen_id, "A soft glow at grazing angles, like on velvet and fabric."),
      DescribeField(&PBRMaterial::sheen_tint_id, "The color of the sheen."),
      DescribeField(&PBRMaterial::sheen_roughness_id, "How far the sheen spreads."),
      DescribeField(&PBRMaterial::clearcoat_id, "A clear varnish layer on top, like on car paint or lacquered wood."),
      DescribeField(&PBRMaterial::clearcoat_roughness_id, "The roughness of the clear coating."),
      DescribeField(&PBRMaterial::specular_tint_id, "Tints the reflections of a dielectric, white keeps them neutral."),
      DescribeField(&PBRMaterial::anisotropic_id, "Stretches the highlights in one direction, like on brushed metal."),
      DescribeField(&PBRMaterial::aniso_rotation_degrees, "The direction of the stretched highlights in degrees."),
      DescribeField(&MetalMaterial::tint,
                    "Colors the metal, for anodized or painted metal. White keeps the color of the metal."),
      DescribeField(&GlassMaterial::thin, "Thin glass without refraction, for windows modelled as a single face."),
      DescribeField(&GlassMaterial::transparent_shadows,
                    "Lets light through for shadows, which is faster and brighter behind windows."),
      DescribeField(&WaterMaterial::tint, "The color light takes on after traveling through clarity meters of water."),
      DescribeField(&WaterMaterial::clarity_m,
                    "How far you see into the water in meters: low is murky, high is clear."),
      DescribeField(&WaterMaterial::turbidity, "Tinted scattering that hides what's under water."),
      DescribeField(&WaterMaterial::wave_size_m, "The wavelength of the main swell in meters."),
      DescribeField(&WaterMaterial::wave_strength, "0 is a perfectly calm surface."),
      DescribeField(&WaterMaterial::wave_detail, "Fine ripples on top of the swell."),
      DescribeField(&WaterMaterial::wave_direction_deg,
                    "The direction the waves travel in degrees: 0 is +X, 90 is +Y of the object."),
      DescribeField(&WaterMaterial::surface_roughness, "Softens the reflections."),
      DescribeField(&WaterMaterial::reflection, "Caps the reflection, 1 allows mirror-like water."),
      DescribeField(&Emission::enabled, "Makes the material glow and light the scene, like a lamp or a screen."),
      DescribeField(&Emission::color, "The color of the light, used when emission_mode is Color."),
      DescribeField(&Emission::temperature_K,
                    "The color of the light in Kelvin, used when emission_mode is Temperature: 2700 is a warm bulb, "
                    "5600 daylight."),
      DescribeField(&Emission::power, "The power of the light in Watt."),
      DescribeField(&Emission::two_sided, "Emits light from both sides of the faces."),
  };
}

std::vector<MaterialSetting> MakeSettings() {
  std::vector<MaterialSetting> settings;
  // The types start out empty and are filled by the loop below.
  for (const json& described : DescribeSettings()) settings.push_back({described[0], described[1], {}});

  // A kind has to be in this list for its settings to be found. A setting that no listed kind has
  // would keep an empty list of types, and AppliesTo would be false for every type.
  for (const world::MaterialData& kind :
       std::initializer_list<world::MaterialData>{GlassMaterial{}, MetalMaterial{}, PBRMaterial{}, WaterMaterial{}}) {
    const Material material{.data = kind};
    // Only the names of the fields matter here, so default values are enough and the value is
    // ignored.
    ForEachSetting(material, [&](const auto& field, const auto&) {
      for (MaterialSetting& setting : settings) {
        // The position in the variant is taken as the enum value: the kind at index 2 becomes the
        // MaterialType with the value 2. The alternatives of MaterialData and the values of
        // MaterialType must therefore stay in the same order, or settings would be assigned to the
        // wrong types.
        if (setting.key == field.name) setting.types.push_back(static_cast<world::MaterialType>(kind.index()));
      }
    });
  }
  return settings;
}

}  // namespace

// A plain search is enough, as the list holds no more than a few types.
bool MaterialSetting::AppliesTo(world::MaterialType type) const { return std::ranges::count(types, type) > 0; }

const std::vector<MaterialSetting>& GetMaterialSettings() {
  // Built on the first call, and C++ guarantees that this happens once even if threads get here
  // together. Since it's static and const, callers can keep the reference.
  static const std::vector<MaterialSetting> kSettings = MakeSettings();
  return kSettings;
}

}  // namespace mcp
