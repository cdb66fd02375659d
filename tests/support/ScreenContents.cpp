/*
 * Reconstructs what a frame shows from Dear ImGui's internals. Texts come from the triangles in
 * each shown window's draw list, whose texture coordinates are matched with the glyphs of the font
 * atlas. Controls are noted as items are added during the frame, in a list that starts afresh with
 * a frame's first item. Both are clipped to what is visible, so the readers must run after a frame
 * has been drawn and before the next begins.
 */
#include "ScreenContents.h"

#include <cmath>
#include <map>
#include <utility>

// Debian's Dear ImGui has no hooks for tests. So texts are read back from the glyphs in its draw lists, and the linker
// hands us the calls of ImGui::ItemAdd, with which each widget announces itself.
namespace {

std::vector<ScreenControl> controls;
int controls_frame = 0;

struct Glyph {
  const ImFont* font;
  const ImFontGlyph* glyph;
};

// By the corner of their place in the atlas.
using Glyphs = std::map<std::pair<float, float>, Glyph>;

Glyphs IndexGlyphs() {
  Glyphs glyphs;
  for (const ImFont* font : ImGui::GetIO().Fonts->Fonts) {
    for (const ImFontGlyph& glyph : font->Glyphs) {
      if (glyph.Visible) glyphs.emplace(std::pair(glyph.U0, glyph.V0), Glyph{font, &glyph});
    }
  }
  return glyphs;
}

void ReadTexts(ImGuiWindow* window, const Glyphs& glyphs, std::vector<ScreenText>& texts) {
  constexpr float kTolerance = 0.05f;  // pixels
  constexpr int kMostSpaces = 3;

  const ImDrawList& list = *window->DrawList;
  for (const ImDrawCmd& command : list.CmdBuffer) {
    if (command.TextureId != ImGui::GetIO().Fonts->TexID) continue;
    const std::size_t first_text = texts.size();
    // No glyph can continue from here, so the first one of each command opens a new text and
    // texts.back() is never used on an empty list.
    ImVec2 pen(-FLT_MAX, -FLT_MAX);
    for (unsigned int i = 0; i < command.ElemCount; i += 3) {
      const ImDrawIdx* triangle = &list.IdxBuffer[static_cast<int>(command.IdxOffset + i)];
      const ImDrawVert& corner = list.VtxBuffer[static_cast<int>(command.VtxOffset + triangle[0])];
      const auto found = glyphs.find({corner.uv.x, corner.uv.y});
      // Both triangles of a glyph begin at its corner.
      if (found == glyphs.end() || triangle[1] != triangle[0] + 1) continue;

      // Spaces aren't drawn: a glyph goes on with a text if the gap is a whole number of them.
      const auto [font, glyph] = found->second;
      const ImVec2 origin(corner.pos.x - glyph->X0, corner.pos.y - glyph->Y0);
      const float space = font->GetCharAdvance(' ');
      // With a space of 4 pixels and the pen at 100, a glyph at 108 adds two spaces; one at 106
      // rounds to two as well but misses by 2 pixels and starts a new text.
      const float spaces = std::round((origin.x - pen.x) / space);
      const bool goes_on = std::abs(origin.y - pen.y) < kTolerance && spaces >= 0 && spaces <= kMostSpaces &&
                           std::abs(origin.x - pen.x - spaces * space) < kTolerance;
      if (goes_on) {
        texts.back().text.append(static_cast<std::size_t>(spaces), ' ');
      } else {
        texts.push_back({.place = {origin, origin}, .window = window});
      }
      pen = {origin.x + glyph->AdvanceX, origin.y};

      char character[5];
      texts.back().text += ImTextCharToUtf8(character, glyph->Codepoint);
      texts.back().place.Max = {pen.x, pen.y + font->FontSize};
    }

    const ImRect clip(command.ClipRect);
    for (std::size_t i = first_text; i < texts.size(); ++i) {
      // Compared before the clipping below, which would hide the difference; one pixel of overhang
      // is tolerated.
      texts[i].cut_off = texts[i].place.Min.x < clip.Min.x - 1 || texts[i].place.Max.x > clip.Max.x + 1;
      texts[i].place.ClipWithFull(clip);
    }
  }
}

bool IsInSight(const ImRect& place) { return place.GetWidth() >= 2 && place.GetHeight() >= 2; }

bool IsShown(const ImGuiWindow* window) { return window->Active && !window->Hidden; }

}  // namespace

bool RealItemAdd(const ImRect&, ImGuiID, const ImRect*, ImGuiItemFlags) asm("__real_" ITEM_ADD_SYMBOL);
bool RecordItemAdd(const ImRect&, ImGuiID, const ImRect*, ImGuiItemFlags) asm("__wrap_" ITEM_ADD_SYMBOL);

bool RecordItemAdd(const ImRect& bounds, ImGuiID id, const ImRect* frame, ImGuiItemFlags flags) {
  const ImGuiContext& g = *GImGui;
  // The exchange stores the current frame and returns the previous one, so the list is emptied
  // once per frame.
  if (std::exchange(controls_frame, g.FrameCount) != g.FrameCount) controls.clear();

  ImGuiWindow* window = g.CurrentWindow;
  ImRect place = frame ? *frame : bounds;
  place.ClipWithFull(window->ClipRect);
  // Items without an id take no input, and the one that EndChild adds stands for the whole child
  // window.
  if (id != 0 && !g.WithinEndChild && IsInSight(place)) {
    const bool enabled = !((g.CurrentItemFlags | flags) & ImGuiItemFlags_Disabled);
    controls.push_back({id, window->IDStack.back(), bounds, place, window, enabled});
  }
  return RealItemAdd(bounds, id, frame, flags);
}

std::vector<ScreenText> ReadScreenTexts() {
  const Glyphs glyphs = IndexGlyphs();
  std::vector<ScreenText> texts;
  for (ImGuiWindow* window : GImGui->Windows) {
    if (IsShown(window)) ReadTexts(window, glyphs, texts);
  }
  std::erase_if(texts, [](const ScreenText& text) { return !IsInSight(text.place); });
  return texts;
}

std::vector<ScreenControl> ReadScreenControls() {
  // A frame without items doesn't reach RecordItemAdd, so the list would still hold an older
  // frame's controls.
  if (controls_frame != ImGui::GetFrameCount()) return {};
  std::vector<ScreenControl> shown = controls;
  std::erase_if(shown, [](const ScreenControl& control) { return !IsShown(control.window); });
  return shown;
}
