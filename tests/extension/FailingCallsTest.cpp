/*
 * Makes the calls to the SketchUp API fail one at a time and checks what becomes of the process.
 * ReadEverything runs the readers over the objects of HostModel and gathers what the tests look
 * at. Calls listed in kFallBacks must leave a stated substitute in that result, those in kIgnored
 * must change nothing that matters, and every other call seen during a sound reading must end the
 * process with a critical log line. A call newly used by the readers thus counts as fatal until it
 * is listed.
 */
#include <spdlog/sinks/stdout_sinks.h>
#include <spdlog/spdlog.h>

#include <map>
#include <set>

#include "HostModel.h"
#include "LogLines.h"
#include "TemporaryFolder.h"
#include "apisketchup/SketchUpSystem.h"
#include "readers/Components.h"
#include "readers/Entities.h"
#include "readers/Environments.h"
#include "readers/Faces.h"
#include "readers/Layers.h"
#include "readers/Materials.h"
#include "readers/Model.h"
#include "readers/ModelLoader.h"
#include "readers/Scenes.h"
#include "readers/Selection.h"

namespace api {
namespace {

// ReadEverything fills this by position, so the order of the fields and that of its list have to
// stay the same.
struct Reading {
  world::SketchUpMaterial material;
  world::SketchUpComponentDefinition chair;
  world::SketchUpInstanceOrGroup instance;
  world::SketchUpSelectedInstance selected;
  world::SketchUpFace face;
  world::SketchUpLayer layer;
  world::SketchUpLayerFolder folder;
  world::SketchUpScene scene;
  world::PageOptions options;
  util::Path sky_image;
  std::string model_name;
  // These keep only whether the host gave an answer at all.
  bool has_model, has_components, has_groups, has_dictionary;
};

// The calls whose failure the process survives, and what it then has in place of the host's answer.
#define FALLS_BACK(call, condition)                           \
  {                                                           \
#call, [](const Reading& r) -> bool { return condition; } \
  }
// The macro turns each call into its name, the key for SetFault, and each condition into a
// function without captures. A condition must hold under the fault and must not hold for a sound
// reading, so it may only test a value that differs from HostModel: opacity falls back to 1 there
// against 0.5, the field of view to 45 against 35. Those that go through pbr or texture_scale also
// need that part to outlast the fault.
const std::map<std::string, bool (*)(const Reading&)> kFallBacks = {
    FALLS_BACK(SUApplicationGetActiveModel, !r.has_model),
    FALLS_BACK(SUModelGetName, r.model_name.empty()),
    FALLS_BACK(SUModelGetComponentDefinitions, !r.has_components),
    FALLS_BACK(SUModelGetGroupDefinitions, !r.has_groups),
    FALLS_BACK(SUModelGetAttributeDictionaries, !r.has_dictionary),
    FALLS_BACK(SULayerGetName, r.layer.name.empty()),
    FALLS_BACK(SULayerFolderGetName, r.folder.name.empty()),
    FALLS_BACK(SUComponentDefinitionGetName, r.chair.name.empty()),
    FALLS_BACK(SUComponentDefinitionGetDescription, r.chair.description.empty()),
    FALLS_BACK(SUComponentInstanceGetName, r.instance.name.empty()),
    FALLS_BACK(SUGroupGetName, r.chair.instances[0].name.empty()),
    FALLS_BACK(SUDrawingElementGetMaterial,
               !r.instance.material_id && !r.instance.texture_scale && !r.selected.material),
    FALLS_BACK(SUDrawingElementGetBoundingBox, !r.selected.bounds),
    FALLS_BACK(SUFaceGetFrontMaterial, !r.face.mesh->material_id),
    FALLS_BACK(SUMaterialGetColor, r.material.color == cgmath::RgbColor<float>(1, 0, 0)),
    FALLS_BACK(SUMaterialGetTexture, !r.material.texture.image && r.instance.texture_scale->x == 1),
    FALLS_BACK(SUTextureGetImageRep, !r.material.texture.image && r.material.texture.path.IsEmpty()),
    FALLS_BACK(SUTextureGetDimensions, r.material.texture.scale.y == 1 && r.instance.texture_scale->x == 1),
    FALLS_BACK(SUMaterialGetUseOpacity, r.material.opacity == 1),
    FALLS_BACK(SUMaterialGetOpacity, r.material.opacity == 1),
    FALLS_BACK(SUMaterialGetWorkflow,
               !r.material.pbr && r.material.workflow == world::SketchUpMaterialWorkflow::kClassic),
    FALLS_BACK(SUMaterialIsMetalnessEnabled,
               r.material.pbr->metallic.factor == 1 && !r.material.pbr->metallic.texture.image),
    FALLS_BACK(SUMaterialGetMetallicFactor, r.material.pbr->metallic.factor == 1),
    FALLS_BACK(SUMaterialGetMetallicTexture, !r.material.pbr->metallic.texture.image),
    FALLS_BACK(SUMaterialIsRoughnessEnabled,
               r.material.pbr->roughness.factor == 1 && !r.material.pbr->roughness.texture.image),
    FALLS_BACK(SUMaterialGetRoughnessFactor, r.material.pbr->roughness.factor == 1),
    FALLS_BACK(SUMaterialGetRoughnessTexture, !r.material.pbr->roughness.texture.image),
    FALLS_BACK(SUMaterialIsNormalEnabled, !r.material.pbr->normal.enabled),
    FALLS_BACK(SUMaterialGetNormalStyle, r.material.pbr->normal.type == world::NormalMapType::kOpenGL),
    FALLS_BACK(SUMaterialGetNormalScale, r.material.pbr->normal.scale == 1),
    FALLS_BACK(SUMaterialGetNormalTexture, !r.material.pbr->normal.texture.image),
    FALLS_BACK(SUCameraGetPerspectiveFrustumFOV, r.scene.camera.fov == 0),
    FALLS_BACK(SUCameraGetScale2D, r.scene.camera.scale_2d == 1),
    FALLS_BACK(SUSceneGetCamera, r.scene.camera.fov == 45 && r.scene.camera.look_at == cgmath::LookAt{}),
    FALLS_BACK(SUSceneGetShadowInfo, !r.scene.shadows.enabled && r.scene.shadows.sun_direction.z == 0),
    FALLS_BACK(SUTypedValueGetBool, !r.scene.shadows.enabled && !r.options.show_transition),
    FALLS_BACK(SUTypedValueGetDouble, r.scene.shadows.info.latitude == 0 && r.options.slide_time == 0),
    FALLS_BACK(SUModelGetOptionsManager, r.options.transition_time == 0),
    FALLS_BACK(SUOptionsManagerGetOptionsProviderByName, r.options.transition_time == 0),
    FALLS_BACK(SUOptionsProviderGetValue, r.options.transition_time == 0),
    FALLS_BACK(SUEnvironmentWriteHDRImageToFile, r.sky_image.IsEmpty()),
};

// Nobody looks at their results; the last one fails for every camera with a perspective.
const std::set<std::string> kIgnored = {"SUStringRelease", "SUImageRepRelease", "SUCameraGetOrthographicFrustumHeight"};

// The last lines of those that don't end with the usual one.
const std::map<std::string, std::string> kLastLines = {
    {"SUEntityFromRuby", "SUEntityFromRuby failure: SU_ERROR_GENERIC"},
    {"SULayerGetParentLayerFolder", "SULayerGetParentLayerFolder failed: SU_ERROR_GENERIC"},
    {"SULayerFolderGetParentLayerFolder", "SULayerFolderGetParentLayerFolder failed: SU_ERROR_GENERIC"},
    {"SUStringCreate", "SketchUp API failure: SU_ERROR_INVALID_"},  // of the next call that needs the string
};

class FailingCalls : public HostModel {
 protected:
  FailingCalls() {
    // Points the environment at a real file, so that there is an image to extract.
    environment_->properties["path"] = std::filesystem::path(files_.Write("dusk.hdr", "pixels")).string();
    // HostModel has no attribute dictionaries; without this one has_dictionary would be false even
    // in a sound reading, and its fallback could not be told apart.
    Append(model_, "attribute_dictionaries", Make({{"name", "Lumentide_Data"}}));
    Append(model_, "layers", MakeEntity(Kind::kLayer, 20, {{"visible", true}}));
  }

