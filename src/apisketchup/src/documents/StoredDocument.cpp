#include "documents/StoredDocument.h"

#include <spdlog/spdlog.h>

#include <chrono>
#include <exception>

#include "documents/MergeSceneData.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/images/ImageCache.h"
#include "world/sketchup/SketchUpModel.h"

namespace su {
namespace {

// Touches no world but its own, so any thread can run it.
std::optional<world::World> Read(const std::string& json, const util::Path& model_path,
                                 const std::shared_ptr<imaging::AggregateImageCache>& image_cache) {
  try {
    world::World stored;
    if (world::SketchUpSerializer::Deserialize(json, model_path, image_cache, stored)) return stored;
  } catch (const std::exception& error) {
    spdlog::error("Failed to read the document: {}", error.what());
  }
  return std::nullopt;
}

}  // namespace

void StoredDocument::Load(const std::string& json) {
  auto& model = world_.ctx().get<world::SketchUpModel>();
  model.json = json;
  rejected_.reset();
  if (json.empty()) return;

  if (async_deserialize_) {
    spdlog::debug("Async deserializing SketchUp model from JSON.");
    loading_ = std::async(std::launch::async, Read, json, model.path, world::GetImageCache(world_));
  } else if (const auto stored = Read(json, model.path, world::GetImageCache(world_))) {
    spdlog::debug("Deserialized SketchUp model from JSON.");
    MergeSceneData(*stored, world_);
  } else {
    spdlog::error("Failed to deserialize SketchUp model from JSON.");
    rejected_.emplace(world_);
  }
}

void StoredDocument::HandleDeserialization() {
  if (!IsLoading() || loading_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
  if (const auto stored = loading_.get()) {
    MergeSceneData(*stored, world_);
  } else {
    spdlog::error("Failed to deserialize SketchUp model.");
    rejected_.emplace(world_);
  }
}

void StoredDocument::BeginHostEdits() {
  if (rejected_) rejected_->BeginHostEdits(world_);
}

void StoredDocument::EndHostEdits() {
  if (rejected_) rejected_->EndHostEdits(world_);
}

std::optional<std::string> StoredDocument::Write() {
  const auto* model = world_.ctx().find<world::SketchUpModel>();
  if (!model) return std::nullopt;
  if (rejected_ && rejected_->HasUserChangedSettings(world_)) rejected_.reset();
  if (IsLoading() || rejected_) return model->json;
  return world::SketchUpSerializer::Serialize(world_);
}

}  // namespace su
