#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "apisketchup/Messages.h"
#include "apisketchup/SharedData.h"
#include "util/Path.h"
#include "world/systems/ISystem.h"

namespace su {

class ModelMirror;

// Keeps the world in step with the model that is open in the host. It needs no host and no other system, only an image
// cache in the world: a file's reader can send it a model too, and then run OnInit, OnUpdate and OnDestroy once.
class SketchUpSystem : public ISystem {
 public:
  // With `async_deserialize` a stored scene document is read on a thread of its own, while later messages wait.
  SketchUpSystem(bool async_deserialize, util::Path sketchup_asset_dir);
  ~SketchUpSystem() override;

  // From any thread, at any time. Messages are applied in the order in which they were sent.
  void Send(Message message);

  void OnInit(world::World& world) override;
  // Applies what the host sent since the last call.
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

  SharedData& GetSharedData() { return shared_; }
  // The shared switch, unless a message that still waits is going to change it.
  bool WillShadowsBeEnabled() const;
  // Where files that are taken out of the host's model go.
  const util::Path& GetSketchUpAssetDir() const { return sketchup_asset_dir_; }

  // Whether the scene document stored with the model is still being read; the world is incomplete until then.
  bool IsLoadingDocument() const;
  // What the host is to store with its model: never less than what is stored there already. Nothing before the first
  // model.
  std::optional<std::string> WriteSceneDocument();

 private:
  std::optional<MessageEnvelope> TakeMessage();
  void HandleMessages();
  std::optional<std::string> FindWaitingDocument() const;

  const bool async_deserialize_;
  const util::Path sketchup_asset_dir_;

  std::deque<MessageEnvelope> messages_;
  mutable std::mutex messages_mutex_;
  std::atomic<std::uint64_t> next_correlation_id_ = 1;

  SharedData shared_;
  std::unique_ptr<ModelMirror> mirror_;  // from OnInit to OnDestroy
};

}  // namespace su
