#pragma once

#include <string>
#include <vector>

// The functions of the Ruby module. Like all that the host calls, they run on its main thread.
namespace api {

class SuModelManager;

// Starts the log and makes the manager, once in a process: every later call returns false.
bool InitAPI(std::string host_name, std::string host_version, bool log_debug, const std::string& install_dir);
// Stops the renderer and the log for good.
void ShutdownAPI();
// Null before InitAPI and after ShutdownAPI.
SuModelManager* GetSuModelManager();

// Packs each file under the name at the same place in `names`. Files that don't exist are left out.
bool CreateZipArchive(const std::string& archive_path, const std::vector<std::string>& files,
                      const std::vector<std::string>& names);

}  // namespace api
