/*
 * Turns the embedded JSON manifest into a list of built-in light profiles and finds entries in it
 * by id. The manifest is parsed on first use, and the list is built from it once, with the text of
 * each profile loaded at that time. Both live in function statics, so the references and pointers
 * handed out stay valid until the program ends.
 */
#include "resources/IesProfileCatalog.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "logging/Check.h"
#include "resources/Resource.h"

namespace resources {
namespace {

const nlohmann::json& GetManifest() {
  // If parsing throws, the static stays unset and the next call tries again.
  static const auto manifest = nlohmann::json::parse(LoadStringFromResource("resources/ies/manifest.json"));
  return manifest;
}

BuiltinIesProfile ReadProfile(const nlohmann::json& entry) {
  const nlohmann::json& provenance = entry.at("provenance");
  // A missing key or a value of the wrong type throws, so one bad entry keeps the whole catalog
  // from being built.
  BuiltinIesProfile result{.id = entry.at("id"),
                           .description = entry.at("description"),
                           .profile_resource = entry.at("profile_resource"),
                           .thumbnail_resource = entry.at("thumbnail_resource"),
                           .provenance = {.kind = provenance.at("kind"),
                                          .author = provenance.at("author"),
                                          .measured_fixture_data = provenance.at("measured_fixture_data"),
                                          .reference_lumens = provenance.at("reference_lumens")},
                           .profile = {.display_name = entry.at("display_name")}};
  result.profile.content = LoadStringFromResource(result.profile_resource);
  result.profile.builtin_id = result.id;
  return result;
}

}  // namespace

int GetIesPreviewSceneVersion() { return GetManifest().at("preview_scene_version"); }

const std::vector<BuiltinIesProfile>& GetBuiltinIesProfileCatalog() {
  static const std::vector<BuiltinIesProfile> catalog = [] {
    std::vector<BuiltinIesProfile> profiles;
    for (const nlohmann::json& entry : GetManifest().at("profiles")) profiles.push_back(ReadProfile(entry));
    return profiles;
  }();
  return catalog;
}

const BuiltinIesProfile* FindBuiltinIesProfile(const std::string& id) {
  const auto& catalog = GetBuiltinIesProfileCatalog();
  // The first of several entries with the same id wins.
  const auto found = std::ranges::find(catalog, id, &BuiltinIesProfile::id);
  return found != catalog.end() ? &*found : nullptr;
}

const BuiltinIesProfile& GetDefaultBuiltinIesProfile() {
  const BuiltinIesProfile* profile = FindBuiltinIesProfile("lumentide-generic-medium-spot-v1");
  CHECK(profile != nullptr, "The default light profile is missing.");
  return *profile;
}

}  // namespace resources
