#pragma once

#include "openskp/Definition.h"
#include "zipped/Tlv.h"

namespace openskp {

// The id among a record's children, or else the first one further down.
std::optional<Id> find_entity_id(const TlvNode& node);

// Adds the vertices, edges, faces, instances and guides below a record. Those that lack what they need are skipped.
void scan_geometry_records(const TlvNode& parent, GeometryBuilder& geometry);

}  // namespace openskp
