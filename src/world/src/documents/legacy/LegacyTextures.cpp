/*
 * Turns the texture nodes of an old scene graph into texture and image entities of the world.
 * `ConvertLegacyTextureInput` and `ConvertTexture` call each other, so the graph is walked depth
 * first, and the inputs of a texture exist before the texture that stores their ids. The
 * `LegacyConversion` passed along holds the target world, the files of the document and the
 * counters that bound the walk. Images are looked up by path and shared, while textures are made
 * anew for each use.
 */
#include "documents/legacy/LegacyTextures.h"

#include <spdlog/spdlog.h>

#include <optional>

#include "imaging/ImageLoader.h"
#include "scenegraph/SceneGraphError.h"
#include "world/World.h"
#include "world/images/ImageData.h"

namespace world {

namespace {

using scenegraph::InputId;
using scenegraph::Node;
using scenegraph::NodeTypeId;
using enum InputId;

// Shared nodes are unfolded: forty mixes that each take the one before twice would be 2^40 textures.
constexpr int kMaxTextures = 100'000;
// Each level is a nested call. A loop of nodes also ends here, with an exception instead of a
// used-up stack.
constexpr int kMaxLevels = 200;

// The choices of the old format are spelled like today's.
template <class Enum>
Enum GetChoice(const Node& node, InputId input, Enum otherwise) {
  // A name that matches no enumerator gives the fallback, so an unknown wrap mode becomes
  // `kRepeat`.
  return FindByName<Enum>(node.GetStringInputValue(input)).value_or(otherwise);
}

ImageTexture ConvertImage(const Node& node, LegacyConversion& conversion) {
  return {.image_id = GetOrCreateLegacyImageEntity(node, conversion),
          .wrap_mode = GetChoice(node, kWrapMode, WrapMode::kRepeat),
          .invert = node.GetBoolInputValue(kInvert),
          .color_space = GetLegacyColorSpace(node),
          .mapping = UvMapping{ConvertLegacyUvTransform(node)}};
}

// Unlike the colour version, this picks one channel, luminance unless the node names another, and
// takes no colour space.
FloatImageTexture ConvertFloatImage(const Node& node, LegacyConversion& conversion) {
  return {.image_id = GetOrCreateLegacyImageEntity(node, conversion),
          .wrap_mode = GetChoice(node, kWrapMode, WrapMode::kRepeat),
          .invert = node.GetBoolInputValue(kInvert),
          .channel = GetChoice(node, kChannel, Channel::kLuminance),
          .mapping = UvMapping{ConvertLegacyUvTransform(node)}};
}

template <bool kIsFloat>
BaseCheckersTexture<kIsFloat> ConvertCheckers(const Node& node, LegacyConversion& conversion) {
  return {.odd_texture_id = ConvertLegacyTextureInput(node, kOddTexture, conversion),
          .even_texture_id = ConvertLegacyTextureInput(node, kEvenTexture, conversion),
          .uv_transform = ConvertLegacyUvTransform(node)};
}

// Colour and float nodes name their two inputs differently, which the compile-time flag sorts out;
// the rest is the same for both.
template <bool kIsFloat>
BaseNoiseTexture<kIsFloat> ConvertNoise(const Node& node, LegacyConversion& conversion) {
  // The 3D transformation hangs on the mapping node, not on the texture. Without a mapping node a
  // null is passed on, which gives the identity.
  const Node* mapping = node.GetInputNode(kTextureMapping);
  return {.texture_a_id = ConvertLegacyTextureInput(node, kIsFloat ? kInputA : kColorA, conversion),
          .texture_b_id = ConvertLegacyTextureInput(node, kIsFloat ? kInputB : kColorB, conversion),
          .frequency = node.GetIntInputValue(kFrequency),
          .roughness = node.GetFloatInputValue(kRoughness),
          .uvw_transform = ConvertLegacyTransform3D(mapping ? mapping->GetInputNode(kTransformation) : nullptr)};
}

// The blend amount is read as a plain number, so no third texture is converted.
template <bool kIsFloat>
BaseMixTexture<kIsFloat> ConvertMix(const Node& node, LegacyConversion& conversion) {
  return {.texture_a_id = ConvertLegacyTextureInput(node, kTextureA, conversion),
          .texture_b_id = ConvertLegacyTextureInput(node, kTextureB, conversion),
          .blend_amount = node.GetFloatInputValue(kBlendAmount)};
}

// Empty for a node type that has no case here. The caller turns that into id 0, so an unknown node
// leaves one input without a texture and the rest of the document is still converted.
std::optional<Texture> ConvertTexture(const Node& node, LegacyConversion& conversion) {
  switch (node.GetTypeId()) {
    case NodeTypeId::kConstantTexture:
      return ConstantTexture{GetLegacyColor(node)};
    case NodeTypeId::kFloatConstantTexture:
      return FloatConstantTexture{node.GetFloatInputValue(kValue)};
    case NodeTypeId::kImageTexture:
      return ConvertImage(node, conversion);
    case NodeTypeId::kFloatImageTexture:
      return ConvertFloatImage(node, conversion);
    case NodeTypeId::kCheckersTexture:
      return ConvertCheckers<false>(node, conversion);
    case NodeTypeId::kFloatCheckersTexture:
      return ConvertCheckers<true>(node, conversion);
    case NodeTypeId::kPerlinNoiseTexture:
      return ConvertNoise<false>(node, conversion);
    case NodeTypeId::kFloatPerlinNoiseTexture:
      return ConvertNoise<true>(node, conversion);
    case NodeTypeId::kMixTexture:
      return ConvertMix<false>(node, conversion);
    case NodeTypeId::kFloatMixTexture:
      return ConvertMix<true>(node, conversion);
    default:
      spdlog::error("Unknown texture type: {}", ToString(node.GetTypeId()));
      return std::nullopt;
  }
}

}  // namespace

util::UUID ConvertLegacyTextureInput(const Node& node, InputId input, LegacyConversion& conversion) {
  const Node* texture_node = node.GetInputNode(input);
  if (!texture_node) return util::UUID(0);

  // This counter isn't lowered after the conversion, as it bounds the whole document: the
  // 100,000th texture passes, the next one throws. It is checked before the node is converted, so
  // nothing below that node is made any more.
  if (++conversion.texture_count > kMaxTextures) {
    throw scenegraph::SceneGraphError("The document has more than {} textures.", kMaxTextures);
  }
  if (++conversion.texture_depth > kMaxLevels) {
    throw scenegraph::SceneGraphError("The textures are nested more than {} levels deep.", kMaxLevels);
  }
  const std::optional<Texture> texture = ConvertTexture(*texture_node, conversion);
  // Back to the level of the consumer, so that its next input starts from there. For a mix of two
  // constants the depth goes 1, 2, 1, 2, 1, 0, while the count grows by 3.
  --conversion.texture_depth;
  return texture ? CreateTextureEntity(conversion.world, *texture).Get<util::UUID>() : util::UUID(0);
}

util::UUID GetOrCreateLegacyImageEntity(const Node& image_texture, LegacyConversion& conversion) {
  // Confined first, so that the comparison below and the new entity use the same form of the path.
  const util::Path path = conversion.files.Confine(image_texture.GetParam(scenegraph::ParamId::kImagePath).GetPath());

  // The oldest of several, which a view comes to last.
  std::optional<entt::entity> known;
  for (const auto& [id, image] : conversion.world.view<ImageData>().each()) {
    if (image.GetCacheKey() == path) known = id;
  }
  if (known) return conversion.world.get<util::UUID>(*known);

  // This only warns: the entity is made all the same and keeps the path. The next node with this
  // path finds it above, so the warning isn't repeated.
  if (!imaging::ImageLoader(conversion.image_cache).CanLoad(path)) {
    spdlog::warn("Failed to load image from file '{}'.", path);
  }
  return CreateImageEntity(conversion.world, {.source = DiskImageRef{path, path}}).Get<util::UUID>();
}

// The numbers lie two nodes away from the texture, behind the mapping and then the transformation.
// If either is missing, the default transform is returned.
Transform2D ConvertLegacyUvTransform(const Node& texture) {
  const Node* mapping = texture.GetInputNode(kTextureMapping);
  const Node* transformation = mapping ? mapping->GetInputNode(kUvTransformation) : nullptr;
  if (!transformation || transformation->GetTypeId() != NodeTypeId::kComposite2dTransformation) return {};

  return {.scale = transformation->GetFloat2InputValue(kScale),
          .translation = transformation->GetFloat2InputValue(kTranslate),
          .rotation = transformation->GetFloatInputValue(kRotation)};
}

// Takes the transformation node itself, since the caller has already gone through the mapping
// node. The three angles are separate inputs in the old format and are joined in the order x, y,
// z.
Transform3D ConvertLegacyTransform3D(const Node* transformation) {
  if (!transformation || transformation->GetTypeId() != NodeTypeId::kComposite3dTransformation) return {};

  return {.scale = transformation->GetFloat3InputValue(kScale),
          .translation = transformation->GetFloat3InputValue(kTranslate),
          .rotation = {transformation->GetFloatInputValue(kXRotation), transformation->GetFloatInputValue(kYRotation),
                       transformation->GetFloatInputValue(kZRotation)}};
}

ColorSpace GetLegacyColorSpace(const Node& image_texture) {
  return GetChoice(image_texture, kColorSpace, ColorSpace::kAuto);
}

cgmath::RgbColor<float> GetLegacyColor(const Node& node) {
  const auto [r, g, b] = node.GetFloat3InputValue(kColor);
  return {r, g, b};
}

}  // namespace world
