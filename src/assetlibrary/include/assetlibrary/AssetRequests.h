#pragma once

#include <vector>

#include "assetlibrary/Asset.h"
#include "util/Path.h"

// What the AssetLibrarySystem is asked for. All but the thumbnail's are context requests.
namespace asslib {

struct ReloadAssetLibraryRequest {};

// Component of an entity that is made for it and deleted when it has been seen. The picture arrives in the
// ImTextureCache under the asset's id; asking again meanwhile does no harm.
struct DownloadAssetThumbnailRequest {
  AssetPtr asset;
};

// Those of the user's own materials that the user has agreed to lose.
struct DeleteSelectedMaterialsRequest {
  AssetSet assets;
};

// Means the MaterialSelection.
struct FavoriteSelectedMaterialsRequest {};

// Copies material packs into the user's library.
struct ImportMaterialsRequest {
  std::vector<util::Path> paths;
};

// Writes a zip archive that holds the packs of these assets.
struct ExportMaterialsRequest {
  AssetSet assets;
  util::Path path;
};

struct AddFavoriteRequest {
  AssetPtr asset;
};

struct RemoveFavoriteRequest {
  AssetPtr asset;
};

}  // namespace asslib
