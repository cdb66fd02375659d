#pragma once

#include "openskp/RawParsed.h"

namespace openskp {

// Reads a file from before version 21. These give no camera, units, styles or attributes of the model.
RawParsed parse_legacy_archive(Bytes file, int version, const ParseOptions& options);

}  // namespace openskp
