#pragma once

#include "legacy/Objects.h"

namespace openskp::legacy {

// Reads the record of the new object in `slot`. Throws for a class that it doesn't know.
std::any read_class_record(ObjectStream& stream, const std::string& class_name, Slot slot);

// What most records begin with. Returns the slot of the AttributeContainer, or 0.
Slot read_entity_header(ObjectStream& stream);

void skip_camera_record(ObjectStream& stream);
// Returns the file of the picture.
Bytes read_dib_record(ObjectStream& stream);

}  // namespace openskp::legacy
