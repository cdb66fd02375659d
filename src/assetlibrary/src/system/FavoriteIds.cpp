/*
 * Reads the ids of starred assets from a JSON file in the app data folder, or from an XML file
 * while the JSON one doesn't exist, and writes them back as JSON. A FavoriteIds holds both the
 * current set and a map of the changes made through Set. Adopt replaces the set with what was read
 * and replays the map on it, so a read that finishes late undoes nothing. Save reads and adopts
 * once more before it writes, which merges in what another program has stored.
 */
#include "system/FavoriteIds.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <filesystem>
#include <nlohmann/json.hpp>
#include <pugixml.hpp>
#include <sstream>
#include <utility>

#include "config/AppGlobals.h"
#include "util/Files.h"

namespace asslib {

namespace {

using Ids = std::set<std::string>;

constexpr const char* kKey = "FavoriteIDs";

util::Path GetAssetSettingsFilePath() {
  return config::AppGlobals::GetAppDataFolder() / "Lumentide_asset_settings.json";
}

// Throws when it has to stay, since the next save would overwrite it.
StoredFavorites SetAside(const util::Path& path, const std::string& reason) {
  const util::Path damaged = path.GetParent() / (path.GetStem().ToString() + ".damaged.json");
  // This overload throws on failure. The exception passes through ReadFavoriteIds to Save, which
  // then returns before it writes. An earlier file of the same name is replaced.
  std::filesystem::rename(path, damaged);
  const std::string error =
      fmt::format("The list of your favourite assets was damaged and has been set aside as '{}'.", damaged);
  spdlog::error("{} {}", error, reason);
  return {std::nullopt, error};
}

StoredFavorites ReadSettingsFile(const util::Path& path) {
  const std::optional<std::string> text = util::ReadFile(path);
  if (!text) {
    spdlog::error("Failed to open the favorite id file '{}' for reading.", path);
    // No value, unlike an empty set, makes Adopt keep the ids it has.
    return {};
  }
  if (text->empty()) {
    spdlog::error("Settings file is empty: {}", path);
    return {};
  }
  try {
    // A missing key gives an empty set. Broken syntax, a root that isn't an object and a value
    // that isn't a list of strings all throw and end in SetAside.
    return {nlohmann::json::parse(*text).value(kKey, Ids()), {}};
  } catch (const nlohmann::json::exception& error) {
    return SetAside(path, error.what());
  }
}

std::optional<Ids> ReadLegacyFile(const util::Path& path) {
  pugi::xml_document document;
  if (!document.load_file(path.ToString().c_str())) {
    spdlog::error("Failed to load XML file: {}", path);
    return std::nullopt;
  }
  // In pugixml a missing node or attribute gives an empty handle, whose value is "", so that an
  // absent entry ends as an empty set.
  const pugi::xml_node value =
      document.child("PROPERTIES").find_child_by_attribute("VALUE", "name", "FavoriteAssetIds");
  std::istringstream list(value.attribute("val").value());
  Ids ids;
  // "a,,b," gives a and b, since empty pieces are skipped.
  for (std::string id; std::getline(list, id, ',');) {
    if (!id.empty()) ids.insert(id);
  }
  return ids;
}

}  // namespace

StoredFavorites ReadFavoriteIds() {
  const util::Path path = GetAssetSettingsFilePath(), legacy_path = config::AppGlobals::GetLegacyAppSettingsFilePath();
  // This applies again once a damaged file has been set aside, as there is no JSON file then.
  if (!path.ExistsAsFile() && legacy_path.ExistsAsFile()) return {ReadLegacyFile(legacy_path), {}};
  // Having starred nothing yet is no error, and a render from the command line would print it.
  return path.Exists() ? ReadSettingsFile(path) : StoredFavorites();
}

void FavoriteIds::Set(const std::string& id, bool is_favorite) {
  // A removal is stored as false, so that Adopt can also take out an id that the file still lists.
  changes_[id] = is_favorite;
  Apply(id, is_favorite);
}

void FavoriteIds::Adopt(std::optional<Ids> stored) {
  if (!stored) return;
  ids_ = std::move(*stored);
  for (const auto& [id, is_favorite] : changes_) Apply(id, is_favorite);
}

bool FavoriteIds::Save() {
  const util::Path path = GetAssetSettingsFilePath();
  std::string text;
  try {
    // No reload may have come as far as reading them, and another program may have starred something since.
    Adopt(ReadFavoriteIds().ids);
    // Invalid UTF-8 in an id is written as the replacement character, where the default handler
    // would throw.
    text = nlohmann::json{{kKey, ids_}}.dump(2, ' ', false, nlohmann::json::error_handler_t::replace);
  } catch (const std::exception& error) {
    spdlog::error("Failed to save favorite ids: {}", error.what());
    return false;
  }
  try {
    std::ignore = util::CreateDirectories(path.GetParent());  // writing reports it
    util::WriteTextToFile(path, text);
    return true;
  } catch (const std::exception&) {
    spdlog::error("Failed to open the favorite id file '{}' for writing.", path);
    return false;
  }
}

void FavoriteIds::Apply(const std::string& id, bool is_favorite) {
  if (is_favorite) {
    ids_.insert(id);
  } else {
    ids_.erase(id);
  }
}

}  // namespace asslib
