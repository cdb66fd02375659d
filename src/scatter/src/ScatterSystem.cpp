/*
 * Keeps the generated instances of the world's scatters up to date, frame by frame. OnUpdate
 * decides for each scatter whether its surface, its settings or neither has changed, and Generate
 * then redoes only what is needed: the prepared surface is costly and stays in a cache keyed by
 * the scatter's UUID, while the instances are made anew. Once the scatters are done, one preview
 * of the whole world is packed if something changed. OnInit has to run first, since OnUpdate
 * expects the preview in the world's context.
 */
#include "scatter/ScatterSystem.h"

#include <spdlog/spdlog.h>

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <string>
#include <utility>
#include <vector>

#include "InstanceGenerator.h"
#include "PreparedSurface.h"
#include "Preview.h"
#include "RemovedInputs.h"
#include "SurfaceTriangles.h"
#include "world/World.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scatter/ScatterPreview.h"
#include "world/scatter/ScatterSelection.h"
#include "world/scatter/ScatterSources.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/sketchup/SketchUpModel.h"

namespace scatter {

namespace {

constexpr PreviewLimits kPreviewLimits{.max_box_instances = 1'000, .max_points = 20'000};

// Deletions are looked up in the context, since a deleted entity no longer shows up in a view of
// dirty ones.
bool HasGeometryChanged(const world::World& world) {
  return !world.view<world::Dirty, world::Object>().empty() || !world.view<world::Dirty, world::Mesh>().empty() ||
         world.ctx().contains<world::ObjectDeleted>() || world.ctx().contains<world::MeshDeleted>();
}

// The result runs parallel to sources.objects, so several objects of one input each get that
// input's full weight. An object whose index lies past the inputs gets 1.
std::vector<float> GetWeights(const world::Scatter& scatter, const world::ScatterSources& sources) {
  std::vector<float> weights;
  for (const auto& object : sources.objects) {
    weights.push_back(object.input_index < scatter.inputs.size() ? scatter.inputs[object.input_index].weight : 1.0f);
  }
  return weights;
}

}  // namespace

// The two numbers are what OnUpdate compares to find out whether the surface is stale.
struct ScatterSystem::Cache {
  std::uint64_t sources_version = 0;  // that the surface was made from
  std::size_t missing_objects = 0;    // at that time
  PreparedSurface surface;
};

// Defined here because cache_ owns its entries through unique_ptr, which needs the complete Cache
// to delete them.
ScatterSystem::ScatterSystem() = default;
ScatterSystem::~ScatterSystem() = default;

void ScatterSystem::OnInit(world::World& world) {
  world.ctx().emplace<world::SelectedScatter>();
  world.ctx().emplace<world::ScatterPreview>();
}

void ScatterSystem::OnUpdate(world::World& world) {
  const bool geometry_changed = HasGeometryChanged(world);
  const bool has_host = world.ctx().contains<world::SketchUpModel>();
  bool preview_changed = false;

  for (const entt::entity id : world.view<world::Scatter>()) {
    const world::Entity scatter = world.GetEntity(id);
    auto& sources = scatter.GetOrEmplace<world::ScatterSources>();
    // Must come before the version is compared below, as it may raise it.
    if (!has_host) ForgetRemovedInputs(scatter.Get<world::Scatter>(), sources);
    const auto& instances = scatter.GetOrEmplace<world::ScatterInstances>();

    const auto cache = cache_.find(scatter.Get<util::UUID>());
    // The order matters: the first test guards the dereferences after it, and the walk over the
    // surface's objects runs only if some geometry in the world changed. The count of missing
    // objects catches what dirty flags can't: an object that is gone, or one that turned up later,
    // taking the count from 1 to 0, say.
    const bool surface_changed = cache == cache_.end() || cache->second->sources_version != sources.version ||
                                 cache->second->missing_objects != CountMissingObjects(world, sources) ||
                                 (geometry_changed && IsSurfaceDirty(world, sources));
    // The instances hold a copy of the settings they were made with, so an edit is noticed without
    // a flag.
    const bool settings_changed = instances.settings != scatter.Get<world::Scatter>();
    if (!surface_changed && !settings_changed && !scatter.Has<world::Dirty>()) continue;

    Generate(world, scatter, surface_changed);
    preview_changed = true;
  }

  // Entries of scatters that no longer exist are dropped. That alone calls for a new preview, or
  // their instances would remain in it.
  preview_changed |= std::erase_if(cache_, [&](const auto& entry) { return !world.HasEntityUUID(entry.first); }) > 0;
  if (!preview_changed) return;

  auto& preview = world.ctx().get<world::ScatterPreview>();
  // A new string is made instead of changing the old one, so whoever still holds the previous data
  // can go on reading it.
  preview.data = std::make_shared<const std::string>(PackScatterPreview(BuildScatterPreview(world, kPreviewLimits)));
  ++preview.version;
}

void ScatterSystem::OnDestroy(world::World&) { cache_.clear(); }

void ScatterSystem::Generate(world::World& world, world::Entity scatter, bool rebuild_surface) {
  const auto start = std::chrono::steady_clock::now();
  const auto& settings = scatter.Get<world::Scatter>();
  const auto& sources = scatter.Get<world::ScatterSources>();

  // A new entry starts with an empty surface. OnUpdate passes rebuild_surface as true whenever
  // there was no entry, so it is filled at once.
  std::unique_ptr<Cache>& cache = cache_[scatter.Get<util::UUID>()];
  if (!cache) cache = std::make_unique<Cache>();
  if (rebuild_surface) {
    cache->sources_version = sources.version;
    cache->missing_objects = CountMissingObjects(world, sources);
    cache->surface = PreparedSurface(GatherTriangles(world, sources));
  }

  // Stays empty when the scatter is disabled or generation throws, and the code below then
  // replaces the old instances with none.
  GeneratedInstances generated;
  if (settings.enabled) {
    try {
      generated = GenerateInstances({cache->surface, GetWeights(settings, sources), settings});
    } catch (const std::exception& error) {  // no memory for that many
      spdlog::error("Failed to generate scatter '{}' with up to {} instances: {}",
                    scatter.Get<world::EntityName>().name, settings.max_instances, error.what());
    }
  }
  auto data = std::make_shared<world::ScatterInstanceData>();
  if (settings.enabled) data->sources = sources.objects;
  data->transforms = std::move(generated.transforms);
  data->source_index = std::move(generated.source_index);
  // Read now, because data is moved from below and the log message still needs the count.
  const std::size_t count = data->transforms.size();

  auto& instances = scatter.Get<world::ScatterInstances>();
  instances.data = std::move(data);
  // Stored after a failure too, so that the same settings don't count as changed in the next
  // frame.
  instances.settings = settings;
  instances.effective_density = generated.effective_density;
  instances.surface_area = generated.surface_area;
  instances.generation_ms = std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
  scatter.MarkDirty();  // so that the path tracer takes the new copies in this frame

  spdlog::debug("Generated scatter '{}': {} instances on {} triangles in {:.1f} ms",
                scatter.Get<world::EntityName>().name, count, cache->surface.GetTriangleCount(),
                instances.generation_ms);
}

}  // namespace scatter
