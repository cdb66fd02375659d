#pragma once

#include "imaging/ImageLoader.h"
#include "pbrtParser/Scene.h"
#include "util/Path.h"
#include "world/Forward.h"

// What a pbrt scene says about the view and how it is rendered, as entities.
namespace pbrtimporter {

// The scene's first camera with its film and pixel filter; nothing but a warning when there is none.
void CreateCamera(const pbrt::Scene& scene, world::World& world);

// The format gives the angle along the shorter side of the picture.
float ConvertToHorizontalFov(float fov_degrees, int width, int height);

// The first infinite light, if there is one.
void CreateEnvironment(const pbrt::Scene& scene, const util::Path& folder, const imaging::ImageLoader& loader,
                       world::World& world);

void CreateRenderMethod(const pbrt::Scene& scene, world::World& world);

// A scene that has lamps of its own and no environment stands in the dark, not under the default sky.
void CreateDarkness(world::World& world);

}  // namespace pbrtimporter
