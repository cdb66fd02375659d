#pragma once

#include <entt/signal.hpp>

namespace world {

class World;

// A handle of one entity, with the registry that it lives in.
template <class Registry>
class BasicEntity;

using Entity = BasicEntity<entt::registry>;
using ConstEntity = BasicEntity<const entt::registry>;

}  // namespace world
