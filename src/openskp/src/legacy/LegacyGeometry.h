#pragma once

#include "legacy/Objects.h"

namespace openskp::legacy {

// The entities of a list, with the edges and vertices that they refer to.
GeometryBuilder build_legacy_geometry(const EntityList& list, const ObjectStream& stream);

// Those in an AttributeContainer; none for any other slot.
Dictionaries collect_attribute_dictionaries(Slot container, const ObjectStream& stream);

}  // namespace openskp::legacy
