#pragma once

#include "entt/context.hpp"
#include "entt/entity.hpp"
#include "entt/registry.hpp"
#include "entt/signal.hpp"
#include "entt/storage.hpp"
#include "entt/view.hpp"
