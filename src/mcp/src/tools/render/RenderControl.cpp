/*
 * Queues start, pause and resume requests for the engine and answers with the render status.
 * ControlRender checks the action against the current state, prepares the outcome and only then
 * puts the request into the world context. The answer comes from ReportStatus in each case:
 * directly, after a few polls, or when a wait for samples is over.
 */
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/render/RenderStatus.h"
#include "tools/render/WaitForSamples.h"
#include "world/World.h"
#include "world/rendering/RenderRequests.h"

namespace mcp {
namespace {

ToolResult ReportStatus(world::World& world) { return ToolResult::Json(GetRenderStatus(world)); }

// The engine takes a request later in the frame of the call, and has told of its effect two frames after.
ToolContinuation ReportStatusAfterRequest() {
  // The counter lives in the mutable lambda, so each call counts its own polls. The first two
  // return nothing and the third reads the status.
  return [polls = 0](world::World& world, ToolProgress&) mutable -> std::optional<ToolResult> {
    if (++polls < 3) return std::nullopt;
    return ReportStatus(world);
  };
}

ToolOutcome ControlRender(world::World& world, const json& arguments) {
  const std::string action = arguments["action"];
  const world::RenderState state = GetRenderState(world);
  // The message appends a d to the action, so pause reads as "only a rendering render can be
  // paused". An action added here has to form its participle the same way.
  const auto require = [&](world::RenderState needed, std::string_view adjective) {
    if (state != needed) Fail("The render is {}, only a {} render can be {}d.", ToString(state), adjective, action);
  };
  // start and status carry no condition and pass in whatever state the render is.
  if (action == "resume") require(world::RenderState::kPaused, "paused");
  if (action == "pause") require(world::RenderState::kRendering, "rendering");

  // Before the request, since the wait may still refuse the call.
  const bool only_requests = action != "status" && !arguments.contains("wait_for_samples");
  // A status call goes through WaitForSamples too, which calls ReportStatus right here when there
  // is no wait_for_samples. Otherwise the answer is a continuation for later frames.
  ToolOutcome outcome = only_requests ? ReportStatusAfterRequest() : WaitForSamples(world, arguments, ReportStatus);

  // A continuation made above can't be polled before this function returns, so the request is in
  // the world by its first poll. For status none of the three lines applies.
  if (action == "start") world.ctx().emplace<world::StartRenderingRequest>();
  if (action == "pause") world.ctx().emplace<world::PauseRenderingRequest>();
  if (action == "resume") world.ctx().emplace<world::ResumeRenderingRequest>();
  return outcome;
}

}  // namespace

Tool MakeRenderControlTool() {
  const json properties = {
      {"action", MakeEnumSchema({"start", "pause", "resume", "status"}, "What to do. 'status' changes nothing.")}};
  return {
      .name = "render_control",
      .title = "Control Render",
      .description =
          "Starts, pauses or resumes the render, or returns its status: the state (Idle, Pre-processing, Rendering, "
          "Paused, Finished or Failed), the samples per pixel so far and the target. Only a rendering render can be "
          "paused and only a paused one resumed. showing_current_scene is false right after a change, while the "
          "samples are still those of the render before it. With wait_for_samples it returns once the render of the "
          "current scene has that many samples. The render restarts by itself when the scene changes, so there is no "
          "need to start it again after a change.",
      .input_schema = MakeObjectSchema(WithWaitProperties(properties), {{"required", {"action"}}}),
      .progress_label = "controlling the render",
      .handler = ControlRender,
  };
}

}  // namespace mcp
