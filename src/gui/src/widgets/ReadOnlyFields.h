#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "cgmath/Affine3d.h"
#include "util/Path.h"
#include "util/UUID.h"

// Values that are there to be read, in the look of disabled inputs. Each is as wide as the next item.
namespace gui {

void DrawReadOnlyTextBox(std::string_view text);
void DrawReadOnlyMultilineTextBox(const std::string& text);

// With a button that puts the number on the clipboard, in decimal. A UUID is shown in hexadecimal.
void DrawCopyableId(util::UUID id);
void DrawCopyableId(std::int64_t id);

// With a button that puts it on the clipboard.
void DrawCopyableText(const std::string& text);

// The name of the file, and the whole path as its tooltip. `missing` puts a warning before it.
void DrawImagePathField(const util::Path& path, bool missing = false);

// Three rows of four numbers, the last column being the translation.
void DrawMatrix3x4ReadOnly(const cgmath::Affine3d& transform);
// Its twin for editing. True on a change.
bool DrawMatrix3x4(cgmath::Affine3d& transform);

}  // namespace gui
