#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <optional>
#include <utility>
#include <variant>

#include "cgmath/Color.h"
#include "cgmath/Tuple.h"
#include "util/UUID.h"
#include "world/EntityDependencies.h"
#include "world/EnumNames.h"
#include "world/Forward.h"
#include "world/images/ColorSpace.h"
#include "world/scene/Transform.h"

// Textures are entities of their own. Each pattern has a variant that yields a colour and one that yields a single
// value (the "float" one); the textures that a pattern refers to are of the same variant. An id of 0 names no texture.
namespace world {

enum class TextureType : std::uint32_t {
  kCheckers = 0,
  kFloatCheckers = 1,
  kConstant = 2,
  kFloatConstant = 3,
  kImage = 4,
  kFloatImage = 5,
  kMix = 6,
  kFloatMix = 7,
  kPerlinNoise = 8,
  kFloatPerlinNoise = 9,
};

constexpr auto GetEnumNames(TextureType) {
  using enum TextureType;
  return std::to_array<EnumName<TextureType>>({{kCheckers, "Checkers"},
                                               {kFloatCheckers, "FloatCheckers"},
                                               {kConstant, "Constant"},
                                               {kFloatConstant, "FloatConstant"},
                                               {kImage, "Image"},
                                               {kFloatImage, "FloatImage"},
                                               {kMix, "Mix"},
                                               {kFloatMix, "FloatMix"},
                                               {kPerlinNoise, "PerlinNoise"},
                                               {kFloatPerlinNoise, "FloatPerlinNoise"}});
}

enum class WrapMode : std::uint32_t { kBlack = 0, kClamp = 1, kRepeat = 2 };

constexpr auto GetEnumNames(WrapMode) {
  using enum WrapMode;
  return std::to_array<EnumName<WrapMode>>({{kBlack, "Black"}, {kClamp, "Clamp"}, {kRepeat, "Repeat"}});
}

enum class Channel : std::uint32_t { kRed = 0, kGreen = 1, kBlue = 2, kAlpha = 3, kLuminance = 4 };

constexpr auto GetEnumNames(Channel) {
  using enum Channel;
  return std::to_array<EnumName<Channel>>(
      {{kRed, "Red"}, {kGreen, "Green"}, {kBlue, "Blue"}, {kAlpha, "Alpha"}, {kLuminance, "Luminance"}});
}

enum class ColorizeMode : std::uint32_t { kNone = 0, kShift = 1, kTint = 2 };

constexpr auto GetEnumNames(ColorizeMode) {
  using enum ColorizeMode;
  return std::to_array<EnumName<ColorizeMode>>({{kNone, "None"}, {kShift, "Shift"}, {kTint, "Tint"}});
}

struct ColorizeHlsDelta {
  float hue = 0.0f;  // degrees
  float saturation = 0.0f;
  float lightness = 0.0f;

  friend bool operator==(const ColorizeHlsDelta&, const ColorizeHlsDelta&) = default;
};

// How the host colours an image.
struct ColorizeParams {
  ColorizeMode mode = ColorizeMode::kNone;
  ColorizeHlsDelta hls_delta;
  cgmath::RgbColor<float> color{1.0f, 1.0f, 1.0f};

  friend bool operator==(const ColorizeParams&, const ColorizeParams&) = default;
};

// The kind of mapping, as older documents name it.
enum class TextureMapping : std::uint32_t { kUV = 0, kBox = 1 };

constexpr auto GetEnumNames(TextureMapping) {
  using enum TextureMapping;
  return std::to_array<EnumName<TextureMapping>>({{kUV, "UV"}, {kBox, "Box"}});
}

struct UvMapping {
  Transform2D transform;

  friend bool operator==(const UvMapping&, const UvMapping&) = default;
};

// Three projections along the axes; `blend` softens their seams.
struct BoxMapping {
  Transform3D transform;
  float blend = 0.5f;

  friend bool operator==(const BoxMapping&, const BoxMapping&) = default;
};

using ImageMapping = std::variant<BoxMapping, UvMapping>;

struct ConstantTexture {
  cgmath::RgbColor<float> rgb{1.0f, 0.0f, 0.0f};

