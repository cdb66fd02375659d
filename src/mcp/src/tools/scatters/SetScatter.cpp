/*
 * Makes or changes a scatter and waits until its instances can be reported. TakeBack sees the
 * arguments first: it restores a recorded state if they are an earlier answer, or else rewrites
 * them into the form that SetScatter reads. SetScatter merges them into a copy of the present
 * settings, resolves names and ids to SketchUp refs and passes the result to Store. Store records
 * the previous state, writes the component and returns a continuation, which is polled until other
 * systems have looked up the inputs and had time to generate.
 */
#include <algorithm>
#include <iterator>
#include <set>
#include <unordered_map>

#include "tools/Entities.h"
#include "tools/FieldSettings.h"
#include "tools/TakeBack.h"
#include "tools/ToolSet.h"
#include "tools/scatters/ScatterCandidates.h"
#include "tools/scatters/ScatterJson.h"
#include "world/scatter/ScatterFields.h"
#include "world/scatter/ScatterSelection.h"
#include "world/scatter/ScatterSources.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace mcp {
namespace {

using world::Scatter;
using world::ScatterInput;
using world::ScatterInputRole;

// Frames until the instances are there, from when the inputs were looked up in the model; and how long that may take.
constexpr int kPollsToGenerate = 2;
constexpr int kMaxPollsToLookUp = 120;

// What a call can name, by id or else by name.
class Candidates {
 public:
  // A repeated id keeps its first ref, while refs that share a name are all kept, so that the
  // caller can tell when a name is ambiguous.
  void Add(const world::ScatterRef& ref, const std::string& name) {
    by_id_.emplace(std::to_string(ref.persistent_id), ref);
    by_name_[name].push_back(ref);
  }

  std::vector<world::ScatterRef> Find(const std::string& key) const {
    // An id goes before a name: if one group has the id 123 and another is named "123", the key
    // finds the first.
    if (const auto found = by_id_.find(key); found != by_id_.end()) return {found->second};
    const auto named = by_name_.find(key);
    return named == by_name_.end() ? std::vector<world::ScatterRef>() : named->second;
  }

