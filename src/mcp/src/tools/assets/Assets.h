#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "assetlibrary/AssetIndex.h"
#include "tools/Tool.h"
#include "util/Path.h"

namespace mcp {

// A kind of asset, and the words for it.
struct AssetKind {
  asslib::AssetType type;
  std::string_view noun;
  std::string_view plural;
  std::string_view answer_key;
  std::string_view search_tool;
};

inline constexpr AssetKind kHdriAssets{asslib::AssetType::kHdri, "HDRI", "HDRIs", "hdris", "find_hdris"};
inline constexpr AssetKind kMaterialAssets{asslib::AssetType::kMaterial, "material", "materials", "materials",
                                           "find_materials"};

// Fails the call while the library can't be used.
const asslib::AssetIndex& GetAssetIndex(const world::World& world);

// Downloads an asset if need be and puts it onto the entity; then `answer` ends the call. A download that outlasts the
// call is applied all the same.
ToolContinuation ApplyAsset(world::World& world, world::Entity entity, const AssetKind& kind, const std::string& id,
                            std::function<ToolResult(world::World&)> answer);

bool IsHdriAsset(const world::World& world, const json& id);

// The HDRI of the library that an image file belongs to.
std::optional<std::string> GetHdriAssetId(const world::World& world, const util::Path& image);

}  // namespace mcp
