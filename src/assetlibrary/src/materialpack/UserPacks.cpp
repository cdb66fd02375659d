#include "materialpack/UserPacks.h"

#include <spdlog/spdlog.h>
#include <zip.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <optional>
#include <system_error>

#include "PlainName.h"
#include "ScratchPath.h"
#include "config/AppGlobals.h"
#include "materialpack/PackFormat.h"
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

// Of two copies of a pack, always the same one comes first.
std::vector<util::Path> FindArchives(const util::Path& folder) {
  std::vector<util::Path> archives = util::FindFiles(folder, kPackExtension, false);
  std::erase_if(archives, [](const util::Path& file) { return file.GetExtension() != kPackExtension; });
  std::ranges::sort(archives);
  return archives;
}

bool BelongsToAnotherPack(const util::Path& folder, const std::string& id) {
  if (!folder.Exists()) return false;
  const std::optional<PackDefinition> definition = ReadPackDefinition(folder / kPackDefinitionFile);
  return !definition || definition->descriptor.id != id;
}

class Import {
 public:
  explicit Import(ImportedPacks& result) : result_(result) {
    for (const util::Path& archive : FindArchives(config::AppGlobals::GetUserAssetDir())) {
      if (const auto pack = MaterialPackAsset::Open(archive, unpack_root_)) known_ids_.insert(pack->GetId());
    }
  }

  void Add(const util::Path& source) {
    const ScratchPath unpacked(unpack_root_, ".unpack");
    const util::Path& folder = unpacked.Get();
    std::ignore = util::CreateDirectories(folder);  // unzipping reports it
    if (zip_extract(source.ToString().c_str(), folder.ToString().c_str(), nullptr, nullptr) != 0) {
      spdlog::error("Failed to create material pack asset from {}", source);
      return Refuse(source, "it is no material pack");
    }
    const std::vector<util::Path> exported = FindArchives(folder);
    if ((folder / kPackDefinitionFile).Exists() || exported.empty()) return AddPack(source, folder);
    for (const util::Path& pack : exported) AddExported(pack);
  }

 private:
  void AddExported(const util::Path& source) {
    const ScratchPath unpacked(unpack_root_, ".unpack");
    std::ignore = util::CreateDirectories(unpacked.Get());
    // What isn't unpacked has no definition either.
    zip_extract(source.ToString().c_str(), unpacked.Get().ToString().c_str(), nullptr, nullptr);
    AddPack(source, unpacked.Get());
  }

  void AddPack(const util::Path& source, const util::Path& unpacked) {
    const std::optional<PackDefinition> definition = ReadPackDefinition(unpacked / kPackDefinitionFile);
    if (!definition) return Refuse(source, "it is no material pack");
    const MaterialPackDescriptor& descriptor = definition->descriptor;
    if (known_ids_.contains(descriptor.id)) {
      return Refuse(source, fmt::format("the library has '{}' already", descriptor.material_name));
    }

    const util::Path destination = ChooseArchive(source.GetStem().ToString(), descriptor.id);
    if (!CopyToNewFile(source, destination)) {
      spdlog::warn("Failed to copy from {} to {}", source, destination);
      return Refuse(source, "the library has one of that name, or can't be written to");
    }
    if (auto pack = MaterialPackAsset::CreateFromZip(destination, unpack_root_)) {
      known_ids_.insert(pack->GetId());
      result_.packs.push_back(std::move(pack));
      return;
    }
    spdlog::error("Failed to create material pack asset from {}", destination);
    // What the library doesn't list, the user could never delete there.
    if (!util::DeleteFile(destination)) spdlog::warn("Could not delete {}", destination);
    Refuse(source, "it is no material pack");
  }

  // The archive's name is also that of its unpacked folder. Scenes may use the images there of a pack that was deleted,
  // so only the same one may replace it.
  util::Path ChooseArchive(const std::string& stem, const std::string& id) const {
    // Under any other extension it would be gone after the next reload.
    const auto get_archive = [](const std::string& name) {
      return config::AppGlobals::GetUserAssetDir() / (name + kPackExtension);
    };
    std::string name = stem;
    if (!IsPlainName(stem) || get_archive(stem).Exists()) return get_archive(stem);
    for (int number = 2; get_archive(name).Exists() || BelongsToAnotherPack(unpack_root_ / name, id); ++number) {
      name = fmt::format("{}_{}", stem, number);
    }
    return get_archive(name);
  }

  void Refuse(const util::Path& source, const std::string& reason) {
    result_.errors.push_back(fmt::format("Failed to import '{}': {}.", source.GetFileName(), reason));
  }

  const util::Path unpack_root_ = CreateUnpackRoot();
  std::set<std::string> known_ids_;
  ImportedPacks& result_;
};

}  // namespace

util::Path CreateUnpackRoot() {
  const util::Path root = config::AppGlobals::GetAssetCacheDir() / "UnzippedMaterialPacks";
  std::ignore = util::CreateDirectories(root);  // unzipping reports it
  return root;
}

std::vector<AssetPtr> ListUserPacks(std::stop_token stop) {
  const util::Path unpack_root = CreateUnpackRoot();
  std::vector<AssetPtr> packs;
  for (const util::Path& archive : FindArchives(config::AppGlobals::GetUserAssetDir())) {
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

ImportedPacks ImportUserPacks(const std::vector<util::Path>& sources) {
  ImportedPacks result;
  Import import(result);
  for (const util::Path& source : sources) import.Add(source);
  return result;
}

void DeleteUserPacks(const std::set<std::string>& ids) {
  const util::Path unpack_root = CreateUnpackRoot();
  for (const util::Path& archive : FindArchives(config::AppGlobals::GetUserAssetDir())) {
    const auto pack = MaterialPackAsset::Open(archive, unpack_root);
    if (pack && ids.contains(pack->GetId())) pack->DeleteFromDisk();
  }
}

}  // namespace asslib
