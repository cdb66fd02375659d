/*
 * Accepts two strings and ignores them, so a call changes nothing.
 */
#include "util/path.h"

namespace ccl {

void path_init(const std::string&, const std::string&) {}

}  // namespace ccl
