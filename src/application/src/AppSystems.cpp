/*
 * Builds the systems of a run, connects them and ends them. The constructor puts what they share
 * into the world, has Register hand each system to the runner with its id and dependencies, and
 * then initialises them through the runner. Which systems take part, and how path tracing and the
 * denoiser are set up, follows from the host type and the options. The interface, the SketchUp
 * system and the MCP system stay members here and are only lent to the runner, so that they can be
 * reached directly.
 */
#include "AppSystems.h"

#include <algorithm>
#include <utility>

#include "AppSettingsSystem.h"
#include "SystemIds.h"
#include "animation/AnimationSystem.h"
#include "apisketchup/SketchUpSystem.h"
#include "assetlibrary/AssetLibrarySystem.h"
#include "camera/ViewportCameraSystem.h"
#include "command_line/CommandLineOverrideSystem.h"
#include "command_line/CommandLineRenderSystem.h"
#include "config/AppGlobals.h"
#include "denoise/DenoiseSystem.h"
#include "gui/ImageLoadingSystem.h"
#include "gui/LightOverlaySystem.h"
#include "gui/ThumbCreationSystem.h"
#include "imaging/ImageCache.h"
#include "importers/ImportSystem.h"
#include "logging/Check.h"
#include "materialpreview/IesLightPreviewSystem.h"
#include "materialpreview/MaterialPreviewSystem.h"
#include "materialpreview/MaterialSaveSystem.h"
#include "pathtracing/PathTracingSystem.h"
#include "postprocessing/AutoExposureSystem.h"
#include "postprocessing/BloomAndGlareSystem.h"
#include "postprocessing/PathTraceResultUploadSystem.h"
#include "postprocessing/RenderResultSaveSystem.h"
#include "postprocessing/ToneMapSystem.h"
#include "scatter/ScatterSystem.h"
#include "telemetry/AnalyticsSystem.h"
#include "world/Dirty.h"
#include "world/World.h"
#include "world/images/ImageCache.h"
#include "world/systems/TaskSystem.h"

