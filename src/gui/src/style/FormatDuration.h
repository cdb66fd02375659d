#pragma once

#include <fmt/format.h>

#include <string>

namespace gui {

// As in "01:02:05", without the fraction of a second.
inline std::string FormatDuration(double seconds) {
  const auto whole = static_cast<long long>(seconds);
  return fmt::format("{:02}:{:02}:{:02}", whole / 3600, whole / 60 % 60, whole % 60);
}

}  // namespace gui
