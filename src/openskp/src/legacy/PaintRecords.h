#pragma once

#include "legacy/Objects.h"

// Materials and layers: both have a colour or a texture.
namespace openskp::legacy {

std::any read_material(ObjectStream& stream, Slot slot);
std::any read_layer(ObjectStream& stream, Slot slot);

}  // namespace openskp::legacy
