/*
 * Draws the page on which one material is edited. Being immediate-mode ImGui code, it reads the
 * components anew whenever it is drawn and writes edits straight back into them.
 * DrawMaterialProperties runs the sections from top to bottom: the preview, the name and kind, the
 * fields of the current kind through a visit of material.data, the normal map and the emission.
 * The editing functions report whether the user changed something, and the end of the page turns
 * the joined answer into a single MarkDirty. The kind is drawn before the visit, so that the visit
 * sees what ChangeType left behind.
 */
#include "scene_editor/materials/MaterialProperties.h"

#include <algorithm>

#include "main_window/PanelRequests.h"
#include "scene_editor/CaptureSubject.h"
#include "scene_editor/FieldRows.h"
#include "scene_editor/ScrollRegion.h"
#include "scene_editor/Tags.h"
#include "scene_editor/materials/NormalMapEditor.h"
#include "scene_editor/textures/TextureEditor.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "thumbnails/Thumbnail.h"
#include "widgets/ImTwoColumnLayout.h"
#include "world/World.h"
#include "world/materials/MaterialFields.h"
#include "world/materials/MaterialPresets.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace gui {
namespace {

using world::EmissionMode;
using world::MaterialType;
using world::WaterMaterial;
using Finish = world::StandardPresets::Type;
using Metal = world::MetalPresets::Type;
using Water = world::WaterPresets::Type;

constexpr EnumOption kKinds[] = {{MaterialType::kPBR, "Standard"},
                                 {MaterialType::kGlass, "Glass"},
                                 {MaterialType::kMetal, "Metal"},
                                 {MaterialType::kWater, "Water"}};
// Texture has to stay last: DrawEmission cuts the list to its first two entries for materials that
// get no texture mode.
constexpr EnumOption kEmissionModes[] = {
    {EmissionMode::kTemperature, "Temperature"}, {EmissionMode::kColor, "Color"}, {EmissionMode::kTexture, "Texture"}};
constexpr EnumOption kFinishes[] = {{Finish::kCustom, "Custom"},       {Finish::kMatte, "Matte"},
                                    {Finish::kSatin, "Satin"},         {Finish::kGlossy, "Glossy"},
                                    {Finish::kLacquered, "Lacquered"}, {Finish::kFabric, "Fabric"},
                                    {Finish::kMirror, "Mirror"}};
constexpr EnumOption kMetals[] = {
    {Metal::kCustom, "Custom"}, {Metal::kAluminium, "Aluminium"}, {Metal::kBrass, "Brass"},
    {Metal::kChrome, "Chrome"}, {Metal::kCopper, "Copper"},       {Metal::kGold, "Gold"},
    {Metal::kIron, "Iron"},     {Metal::kNickel, "Nickel"},       {Metal::kPlatinum, "Platinum"},
    {Metal::kSilver, "Silver"}, {Metal::kTitanium, "Titanium"}};
constexpr EnumOption kWaters[] = {{Water::kCustom, "Custom"},
                                  {Water::kPool, "Pool"},
                                  {Water::kPond, "Pond"},
                                  {Water::kLake, "Lake"},
                                  {Water::kWindy, "Windy"},
                                  {Water::kTropical, "Tropical"},
                                  {Water::kReflectingPool, "Reflecting Pool"},
                                  {Water::kSpa, "Spa"}};

// The sections of each kind of material.
struct KindEditor {
  // These are references and a handle, good for the one visit in DrawMaterialProperties. Don't
  // keep a KindEditor beyond it.
  world::World& world;
  world::Entity entity;
  // Color and opacity are fields of the material and not of its kind, so the functions below take
  // their ids from here and the other ids from the visited alternative.
  world::Material& material;
  SceneEditorLayout& layout;

