#pragma once

#include <optional>
#include <string>

#include "assetlibrary/materialpack/MaterialPackDescriptor.h"
#include "util/Path.h"
#include "world/images/ImageData.h"

// A material pack is a zip archive with a definition, a thumbnail and the images of the material's textures.
namespace asslib {

inline constexpr const char* kPackDefinitionFile = "definition.json";
inline constexpr const char* kPackThumbnailFile = "material_preview_thumb.png";
inline constexpr const char* kPackImageFolder = "images";

struct PackDefinition {
  MaterialPackDescriptor descriptor;
  std::string material;  // the document of world::MaterialSerializer
};

std::string WritePackDefinition(const PackDefinition& definition);

// Nothing, with a line in the log, when the file is no whole definition.
std::optional<PackDefinition> ReadPackDefinition(const util::Path& file);

// The file of an image, or the key of one that has none.
util::Path GetReferencePath(const world::ImageData& image);

}  // namespace asslib
