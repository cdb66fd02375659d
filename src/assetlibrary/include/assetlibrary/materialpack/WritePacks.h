#pragma once

#include <functional>
#include <memory>
#include <string>

#include "assetlibrary/Asset.h"
#include "assetlibrary/materialpack/MaterialPackDescriptor.h"
#include "imaging/Image.h"

// Both are false, with a line in the log, when the archive isn't complete; a file that had its name is then unharmed.
namespace asslib {

// Packs a document of world::MaterialSerializer with its images. One that is neither on the disk nor in the cache is
// logged and left out. The thumbnail is RGB or RGBA.
bool CreateMaterialPack(const util::Path& archive, const MaterialPackDescriptor& descriptor,
                        const std::string& material,
                        const std::shared_ptr<const imaging::Image<unsigned char>>& thumbnail,
                        const std::shared_ptr<imaging::AggregateImageCache>& image_cache);

// Writes one archive that holds the archives of those assets which are packs. `report` hears what part is done.
bool ExportMaterialPacks(const AssetSet& assets, const util::Path& archive,
                         const std::function<void(float done)>& report);

}  // namespace asslib
