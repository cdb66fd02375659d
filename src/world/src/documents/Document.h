#pragma once

#include <functional>
#include <memory>
#include <nlohmann/json.hpp>
#include <string>

#include "world/World.h"

// What the scene document and the material document have in common.
namespace world {

inline constexpr const char* kDocumentVersionKey = "lumentide_version";

// The entities under the version of the program that writes them, as text.
std::string WriteDocument(nlohmann::json entities);

enum class VersionKey { kOptional, kRequired };

// Creates an entity for each one in the text that names its UUID and lets `read_entity` fill it, then brings older
// materials up to date. False, with a line in the log and the world as it was, when the text is no document or when
// `read_entity` throws.
bool ReadDocument(const std::string& text, VersionKey version_key, World& world,
                  const std::function<void(const nlohmann::json&, Entity)>& read_entity);

// Runs `add`. When that throws, the entities that it has created are deleted before the exception goes on.
void AddAllOrNothing(World& world, const std::function<void()>& add);

// Gives the world's materials what those of earlier versions lack: colours as tints, and a texture for every input.
void UpdateMaterials(World& world);

}  // namespace world
