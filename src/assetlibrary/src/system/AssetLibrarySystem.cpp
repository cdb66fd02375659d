/*
 * Keeps the asset library of a world up to date. Each update takes the requests that have come in
 * and hands slow work to the task system: a reload reads into a Listing, and imports and exports
 * run as transfers. The work fills objects shared with its callbacks, and the callbacks bring the
 * results into the members, which the world's context refers to. One reload runs at a time; packs
 * that change meanwhile, or further requests, lead to another one after it.
 */
#include "assetlibrary/AssetLibrarySystem.h"

#include <spdlog/spdlog.h>

#include <nlohmann/json.hpp>
#include <optional>
#include <set>
#include <stdexcept>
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
#include "world/Find.h"
#include "world/app/Notifications.h"
#include "world/systems/TaskSystem.h"

namespace asslib {

namespace {

using LoadState = AssetLibraryLoadState;

LoadState GetLoadedState(const AssetIndex& index) {
  return index.GetAssetCount() > 0 ? LoadState::kReady : LoadState::kEmpty;
}

// The asset manager knows the selected assets by their address, and a reload makes new ones.
MaterialSelection CarryOver(const MaterialSelection& selection, const AssetIndex& index) {
  MaterialSelection carried;
  for (const AssetPtr& old : selection.assets) {
    // Assets are matched by id. One that is gone, or can't be selected any more, drops out of the
    // selection.
    const AssetPtr asset = index.GetAsset(old->GetId());
    if (asset && IsSelectableMaterial(*asset)) carried.assets.insert(asset);
  }
  return carried;
}

}  // namespace

// What one reload has read. The worker fills it, then the success callback hands it to Publish. A
// web source that couldn't be read stays null or without a value, which differs from one that was
// read and is empty.
struct AssetLibrarySystem::Listing {
  config::PolyHavenSettings settings;
  std::shared_ptr<const nlohmann::json> poly_haven_catalog;  // null when it couldn't be read
  std::vector<AssetPtr> poly_haven_assets;
  std::optional<std::vector<AssetPtr>> lumentide_materials;  // nothing when they couldn't be read
  std::vector<AssetPtr> user_packs;
  std::optional<std::string> error;  // of the web service
  StoredFavorites favorites;

