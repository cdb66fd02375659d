#pragma once

namespace gui {

// Something to smile at while a model loads. Any number gives one.
const char* GetLoadingMessage(int number);

}  // namespace gui
