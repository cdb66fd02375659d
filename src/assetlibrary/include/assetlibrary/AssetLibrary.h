#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "assetlibrary/AssetFavorites.h"
#include "assetlibrary/AssetIndex.h"

// Context values of the AssetLibrarySystem, which others only read: `world.ctx().find<const AssetLibrary>()`. They
// change through the requests in AssetRequests.h.
namespace asslib {

// Keeps its content while a reload runs, and when one fails.
struct AssetLibrary {
  AssetIndex index;
  AssetFavorites favorites;
};

enum class AssetLibraryLoadState : std::uint32_t { kNotLoaded, kLoading, kReady, kEmpty, kFailed };

struct AssetLibraryRuntimeState {
  AssetLibraryLoadState state = AssetLibraryLoadState::kNotLoaded;
  std::uint64_t generation = 0;      // counts the reloads
  std::optional<std::string> error;  // with kFailed

  bool IsLoading() const { return state < AssetLibraryLoadState::kReady; }
};

// An import or export of material packs.
struct PackTransfer {
  std::string name;
  std::atomic<float> done = 0;  // what part of it, from the worker
};

// Those that are running, the oldest first.
using PackTransfers = std::vector<std::shared_ptr<const PackTransfer>>;

}  // namespace asslib
