/*
 * Parses the whole file before anything of the model enters the world. The parsed model then
 * becomes messages to a system that lives for this one call, and a single update of that system
 * turns them into scene content. The last steps adjust the result: unwanted settings are cleared,
 * the camera is fitted to its picture, and the user is told of a missing sun. They read what the
 * update stored in the world, so they can't come before it.
 */
#include "skp/SketchUpImporter.h"

#include <spdlog/spdlog.h>

#include "config/AppGlobals.h"
#include "logging/Log.h"
#include "openskp/SkpFile.h"
#include "openskp/SkpParseError.h"
#include "skp/OpenSkpModelLoader.h"
#include "world/Find.h"
#include "world/SceneSettings.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/images/ImageCache.h"
#include "world/scene/VerticalFov.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpView.h"
#include "world/sketchup/UnplacedSun.h"

namespace importer {
namespace {

// The placements refer to instances by their address in the model, so the two are kept together,
// and the model has to stay as it is while the placements are in use.
struct CheckedModel {
  openskp::SkpModel model;
  openskp::Placements placements;
};

// What the user reads. The log has the whole of it.
std::string Explain(const std::exception& error, openskp::Bytes file) {
  // Still empty when the read itself threw. There is no header to judge by then, so the error's
  // own text is shown.
  if (file.empty()) return error.what();
  if (!openskp::has_skp_header(file)) return "this is not a SketchUp file";
  const auto* parse_error = dynamic_cast<const openskp::SkpParseError*>(&error);
  if (parse_error && parse_error->context().stage == openskp::ParseStage::kBuildScene) {
    // Keeps what stands before the first separator: "a | b" becomes "a". Without one, find gives
    // npos and substr keeps the whole text.
    const std::string text = error.what();
    return text.substr(0, text.find(" | "));
  }
  return fmt::format("the file is damaged, or holds something that can't be read yet (its version is {})",
                     openskp::read_version_string(file));
}

// Null, after the cause is reported, for a file that is refused.
std::unique_ptr<CheckedModel> ReadModel(const util::Path& path, world::World& world) {
  // Declared outside the try block, so that the handler can still look at the header when the
  // parser throws after a good read.
  openskp::ByteBuffer bytes;
  try {
    bytes = openskp::read_skp_file(path);
    auto result = std::make_unique<CheckedModel>(CheckedModel{openskp::parse_skp_model(bytes)});
    result->placements = openskp::count_placements(result->model.root, result->model.definitions);
    return result;
  } catch (const std::exception& error) {
    std::string cause = openskp::describe_error(error);
    if (openskp::has_skp_header(bytes)) cause += fmt::format(" (file version {})", openskp::read_version_string(bytes));
    Log::FileOnly()->error("Failed to load model from file '{}': {}", path, cause);
    ReportFailure(path, Explain(error, bytes), world);
    return nullptr;
  }
}

void WarnOfMissingEntities(const openskp::SkpModel& model, const util::Path& path, world::World& world) {
  for (const openskp::IncompleteList& list : model.incomplete_lists) {
    const std::string message = fmt::format(
        "'{}' is incomplete: {} of {} entities of {} were read: {}", path.GetFileName(), list.read, list.count,
        list.definition ? fmt::format("component '{}'", *list.definition) : "the model", list.cause);
    spdlog::warn("{}", message);
    // Compares addresses to find the first list: three incomplete lists give three warnings in the
    // log, but one notification.
    if (&list == &model.incomplete_lists.front()) {
      world::DisplayNotification(world, {.severity = world::NotificationSeverity::kWarning, .message = message});
    }
  }
}

// A model without a stored scene brings its view and the settings that files of other formats bring. The others would
// take the place of the user's.
void DropDefaultEffects(world::World& world) {
  if (!world.ctx().get<world::SketchUpModel>().json.empty()) return;
  world::World usual;
  CreateSceneDefaults(usual);
  // The scratch world is the measure: a kind of settings that has no entity there is cleared here.
  // The camera is spared in any case.
  world::ForEachKindOfSettings([&]<class Settings>(std::type_identity<Settings>) {
    const bool is_view = std::is_same_v<Settings, world::Camera>;
    if (!is_view && usual.view<Settings>().empty()) world.clear<Settings>();
  });
}

// A stored scene may bring the size of the picture without a view for it.
void FitView(world::World& world) {
  const world::Entity entity = *world::FindNewestEntity<world::Camera>(world);
  entity.Emplace<world::VerticalFov>();
  const auto& view = world.ctx().get<world::SketchUpView>();
  const auto& camera = entity.Get<world::Camera>();
  // The view is applied to a copy. If that changes nothing, the camera already is the one of the
  // view, and its vertical field of view is kept for that viewport. Otherwise the viewport size
  // doesn't belong to this camera.
  world::Camera of_file = camera;
  world::ApplySketchUpView(of_file, view);
  const cgmath::Size<float> viewport{view.viewport_width, view.viewport_height};
  if (camera == of_file) world::KeepVerticalFov(entity, {int(viewport.width), int(viewport.height)});
}

void WarnOfMissingSun(world::World& world) {
  if (!world.ctx().contains<world::UnplacedSketchUpSun>()) return;
  world::DisplayNotification(
      world,
      {.severity = world::NotificationSeverity::kWarning,
       .message = "The sun is missing: SketchUp's own sun lights this scene, and only SketchUp can place it. The "
                  "environment \"Sky\" has a sun that you can set."});
}

}  // namespace

bool SketchUpImporter::LoadFromFile(const util::Path& path, world::World& world) const {
  spdlog::info("Loading scene '{}' with OpenSKP.", path);
  auto file = ReadModel(path, world);
  if (!file) return false;
  WarnOfMissingEntities(file->model, path, world);

  if (!world::HasImageCache(world)) world::SetImageCache(world, image_cache_);
  // Synchronous, because the single update below is followed at once by code that reads its
  // result.
  su::SketchUpSystem system(/*async_deserialize=*/false, config::AppGlobals::GetAssetCacheDir());
  system.OnInit(world);
  OpenSkpModelLoader(system, file->model, file->placements).LoadModel(path);
  file.reset();  // the messages hold all that is needed, and the world takes as much again
  system.OnUpdate(world);
  DropDefaultEffects(world);
  FitView(world);
  WarnOfMissingSun(world);
  system.OnDestroy(world);
  return true;
}

}  // namespace importer
