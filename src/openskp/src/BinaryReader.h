/*
 * Puts numbers together from single bytes, so neither alignment nor the byte order of the machine
 * matters. The integer and double reads all go through read_le_uint, which throws when the bytes
 * run out, while fits and has_bytes answer false and let a caller test first.
 */
#pragma once

#include <bit>
#include <stdexcept>
#include <string_view>

#include "openskp/Bytes.h"
#include "openskp/Point.h"

// Little-endian reads that never pass the end of their buffer.
namespace openskp {

// Begins every text of the header and of the old layout.
constexpr std::string_view kStringMarker = "\xFF\xFE\xFF";

inline std::string_view as_chars(Bytes bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

inline bool fits(Bytes bytes, std::size_t offset, std::size_t count) {
  // The offset is checked first so that the subtraction cannot wrap; offset + count could overflow
  // for a huge count. With 10 bytes and offset 8, a count of 2 fits and 3 does not.
  return offset <= bytes.size() && count <= bytes.size() - offset;
}

inline bool has_bytes(Bytes bytes, std::size_t offset, std::string_view expected) {
  // substr throws for an offset past the end, hence the test before it.
  return offset <= bytes.size() && as_chars(bytes).substr(offset).starts_with(expected);
}

inline std::uint64_t read_le_uint(Bytes bytes, std::size_t offset, std::size_t width) {
  if (!fits(bytes, offset, width)) throw std::out_of_range("binary read exceeds buffer");
  if (width > 8) throw std::overflow_error("varint exceeds 64 bits");
  std::uint64_t value = 0;
  // Bytes 34 12 give 0x1234. Each byte is widened before the shift, since shifting an int by 32 or
  // more is undefined.
  for (std::size_t i = 0; i < width; ++i) value |= std::uint64_t{bytes[offset + i]} << 8 * i;
  return value;
}

inline std::uint16_t read_le_u16(Bytes bytes, std::size_t offset) { return read_le_uint(bytes, offset, 2); }
inline std::uint32_t read_le_u32(Bytes bytes, std::size_t offset) { return read_le_uint(bytes, offset, 4); }
inline std::int32_t read_le_i32(Bytes bytes, std::size_t offset) { return read_le_u32(bytes, offset); }
inline double read_le_f64(Bytes bytes, std::size_t offset) {
  return std::bit_cast<double>(read_le_uint(bytes, offset, 8));
}

// Fills a container of doubles that has its size already.
template <typename Doubles>
Doubles read_doubles(Bytes bytes, Doubles values = {}) {
  // The container decides how much is read: a std::array brings its size with its type, and an
  // empty vector reads nothing.
  for (std::size_t i = 0; i < values.size(); ++i) values[i] = read_le_f64(bytes, 8 * i);
  return values;
}

inline Point read_point(Bytes bytes, std::size_t offset = 0) {
  return {read_le_f64(bytes, offset), read_le_f64(bytes, offset + 8), read_le_f64(bytes, offset + 16)};
}

}  // namespace openskp
