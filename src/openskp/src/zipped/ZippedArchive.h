#pragma once

#include "openskp/RawParsed.h"

namespace openskp {

// Reads a file of version 21 or later: descriptions in XML, and the records of model.dat.
RawParsed parse_zipped_archive(Bytes file, const ParseOptions& options);

}  // namespace openskp
