/*
 * Reads and writes raw bytes and writes uniform pictures through OpenImageIO for the tests.
 */
#pragma once

#include <OpenImageIO/imageio.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "TemporaryFolder.h"

namespace imaging {

// A file that can't be opened gives an empty vector, since the stream iterator then stands at its
// end from the start.
inline std::vector<std::uint8_t> ReadBytes(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

inline void WriteBytes(const std::string& path, const std::vector<std::uint8_t>& bytes) {
  std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
}

// Writes a picture whose channels hold `pixel` everywhere.
inline void WritePicture(const std::string& path, int width, int height, const std::vector<float>& pixel,
                         OIIO::TypeDesc type, const std::vector<std::string>& channel_names = {}) {
  // The length of the pixel sets the number of channels. The data stay floats here and are
  // converted to the type of the file on writing.
  OIIO::ImageSpec spec(width, height, static_cast<int>(pixel.size()), type);
  if (!channel_names.empty()) spec.channelnames = channel_names;
  std::vector<float> pixels;
  for (int i = 0; i < width * height; ++i) pixels.insert(pixels.end(), pixel.begin(), pixel.end());

  const auto output = OIIO::ImageOutput::create(path);
  // A failed ASSERT leaves only this function, so the caller runs on. Without an output object the
  // error has to come from the library itself.
  ASSERT_TRUE(output) << OIIO::geterror();
  ASSERT_TRUE(output->open(path, spec)) << output->geterror();
  ASSERT_TRUE(output->write_image(OIIO::TypeFloat, pixels.data())) << output->geterror();
  ASSERT_TRUE(output->close()) << output->geterror();
}

}  // namespace imaging
