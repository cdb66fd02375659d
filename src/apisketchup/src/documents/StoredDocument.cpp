/*
 * Turns the JSON text that is stored with a model into world content, and the world back into text
 * for saving. Loading deserializes into a world of its own, at once or on a background thread
 * whose result a later `HandleDeserialization` collects, and merges that world on the caller's
 * thread. Text that can't be read leaves a `RejectedDocument` behind, and `Write` then hands back
 * the original text until the user has changed a setting.
 */
#include "documents/StoredDocument.h"

#include <fmt/chrono.h>
#include <spdlog/spdlog.h>

#include <chrono>
#include <ctime>
#include <exception>
#include <tuple>
#include <utility>

#include "config/AppGlobals.h"
#include "documents/MergeSceneData.h"
#include "util/Files.h"
#include "world/app/Notifications.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/images/ImageCache.h"
#include "world/sketchup/SketchUpModel.h"

namespace su {
namespace {

// Touches no world but its own, so any thread can run it.
std::optional<world::World> Read(const std::string& json, const util::Path& model_path,
                                 const std::shared_ptr<imaging::AggregateImageCache>& image_cache) {
  // An exception and a refusal by the deserializer both end as an empty optional. Uncaught in a
  // background read, the exception would come out of `loading_.get()` instead.
  try {
    world::World stored;
    if (world::SketchUpSerializer::Deserialize(json, model_path, image_cache, stored)) return stored;
  } catch (const std::exception& error) {
    spdlog::error("Failed to read the document: {}", error.what());
  }
  return std::nullopt;
}

void Warn(world::World& world, std::string message) {
  world::DisplayNotification(
      world, {.severity = world::NotificationSeverity::kWarning, .message = std::move(message), .action = {}});
}

// Before another takes its place. Somebody may still know how to read it.
bool PutAside(const world::SketchUpModel& model, world::World& world) {
  const std::string name = model.path.IsEmpty() ? "unsaved model" : model.path.GetFileName().ToString();
  const std::time_t now = std::time(nullptr);
  const util::Path file = config::AppGlobals::GetAppDataFolder() /
                          fmt::format("Scene of {} {:%Y-%m-%d %H-%M-%S}.json", name, fmt::localtime(now));
  try {
    std::ignore = util::CreateDirectories(file.GetParent());  // writing reports it
    util::WriteTextToFile(file, model.json);
  } catch (const std::exception& error) {
    spdlog::error("Failed to keep the replaced scene: {}", error.what());
    world::DisplayErrorNotification(
        world, fmt::format("The scene that couldn't be read is being replaced and can't be kept: {}", error.what()));
    // `Write` then keeps the rejection, so a later call tries again.
    return false;
  }
  spdlog::warn("The scene that couldn't be read has been replaced, its text is in '{}'.", file);
  Warn(world, fmt::format("The scene that couldn't be read has been replaced. Its text is in '{}'.", file));
  return true;
}

}  // namespace

void StoredDocument::Load(const std::string& json) {
  auto& model = world_.ctx().get<world::SketchUpModel>();
  // Kept before anything is parsed, because `Write` returns this very text during a load and after
  // a rejection.
  model.json = json;
  rejected_.reset();
  if (json.empty()) return;

  if (async_deserialize_) {
    spdlog::debug("Async deserializing SketchUp model from JSON.");
    // `std::async` copies the text and the path, so the thread depends neither on the caller's
    // string nor on the model component.
    loading_ = std::async(std::launch::async, Read, json, model.path, world::GetImageCache(world_));
  } else if (const auto stored = Read(json, model.path, world::GetImageCache(world_))) {
    spdlog::debug("Deserialized SketchUp model from JSON.");
    MergeSceneData(*stored, world_, lights_);
  } else {
    spdlog::error("Failed to deserialize SketchUp model from JSON.");
    Reject();
  }
}

void StoredDocument::HandleDeserialization() {
  // A wait of zero seconds only polls. It can report ready because the launch policy is `async`; a
  // deferred task never would.
  if (!IsLoading() || loading_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
  // `get` leaves the future invalid, so `IsLoading` is false from here on, whether the read
  // succeeded or not.
  if (const auto stored = loading_.get()) {
    MergeSceneData(*stored, world_, lights_);
  } else {
    spdlog::error("Failed to deserialize SketchUp model.");
    Reject();
  }
}

void StoredDocument::Reject() {
  // Nothing of the failed read has reached the world, so this baseline is the world without the
  // stored scene.
  rejected_.emplace(world_);
  const auto& path = world_.ctx().get<world::SketchUpModel>().path;
  // Only a host stores scenes, and reads them in the background.
  Warn(world_, async_deserialize_
                   ? "The scene stored with this model can't be read. It is kept until you change a setting."
                   : fmt::format("The scene stored in '{}' can't be read.", path.GetFileName()));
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
  // The stored scene isn't merged yet, so serializing the world now would leave it out.
  if (IsLoading()) return model->json;
  if (rejected_) {
    if (!rejected_->HasUserChangedSettings(world_)) return model->json;
    // The world is serialized below even if this fails; the user has then been told.
    if (PutAside(*model, world_)) rejected_.reset();
  }
  return world::SketchUpSerializer::Serialize(world_);
}

}  // namespace su
