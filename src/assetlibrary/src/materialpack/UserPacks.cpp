/*
 * Lists, imports and deletes the pack archives in the user's asset folder. An import first gathers
 * the ids the library has, then tells for each source whether it is one pack or an export with
 * several. Each pack is unpacked into a scratch folder and its definition read before its archive
 * is copied into the library, and the asset is made from the files already unpacked. What is
 * refused ends up as a message in the result, and the import goes on with the next pack.
 */
#include "materialpack/UserPacks.h"

#include <spdlog/spdlog.h>
#include <zip.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <memory>
#include <optional>
#include <system_error>
#include <utility>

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
  // Creating the folder comes last, so a copy that is refused leaves no new folder behind.
  if (!source.ExistsAsFile() || destination.Exists() || !util::CreateDirectories(destination.GetParent())) return false;

  // The copy lies in the destination's own folder, since neither a hard link nor a rename works
  // across file systems.
  const ScratchPath copy(destination.GetParent(), ".import");
  std::error_code error;
  if (!std::filesystem::copy_file(source, copy.Get(), error)) return false;

  // Unlike renaming, linking fails when somebody else was faster. Not every file system can.
  std::filesystem::create_hard_link(copy.Get(), destination, error);
  // If the destination is still absent, linking itself failed, and the result of the rename
  // replaces the error. If it exists, the error of the link stays and the copy counts as failed.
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

// A folder whose definition can't be read counts as another pack's, so it isn't replaced. A folder
// that doesn't exist belongs to nobody.
bool BelongsToAnotherPack(const util::Path& folder, const std::string& id) {
  if (!folder.Exists()) return false;
  const std::optional<PackDefinition> definition = ReadPackDefinition(folder / kPackDefinitionFile);
  return !definition || definition->descriptor.id != id;
}

struct CloseZip {
  void operator()(zip_t* zip) const { zip_close(zip); }
};
using Zip = std::unique_ptr<zip_t, CloseZip>;

// The entries of an export, which are packs themselves. None in an archive that is a pack.
std::vector<std::size_t> FindExportedPacks(zip_t* archive) {
  std::vector<std::size_t> packs;
  for (std::size_t i = 0; i < zip_entries_total(archive); ++i) {
    zip_entry_openbyindex(archive, i);
    // The name belongs to the open entry, so it is copied before the entry is closed.
    const util::Path name = zip_entry_name(archive);
    zip_entry_close(archive);
    // A definition at the top makes the whole archive one pack, whatever was collected before it.
    if (name == kPackDefinitionFile) return {};
    // Just entries at the top level count: a.zip does, packs/a.zip doesn't.
    if (name.GetParent().IsEmpty() && name.GetExtension() == kPackExtension) packs.push_back(i);
  }
  return packs;
}

// Writes the open entry. Returns 0 or an error of the zip library.
int ExtractEntry(zip_t* archive, const util::Path& path, const std::stop_token& stop) {
  // The callback of the library gets a single pointer, so the stream and the stop token travel
  // together.
  struct Target {
    std::ofstream stream;
    const std::stop_token& stop;
  } target = {std::ofstream(path.ToString(), std::ios::binary), stop};
  const auto write = [](void* target_pointer, std::uint64_t, const void* data, std::size_t size) -> std::size_t {
    auto& [stream, stop] = *static_cast<Target*>(target_pointer);
    // Taking fewer bytes than were offered makes the library give up the entry, for a stop as for
    // a failed write.
    if (stop.stop_requested()) return 0;
    return stream.write(static_cast<const char*>(data), static_cast<std::streamsize>(size)) ? size : 0;
  };
  const int error = zip_entry_extract(archive, write, &target);
  target.stream.close();
  // Buffered bytes may fail to reach the disk as late as on closing, so the stream is checked
  // after it. An error of the library goes first.
  return error == 0 && !target.stream ? ZIP_EWRITE : error;
}

