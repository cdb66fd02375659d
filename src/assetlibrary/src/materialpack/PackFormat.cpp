/*
 * Turns a pack definition into JSON text and back. Both directions go through one list of members,
 * so writer and reader agree on the keys, and a member added to that list is required in older
 * packs too.
 */
#include "materialpack/PackFormat.h"

#include <spdlog/spdlog.h>

#include <nlohmann/json.hpp>

#include "util/Files.h"

namespace asslib {

namespace {

// Calls `visit(key, what it is, value)` for the members of the document until it returns false.
bool VisitMembers(auto& definition, auto visit) {
  auto& descriptor = definition.descriptor;
  return visit("MaterialPackId", "material pack id", descriptor.id) &&
         visit("MaterialName", "material name", descriptor.material_name) &&
         visit("Authors", "author name", descriptor.author) &&
         visit("Category", "material category", descriptor.category) &&
         visit("Tags", "material tags", descriptor.tags) &&
         visit("MaterialDefinition", "material definition", definition.material);
}

}  // namespace

std::string WritePackDefinition(const PackDefinition& definition) {
  nlohmann::json json;
  // This visitor goes on after each member, so the text holds them all.
  VisitMembers(definition, [&](const char* key, const char*, const auto& value) {
    json[key] = value;
    return true;
  });
  // Invalid UTF-8 is written as the replacement character. With the default handler, dump would
  // throw instead.
  return json.dump(2, ' ', false, nlohmann::json::error_handler_t::replace);
}

std::optional<PackDefinition> ReadPackDefinition(const util::Path& file) {
  const std::optional<std::string> text = util::ReadFile(file);
  if (!text) {
    spdlog::error("Failed to open material definition file: {}", file);
    return std::nullopt;
  }

  try {
    const nlohmann::json json = nlohmann::json::parse(*text);
    PackDefinition definition;
    // The first missing key ends the visit, so the log names just that one, and the half-filled
    // definition is dropped.
    const bool is_whole = VisitMembers(definition, [&](const char* key, const char* what, auto& value) {
      if (!json.contains(key)) {
        spdlog::error("Could not find the {} in the definition.", what);
        return false;
      }
      // A value of the wrong type throws here and is caught below, like text that is no JSON.
      json[key].get_to(value);
      return true;
    });
    if (is_whole) return definition;
  } catch (const nlohmann::json::exception& error) {
    spdlog::error("Failed to read material definition file {}: {}", file, error.what());
  }
  return std::nullopt;
}

util::Path GetReferencePath(const world::ImageData& image) {
  const auto* disk = std::get_if<world::DiskImageRef>(&image.source);
  return disk ? disk->disk_path : image.GetCacheKey();
}

}  // namespace asslib
