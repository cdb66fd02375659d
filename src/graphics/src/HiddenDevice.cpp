/*
 * Creates an OpenGL context through EGL without any surface and runs the sokol device on it. The
 * display is shared by the whole process, whereas each HiddenDevice has its own context.
 * Construction goes from display to context to device, and destruction goes the other way.
 */
#include "graphics/HiddenDevice.h"

#include <epoxy/egl.h>
#include <spdlog/spdlog.h>

#include "graphics/sokol/Device.h"
#include "graphics/sokol/Readback.h"

namespace graphics {
namespace {

// Stays for good: a driver that is loaded anew for each device takes its time and loses some memory.
EGLDisplay GetDisplay() {
  // Runs once, so a failure is remembered too and later devices don't try again.
  static const EGLDisplay display = [] {
    // Calls that no driver provides would end the process.
    if (!epoxy_has_egl() || !epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless")) {
      return EGL_NO_DISPLAY;
    }
    const EGLDisplay surfaceless =
        eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    return eglInitialize(surfaceless, nullptr, nullptr) ? surfaceless : EGL_NO_DISPLAY;
  }();
  return display;
}

}  // namespace

struct HiddenDevice::Context {
  EGLContext context = EGL_NO_CONTEXT;

  Context() {
    // Returning early leaves the context at EGL_NO_CONTEXT, which is how the device learns of the
    // failure.
    if (GetDisplay() == EGL_NO_DISPLAY || !eglBindAPI(EGL_OPENGL_API)) return;

    constexpr EGLint kAttributes[] = {
        EGL_CONTEXT_MAJOR_VERSION,           4,       EGL_CONTEXT_MINOR_VERSION, 5, EGL_CONTEXT_OPENGL_PROFILE_MASK,
        EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT, EGL_NONE};
    context = eglCreateContext(GetDisplay(), EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, kAttributes);
    // No surface is needed, because drawing goes to images. After a failed creation this call
    // binds no context.
    eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context);
  }

  ~Context() {
    if (context == EGL_NO_CONTEXT) return;
    // A context that is still current would only be marked for deletion, so it is released first.
    eglMakeCurrent(GetDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(GetDisplay(), context);
    eglReleaseThread();
  }
};

HiddenDevice::HiddenDevice() : context_(std::make_unique<Context>()) {
  if (context_->context == EGL_NO_CONTEXT) {
    spdlog::error("The driver gives no OpenGL 4.5 context without a window.");
    return;
  }
  sokol::StartDevice();
}

HiddenDevice::~HiddenDevice() {
  if (!IsValid()) return;
  // Both calls need the context, which is still current: `context_` is destroyed only after this
  // body.
  sokol::FinishReadbacks();
  sg_shutdown();
}

bool HiddenDevice::IsValid() const { return sg_isvalid(); }

}  // namespace graphics
