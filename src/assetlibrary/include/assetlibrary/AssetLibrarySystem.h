#pragma once

#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <stop_token>
#include <string>
#include <vector>

#include "assetlibrary/AssetLibrary.h"
#include "assetlibrary/AssetSelection.h"
#include "config/PolyHaven.h"
#include "world/systems/ISystem.h"

namespace asslib {

struct ExportMaterialsRequest;
class FavoriteIds;
class ThumbnailDownloads;

// Owns the library: lists it in the background from the web service's catalogues and the user's packs, lets the context
// refer to it, its state and the selections, and serves the requests of AssetRequests.h.
class AssetLibrarySystem final : public ISystem {
 public:
  // A run in which nobody can choose an asset has no reason to ask the service for them.
  explicit AssetLibrarySystem(bool loads_at_start = true);
  ~AssetLibrarySystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}

  // Lists a pack until the next reload, without copying it into the user's folder. Blocks while it is unpacked.
  void AddMaterialPack(const util::Path& archive);

 private:
  struct Listing;

  void Reload(world::World& world);
  void Publish(Listing listing);
  void FollowSettings(const config::PolyHavenSettings& settings);
  // Fills the library from the catalogues and these.
  void ListAssets(const std::vector<AssetPtr>& user_packs);
  void NoteFailure(const std::string& error);
  void ReloadIfAsked(world::World& world);

  void Import(world::World& world, const std::vector<util::Path>& paths);
  void Export(world::World& world, const ExportMaterialsRequest& request);
  // Runs a job of minutes that tells how far it is. What it throws is shown to the user.
  using TransferWork = std::function<void(std::stop_token stop, const std::function<void(float done)>& report)>;
  void StartTransfer(world::World& world, const std::string& name, const TransferWork& work,
                     const std::function<void()>& on_success);
  void AddImportedPack(const AssetPtr& pack);
  void Delete(world::World& world, const AssetSet& materials);
  void NoteChangedPacks();

  void FavoriteSelected(world::World& world);
  void SetFavorite(const AssetPtr& asset, bool is_favorite);
  void SaveFavorites(world::World& world);

  // As they were last read. A service that can't be reached leaves them.
  std::shared_ptr<const nlohmann::json> poly_haven_catalog_;
  std::vector<AssetPtr> lumentide_materials_;
  std::vector<AssetPtr> poly_haven_assets_;
  config::PolyHavenSettings poly_haven_settings_;  // those are made for them

  AssetLibrary library_;
  AssetLibraryRuntimeState state_;
  AssetSelections selections_;
  MaterialSelection material_selection_;
  PackTransfers transfers_;

  bool reloads_again_ = false;  // when the running reload has ended
  std::unique_ptr<FavoriteIds> favorite_ids_;
  std::unique_ptr<ThumbnailDownloads> thumbnails_;
  const bool loads_at_start_;
};

}  // namespace asslib
