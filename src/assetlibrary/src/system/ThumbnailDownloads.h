#pragma once

#include <chrono>
#include <string>
#include <unordered_map>
#include <vector>

#include "assetlibrary/Asset.h"
#include "world/systems/Task.h"

namespace asslib {

// Brings the thumbnails of assets into the ImTextureCache, under their ids. The asset manager asks for each one that it
// lacks in every frame. Those that are on the disk are read at once; of the others two are fetched at a time, since the
// workers have more to do, and what was asked for last comes first. What is no longer asked for makes room.
class ThumbnailDownloads {
 public:
  void Request(const AssetPtr& asset);
  // Begins what is due, once a frame.
  void Start(world::World& world);
  void ForgetFailures() { retry_times_.clear(); }

 private:
  using Clock = std::chrono::steady_clock;

  struct Download {
    AssetPtr asset;
    Clock::time_point last_request;
    bool is_remote = true;
    world::TaskHandle task = {};
  };

  void Submit(world::World& world, Download& download);
  void Fail(const std::string& id, const std::string& error);

  std::vector<Download> waiting_;  // the newest last
  std::unordered_map<std::string, Download> running_;
  std::unordered_map<std::string, Clock::time_point> retry_times_;
};

}  // namespace asslib
