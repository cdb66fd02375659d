/*
 * Finds a camera for the model and hands it over as a view, with eye and target in metres. A
 * stored camera comes first, then that of a page, and only without either is the model measured.
 * Measuring walks the tree of instances from the root, grows one box around the visible faces, and
 * moves the camera back until the corners of that box fit. This works in inches; ChooseView
 * converts at the end.
 */
#include "skp/SkpView.h"

#include <algorithm>
#include <numbers>
#include <unordered_set>

#include "skp/SkpVectors.h"

namespace importer {
namespace {

using openskp::Box;
using openskp::Point;

// A file doesn't tell the size of the view.
constexpr float kViewportSize = 1000;

// The box around all faces that can be seen.
struct ModelBounds {
  // The vertices of one definition in its own coordinates, kept so that a definition placed many
  // times is searched once.
  struct Corners {
    std::vector<Point> points;
    Box box;
  };

  const openskp::SkpModel& model;
  const openskp::Placements& placements;
  std::unordered_map<const openskp::Definition*, Corners> corners = {};
  Box box = {};

  template <class Entity>
  bool IsHidden(const Entity& entity) const {
    // A layer name that the model doesn't list hides nothing.
    const auto layer = std::ranges::find(model.layers, entity.layer, &openskp::Layer::name);
    return entity.hidden || (layer != model.layers.end() && layer->hidden);
  }

  const Corners& GetCorners(const openskp::Definition& definition) {
    const auto [entry, is_new] = corners.try_emplace(&definition);
    if (!is_new) return entry->second;
    const openskp::GeometryBuilder& geometry = definition.geometry;
    // Vertices that belong only to hidden faces, or to no face, don't count.
    std::unordered_set<openskp::Id> used;
    for (const auto& [id, face] : geometry.faces) {
      if (IsHidden(face)) continue;
      for (const auto& loop : openskp::loop_vertices(geometry, face)) used.insert(loop.begin(), loop.end());
    }
    for (const auto& [id, point] : geometry.vertices) {
      if (!used.contains(id)) continue;
      entry->second.points.push_back(point);
      entry->second.box.grow(point);
    }
    return entry->second;
  }

  void Add(const openskp::Definition& definition, const openskp::Transform& transform) {
    // Most trees of a forest stand within what is known already.
    const Corners& own = GetCorners(definition);
    // A box is convex, so if the corners of the definition's box all fall inside it, the points do
    // too and needn't be visited. Otherwise the points themselves are used, because the corners of
    // a turned box could make the result too large.
    const auto is_known = [&](const Point& point) { return box.contains(openskp::transform_point(transform, point)); };
    if (!std::ranges::all_of(own.box.corners(), is_known)) {
      for (const Point& point : own.points) box.grow(openskp::transform_point(transform, point));
    }

    for (const openskp::Instance& instance : definition.geometry.instances) {
      // Following a recursive instance would never end. A hidden one takes all that is placed
      // within it out of the measure.
      if (!instance.definition_id || IsHidden(instance) || placements.recursive.contains(&instance)) continue;
      const auto placed = model.definitions.find(*instance.definition_id);
      if (placed == model.definitions.end()) continue;
      Add(placed->second, openskp::compose_transforms(transform, openskp::apply_divisor(instance.transform)));
    }
  }
};

// From the front right and above, as near as leaves a small margin.
openskp::Camera FrameModel(const openskp::SkpModel& model, const openskp::Placements& placements) {
  constexpr double kMetre = 1 / openskp::kMetresPerInch;
  constexpr double kFieldOfViewDegrees = 35;
  // These three must be unit vectors at right angles, as the dot products below are read as
  // lengths.
  constexpr Point kForward{-0.4551041, 0.7964322, -0.3982161};
  constexpr Point kRight{0.86824316, 0.49613896, 0};
  constexpr Point kUp{-0.19757052, 0.3457484, 0.9172917};

  ModelBounds bounds{model, placements};
  bounds.Add(model.root, {});
  const Box box = bounds.box.empty() ? Box{{-kMetre, -kMetre, -kMetre}, {kMetre, kMetre, kMetre}} : bounds.box;
  const Point centre = (box.min + box.max) * 0.5;

  const double slope = 0.95 * std::tan(kFieldOfViewDegrees / 2 * std::numbers::pi / 180);
  double distance = 0;
  for (const Point& corner : box.corners()) {
    const Point offset = corner - centre;
    const double aside = std::max(std::abs(dot(offset, kRight)), std::abs(dot(offset, kUp)));
    // The usable half-width grows by slope, about 0.2995, for each inch of depth. A corner 30
    // inches aside and 10 nearer than the centre needs 30 / 0.2995 + 10, about 110 inches.
    distance = std::max(distance, aside / slope - dot(offset, kForward));
  }
  // A box that is a single point gives distance 0, which would put the eye on the target.
  return {.eye = centre - kForward * (distance > 0 ? distance : kMetre),
          .target = centre,
          .up = {0, 0, 1},
          .field_of_view = kFieldOfViewDegrees,
          .orthographic_height = 1};
}

openskp::Camera ChooseCamera(const openskp::SkpModel& model, const openskp::Placements& placements) {
  if (model.camera) return *model.camera;
  // A page whose camera can't be completed is passed over for the next one.
  for (const openskp::Page& page : model.pages) {
    if (const auto camera = openskp::complete_camera(page.camera)) return *camera;
  }
  return FrameModel(model, placements);
}

}  // namespace

world::SketchUpView ChooseView(const openskp::SkpModel& model, const openskp::Placements& placements) {
  const openskp::Camera camera = ChooseCamera(model, placements);
  return {.camera = {.type = camera.orthographic ? world::SketchUpCameraType::kOrthographic
                                                 : world::SketchUpCameraType::kPerspective,
                     .look_at = {ToMetres<cgmath::Point3f>(camera.eye), ToMetres<cgmath::Point3f>(camera.target),
                                 ToFloats<cgmath::Vector3f>(camera.up)},
                     .fov = static_cast<float>(camera.field_of_view),
                     .fov_is_height = true,
                     .ortho_height = static_cast<float>(camera.orthographic_height)},
          .viewport_width = kViewportSize,
          .viewport_height = kViewportSize};
}

}  // namespace importer
