/*
 * Holds the single manager behind the module's functions and ties its life to that of the
 * application library. InitAPI sets up the library first and then the manager, and ShutdownAPI
 * takes them down in reverse. The process id noted at the start lets ShutdownAPI tell the host
 * from its forks. CreateZipArchive stands apart and uses none of this state.
 */
#include "extension/Api.h"

#include <spdlog/spdlog.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>
#include <utility>

#include "application/InitDll.h"
#include "extension/SuModelManager.h"
#include "logging/Check.h"
#include "util/ArchiveCreator.h"
#include "util/Path.h"

namespace api {
namespace {

std::unique_ptr<SuModelManager> manager;
pid_t host_process = 0;  // the one that initialized the API

}  // namespace

bool InitAPI(std::string host_name, std::string host_version, bool log_debug, const std::string& install_dir) {
  if (application::IsDllInitialized()) return false;

  host_process = getpid();
  application::InitDll(log_debug);
  // Must come before the names are moved into the manager.
  spdlog::info("Initialized the Lumentide SketchUp API ({} version {}) plugin_install_dir='{}' log_debug={}", host_name,
               host_version, install_dir, log_debug);

  const util::Path plugin_install_dir = util::ToPath(install_dir);
  CHECK(plugin_install_dir.ExistsAsDirectory(), "The plugin install directory '{}' doesn't exist.", plugin_install_dir);
  manager =
      std::make_unique<SuModelManager>(std::move(host_name), std::move(host_version), plugin_install_dir.ToString());
  return true;
}

void ShutdownAPI() {
  // A script's fork shares the host's window and sockets, but has none of its threads: it leaves without tidying up.
  if (host_process != 0 && host_process != getpid()) {
    // Exit handlers run in reverse order of registration, so this one ends the process, with its
    // status kept, before those registered earlier get their turn.
    on_exit([](int status, void*) { _exit(status); }, nullptr);
    return;
  }

  manager.reset();
  application::ShutdownDll();
}

// The manager stays owned here: the pointer must not be kept beyond ShutdownAPI.
SuModelManager* GetSuModelManager() { return manager.get(); }

bool CreateZipArchive(const std::string& archive_path, const std::vector<std::string>& files,
                      const std::vector<std::string>& names) {
  // The loop below reads both lists with one index.
  if (files.size() != names.size()) {
    spdlog::error("Can't create the zip archive '{}': {} files for {} names.", archive_path, files.size(),
                  names.size());
    return false;
  }

  util::ArchiveCreator archive(util::ToPath(archive_path));
  for (std::size_t i = 0; i < files.size(); ++i) archive.AddFile(util::ToPath(files[i]), util::ToPath(names[i]));
  return archive.Pack();
}

}  // namespace api
