/*
 * Ties the lifetime of OpenGL objects to C++ values, with a separate type for each kind, so that a
 * texture can't be moved into a buffer. Wrappers can be moved but not copied, and one that holds a
 * name must be destroyed while the context is current.
 */
#pragma once

#include <epoxy/gl.h>

#include <utility>

namespace sokol {

// Owns the name of one OpenGL object.
template <void (*Delete)(GLuint)>
class GlObject {
 public:
  GlObject() = default;
  explicit GlObject(GLuint name) : name_(name) {}
  GlObject(GlObject&& other) noexcept : name_(std::exchange(other.name_, 0)) {}
  GlObject& operator=(GlObject&& other) noexcept {
    // The old name goes to `other`, whose destructor deletes it.
    std::swap(name_, other.name_);
    return *this;
  }
  ~GlObject() {
    if (name_ != 0) Delete(name_);
  }

  GLuint Name() const { return name_; }

 private:
  GLuint name_ = 0;
};

// Epoxy's entry points are pointers set at run time, which can't be template arguments; these
// functions can.
inline void DeleteBuffer(GLuint name) { glDeleteBuffers(1, &name); }
inline void DeleteTexture(GLuint name) { glDeleteTextures(1, &name); }
inline void DeleteSampler(GLuint name) { glDeleteSamplers(1, &name); }
inline void DeleteFramebuffer(GLuint name) { glDeleteFramebuffers(1, &name); }
inline void DeleteVertexArray(GLuint name) { glDeleteVertexArrays(1, &name); }
inline void DeleteShader(GLuint name) { glDeleteShader(name); }
inline void DeleteProgram(GLuint name) { glDeleteProgram(name); }

using GlBuffer = GlObject<DeleteBuffer>;
using GlTexture = GlObject<DeleteTexture>;
using GlSampler = GlObject<DeleteSampler>;
using GlFramebuffer = GlObject<DeleteFramebuffer>;
using GlVertexArray = GlObject<DeleteVertexArray>;
using GlShader = GlObject<DeleteShader>;
using GlProgram = GlObject<DeleteProgram>;

}  // namespace sokol