  // std::visit comes here when material.data holds glass. The rows are joined with |= and not with
  // ||, because || would skip drawing the later rows as soon as one had changed, and they would
  // vanish for a frame.
  bool operator()(world::GlassMaterial& glass) const {
    const SceneEditorLayout::Section section(layout);
    bool changed = AddTexture("Color", material.color_id, "Color of the glass.");
    changed |= AddTexture("Roughness", glass.roughness_id, "0 is clear glass, higher values give frosted glass.");
    changed |= layout.AddBool({"Thin", &glass.thin,
                               "For windows modeled as a single face: light passes straight through without bending. "
                               "Leave it off for glass with a thickness, like bottles and vases."});
    return changed;
  }

  bool operator()(world::MetalMaterial& metal) const {
    const SceneEditorLayout::Section section(layout);
    // Read this from the inside out: Resolve finds the preset that fits the present values, the
    // row shows it and returns the selection, and Apply writes this into the metal and tells
    // whether that was a change. It comes before the other rows, so they show the new preset's
    // values in the same frame.
    bool changed =
        world::MetalPresets::Apply(metal, AddPresetRow(layout, "Metal", kMetals, world::MetalPresets::Resolve(metal),
                                                       "The metal, with its measured color and reflection."));
    // Just the address of the red channel is passed, so the three channels must lie next to each
    // other in memory, in the order red, green, blue.
    changed |= layout.AddRGB(
        {"Tint", &metal.tint.r, "Colors the metal, for anodized or painted metal. White keeps the metal's color."});
    changed |= AddTexture("Roughness", metal.roughness_id,
                          "0 is polished like a mirror, higher values give satin, brushed and weathered metal.");
    return changed;
  }

  // The second section is called on the left of || on purpose. With the operands swapped, a change
  // in the base rows would keep "Coating & Sheen" from being drawn in that frame.
  bool operator()(world::PBRMaterial& pbr) const {
    const bool changed = DrawBase(pbr);
    return DrawCoatingAndSheen(pbr) || changed;
  }

  // Water is described by plain values here, without texture rows, so an edit lands directly in
  // the component.
  bool operator()(WaterMaterial& water) const {
    const SceneEditorLayout::Section section(layout);
    bool changed = world::WaterPresets::Apply(
        water, AddPresetRow(layout, "Preset", kWaters, world::WaterPresets::Resolve(water),
                            "Sets the color, clarity and waves for a kind of water. Editing a value changes the "
                            "selection to Custom."));
    changed |= layout.AddRGB(
        {"Water Tint", &water.tint.r,
         "Color light takes on while it travels through the water. Deep areas show more of it than shallow ones."});
    // The logarithmic scale leaves enough travel for the short distances, where a small step makes
    // a visible difference between murky and clear water.
    changed |= layout.AddFloatSlider(
        Slider("Clarity", water, &WaterMaterial::clarity_m,
               "Distance light travels through the water before it takes on the tint. Low values give murky water "
               "where deep areas fade out, high values give a clear swimming pool.",
               kLogarithmic));
    changed |= layout.AddFloatSlider(Slider("Wave Strength", water, &WaterMaterial::wave_strength,
                                            "How rough the water is. 0 gives a perfectly calm surface."));
    return changed;
  }

  bool DrawBase(world::PBRMaterial& pbr) const {
    const SceneEditorLayout::Section section(layout);
    // Unlike the presets of metal and water, these need the world: a PBR material holds ids of
    // textures, so its values have to be looked up in other entities.
    bool changed = world::StandardPresets::Apply(
        world, pbr,
        AddPresetRow(layout, "Finish", kFinishes, world::StandardPresets::Resolve(world, pbr),
                     "Sets the roughness, metallic, coating and sheen for a common finish and keeps the color. "
                     "Replaces roughness and metallic images."));
    changed |= AddTexture("Color", material.color_id, "Base color of the material.");
    changed |= AddTexture("Roughness", pbr.roughness_id,
                          "Controls surface smoothness. 0 is mirror-smooth with sharp reflections, 1 is completely "
                          "rough with no visible reflections.");
    changed |= AddTexture("Metallic", pbr.metallic_id,
                          "Blends between non-metal (0) and metal (1). At 0, the material reflects like plastic. At 1, "
                          "it reflects like polished metal.");
    changed |= AddTexture("Opacity", material.opacity_id,
                          "Controls the opacity or transparency of the material. 0 makes the material fully "
                          "transparent, and 1 makes the material fully opaque.");
    return changed;
  }

