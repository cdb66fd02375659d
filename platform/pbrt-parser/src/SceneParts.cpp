/*
 * Builds the textures, materials, lights and shapes of a scene from the kind and parameters of a
 * directive. Each Make function compares the kind with the names it knows, creates the matching
 * object and fills it, mostly with the object's own initial value as the fallback for a missing
 * parameter. Textures are looked up by name in a map the caller passes in, so a texture has to be
 * in it before something that refers to it is made. Meshes come out in their own space, and
 * PlaceMesh then moves them into the world in place.
 */
#include "SceneParts.h"

#include <iostream>
#include <stdexcept>

#include "Tokenizer.h"
#include "Transform.h"
#include "pbrtParser/Ply.h"

namespace pbrt {

void Report(const std::string& what) { std::cout << "pbrt: " << what << '\n'; }

namespace {

// Null means either that the parameter names no texture or that the name is unknown; only the
// second is reported.
Texture::SP FindTexture(const Parameters& parameters, const Textures& textures, std::string_view name) {
  const std::string texture = parameters.GetTexture(name);
  if (texture.empty()) return nullptr;
  const auto found = textures.find(texture);
  if (found == textures.end()) Report("no texture '" + texture + "'");
  return found == textures.end() ? nullptr : found->second;
}

// A colour that may be bound to a constant texture.
vec3f GetPlainColor(const Parameters& parameters, const Textures& textures, std::string_view name, vec3f otherwise) {
  // The cast gives null for a missing texture as well as for one of another kind, and both fall
  // back to the colour given directly.
  const auto constant = std::dynamic_pointer_cast<ConstantTexture>(FindTexture(parameters, textures, name));
  return constant ? constant->value : parameters.GetColor(name, otherwise);
}

// Callers name T and kSize themselves, because a lambda turns into the function pointer only when
// T needn't be deduced from it. Such a lambda can't capture anything.
template <class T, std::size_t kSize>
std::vector<T> TakeTuples(const Parameter* parameter, T (*make)(const double*)) {
  std::vector<T> tuples;
  if (!parameter) return tuples;
  tuples.reserve(parameter->numbers.size() / kSize);
  // Numbers that don't fill a whole tuple are dropped: 8 numbers in threes make two tuples, and
  // the last two are ignored. A missing parameter gives an empty list.
  for (std::size_t i = 0; i + kSize <= parameter->numbers.size(); i += kSize) {
    tuples.push_back(make(parameter->numbers.data() + i));
  }
  return tuples;
}

// Quads are split, larger polygons fanned.
void ReadPlyMesh(const std::string& file, TriangleMesh& mesh) {
  const std::string data = ReadFile(file);
  Ply ply;
  try {
    // ReadPly knows only the bytes, so the file's name is added to its message here.
    ply = ReadPly(data);
  } catch (const std::runtime_error& error) {
    throw std::runtime_error("could not read '" + file + "': " + error.what());
  }
  mesh.vertex = std::move(ply.vertex);
  mesh.normal = std::move(ply.normal);
  mesh.texcoord = std::move(ply.texcoord);
  // Walks through the corners of all faces in step with face_size. This relies on the sizes adding
  // up to the number of corners, which the readers in Ply.cpp keep by appending to both together.
  const int* corner = ply.corner.data();
  for (const int size : ply.face_size) {
    // A fan around the first corner: the quad 5 6 7 8 becomes 5 6 7 and 5 7 8. Faces with fewer
    // than three corners give no triangle, but their corners still have to be stepped over.
    for (int i = 2; i < size; ++i) mesh.index.push_back({corner[0], corner[i - 1], corner[i]});
    corner += size;
  }
}

}  // namespace

Texture::SP MakeTexture(const std::string& kind, const Parameters& parameters, const Textures& textures) {
  if (kind == "imagemap") {
    auto image = std::make_shared<ImageTexture>();
    image->fileName = parameters.GetText("filename");
    image->uscale = parameters.GetFloat("uscale", 1);
    image->vscale = parameters.GetFloat("vscale", 1);
    return image;
  }
  if (kind == "constant") {
    auto constant = std::make_shared<ConstantTexture>();
    constant->value = parameters.GetColor("value", constant->value);
    return constant;
  }
  if (kind == "checkerboard") {
    auto checker = std::make_shared<CheckerTexture>();
    checker->uscale = parameters.GetFloat("uscale", 1);
    checker->vscale = parameters.GetFloat("vscale", 1);
    // The checker holds plain colours for its two fields, so only constant textures can be
    // resolved into them.
    checker->tex1 = GetPlainColor(parameters, textures, "tex1", checker->tex1);
    checker->tex2 = GetPlainColor(parameters, textures, "tex2", checker->tex2);
    return checker;
  }
  Report("texture kind '" + kind + "' is left out");
  // An unknown kind still gives an object and not null, unlike an unknown material.
  return std::make_shared<Texture>();
}

Material::SP MakeMaterial(const std::string& kind, const Parameters& p, const Textures& textures) {
  if (kind == "matte") {
    auto matte = std::make_shared<MatteMaterial>();
    // The colour and the map are filled independently of each other; the map stays null where no
    // texture is named.
    matte->kd = p.GetColor("Kd", matte->kd);
    matte->map_kd = FindTexture(p, textures, "Kd");
    return matte;
  }
  if (kind == "plastic") {
    auto plastic = std::make_shared<PlasticMaterial>();
    plastic->kd = p.GetColor("Kd", plastic->kd);
    plastic->ks = p.GetColor("Ks", plastic->ks);
    plastic->roughness = p.GetFloat("roughness", plastic->roughness);
    plastic->map_kd = FindTexture(p, textures, "Kd");
    plastic->map_ks = FindTexture(p, textures, "Ks");
    plastic->map_roughness = FindTexture(p, textures, "roughness");
    return plastic;
  }
  if (kind == "substrate") {
    auto substrate = std::make_shared<SubstrateMaterial>();
    substrate->kd = p.GetColor("Kd", substrate->kd);
    substrate->ks = p.GetColor("Ks", substrate->ks);
    substrate->uRoughness = p.GetFloat("uroughness", substrate->uRoughness);
    substrate->vRoughness = p.GetFloat("vroughness", substrate->vRoughness);
    substrate->map_kd = FindTexture(p, textures, "Kd");
    substrate->map_ks = FindTexture(p, textures, "Ks");
    substrate->map_uRoughness = FindTexture(p, textures, "uroughness");
    substrate->map_vRoughness = FindTexture(p, textures, "vroughness");
    return substrate;
  }
  if (kind == "mirror") {
    auto mirror = std::make_shared<MirrorMaterial>();
    mirror->kr = p.GetColor("Kr", mirror->kr);
    mirror->map_kr = FindTexture(p, textures, "Kr");
    return mirror;
  }
  if (kind == "metal") {
    auto metal = std::make_shared<MetalMaterial>();
    metal->eta = p.GetColor("eta", metal->eta);
    metal->k = p.GetColor("k", metal->k);
    // The same parameter is asked for both as a colour and as a spectrum, and the material carries
    // both results.
    metal->spectrum_eta = p.GetSpectrum("eta");
    metal->spectrum_k = p.GetSpectrum("k");
    metal->roughness = p.GetFloat("roughness", metal->roughness);
    metal->map_roughness = FindTexture(p, textures, "roughness");
    return metal;
  }
  if (kind == "glass") {
    auto glass = std::make_shared<GlassMaterial>();
    glass->kr = p.GetColor("Kr", glass->kr);
    glass->kt = p.GetColor("Kt", glass->kt);
    // "eta" goes before "index", and the material's initial value is used when neither is given.
    glass->index = p.GetFloat("eta", p.GetFloat("index", glass->index));
    return glass;
  }
  if (kind == "disney") return std::make_shared<DisneyMaterial>();
  if (kind == "fourier") return std::make_shared<FourierMaterial>();
  if (kind == "hair") return std::make_shared<HairMaterial>();
  if (kind == "mix") return std::make_shared<MixMaterial>();
  if (kind == "subsurface" || kind == "kdsubsurface") return std::make_shared<SubSurfaceMaterial>();
  if (kind == "translucent") return std::make_shared<TranslucentMaterial>();
  if (kind == "uber") return std::make_shared<UberMaterial>();
  // No material at all is a valid choice, so "none" and an empty kind give null without a message.
  // Other unknown kinds give null as well, but are reported.
  if (kind != "none" && !kind.empty()) Report("material '" + kind + "' is left out");
  return nullptr;
}

AreaLight::SP MakeAreaLight(const Parameters& parameters) {
  const vec3f scale = parameters.GetColor("scale", {1, 1, 1});
  const Parameter* radiance = parameters.Find("L");
  // A blackbody is given as a temperature and an optional factor. Without any number it is treated
  // as a colour below.
  if (radiance && radiance->type == "blackbody" && !radiance->numbers.empty()) {
    auto light = std::make_shared<DiffuseAreaLightBB>();
    light->temperature = static_cast<float>(radiance->numbers[0]);
    // This light has a single factor, so only the first component of the scale counts. With "L" as
    // 6500 2 and a scale of 3, the temperature is 6500 and the factor 6.
    light->scale = scale.x * (radiance->numbers.size() > 1 ? static_cast<float>(radiance->numbers[1]) : 1.0f);
    return light;
  }
  auto light = std::make_shared<DiffuseAreaLightRGB>();
  const vec3f color = parameters.GetColor("L", light->L);
  // Here the scale is multiplied in channel by channel, whereas MakeLight keeps it in a field of
  // its own.
  light->L = {scale.x * color.x, scale.y * color.y, scale.z * color.z};
  return light;
}

LightSource::SP MakeLight(const std::string& kind, const Parameters& parameters) {
  if (kind != "infinite" && kind != "exinfinite") {
    Report("light '" + kind + "' is left out");
    return std::make_shared<LightSource>();
  }
  auto light = std::make_shared<InfiniteLightSource>();
  light->mapName = parameters.GetText("mapname");
  light->L = parameters.GetColor("L", light->L);
  light->scale = parameters.GetColor("scale", light->scale);
  return light;
}

Shape::SP MakeShape(const std::string& kind, const Parameters& parameters, const std::string& folder) {
  if (kind != "trianglemesh" && kind != "plymesh") {
    Report("shape '" + kind + "' is left out");
    return std::make_shared<Shape>();
  }

  auto mesh = std::make_shared<TriangleMesh>();
  if (kind == "plymesh") {
    ReadPlyMesh(ResolvePath(folder, parameters.GetText("filename")), *mesh);
  } else {
    const auto to_vec3 = [](const double* v) { return vec3f{float(v[0]), float(v[1]), float(v[2])}; };
    const auto to_vec2 = [](const double* v) { return vec2f{float(v[0]), float(v[1])}; };
    const auto to_triangle = [](const double* v) {
      // Converting a double outside the range of int is undefined, so negative, too large and NaN
      // values become -1, the same mark that the PLY reader uses.
      const auto index = [](double value) { return value >= 0 && value < 2147483648.0 ? static_cast<int>(value) : -1; };
      return vec3i{index(v[0]), index(v[1]), index(v[2])};
    };
    mesh->vertex = TakeTuples<vec3f, 3>(parameters.Find("P"), to_vec3);
    mesh->normal = TakeTuples<vec3f, 3>(parameters.Find("N"), to_vec3);
    const Parameter* uv = parameters.Find("uv");
    // "st" is looked at only when "uv" is missing; an empty "uv" still wins.
    mesh->texcoord = TakeTuples<vec2f, 2>(uv ? uv : parameters.Find("st"), to_vec2);
    mesh->index = TakeTuples<vec3i, 3>(parameters.Find("indices"), to_triangle);
    // Indices may be left out for a single triangle. With any other number of vertices the mesh
    // then has no triangles.
    if (!parameters.Find("indices") && mesh->vertex.size() == 3) mesh->index = {{0, 1, 2}};
  }
  return mesh;
}

void PlaceMesh(const affine3f& transform, bool reverse_orientation, TriangleMesh& mesh) {
  const float determinant = Determinant(transform.l);
  // Normals need the inverse transpose, which is the cofactors divided by the determinant.
  // Normalizing makes the division needless, all but its sign, and so a determinant of zero
  // divides nothing here.
  const linear3f cofactors = Cofactors(transform.l);
  // Cofactors turn a mirrored normal inwards, and a reversed surface has its outside where its inside was.
  const float sign = (determinant < 0) != reverse_orientation ? -1.0f : 1.0f;
  for (vec3f& vertex : mesh.vertex) vertex = transform * vertex;
  // Mirroring x gives the cofactors 1, -1, -1 on the diagonal, which leave the normal (1, 0, 0) as
  // it is; the sign of -1 then makes it (-1, 0, 0), as the mirror demands.
  for (vec3f& normal : mesh.normal) normal = sign * Normalized(cofactors * normal);
  // The winding turns together with the normals, so both keep naming the same side as the outside.
  // A mirrored mesh that is also reversed has a sign of 1 and keeps its order.
  if (sign < 0) {
    for (vec3i& triangle : mesh.index) std::swap(triangle.y, triangle.z);
  }
}

}  // namespace pbrt
