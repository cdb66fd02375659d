#pragma once

#include <string>
#include <vector>

namespace nfd {

enum class DialogKind { kOpen, kOpenMultiple, kSave, kPickFolder };

// The next dialog of this kind isn't shown. It ends at once with the paths, or as cancelled when there are none.
void AnswerNextDialog(DialogKind kind, std::vector<std::string> paths);

// Whether a save dialog takes the end of this name for an extension. The ".2" of "room v1.2" is none: an extension is a
// letter and up to four more letters or digits.
bool HasExtension(const std::string& path);

// Closes what is open as if the user had cancelled it. Returns at once.
void CancelDialogs();

}  // namespace nfd