  bool DrawCoatingAndSheen(const world::PBRMaterial& pbr) const {
    // The open state lives as a tag on the entity, so it outlasts the frame and is kept per
    // material. It is copied to a local, the section header may flip the local, and SetTag stores
    // the outcome. A click on the closed header turns false into true, sets the tag and lets the
    // rows below appear in the same frame.
    bool open = entity.Has<DrawPbrAdvancedOpen>();
    // This uses the state from before the header is drawn, so a section opened in this frame is
    // marked from the next one on.
    if (open) MarkCaptureSubject(world);
    const SceneEditorLayout::CollapsibleSection section(layout, "Coating & Sheen", open);
    SetTag<DrawPbrAdvancedOpen>(entity, open);
    if (!open) return false;

    ImGui::SeparatorText("Coating");
    bool changed = AddTexture("Strength", pbr.clearcoat_id,
                              "Adds a clear coat on top of the material, like varnish on a floor or lacquer on a car. "
                              "0 disables the coat, 1 is a full coat.");
    changed |= AddTexture("Roughness", pbr.clearcoat_roughness_id,
                          "0 gives a sharp, glossy coat, higher values a satin coat.");
    // Both halves have a row "Strength", and ImGui derives a widget's identity from its label.
    // Without this scope the two rows would share one identity and react to each other.
    const ScopedId id("Sheen");
    ImGui::SeparatorText("Sheen");
    changed |=
        AddTexture("Strength", pbr.sheen_id, "Adds the soft shine at the edges of fabrics like velvet and wool.");
    return changed;
  }

