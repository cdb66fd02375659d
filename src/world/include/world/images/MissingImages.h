#pragma once

#include <cstddef>
#include <vector>

#include "util/Path.h"
#include "util/UUID.h"
#include "world/Forward.h"

namespace world {

struct MissingImageFile {
  util::Path disk_path;               // the absent file
  util::Path path;                    // as the scene refers to it
  std::vector<util::UUID> image_ids;  // every image that reads it
};

// The absent or unreadable files of the scene's images, ordered by path.
std::vector<MissingImageFile> GetMissingImageFiles(const World& world);

// Lets images whose file is gone use an image of the host's model that goes by the same name. Returns how many do.
std::size_t UseAvailableImagesForAbsentFiles(World& world);

// Tells the user, unless none is missing.
void DisplayMissingImageFilesNotification(World& world, std::size_t count);

// Request in the context: take those messages away, since nothing is missing any more.
struct WithdrawMissingImageFilesNotifications {};

}  // namespace world
