#pragma once

#include "openskp/Attributes.h"
#include "zipped/Tlv.h"

namespace openskp {

// Adds the dictionaries in a kEntity record; they replace those of the same names.
void extract_attribute_dictionaries(const TlvNode& entity, Dictionaries& dictionaries);

}  // namespace openskp
