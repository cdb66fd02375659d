#pragma once

#include <nlohmann/json_fwd.hpp>

#include "documents/legacy/LegacyConversion.h"

// An old scene is an object of sections, each a tree of nodes or a list of trees.
namespace world {

// Whether the document has any member of one.
bool IsLegacyScene(const nlohmann::json& document);

// Throws for a faulty one, and has then only added entities.
void DeserializeLegacyScene(const nlohmann::json& document, LegacyConversion& conversion);

}  // namespace world
