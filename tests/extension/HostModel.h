/*
 * Builds the fake SketchUp model that the extension tests read. Objects are bags of named
 * properties owned by one deque and linked by plain pointers; the member initialisers create them
 * in order of declaration, and the constructor then closes the links that run in circles and makes
 * the model the active one. The fake application is global, so the destructor resets it, after
 * checking that the code under test released all it took. Tests add to the model with Make,
 * MakeEntity, AddElement and Append, and break calls with SetFault.
 */
#pragma once

#include <gtest/gtest.h>

#include <deque>
#include <string>
#include <utility>

#include "sketchup/Model.h"

// An open model with one of everything, in which no value is the one that a reader would fall back on.
class HostModel : public testing::Test {
 protected:
  using Kind = sketchup::Kind;
  using Numbers = sketchup::Numbers;
  using Object = sketchup::Object;
  using Objects = sketchup::Objects;
  using Properties = decltype(Object::properties);

  HostModel() {
    // Assigning a whole new application also clears faults and hooks that an earlier test may have
    // set.
    sketchup::GetApplication() = {.active_model = model_};
    // Filled in here because model_ has to exist first: nearly everything it lists points back to
    // it.
    model_->properties = {{"name", "House"},
                          {"camera", camera_},
                          {"shadow_info", shadows_},
                          {"entities", root_},
                          {"active_layer", layer_},
                          {"options", options_},
                          {"layers", Objects{layer_}},
                          {"folders", Objects{outer_folder_, folder_}},
                          {"materials", Objects{material_}},
                          {"definitions", Objects{chair_, group_definition_}}};
    // Folders and layers know their parent from their own initialisers; these two lines add the
    // way down from parent to child.
    Append(outer_folder_, "folders", folder_);
    Append(folder_, "layers", layer_);
    // The chair needs its entities when it is made, so they can learn of the chair only
    // afterwards.
    inside_chair_->properties["definition"] = chair_;
    // In the same way the edge was made with its two faces, which now get the edge.
    for (Object* face : {face_, neighbour_}) Append(face, "edges", edge_);
  }
  ~HostModel() override {
    // Every test thereby also checks for leaks: each reference that the readers take has to be
    // given back by now.
    EXPECT_EQ(sketchup::GetApplication().unreleased_objects, 0);
    // The application still points to objects that are about to go.
    sketchup::GetApplication() = {};
  }

  // The deque keeps ownership; callers hold the pointer as long as the fixture lives.
  Object* Make(Properties properties) { return &objects_.emplace_back(Object{Kind::kOther, std::move(properties)}); }

  Object* MakeEntity(Kind kind, std::int64_t id, Properties properties) {
    // The two ids differ by 1000, so a reader that takes one for the other is noticed: the
    // instance has 11 and 1011. insert leaves keys alone that the caller has already given.
    properties.insert({{"id", id}, {"persistent_id", id + 1000}, {"model", model_}});
    return &objects_.emplace_back(Object{kind, std::move(properties)});
  }

  Object* AddElement(Object* entities, Kind kind, std::int64_t id, Properties properties) {
    // These are defaults, since insert doesn't overwrite: group_ passes hidden as true and keeps
    // it. layer_ must be initialised before the first element is added.
    properties.insert({{"parent_entities", entities}, {"layer", layer_}, {"hidden", false}});
    return Append(entities, "elements", MakeEntity(kind, id, std::move(properties)));
  }

  static Object* Append(Object* owner, const std::string& list, Object* item) {
    // Creates the list on first use and extends it afterwards. If the property exists but isn't a
    // list, std::get throws. The item is returned so that calls can be nested.
    std::get<Objects>(owner->properties.try_emplace(list, Objects{}).first->second).push_back(item);
    return item;
  }

  // Sixteen numbers column by column, so the move stands in places 12 to 14 and not at the end of
  // each row.
  static Numbers Translation(double x, double y, double z) { return {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1}; }

  static void SetFault(const std::string& call, sketchup::Fault fault) {
    // Replaces the whole table of faults, so at most one call fails at a time.
    sketchup::GetApplication().faults = {{call, fault}};
  }

  // A deque, because adding at its end leaves pointers to the earlier objects valid, which a
  // vector would not. It has to stay the first data member, as all the initialisers below store
  // into it.
  std::deque<Object> objects_;
  Object* model_ = Make({});
  Object* root_ = Make({{"model", model_}});

  // The layer lies in "Rooms" and that in "Inside". Only the outermost is invisible, so a reader
  // that looks at the layer or its nearest folder alone finds everything visible.
  Object* outer_folder_ = MakeEntity(Kind::kLayerFolder, 1, {{"name", "Inside"}, {"visible", false}});
  Object* folder_ =
      MakeEntity(Kind::kLayerFolder, 2, {{"name", "Rooms"}, {"visible", true}, {"folder", outer_folder_}});
  // The umlaut shows whether names come through as UTF-8.
  Object* layer_ = MakeEntity(Kind::kLayer, 3, {{"name", "Küche"}, {"visible", true}, {"folder", folder_}});