  Reading ReadEverything() {
    su::SketchUpSystem system(false, {});
    // The results of this call and of the five after it are dropped. They are made for the API
    // calls behind them, which the list below might not reach.
    su::SketchUpModelLoader(system).LoadModel({model_}, {}, "");
    FromRuby(0);
    GetLayers({model_});
    GetAdjacentFaces({face_});
    Get(SUModelGetShadowInfo, SUModelRef{model_});
    ConvertEnvironment({environment_}, {});
    // A braced list is evaluated from left to right, so the calls come in a fixed order. The
    // selected instance and the first face are dereferenced at once and have to be there even when
    // a call with a fallback fails.
    return {Convert({material_}),
            ConvertDefinition({chair_}, {}),
            ConvertInstance({instance_}, {}),
            *ConvertSelectedInstance({instance_}),
            ConvertFaces({{face_}}, {})[0],
            ConvertLayer({layer_}),
            ConvertLayerFolder({folder_}),
            ConvertScene({scene_}, 0, 0),
            ReadPageOptions({model_}),
            ExtractEnvironmentHdrImage({environment_}, files_ / "cache"),
            GetModelName({model_}),
            GetActiveModel().has_value(),
            !GetComponentDefinitions({model_}).empty(),
            !GetGroupDefinitions({model_}).empty(),
            GetLumentideAttributeDictionary({model_}).has_value()};
  }

