/*
 * Draws the form for saving a material and keeps its entries between frames. GetForm attaches a
 * MaterialSaveContext to the material at the first draw, the fields edit it in place, and the
 * button copies it into a MaterialSaveRequest. Nothing is saved here: the request is left on the
 * entity for others to handle.
 */
#include "scene_editor/materials/MaterialSavePanel.h"

#include <set>
#include <string>
#include <utility>

#include "assetlibrary/AssetLibrary.h"
#include "config/AppSettings.h"
#include "scene_editor/ScrollRegion.h"
#include "style/ImGui.h"
#include "widgets/Buttons.h"
#include "widgets/ImInputWithAutoComplete.h"
#include "widgets/SceneEditorLayout.h"
#include "widgets/Text.h"
#include "world/World.h"
#include "world/materials/MaterialRequests.h"

namespace gui {
namespace {

// Component of a material.
struct MaterialSaveContext {
  std::string material_name;
  std::string author_name;
  std::set<std::string> tags;
  ImInputWithAutoComplete category_input{"Category"};
  ImInputWithAutoComplete tag_input{"Tags"};
  bool awaits_tag = false;  // after Enter the next one is typed
};

// The defaults are filled in once, when the form is made. A later change of the material's name or
// of the author in the settings doesn't reach an existing form. Without a library the two inputs
// stay as constructed, with no suggestions passed in.
MaterialSaveContext& GetForm(const world::World& world, world::Entity material) {
  if (auto* form = material.TryGet<MaterialSaveContext>()) return *form;

  auto& form = material.Emplace<MaterialSaveContext>();
  form.material_name = material.Get<world::EntityName>().name;
  form.author_name = world.ctx().get<config::AppSettings>().asset_author_name;
  if (const auto* library = world.ctx().find<const asslib::AssetLibrary>()) {
    form.category_input =
        ImInputWithAutoComplete("Category", library->index.GetCategories(asslib::AssetType::kMaterial));
    form.tag_input = ImInputWithAutoComplete("Tags", library->index.GetTags(asslib::AssetType::kMaterial));
  }
  return form;
}

// Returns whether the user removed it.
bool DrawChip(const std::string& tag, bool is_first) {
  const ImGuiStyle& style = ImGui::GetStyle();
  const float button = style.ItemInnerSpacing.x + GetButtonWidth("\uE1B0");
  // The room for the remove button is taken off first, so a long tag is cut and its button stays
  // visible.
  const std::string label = Shorten(" \uE181 " + tag, ImGui::GetContentRegionAvail().x - button);
  if (!is_first) SameLineIfFits(ImGui::CalcTextSize(label.c_str()).x + button);

  ImGui::BeginGroup();
  DrawLabel(label.c_str());
  ImGui::SameLine(0, style.ItemInnerSpacing.x);
  const bool removed = DrawFlatButton("\uE1B0###Remove", "Remove the tag");
  ImGui::EndGroup();
  // After EndGroup the last item is the whole group, so the frame encloses label and button.
  ImGui::GetWindowDrawList()->AddRect(ImGui::GetItemRectMin(), ImGui::GetItemRectMax(),
                                      ImGui::GetColorU32(ImGuiCol_Border), style.FrameRounding);
  return removed;
}

// Empties the input in any case. Empty text adds nothing, and the set ignores a tag it already
// has.
void AddTypedTag(MaterialSaveContext& form) {
  const std::string typed = std::exchange(form.tag_input.text, {});
  if (!typed.empty()) form.tags.insert(typed);
}

void DrawTags(SceneEditorLayout& layout, MaterialSaveContext& form) {
  layout.AddLabel("Tag");
  // Has to precede the input, as ImGui gives the focus to the next widget. The flag is renewed by
  // each draw of the input.
  if (form.awaits_tag) ImGui::SetKeyboardFocusHere();
  const bool entered = form.awaits_tag = form.tag_input.Draw();
  const std::string& typed = form.tag_input.text;
  // The button stands left of || so that it is drawn in the frame of an Enter as well.
  if (DrawButton("Add Tag", nullptr, !typed.empty() && !form.tags.contains(typed)) || entered) AddTypedTag(form);
  ImGui::SameLine();
  if (DrawButton("Clear All", nullptr, !form.tags.empty())) form.tags.clear();

  int index = 0;
  // Drawing and removing share one pass. For the tags "oak" and "wood" the ids are 0 and 1, and
  // just "oak" starts a new line.
  std::erase_if(form.tags, [&index](const std::string& tag) {
    const ScopedId id(index);
    return DrawChip(tag, index++ == 0);
  });
}

void DrawFields(SceneEditorLayout& layout, MaterialSaveContext& form) {
  const SceneEditorLayout::Section section(layout);
  layout.AddLabel("Material Name");
  ImGui::InputText("##MaterialName", &form.material_name);
  layout.AddSpacing();
  layout.AddLabel("Author Name");
  ImGui::InputText("##AuthorName", &form.author_name);
  layout.AddSpacing();
  layout.AddLabel("Category");
  form.category_input.Draw();
  layout.AddSpacing();
  DrawTags(layout, form);
}

}  // namespace

bool DrawMaterialSavePanel(const world::World& world, world::Entity material) {
  const ScrollRegion page("MaterialSavePanel");
  if (!page) return false;

  MaterialSaveContext& form = GetForm(world, material);
  SceneEditorLayout layout;
  DrawFields(layout, form);

  const std::string& category = form.category_input.text;
  const bool complete = !form.material_name.empty() && !form.author_name.empty() && !category.empty();
  if (!DrawButton("Save Material", complete ? nullptr : "Needs a name, an author and a category.", complete)) {
    return false;
  }
  // Takes along a tag that was typed but not yet added, so it must run before the request copies
  // the tags.
  AddTypedTag(form);
  material.EmplaceOrReplace<world::MaterialSaveRequest>(form.material_name, form.author_name, category, form.tags);
  return true;
}

}  // namespace gui
