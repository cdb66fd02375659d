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

struct GetInputs {
  TextureInputs operator()(const ConstantTexture&) const { return {}; }
  TextureInputs operator()(const FloatConstantTexture&) const { return {}; }
  TextureInputs operator()(const ImageTexture& texture) const { return {{}, texture.image_id}; }
  TextureInputs operator()(const FloatImageTexture& texture) const { return {{}, texture.image_id}; }
  template <bool kFloat>
  TextureInputs operator()(const BaseCheckersTexture<kFloat>& texture) const {
    return {{texture.odd_texture_id, texture.even_texture_id}};
  }
  template <class Blend>
  TextureInputs operator()(const Blend& texture) const {
    return {{texture.texture_a_id, texture.texture_b_id}};
  }
};

}  // namespace

TextureInputs GetTextureInputs(const Texture& texture) { return std::visit(GetInputs(), texture.data); }

std::vector<util::UUID*> GetTextureSlots(Texture& texture) {
  const auto get_slots = [](auto& kind) -> std::vector<util::UUID*> {
    if constexpr (requires { kind.odd_texture_id; }) return {&kind.odd_texture_id, &kind.even_texture_id};
    if constexpr (requires { kind.texture_a_id; }) return {&kind.texture_a_id, &kind.texture_b_id};
    return {};
  };
  return std::visit(get_slots, texture.data);
}

bool HasSingleValues(const Texture& texture) {
  switch (texture.type) {
    case TextureType::kFloatCheckers:
    case TextureType::kFloatConstant:
    case TextureType::kFloatImage:
    case TextureType::kFloatMix:
    case TextureType::kFloatPerlinNoise:
      return true;
    case TextureType::kCheckers:
    case TextureType::kConstant:
    case TextureType::kImage:
    case TextureType::kMix:
    case TextureType::kPerlinNoise:
      return false;
  }
  return false;
}

void Texture::Init(TextureType new_type, World& world) { *this = Texture(MakeTextureData(new_type, world)); }

Entity CreateTextureEntity(World& world, const Texture& texture) { return CreateEntityWith(world, texture); }

Entity CreateConstantTextureEntity(World& world, const cgmath::RgbColor<float>& color) {
  return CreateTextureEntity(world, Texture(ConstantTexture{color}));
}

Entity CreateFloatConstantTextureEntity(World& world, float value) {
  return CreateTextureEntity(world, Texture(FloatConstantTexture{value}));
}

EntityDependencies GetTextureDependencies(const World& world, ConstEntity texture) {
  EntityDependencies dependencies{.id = texture.Get<util::UUID>()};

  // Depth first. A texture may be reached on many ways, or reach itself: what it is made of is listed once.
  std::unordered_set<util::UUID> entered;
  std::vector<util::UUID> waiting;
  const auto enter = [&](ConstEntity entity) {
    const auto* entered_texture = entity.TryGet<Texture>();
    if (!entered_texture || !entered.insert(entity.Get<util::UUID>()).second) return;

    const TextureInputs inputs = GetTextureInputs(*entered_texture);
    if (inputs.image_id != util::UUID(0)) dependencies.image_ids.push_back(inputs.image_id);
    waiting.insert(waiting.end(), inputs.texture_ids.rbegin(), inputs.texture_ids.rend());
  };

  enter(texture);
  while (!waiting.empty()) {
    const util::UUID id = waiting.back();
    waiting.pop_back();
    const auto input = world.GetByUUID(id);
    if (!input) continue;
    dependencies.texture_ids.push_back(id);
    enter(*input);
  }
  return dependencies;
}

}  // namespace world
