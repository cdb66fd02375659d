#pragma once

struct ImFont;

// The look of the interface: dark, with an orange accent. Everything is laid out in pixels of the framebuffer.
namespace gui {

// What is in the font atlas. Icons are part of the regular face, as the characters U+E038 to U+E5F3.
enum class FontFace { kRegular, kBold, kHeader };

// Makes fonts and style anew for a scale: 1 gives letters 16 pixels high.
void SetupDpiScale(float scale);

// The same with the fonts that are there, stretched: blurred, but quick enough to follow a slider.
void PreviewDpiScale(float scale);

// The face for `ImGui::PushFont`.
ImFont* GetFont(FontFace face);

}  // namespace gui
