#pragma once

#include <cstddef>
#include <list>
#include <string>

#include "materialpreview/PreviewRender.h"

namespace materialpreview {

// The last few previews by their key. The least recently used one makes room.
class IesPreviewImageCache {
 public:
  explicit IesPreviewImageCache(std::size_t capacity) : capacity_(capacity) {}

  // Null when there is none.
  PreviewImage Find(const std::string& key);
  void Put(const std::string& key, PreviewImage image);

 private:
  struct Entry {
    std::string key;
    PreviewImage image;
  };

  std::size_t capacity_;
  std::list<Entry> entries_;  // the most recently used first
};

}  // namespace materialpreview
