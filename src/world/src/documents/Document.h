#pragma once

#include <functional>
#include <memory>
#include <nlohmann/json.hpp>
#include <string>

#include "world/World.h"

// What the scene document and the material document have in common.
namespace world {

// The entities under the version of the program that writes them, as text.
std::string WriteDocument(nlohmann::json entities);

enum class VersionKey { kOptional, kRequired };

// Creates an entity for each one in the text that names its UUID and lets `read_entity` fill it, then brings older
// materials up to date. False, with a line in the log and the world as it was, when the text is no document or when
// `read_entity` throws.
bool ReadDocument(const std::string& text, VersionKey version_key, World& world,
                  const std::function<void(const nlohmann::json&, Entity)>& read_entity);

}  // namespace world
