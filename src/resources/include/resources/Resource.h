#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "imaging/ImageLoader.h"

// Files of the folder "resources" and the fonts, which are compiled into the program. A path that isn't there ends it.
namespace resources {

std::string LoadStringFromResource(const std::string& path);
std::vector<std::uint8_t> LoadRawBytesFromResource(const std::string& path);

// Decodes the image anew each time.
imaging::ImageLoader::LoadedImage LoadByteImageFromResource(const std::string& path);

}  // namespace resources
