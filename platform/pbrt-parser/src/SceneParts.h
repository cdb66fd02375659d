#pragma once

#include <map>
#include <string>

#include "Parameters.h"
#include "pbrtParser/Scene.h"

// The parts of a scene, made from the parameters of their directives.
namespace pbrt {

using Textures = std::map<std::string, Texture::SP, std::less<>>;

// Tells the user what is passed over.
void Report(const std::string& what);

Texture::SP MakeTexture(const std::string& kind, const Parameters& parameters, const Textures& textures);

// Null for kinds that the format doesn't have.
Material::SP MakeMaterial(const std::string& kind, const Parameters& parameters, const Textures& textures);

AreaLight::SP MakeAreaLight(const Parameters& parameters);
LightSource::SP MakeLight(const std::string& kind, const Parameters& parameters);

// In its own space. A mesh file is looked up in the folder; throws std::runtime_error when it can't be read.
Shape::SP MakeShape(const std::string& kind, const Parameters& parameters, const std::string& folder);

// Brings a mesh from its own space into the world and turns it over where the format says so.
void PlaceMesh(const affine3f& transform, bool reverse_orientation, TriangleMesh& mesh);

}  // namespace pbrt
