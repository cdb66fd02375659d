/*
 * Makes thumbnails in background tasks and attaches them to the image entities as components.
 * OnUpdate first uploads what finished tasks left in the state, which frees their slots, and then
 * starts tasks for images that still lack a thumbnail. Between the two, an image is known only by
 * its id and key, and both are checked again before the upload. OnInit creates the state and must
 * run before OnUpdate; tasks hold it weakly, so results that come after OnDestroy are dropped.
 */
#include "gui/ThumbCreationSystem.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <map>
#include <utility>
#include <vector>

#include "thumbnails/ImTextureCache.h"
#include "thumbnails/Thumbnail.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/systems/TaskSystem.h"

namespace gui {
namespace {

// Finished tasks count too until their result is taken from `ready`, as only that removes them
// from `pending`.
constexpr std::size_t kMaxPendingThumbnails = 2;
constexpr int kMaxUploadsPerFrame = 8;

using ImagePtr = std::shared_ptr<const imaging::Image<unsigned char>>;

struct ReadyThumbnail {
  util::UUID id;
  std::string key;
  ImagePtr image;  // null when the image has no thumbnail
};

}  // namespace

// Images are known by their id and the key of their pixels, which may change while a job runs.
struct ThumbCreationSystem::State {
  // Holds one job for an id at most, whatever the key. If the pixels change meanwhile, the new
  // ones wait until the old result has been taken.
  std::map<util::UUID, std::string> pending;
  // There is no lock, so the callbacks of a task have to run on the thread that calls OnUpdate.
  std::vector<ReadyThumbnail> ready;
  std::map<util::UUID, std::string> failed;  // not tried again before the pixels change
};

ThumbCreationSystem::ThumbCreationSystem(Upload upload) : upload_(std::move(upload)) {}

ThumbCreationSystem::~ThumbCreationSystem() = default;

void ThumbCreationSystem::OnInit(world::World& world) {
  state_ = std::make_shared<State>();
  // An upload function from the constructor has priority. With neither that nor a texture cache,
  // `upload_` stays empty and OnUpdate does nothing.
  if (upload_ || !world.ctx().contains<thumbnails::ImTextureCache>()) return;
  upload_ = [&textures = world.ctx().get<thumbnails::ImTextureCache>()](const std::string& name, const auto& image) {
    return textures.AddFromImage(name, image);
  };
}

void ThumbCreationSystem::OnUpdate(world::World& world) {
  if (!upload_) return;
  UploadReadyThumbnails(world);
  StartMissingThumbnails(world);
}

void ThumbCreationSystem::OnDestroy(world::World& world) {
  world.clear<thumbnails::Thumbnail>();
  state_.reset();
}

void ThumbCreationSystem::UploadReadyThumbnails(world::World& world) {
  for (int uploads = 0; uploads < kMaxUploadsPerFrame && !state_->ready.empty();) {
    const ReadyThumbnail ready = std::move(state_->ready.back());
    state_->ready.pop_back();
    // Done before the checks, so that an outdated result also frees its slot and the new pixels
    // can get a task in this same update.
    state_->pending.erase(ready.id);

    // The image may be gone, or show something else by now.
    const auto entity = world.GetByUUID(ready.id);
    const auto* data = entity ? entity->TryGet<world::ImageData>() : nullptr;
    if (!data || entity->Has<thumbnails::Thumbnail>() || data->GetCacheKey().ToString() != ready.key) continue;

    if (auto texture = ready.image ? upload_(ready.key, *ready.image) : nullptr) {
      entity->Emplace<thumbnails::Thumbnail>(std::move(texture));
    } else {
      // Reached without an image and also when the upload gives no texture. A new key for the same
      // id replaces the old one.
      state_->failed.insert_or_assign(ready.id, ready.key);
    }
    // Results without pixels don't use up the budget of the frame.
    if (ready.image) ++uploads;
  }
}

void ThumbCreationSystem::StartMissingThumbnails(world::World& world) {
  for (const auto [entity, data] : world.view<const world::ImageData>().each()) {
    if (state_->pending.size() >= kMaxPendingThumbnails) return;
    if (world.all_of<thumbnails::Thumbnail>(entity) || std::holds_alternative<std::monostate>(data.image)) continue;

    const util::UUID id = world.get<util::UUID>(entity);
    const std::string& key = data.GetCacheKey().ToString();
    const auto failed = state_->failed.find(id);
    if (state_->pending.contains(id) || (failed != state_->failed.end() && failed->second == key)) continue;

    state_->pending.emplace(id, key);
    // Carries the image from the work to the success callback, which share nothing else. The work
    // has its own copy of the image variant, so it doesn't need the entity to live on.
    const auto result = std::make_shared<ImagePtr>();
    const std::weak_ptr<State> weak_state = state_;
    world.ctx().get<world::TaskSystemRef>().SubmitTask({
        .name = fmt::format("Thumbnail of {}", data.GetCacheKey().GetFileName()),
        .work = [image = data.image, result] { *result = MakeThumbnail(image); },
        .cancellable_work = {},
        .on_success =
            [weak_state, id, key, result] {
              if (const auto state = weak_state.lock()) state->ready.push_back({id, key, *result});
            },
        .on_failure =
            [weak_state, id, key](const std::string& error) {
              spdlog::warn("Could not make the thumbnail of image entity {}: {}", id, error);
              // As one without a thumbnail, or it would fail again in every frame.
              if (const auto state = weak_state.lock()) state->ready.push_back({id, key, nullptr});
            },
    });
  }
}

}  // namespace gui
