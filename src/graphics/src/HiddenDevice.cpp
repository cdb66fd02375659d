#include "graphics/HiddenDevice.h"

#include <epoxy/egl.h>
#include <spdlog/spdlog.h>

#include "graphics/sokol/Device.h"
#include "graphics/sokol/Readback.h"

namespace graphics {

struct HiddenDevice::Context {
  EGLDisplay display = EGL_NO_DISPLAY;
  EGLContext context = EGL_NO_CONTEXT;

  Context() {
    display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    if (!eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API)) return;

    constexpr EGLint kAttributes[] = {
        EGL_CONTEXT_MAJOR_VERSION,           4,       EGL_CONTEXT_MINOR_VERSION, 5, EGL_CONTEXT_OPENGL_PROFILE_MASK,
        EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT, EGL_NONE};
    context = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, kAttributes);
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
  }

  ~Context() {
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    if (context != EGL_NO_CONTEXT) eglDestroyContext(display, context);
    eglTerminate(display);
  }
};

HiddenDevice::HiddenDevice() : context_(std::make_unique<Context>()) {
  if (context_->context == EGL_NO_CONTEXT) {
    spdlog::error("The driver gives no OpenGL 4.5 context without a window (EGL error {:#x}).", eglGetError());
    return;
  }
  sokol::StartDevice();
}

HiddenDevice::~HiddenDevice() {
  if (!IsValid()) return;
  sokol::FinishReadbacks();
  sg_shutdown();
}

bool HiddenDevice::IsValid() const { return sg_isvalid(); }

}  // namespace graphics
