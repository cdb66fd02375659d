/*
 * Shrinks RGBA pixels with a box filter and adds pictures to a tool result as Base64 text.
 * DownscaleRgba8 settles the size of the result, then makes each of its pixels from a block of the
 * source: GetBox gives the columns and rows of the block, Average its mean color. AddPicture
 * encodes a picture at the size it has.
 */
#include "tools/render/Picture.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "util/Base64.h"

namespace mcp {
namespace {

constexpr int kJpegQuality = 90;

// The rows or columns of the source that make one of the result.
struct Box {
  int begin, end;
};

// The end is excluded, and one box ends where the next begins: 10 source columns in 4 result
// columns give 0-2, 2-5, 5-7 and 7-10. At least one column is kept, since an empty box would make
// Average divide by zero.
Box GetBox(int index, int source_count, int result_count) {
  const int begin = index * source_count / result_count;
  return {begin, std::max((index + 1) * source_count / result_count, begin + 1)};
}

Rgba8 Average(std::span<const Rgba8> pixels, std::size_t width, Box columns, Box rows) {
  cgmath::Tuple4<std::uint32_t> sum;
  for (int y = rows.begin; y < rows.end; ++y) {
    // Rows follow each other without padding, so row y starts at y * width, with the width of the
    // whole source and not of the box.
    for (const Rgba8& pixel : pixels.subspan(y * width + columns.begin, columns.end - columns.begin)) {
      sum = {sum.x + pixel.x, sum.y + pixel.y, sum.z + pixel.z, sum.w + pixel.w};
    }
  }
  const std::uint32_t count = (columns.end - columns.begin) * (rows.end - rows.begin);
  // Half the count is added to round to nearest: a sum of 7 over 4 pixels gives (7 + 2) / 4 = 2,
  // where plain division gives 1.
  const auto mean = [&](std::uint32_t channel) { return static_cast<unsigned char>((channel + count / 2) / count); };
  return {mean(sum.x), mean(sum.y), mean(sum.z), mean(sum.w)};
}

}  // namespace

Picture DownscaleRgba8(std::span<const Rgba8> pixels, cgmath::Size<int> size, int max_side) {
  const int larger_side = std::max(size.width, size.height);
  if (max_side < 1 || larger_side <= max_side) return {{pixels.begin(), pixels.end()}, size};

  const double scale = static_cast<double>(max_side) / larger_side;
  // A very thin side would round to 0 and leave no pixels: 4000 x 1 with a max_side of 1000 gives
  // 0.25 for the height, which is raised to 1.
  const auto scaled = [&](int side) { return std::max(static_cast<int>(std::lround(scale * side)), 1); };
  const int width = scaled(size.width), height = scaled(size.height);

  Picture result{.size = {width, height}};
  result.pixels.reserve(static_cast<std::size_t>(width) * height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      result.pixels.push_back(
          Average(pixels, size.width, GetBox(x, size.width, width), GetBox(y, size.height, height)));
    }
  }
  return result;
}

bool AddPicture(ToolResult& result, const Picture& picture, imaging::EncodedImageFormat format) {
  const std::vector<std::uint8_t> file = imaging::ImageOutput().EncodeRgba8(
      picture.pixels, picture.size.width, picture.size.height, {.format = format, .quality = kJpegQuality});
  if (file.empty()) return false;
  result.AddImage(util::ToBase64(file), format == imaging::EncodedImageFormat::kPng ? "image/png" : "image/jpeg");
  return true;
}

}  // namespace mcp
