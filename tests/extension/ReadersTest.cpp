/*
 * Checks that objects of a SketchUp model come out of the reader functions as the right values,
 * with lengths in metres where the host counts in inches (100 becomes 2.54). HostModel is the
 * fixture, under the name Readers, and holds a small model: a chair definition with faces and a
 * group inside it, an instance of it, a material, tags, a scene and so on. A test changes the
 * properties of these objects, wraps their pointers in the API's reference structs and calls a
 * reader. SetFault makes a host call deliver less than it has, and LogLines holds what the readers
 * log meanwhile.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "HostModel.h"
#include "LogLines.h"
#include "readers/Camera.h"
#include "readers/Components.h"
#include "readers/Entities.h"
#include "readers/Environments.h"
#include "readers/Faces.h"
#include "readers/Layers.h"
#include "readers/Materials.h"
#include "readers/Model.h"
#include "readers/Scenes.h"
#include "readers/Selection.h"

namespace api {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Readers = HostModel;

// Takes anything with x, y and z, so it serves points, translations and directions alike. The
// distance as a whole must stay below 1e-5, which leaves room for the rounding of inches to
// metres. A NaN fails, as no comparison with it is true.
MATCHER_P3(IsAt, x, y, z, "") {
  *result_listener << arg.x << ", " << arg.y << ", " << arg.z;
  return std::hypot(arg.x - x, arg.y - y, arg.z - z) < 1e-5;
}

TEST_F(Readers, AFaceComesInMetresWithItsTextureUpright) {
  // Holds s, t and q for the four corners. The expected coordinates are s/q and -t/q: (4, 2, 2)
  // becomes (2, -1). The third corner has q = 0, which can't divide, so (3, 1, 0) becomes (3, -1).
  // The sign of t turns the texture upright.
  face_->properties["stq"] = Numbers{0, 0.25, 1, 4, 2, 2, 3, 1, 0, 0, 0, 1};

  const world::SketchUpFace face = ConvertFaces({{face_}}, {}).at(0);

  EXPECT_EQ(face.id.Value(), 8);
  EXPECT_EQ(face.layer_id.Value(), 3);
  EXPECT_TRUE(face.visible && face.layer_visible);  // although a folder around its tag is hidden
  EXPECT_THAT(face.mesh->vertices,
              ElementsAre(IsAt(0, 0, 0), IsAt(2.54, 0, 0), IsAt(2.54, 1.27, 0.254), IsAt(0, 1.27, 0.254)));
  // The four corners make two triangles, both of which start at corner 0.
  EXPECT_EQ(face.mesh->triangles, (std::vector<cgmath::Tuple3<int>>{{0, 1, 2}, {0, 2, 3}}));
  EXPECT_EQ(face.mesh->texture_coordinates, (std::vector<cgmath::Point2f>{{0, -0.25f}, {2, -1}, {3, -1}, {0, 0}}));
  EXPECT_EQ(face.mesh->material_id->Value(), 4);
}

TEST_F(Readers, WhatIsOpenForEditingComesInItsOwnFrame) {
  // Read before the edit transform is set, to have the normals to compare with.
  const auto closed = su::CreateFaceMesh({face_}, {});
  // Mirrored, turned, stretched and moved.
  model_->properties["edit_transform"] = Numbers{0, 2, 0, 0, 3, 0, 0, 0, 0, 0, 0.5, 0, 100, 0, 0, 1};
  // The same transform as the 16 numbers above, which go column by column and in inches. Here the
  // matrix goes row by row and the 100 inches are 2.54 metres.
  const cgmath::Affine3d transform{{{0, 3, 0, 2, 0, 0, 0, 0, 0.5f}}, {2.54f, 0, 0}};
  const cgmath::Transform3d edit_transform{transform, *cgmath::Inverse(transform)};

  const auto open = su::CreateFaceMesh({face_}, edit_transform);

  // Without the edit transform the face comes as the open host gives it, already transformed.
  // Corner 1 is (100, 0, 0) inches: x = 3 * 0 + 100 and y = 2 * 100, which makes (2.54, 5.08, 0)
  // in metres.
  EXPECT_THAT(su::CreateFaceMesh({face_}, {})->vertices[1], IsAt(2.54, 5.08, 0));
  // With the transform handed in, its inverse brings corner 2 back to where it lies while nothing
  // is open.
  EXPECT_THAT(open->vertices[2], IsAt(2.54, 1.27, 0.254));
  // Normals need more care than points here: the matrix stretches unevenly and, with a determinant
  // of -3, mirrors. Still they must equal those of the closed model.
  EXPECT_THAT(open->normals[0], IsAt(closed->normals[0].x, closed->normals[0].y, closed->normals[0].z));
  EXPECT_THAT(ConvertInstance({instance_}, edit_transform).transform.t, IsAt(0.254, 0.508, 0.762));
  // What lies inside a definition stays at its own origin, although the same transform is handed
  // in. The inverse would move the origin to y = -2.54 / 3.
  EXPECT_THAT(ConvertDefinition({chair_}, edit_transform).instances.at(0).transform.t, IsAt(0, 0, 0));
}

// Mesh data comes from four separate host calls, any of which may deliver less than the others.
// Triangles that refer to something absent are dropped, and the lists that remain must still have
// one entry per vertex.
TEST_F(Readers, AFaceThatIsNotDeliveredWholeLosesOnlyWhatIsMissing) {
  for (const auto& [call, what] : {std::pair{"SUMeshHelperGetVertexIndices", "indices"},
                                   {"SUMeshHelperGetVertices", "vertices"},
                                   {"SUMeshHelperGetNormals", "vertex normals"},
                                   {"SUMeshHelperGetFrontSTQCoords", "texture_coordinates"}}) {
    LogLines log;
    // One index fewer leaves five, enough for one triangle. One vertex fewer leaves corners 0 to
    // 2, so {0, 1, 2} stays and {0, 2, 3} goes.
    SetFault(call, {.withheld = 1});
    const auto cut = su::CreateFaceMesh({face_}, {});
    EXPECT_EQ(cut->triangles.size(), 1u) << call;
    EXPECT_TRUE(cut->normals.size() == cut->vertices.size() && cut->texture_coordinates.size() == cut->vertices.size());

    // Six covers the longest list, the indices of two triangles, so that nothing is left whichever
    // call it is. Only this total loss is logged; the cut before it adds no line.
    SetFault(call, {.withheld = 6});
    EXPECT_TRUE(su::CreateFaceMesh({face_}, {})->vertices.empty());
    EXPECT_EQ(log.Take(), fmt::format("Face 8 has 0 {}.\n", what));
  }

  LogLines log;
  // Three points on one line span no area, so there is nothing to triangulate although the host
  // withholds nothing.
  face_->properties["points"] = Numbers{0, 0, 0, 1, 0, 0, 2, 0, 0};
  EXPECT_TRUE(su::CreateFaceMesh({face_}, {})->vertices.empty());
  EXPECT_EQ(log.Take(), "Face 8 has 0 triangles.\n");
}

TEST_F(Readers, NeighboursComeOnceAndByTheirIds) {
  // Edge 20 names both faces. GetAdjacentFaces must leave out the face that it was asked about and
  // give neighbour_ once, however many edges lead to it.
  Append(face_, "edges", MakeEntity(Kind::kEdge, 20, {{"faces", Objects{neighbour_, face_}}}));
  // The references are plain C structs without a comparison, so the pointers inside them are
  // compared.
  const auto is = [](Object* face) { return testing::Field(&SUFaceRef::ptr, face); };

  EXPECT_THAT(GetFacesOfEdge({edge_}), ElementsAre(is(neighbour_), is(face_)));
  EXPECT_THAT(GetAdjacentFaces({face_}), ElementsAre(is(neighbour_)));
}

TEST_F(Readers, AnInstanceComesRowByRowInMetres) {
  const auto instance = ConvertInstance({instance_}, {});

  // A quarter turn about z that takes x to y. The host's numbers go column by column; read without
  // transposing, they would give the turn the other way.
  EXPECT_EQ(instance.transform.m, (cgmath::Matrix3x3{{0, -1, 0, 1, 0, 0, 0, 0, 1}}));
  EXPECT_THAT(instance.transform.t, IsAt(0.254, 0.508, 0.762));
  // In this model a persistent id is the id plus 1000, so a mix-up of the two shows.
  EXPECT_EQ(std::tuple(instance.id.Value(), instance.definition_id.Value(), instance.persistent_id, instance.name),
            std::tuple(11, 5, 1011, "Mine"));
  EXPECT_FALSE(instance.parent_definition_id || instance.light || instance.id.IsGroup());
  EXPECT_EQ(instance.texture_scale, (cgmath::Tuple2<float>{0.01f, 0.5f}));
}

// The last of the 16 numbers divides all the others. With 0.5 the matrix grows to 1 / 0.5 = 2, and
// the offset of 10 inches becomes 20, which is 0.508 metres.
TEST_F(Readers, AnOlderModelsEvenScaleIsTheLastNumberOfItsMatrix) {
  instance_->properties["transformation"] = Numbers{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 10, 20, 30, 0.5};
  const auto instance = ConvertInstance({instance_}, {});
  EXPECT_EQ(instance.transform.m, cgmath::Scaling({2, 2, 2}).m);
  EXPECT_THAT(instance.transform.t, IsAt(0.508, 1.016, 1.524));

  // A last number of 0 can't divide, and the matrix is then left as it is.
  instance_->properties["transformation"] = Numbers{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 10, 20, 30, 0};
  EXPECT_EQ(ConvertInstance({instance_}, {}).transform.m, cgmath::kIdentity3x3);
}

TEST_F(Readers, ADefinitionListsInstancesBeforeGroupsAndWithoutPersistentIds) {
  // A component counts as a light by the name of its definition.
  Object* light = MakeEntity(Kind::kComponentDefinition, 20, {{"name", "Lumentide-spot-light"}});
  AddElement(inside_chair_, Kind::kComponentInstance, 21, {{"definition", light}});

  const auto definition = ConvertDefinition({chair_}, {});

  ASSERT_EQ(definition.instances.size(), 2u);
  const auto &lamp = definition.instances[0], &legs = definition.instances[1];
  // The nested instance itself has -1 for its persistent id, but its light keeps the real one,
  // 1021.
  EXPECT_EQ(std::tuple(lamp.persistent_id, lamp.light->persistent_id, lamp.light->type),
            std::tuple(-1, 1021, world::LightType::kSpot));
  EXPECT_TRUE(legs.id.IsGroup() && !legs.visible && !legs.material_id && !legs.texture_scale);
  EXPECT_EQ(legs.parent_definition_id, definition.id);
  EXPECT_EQ(ConvertGroup({group_}, {}).persistent_id, 1010);

  // The bare name may be followed by # and a number, as in #12. A trailing space or a # without
  // digits makes it an ordinary component.
  for (const auto& [name, is_light] : {std::pair("Lumentide-spot-light#12", true),
                                       {"Lumentide-spot-light ", false},
                                       {"Lumentide-spot-light#", false}}) {
    light->properties["name"] = name;
    EXPECT_EQ(ConvertDefinition({chair_}, {}).instances[0].light.has_value(), is_light) << name;
  }
}

TEST_F(Readers, AMaterialComesWithItsPixels) {
  const world::SketchUpMaterial material = Convert({material_});

  EXPECT_EQ(material.type, world::SketchUpMaterialType::kColorizedTexture);
  EXPECT_EQ(material.colorize_type, world::SketchUpColorizeType::kTint);
  EXPECT_EQ(material.colorize_deltas, (world::ColorizeHlsDelta{10, 0.5f, 0.25f}));
  EXPECT_EQ(material.color, (cgmath::RgbColor<float>{0, 0.2f, 1}));
  EXPECT_EQ(material.opacity, 0.5f);
  EXPECT_EQ(material.texture.path, "maps/oak.png");
  EXPECT_FLOAT_EQ(material.texture.size.x, 2.54f);
  const auto& image = *material.texture.image;
  EXPECT_EQ(image.GetPixelFormat().ChannelsToString(), "RGB");
  // One stride into the data is the first byte of the second stored row, so this fails if padding
  // is counted wrongly.
  EXPECT_EQ(image.GetData()[image.GetStride()], 'A');
  EXPECT_EQ(std::tuple(material.pbr->metallic.factor, material.pbr->roughness.factor, material.pbr->normal.type),
            std::tuple(0.25f, 0.75f, world::NormalMapType::kDirectX));
}

TEST_F(Readers, PixelsThatCannotBeRightMakeNoImage) {
  // Restored in each round, so that only one property is wrong at a time.
  const Properties sound = texture_->properties;
  for (const auto& [name, value, line] :
       {std::tuple<const char*, sketchup::Value, const char*>{"bits_per_pixel", 16, "Invalid bits per pixel: 16"},
        {"row_padding", 4, "rows of 13 bytes, but 24 bytes of data"},
        {"pixel_size", Numbers{0, 0}, "0 x 0 pixels"}}) {
    LogLines log;
    texture_->properties = sound;
    texture_->properties[name] = value;
    EXPECT_FALSE(CreateImageTexture({texture_})) << name;
    EXPECT_THAT(log.Take(), HasSubstr(line));
  }
}

TEST_F(Readers, TagsAndFoldersCarryTheirOwnSwitchAndTheirNeighbours) {
  const auto layer = ConvertLayer({layer_});
  const auto folder = ConvertLayerFolder({folder_}), outer = ConvertLayerFolder({outer_folder_});

  // The tag counts as visible although the outer folder is hidden: a switch is reported as it is
  // set, without those above it.
  EXPECT_EQ(std::tuple(layer.name, layer.visible, layer.parent_folder_id), std::tuple("Küche", true, folder.id));
  EXPECT_THAT(folder.layers, ElementsAre(layer.id));
  EXPECT_THAT(outer.folders, ElementsAre(folder.id));
  // A folder lists only what lies directly in it. IsLayerInFolder, in contrast, also finds the tag
  // through the folder between.
  EXPECT_TRUE(!outer.visible && !outer.parent_folder_id && outer.layers.empty());
  EXPECT_TRUE(IsLayerInFolder({outer_folder_}, {layer_}));
  EXPECT_FALSE(IsLayerInFolder({MakeEntity(Kind::kLayerFolder, 20, {})}, {layer_}));
}

TEST_F(Readers, ASceneComesWithItsCameraAndShadows) {
  const auto scene = ConvertScene({scene_}, 1, -1);

  // Neighbouring flags differ, so two that were swapped would show.
  EXPECT_THAT((std::array{scene.use_camera, scene.use_shadow_info, scene.use_rendering_options, scene.use_axes,
                          scene.use_hidden, scene.use_hidden_geometry, scene.use_hidden_objects,
                          scene.use_hidden_layers, scene.use_layer_visibility}),
              ElementsAre(true, false, true, false, true, false, true, false, true));
  // Of fov and ortho_height only the one that fits the projection is filled, and the other is 0.
  // The orthographic camera below has it the other way round.
  EXPECT_EQ(std::tuple(scene.camera.type, scene.camera.fov, scene.camera.ortho_height, scene.camera.scale_2d),
            std::tuple(world::SketchUpCameraType::kTwoPointPerspective, 35, 0, 3));
  EXPECT_THAT(scene.camera.look_at.position, IsAt(2.54, 0, 0));
  EXPECT_THAT(scene.camera.look_at.up, IsAt(0, 0, 1));
  const auto& info = scene.shadows.info;
  // The time is larger than 32 bits can hold.
  EXPECT_EQ(std::tuple(info.latitude, info.longitude, info.tz_offset, info.day_of_year, info.time),
            std::tuple(52.5, 13.5, 1, 172, 5'000'000'000));
  EXPECT_THAT(scene.shadows.sun_direction, IsAt(0, -0.5, 0.75));
}

TEST_F(Readers, ASceneNeedsNoDescriptionAndNoShadowKeyButTheSun) {
  scene_->properties.erase("description");
  // Leaves the direction of the sun as the one key. What is absent comes as false, 0 or an empty
  // text.
  shadows_->properties = {{"SunDirection", Numbers{0, 0, 1}}};

  const auto scene = ConvertScene({scene_}, 0, 0);

  EXPECT_EQ(
      std::tuple(scene.description, scene.shadows.enabled, scene.shadows.info.latitude, scene.shadows.info.day_of_year),
      std::tuple("", false, 0, 0));
}

// The camera of the model is set to 2D, which makes two-point perspective only together with
// perspective. Without it the 2D setting is dropped and a line is logged.
TEST_F(Readers, AnOrthographicCameraIsNeverTwoPoint) {
  LogLines log;
  camera_->properties["perspective"] = false;

  const auto camera = ConvertCamera({camera_});

  EXPECT_EQ(std::tuple(camera.type, camera.fov, camera.ortho_height),
            std::tuple(world::SketchUpCameraType::kOrthographic, 0, 80));
  EXPECT_EQ(log.Take(), "Invalid camera state: orthographic camera cannot be 2D. Treating as orthographic.\n");
}

TEST_F(Readers, TheTimeOfASlideIsLookedForInThreePlaces) {
  EXPECT_EQ(ReadPageOptions({model_}).slide_time, 3);
  // Replaces the whole dictionary, and with it the entry that gave 3. Once the dictionary is
  // empty, the 7 that is kept outside it counts.
  options_->properties["SlideshowOptions"] = Make({{"SlideTime", 5.0}});
  EXPECT_EQ(ReadPageOptions({model_}).slide_time, 5);
  options_->properties["SlideshowOptions"] = Make({});
  EXPECT_EQ(ReadPageOptions({model_}).slide_time, 7);
}

TEST_F(Readers, OnlyASelectedInstanceAtTheTopHasBounds) {
  // An instance without a name goes by that of its definition, here Chair.
  instance_->properties["name"] = "";

  const auto top = ConvertSelectedInstance({instance_}), nested = ConvertSelectedInstance({group_});

  EXPECT_EQ(top->instance, (world::ScatterRef{world::ScatterRefType::kInstance, 1011, "Chair"}));
  EXPECT_EQ(top->definition, (world::ScatterRef{world::ScatterRefType::kDefinition, 1005, "Chair"}));
  EXPECT_EQ(top->material, (world::ScatterMaterialRef{1004, "Oak"}));
  // The chair's box is 100 x 50 x 10 inches from its origin. The quarter turn takes (x, y) to (-y,
  // x), so x runs from -50 to 0 and y from 0 to 100. Moved by (10, 20, 30) that is (-40, 20, 30)
  // to (10, 120, 40) inches.
  EXPECT_THAT(top->bounds->min, IsAt(-1.016, 0.508, 0.762));
  EXPECT_THAT(top->bounds->max, IsAt(0.254, 3.048, 1.016));
  EXPECT_TRUE(top->top_level && !nested->top_level && !nested->bounds);
  // Neither a face nor a light counts as a selected instance, and for both the result is empty.
  EXPECT_FALSE(ConvertSelectedInstance({face_}));
  chair_->properties["name"] = "Lumentide-area-light";
  EXPECT_FALSE(ConvertSelectedInstance({instance_}));
}

TEST_F(Readers, AnEnvironmentsSunLiesWhereItsImageHasIt) {
  // The first number goes once around the horizon from 0 to 1, and the second goes from -1
  // straight down to 1 straight up. So 0.25 is a quarter turn, from x to y.
  const auto direction_at = [&](double u, double v) {
    environment_->properties["linked_sun_position"] = Numbers{u, v};
    return ConvertEnvironment({environment_}, {}).sun_direction;
  };

  EXPECT_THAT(direction_at(0.25, 0), IsAt(0, 1, 0));
  EXPECT_THAT(direction_at(0, 1), IsAt(0, 0, 1));
  // One and a half turns end where half a turn does, so the first number wraps around.
  EXPECT_THAT(direction_at(1.5, 0), IsAt(-1, 0, 0));
  // The second number is held at -1. Taken as an angle, -3 would be -270 degrees, which points up
  // again.
  EXPECT_THAT(direction_at(0, -3), IsAt(0, 0, -1));
}

TEST_F(Readers, ListsAreAsLongAsWhatTheHostHasAndDelivers) {
  // Puts many others in front, so that the search by name has to read the whole list.
  for (int i = 0; i < 20; ++i) Append(model_, "attribute_dictionaries", Make({{"name", "Other"}}));
  Object* ours = Append(model_, "attribute_dictionaries", Make({{"name", "Lumentide_Data"}}));
  EXPECT_EQ(GetLumentideAttributeDictionary({model_})->ptr, ours);
  EXPECT_EQ(GetEntitiesParentName({root_}), "House");
  EXPECT_EQ(GetEntitiesParentName({inside_chair_}), "Chair");

  // The host still counts two faces but delivers one. The list must shrink to that instead of
  // ending in an empty reference.
  SetFault("SUEntitiesGetFaces", {.withheld = 1});
  EXPECT_EQ(GetFaces({inside_chair_}).size(), 1u);
}

}  // namespace
}  // namespace api
