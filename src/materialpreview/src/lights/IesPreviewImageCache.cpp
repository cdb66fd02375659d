/*
 * Keeps its entries in one list ordered by use: a hit and a Put both move theirs to the front, so
 * the last is the one to drop.
 */
#include "materialpreview/IesPreviewImageCache.h"

#include <algorithm>
#include <utility>

namespace materialpreview {

PreviewImage IesPreviewImageCache::Find(const std::string& key) {
  const auto found = std::ranges::find(entries_, key, &Entry::key);
  if (found == entries_.end()) return nullptr;
  // Splicing moves the node without copying it, so `found` stays valid for the return.
  entries_.splice(entries_.begin(), entries_, found);
  return found->image;
}

void IesPreviewImageCache::Put(const std::string& key, PreviewImage image) {
  if (!image) return;
  entries_.remove_if([&](const Entry& entry) { return entry.key == key; });
  entries_.push_front({key, std::move(image)});
  if (entries_.size() > capacity_) entries_.pop_back();
}

}  // namespace materialpreview
