#pragma once

#include "util/ustring.h"

namespace ccl {

extern const ustring u_colorspace_raw;   // values are taken as they are
extern const ustring u_colorspace_srgb;  // values are decoded to linear

}  // namespace ccl
