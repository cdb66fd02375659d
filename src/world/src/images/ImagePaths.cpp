/*
 * Works out where the image files of a model lie and keeps paths within a folder.
 * `GetExpectedPath` joins a relative path to the folder, `GetPathInside` tells whether a path
 * stays there, and `ConfineToFolder` uses both without asking the disk. `ResolveImagePaths`
 * rewrites the disk paths of a world's images by looking which candidate exists.
 */
#include "world/images/ImagePaths.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <filesystem>

#include "world/World.h"
#include "world/images/ImageData.h"

namespace world {

namespace {

// Windows names its drives; elsewhere that looks like a folder.
bool IsFullPath(const util::Path& path) {
  // "C:/a.png" has ":/" at index 1, right after the drive letter.
  const bool has_drive = path.ToString().find(":/") == 1;
  return has_drive || path.HasRootDirectory();
}

}  // namespace

util::Path GetPathInside(const util::Path& folder, const util::Path& path) {
  if (folder.IsEmpty()) return {};

  // For the folder "/scene", "/scene/a/../b.png" gives "b.png", while "/other/b.png" gives
  // "../other/b.png", which leads out.
  const util::Path inside = path.GetRelativeTo(folder).GetNormalized();
  const std::filesystem::path& elements = inside;
  const bool leads_out = inside.HasRootDirectory() || std::ranges::find(elements, "..") != elements.end();
  return leads_out ? util::Path() : inside;
}

util::Path GetExpectedPath(const util::Path& folder, const util::Path& path) {
  return IsFullPath(path) ? path : folder / path;
}

void ConfineToFolder(const util::Path& folder, util::Path& path) {
  if (path.IsEmpty()) return;
  const bool is_inside = !GetPathInside(folder, GetExpectedPath(folder, path)).IsEmpty();
  // "../wood.png" leads out of "/scene" and becomes "/scene/images/wood.png".
  path = is_inside ? folder / path : folder / "images" / path.GetFileName();
}

void ResolveImagePaths(World& world, const util::Path& model, ImageScope scope) {
  const util::Path folder = model.ExistsAsDirectory() ? model : model.GetParent();
  if (folder.IsEmpty()) return;

  for (const auto& [id, image] : world.view<ImageData>().each()) {
    NormalizeImageDataPaths(image);
    auto* disk = std::get_if<DiskImageRef>(&image.source);
    if (!disk || disk->disk_path.IsEmpty() || disk->disk_path.HasRootDirectory()) continue;

    const util::Path expected = GetExpectedPath(folder, disk->disk_path);
    if (expected.ExistsAsFile()) {
      disk->disk_path = expected;
      continue;
    }
    // The name by which the scene knows the image comes second, and only when files outside the
    // folder may be used.
    if (scope == ImageScope::kAnywhere && IsFullPath(disk->path) && disk->path.ExistsAsFile()) {
      disk->disk_path = disk->path;
      continue;
    }
    const util::Path among_images = folder / "images" / disk->disk_path.GetFileName();
    if (!among_images.ExistsAsFile()) {
      spdlog::warn("Could not resolve relative image path '{}' for model '{}'.", disk->disk_path, model);
    }
    // If no candidate exists, the expected path is kept, though there is no file.
    disk->disk_path = among_images.ExistsAsFile() ? among_images : expected;
  }
}

}  // namespace world
