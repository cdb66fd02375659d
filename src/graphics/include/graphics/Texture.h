#pragma once

#include <memory>

namespace graphics {

// Owns one image on the GPU. Passed around as a shared pointer to const, so that the interface, a read-back or the next
// pass can keep using a texture whose maker has already replaced it.
class Texture {
 public:
  struct State;

  Texture();
  explicit Texture(std::unique_ptr<State> state);
  Texture(Texture&& other) noexcept;
  Texture& operator=(Texture&& other) noexcept;
  ~Texture();

  bool IsValid() const;
  const State* GetState() const { return state_.get(); }

 private:
  std::unique_ptr<State> state_;
};

}  // namespace graphics
