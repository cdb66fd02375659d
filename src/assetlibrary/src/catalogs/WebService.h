#pragma once

#include <map>
#include <nlohmann/json_fwd.hpp>
#include <stop_token>
#include <string>
#include <string_view>

#include "assetlibrary/Asset.h"

// The product's web service, from which catalogues, thumbnails and packs come.
namespace asslib {

// False where the deployment has configured none. Nothing is asked then.
bool HasWebService();

// The address of the catalogues, and of a part of an asset there: "files", "thumb" or "pack".
std::string MakeCatalogUrl();
std::string MakeAssetUrl(std::string_view provider, std::string_view id, std::string_view part);

// For the service alone: they hold its key.
std::map<std::string, std::string> GetAuthHeaders();

// Blocks until the answer is there, or nothing has come for two seconds. Throws an AssetResolutionException when it is
// no JSON.
nlohmann::json FetchData(const std::string& url, std::stop_token stop);

// What all catalogues tell of an asset. Throws the library's type error for an id or a name that is no text.
AssetInfo ReadCatalogEntry(const nlohmann::json& entry, AssetType type);

// Null for what is missing, also in what is no object.
const nlohmann::json& GetMember(const nlohmann::json& object, const std::string& key);

}  // namespace asslib
