#pragma once

#include <memory>

#include "legacy/Objects.h"

namespace openskp::legacy {

// The part of an old file that the reader understands: materials, layers, definitions and the model's own entities.
struct Sections {
  std::unique_ptr<ObjectStream> stream;  // holds the objects, and stands after the last one
  std::vector<Slot> materials, layers;
  EntityList root;
};

// What stands before the materials is skipped, so the number of the first object has to be worked out.
Sections read_sections(Bytes file, int version);

}  // namespace openskp::legacy
