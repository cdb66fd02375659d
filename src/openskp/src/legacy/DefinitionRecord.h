#pragma once

#include "legacy/Objects.h"

// Component definitions, and the lists of entities that they and the model have.
namespace openskp::legacy {

constexpr std::uint32_t kMaxEntities = 5'000'000;

std::any read_definition(ObjectStream& stream, Slot slot);

// A lenient list ends at the first entity that can't be read, and tells why.
EntityList read_entity_list(ObjectStream& stream, std::uint32_t count, bool lenient);

// Reads a count. Where the number at the cursor is too large to be one, it is searched in the bytes after it; throws
// `error` when that fails too.
std::uint32_t read_count(ObjectStream& stream, std::uint32_t maximum, const char* error);

}  // namespace openskp::legacy