 private:
  std::unordered_map<std::string, world::ScatterRef> by_id_;
  std::unordered_map<std::string, std::vector<world::ScatterRef>> by_name_;
};

world::ScatterRef ResolveSurface(const Candidates& surfaces, const std::string& key) {
  // Checked before the candidates, so a group that is itself named "model" can only be given by
  // its id.
  if (key == kModelSurfaceId) return {world::ScatterRefType::kModelRoot};

  const std::vector<world::ScatterRef> found = surfaces.Find(key);
  if (found.empty())
    Refuse("There's no surface '{}', get_scatters lists the groups and components to scatter on.", key);
  if (found.size() > 1) Refuse("There are {} surfaces named '{}', use the id of one.", found.size(), key);
  return found.front();
}

world::ScatterRef ResolveObject(const Candidates& objects, const std::string& key) {
  const std::vector<world::ScatterRef> found = objects.Find(key);
  if (found.empty()) Refuse("There's no component '{}' to scatter, get_scatters lists them.", key);
  // Takes the first of several components with the same name, in the order of
  // CollectScatterObjects.
  return found.front();
}

world::ScatterMaterialRef ResolveMaterial(const world::World& world, const std::string& key) {
  // Only materials that come from SketchUp qualify. The key may be the name here, the name in
  // SketchUp or the id, but the returned ref carries SketchUp's own id and name.
  for (const auto id : world.view<const world::Material, const world::SketchUpMaterial>()) {
    const world::ConstEntity material = world.GetEntity(id);
    const auto& source = material.Get<world::SketchUpMaterial>();
    if (GetEntityName(material) == key || source.name == key || GetId(material) == key)
      return {source.persistent_id, source.name};
  }
  Refuse("There's no SketchUp material '{}', get_scene lists the materials.", key);
}

const ScatterInput* FindInput(const Scatter& scatter, const ScatterInput& wanted) {
  // Ignores the name, the materials and the weight, so an input is still recognised after it was
  // renamed in the model. The result points into scatter.inputs and is valid only as long as that
  // list isn't changed.
  const auto found = std::ranges::find_if(scatter.inputs, [&](const ScatterInput& input) {
    return input.role == wanted.role && input.ref.type == wanted.ref.type &&
           input.ref.persistent_id == wanted.ref.persistent_id;
  });
  return found == scatter.inputs.end() ? nullptr : &*found;
}

std::vector<ScatterInput> GetInputs(const Scatter& scatter, ScatterInputRole role) {
  std::vector<ScatterInput> inputs;
  std::ranges::copy_if(scatter.inputs, std::back_inserter(inputs),
                       [&](const auto& input) { return input.role == role; });
  return inputs;
}

std::vector<ScatterInput> ReadSurfaces(const world::World& world, const json& arguments, const Scatter& scatter) {
  // These stay as they are unless the arguments replace them, so a call that only gives
  // surface_materials changes the limits of the present surfaces.
  std::vector<ScatterInput> surfaces = GetInputs(scatter, ScatterInputRole::kSurface);

  if (arguments.contains("surfaces")) {
    // New surfaces are limited to the same materials as the first of those before them.
    const auto materials = surfaces.empty() ? std::vector<world::ScatterMaterialRef>() : surfaces.front().materials;
    Candidates candidates;
    for (const ScatterSurfaceInfo& surface : CollectScatterSurfaces(world)) {
      candidates.Add(surface.ref, surface.GetName());
    }
    // Only a container here: AddScatterInput works on a Scatter and leaves out duplicates.
    Scatter given;
    for (const json& key : arguments["surfaces"]) {
      ScatterInput surface{ScatterInputRole::kSurface, ResolveSurface(candidates, key), materials};
      // A surface that stays keeps its own limits. If the scatter lies on A, limited to Grass, and
      // B, limited to Soil, then giving B and C leaves B with Soil and gives C Grass, from A.
      if (const auto* present = FindInput(scatter, surface)) surface.materials = present->materials;
      // False for one that was named before, which counts once.
      world::AddScatterInput(given, surface);
    }
    surfaces = given.inputs;
  }
  // Comes after the surfaces, so that materials given in the same call also apply to the new ones.
  if (arguments.contains("surface_materials")) {
    std::vector<world::ScatterMaterialRef> materials;
    for (const json& key : arguments["surface_materials"]) {
      const world::ScatterMaterialRef material = ResolveMaterial(world, key);
      if (std::ranges::count(materials, material) == 0) materials.push_back(material);
    }
    // An empty argument clears the lists, which lifts the limit from each surface.
    for (ScatterInput& surface : surfaces) surface.materials = materials;
  }
  return surfaces;
}

std::vector<ScatterInput> ReadObjects(const world::World& world, const json& arguments, const Scatter& scatter) {
  if (!arguments.contains("objects")) return GetInputs(scatter, ScatterInputRole::kObject);

  Candidates candidates;
  for (const ScatterObjectInfo& object : CollectScatterObjects(world)) candidates.Add(object.ref, object.ref.name);
  Scatter given;
  for (const json& item : arguments["objects"]) {
    ScatterInput object{ScatterInputRole::kObject, ResolveObject(candidates, item["object"])};
    // Only the material is carried over from the input before. The fields in the item are read on
    // top of the new input, so a weight that isn't repeated doesn't come from the former one.
    if (const auto* present = FindInput(scatter, object)) object.material = present->material;
    ReadFields(item, object);
    world::AddScatterInput(given, object);
  }
  return given.inputs;
}

ToolResult Report(world::ConstEntity scatter, const json& previous) {
  json answer = {{"scatter", ScatterToJson(scatter)}, {"previous", previous}};
  // A missing count is treated like 0, so the note also appears when the wait ended before there
  // were any instances.
  if (answer["scatter"].value("instances", 0) == 0) {
    answer["note"] =
        "The scatter has no instances: check that the surface has faces seen from above (or use Wrap), and that "
        "surface_materials are painted on its faces.";
  }
  return ToolResult::Json(answer);
}

// Other systems look the inputs up in the model and make the instances.
ToolContinuation WaitForInstances(util::UUID id, const json& previous) {
  // The closure keeps its counters between polls, which is why it is mutable. It holds the UUID
  // and not the entity, because the scatter can be deleted between two polls.
  return [id, previous, polls = 0, looked_up_at = std::optional<int>()](
             world::World& world, ToolProgress&) mutable -> std::optional<ToolResult> {
    ++polls;
    const auto scatter = world.GetByUUID(id);
    if (!scatter) Fail("The scatter was deleted.");

    const auto* sources = scatter->TryGet<world::ScatterSources>();
    // After a change the sources can still be those of the former inputs. Only when they equal the
    // present ones has the lookup caught up, and the first poll that sees this is kept.
    if (!looked_up_at && sources && sources->inputs == scatter->Get<Scatter>().inputs) looked_up_at = polls;
    // If the inputs are found at poll 3, the report comes at poll 5. If they never are, it comes
    // at poll 120 with whatever is there by then.
    if (polls < (looked_up_at ? *looked_up_at + kPollsToGenerate : kMaxPollsToLookUp)) return std::nullopt;
    return Report(*scatter, previous);
  };
}

ToolOutcome Store(world::World& world, const std::string& key, Scatter scatter) {
  std::optional<world::Entity> entity = FindScatter(world, key);
  // Has to be taken before the component is overwritten below. For a new scatter, previous is
  // null.
  const json previous = entity ? AnswerScatter(world, *entity) : json();
  if (entity) {
    entity->Get<Scatter>() = std::move(scatter);
    // The assignment goes through a plain reference, so the change has to be announced separately.
    entity->MarkDirty();
  } else {
    entity = world::CreateScatterEntity(world, key, scatter);
  }
  world::SelectScatter(world, entity->Get<util::UUID>());
  return WaitForInstances(entity->Get<util::UUID>(), previous);
}

// The form of the answers, in which inputs are objects, as that of the arguments.
void ConvertInputs(json& arguments) {
  // Reduces an input in the answer's form to its id. Anything that isn't an object passes
  // unchanged, as it already is a key.
  const auto get_id = [](const json& input) { return input.is_object() ? input.value("id", json()) : input; };
  if (const auto surfaces = arguments.find("surfaces"); surfaces != arguments.end() && surfaces->is_array()) {
    // A set, so that surfaces with equal material lists count once and its size tells whether they
    // differ.
    std::set<json> materials;
    for (json& surface : *surfaces) {
      // A surface on offer, with its bounds, tells what its faces are painted with.
      const bool is_input = surface.is_object() && !surface.contains("bounds");
      // No entry counts as an empty list. A surface limited to Lawn beside one without limits
      // therefore makes two different lists, which is refused below unless surface_materials is
      // given.
      if (is_input) materials.insert(surface.value("materials", json::array()));
      surface = get_id(surface);
    }
    if (!arguments.contains("surface_materials")) {
      if (materials.size() > 1) Refuse("All surfaces have the same materials: give them as surface_materials.");
      // One list for all surfaces can be expressed as the argument. If only surfaces on offer or
      // plain keys were given, the set is empty and the present limits stay in force.
      if (!materials.empty()) arguments["surface_materials"] = *materials.begin();
    }
  }
  if (const auto objects = arguments.find("objects"); objects != arguments.end() && objects->is_array()) {
    for (json& object : *objects) {
      // An item that has "object" is already in the form of the arguments.
      if (!object.is_object() || object.contains("object")) continue;
      // An input answered as {"id": "12", "name": "Fern", "weight": 2} gets "object": "12" and
      // keeps its weight, while its id and name are passed over.
      object["object"] = get_id(object);
      PassOver(object, {"id", "name"});
    }
  }
}

std::optional<ToolOutcome> TakeBack(world::World& world, json& arguments) {
  // Copied before the steps below rewrite the arguments, because the lookup compares with the JSON
  // as AnswerScatter recorded it.
  json answer = arguments;
  answer.erase("scatter");
  TakeIdentity<Scatter>(world, arguments, "scatter");
  if (const auto* states = world.ctx().find<AnsweredStates<Scatter>>()) {
    // Stores the recorded state as a whole instead of reading the settings from the JSON, and
    // SetScatter isn't needed then.
    if (const Scatter* state = states->Find(answer)) return Store(world, arguments.at("scatter"), *state);
  }
  // ScatterToJson writes these as results; they aren't settings that can be given.
  PassOver(arguments, {"instances", "surface_area", "effective_density", "not_found"});
  // With all of these keys it is taken for a complete answer that was edited. Entries equal to the
  // present state are then passed over, so that only the edits take effect. This must come before
  // ConvertInputs, as the comparison needs the inputs in the form of the answers.
  if (HasAll(arguments, {"scatter", "surfaces", "objects", "mode", "enabled"}) && arguments["scatter"].is_string()) {
    if (const auto scatter = FindScatter(world, arguments["scatter"])) {
      PassOverUnchanged(arguments, ScatterToJson(*scatter));
    }
  }
  ConvertInputs(arguments);
  return std::nullopt;
}

ToolOutcome SetScatter(world::World& world, const json& arguments) {
  RequireSketchUpModel(world);
  const std::string key = arguments["scatter"];
  const std::optional<world::Entity> entity = FindScatter(world, key);
  // A copy, so that a refusal further down leaves the stored scatter untouched.
  Scatter scatter = entity ? entity->Get<Scatter>() : Scatter{};

  const std::vector<ScatterInput> surfaces = ReadSurfaces(world, arguments, scatter);
  const std::vector<ScatterInput> objects = ReadObjects(world, arguments, scatter);
  // Only a new scatter must have both; one that exists has its former inputs to fall back on when
  // they aren't given.
  if (!entity && (surfaces.empty() || objects.empty())) {
    Refuse("There's no scatter '{}' yet. To make one, give its surfaces and objects.", key);
  }
  scatter.inputs = surfaces;
  // Surfaces and objects share one list and are told apart by their role. As it is rebuilt on each
  // call, surfaces come before objects.
  scatter.inputs.insert(scatter.inputs.end(), objects.begin(), objects.end());
  ReadFields(arguments, scatter);
  ReadIfGiven(arguments, "mode", scatter.mode);
  // Checked after merging, since a call may give only one of the two: with a stored scale_max of
  // 1.2, a scale_min of 1.5 alone is refused.
  if (scatter.scale_max < scatter.scale_min) Refuse("scale_min is larger than scale_max.");
  return Store(world, key, scatter);
}

}  // namespace

