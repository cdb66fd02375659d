#pragma once

#include <chrono>
#include <set>
#include <string>
#include <unordered_map>

#include "assetlibrary/Asset.h"

namespace asslib {

// Brings the thumbnails of assets into the ImTextureCache, under their ids. The asset manager asks for a missing one in
// every frame, so one that is under way is not begun again, nor for a while one that has failed.
class ThumbnailDownloads {
 public:
  void Request(world::World& world, const Asset& asset);
  void ForgetFailures() { retry_times_.clear(); }

 private:
  using Clock = std::chrono::steady_clock;

  void Fail(const std::string& id, const std::string& error);

  std::set<std::string> running_;
  std::unordered_map<std::string, Clock::time_point> retry_times_;
};

}  // namespace asslib
