#include "pbrt/PbrtImporter.h"

#include "imaging/ImageLoader.h"
#include "pbrt/GeometryEntityBuilder.h"
#include "pbrt/ViewBuilders.h"

namespace importer {

bool PbrtImporter::LoadFromFile(const util::Path& path, world::World& world) const try {
  const auto scene = pbrt::importPBRT(path.ToString());
  const util::Path folder = path.GetParent();
  const imaging::ImageLoader loader(image_cache_);
  pbrtimporter::CreateCamera(*scene, world);
  pbrtimporter::CreateEnvironment(*scene, folder, loader, world);
  pbrtimporter::CreateRenderMethod(*scene, world);
  pbrtimporter::GeometryEntityBuilder(*scene, folder, loader, world).Build();
  return true;
} catch (const std::exception& error) {
  return ReportFailure(path, error.what(), world);
}

}  // namespace importer
