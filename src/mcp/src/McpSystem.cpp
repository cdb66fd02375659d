/*
 * Builds the agent server when the world starts, runs its waiting tool calls once per update and
 * takes it down at the end. Calls arrive on the server's threads and wait in the queue until
 * OnUpdate processes them with the world at hand. The user's stop and allow requests are picked up
 * there too, and the outcome is published in world::AgentActivity. While server_ is null, OnUpdate
 * and Shutdown do nothing.
 */
#include "mcp/McpSystem.h"

#include <spdlog/spdlog.h>
#include <unistd.h>

#include <utility>

#include "config/AppGlobals.h"
#include "config/HostAppDescriptor.h"
#include "server/McpDiscovery.h"
#include "server/McpHttpServer.h"
#include "server/McpProtocol.h"
#include "server/ToolCallQueue.h"
#include "tools/ToolSet.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/app/AgentActivity.h"

namespace mcp {

McpSystem::McpSystem(McpSystemOptions options) : options_(std::move(options)) {
  if (options_.discovery_directory.IsEmpty()) options_.discovery_directory = McpDiscovery::GetDefaultDirectory();
}

McpSystem::~McpSystem() { Shutdown(); }

void McpSystem::OnInit(world::World& world) {
  auto& activity = world.ctx().emplace<world::AgentActivity>();
  const std::string version = config::AppGlobals::GetVersionString();

  registry_ = std::make_unique<ToolRegistry>(CreateLumentideTools());
  protocol_ =
      std::make_unique<McpProtocol>(*registry_, ServerInfo{"lumentide", "Lumentide", version, GetServerInstructions()});
  queue_ = std::make_unique<ToolCallQueue>(*registry_);
  // The server keeps references to the protocol and the queue, so both must exist before it.
  server_ = std::make_unique<McpHttpServer>(McpHttpServerOptions{"127.0.0.1", options_.base_port, options_.port_count},
                                            *protocol_, *queue_);
  // Without a port there is no URL and no instance file, and later updates return before they take
  // a stop or allow request.
  if (!server_->Start()) return server_.reset();

  const auto* host = world.ctx().find<config::HostAppDescriptor>();
  const bool in_sketchup = host && host->GetType() == config::HostAppDescriptor::Type::kSketchUp;
  activity.url = server_->GetUrl();
  McpDiscovery(options_.discovery_directory)
      .WriteInstance({getpid(), activity.url, in_sketchup ? "SketchUp" : "Standalone", version});
}

void McpSystem::OnUpdate(world::World& world) {
  if (!server_) return;
  auto& activity = world.ctx().get<world::AgentActivity>();

  if (world::TakeRequest<world::StopAgentAccessRequest>(world)) {
    spdlog::info("The user stopped agent access");
    server_->SetAccessStopped(true);
    // It stays closed, since a call that has just passed the server may still be on its way in.
    queue_->Close("The user stopped agent access in Lumentide.");
    activity.access_stopped = true;
  }
  if (world::TakeRequest<world::AllowAgentAccessRequest>(world)) {
    spdlog::info("The user allowed agent access");
    // The reverse of the order above: the queue opens first, so that a request the server lets in
    // doesn't meet a closed one.
    queue_->Reopen();
    server_->SetAccessStopped(false);
    activity.access_stopped = false;
    activity.awaiting_return = true;
  }

  queue_->Process(world);
  activity.sessions = server_->GetSessions();
  // Allowing access sets this flag, and the first session seen as connected clears it.
  if (!activity.sessions.empty()) activity.awaiting_return = false;
}

void McpSystem::Shutdown() {
  if (!server_) return;

  // The server's end waits for its threads, so these get their answers first.
  queue_->Close("Lumentide is closing.");
  McpDiscovery(options_.discovery_directory).RemoveInstance(getpid());
  server_.reset();
}

}  // namespace mcp