  // Looks the id up at every draw. An id without an entity gives an empty optional, which is
  // handed to the row as it is. The capture mark is set just for a texture that exists and whose
  // own editor is open.
  bool AddTexture(const char* label, util::UUID id, const char* tooltip) const {
    const auto texture = world.GetByUUID(id);
    if (texture && texture->Has<DrawTextureEditorOpen>()) MarkCaptureSubject(world);
    return layout.AddTextureEditor({label, world, texture, tooltip});
  }
};

// Shrinks the picture to the room but doesn't enlarge it beyond its scaled size, keeps its
// proportions and centers it. If Scaled leaves 512 as it is, a picture of 512 x 256 in a room of
// 300 becomes 300 x 150 without a shift. In a room of 600 it stays 512 x 256 and moves right by
// (600 - 512) / 2 = 44.
void DrawPreview(const thumbnails::ImGuiTexture& picture) {
  const auto [pixels_wide, pixels_high] = picture.GetSize();
  const float room = ImGui::GetContentRegionAvail().x;
  const float width = std::min(room, Scaled(static_cast<float>(pixels_wide)));
  ImGui::SetCursorPosX(ImGui::GetCursorPosX() + (room - width) / 2);
  ImGui::Image(picture.GetImTextureId(),
               {width, width * static_cast<float>(pixels_high) / static_cast<float>(pixels_wide)});
}

bool DrawNameAndKind(world::World& world, world::Entity entity, SceneEditorLayout& layout) {
  const SceneEditorLayout::Section section(layout);
  layout.AddImmutableText("Material Name", entity.Get<world::EntityName>().name,
                          "Name of this material, as defined in SketchUp.");
  auto& material = entity.Get<world::Material>();
  // The combo edits a copy, since a new kind has to go through ChangeType. Writing to
  // material.type directly would change the type without touching the data that belongs to it.
  MaterialType kind = material.type;
  const bool changed = layout.AddCombo({"Material Type", kKinds, &kind,
                                        "Standard covers most materials: paint, wood, stone, plastic, fabric. Use "
                                        "Glass for windows and glassware, Metal for metals and Water for pools and "
                                        "ponds."});
  if (changed) material.ChangeType(kind, world);
  return changed;
}

bool DrawEmission(SceneEditorLayout& layout, world::Material& material) {
  const SceneEditorLayout::Section section(layout, "Emission");
  world::Emission& emission = material.emission;
  bool changed = layout.AddBool(
      {"Enable", &emission.enabled, "Make this material glow and emit light into the scene, like a lamp or screen."});
  // A disabled emission shows just its switch and keeps its other values. The result still matters
  // here: switching it off is a change too.
  if (!emission.enabled) return changed;

  // Metal and water show no colour texture.
  const bool offer_texture = emission.mode == EmissionMode::kTexture || material.type == MaterialType::kGlass ||
                             material.type == MaterialType::kPBR;
  // Glass and PBR get the three modes. Metal and water get the first two, except when the mode
  // already is Texture, for instance after a change of kind: then the third stays, so that the
  // current selection is visible. Once another mode is picked, Texture is gone at the next draw.
  changed |= layout.AddRadioGroup({"Mode", std::span(kEmissionModes).first(offer_texture ? 3 : 2), &emission.mode,
                                   "Temperature gives the light a realistic color in Kelvin, Color any color. Texture "
                                   "takes the colors from the material's Color image, for TV screens and illuminated "
                                   "signs."});
  // The mode is read after the radio group has been drawn, so the row that belongs to a newly
  // picked mode appears at once. Texture has no row of its own here.
  if (emission.mode == EmissionMode::kColor) changed |= layout.AddRGB({"Color", &emission.color.r, "Emission color."});
  if (emission.mode == EmissionMode::kTemperature) {
    changed |= AddTemperatureRow(layout, emission.temperature_K, "Color temperature in Kelvin.");
  }
  changed |= layout.AddFloatDrag(Drag("Power", emission, &world::Emission::power,
                                      "Emission power. Higher values make the material brighter in the scene."));
  return changed;
}

// Read-only. The SketchUp ids are left out for a material without that component, while the UUID
// is required.
void DrawDebugInfo(world::ConstEntity entity) {
  ImTwoColumnLayout layout;
  layout.DrawHeader("Debug Info");
  layout.DrawUuid("Material ID", entity.Get<util::UUID>());
  const auto* host = entity.TryGet<world::SketchUpMaterial>();
  if (!host) return;
  layout.DrawId("SU Material ID", host->id.Value());
  layout.DrawId("Persistent Material ID", host->persistent_id);
}

}  // namespace

// The entity must have a Material, an EntityName and a UUID, which are fetched without a check.
// The thumbnail is optional: until it is there and has a texture, the page begins with the name.
void DrawMaterialProperties(world::World& world, world::Entity entity) {
  const ScrollRegion page("MaterialEditor");
  if (!page) return;

  const auto* thumbnail = entity.TryGet<thumbnails::Thumbnail>();
  if (thumbnail && thumbnail->texture) DrawPreview(*thumbnail->texture);

  auto& material = entity.Get<world::Material>();
  SceneEditorLayout layout;
  bool changed = DrawNameAndKind(world, entity, layout);
  // The visited function holds a reference into material.data, so nothing drawn inside may switch
  // the kind. That would destroy the alternative that is being edited. The switch is therefore
  // made in DrawNameAndKind, before the visit starts.
  changed |= std::visit(KindEditor{world, entity, material, layout}, material.data);
  changed |= DrawNormalMapEditor(world, entity, layout);
  changed |= DrawEmission(layout, material);
  if (world.ctx().contains<ShowEntityDebugInfo>()) DrawDebugInfo(entity);
  // Marked once after the last section, however many rows changed. A new section has to join its
  // result into changed, or its edits go unannounced.
  if (changed) entity.MarkDirty();
}

}  // namespace gui
