#pragma once

#include <optional>
#include <string>

namespace gui {

// Opens a web page in the user's browser. Does nothing for addresses that aren't http or https.
void OpenLink(const std::string& url);

// The address of a page that could not be opened, once.
std::optional<std::string> TakeUnopenedLink();

}  // namespace gui
