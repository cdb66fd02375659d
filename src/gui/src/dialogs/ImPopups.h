#pragma once

#include <string>

#include "util/Path.h"

namespace gui {

// Errors that the user has to confirm.
class ImPopups {
 public:
  // They show with the next Draw.
  void OpenImageLoadErrorPopup(const util::Path& path);
  void OpenRenderSaveError(const util::Path& path);
  // Offers the address for another browser.
  void OpenLinkError(const std::string& url);

  // Called in each frame.
  void Draw();

 private:
  const char* title_ = nullptr;  // of the newest
  std::string message_;
  std::string address_;  // to be copied
  bool open_requested_ = false;
};

}  // namespace gui