  // For death tests only, whose statement runs in a child process. They match what the child
  // writes to stderr, so the log has to go there; the parent keeps its own logger.
  void ReadEverythingAloud() {
    spdlog::set_default_logger(spdlog::stderr_logger_st("dying"));
    ReadEverything();
  }

  TemporaryFolder files_;
  LogLines log_;
};

TEST_F(FailingCalls, SomeHaveAFallBack) {
  // Taken before any fault is set, as the measure for all conditions.
  const Reading sound = ReadEverything();
  for (const auto& [call, has_fallen_back] : kFallBacks) {
    // Takes the place of the previous fault, so exactly one call fails in each round.
    SetFault(call, {SU_ERROR_GENERIC});
    EXPECT_TRUE(has_fallen_back(ReadEverything())) << call;
    // Guards the table itself: a condition that also holds without a fault would prove nothing.
    EXPECT_FALSE(has_fallen_back(sound)) << call;
  }
  for (const std::string& call : kIgnored) {
    SetFault(call, {SU_ERROR_GENERIC});
    // It is enough that the reading gets to its end and still has the texture, which several
    // fallbacks would have lost.
    EXPECT_TRUE(ReadEverything().material.texture.image) << call;
  }
}

TEST_F(FailingCalls, AllOthersEndTheProcessWithACriticalLine) {
  std::set<std::string> calls;
  // Collects the names from a sound reading rather than from a list kept by hand, so the loop
  // below covers whatever the readers really call.
  sketchup::GetApplication().on_call = [&](const char* name) { calls.insert(name); };
  ReadEverything();
  // The hook refers to the local set, so it must not outlive this test.
  sketchup::GetApplication().on_call = nullptr;
  // Without this, a hook that is no longer called would leave the loop empty and the test green.
  ASSERT_GT(calls.size(), 130u);

  for (const std::string& call : calls) {
    if (kFallBacks.contains(call) || kIgnored.contains(call)) continue;
    // The text is searched for as a pattern within the output, so a beginning such as
    // "SU_ERROR_INVALID_" is enough.
    const auto line = kLastLines.contains(call) ? kLastLines.at(call) : "SketchUp API failure: SU_ERROR_GENERIC";
    SetFault(call, {SU_ERROR_GENERIC});
    // Each call dies in a child process of its own, which lets the loop go on to the next.
    EXPECT_EXIT(ReadEverythingAloud(), testing::KilledBySignal(SIGABRT), "critical.*" + line) << call;
  }

  // A number outside the results known to the code must also end the process, with a line that
  // names the number.
  SetFault("SUEntityGetID", {static_cast<SUResult>(21)});
  EXPECT_DEATH(ReadEverythingAloud(), "SuResult 21 is not implemented here");
}

TEST_F(FailingCalls, AnInstanceDoesWithoutItsTagAndANullReferenceCountsAsNone) {
  // The host can refuse in two ways: with an error code, or with a reference that leads nowhere.
  for (const sketchup::Fault fault : {sketchup::Fault{SU_ERROR_GENERIC}, {.null_reference = true}}) {
    SetFault("SUDrawingElementGetLayer", fault);
    // This call isn't in kFallBacks, so the test above counts it as fatal for the whole reading.
    // Converting an instance alone has to survive it and leave the layer empty.
    EXPECT_FALSE(ConvertInstance({instance_}, {}).layer_id);
  }
  for (const char* call : {"SUDrawingElementGetMaterial", "SUMaterialGetTexture", "SUSceneGetCamera",
                           "SUSceneGetShadowInfo", "SUModelGetOptionsManager", "SUApplicationGetActiveModel"}) {
    SetFault(call, {.null_reference = true});
    // The conditions of the table serve again: a null reference has to lead to the same substitute
    // as an error.
    EXPECT_TRUE(kFallBacks.at(call)(ReadEverything())) << call;
  }
}

}  // namespace
}  // namespace api
