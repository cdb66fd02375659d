/*
 * Gives tools access to the asset library and puts its assets onto entities. ApplyAsset starts the
 * download and returns a continuation that is called until it has a result; the two share a slot
 * into which the download's callback writes its outcome. GetAssetIndex fails the call while the
 * library is unusable, whereas the HDRI lookups treat a missing library as having no such asset.
 */
#include "tools/assets/Assets.h"

#include <memory>

#include "assetlibrary/AssetLibrary.h"
#include "assetlibrary/ConfigureTask.h"
#include "util/Text.h"
#include "world/World.h"

namespace mcp {
namespace {

// How long a call waits. Running out of it ends the call, not the download.
constexpr std::chrono::seconds kDownloadTimeout{300};

// Returns only for kConfigured. The other cases have no break and rely on Fail to leave the
// function.
void CheckConfigured(const asslib::ConfigureResult& result, std::string_view noun, const std::string& name) {
  switch (result.outcome) {
    case asslib::ConfigureOutcome::kConfigured:
      return;
    case asslib::ConfigureOutcome::kDownloadFailed:
      Fail("Failed to download the {} '{}': {}", noun, name, result.error);
    case asslib::ConfigureOutcome::kEntityDeleted:
      Fail("What the {} was for was deleted while it downloaded.", noun);
    case asslib::ConfigureOutcome::kOvertaken:
    case asslib::ConfigureOutcome::kLoadFailed:
      Fail("Failed to load the {} '{}'.", noun, name);
  }
}

// Null when the library has none of this id.
asslib::AssetPtr FindHdri(const world::World& world, const std::string& id) {
  const auto* library = world.ctx().find<const asslib::AssetLibrary>();
  const asslib::AssetPtr asset = library ? library->index.GetAsset(id) : nullptr;
  return asset && asset->GetType() == asslib::AssetType::kHdri ? asset : nullptr;
}

// As file systems that ignore case and take either slash see it.
std::string Normalize(const util::Path& path) { return util::ToLowerCase(util::ToPath(path.ToString()).ToString()); }

}  // namespace

const asslib::AssetIndex& GetAssetIndex(const world::World& world) {
  const auto* library = world.ctx().find<const asslib::AssetLibrary>();
  const auto* load = world.ctx().find<const asslib::AssetLibraryRuntimeState>();
  if (!library || !load) Fail("The asset library isn't available.");
  if (load->IsLoading()) Fail("The asset library is still loading, try again in a few seconds.");
  // A failed load matters only if it left nothing: with assets still in the index, they stay
  // usable.
  if (load->state == asslib::AssetLibraryLoadState::kFailed && library->index.GetAssetCount() == 0) {
    Fail("The asset library failed to load, maybe the computer is offline: {}", load->error.value_or(""));
  }
  return library->index;
}

ToolContinuation ApplyAsset(world::World& world, world::Entity entity, const AssetKind& kind, const std::string& id,
                            std::function<ToolResult(world::World&)> answer) {
  const asslib::AssetPtr asset = GetAssetIndex(world).GetAsset(id);
  // Checked before anything is submitted, so a material's id given for an HDRI starts no download.
  if (!asset || asset->GetType() != kind.type) {
    Fail("There's no {} with the id '{}', {} lists them.", kind.noun, id, kind.search_tool);
  }

  // Shared ownership, because either side may outlast the other: after a timeout the continuation
  // is gone while the callback still has to write somewhere.
  const auto download = std::make_shared<std::optional<asslib::ConfigureResult>>();
  asslib::SubmitAssetConfigureTask(world, entity, asset,
                                   [download](const asslib::ConfigureResult& result) { *download = result; });

  return [download, answer, noun = kind.noun, name = asset->GetName()](
             world::World& world, ToolProgress& progress) -> std::optional<ToolResult> {
    progress.text = fmt::format("loading the {} '{}'", noun, name);
    // Looked at before the time, so a download that finished late still counts if it is there when
    // the limit is noticed.
    if (*download) {
      CheckConfigured(**download, noun, name);
      return answer(world);
    }
    if (progress.elapsed <= kDownloadTimeout) return std::nullopt;
    return ToolResult::Json({{"timed_out", true},
                             {"note", fmt::format("The {} is still downloading and is applied once it's done, without "
                                                  "the other settings of this call: check again in a while.",
                                                  noun)}});
  };
}

// The type check comes first, since converting any other JSON type to a string throws.
bool IsHdriAsset(const world::World& world, const json& id) { return id.is_string() && FindHdri(world, id) != nullptr; }

std::optional<std::string> GetHdriAssetId(const world::World& world, const util::Path& image) {
  const asslib::AssetPtr asset = FindHdri(world, image.GetStem().ToString());
  // The name alone isn't enough: a user's own file may be called like an asset, so the image's
  // path must also begin with the asset's. "D:/Lib/field/field.hdr" belongs to an asset "field" at
  // "d:\lib\field".
  if (!asset || !Normalize(image).starts_with(Normalize(asset->GetPath()))) return std::nullopt;
  return asset->GetId();
}

}  // namespace mcp
