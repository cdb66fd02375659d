#pragma once

#include "config/AppSettings.h"
#include "imaging/ImageCache.h"
#include "world/EngineState.h"
#include "world/ImageCache.h"
#include "world/Picking.h"
#include "world/ViewportCamera.h"
#include "world/World.h"

// What other systems of a run keep in the context for the interface.
inline void AddContextValues(world::World& world, const config::AppSettings& settings = {}) {
  world::SetImageCache(world, imaging::AggregateImageCache::MakeCache());
  world.ctx().emplace<config::AppSettings>(settings);
  world.ctx().emplace<world::EngineState>();
  world.ctx().emplace<world::PickMode>(world::PickMode::None);
  world.ctx().emplace<world::ViewportCamera>();
}
