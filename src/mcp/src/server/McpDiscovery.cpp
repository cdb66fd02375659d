#include "server/McpDiscovery.h"

#include <signal.h>
#include <spdlog/spdlog.h>

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include <stdexcept>

#include "config/AppGlobals.h"
#include "util/Files.h"

namespace mcp {
namespace {

// A process of another user runs too, though it may not be signalled.
bool IsProcessRunning(int pid) { return pid >= 1 && (kill(pid, 0) == 0 || errno == EPERM); }

bool IsStale(const util::Path& file) {
  if (file.GetExtension() != ".json") return false;
  try {
    return !IsProcessRunning(std::stoi(file.GetStem().ToString()));
  } catch (const std::logic_error&) {
    return false;  // no number, so not one of ours
  }
}

// Readers take every .json file for an instance, so the unfinished file has another extension.
bool WriteAtomically(const util::Path& path, const std::string& text) {
  const std::string temporary = path.ToString() + ".tmp";
  std::ofstream file(temporary, std::ios::binary);
  file << text;
  file.close();
  if (!file) return false;

  std::error_code error;
  std::filesystem::rename(temporary, path, error);
  return !error;
}

}  // namespace

util::Path McpDiscovery::GetDefaultDirectory() { return config::AppGlobals::GetAppDataFolder() / "mcp"; }

void McpDiscovery::WriteInstance(const McpInstance& instance) const {
  std::ignore = util::CreateDirectories(instances_);  // writing reports it
  RemoveStaleInstances();

  const util::Path path = GetInstancePath(instance.pid);
  const nlohmann::json content = {
      {"host", instance.host}, {"pid", instance.pid}, {"url", instance.url}, {"version", instance.version}};
  if (!WriteAtomically(path, content.dump(2))) spdlog::error("Failed to write the MCP instance file {}", path);
}

void McpDiscovery::RemoveInstance(int pid) const {
  std::error_code ignored;
  std::filesystem::remove(GetInstancePath(pid), ignored);
}

util::Path McpDiscovery::GetInstancePath(int pid) const { return instances_ / fmt::format("{}.json", pid); }

void McpDiscovery::RemoveStaleInstances() const {
  for (const util::Path& file : util::FindFiles(instances_, "", false)) {
    std::error_code ignored;
    if (IsStale(file)) std::filesystem::remove(file, ignored);
  }
}

}  // namespace mcp
