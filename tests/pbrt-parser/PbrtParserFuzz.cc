// Feeds damaged scene files to the parser, which has to end with a scene or an error.
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iostream>
#include <stdexcept>

#include "pbrtParser/Scene.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const std::string file =
      (std::filesystem::temp_directory_path() / ("pbrt-fuzz-" + std::to_string(getpid()) + ".pbrt")).string();
  std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(data), static_cast<std::streamsize>(size));
  std::cout.setstate(std::ios::failbit);
  try {
    pbrt::importPBRT(file);
  } catch (const std::runtime_error&) {
  }
  std::filesystem::remove(file);
  return 0;
}
