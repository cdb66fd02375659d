#pragma once

#include "config/AppSettings.h"
#include "imaging/ImageCache.h"
#include "world/World.h"
#include "world/app/ViewportCamera.h"
#include "world/images/ImageCache.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/Picking.h"

// What other systems of a run keep in the context for the interface.
inline void AddContextValues(world::World& world, const config::AppSettings& settings = {}) {
  world::SetImageCache(world, imaging::AggregateImageCache::MakeCache());
  world.ctx().emplace<config::AppSettings>(settings);
  world.ctx().emplace<world::EngineState>();
  world.ctx().emplace<world::PickMode>(world::PickMode::None);
  world.ctx().emplace<world::ViewportCamera>();
}
