#pragma once

#include "Picture.h"

// A renderer that splats each sample on the pixels around it blurs the noise along with the picture: a firefly becomes
// a blob, and grain looks like a texture. So the network works on a picture from which that blur is taken out, where
// the noise of each pixel is its own again, and its result gets the blur back.
//
// The blur is a kernel of (spill, 1 - 2 spill, spill) along rows and columns.
namespace oidn {

// Read off the finest detail, which is mostly noise. A wrong guess costs quality, never light: Blur undoes Sharpen.
float EstimateSpill(const Picture& picture);

// Colours may come out negative.
void Sharpen(Picture& picture, float spill);
void Blur(Picture& picture, float spill);

}  // namespace oidn
