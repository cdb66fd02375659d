#pragma once

#include <string>

#include "util/Path.h"

namespace gui {

// Errors that the user has to confirm.
class ImPopups {
 public:
  // Both show with the next Draw.
  void OpenImageLoadErrorPopup(const util::Path& path);
  void OpenRenderSaveError(const util::Path& path);

  // Called in each frame.
  void Draw();

 private:
  const char* title_ = nullptr;  // of the newest
  std::string message_;
  bool open_requested_ = false;
};

}  // namespace gui
