/*
 * Queues the host's messages and plays them into the mirrored model once per update. Send only
 * appends under the mutex; OnUpdate merges a document that was read, drains the queue, updates the
 * mirror and then publishes the results. While a document is loading, messages stay queued in
 * their order, so questions about the newest state look into the queue before the mirror or the
 * shared data.
 */
#include "apisketchup/SketchUpSystem.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <utility>

#include "ModelMirror.h"

namespace su {
namespace {

// One step that fails must not hold up the rest.
template <class Step>
void Contain(const char* name, Step step) {
  // Only what derives from std::exception stops here; it is logged and the caller goes on.
  try {
    step();
  } catch (const std::exception& error) {
    spdlog::error("{} failed: {}", name, error.what());
  }
}

}  // namespace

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
  world.ctx().emplace<world::SketchUpSelection>();
  // Publish fetches both request lists without checking for them, so they must exist before the
  // first update.
  world.ctx().emplace<world::SketchUpLightRequests>();
  world.ctx().emplace<world::SketchUpCameraRequests>();
  mirror_ = std::make_unique<ModelMirror>(world, async_deserialize_);
}

void SketchUpSystem::OnUpdate(world::World& world) {
  Contain("Merging the scene document", [&] { mirror_->GetDocument().HandleDeserialization(); });
  HandleMessages();
  Contain("Updating the model", [&] { mirror_->Update(); });
  shared_.Publish(world);
}

void SketchUpSystem::OnDestroy(world::World& world) {
  // The mirror refers to the world, so it goes while the world is still there.
  mirror_.reset();
  world.ctx().erase<world::SketchUpMaterialMap>();
}

bool SketchUpSystem::WillShadowsBeEnabled() const {
  const std::lock_guard lock(messages_mutex_);
  // The newest message decides. With "shadows on" and then a new model queued, the answer is
  // false; the other way round it is true. With neither queued, the last published state counts.
  for (auto envelope = messages_.rbegin(); envelope != messages_.rend(); ++envelope) {
    if (const auto* update = std::get_if<UpdateShadowsMessage>(&envelope->message)) return update->shadows.enabled;
    if (std::holds_alternative<BeginNewModelMessage>(envelope->message)) return false;
  }
  return shared_.AreShadowsEnabled();
}

bool SketchUpSystem::IsLoadingDocument() const { return mirror_ && mirror_->GetDocument().IsLoading(); }

std::optional<std::string> SketchUpSystem::WriteSceneDocument() {
  // A waiting document goes first, as the mirror still holds the one of the model before.
  if (auto waiting = FindWaitingDocument()) return waiting;
  return mirror_ ? mirror_->GetDocument().Write() : std::nullopt;
}

// The host has gone on to another model while the document of the one before is being read.
std::optional<std::string> SketchUpSystem::FindWaitingDocument() const {
  if (!IsLoadingDocument()) return std::nullopt;
  const std::lock_guard lock(messages_mutex_);
  for (auto envelope = messages_.rbegin(); envelope != messages_.rend(); ++envelope) {
    if (const auto* document = std::get_if<LoadUserDataMessage>(&envelope->message)) return document->json;
    if (std::holds_alternative<BeginNewModelMessage>(envelope->message)) return "";
  }
  return std::nullopt;
}

std::optional<MessageEnvelope> SketchUpSystem::TakeMessage() {
  // Locked only for taking one message, so that Send need not wait while it is handled.
  const std::lock_guard lock(messages_mutex_);
  if (messages_.empty()) return std::nullopt;
  std::optional<MessageEnvelope> envelope = std::move(messages_.front());
  messages_.pop_front();
  return envelope;
}

void SketchUpSystem::HandleMessages() {
  // Asked again before each message: once one of them leaves a document loading, the rest wait for
  // a later update.
  while (!IsLoadingDocument()) {
    auto envelope = TakeMessage();
    if (!envelope) return;

    const auto latency = std::chrono::steady_clock::now() - envelope->sent_at;
    spdlog::debug("← [CID:{:08x}] Processing {} (latency: {}ms)", envelope->correlation_id, envelope->GetTypeName(),
                  std::chrono::duration_cast<std::chrono::milliseconds>(latency).count());
    // The message has already left the queue, so one that fails is not tried again.
    Contain(envelope->GetTypeName(), [&] { mirror_->Handle(envelope->message); });
  }
}

}  // namespace su
