#pragma once

#include "openskp/Placements.h"
#include "openskp/SkpModel.h"
#include "world/sketchup/SketchUpView.h"

namespace importer {

// The view that the model was saved with, or that of its first scene, or else one that shows all of it.
world::SketchUpView ChooseView(const openskp::SkpModel& model, const openskp::Placements& placements);

}  // namespace importer
