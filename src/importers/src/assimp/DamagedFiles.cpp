#include "assimp/DamagedFiles.h"

#include <fmt/format.h>

#include <stdexcept>

// Debian's Assimp ends the process where a file breaks what its readers take for granted. The functions of a program go
// before those of libraries, so this one is called instead, and the import alone fails.
namespace Assimp {
void aiAssertViolation(const char* expression, const char* file, int line);
void aiAssertViolation(const char* expression, const char*, int) {
  throw std::runtime_error(fmt::format("the file is damaged (Assimp expected: {})", expression));
}
}  // namespace Assimp

namespace importer {

void RefuseDamagedFile(const std::string& damage) {
  throw std::runtime_error(damage.empty() ? "the file is damaged" : "the file is damaged: " + damage);
}

}  // namespace importer
