/*
 * Provides the world, the page switching and the checks that scene editor tests share. A test
 * opens a section, points `edited` at the entity that the page changes, and calls one of the
 * Expect methods for each row. They all end in ExpectEdit, which compares a field before and after
 * the action and looks for the Dirty mark on `edited`. The fields are passed as references into
 * components, so they show the new value without another lookup.
 */
#pragma once

#include <gmock/gmock.h>

#include "../InterfaceTest.h"
#include "main_window/PanelRequests.h"
#include "scene_editor/Sections.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/PostProcessingFields.h"
#include "world/rendering/RenderMethod.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpModel.h"

using Section = gui::SceneEditorSection;

// The scene editor with the settings of a new model, by default in a window so high that no page scrolls.
class EditorTest : public InterfaceTest {
 protected:
  explicit EditorTest(cgmath::Size<int> size = {1400, 2600}) : InterfaceTest(size) {
    world.ctx().get<config::AppSettings>().layout_show_asset_manager = false;
    // Pages see a model of the host from the start. AddHostModel replaces this empty one, and a
    // test can erase it.
    world.ctx().emplace<world::SketchUpModel>();
  }

  void Open(Section section) {
    world.ctx().insert_or_assign(gui::SceneEditorSelection{section});
    // The page gets a few frames to appear and settle. Marks made meanwhile are cleared
    // afterwards, so they don't count as edits.
    user.Wait(3);
    world.clear<world::Dirty>();
  }

  static util::UUID GetId(world::Entity entity) { return entity.Get<util::UUID>(); }

  template <class Kind>
  world::Entity AddLight(const std::string& name, world::LightType type, Kind kind) {
    // The name is given twice, to the entity and to the light itself.
    return CreateLightEntity(world, name, {.type = type, .data = kind, .name = name}, cgmath::kIdentityTransform);
  }

  world::Entity AddMaterial(const std::string& name, world::MaterialType type = world::MaterialType::kPBR) {
    world::Material material;
    material.Init(type, world);
    return CreateMaterialEntity(world, name, material);
  }

  world::Entity AddImage(const util::Path& path) {
    // 4 x 2 pixels of 4 bytes make 32 bytes, all 200, and a row of 4 pixels gives the stride of
    // 16.
    const auto pixels = std::make_shared<std::vector<std::uint8_t>>(4 * 2 * 4, 200);
    const auto image = std::make_shared<const imaging::Image<unsigned char>>(pixels, cgmath::Size<int>{4, 2}, 16,
                                                                             imaging::PixelFormat::Channels::kRGBA);
    return CreateImageEntity(world, {image, world::DiskImageRef{path, path}, {}});
  }

  // Gives the texture a kind, and returns its data.
  template <class Kind>
  Kind& Become(util::UUID texture, Kind kind) {
    // Assigning the kind replaces what the texture held, so references to its earlier data must
    // not be used any more.
    return std::get<Kind>((world.GetByUUID(texture)->Get<world::Texture>() = kind).data);
  }

  template <class Kind>
  Kind& GetTexture(util::UUID texture) {
    // The texture must already hold this kind, or std::get throws.
    return std::get<Kind>(world.GetByUUID(texture)->Get<world::Texture>().data);
  }

  // The value box of a slider's row.
  static Control GetBox(const Control& label) { return label.Below().Next(); }

  // Each of these works one row as the user does, and expects that `field` changes to `value` and `edited` is marked.
  template <class T, class Act>
  void ExpectEdit(const Control& row, const T& field, const std::type_identity_t<T>& value, Act act) {
    // The label is added to each failure below, since many rows pass through here. T is taken from
    // `field` alone, so a plain 2000 can be expected of a float.
    SCOPED_TRACE(row.label);
    // A field that already has the value would let a row pass that does nothing.
    EXPECT_NE(field, value) << "there is nothing to change";
    // Cleared for each row, so that a mark left by the row before can't stand in for this one.
    world.clear<world::Dirty>();
    act();
    if constexpr (std::is_same_v<T, float>) {
      // Typed text and conversions between units don't give floats exactly, so a small difference
      // is allowed.
      EXPECT_NEAR(field, value, 0.001f);
    } else {
      EXPECT_EQ(field, value);
    }
    EXPECT_TRUE(edited.Has<world::Dirty>());
  }
  // `typed` and `value` may differ on purpose: where the field has a limit, typing "5000" can be
  // expected to give 2000.
  template <class T>
  void ExpectField(const Control& control, const char* typed, const T& field, const std::type_identity_t<T>& value) {
    ExpectEdit(control, field, value, [&] { user.Enter(control, typed); });
  }
  template <class T>
  void ExpectSlider(const Control& label, const char* typed, const T& field, const std::type_identity_t<T>& value) {
    ExpectField(GetBox(label), typed, field, value);
  }
  template <class T>
  void ExpectClick(const Control& control, const T& field, const std::type_identity_t<T>& value) {
    ExpectEdit(control, field, value, [&] { user.Click(control); });
  }
  // The list opens from the box below the label, and the entry is then picked by its text.
  template <class T>
  void ExpectCombo(const Control& label, const char* entry, const T& field, const std::type_identity_t<T>& value) {
    ExpectEdit(label, field, value, [&] { user.Choose({label.Below(), entry}); });
  }

  // These are made once the base class has set up the world, and before the constructor's body
  // runs.
  world::Entity camera = CreateCameraEntity(world, {});
  world::Entity environment = CreateEnvironmentEntity(world, world::MakeDefaultEnvironment());
  world::Entity render_method = CreateRenderMethodEntity(world, {});
  world::Entity tone_mapping = world::CreateToneMappingEntity(world, {});
  world::Entity bloom_glare = CreateBloomGlareEntity(world, {});
  world::Entity auto_exposure = CreateAutoExposureEntity(world, {});
  // Refers to no entity until a test assigns one, which has to happen before the first Expect
  // call.
  world::Entity edited;
};
