#include "pbrt/PbrtImporter.h"

#include <spdlog/spdlog.h>

#include <iostream>
#include <set>
#include <sstream>
#include <string>

#include "imaging/ImageLoader.h"
#include "pbrt/GeometryEntityBuilder.h"
#include "pbrt/ViewBuilders.h"

namespace importer {
namespace {

// The parser tells standard output what it passes over. That is for results, such as a printed scene, so the lines go
// to the log.
class OutputToLog {
 public:
  OutputToLog() : output_(std::cout.rdbuf(text_.rdbuf())) {}
  ~OutputToLog() {
    std::cout.rdbuf(output_);
    std::set<std::string> told;  // a scene may have the same thing a thousand times
    for (std::string line; std::getline(text_, line);) {
      if (told.insert(line).second) spdlog::warn("{}", line);
    }
  }
  OutputToLog(const OutputToLog&) = delete;
  OutputToLog& operator=(const OutputToLog&) = delete;

 private:
  std::stringstream text_;
  std::streambuf* output_;
};

std::shared_ptr<pbrt::Scene> ReadScene(const util::Path& path) {
  const OutputToLog log;
  return pbrt::importPBRT(path.ToString());
}

}  // namespace

bool PbrtImporter::LoadFromFile(const util::Path& path, world::World& world) const try {
  const auto scene = ReadScene(path);
  const util::Path folder = path.GetParent();
  const imaging::ImageLoader loader(image_cache_);
  pbrtimporter::CreateCamera(*scene, world);
  pbrtimporter::CreateEnvironment(*scene, folder, loader, world);
  pbrtimporter::CreateRenderMethod(*scene, world);
  pbrtimporter::GeometryEntityBuilder(*scene, folder, loader, world).Build();
  pbrtimporter::CreateDarkness(world);
  return true;
} catch (const std::exception& error) {
  return ReportFailure(path, error.what(), world);
}

}  // namespace importer
