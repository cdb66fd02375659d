#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "cgmath/Size.h"
#include "importers/Importer.h"

namespace imaging {
class AggregateImageCache;
}

// The extension of a file alone decides how it is read, in any case of letters.
namespace importer {

// Null when no importer reads such files.
std::unique_ptr<Importer> CreateImporter(const util::Path& path,
                                         const std::shared_ptr<imaging::AggregateImageCache>& cache);

// Lower case, without dots.
std::span<const std::string_view> GetSupportedSceneExtensions();

bool IsSupportedSceneFile(const util::Path& path);

// What a scene is rendered at whose file has no camera.
inline constexpr cgmath::Size<int> kDefaultPictureSize{1280, 720};

}  // namespace importer
