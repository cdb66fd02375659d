#pragma once

#include <functional>
#include <string>

#include "assetlibrary/Asset.h"
#include "world/Forward.h"

namespace asslib {

enum class ConfigureOutcome {
  kConfigured,
  kDownloadFailed,
  kEntityDeleted,  // while the files were fetched
  kOvertaken,      // another asset was asked for meanwhile, so this one was not applied
  kLoadFailed,     // the files are there, but Configure failed or threw
};

struct ConfigureResult {
  ConfigureOutcome outcome = ConfigureOutcome::kConfigured;
  std::string error;  // why the download failed
};

// Applies an asset to an environment or a material: its files are fetched in the background, and the entity changes in
// a later frame. Until then it holds the job's handle under kConfigureTask. `on_done` is called on the main thread.
void SubmitAssetConfigureTask(world::World& world, world::Entity entity, const AssetPtr& asset,
                              std::function<void(const ConfigureResult&)> on_done);

// The same for the user, who is told of a failure in the viewport.
void SubmitAssetConfigureTask(world::World& world, world::Entity entity, const AssetPtr& asset);

}  // namespace asslib
