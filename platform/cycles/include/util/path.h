#pragma once

#include <string>

namespace ccl {

// Tells the library where its data files and the user's cache are. This build needs neither, so any folder will do.
void path_init(const std::string& data_folder, const std::string& user_folder);

}  // namespace ccl
