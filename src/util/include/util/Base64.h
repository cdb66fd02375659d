#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace util {

std::string ToBase64(const std::vector<std::uint8_t>& bytes);
std::string ToBase64(const std::string& bytes);
std::string ToBase64(std::span<const std::uint8_t> bytes);

// Never fails: white space and padding are skipped wherever they stand, and characters outside of the alphabet count
// as "A".
std::vector<std::uint8_t> FromBase64(const std::string& text);

}  // namespace util
