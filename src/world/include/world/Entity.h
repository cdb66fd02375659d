#pragma once

#include <fmt/format.h>

#include <entt/entt.hpp>
#include <type_traits>
#include <utility>

#include "util/UUID.h"
#include "world/Dirty.h"
#include "world/EntityName.h"
#include "world/Forward.h"

namespace world {

// A registry and an entity in it. A plain value: it outlives what it names, see IsValid.
template <class Registry>
class BasicEntity {
 public:
  BasicEntity() = default;
  BasicEntity(Registry& registry, entt::entity id) : registry_(&registry), id_(id) {}

  operator BasicEntity<const Registry>() const requires(!std::is_const_v<Registry>) {
    return registry_ ? BasicEntity<const Registry>(*registry_, id_) : BasicEntity<const Registry>();
  }

  bool IsValid() const { return registry_ && registry_->valid(id_); }
  Registry& GetRegistry() const { return *registry_; }
  entt::entity GetId() const { return id_; }

  // True when the entity has all of the components.
  template <class... Components>
  bool Has() const {
    return registry_->template all_of<Components...>(id_);
  }

  // The component must be there.
  template <class Component>
  auto& Get() const {
    return registry_->template get<Component>(id_);
  }

  // Null when the component isn't there.
  template <class Component>
  auto* TryGet() const {
    return registry_->template try_get<Component>(id_);
  }

  // The component must not be there yet.
  template <class Component, class... Args>
  decltype(auto) Emplace(Args&&... args) const {
    return registry_->template emplace<Component>(id_, std::forward<Args>(args)...);
  }

  template <class Component, class... Args>
  decltype(auto) EmplaceOrReplace(Args&&... args) const {
    return registry_->template emplace_or_replace<Component>(id_, std::forward<Args>(args)...);
  }

  // Returns a present component unchanged.
  template <class Component, class... Args>
  decltype(auto) GetOrEmplace(Args&&... args) const {
    return registry_->template get_or_emplace<Component>(id_, std::forward<Args>(args)...);
  }

  // Removes those of the components that are there.
  template <class... Components>
  void Remove() const {
    registry_->template remove<Components...>(id_);
  }

  // Tells all consumers that the entity changed.
  void MarkDirty() const { GetOrEmplace<Dirty>(); }

  friend bool operator==(const BasicEntity&, const BasicEntity&) = default;

 private:
  Registry* registry_ = nullptr;
  entt::entity id_ = entt::null;
};

}  // namespace world

template <class Registry>
struct fmt::formatter<world::BasicEntity<Registry>> {
  constexpr auto parse(fmt::format_parse_context& context) { return context.begin(); }

  template <class Context>
  auto format(const world::BasicEntity<Registry>& entity, Context& context) const {
    const util::UUID* id = entity.IsValid() ? entity.template TryGet<util::UUID>() : nullptr;
    const world::EntityName* name = entity.IsValid() ? entity.template TryGet<world::EntityName>() : nullptr;
    return fmt::format_to(context.out(), "Entity(id={}, name={})", id ? id->Value() : 0, name ? name->name : "");
  }
};
