#pragma once

#include <string>

namespace importer {

// Ends the import of a file, by an exception with what is wrong with it.
[[noreturn]] void RefuseDamagedFile(const std::string& damage = "");

}  // namespace importer