int Unpack(const util::Path& archive, const util::Path& folder, std::stop_token stop) {
  std::ignore = util::CreateDirectories(folder);  // unzipping reports it
  // The library calls this after an entry is written, and a negative value ends the unpacking. A
  // stop therefore takes effect between entries.
  const auto go_on = [](const char*, void* stop_pointer) {
    return static_cast<std::stop_token*>(stop_pointer)->stop_requested() ? -1 : 0;
  };
  return zip_extract(archive.ToString().c_str(), folder.ToString().c_str(), go_on, &stop);
}

constexpr const char* kNoPack = "it is no material pack";
constexpr const char* kNotWritten = "the disk is full or write-protected";

const char* Describe(int zip_error) {
  // All errors but these two are put down to the source, also that it couldn't be opened.
  return zip_error == ZIP_EWRITE ? kNotWritten : zip_error == ZIP_ETOOLARGE ? "it is too large" : kNoPack;
}

// Holds what the sources of one import share: the ids known so far, the result and the stop token.
// A pack accepted from one source is thereby a duplicate in the next.
class Import {
 public:
  Import(ImportedPacks& result, std::stop_token stop) : result_(result), stop_(std::move(stop)) {
    for (const util::Path& archive : FindArchives(config::AppGlobals::GetUserAssetDir())) {
      // A stop leaves the ids incomplete. Nothing is imported on that basis, since ImportUserPacks
      // checks the same token before each source.
      if (stop_.stop_requested()) return;
      if (const auto pack = MaterialPackAsset::Open(archive, unpack_root_)) known_ids_.insert(pack->GetId());
    }
  }

  // `report` hears what part of it is done.
  void Add(const util::Path& source, const std::function<void(float done)>& report) {
    int error = 0;
    const Zip archive(zip_openwitherror(source.ToString().c_str(), 0, 'r', &error));
    if (!archive) return Refuse(source, Describe(error));
    const std::vector<std::size_t> exported = FindExportedPacks(archive.get());
    if (exported.empty()) return AddPack(source);

    // One after the other: there may be no room to unpack them all.
    for (std::size_t i = 0; i < exported.size() && !stop_.stop_requested(); ++i) {
      // Reported before the pack is handled: four packs give 0, 0.25, 0.5 and 0.75.
      report(static_cast<float>(i) / static_cast<float>(exported.size()));
      // AddExportedPack works on the entry that is open, so it has to run between opening and
      // closing.
      zip_entry_openbyindex(archive.get(), exported[i]);
      AddExportedPack(archive.get());
      zip_entry_close(archive.get());
    }
  }

 private:
  void AddExportedPack(zip_t* archive) {
    // Has to last until AddPack returns, which unpacks and copies the archive lying in it.
    const ScratchPath folder(unpack_root_, ".unpack");
    std::ignore = util::CreateDirectories(folder.Get());  // writing reports it
    // The file keeps the name of its entry, because AddPack derives the name in the library from
    // its stem.
    const util::Path pack = folder.Get() / zip_entry_name(archive);
    if (const int error = ExtractEntry(archive, pack, stop_)) return Refuse(pack, Describe(error));
    AddPack(pack);
  }

