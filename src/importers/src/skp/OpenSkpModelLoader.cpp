/*
 * Replays a parsed SketchUp model to the host system as a row of messages, as if it had been
 * opened there. LoadModel brackets them with a begin and an end message and sends view, materials,
 * layers, geometry and the stored scene document in between. Faces and instances refer to
 * materials and layers by id, so those go first. Ids of the file are narrowed to the host's range
 * by ToHostId, and what has no usable id is left out or, for instances, gets a fresh one. The
 * layers sent are kept in layers_ for lookups by name.
 */
#include "skp/OpenSkpModelLoader.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <filesystem>
#include <limits>

#include "apisketchup/LightComponents.h"
#include "skp/SkpFaces.h"
#include "skp/SkpMaterials.h"
#include "skp/SkpVectors.h"
#include "skp/SkpView.h"

namespace importer {
namespace {

// The host's ids have 31 bits.
template <typename HostId>
std::optional<HostId> ToHostId(openskp::Id id) {
  // 2147483647 is the last id that passes. For a larger or negative one the caller decides what to
  // do without it.
  if (id >= 0 && id <= std::numeric_limits<int>::max()) return HostId(static_cast<int>(id));
  spdlog::warn("SketchUp entity ID {} is out of range.", id);
  return std::nullopt;
}

// Finds where the ids for instances without a usable one begin: one above the largest id of
// definitions and instances. With 41 as the largest it is 42, and from the cap below it is
// 1073741823.
int FindFreeId(const openskp::SkpModel& model) {
  openskp::Id largest = 0;
  const auto visit = [&](const openskp::Definition& definition) {
    largest = std::max(largest, definition.id);
    for (const auto& instance : definition.geometry.instances)
      largest = std::max(largest, instance.persistent_id.value_or(0));
  };
  visit(model.root);
  for (const auto& [id, definition] : model.definitions) visit(definition);
  // Leaves room to count on.
  return static_cast<int>(std::min<openskp::Id>(largest, std::numeric_limits<int>::max() / 2 - 1)) + 1;
}

// Gives empty text when the dictionary or its entry is missing. LoadModel sends the message in
// that case too.
std::string FindSceneDocument(const openskp::SkpModel& model) {
  const auto dictionary = model.attribute_dictionaries.find("Lumentide_Data");
  if (dictionary == model.attribute_dictionaries.end()) return {};
  const auto document = dictionary->second.find("scene_data");
  return document == dictionary->second.end() ? "" : document->second.text;
}

cgmath::Affine3d ToAffine(const openskp::Transform& stored) {
  // Has to come before the values are read, since the stored transform can hold a divisor that
  // applies to them.
  const openskp::Transform t = openskp::apply_divisor(stored);
  // Elements 0 to 8 are the matrix and keep their order. 9 to 11 are the translation, the one part
  // that has a unit and so needs the change to metres.
  const auto at = [&](int i) { return static_cast<float>(t[i]); };
  return {{{at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7), at(8)}},
          ToMetres<cgmath::Vector3f>({t[9], t[10], t[11]})};
}

}  // namespace

OpenSkpModelLoader::OpenSkpModelLoader(su::SketchUpSystem& system, const openskp::SkpModel& model,
                                       const openskp::Placements& placements)
    : system_(system), model_(model), placements_(placements), next_free_id_(FindFreeId(model)) {}

void OpenSkpModelLoader::LoadModel(const util::Path& path) {
  // The images of a stored scene are looked for beside it, more than once.
  const util::Path full_path = std::filesystem::absolute(path);
  system_.Send(su::BeginNewModelMessage{full_path.ToString()});
  system_.Send(su::UpdateViewMessage{ChooseView(model_, placements_)});
  // A wider picture would cut off the top and bottom of the view. A stored scene brings its own size.
  system_.Send(su::MatchViewportMessage{});
  LoadMaterials();
  // Must come before LoadGeometry, which reads the default layer's entry in layers_.
  LoadLayers();
  LoadGeometry();
  system_.Send(su::LoadUserDataMessage{FindSceneDocument(model_)});
  system_.Send(su::EndNewModelMessage{});
}

void OpenSkpModelLoader::LoadMaterials() {
  for (const openskp::Material& material : model_.materials) {
    // A material without a usable id is left out, as faces and instances could not name it.
    const auto id = material.id ? ToHostId<world::SketchUpMaterialId>(*material.id) : std::nullopt;
    if (id) system_.Send(su::AddMaterialMessage{ConvertMaterial(material, *id)});
  }
}

void OpenSkpModelLoader::LoadLayers() {
  const auto add = [&](const std::string& name, bool visible) {
    // Ids count from 1 in order of arrival. For the names A, B, A the first two get 1 and 2, and
    // the third is neither stored nor sent, so the first entry of a name wins and no id is lost.
    const world::SketchUpLayer layer{world::SketchUpLayerId(static_cast<int>(layers_.size()) + 1), name, visible};
    if (layers_.emplace(name, layer).second) system_.Send(su::AddLayerMessage{layer});
  };
  for (const openskp::Layer& layer : model_.layers) add(layer.name, !layer.hidden);
  // Added last, so a default layer listed in the model keeps its own visibility. This one fills
  // the gap when there is none, and the lookup below finds an entry either way.
  add(openskp::kDefaultLayer, true);
  system_.Send(su::ActiveLayerChangedMessage{FindLayer(openskp::kDefaultLayer)->id});
}

