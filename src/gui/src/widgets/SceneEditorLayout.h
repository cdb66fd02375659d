#pragma once

#include <optional>
#include <string>

#include "style/Scopes.h"
#include "widgets/Card.h"
#include "widgets/EnumSelectors.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/ValueWidgets.h"

namespace gui {

struct TextureEditorParams;

// The grammar of the editor's pages: sections, and in them rows of a label over a control of the full width. One for
// each page and frame. A row returns whether the user changed its value.
class SceneEditorLayout {
 public:
  // A dark panel around the rows that are added during its life.
  class Section {
   public:
    explicit Section(SceneEditorLayout& layout, const char* title = nullptr);
    ~Section();

   private:
    ScopedId id_;
    std::optional<Card> card_;
  };

  // A click on the title opens and closes it. The caller adds the rows only while `open` is true.
  class CollapsibleSection {
   public:
    CollapsibleSection(SceneEditorLayout& layout, const char* title, bool& open);

   private:
    Section section_;
  };

  void AddHeader(const char* text);
  void AddImmutableText(const char* label, const std::string& text, const char* tooltip = nullptr);
  template <class Id>
  void AddCopyableId(const char* label, Id id) {
    AddLabel(label);
    DrawCopyableId(id);
    AddSpacing();
  }
  // For a control of the caller's, which gets the full width.
  void AddLabel(const char* label, const char* tooltip = nullptr);
  void AddSpacing(float height = 0);

  bool AddFloatSlider(FloatSliderParams&& params);
  bool AddFloatDrag(FloatDragParams&& params);
  bool AddPercentageSlider(PercentageSliderParams&& params);
  bool AddIntSlider(IntSliderParams&& params);
  bool AddColorTemperatureSlider(ColorTemperatureSliderParams&& params);
  bool AddRGB(RGBParams&& params);
  bool AddBool(CheckboxParams&& params);
  bool AddSegmentedControl(const EnumSelectorParams& params);
  bool AddCombo(const EnumSelectorParams& params);
  bool AddRadioGroup(const EnumSelectorParams& params);
  bool AddTextureEditor(TextureEditorParams&& params);  // defined with the texture editor

 private:
  int section_count_ = 0;
};

}  // namespace gui
