#pragma once

#include <fmt/format.h>

#include <exception>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <type_traits>

#include "world/Entity.h"
#include "world/SceneSettings.h"
#include "world/documents/Json.h"
#include "world/documents/KeyName.h"

namespace world {

// What a scene document holds of an entity, beside its UUID.
using SerializedComponents =
    decltype(SceneSettings() +
             ComponentList<EntityName, FollowedSketchUpEnvironment, FormerSketchUpSun, HiddenByHost, HostLight,
                           ImageData, Light, Material, Scatter, SketchUpComponentInstanceId,
                           SketchUpEnvironmentLinkedSun, SketchUpPersistentInstanceId, SketchUpPersistentMaterialId,
                           SketchUpPictures, SketchUpSun, Texture>());

// What a material document holds of an entity, beside its UUID.
using SerializedMaterialComponents = ComponentList<EntityName, ImageData, Material, Texture>;

namespace detail {

// An id of the host is a bare number in a document.
template <class Component>
concept HostId = requires(const Component& id) {
  id.IsValid();
  id.Value();
};

template <class Component>
void WriteComponent(ConstEntity entity, nlohmann::json& json) {
  if (!entity.Has<Component>()) return;

  nlohmann::json& value = json[KeyName<Component>::value];
  if constexpr (std::is_empty_v<Component>) {
    value = true;
  } else if constexpr (HostId<Component>) {
    value = entity.Get<Component>().Value();
  } else {
    value = entity.Get<Component>();
  }
}

// The kind that a component holds wins over the one that it names, so that nobody reaches for another.
inline void MatchTypeToData(Texture& texture) { texture.type = GetTextureType(texture.data); }
inline void MatchTypeToData(Light& light) { light.type = LightType(light.data.index()); }
inline void MatchTypeToData(FormerSketchUpSun& sun) { MatchTypeToData(sun.light); }
inline void MatchTypeToData(Material& material) { material.type = MaterialType(material.data.index()); }
inline void MatchTypeToData(EnvironmentData& environment) {
  environment.type = EnvironmentType(environment.data.index());
}

template <class Component>
void ReadComponent(const nlohmann::json& json, Entity entity) {
  const auto value = json.find(KeyName<Component>::value);
  if (value == json.end()) return;

  if constexpr (std::is_empty_v<Component>) {
    entity.GetOrEmplace<Component>();
  } else if constexpr (HostId<Component>) {
    entity.EmplaceOrReplace<Component>(util::ReadJsonNumber<typename Component::ValueType>(*value));
  } else {
    Component component = value->template get<Component>();
    if constexpr (requires { MatchTypeToData(component); }) MatchTypeToData(component);
    entity.EmplaceOrReplace<Component>(std::move(component));
  }
}

}  // namespace detail

template <class... Components>
nlohmann::json SerializeEntity(ConstEntity entity, ComponentList<Components...>) {
  nlohmann::json json = {{KeyName<util::UUID>::value, entity.Get<util::UUID>()}};
  (detail::WriteComponent<Components>(entity, json), ...);
  return json;
}

// Reads the components of an entity that has its UUID already. Throws a std::runtime_error that names the one which
// makes no sense.
template <class... Components>
void DeserializeEntity(const nlohmann::json& json, Entity entity, ComponentList<Components...>) {
  const char* key = nullptr;
  try {
    ((key = KeyName<Components>::value, detail::ReadComponent<Components>(json, entity)), ...);
  } catch (const std::exception& error) {
    throw std::runtime_error(fmt::format("'{}' of entity {}: {}", key, entity.Get<util::UUID>(), error.what()));
  }
}

}  // namespace world