  friend bool operator==(const ConstantTexture&, const ConstantTexture&) = default;
};

struct FloatConstantTexture {
  float value = 0.8f;

  friend bool operator==(const FloatConstantTexture&, const FloatConstantTexture&) = default;
};

struct ImageTexture {
  util::UUID image_id{0};
  WrapMode wrap_mode = WrapMode::kRepeat;
  bool invert = false;
  ColorSpace color_space = ColorSpace::kAuto;
  ColorizeParams colorize_params;
  ImageMapping mapping = UvMapping{};
  std::optional<cgmath::Tuple2<float>> texture_size_meters;  // what one repetition covers

  friend bool operator==(const ImageTexture&, const ImageTexture&) = default;
};

struct FloatImageTexture {
  util::UUID image_id{0};
  float multiplier = 1.0f;
  WrapMode wrap_mode = WrapMode::kRepeat;
  bool invert = false;
  Channel channel = Channel::kLuminance;
  ColorSpace color_space = ColorSpace::kAuto;
  ImageMapping mapping = UvMapping{};
  std::optional<cgmath::Tuple2<float>> texture_size_meters;  // what one repetition covers

  friend bool operator==(const FloatImageTexture&, const FloatImageTexture&) = default;
};

template <bool kFloat>
struct BaseCheckersTexture {
  util::UUID odd_texture_id{0};
  util::UUID even_texture_id{0};
  Transform2D uv_transform;

  friend bool operator==(const BaseCheckersTexture&, const BaseCheckersTexture&) = default;
};

template <bool kFloat>
struct BaseNoiseTexture {
  util::UUID texture_a_id{0};
  util::UUID texture_b_id{0};
  int frequency = 8;
  float roughness = 0.5f;
  Transform3D uvw_transform;

  friend bool operator==(const BaseNoiseTexture&, const BaseNoiseTexture&) = default;
};

template <bool kFloat>
struct BaseMixTexture {
  util::UUID texture_a_id{0};
  util::UUID texture_b_id{0};
  float blend_amount = 0.5f;

  friend bool operator==(const BaseMixTexture&, const BaseMixTexture&) = default;
};

using TextureData = std::variant<ConstantTexture, FloatConstantTexture, ImageTexture, FloatImageTexture,
                                 BaseCheckersTexture<false>, BaseCheckersTexture<true>, BaseNoiseTexture<false>,
                                 BaseNoiseTexture<true>, BaseMixTexture<false>, BaseMixTexture<true>>;

// The types of the kinds, in their order.
inline constexpr std::array<TextureType, std::variant_size_v<TextureData>> kTextureTypes = {
    TextureType::kConstant, TextureType::kFloatConstant, TextureType::kImage,       TextureType::kFloatImage,
    TextureType::kCheckers, TextureType::kFloatCheckers, TextureType::kPerlinNoise, TextureType::kFloatPerlinNoise,
    TextureType::kMix,      TextureType::kFloatMix};

// The type that belongs to the kind which `data` holds.
constexpr TextureType GetTextureType(const TextureData& data) { return kTextureTypes[data.index()]; }

// `type` names the kind that `data` holds.
struct Texture {
  TextureType type = TextureType::kConstant;
  TextureData data;

  Texture() = default;
  // From any of the kinds.
  template <class Kind>
  requires(!std::same_as<Kind, Texture> && std::constructible_from<TextureData, Kind>) Texture(Kind kind)
      : data(std::move(kind)) {
    type = GetTextureType(data);
  }

  // Gives the texture the defaults of a kind. Patterns get new input textures: white and black, or 1 and 0.
  void Init(TextureType new_type, World& world);

  friend bool operator==(const Texture&, const Texture&) = default;
};

Entity CreateTextureEntity(World& world, const Texture& texture);
Entity CreateConstantTextureEntity(World& world, const cgmath::RgbColor<float>& color);
Entity CreateFloatConstantTextureEntity(World& world, float value);

// The textures and images that a texture is made of, at any depth.
EntityDependencies GetTextureDependencies(const World& world, ConstEntity texture);

}  // namespace world
