#include "device.h"

#include <epoxy/egl.h>
#include <epoxy/glx.h>

#include <string_view>

namespace sokol {

Device& TheDevice() {
  // Never destroyed: textures owned by other process-wide objects may go after it, when no context is left.
  static auto* device = new Device;
  return *device;
}

void Log(LogLevel level, const std::string& message, std::source_location where) {
  const sg_logger& logger = TheDevice().logger;
  if (logger.func) logger.func("sg", level, 0, message.c_str(), where.line(), where.file_name(), logger.user_data);
}

namespace {

// Mesa's renderers for machines without a GPU crash when they fill an image of 2 GB: they count its bytes in an int.
size_t FindLargestImage() {
  const std::string_view renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  const bool is_software = renderer.starts_with("llvmpipe") || renderer.starts_with("softpipe");
  return is_software ? INT32_MAX : SIZE_MAX;
}

// Asked first, since OpenGL calls without a context end the process, as do calls of EGL where it isn't installed.
bool HasCurrentContext() {
  return (epoxy_has_egl() && eglGetCurrentContext() != EGL_NO_CONTEXT) || glXGetCurrentContext() != nullptr;
}

}  // namespace
}  // namespace sokol

using namespace sokol;

void sg_setup(const sg_desc& desc) {
  Device& device = TheDevice();
  device.logger = desc.logger;
  if (!HasCurrentContext()) return Log(kError, "No OpenGL context is current.");
  if (!epoxy_is_desktop_gl() || epoxy_gl_version() < 45) {
    return Log(kError, std::string("OpenGL 4.5 is needed, but the driver offers ") +
                           reinterpret_cast<const char*>(glGetString(GL_VERSION)) + ".");
  }

  device.largest_image = FindLargestImage();
  device.defaults = desc.environment.defaults;
  device.buffers.SetCapacity(desc.buffer_pool_size);
  device.images.SetCapacity(desc.image_pool_size);
  device.samplers.SetCapacity(desc.sampler_pool_size);
  device.shaders.SetCapacity(desc.shader_pool_size);
  device.pipelines.SetCapacity(desc.pipeline_pool_size);
  device.views.SetCapacity(desc.view_pool_size);
  device.valid = true;
}

void sg_shutdown() {
  Device& device = TheDevice();
  device.views.Clear();
  device.pipelines.Clear();
  device.shaders.Clear();
  device.samplers.Clear();
  device.images.Clear();
  device.buffers.Clear();
  device.pass = {};
  device.valid = false;
}

bool sg_isvalid() { return TheDevice().valid; }

void sg_commit() {
  TheDevice().stats = {};
  if (sg_isvalid()) glFlush();
}

sg_stats sg_query_stats() { return TheDevice().stats; }