Tool MakeSetScatterTool() {
  // One entry of "objects". Unlike the surfaces, which are plain strings, objects carry a setting
  // of their own.
  const json object = MakeObjectSchema(
      {{"object", MakeStringSchema("The id or name of a component from get_scatters.")},
       DescribeField(&ScatterInput::weight, "How often this object is picked relative to the others, 1 by default.")},
      {{"required", {"object"}}});
  const json properties = {
      {"scatter",
       MakeStringSchema(
           "The id or name of the scatter to change. A new scatter with this name is made when there's none.")},
      {"surfaces",
       MakeStringArraySchema("The groups and components the instances are placed on, by id or name from get_scatters, "
                             "or 'model' for the loose geometry of the model. Replaces the surfaces.")},
      {"surface_materials",
       MakeStringArraySchema(
           "Only the faces of the surfaces painted with one of these SketchUp materials get instances, e.g. the lawn "
           "of a garden group. Empty for all faces. Replaces the materials.")},
      {"objects",
       {{"type", "array"},
        {"items", object},
        {"description", "The components that are scattered. Replaces the objects."}}},
      DescribeField(&Scatter::density, "Instances per square meter of surface."),
      DescribeField(&Scatter::max_instances, "Upper limit for the number of instances."),
      DescribeField(&Scatter::seed, "Another seed gives another random placement."),
      DescribeField(&Scatter::scale_min, "Smallest random scale of an instance."),
      DescribeField(&Scatter::scale_max, "Largest random scale of an instance."),
      DescribeField(&Scatter::rotation_max_degrees, "Random rotation around the up axis, up to this angle."),
      DescribeField(&Scatter::align_to_normal,
                    "0 keeps the instances upright, 1 aligns them to the slope of the surface."),
      DescribeField(
          &Scatter::offset,
          "Moves the instances up (or down, negative) in meters, e.g. -0.02 to sink grass into the ground a little."),
      {"mode", MakeEnumSchema<world::ScatterMode>(
                   "Projection places instances from above, like rain: walls and the ground under an "
                   "overhang get none. Wrap covers every face on its front, for walls and rocks.")},
      DescribeField(&Scatter::swap_y_and_z, "Makes the y-axis of the objects their up axis, for plants on a wall."),
      DescribeField(&Scatter::enabled, "Whether the scatter is rendered."),
  };
  // As "scatter" is required, at least two properties means that a call has to give something to
  // change besides the name.
  return {
      .name = "set_scatter",
      .title = "Set Scatter",
      .description =
          "Makes a scatter or changes one: copies of components spread over the faces of groups or components, like "
          "grass on a lawn, shrubs in a planting bed or trees on a hill. They only exist in the render, the SketchUp "
          "model stays as it is, but SketchUp shows a preview. Only the given settings change. Typical densities per "
          "m²: grass 100 to 300, ground cover 5 to 20, shrubs 0.5 to 2, trees 0.01 to 0.05. Start low: many instances "
          "slow the render down. Returns the scatter with its instance count and the previous settings.",
      .input_schema = MakeObjectSchema(properties, {{"required", {"scatter"}}, {"minProperties", 2}}),
      .progress_label = "scattering",
      .prepare = TakeBack,
      .handler = SetScatter,
  };
}

}  // namespace mcp
