#include "materialpack/UserPacks.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <system_error>

#include "ScratchPath.h"
#include "config/AppGlobals.h"
#include "util/Files.h"

namespace asslib {

namespace {

constexpr const char* kPackExtension = ".zip";

// The destination never holds half a file, and one that is there stays.
bool CopyToNewFile(const util::Path& source, const util::Path& destination) {
  if (!source.ExistsAsFile() || destination.Exists() || !util::CreateDirectories(destination.GetParent())) return false;

  const ScratchPath copy(destination.GetParent(), ".import");
  std::error_code error;
  if (!std::filesystem::copy_file(source, copy.Get(), error)) return false;

  // Unlike renaming, linking fails when somebody else was faster. Not every file system can.
  std::filesystem::create_hard_link(copy.Get(), destination, error);
  if (error && !destination.Exists()) std::filesystem::rename(copy.Get(), destination, error);
  return !error;
}

}  // namespace

util::Path CreateUnpackRoot() {
  const util::Path root = config::AppGlobals::GetAssetCacheDir() / "UnzippedMaterialPacks";
  std::ignore = util::CreateDirectories(root);  // unzipping reports it
  return root;
}

std::vector<AssetPtr> ListUserPacks(std::stop_token stop) {
  const util::Path unpack_root = CreateUnpackRoot();
  std::vector<util::Path> archives = util::FindFiles(config::AppGlobals::GetUserAssetDir(), kPackExtension, false);
  std::erase_if(archives, [](const util::Path& file) { return file.GetExtension() != kPackExtension; });
  // Of two copies of a pack, always the same one is listed.
  std::ranges::sort(archives);

  std::vector<AssetPtr> packs;
  for (const util::Path& archive : archives) {
    if (stop.stop_requested()) break;
    const auto start = std::chrono::steady_clock::now();
    if (auto pack = MaterialPackAsset::Open(archive, unpack_root)) {
      packs.push_back(std::move(pack));
      const auto time = std::chrono::round<std::chrono::microseconds>(std::chrono::steady_clock::now() - start);
      spdlog::info("Loaded material pack {} in {} seconds", archive, std::chrono::duration<double>(time).count());
    } else {
      spdlog::error("Failed to load material pack {}", archive);
    }
  }
  return packs;
}

MaterialPackAsset::Ptr ImportUserPack(const util::Path& source) {
  // Under any other extension it would be gone after the next reload.
  const util::Path destination = config::AppGlobals::GetUserAssetDir() / (source.GetStem().ToString() + kPackExtension);
  if (!CopyToNewFile(source, destination)) {
    spdlog::warn("Failed to copy from {} to {}", source, destination);
    return nullptr;
  }

  auto pack = MaterialPackAsset::CreateFromZip(destination, CreateUnpackRoot());
  if (!pack) {
    spdlog::error("Failed to create material pack asset from {}", destination);
    // What the library doesn't list, the user could never delete there.
    if (!util::DeleteFile(destination)) spdlog::warn("Could not delete {}", destination);
  }
  return pack;
}

}  // namespace asslib
