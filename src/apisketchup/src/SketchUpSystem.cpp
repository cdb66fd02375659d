#include "apisketchup/SketchUpSystem.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <utility>

#include "world/World.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/sketchup/SketchUpModel.h"

namespace su {

class ModelMirror {};

SketchUpSystem::SketchUpSystem(bool async_deserialize, util::Path sketchup_asset_dir)
    : async_deserialize_(async_deserialize), sketchup_asset_dir_(std::move(sketchup_asset_dir)) {}

SketchUpSystem::~SketchUpSystem() = default;

void SketchUpSystem::Send(Message message) {
  MessageEnvelope envelope{next_correlation_id_++, std::chrono::steady_clock::now(), std::move(message)};
  spdlog::debug("→ [CID:{:08x}] Sending {}", envelope.correlation_id, envelope.GetTypeName());
  const std::lock_guard lock(messages_mutex_);
  messages_.push_back(std::move(envelope));
}

void SketchUpSystem::OnInit(world::World& world) {
  world.ctx().emplace<world::SketchUpShadows>();
  world.ctx().emplace<world::SketchUpEnvironmentTracking>();
  world.ctx().emplace<world::SketchUpNishitaSunTracking>();
  world.ctx().emplace<world::SketchUpView>();
  world.ctx().emplace<world::SketchUpSelection>();
  world.ctx().emplace<world::SketchUpLightRequests>();
  world.ctx().emplace<world::SketchUpCameraRequests>();
}

void SketchUpSystem::OnUpdate(world::World& world) {
  HandleMessages(world);
  shared_.Publish(world);
}

void SketchUpSystem::OnDestroy(world::World&) { mirror_.reset(); }

bool SketchUpSystem::IsLoadingDocument() const { return async_deserialize_ && mirror_; }

std::optional<std::string> SketchUpSystem::WriteSceneDocument(const world::World& world) const {
  const auto* model = world.ctx().find<world::SketchUpModel>();
  if (!model) return std::nullopt;
  if (IsLoadingDocument()) return model->json;
  return world::SketchUpSerializer::Serialize(world);
}

std::optional<MessageEnvelope> SketchUpSystem::TakeMessage() {
  const std::lock_guard lock(messages_mutex_);
  if (messages_.empty()) return std::nullopt;
  std::optional<MessageEnvelope> envelope = std::move(messages_.front());
  messages_.pop_front();
  return envelope;
}

void SketchUpSystem::HandleMessages(world::World& world) {
  while (!IsLoadingDocument()) {
    auto envelope = TakeMessage();
    if (!envelope) return;

    const auto latency = std::chrono::steady_clock::now() - envelope->sent_at;
    spdlog::debug("← [CID:{:08x}] Processing {} (latency: {}ms)", envelope->correlation_id, envelope->GetTypeName(),
                  std::chrono::duration_cast<std::chrono::milliseconds>(latency).count());
    if (auto* request = std::get_if<SerializeSceneMessage>(&envelope->message)) {
      spdlog::debug("Serializing scene data.");
      request->promise.set_value(WriteSceneDocument(world).value_or(""));
    }
  }
}

}  // namespace su
