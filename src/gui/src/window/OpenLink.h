#pragma once

#include <string>

namespace gui {

// Opens a web page in the user's browser. Does nothing for addresses that aren't http or https.
void OpenLink(const std::string& url);

}  // namespace gui
