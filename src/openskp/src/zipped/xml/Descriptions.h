#pragma once

#include "openskp/RawParsed.h"
#include "zipped/ZipContainer.h"

// Each material and each style has a folder in the archive, with a description in XML and its pictures.
namespace openskp {

// Also the colours of layers, which are stored as materials.
void read_materials(ZipContainer& zip, RawParsed& raw);

void read_styles(ZipContainer& zip, RawParsed& raw);

}  // namespace openskp
