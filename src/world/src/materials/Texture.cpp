/*
 * Makes texture entities and finds out what a texture is built from. Textures refer to their
 * inputs by id, so a new pattern first gets constant textures of its own to refer to.
 * `GetTextureDependencies` follows these ids through the world, with a stack of its own instead of
 * recursion, so deep nesting doesn't use up the call stack.
 */
#include "world/materials/Texture.h"

#include <unordered_set>
#include <vector>

#include "CreateEntityWith.h"
#include "world/materials/TextureInputs.h"

namespace world {

namespace {

// A pattern's first input is white or 1, its second black or 0.
util::UUID CreateInput(World& world, bool is_float, float value) {
  const Entity texture = is_float ? CreateFloatConstantTextureEntity(world, value)
                                  : CreateConstantTextureEntity(world, {value, value, value});
  return texture.Get<util::UUID>();
}

template <bool kFloat>
BaseCheckersTexture<kFloat> MakeCheckers(World& world) {
  // Only the inputs are set here; the other fields keep their defaults, as in the two functions
  // below.
  return {.odd_texture_id = CreateInput(world, kFloat, 1.0f), .even_texture_id = CreateInput(world, kFloat, 0.0f)};
}

template <bool kFloat>
BaseNoiseTexture<kFloat> MakeNoise(World& world) {
  return {.texture_a_id = CreateInput(world, kFloat, 1.0f), .texture_b_id = CreateInput(world, kFloat, 0.0f)};
}

template <bool kFloat>
BaseMixTexture<kFloat> MakeMix(World& world) {
  return {.texture_a_id = CreateInput(world, kFloat, 1.0f), .texture_b_id = CreateInput(world, kFloat, 0.0f)};
}

// The patterns add two entities to the world for their inputs, while constants and images add
// none.
TextureData MakeTextureData(TextureType type, World& world) {
  switch (type) {
    case TextureType::kCheckers:
      return MakeCheckers<false>(world);
    case TextureType::kFloatCheckers:
      return MakeCheckers<true>(world);
    case TextureType::kConstant:
      return ConstantTexture{};
    case TextureType::kFloatConstant:
      return FloatConstantTexture{};
    case TextureType::kImage:
      return ImageTexture{};
    case TextureType::kFloatImage:
      return FloatImageTexture{};
    case TextureType::kMix:
      return MakeMix<false>(world);
    case TextureType::kFloatMix:
      return MakeMix<true>(world);
    case TextureType::kPerlinNoise:
      return MakeNoise<false>(world);
    case TextureType::kFloatPerlinNoise:
      return MakeNoise<true>(world);
  }
  return {};
}

}  // namespace

// Replaces the whole texture, so no settings of the former type carry over. The entities of its
// former inputs aren't touched.
void Texture::Init(TextureType new_type, World& world) { *this = Texture(MakeTextureData(new_type, world)); }

Entity CreateTextureEntity(World& world, const Texture& texture) { return CreateEntityWith(world, texture); }

Entity CreateConstantTextureEntity(World& world, const cgmath::RgbColor<float>& color) {
  return CreateTextureEntity(world, Texture(ConstantTexture{color}));
}

Entity CreateFloatConstantTextureEntity(World& world, float value) {
  return CreateTextureEntity(world, Texture(FloatConstantTexture{value}));
}

EntityDependencies GetTextureDependencies(const World& world, ConstEntity texture) {
  // The texture itself appears here, and among `texture_ids` only if it reaches itself.
  EntityDependencies dependencies{.id = texture.Get<util::UUID>()};

  // Depth first. A texture may be reached on many ways, or reach itself: what it is made of is listed once.
  std::unordered_set<util::UUID> entered;
  std::vector<util::UUID> waiting;
  const auto enter = [&](ConstEntity entity) {
    const auto* entered_texture = entity.TryGet<Texture>();
    // The set stops a second visit, which is what ends the walk when a texture reaches itself.
    if (!entered_texture || !entered.insert(entity.Get<util::UUID>()).second) return;

    const TextureInputs inputs = GetTextureInputs(*entered_texture);
    if (inputs.image_id != util::UUID(0)) dependencies.image_ids.push_back(inputs.image_id);
    // Reversed, because the last id is taken first. For inputs A and B, where A is made of C, the
    // result is A, C, B.
    waiting.insert(waiting.end(), inputs.texture_ids.rbegin(), inputs.texture_ids.rend());
  };

  enter(texture);
  while (!waiting.empty()) {
    const util::UUID id = waiting.back();
    waiting.pop_back();
    const auto input = world.GetByUUID(id);
    // Skips an id that no entity has, as for an input without a texture.
    if (!input) continue;
    // Added before `enter` checks for a repeat: a mix that takes X twice lists X twice, but the
    // inputs of X once.
    dependencies.texture_ids.push_back(id);
    enter(*input);
  }
  return dependencies;
}

}  // namespace world
