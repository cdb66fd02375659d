#pragma once

#include <future>
#include <optional>
#include <string>

#include "documents/RejectedDocument.h"
#include "world/World.h"

namespace su {

class InstanceLights;

// The scene document that is stored with the open model, from reading it to writing its successor.
class StoredDocument {
 public:
  StoredDocument(world::World& world, InstanceLights& lights, bool async_deserialize)
      : world_(world), lights_(lights), async_deserialize_(async_deserialize) {}

  // Reads the text and merges it into the world, at once or in a later `HandleDeserialization`. There must be a model.
  void Load(const std::string& json);
  // Merges what has been read by now. Never waits.
  void HandleDeserialization();
  bool IsLoading() const { return loading_.valid(); }

  // Around changes that come from the host.
  void BeginHostEdits();
  void EndHostEdits();

  // Nothing without a model.
  std::optional<std::string> Write();
  // For a new model.
  void Clear() { rejected_.reset(); }

 private:
  void Reject();

  world::World& world_;
  InstanceLights& lights_;
  const bool async_deserialize_;
  std::future<std::optional<world::World>> loading_;  // its destructor waits for the thread
  std::optional<RejectedDocument> rejected_;
};

}  // namespace su
