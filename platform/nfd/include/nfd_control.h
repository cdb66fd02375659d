#pragma once

#include <string>
#include <vector>

namespace nfd {

enum class DialogKind { kOpen, kOpenMultiple, kSave, kPickFolder };

// The next dialog of this kind isn't shown. It ends at once with the paths, or as cancelled when there are none.
void AnswerNextDialog(DialogKind kind, std::vector<std::string> paths);

// Closes what is open as if the user had cancelled it. Returns at once.
void CancelDialogs();

}  // namespace nfd