  // On a worker thread. What lies on the disk is listed whatever the service does.
  void Read(std::stop_token stop) {
    // Caught apart from the rest, so that unreadable favorites don't keep the packs from being
    // listed.
    try {
      favorites = ReadFavoriteIds();
    } catch (const std::exception& exception) {
      favorites.error = exception.what();
    }
    user_packs = ListUserPacks(stop);

    if (!HasWebService()) {
      // An empty document rather than null, and an empty list rather than none: Publish then takes
      // both as read and replaces what was listed before.
      poly_haven_catalog = std::make_shared<const nlohmann::json>();
      lumentide_materials.emplace();
      return;
    }
    try {
      const auto catalog = std::make_shared<const nlohmann::json>(FetchData(MakeCatalogUrl(), stop));
      poly_haven_assets = MakePolyHavenAssets(*catalog, settings);
      // Set after the assets were made. If making them throws, the catalog stays null and Publish
      // keeps the earlier assets. If just the Lumentide materials fail afterwards, the new Poly
      // Haven assets still count.
      poly_haven_catalog = catalog;
      lumentide_materials = ListLumentideMaterials(config::AppGlobals::GetAssetCacheDir() / "Lumentide", stop);
    } catch (const std::exception& exception) {
      error = exception.what();
    }
  }
};

AssetLibrarySystem::AssetLibrarySystem(bool loads_at_start)
    : favorite_ids_(std::make_unique<FavoriteIds>()),
      thumbnails_(std::make_unique<ThumbnailDownloads>()),
      loads_at_start_(loads_at_start) {}

// Defined here because deleting the members behind the unique pointers needs their complete types.
AssetLibrarySystem::~AssetLibrarySystem() = default;

void AssetLibrarySystem::OnInit(world::World& world) {
  // The context refers to the members themselves, so they are changed in place and have to outlive
  // their use there. Others may write to the two selections, while the rest is const for them.
  world.ctx().emplace<const AssetLibrary&>(library_);
  world.ctx().emplace<const AssetLibraryRuntimeState&>(state_);
  world.ctx().emplace<AssetSelections&>(selections_);
  world.ctx().emplace<MaterialSelection&>(material_selection_);
  world.ctx().emplace<const PackTransfers&>(transfers_);
  if (loads_at_start_) world.ctx().emplace<ReloadAssetLibraryRequest>();
}

void AssetLibrarySystem::OnUpdate(world::World& world) {
  FollowSettings(world.ctx().get<config::AppSettings>().poly_haven);
  if (world::TakeRequest<ReloadAssetLibraryRequest>(world)) Reload(world);

  for (const auto& [id, request] : world.view<DownloadAssetThumbnailRequest>().each()) {
    thumbnails_->Request(request.asset);
    // Otherwise the next update would request the same thumbnail again.
    world.DeleteEntity(world.GetEntity(id));
  }
  thumbnails_->Start(world);

  // Comes before import and export. Those add to `transfers_`, and Delete refuses to work while
  // there is a transfer.
  if (const auto request = world::TakeRequest<DeleteSelectedMaterialsRequest>(world)) Delete(world, request->assets);
  if (world::TakeRequest<FavoriteSelectedMaterialsRequest>(world)) FavoriteSelected(world);
  if (const auto request = world::TakeRequest<ImportMaterialsRequest>(world)) Import(world, request->paths);
  if (const auto request = world::TakeRequest<ExportMaterialsRequest>(world)) Export(world, *request);
  if (const auto request = world::TakeRequest<AddFavoriteRequest>(world)) {
    SetFavorite(request->asset, true);
    SaveFavorites(world);
  }
  if (const auto request = world::TakeRequest<RemoveFavoriteRequest>(world)) {
    SetFavorite(request->asset, false);
    SaveFavorites(world);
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
    // However many requests come in while loading, they lead to one more reload.
    reloads_again_ = true;
    return;
  }
  // The lists of the previous reload stay in place while loading, until Publish replaces them. The
  // error of the last one is cleared.
  state_ = {.state = LoadState::kLoading, .generation = state_.generation + 1, .error = std::nullopt};
  thumbnails_->ForgetFailures();
  spdlog::debug("Reloading asset library...");

  const auto listing = std::make_shared<Listing>();
  // Copied before the work starts, so the worker needs no access to the world.
  listing->settings = world.ctx().get<config::AppSettings>().poly_haven;
  world::TaskSpec spec;
  spec.name = "Reload Asset Library";
  spec.cancellable_work = [listing](std::stop_token stop) { listing->Read(stop); };
  spec.on_success = [this, &world, listing] {
    if (!listing->favorites.error.empty()) world::DisplayErrorNotification(world, listing->favorites.error);
    Publish(std::move(*listing));
    // Has to come last. While the state is still loading, Reload would just set the flag again,
    // and nothing would start.
    ReloadIfAsked(world);
  };
  spec.on_failure = [this, &world](const std::string& error) {
    NoteFailure(error);
    ReloadIfAsked(world);
  };
  world.ctx().get<world::TaskSystemRef>().SubmitTask(spec);
}

void AssetLibrarySystem::Publish(Listing listing) {
  // What couldn't be read keeps the assets of an earlier reload.
  if (listing.poly_haven_catalog) {
    poly_haven_catalog_ = std::move(listing.poly_haven_catalog);
    poly_haven_assets_ = std::move(listing.poly_haven_assets);
    // The settings these assets were made with, not those of now. If the user changed them during
    // the reload, FollowSettings sees the difference in the next update.
    poly_haven_settings_ = listing.settings;
  }
  if (listing.lumentide_materials) lumentide_materials_ = std::move(*listing.lumentide_materials);
  // Has to come before ListAssets, which looks up the favorites by these ids.
  favorite_ids_->Adopt(std::move(listing.favorites.ids));
  ListAssets(listing.user_packs);

  // The user's packs and whatever else could be read are listed by now, so a failed state can go
  // with a filled library.
  if (listing.error) return NoteFailure(*listing.error);
  state_.state = GetLoadedState(library_.index);
  spdlog::debug("Asset library reload generation {} completed with state {} (asset_count={})", state_.generation,
                state_.state == LoadState::kReady ? "Ready" : "Empty", library_.index.GetAssetCount());
  spdlog::debug("Asset library reloaded successfully");
}

void AssetLibrarySystem::ListAssets(const std::vector<AssetPtr>& user_packs) {
  // Assigned in place, because the context holds a reference to this object.
  library_ = {};
  const auto add = [this](const std::vector<AssetPtr>& assets) {
    for (const AssetPtr& asset : assets) library_.index.AddAsset(asset);
  };
  add(poly_haven_assets_);
  add(lumentide_materials_);
  add(user_packs);
  for (const std::string& id : favorite_ids_->Get()) {
    // An id without an asset stays in `favorite_ids_`, so the favorite returns once its source can
    // be read again.
    if (const AssetPtr asset = library_.index.GetAsset(id)) library_.favorites.AddFavorite(asset);
  }
  material_selection_ = CarryOver(material_selection_, library_.index);
}

// An asset knows which of its files it wants.
void AssetLibrarySystem::FollowSettings(const config::PolyHavenSettings& settings) {
  // Without a catalog there is nothing to make assets from. The next reload takes the current
  // settings anyway.
  if (!poly_haven_catalog_ || settings == poly_haven_settings_) return;
  poly_haven_settings_ = settings;
  // Made from the catalog in memory, so a changed setting needs no download.
  poly_haven_assets_ = MakePolyHavenAssets(*poly_haven_catalog_, settings);

  // Unlike the assets of the web sources, the packs have no member of their own. They are
  // collected from the index before ListAssets empties it.
  std::vector<AssetPtr> user_packs;
  for (const AssetPtr& asset : library_.index.GetAssets(AssetType::kMaterial)) {
    if (asset->IsUserAsset()) user_packs.push_back(asset);
  }
  ListAssets(user_packs);
}

void AssetLibrarySystem::NoteFailure(const std::string& error) {
  state_.state = LoadState::kFailed;
  state_.error = error;
  spdlog::debug("Asset library reload generation {} completed with state Failed", state_.generation);
  spdlog::error("Failed to reload asset library: {}", error);
}

void AssetLibrarySystem::ReloadIfAsked(world::World& world) {
  // The flag is cleared before the reload starts, so whatever sets it from then on counts for the
  // next one.
  if (std::exchange(reloads_again_, false)) Reload(world);
}

void AssetLibrarySystem::Import(world::World& world, const std::vector<util::Path>& paths) {
  spdlog::info("Importing {} material packs", paths.size());

  const auto imported = std::make_shared<ImportedPacks>();
  const auto work = [paths, imported](std::stop_token stop, const auto& report) {
    *imported = ImportUserPacks(paths, stop, report);
  };
  StartTransfer(world, "Import material packs", work, [this, &world, imported] {
    // Some packs may have been accepted and others refused, so both lists are gone through.
    for (const auto& pack : imported->packs) AddImportedPack(pack);
    for (const std::string& error : imported->errors) world::DisplayErrorNotification(world, error);
    spdlog::debug("Material packs imported successfully");
  });
}

void AssetLibrarySystem::Export(world::World& world, const ExportMaterialsRequest& request) {
  // Closing the window waits for it: an older backup of that name would be taken for the new one.
  const auto work = [request](const std::stop_token&, const auto& report) {
    if (ExportMaterialPacks(request.assets, request.path, report)) return;
    // The exception turns the failure into an error of the task, so that the user is told.
    throw std::runtime_error(fmt::format("Failed to export the materials to '{}'.", request.path));
  };
  StartTransfer(world, "Export material packs", work, [] {});
}

void AssetLibrarySystem::StartTransfer(world::World& world, const std::string& name, const TransferWork& work,
                                       const std::function<void()>& on_success) {
  const auto transfer = std::make_shared<PackTransfer>(name);
  // Listed before the task is submitted, so Delete refuses from this moment on.
  transfers_.push_back(transfer);
  world::TaskSpec spec;
  spec.name = name;
  spec.cancellable_work = [transfer, work](std::stop_token stop) {
    // The transfer is shared with `transfers_`, through which the progress can be read while the
    // work runs.
    work(stop, [&](float done) { transfer->done = done; });
  };
  spec.on_success = [this, transfer, on_success] {
    // Success and failure both take the transfer off the list. If one stayed there, Delete would
    // refuse from then on.
    std::erase(transfers_, transfer);
    on_success();
  };
  spec.on_failure = [this, &world, transfer](const std::string& error) {
    std::erase(transfers_, transfer);
    world::DisplayErrorNotification(world, error);
  };
  world.ctx().get<world::TaskSystemRef>().SubmitTask(spec);
}

void AssetLibrarySystem::AddImportedPack(const AssetPtr& pack) {
  // A reload may have found it first.
  const AssetPtr known = library_.index.GetAsset(pack->GetId());
  // The same id at another path is no reason to stop: the asset at the new path is added.
  if (known && known->GetPath() == pack->GetPath()) return;

  library_.index.AddAsset(pack);
  // The id may be a stored favorite from a time when its archive wasn't in the library.
  if (!known && favorite_ids_->Get().contains(pack->GetId())) library_.favorites.AddFavorite(pack);
  NoteChangedPacks();
}

void AssetLibrarySystem::Delete(world::World& world, const AssetSet& materials) {
  // A running export may still need them.
  if (!transfers_.empty()) {
    return world::DisplayErrorNotification(world, "Nothing was deleted: an import or export is still running.");
  }
  // This takes the materials out of the library and the selection and returns their ids. Archives
  // and favorites are then removed by id, and without ids nothing is written.
  const std::set<std::string> ids = DeleteMaterials(library_, material_selection_, materials);
  if (ids.empty()) return;

  DeleteUserPacks(ids);
  for (const std::string& id : ids) favorite_ids_->Set(id, false);
  SaveFavorites(world);
  NoteChangedPacks();
}

void AssetLibrarySystem::NoteChangedPacks() {
  // Called after packs were added or deleted. A failed state stays with its error until the next
  // reload, otherwise the number of assets decides between ready and empty.
  if (state_.state == LoadState::kLoading) {
    reloads_again_ = true;  // this one may have read the folder before
  } else if (state_.state != LoadState::kFailed) {
    state_.state = GetLoadedState(library_.index);
  }
}

void AssetLibrarySystem::FavoriteSelected(world::World& world) {
  const std::size_t count = library_.favorites.GetCount(AssetType::kMaterial);
  for (const AssetPtr& asset : material_selection_.assets) {
    if (asset->GetType() == AssetType::kMaterial) SetFavorite(asset, true);
  }
  // If the whole selection was among the favorites before, the count is the same and nothing is
  // written.
  if (library_.favorites.GetCount(AssetType::kMaterial) > count) SaveFavorites(world);
}

// Changes the ids that are saved and the assets that are shown together, so they don't drift
// apart. Saving is left to the callers: for a whole selection it happens once.
void AssetLibrarySystem::SetFavorite(const AssetPtr& asset, bool is_favorite) {
  favorite_ids_->Set(asset->GetId(), is_favorite);
  if (is_favorite) {
    library_.favorites.AddFavorite(asset);
  } else {
    library_.favorites.RemoveFavorite(asset);
  }
}

void AssetLibrarySystem::SaveFavorites(world::World& world) {
  // When saving fails, the change stays in memory, and the user is told.
  if (favorite_ids_->Save()) return;
  world::DisplayErrorNotification(world, "Failed to save your favorites. The disk may be full.");
}

}  // namespace asslib
