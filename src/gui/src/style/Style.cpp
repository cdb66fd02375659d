/*
 * Builds the font atlas and the style of the interface for a scale. SetupDpiScale rasterises the
 * fonts at their new size and then goes through PreviewDpiScale, which sets colours and sizes and
 * stretches whatever fonts the atlas holds. So the preview can run alone while a scale is being
 * chosen, but only after a first setup, since it reads the size of the first font. The order in
 * which LoadFonts adds the faces is shared with the FontFace enum, by which GetFont looks them up.
 */
#include "style/Style.h"

#include <imgui.h>

#include <cmath>
#include <cstdint>
#include <string>
#include <vector>

#include "resources/Resource.h"

namespace gui {
namespace {

// The letters of all languages that Latin, Greek and Cyrillic are written for, Vietnamese included; quotes, dashes and
// the euro.
constexpr ImWchar kTextRanges[] = {0x0020, 0x024F, 0x0300, 0x052F, 0x1EA0, 0x1EF9, 0x2010, 0x2044, 0x20AC, 0x20AC, 0};
constexpr ImWchar kIconRanges[] = {0xE038, 0xE5F3, 0};

using FontFile = std::vector<std::uint8_t>;

// The atlas reads the bytes of a font at each rebuild and leaves them here.
FontFile& GetMediumFont() {
  // Loaded at the first call and kept until the program ends, so a change of scale doesn't read
  // the resource again.
  static FontFile file = resources::LoadRawBytesFromResource("resources/fonts/Roboto-Medium.ttf");
  return file;
}
FontFile& GetBoldFont() {
  static FontFile file = resources::LoadRawBytesFromResource("resources/fonts/Roboto-Bold.ttf");
  return file;
}
FontFile& GetIconFont() {
  static FontFile file = resources::LoadRawBytesFromResource("resources/fonts/Lucide.ttf");
  return file;
}

void AddFont(ImFontAtlas& atlas, FontFile& file, float size, const ImWchar* ranges, ImFontConfig config) {
  // Otherwise the atlas would free memory that belongs to the vector. It keeps a pointer to the
  // ranges as well, so these must also live on, as the constants above do.
  config.FontDataOwnedByAtlas = false;
  atlas.AddFontFromMemoryTTF(file.data(), static_cast<int>(file.size()), size, &config, ranges);
}

// The format needs one %d for the size in whole pixels: at scale 1.5 the regular face is named
// "Roboto/Lucide/24px".
ImFontConfig Name(const char* format, float size) {
  ImFontConfig config;
  std::snprintf(config.Name, sizeof(config.Name), format, static_cast<int>(size));
  config.OversampleH = 2;
  return config;
}

// Whole pixels only: scale 1.25 gives 20, and 1.3 gives 20.8, cut to 20.
float GetFontSize(float scale) { return std::floor(16 * scale); }

void LoadFonts(ImFontAtlas& atlas, float scale) {
  const float size = GetFontSize(scale);
  const float header_size = std::floor(1.15f * size);
  ImFontConfig icons;
  // Merged glyphs go into the font added just before them and make no font of their own.
  icons.MergeMode = true;
  icons.GlyphOffset.y = std::floor(3 * scale);
  // Narrow icons still take up a square of the font's size, so that texts after them line up.
  icons.GlyphMinAdvanceX = size;
  icons.OversampleH = 1;  // there are so many that they would fill most of the texture

  // This destroys the old fonts: a pointer from GetFont must not be kept across it. The calls
  // below must follow the order of FontFace, with the icons directly after the regular face.
  atlas.Clear();
  AddFont(atlas, GetMediumFont(), size, kTextRanges, Name("Roboto/Lucide/%dpx", size));
  AddFont(atlas, GetIconFont(), size, kIconRanges, icons);
  AddFont(atlas, GetBoldFont(), size, kTextRanges, Name("Roboto-Bold/%dpx", size));
  AddFont(atlas, GetBoldFont(), header_size, kTextRanges, Name("Roboto-Bold/%dpx", header_size));
}

// From 0xRRGGBBAA.
ImVec4 Color(std::uint32_t rgba) {
  // IM_COL32 puts the bytes in the order that the library expects. 0xFF9306FF is split into 255,
  // 147, 6 and 255, which become floats from 0 to 1.
  return ImGui::ColorConvertU32ToFloat4(IM_COL32(rgba >> 24, (rgba >> 16) & 0xFF, (rgba >> 8) & 0xFF, rgba & 0xFF));
}

void SetColors(ImGuiStyle& style) {
  struct Entry {
    ImGuiCol index;
    std::uint32_t rgba;
  };
  constexpr Entry kColors[] = {
      {ImGuiCol_Text, 0xEBE9E6FF},
      {ImGuiCol_TextDisabled, 0x9C9D9BFF},  // hints too: legible on everything that a text stands on at rest
      {ImGuiCol_WindowBg, 0x1D1E1FFF},
      {ImGuiCol_ChildBg, 0x00000000},
      {ImGuiCol_PopupBg, 0x28292AFF},
      {ImGuiCol_Border, 0x4C4F526E},
      {ImGuiCol_BorderShadow, 0x00000000},
      {ImGuiCol_FrameBg, 0x313335FF},
      {ImGuiCol_FrameBgHovered, 0x3E4144FF},
      {ImGuiCol_FrameBgActive, 0x4A4D50FF},
      {ImGuiCol_TitleBg, 0x242526FF},
      {ImGuiCol_TitleBgActive, 0x242526FF},
      {ImGuiCol_TitleBgCollapsed, 0x242526FF},
      {ImGuiCol_MenuBarBg, 0x1A1B1CFF},
      {ImGuiCol_ScrollbarBg, 0x1D1E1FFF},
      {ImGuiCol_ScrollbarGrab, 0x54575AFF},
      {ImGuiCol_ScrollbarGrabHovered, 0xB1B1AEFF},
      {ImGuiCol_ScrollbarGrabActive, 0xEBE9E6FF},
      {ImGuiCol_CheckMark, 0xFF9306FF},
      {ImGuiCol_SliderGrab, 0xC8C4BEFF},
      {ImGuiCol_SliderGrabActive, 0xEBE9E6FF},
      {ImGuiCol_Button, 0x313335FF},
      {ImGuiCol_ButtonHovered, 0x3E4144FF},
      {ImGuiCol_ButtonActive, 0x4A4D50FF},
      {ImGuiCol_Header, 0x2B2D2FFF},
      {ImGuiCol_HeaderHovered, 0x373A3DFF},
      {ImGuiCol_HeaderActive, 0xFF930628},
      {ImGuiCol_Separator, 0x4C4F5241},
      {ImGuiCol_SeparatorHovered, 0xFF93065A},
      {ImGuiCol_SeparatorActive, 0xFF9306FF},
      {ImGuiCol_ResizeGrip, 0x313335FF},
      {ImGuiCol_ResizeGripHovered, 0xFF93065A},
      {ImGuiCol_ResizeGripActive, 0xFF9306FF},
      {ImGuiCol_Tab, 0x1D1E1FFF},
      {ImGuiCol_TabHovered, 0x2D2F31FF},
      {ImGuiCol_TabActive, 0x313335FF},
      {ImGuiCol_TabUnfocused, 0x1D1E1FFF},
      {ImGuiCol_TabUnfocusedActive, 0x313335FF},
      {ImGuiCol_PlotLines, 0xFF9306FF},
      {ImGuiCol_PlotLinesHovered, 0xFFA83CFF},
      {ImGuiCol_PlotHistogram, 0xFF9306FF},
      {ImGuiCol_PlotHistogramHovered, 0xFFA83CFF},
      {ImGuiCol_TableHeaderBg, 0x2B2D2FFF},
      {ImGuiCol_TableBorderStrong, 0x4C4F526E},
      {ImGuiCol_TableBorderLight, 0x4C4F5241},
      {ImGuiCol_TextSelectedBg, 0xFF930628},
      {ImGuiCol_DragDropTarget, 0xFF93065A},
      {ImGuiCol_NavHighlight, 0xFF93065A},
      {ImGuiCol_NavWindowingHighlight, 0xFF93065A},
  };
  for (const auto [index, rgba] : kColors) style.Colors[index] = Color(rgba);
  style.Colors[ImGuiCol_TableRowBg] = {0, 0, 0, 0};
  // White at 0.025 is about 6 of 255, just enough to tell every other row apart.
  style.Colors[ImGuiCol_TableRowBgAlt] = {1, 1, 1, 0.025f};
  style.Colors[ImGuiCol_NavWindowingDimBg] = {0, 0, 0, 0.35f};
  style.Colors[ImGuiCol_ModalWindowDimBg] = {0, 0, 0, 0.5f};
}

// Pixels at scale 1. ScaleAllSizes later multiplies them and rounds down, so a padding of 5
// becomes 7 at scale 1.5. It leaves border widths alone: the window's stays 1 at any scale.
void SetSizes(ImGuiStyle& style) {
  style.WindowPadding = {12, 12};
  style.WindowRounding = 0;
  style.WindowBorderSize = 1;
  style.ChildRounding = 4;
  style.PopupRounding = 8;
  style.FramePadding = {8, 5};
  style.FrameRounding = 5;
  style.FrameBorderSize = 0;
  style.ItemSpacing = {8, 8};
  style.ItemInnerSpacing = {6, 4};
  style.CellPadding = {6, 5};
  style.IndentSpacing = 14;
  style.ScrollbarSize = 12;
  style.ScrollbarRounding = 6;
  style.GrabMinSize = 10;
  style.GrabRounding = 12;
  style.TabRounding = 4;
}

}  // namespace

void SetupDpiScale(float scale) {
  // The fonts come first, because the preview measures against the atlas. Right after loading, the
  // stretch is therefore 1.
  LoadFonts(*ImGui::GetIO().Fonts, scale);
  PreviewDpiScale(scale);
}

void PreviewDpiScale(float scale) {
  ImGuiIO& io = ImGui::GetIO();
  // The first entry is the regular face. If it was made with 16 pixels and the scale is now 1.5,
  // the fonts are stretched by 24 / 16 = 1.5.
  io.FontGlobalScale = GetFontSize(scale) / io.Fonts->ConfigData.front().SizePixels;

  // From the defaults each time, so that scales don't add up.
  ImGuiStyle& style = ImGui::GetStyle();
  style = ImGuiStyle();
  SetColors(style);
  SetSizes(style);
  // Must come last, as it multiplies what SetSizes has just written.
  style.ScaleAllSizes(scale);
}

// Valid until the next SetupDpiScale, so fetch it again for each use.
ImFont* GetFont(FontFace face) { return ImGui::GetIO().Fonts->Fonts[static_cast<int>(face)]; }

}  // namespace gui
