#include "gui/ImSplashScreen.h"

namespace gui {

void ImSplashScreen::Draw(ImTextureCache&, int) {}

}  // namespace gui
