#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "cgmath/Color.h"
#include "cgmath/Tuple.h"
#include "util/UUID.h"
#include "world/EntityDependencies.h"
#include "world/EnumNames.h"
#include "world/Forward.h"

// Most inputs of a material are textures, so that any of them can be a constant, an image or a pattern. A material
// holds their ids; 0 names none.
namespace world {

enum class MaterialType : std::uint32_t { kGlass = 0, kMetal = 1, kPBR = 2, kWater = 3 };

constexpr auto GetEnumNames(MaterialType) {
  using enum MaterialType;
  return std::to_array<EnumName<MaterialType>>(
      {{kPBR, "PBR"}, {kGlass, "Glass"}, {kMetal, "Metal"}, {kWater, "Water"}});
}

// The side of a normal map that its green channel points to.
enum class NormalMapType : std::uint32_t { kDirectX = 0, kOpenGL = 1 };

constexpr auto GetEnumNames(NormalMapType) {
  using enum NormalMapType;
  return std::to_array<EnumName<NormalMapType>>({{kOpenGL, "OpenGL"}, {kDirectX, "DirectX"}});
}

struct NormalMap {
  bool enabled = true;
  float strength = 1.0f;
  bool flip_red = false;
  NormalMapType type = NormalMapType::kOpenGL;
  bool swap_red_and_green = false;
  util::UUID normal_id{0};

  friend bool operator==(const NormalMap&, const NormalMap&) = default;
};

// Where the emitted colour comes from; kTexture takes the material's own colour texture.
enum class EmissionMode : std::uint32_t { kColor = 0, kTemperature = 1, kTexture = 2 };

constexpr auto GetEnumNames(EmissionMode) {
  using enum EmissionMode;
  return std::to_array<EnumName<EmissionMode>>(
      {{kColor, "Color"}, {kTemperature, "Temperature"}, {kTexture, "Texture"}});
}

struct Emission {
  bool enabled = false;
  bool fake_emission = false;  // seen by the camera, lights nothing
  bool two_sided = false;
  EmissionMode mode = EmissionMode::kTemperature;
  float temperature_K = 5600.0f;
  cgmath::RgbColor<float> color{1.0f, 1.0f, 1.0f};
  float power = 1.0f;  // watts

  friend bool operator==(const Emission&, const Emission&) = default;
};

// MaterialFields.h has the ranges of the four kinds' fields.
struct GlassMaterial {
  util::UUID roughness_id{0};
  float ior = 1.5f;
  bool thin = false;
  bool transparent_shadows = true;

  friend bool operator==(const GlassMaterial&, const GlassMaterial&) = default;
};

// Gold, unless told otherwise.
struct MetalMaterial {
  util::UUID roughness_id{0};
  util::UUID anisotropy_id{0};
  cgmath::Tuple3<float> metallic_ior{0.18f, 0.42f, 1.37f};            // red, green, blue
  cgmath::Tuple3<float> absorption_coefficient{3.42f, 2.35f, 1.77f};  // red, green, blue
  cgmath::RgbColor<float> tint{1.0f, 1.0f, 1.0f};
  int aniso_rotation_degrees = 0;

  friend bool operator==(const MetalMaterial&, const MetalMaterial&) = default;
};

// The kind that the editor calls "Standard".
struct PBRMaterial {
  util::UUID metallic_id{0};
  util::UUID roughness_id{0};
  util::UUID specular_tint_id{0};  // a colour texture
  util::UUID anisotropic_id{0};
  util::UUID sheen_id{0};
  util::UUID sheen_tint_id{0};  // a colour texture
  util::UUID sheen_roughness_id{0};
  util::UUID clearcoat_id{0};
  util::UUID clearcoat_roughness_id{0};
  util::UUID transmission_id{0};
  float specular_ior = 1.5f;
  int aniso_rotation_degrees = 0;

  friend bool operator==(const PBRMaterial&, const PBRMaterial&) = default;
};

struct WaterMaterial {
  cgmath::RgbColor<float> tint{0.7f, 0.9f, 0.95f};
  float clarity_m = 2.0f;
  float turbidity = 0.0f;
  float wave_size_m = 0.5f;
  float wave_strength = 0.15f;
  float wave_detail = 0.5f;
  float wave_direction_deg = 0.0f;
  float surface_roughness = 0.04f;
  float reflection = 0.45f;

  friend bool operator==(const WaterMaterial&, const WaterMaterial&) = default;
};

// With every value inside its range. The scene keeps what the user typed; the renderer takes this.
WaterMaterial Clamped(const WaterMaterial& water);

using MaterialData = std::variant<GlassMaterial, MetalMaterial, PBRMaterial, WaterMaterial>;
static_assert(HasPlaceOf<MaterialData, MaterialType::kGlass, GlassMaterial> &&
              HasPlaceOf<MaterialData, MaterialType::kMetal, MetalMaterial> &&
              HasPlaceOf<MaterialData, MaterialType::kPBR, PBRMaterial> &&
              HasPlaceOf<MaterialData, MaterialType::kWater, WaterMaterial> &&
              std::variant_size_v<MaterialData> == GetEnumNames(MaterialType{}).size());

// `type` names the kind that `data` holds once `Init` has run.
struct Material {
  util::UUID color_id{0};
  util::UUID opacity_id{0};
  MaterialType type = MaterialType::kPBR;
  MaterialData data;
  NormalMap normal_map;
  Emission emission;

  // Gives the material the defaults of a kind. Its colour and opacity stay.
  void Init(MaterialType new_type, World& world);

  // Another kind with the same colour, normal map and emission. What isn't PBR becomes opaque.
  void ChangeType(MaterialType new_type, World& world);

  // Gives every input without a texture a constant one. Normal maps stay optional.
  void EnsureTexturesExist(World& world);

  // The ids as they are held: colour, opacity, normal map, then the kind's own.
  std::vector<util::UUID> GetTextureIds() const;

  friend bool operator==(const Material&, const Material&) = default;
};

// Component of materials: the name in lower case, by which lists are sorted.
struct SortKey {
  std::string text;
};

Entity CreateMaterialEntity(World& world, const std::string& name, const Material& material);

// The textures and images that a material is made of, as far as they exist.
EntityDependencies GetMaterialDependencies(const World& world, ConstEntity material);

// Context value, made by the editor: the material that it shows.
struct SelectedMaterial {
  std::optional<util::UUID> id;
};

// Requests in the context: show the materials and scroll to the selected one.
struct SelectMaterialTabRequest {};
struct ScrollToMaterialSelectionRequest {};

// Does nothing while no editor shows materials.
void SelectMaterial(World& world, util::UUID material_id);

}  // namespace world