  // The sizes fit together: 3 pixels of 24 bits take 9 bytes, 3 bytes of padding make a row of 12,
  // and 2 rows give the 24 characters of data. The dots are the padding and must not turn up as
  // pixels. The two scales differ, so swapped axes are noticed.
  Object* texture_ = Make({{"filename", "maps\\oak.png"},
                           {"scale", Numbers{0.01, 0.5}},
                           {"pixel_size", Numbers{3, 2}},
                           {"bits_per_pixel", 24},
                           {"row_padding", 3},
                           {"data", "abcdefghi...ABCDEFGHI..."}});
  // The factors 0.25, 0.75 and 2 and the opacity of 0.5 all differ from 1, the value that stands
  // in when a call fails. The colour is given in bytes, so 51 corresponds to 0.2.
  Object* material_ = MakeEntity(Kind::kMaterial, 4,
                                 {{"name", "Oak"},
                                  {"type", 2},
                                  {"colorize_type", 1},
                                  {"colorize_deltas", Numbers{10, 0.5, 0.25}},
                                  {"color", Numbers{0, 51, 255}},
                                  {"texture", texture_},
                                  {"use_alpha", true},
                                  {"alpha", 0.5},
                                  {"workflow", 1},
                                  {"metalness_enabled", true},
                                  {"metallic_factor", 0.25},
                                  {"metallic_texture", texture_},
                                  {"roughness_enabled", true},
                                  {"roughness_factor", 0.75},
                                  {"roughness_texture", texture_},
                                  {"normal_enabled", true},
                                  {"normal_style", 1},
                                  {"normal_scale", 2.0},
                                  {"normal_texture", texture_}});

  Object* inside_chair_ = Make({{"model", model_}});
  Object* chair_ = MakeEntity(Kind::kComponentDefinition, 5,
                              {{"name", "Chair"}, {"description", "To sit on"}, {"entities", inside_chair_}});
  // The group flag is what sets this definition apart from the chair; its own entities are empty.
  Object* group_definition_ =
      MakeEntity(Kind::kComponentDefinition, 6, {{"name", "Group#1"}, {"group", true}, {"entities", Make({})}});
  // Four corners with three coordinates each: a rectangle 100 long that rises from z = 0 to 10, so
  // its normal lies along no axis.
  Object* face_ =
      AddElement(inside_chair_, Kind::kFace, 8,
                 {{"points", Numbers{0, 0, 0, 100, 0, 0, 100, 50, 10, 0, 50, 10}}, {"material", material_}});
  // A triangle upright in the plane y = 0. It shares the edge from (0, 0, 0) to (100, 0, 0) with
  // face_, has no material of its own, and its id is lower although it is added later.
  Object* neighbour_ = AddElement(inside_chair_, Kind::kFace, 7, {{"points", Numbers{0, 0, 0, 0, 0, 10, 100, 0, 0}}});
  Object* edge_ = MakeEntity(Kind::kEdge, 9, {{"faces", Objects{face_, neighbour_}}});
  // Sits inside the chair, so the model has a nested definition, and is hidden, unlike the other
  // elements.
  Object* group_ = AddElement(inside_chair_, Kind::kGroup, 10,
                              {{"name", "Legs"}, {"definition", group_definition_}, {"hidden", true}});
  // A quarter turn about z, then a move.
  Object* instance_ = AddElement(root_, Kind::kComponentInstance, 11,
                                 {{"name", "Mine"},
                                  {"definition", chair_},
                                  {"material", material_},
                                  {"transformation", Numbers{0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 10, 20, 30, 1}}});

  // The field of view is neither 45, which stands in for a missing camera, nor 0, which stands in
  // for a failed call.
  Object* camera_ = Make({{"eye", Numbers{100, 0, 0}},
                          {"target", Numbers{0, 0, 50}},
                          {"up", Numbers{0, 0, 1}},
                          {"perspective", true},
                          {"is_2d", true},
                          {"fov", 35.0},
                          {"fov_is_height", true},
                          {"height", 80.0},
                          {"scale_2d", 3.0}});
  // The time of 5,000,000,000 doesn't fit into 32 bits, so a reader that cuts it short gets
  // another value. The sun has a height of 0.75, where a missing answer would leave 0.
  Object* shadows_ = Make({{"DisplayShadows", true},
                           {"Latitude", 52.5},
                           {"Longitude", 13.5},
                           {"TZOffset", 1.0},
                           {"DayOfYear", 172},
                           {"ShadowTime", sketchup::Time{5'000'000'000}},
                           {"DaylightSavings", true},
                           {"SunDirection", Numbers{0, -0.5, 0.75}},
                           {"UseSunForAllShading", true}});
  // From use_camera on, the switches alternate between true and false, so reading one in place of
  // its neighbour gives a wrong value.
  Object* scene_ = MakeEntity(Kind::kScene, 12,
                              {{"name", "Entrance"},
                               {"description", "From the street"},
                               {"camera", camera_},
                               {"shadow_info", shadows_},
                               {"flags", 33},
                               {"include_in_animation", true},
                               {"use_camera", true},
                               {"use_shadow_info", false},
                               {"use_rendering_options", true},
                               {"use_axes", false},
                               {"use_hidden", true},
                               {"use_hidden_geometry", false},
                               {"use_hidden_objects", true},
                               {"use_hidden_layers", false},
                               {"use_section_planes", true}});
  // Both groups have a SlideTime, 7 and 3, which shows whether the reader asked the right one.
  Object* options_ =
      Make({{"PageOptions", Make({{"ShowTransition", true}, {"TransitionTime", 2.0}, {"SlideTime", 7.0}})},
            {"SlideShowOptions", Make({{"SlideTime", 3.0}})}});
  // The two exposures differ, as do the two use switches, so mixing up reflections and skydome is
  // noticed. There is no path here; a test that needs the image sets one.
  Object* environment_ = MakeEntity(Kind::kEnvironment, 13,
                                    {{"name", "Dusk"},
                                     {"description", ""},
                                     {"linked_sun", true},
                                     {"linked_sun_position", Numbers{0.25, 0}},
                                     {"reflection_exposure", 2.0},
                                     {"use_for_reflections", true},
                                     {"skydome_exposure", 3.0},
                                     {"use_as_skydome", false},
                                     {"rotation", 90.0}});
};
