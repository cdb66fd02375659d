/*
 * Builds the service's addresses and headers, fetches JSON from it and reads what catalogue
 * entries have in common. A failed request, an empty answer and unreadable JSON all end in an
 * AssetResolutionException, so callers of FetchData have one type to catch for them. GetMember
 * lets readers treat missing members and wrong containers alike, as null.
 */
#include "catalogs/WebService.h"

#include <fmt/format.h>

#include <chrono>
#include <nlohmann/json.hpp>

#include "config/AppGlobals.h"
#include "config/ServiceSettings.h"
#include "util/HttpRequester.h"
#include "util/UUID.h"

namespace asslib {

namespace {

// For silence only: on a slow line, a catalogue of a megabyte takes many seconds. Parsed, it takes ten times its size.
constexpr util::HttpDownloadOptions kQueryOptions = {.connect_timeout = std::chrono::seconds(2),
                                                     .low_speed_limit = 1,
                                                     .low_speed_time = std::chrono::seconds(2),
                                                     .most_bytes = 32 << 20};

// Lets the service tell the requests of one run from those of another.
const std::string& GetSessionId() {
  // Made on the first call and kept until the process ends; initialising a local static is
  // thread-safe.
  static const std::string id = fmt::format("{}", util::UUID());
  return id;
}

// Anything but an array gives an empty set, and elements that are no text are skipped. Duplicates
// collapse and the order of the list is lost.
std::set<std::string> ReadTexts(const nlohmann::json& list) {
  std::set<std::string> texts;
  if (!list.is_array()) return texts;
  for (const nlohmann::json& element : list) {
    if (element.is_string()) texts.insert(element.get<std::string>());
  }
  return texts;
}

}  // namespace

bool HasWebService() { return !config::GetServiceSettings().url.empty(); }

std::string MakeCatalogUrl() { return config::GetServiceSettings().url + "/v1/assets"; }

std::string MakeAssetUrl(std::string_view provider, std::string_view id, std::string_view part) {
  // Provider "p", id "x" and part "files" give the catalogue's address followed by /p/x/files.
  return fmt::format("{}/{}/{}/{}", MakeCatalogUrl(), provider, id, part);
}

std::map<std::string, std::string> GetAuthHeaders() {
  return {{"x-api-key", config::GetServiceSettings().key}, {"x-session-id", GetSessionId()}};
}

nlohmann::json FetchData(const std::string& url, std::stop_token stop) {
  auto headers = GetAuthHeaders();
  headers["User-Agent"] = "Lumentide/" + config::AppGlobals::GetVersionNumber().ToString();
  const auto body = util::HttpRequester().MakeGetRequest(url, headers, kQueryOptions, stop);

  // Messages carry what GetUrlPath returns instead of the full address.
  const std::string shown_url = util::GetUrlPath(url);
  if (!body) throw AssetResolutionException("Failed to query URL '" + shown_url + "': HTTP request failed");
  if (body->empty()) throw AssetResolutionException("No data received from URL: " + shown_url);
  try {
    // Parsing errors are translated here, but type errors from reading the parsed values later are
    // not.
    return nlohmann::json::parse(*body);
  } catch (const nlohmann::json::exception& error) {
    throw AssetResolutionException("Failed to parse JSON response from URL '" + shown_url + "': " + error.what());
  }
}

AssetInfo ReadCatalogEntry(const nlohmann::json& entry, AssetType type) {
  // A missing id or name becomes the empty text; callers decide whether that will do.
  return {.type = type,
          .id = entry.value("id", ""),
          .name = entry.value("name", ""),
          .authors = ReadTexts(GetMember(entry, "authors")),
          .categories = ReadTexts(GetMember(entry, "categories")),
          .tags = ReadTexts(GetMember(entry, "tags"))};
}

const nlohmann::json& GetMember(const nlohmann::json& object, const std::string& key) {
  // Static, so that the returned reference outlives the call. A member that is found is a
  // reference into `object`, which must live as long as the result is used.
  static const nlohmann::json null;
  // On a value that is no object, find() returns end() and doesn't throw.
  const auto found = object.find(key);
  return found == object.end() ? null : *found;
}

}  // namespace asslib
