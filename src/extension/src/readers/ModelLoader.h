#pragma once

#include <string>

#include "SketchUpAPI/sketchup.h"
#include "util/Path.h"

namespace su {

class SketchUpSystem;

// Reads a whole model, with nothing open for editing, and sends it. What is hidden or unused is sent too.
class SketchUpModelLoader {
 public:
  explicit SketchUpModelLoader(SketchUpSystem& system) : system_(system) {}

  // `document` is the scene document that is stored with the model, or empty.
  void LoadModel(SUModelRef model, const util::Path& path, const std::string& document);

 private:
  SketchUpSystem& system_;
};

}  // namespace su
