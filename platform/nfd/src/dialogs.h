#pragma once

#include <string>
#include <vector>

#include "nfd_control.h"

namespace nfd {

struct Filter {
  std::string name;
  std::vector<std::string> extensions;  // without dots
};

struct DialogOptions {
  DialogKind kind = DialogKind::kOpen;
  std::vector<Filter> filters;
  std::string folder;        // where it starts; may be empty
  std::string default_name;  // of a file to save; may be empty
  unsigned long parent = 0;  // the X11 window that it stays in front of; 0 is none
};

// Both run on the GTK thread. The paths are empty when the user cancelled.
std::vector<std::string> ShowDialog(const DialogOptions& options);
void CancelOpenDialogs();

}  // namespace nfd