void OpenSkpModelLoader::LoadGeometry() {
  // Faces that lie directly in the model go under an id reserved for it.
  LoadFaces(su::kModelDefinitionId, model_.root.geometry);

  for (const auto& [stored_id, source] : model_.definitions) {
    const auto id = ToHostId<world::SketchUpComponentDefinitionId>(stored_id);
    // Leaves out the definition with its faces. ConvertInstance drops the instances of it by the
    // same test.
    if (!id) continue;
    world::SketchUpComponentDefinition definition{.id = *id, .name = source.name};
    for (const openskp::Instance& instance : source.geometry.instances) {
      if (auto converted = ConvertInstance(instance, id)) definition.instances.push_back(std::move(*converted));
    }
    // Goes out before the faces, which refer to the definition by its id.
    system_.Send(su::AddComponentDefinitionMessage{std::move(definition)});
    LoadFaces(*id, source.geometry);
  }

  // Instances in the model itself come last, when the definitions they name have been sent. They
  // have no parent.
  for (const openskp::Instance& instance : model_.root.geometry.instances) {
    if (auto converted = ConvertInstance(instance, std::nullopt)) {
      system_.Send(su::AddComponentInstanceMessage{std::move(*converted)});
    }
  }
}

void OpenSkpModelLoader::LoadFaces(world::SketchUpComponentDefinitionId id, const openskp::GeometryBuilder& geometry) {
  if (geometry.faces.empty()) return;
  // Built once and used for all faces of this geometry.
  const FaceMesher mesher(geometry);
  const world::SketchUpLayer* default_layer = FindLayer(openskp::kDefaultLayer);

  su::AddFacesMessage message{id};
  message.faces.reserve(geometry.faces.size());
  for (const auto& [stored_id, face] : geometry.faces) {
    const auto face_id = ToHostId<world::SketchUpFaceId>(stored_id);
    if (!face_id) continue;
    const openskp::Material* material = FindMaterial(face.front.material);
    auto mesh = std::make_shared<world::FaceMesh>(mesher.BuildMesh(stored_id, face, material));
    // A material found by its id has one, so it can be read. If it is out of range, the face stays
    // without a material.
    if (material) mesh->material_id = ToHostId<world::SketchUpMaterialId>(*material->id);

    // A face without a layer name takes the default layer and its visibility. One that names an
    // unknown layer gets the default layer's id too, but its layer counts as visible.
    const world::SketchUpLayer* layer = face.layer.empty() ? default_layer : FindLayer(face.layer);
    message.faces.push_back({.id = *face_id,
                             .layer_id = (layer ? layer : default_layer)->id,
                             .visible = !face.hidden,
                             .layer_visible = !layer || layer->visible,
                             .mesh = std::move(mesh)});
  }
  system_.Send(std::move(message));
}

// Gives nothing for an instance that can't be placed: one without a definition, with an unknown
// one, with one whose id is out of range, or one that would nest without end.
std::optional<world::SketchUpInstanceOrGroup> OpenSkpModelLoader::ConvertInstance(
    const openskp::Instance& instance, std::optional<world::SketchUpComponentDefinitionId> parent) {
  if (!instance.definition_id) {
    spdlog::warn("Skipping instance '{}' without a component definition.", instance.name);
    return std::nullopt;
  }
  const auto definition = model_.definitions.find(*instance.definition_id);
  if (definition == model_.definitions.end()) {
    spdlog::warn("Skipping instance '{}' of unknown component definition {}.", instance.name, *instance.definition_id);
    return std::nullopt;
  }
  // Looked up by address, so the placements must have been made from this very model and not from
  // a copy.
  if (placements_.recursive.contains(&instance)) {
    spdlog::warn("Skipping instance '{}', which puts component definition {} into itself.", instance.name,
                 definition->first);
    return std::nullopt;
  }
  const auto definition_id = ToHostId<world::SketchUpComponentDefinitionId>(definition->first);
  if (!definition_id) return std::nullopt;

  auto id =
      instance.persistent_id ? ToHostId<world::SketchUpComponentInstanceId>(*instance.persistent_id) : std::nullopt;
  // A missing id and one out of range are treated alike. The counter moves on with each use, so
  // two such instances get different ids.
  if (!id) id.emplace(next_free_id_++);
  // The persistent id is the stored one even where the host id had to be replaced, and -1 when
  // there is none.
  world::SketchUpInstanceOrGroup result{.definition_id = *definition_id,
                                        .parent_definition_id = parent,
                                        .id = {*id},
                                        .visible = !instance.hidden,
                                        .name = instance.name,
                                        .transform = ToAffine(instance.transform),
                                        .persistent_id = instance.persistent_id.value_or(-1)};
  // With an empty or unknown name the layer id keeps its default.
  if (const world::SketchUpLayer* layer = FindLayer(instance.layer)) result.layer_id = layer->id;
  if (const openskp::Material* material = FindMaterial(instance.material_id)) {
    result.material_id = ToHostId<world::SketchUpMaterialId>(*material->id);
    // The texture scale makes sense only together with a material, so it waits for a usable id.
    if (result.material_id) result.texture_scale = GetTextureScale(*material);
  }
  // Lights are recognised by the name of their definition. Their id is the persistent one, or the
  // host id from above if there is none.
  if (const auto type = su::FindLightType(definition->second.name))
    result.light = {*type, instance.persistent_id.value_or(id->Value())};
  return result;
}

// Null for an empty name as well as an unknown one, so callers need a fallback.
const world::SketchUpLayer* OpenSkpModelLoader::FindLayer(const std::string& name) const {
  const auto found = layers_.find(name);
  return name.empty() || found == layers_.end() ? nullptr : &found->second;
}

const openskp::Material* OpenSkpModelLoader::FindMaterial(std::optional<openskp::Id> id) const {
  return id ? openskp::find_material(model_, *id) : nullptr;
}

}  // namespace importer
