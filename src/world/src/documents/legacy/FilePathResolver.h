#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "documents/LegacyDeserialize.h"
#include "scenegraph/SceneGraphDeserializer.h"
#include "util/Path.h"

namespace world {

// Finds the images of an old document, relative ones below a folder.
class FilePathResolver final : public scenegraph::IFileResolver {
 public:
  FilePathResolver(util::Path folder, ImageScope scope) : folder_(std::move(folder)), scope_(scope) {}

  // Nothing for a file that is no image. Its pixels are read later, with those of the others.
  std::optional<ResolvedFile> Resolve(const util::Path& path,
                                      const std::shared_ptr<imaging::AggregateImageCache>& cache) override;

  // What may be opened for a path of the document. Every path passes here first, also one that was not resolved.
  util::Path Confine(util::Path path) const;

 private:
  util::Path folder_;
  ImageScope scope_;
};

}  // namespace world
