#pragma once

#include <memory>

#include "util/Path.h"
#include "world/systems/ISystem.h"

namespace mcp {

class McpHttpServer;
class McpProtocol;
class ToolCallQueue;
class ToolRegistry;

struct McpSystemOptions {
  int base_port = 47390;  // the first one to try; below 1 the operating system chooses
  int port_count = 10;
  util::Path discovery_directory;  // empty for the usual one
};

// The door for AI agents: a Model Context Protocol server on the loopback interface, whose tools run inside the frames.
// It publishes world::AgentActivity, and the user can shut the door at any time.
class McpSystem final : public ISystem {
 public:
  explicit McpSystem(McpSystemOptions options = {});
  ~McpSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override { Shutdown(); }

  // Answers all waiting calls and stops serving. May be called more than once.
  void Shutdown();

 private:
  McpSystemOptions options_;
  std::unique_ptr<ToolRegistry> registry_;
  std::unique_ptr<McpProtocol> protocol_;
  std::unique_ptr<ToolCallQueue> queue_;
  std::unique_ptr<McpHttpServer> server_;  // null while nothing is served
};

}  // namespace mcp