  void AddPack(const util::Path& source) {
    // The pack is judged by this unpacked copy. The user's folder isn't written to until the
    // definition is read and the id is found to be new.
    const ScratchPath unpacked(unpack_root_, ".unpack");
    if (const int error = Unpack(source, unpacked.Get(), stop_)) return Refuse(source, Describe(error));
    const std::optional<PackDefinition> definition = ReadPackDefinition(unpacked.Get() / kPackDefinitionFile);
    if (!definition) return Refuse(source, kNoPack);
    const MaterialPackDescriptor& descriptor = definition->descriptor;
    if (known_ids_.contains(descriptor.id)) {
      return Refuse(source, fmt::format("the library has '{}' already", descriptor.material_name));
    }

    const util::Path destination = ChooseArchive(source.GetStem().ToString(), descriptor.id);
    if (!CopyToNewFile(source, destination)) {
      spdlog::warn("Failed to copy from {} to {}", source, destination);
      // The copy doesn't say why it failed. A destination that exists means the name is taken,
      // otherwise the disk gets the blame.
      return Refuse(source, destination.Exists() ? "the library has one of that name" : kNotWritten);
    }
    if (auto pack = MaterialPackAsset::CreateFromUnpacked(destination, unpacked.Get(), unpack_root_)) {
      // The id is noted once there is an asset, so a pack that failed doesn't block a later source
      // with the same id.
      known_ids_.insert(pack->GetId());
      result_.packs.push_back(std::move(pack));
      return;
    }
    // What the library doesn't list, the user could never delete there.
    if (!util::DeleteFile(destination)) spdlog::warn("Could not delete {}", destination);
    Refuse(source, kNoPack);
  }

  // The archive's name is also that of its unpacked folder. Scenes may use the images there of a pack that was deleted,
  // so only the same one may replace it.
  util::Path ChooseArchive(const std::string& stem, const std::string& id) const {
    // Under any other extension it would be gone after the next reload.
    const auto get_archive = [](const std::string& name) {
      return config::AppGlobals::GetUserAssetDir() / (name + kPackExtension);
    };
    std::string name = stem;
    // A stem that is taken comes back unchanged, and CopyToNewFile then refuses it. Numbers are
    // for clashes with unpacked folders, not for a second archive of the same name.
    if (!IsPlainName(stem) || get_archive(stem).Exists()) return get_archive(stem);
    // If there is no rock.zip but the unpacked folder rock is another pack's, rock_2 is tried,
    // then rock_3. A folder with the same id is accepted, so a pack that was deleted and comes
    // back gets its old folder.
    for (int number = 2; get_archive(name).Exists() || BelongsToAnotherPack(unpack_root_ / name, id); ++number) {
      name = fmt::format("{}_{}", stem, number);
    }
    return get_archive(name);
  }

  void Refuse(const util::Path& source, const std::string& reason) {
    // The log gets the whole path, the user's message just the file name.
    spdlog::error("Failed to create material pack asset from {}: {}", source, reason);
    result_.errors.push_back(fmt::format("Failed to import '{}': {}.", source.GetFileName(), reason));
  }

  const util::Path unpack_root_ = CreateUnpackRoot();
  // Ids of the archives that could be opened at the start, and of the packs added since.
  std::set<std::string> known_ids_;
  // Belongs to ImportUserPacks, where it is declared before the import and so outlives it.
  ImportedPacks& result_;
  const std::stop_token stop_;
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
    // After a stop, the packs read so far are returned.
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

ImportedPacks ImportUserPacks(const std::vector<util::Path>& sources, std::stop_token stop,
                              const std::function<void(float done)>& report) {
  ImportedPacks result;
  // This already opens the archives of the library, before the first source is looked at.
  Import running(result, stop);
  const auto count = static_cast<float>(sources.size());
  for (std::size_t i = 0; i < sources.size() && !stop.stop_requested(); ++i) {
    // The sources have equal shares: with four of them, the second one half done gives (1 + 0.5) /
    // 4 = 0.375. Without sources nothing is reported, so there is no division by zero.
    running.Add(sources[i], [&](float done) { report((static_cast<float>(i) + done) / count); });
  }
  return result;
}

void DeleteUserPacks(const std::set<std::string>& ids) {
  const util::Path unpack_root = CreateUnpackRoot();
  for (const util::Path& archive : FindArchives(config::AppGlobals::GetUserAssetDir())) {
    // A file name doesn't tell the id for certain, so each archive is opened to learn it.
    const auto pack = MaterialPackAsset::Open(archive, unpack_root);
    if (pack && ids.contains(pack->GetId())) pack->DeleteFromDisk();
  }
}

}  // namespace asslib