namespace application {

AppSystems::AppSystems(world::World& world, const config::HostAppDescriptor& host, const util::Path& installation_dir,
                       const CommandLineOptions& options)
    : world_(world),
      image_cache_(imaging::AggregateImageCache::MakeCache()),
      gui_(options.hidden_window, options.offscreen_size, options.ui_capture),
      sketchup_(std::make_shared<su::SketchUpSystem>(true, config::AppGlobals::GetSketchUpAssetDir())) {
  // The image cache and the host descriptor go into the world before any system is made or
  // initialised, so that they are there from the first OnInit on.
  world::SetImageCache(world, image_cache_);
  world.ctx().emplace<config::HostAppDescriptor>(host);
  Register(host, installation_dir, options);
  try {
    runner_.OnInit(world);
    // The dependencies alone would allow several orders, so a line that is added or moved in
    // Register can change the result. An order such as 0, 1, 3, 2 fails here, at the start of the
    // run, and not as a subtle fault within a frame.
    CHECK(std::ranges::is_sorted(runner_.TopologicalSort()),
          "The lines of AppSystems::Register must let the systems run in the order of their ids.");
  } catch (...) {
    // The destructor doesn't run for an object whose constructor throws, so the systems have to be
    // ended here.
    runner_.OnDestroy(world);
    throw;
  }
}

AppSystems::~AppSystems() {
  // Agents hear of the end first: the renderer and the denoiser may need longer than an interrupted program is given.
  mcp_.Shutdown();
  // gui_, sketchup_ and mcp_ are declared after runner_ and thus released before it, so the runner
  // has to be done with them by the end of this body.
  runner_.OnDestroy(world_);
}

void AppSystems::Register(const config::HostAppDescriptor& host, const util::Path& installation_dir,
                          const CommandLineOptions& options) {
  using namespace system_id;
  using Ids = std::vector<SystemId>;

  // Gives the system to the runner for good, whereas AddReference leaves the ownership with this
  // object.
  const auto add = [this]<class System>(SystemId id, std::unique_ptr<System> system, const Ids& dependencies) {
    runner_.AddSystem(id, std::move(system), dependencies);
  };

  const bool has_host = host.GetType() == config::HostAppDescriptor::Type::kSketchUp;
  // Any one of the three options means that nobody works with a window.
  const bool has_viewer = !options.hidden_window && !options.offscreen_size && !options.ui_capture;
  // mcp_ exists as a member in each run, but takes part only with a viewer and when it isn't
  // disabled.
  const bool has_mcp = has_viewer && !options.disable_mcp;

  add(kTasks, std::make_unique<world::TaskSystem>(4), {});
  add(kAppSettings, std::make_unique<AppSettingsSystem>(), {kTasks});
  // Names kPathTracing, whose line comes much further down: a dependency may be given before its
  // system is added. Analytics thereby runs right after path tracing, as 16 after 15.
  add(kAnalytics, std::make_unique<AnalyticsSystem>(nullptr, std::chrono::steady_clock::now, IsInternalMachine()),
      {kAppSettings, kPathTracing});
  runner_.AddReference(kGui, {kAppSettings}, gui_);
  add(kImageLoading, std::make_unique<gui::ImageLoadingSystem>(), {kGui});
  add(kThumbCreation, std::make_unique<gui::ThumbCreationSystem>(), {kImageLoading});
  add(kAssetLibrary, std::make_unique<asslib::AssetLibrarySystem>(!options.hidden_window), {kThumbCreation});
  add(kImport, std::make_unique<importer::ImportSystem>(), {kAssetLibrary});
  add(kCommandLineOverride, std::make_unique<CommandLineOverrideSystem>(options), {kImport});
  add(kCommandLineRender, std::make_unique<CommandLineRenderSystem>(options.render_output, options.exit_after_render),
      {kCommandLineOverride});
  if (has_host) runner_.AddReference(kSketchUp, {kImport}, *sketchup_);
  // Without the host there is no kSketchUp to depend on, so the chain continues from kImport,
  // which kSketchUp itself would wait for.
  add(kMaterialPreview, std::make_unique<materialpreview::MaterialPreviewSystem>(), {has_host ? kSketchUp : kImport});
  add(kIesLightPreview, std::make_unique<materialpreview::IesLightPreviewSystem>(), {kMaterialPreview});
  // Waits for no other system, so only the place of this line puts it at 12, between the IES
  // preview and MCP. Path tracing names it as a dependency and so comes later.
  add(kAnimation, std::make_unique<AnimationSystem>(), {});
  if (has_mcp) runner_.AddReference(kMcp, {kGui, kImport}, mcp_);
  add(kScatter, std::make_unique<scatter::ScatterSystem>(), {kMaterialPreview, kGui});

  Ids path_tracing_dependencies{kIesLightPreview, kAnimation, kCommandLineRender, kScatter};
  // Added under the same condition as the system itself, so that path tracing never depends on an
  // id that isn't registered.
  if (has_mcp) path_tracing_dependencies.push_back(kMcp);
  add(kPathTracing,
      std::make_unique<engine::PathTracingSystem>(
          engine::PathTracingSystemOptions{.resources_dir = installation_dir, .interactive = has_viewer}),
      path_tracing_dependencies);

  // Without a viewer only the finished picture counts: no number of samples before that is worth a pass.
  constexpr std::uint32_t kNever = 1u << 30;
  add(kDenoise,
      std::make_unique<denoise::DenoiseSystem>(
          denoise::DenoisePolicy{.interval = 1000, .min_sample_step = has_viewer ? 16 : kNever}),
      {kPathTracing});
  add(kPathTraceResultUpload, std::make_unique<postprocessing::PathTraceResultUploadSystem>(), {kDenoise});
  add(kAutoExposure, std::make_unique<postprocessing::AutoExposureSystem>(), {kPathTraceResultUpload});
  add(kBloomAndGlare, std::make_unique<postprocessing::BloomAndGlareSystem>(), {kPathTraceResultUpload, kAutoExposure});
  add(kToneMap, std::make_unique<postprocessing::ToneMapSystem>(), {kBloomAndGlare, kAutoExposure});
  // Its only dependency has id 8, yet it has to run as 23, after tone mapping. That rests on this
  // line standing below the one of kToneMap.
  add(kRenderResultSave, std::make_unique<postprocessing::RenderResultSaveSystem>(), {kCommandLineRender});
  add(kClearDirtyFlags, std::make_unique<world::ClearDirtyFlagsSystem>(), {kRenderResultSave});
  add(kMaterialSave, std::make_unique<materialpreview::MaterialSaveSystem>(), {kClearDirtyFlags});
  add(kViewportCamera, std::make_unique<camera::ViewportCameraSystem>(), {kGui, kToneMap});
  add(kLightOverlay, std::make_unique<gui::LightOverlaySystem>(), {kViewportCamera});
}

}  // namespace application
