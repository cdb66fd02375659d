#pragma once

#include <string>
#include <utility>

#include "util/Path.h"

namespace mcp {

struct McpInstance {
  int pid = 0;
  std::string url;
  std::string host;  // "SketchUp" or "Standalone"
  std::string version;
};

// How agents find the running renderers: each process keeps a file instances/PID.json in a folder that all share.
class McpDiscovery {
 public:
  explicit McpDiscovery(util::Path directory) : instances_(std::move(directory) / "instances") {}

  static util::Path GetDefaultDirectory();

  // Also removes the files of processes that are gone. Failures are logged.
  void WriteInstance(const McpInstance& instance) const;
  void RemoveInstance(int pid) const;

 private:
  util::Path GetInstancePath(int pid) const;
  void RemoveStaleInstances() const;

  util::Path instances_;
};

}  // namespace mcp
