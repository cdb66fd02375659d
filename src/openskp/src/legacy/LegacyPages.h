#pragma once

#include "legacy/Objects.h"

namespace openskp::legacy {

// Searches the rest of the file for what has the shape of a page. Their cameras are not understood.
std::vector<RawPage> scan_legacy_pages(ObjectStream& stream);

}  // namespace openskp::legacy
