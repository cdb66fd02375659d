/*
 * Ties a sokol image to the lifetime of a Texture: MakeTexture creates it from a description, and
 * the last owner's State destroys it.
 */
#include "graphics/Texture.h"

#include "graphics/sokol/Texture.h"

namespace graphics {

struct Texture::State {
  sg_image image;

  ~State() {
    if (image.id != SG_INVALID_ID) sg_destroy_image(image);
  }
};

Texture::Texture() = default;
Texture::Texture(std::unique_ptr<State> state) : state_(std::move(state)) {}
Texture::Texture(Texture&& other) noexcept = default;
Texture& Texture::operator=(Texture&& other) noexcept = default;
Texture::~Texture() = default;

bool Texture::IsValid() const { return sokol::GetSokolImage(*this).id != SG_INVALID_ID; }

namespace sokol {

std::shared_ptr<const Texture> MakeTexture(const sg_image_desc& desc) {
  return std::make_shared<const Texture>(std::unique_ptr<Texture::State>(new Texture::State{sg_make_image(desc)}));
}

// A default-constructed or moved-from texture has no state and gives a zeroed image, whose id is
// SG_INVALID_ID, so IsValid returns false.
sg_image GetSokolImage(const Texture& texture) {
  const Texture::State* state = texture.GetState();
  return state ? state->image : sg_image{};
}

}  // namespace sokol
}  // namespace graphics
