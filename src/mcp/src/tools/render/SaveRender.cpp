/*
 * Writes the render to a .png or .exr file without holding up the window. SaveRender checks the
 * path, WaitForSamples waits if asked to, and the extension decides between SaveExr, which takes
 * the denoise output as it is in the world, and SavePng, which downloads the render first. Both
 * end in Save, which writes on another thread and is polled until the file is done.
 */
#include <chrono>
#include <filesystem>
#include <future>
#include <memory>

#include "postprocessing/SaveRenderResult.h"
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/render/DownloadRender.h"
#include "tools/render/RenderStatus.h"
#include "tools/render/WaitForSamples.h"
#include "util/Text.h"
#include "world/World.h"
#include "world/rendering/PostProcessingResults.h"

namespace mcp {
namespace {

// A file that is still loading is reported first, as its render may yet come. Callers rely on this
// not returning: SaveExr reads the frame right after its check.
[[noreturn]] void FailWithoutRender(const world::World& world) {
  RequireLoadedFile(world);
  Fail("There is no render to save yet. Start the render with render_control first.");
}

// The window goes on meanwhile: to compress a large picture takes seconds.
ToolContinuation Save(std::function<imaging::WriteResult()> write, const util::Path& path, const json& status) {
  // The continuation captures by copy and a future can't be copied, hence the shared pointer. If
  // the last copy is dropped early, the destructor of the future blocks until the write has ended.
  const auto saving = std::make_shared<std::future<imaging::WriteResult>>(std::async(std::launch::async, write));
  return [=](world::World&, ToolProgress&) -> std::optional<ToolResult> {
    // A wait of zero seconds only asks whether the write is done, so a poll costs the frame next
    // to nothing.
    if (saving->wait_for(std::chrono::seconds(0)) != std::future_status::ready) return std::nullopt;
    // get() may be called once on a future, so the continuation must not be polled again after it
    // has answered.
    if (const imaging::WriteResult result = saving->get(); !result) {
      Fail("Failed to save the render to {} ({}).", path, result.error);
    }
    return ToolResult::Json({{"saved", path.ToString()}, {"status", status}});
  };
}

ToolOutcome SaveExr(const util::Path& path, const world::World& world) {
  const auto* frame = world.ctx().find<world::DenoiseOutput>();
  if (!frame || !frame->image) FailWithoutRender(world);
  // The task holds on to the image itself and doesn't touch the world from its thread. The status
  // is taken now too, so it describes the render that is saved and not a later one.
  return Save([path, image = frame->image] { return postprocessing::SaveRenderResultAsExr(path, image); }, path,
              GetRenderStatus(world));
}

ToolOutcome SavePng(const util::Path& path, const world::World& world) {
  if (!HasRender(world)) FailWithoutRender(world);
  return DownloadRender(world, [path](const Download& download, const json& status) {
    // The callback has returned by the time the write finishes, so the task carries its own copies
    // of path and download.
    return Save([=] { return postprocessing::SaveRenderResultAsPng(path, *download); }, path, status);
  });
}

ToolOutcome SaveRender(world::World& world, const json& arguments) {
  // All checks on the path come before the wait, so a bad path is refused at once and not after
  // the samples have been rendered.
  const util::Path path = util::ToPath(arguments["path"]);
  const std::string extension = util::GetLowerCaseExtension(path);
  if (!path.HasRootDirectory()) Fail("The path must be absolute, e.g. C:/Users/me/Pictures/render.png.");
  // For the file system a name ends at a NUL, so that any file could be replaced.
  if ((extension != ".png" && extension != ".exr") || path.ToString().find('\0') != std::string::npos) {
    Fail("The file must end in .png or .exr.");
  }
  if (!std::filesystem::is_directory(path.GetParent())) Fail("The folder {} doesn't exist.", path.GetParent());
  // Writing to a pipe waits for a reader, and the window with it.
  if (path.Exists() && !path.ExistsAsFile()) Fail("{} isn't a regular file, so it can't be replaced.", path);

  // The path is bound as the first argument, which leaves a function of the world alone, as
  // WaitForSamples expects.
  return WaitForSamples(world, arguments, std::bind_front(extension == ".exr" ? SaveExr : SavePng, path));
}

}  // namespace

Tool MakeSaveRenderTool() {
  const json properties = {
      {"path",
       MakeStringSchema("Absolute path of the file to write, ending in .png or .exr. An existing file is replaced.")}};
  return {
      .name = "save_render",
      .title = "Save Render",
      .description =
          "Saves the render to a file at its full resolution, like the Save button of the render window: a .png as the "
          "user sees it (tone mapped and post processed) or an .exr with the HDR render for compositing. Use "
          "wait_for_samples to save a finished render rather than a noisy one.",
      .input_schema = MakeObjectSchema(WithWaitProperties(properties), {{"required", {"path"}}}),
      .progress_label = "saving the render",
      .handler = SaveRender,
  };
}

}  // namespace mcp
