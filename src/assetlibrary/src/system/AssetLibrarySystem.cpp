#include "assetlibrary/AssetLibrarySystem.h"

#include <spdlog/spdlog.h>

#include <optional>
#include <set>
#include <utility>

#include "assetlibrary/AssetRequests.h"
#include "assetlibrary/materialpack/WritePacks.h"
#include "catalogs/LumentideMaterialProvider.h"
#include "catalogs/PolyHavenProvider.h"
#include "catalogs/WebService.h"
#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "materialpack/UserPacks.h"
#include "system/FavoriteIds.h"
#include "system/ThumbnailDownloads.h"
#include "world/TakeRequest.h"
#include "world/app/Notifications.h"
#include "world/systems/TaskSystem.h"

namespace asslib {

namespace {

using LoadState = AssetLibraryLoadState;

// On a worker thread. All or nothing: what a source throws ends it.
AssetIndex ListAssets(const config::PolyHavenSettings& settings, std::stop_token stop) {
  AssetIndex index;
  const auto add = [&](const std::vector<AssetPtr>& assets) {
    for (const AssetPtr& asset : assets) index.AddAsset(asset);
  };
  if (HasWebService()) {
    const util::Path cache = config::AppGlobals::GetAssetCacheDir();
    add(ListPolyHavenAssets(settings, cache / "PolyHaven", stop));
    add(ListLumentideMaterials(cache / "Lumentide", stop));
  }
  add(ListUserPacks(stop));
  return index;
}

LoadState GetLoadedState(const AssetIndex& index) {
  return index.GetAssetCount() > 0 ? LoadState::kReady : LoadState::kEmpty;
}

// The asset manager knows the selected assets by their address, and a reload makes new ones.
MaterialSelection CarryOver(const MaterialSelection& selection, const AssetIndex& index) {
  MaterialSelection carried;
  for (const AssetPtr& old : selection.assets) {
    const AssetPtr asset = index.GetAsset(old->GetId());
    if (asset && IsSelectableMaterial(*asset)) carried.assets.insert(asset);
  }
  return carried;
}

void Export(world::World& world, const ExportMaterialsRequest& request) {
  if (ExportMaterialPacks(request.assets, request.path)) return;
  world::DisplayErrorNotification(world, fmt::format("Failed to export the materials to '{}'.", request.path));
}

}  // namespace

struct AssetLibrarySystem::Listing {
  AssetIndex index;
  std::optional<std::set<std::string>> favorite_ids;
};

AssetLibrarySystem::AssetLibrarySystem(bool loads_at_start)
    : favorite_ids_(std::make_unique<FavoriteIds>()),
      thumbnails_(std::make_unique<ThumbnailDownloads>()),
      loads_at_start_(loads_at_start) {}

AssetLibrarySystem::~AssetLibrarySystem() = default;

void AssetLibrarySystem::OnInit(world::World& world) {
  world.ctx().emplace<const AssetLibrary&>(library_);
  world.ctx().emplace<const AssetLibraryRuntimeState&>(state_);
  world.ctx().emplace<AssetSelections&>(selections_);
  world.ctx().emplace<MaterialSelection&>(material_selection_);
  if (loads_at_start_) world.ctx().emplace<ReloadAssetLibraryRequest>();
}

void AssetLibrarySystem::OnUpdate(world::World& world) {
  if (world::TakeRequest<ReloadAssetLibraryRequest>(world)) Reload(world);

  for (const auto& [id, request] : world.view<DownloadAssetThumbnailRequest>().each()) {
    thumbnails_->Request(world, *request.asset);
    world.DeleteEntity(world.GetEntity(id));
  }

  if (world::TakeRequest<DeleteSelectedMaterialsRequest>(world)) DeleteSelected();
  if (world::TakeRequest<FavoriteSelectedMaterialsRequest>(world)) FavoriteSelected();
  if (const auto request = world::TakeRequest<ImportMaterialsRequest>(world)) Import(world, request->paths);
  if (const auto request = world::TakeRequest<ExportMaterialsRequest>(world)) Export(world, *request);
  if (const auto request = world::TakeRequest<AddFavoriteRequest>(world)) {
    SetFavorite(request->asset, true);
    favorite_ids_->Save();
  }
  if (const auto request = world::TakeRequest<RemoveFavoriteRequest>(world)) {
    SetFavorite(request->asset, false);
    favorite_ids_->Save();
  }
}

void AssetLibrarySystem::AddMaterialPack(const util::Path& archive) {
  if (const AssetPtr pack = MaterialPackAsset::CreateFromZip(archive, CreateUnpackRoot())) {
    AddImportedPack(pack);
  } else {
    spdlog::error("Failed to load the material pack: {}", archive);
  }
}

void AssetLibrarySystem::Reload(world::World& world) {
  if (state_.state == LoadState::kLoading) {
    reloads_again_ = true;
    return;
  }
  state_ = {.state = LoadState::kLoading, .generation = state_.generation + 1, .error = std::nullopt};
  thumbnails_->ForgetFailures();
  spdlog::debug("Reloading asset library...");

  const auto listing = std::make_shared<Listing>();
  world::TaskSpec spec;
  spec.name = "Reload Asset Library";
  spec.cancellable_work = [listing,
                           settings = world.ctx().get<config::AppSettings>().poly_haven](std::stop_token stop) {
    listing->favorite_ids = ReadFavoriteIds();
    listing->index = ListAssets(settings, stop);
  };
  spec.on_success = [this, &world, listing] {
    Publish(std::move(*listing));
    ReloadIfAsked(world);
  };
  spec.on_failure = [this, &world](const std::string& error) {
    state_.state = LoadState::kFailed;
    state_.error = error;
    spdlog::debug("Asset library reload generation {} completed with state Failed", state_.generation);
    spdlog::error("Failed to reload asset library: {}", error);
    ReloadIfAsked(world);
  };
  world.ctx().get<world::TaskSystemRef>().SubmitTask(spec);
}

void AssetLibrarySystem::Publish(Listing listing) {
  library_ = {.index = std::move(listing.index), .favorites = {}};
  favorite_ids_->Adopt(std::move(listing.favorite_ids));
  for (const std::string& id : favorite_ids_->Get()) {
    if (const AssetPtr asset = library_.index.GetAsset(id)) library_.favorites.AddFavorite(asset);
  }
  material_selection_ = CarryOver(material_selection_, library_.index);

  state_.state = GetLoadedState(library_.index);
  spdlog::debug("Asset library reload generation {} completed with state {} (asset_count={})", state_.generation,
                state_.state == LoadState::kReady ? "Ready" : "Empty", library_.index.GetAssetCount());
  spdlog::debug("Asset library reloaded successfully");
}

void AssetLibrarySystem::ReloadIfAsked(world::World& world) {
  if (std::exchange(reloads_again_, false)) Reload(world);
}

void AssetLibrarySystem::Import(world::World& world, const std::vector<util::Path>& paths) {
  spdlog::info("Importing {} material packs", paths.size());

  const auto packs = std::make_shared<std::vector<AssetPtr>>(paths.size());
  world::TaskSpec spec;
  spec.name = "Import material packs";
  spec.work = [paths, packs] { std::ranges::transform(paths, packs->begin(), ImportUserPack); };
  spec.on_success = [this, &world, paths, packs] {
    for (std::size_t i = 0; i < paths.size(); ++i) {
      if (const AssetPtr& pack = (*packs)[i]) {
        AddImportedPack(pack);
      } else {
        world::DisplayErrorNotification(
            world, fmt::format("Failed to import '{}': it is no material pack, or the library has one of that name.",
                               paths[i].GetFileName()));
      }
    }
    spdlog::debug("Material packs imported successfully");
  };
  world.ctx().get<world::TaskSystemRef>().SubmitTask(spec);
}

void AssetLibrarySystem::AddImportedPack(const AssetPtr& pack) {
  // A reload may have found it first.
  const AssetPtr known = library_.index.GetAsset(pack->GetId());
  if (known && known->GetPath() == pack->GetPath()) return;

  library_.index.AddAsset(pack);
  if (!known && favorite_ids_->Get().contains(pack->GetId())) library_.favorites.AddFavorite(pack);
  NoteChangedPacks();
}

void AssetLibrarySystem::DeleteSelected() {
  const MaterialSelection selected = material_selection_;
  if (DeleteSelectedMaterials(library_, material_selection_) == 0) return;

  for (const AssetPtr& asset : selected.assets) {
    if (IsSelectableMaterial(*asset)) favorite_ids_->Set(asset->GetId(), false);
  }
  favorite_ids_->Save();
  NoteChangedPacks();
}

void AssetLibrarySystem::NoteChangedPacks() {
  if (state_.state == LoadState::kLoading) {
    reloads_again_ = true;  // this one may have read the folder before
  } else if (state_.state != LoadState::kFailed) {
    state_.state = GetLoadedState(library_.index);
  }
}

void AssetLibrarySystem::FavoriteSelected() {
  const std::size_t count = library_.favorites.GetCount(AssetType::kMaterial);
  for (const AssetPtr& asset : material_selection_.assets) {
    if (asset->GetType() == AssetType::kMaterial) SetFavorite(asset, true);
  }
  if (library_.favorites.GetCount(AssetType::kMaterial) > count) favorite_ids_->Save();
}

void AssetLibrarySystem::SetFavorite(const AssetPtr& asset, bool is_favorite) {
  favorite_ids_->Set(asset->GetId(), is_favorite);
  if (is_favorite) {
    library_.favorites.AddFavorite(asset);
  } else {
    library_.favorites.RemoveFavorite(asset);
  }
}

}  // namespace asslib
