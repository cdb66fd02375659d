/*
 * Finds files whose bytes the assembler has put into the read-only data of the program. The
 * build's list is included twice, each time with another meaning of EMBED: first it emits the
 * bytes and declares their symbols, then it fills the table of paths. Lookups normalise the path
 * and search that table, and opening an unknown path fails a CHECK.
 */
#include "EmbeddedFiles.h"

#include <algorithm>
#include <string>

#include "logging/Check.h"

// The assembler puts each file between two symbols. The build lists the files: EMBED(number, path, file).
#define EMBED(number, path, file)                                                        \
  asm(".pushsection .rodata\n"                                                           \
      ".balign 16\n"                                                                     \
      "lumentide_file_" #number                                                          \
      ":\n"                                                                              \
      ".incbin \"" file                                                                  \
      "\"\n"                                                                             \
      "lumentide_file_" #number                                                          \
      "_end:\n"                                                                          \
      ".byte 0\n"                                                                        \
      ".popsection\n");                                                                  \
  extern "C" __attribute__((visibility("hidden"))) const char lumentide_file_##number[]; \
  extern "C" __attribute__((visibility("hidden"))) const char lumentide_file_##number##_end[];
#include "EmbeddedFiles.inc"
#undef EMBED

namespace lumentide_embedded {
namespace {

struct Entry {
  std::string_view path;
  File file;
};

// The end symbol lies right behind the last byte, so the zero byte that follows isn't part of the
// file.
#define EMBED(number, path, file) Entry{path, {lumentide_file_##number, lumentide_file_##number##_end}},
const Entry kEntries[] = {
#include "EmbeddedFiles.inc"
};
#undef EMBED

// Without slashes at the ends and doubled ones.
std::string Normalize(std::string_view path) {
  std::string result;
  for (const char c : path) {
    // Skips a slash at the beginning or after another one: "//resources//a.png/" becomes
    // "resources/a.png/", and the step below takes off the last slash.
    if (c != '/' || (!result.empty() && result.back() != '/')) result += c;
  }
  if (result.ends_with('/')) result.pop_back();
  return result;
}

// Only the path asked for is normalised, so the list must hold its paths in that form already. The
// pointer leads into the static table and stays valid.
const Entry* Find(std::string_view path) {
  const auto* found = std::ranges::find(kEntries, Normalize(path), &Entry::path);
  return found != std::end(kEntries) ? found : nullptr;
}

}  // namespace

bool FileSystem::exists(std::string_view path) const { return Find(path) != nullptr; }

File FileSystem::open(std::string_view path) const {
  const Entry* entry = Find(path);
  CHECK(entry != nullptr, "No file '{}' is compiled in.", path);
  return entry->file;
}

FileSystem get_filesystem() { return {}; }

}  // namespace lumentide_embedded
