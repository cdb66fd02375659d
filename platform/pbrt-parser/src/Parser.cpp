#include <algorithm>
#include <array>
#include <charconv>
#include <filesystem>
#include <iostream>
#include <map>

#include "Parameters.h"
#include "Ply.h"
#include "Tokenizer.h"
#include "Transform.h"

namespace pbrt {
namespace {

constexpr int kDeepestInclude = 32;

template <class T>
using Named = std::map<std::string, std::shared_ptr<T>, std::less<>>;

// What AttributeBegin saves and AttributeEnd brings back.
struct GraphicsState {
  affine3f transform;
  bool reverse_orientation = false;
  Material::SP material;
  AreaLight::SP area_light;
};

class Parser {
 public:
  explicit Parser(std::string folder) : folder_(std::move(folder)) {}

  void ParseFile(const std::string& file, int depth);
  Scene::SP Finish() { return std::move(scene_); }

 private:
  void ParseDirective(Tokenizer& tokens, int depth);
  bool ParseTransform(Tokenizer& tokens, std::string_view directive);
  bool ParseOption(Tokenizer& tokens, std::string_view directive);
  bool ParseScope(Tokenizer& tokens, std::string_view directive);
  bool ParseWorld(Tokenizer& tokens, std::string_view directive);
  bool SkipDirective(Tokenizer& tokens, std::string_view directive);

  void AddTexture(const std::string& name, const std::string& kind, const Parameters& parameters);
  Material::SP MakeMaterial(const std::string& kind, const Parameters& parameters) const;
  AreaLight::SP MakeAreaLight(const Parameters& parameters) const;
  LightSource::SP MakeLight(const std::string& kind, const Parameters& parameters) const;
  Shape::SP MakeShape(Tokenizer& tokens, const std::string& kind, const Parameters& parameters) const;
  vec3f GetPlainColor(const Parameters& parameters, std::string_view name, vec3f otherwise) const;
  Texture::SP FindTexture(const Parameters& parameters, std::string_view name) const;

  Parameters ReadParameters(Tokenizer& tokens) const { return Parameters::Read(tokens, folder_); }
  Object& GetTarget() { return open_object_ ? *open_object_ : *scene_->world; }

  std::string folder_;
  Scene::SP scene_ = std::make_shared<Scene>();
  GraphicsState state_;
  std::vector<GraphicsState> saved_states_;
  std::vector<affine3f> saved_transforms_;
  std::map<std::string, affine3f, std::less<>> coordinate_systems_;
  Named<Texture> textures_;
  Named<Material> materials_;
  Named<Object> objects_;
  Object::SP open_object_;
};

void Report(const std::string& what) { std::cout << "pbrt: " << what << '\n'; }

std::string TakeText(Tokenizer& tokens) {
  if (tokens.Peek().kind != Token::kString) {
    tokens.Fail("expected a quoted text, found '" + std::string(tokens.Peek().text) + "'");
  }
  return std::string(tokens.Take().text);
}

// Numbers of a directive, in brackets or bare.
template <std::size_t kCount>
std::array<float, kCount> TakeNumbers(Tokenizer& tokens) {
  std::array<float, kCount> numbers;
  const bool bracketed = tokens.Peek().kind == Token::kOpen;
  if (bracketed) tokens.Take();
  for (float& number : numbers) {
    std::string_view text = tokens.Peek().text;
    if (text.starts_with('+')) text.remove_prefix(1);
    const char* const end = text.data() + text.size();
    if (tokens.Peek().kind != Token::kWord || std::from_chars(text.data(), end, number).ptr != end) {
      tokens.Fail("expected " + std::to_string(kCount) + " numbers, found '" + std::string(text) + "'");
    }
    tokens.Take();
  }
  if (bracketed && tokens.Take().kind != Token::kClose) tokens.Fail("expected ']'");
  return numbers;
}

affine3f TakeMatrix(Tokenizer& tokens) {
  const auto m = TakeNumbers<16>(tokens);
  return {{{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}}, {m[12], m[13], m[14]}};
}

void Parser::ParseFile(const std::string& file, int depth) {
  Tokenizer tokens(file);
  while (tokens.Peek().kind != Token::kEnd) ParseDirective(tokens, depth);
}

void Parser::ParseDirective(Tokenizer& tokens, int depth) {
  const Token token = tokens.Take();
  if (token.kind != Token::kWord) tokens.Fail("expected a directive, found '" + std::string(token.text) + "'");

  if (token.text == "Include") {
    const std::string file = TakeText(tokens);
    if (depth == kDeepestInclude) tokens.Fail("files include each other without end");
    try {
      ParseFile(ResolvePath(folder_, file), depth + 1);
    } catch (const std::runtime_error& error) {
      // A file that can't be opened doesn't know who asked for it.
      if (std::string_view(error.what()).starts_with("could not")) tokens.Fail(error.what());
      throw;
    }
    return;
  }

  if (!ParseTransform(tokens, token.text) && !ParseOption(tokens, token.text) && !ParseScope(tokens, token.text) &&
      !ParseWorld(tokens, token.text) && !SkipDirective(tokens, token.text)) {
    tokens.Fail("unknown directive '" + std::string(token.text) + "'");
  }
}

bool Parser::ParseTransform(Tokenizer& tokens, std::string_view directive) {
  affine3f& current = state_.transform;
  if (directive == "Identity") {
    current = {};
  } else if (directive == "Translate") {
    const auto [x, y, z] = TakeNumbers<3>(tokens);
    current = current * affine3f{{}, {x, y, z}};
  } else if (directive == "Scale") {
    const auto [x, y, z] = TakeNumbers<3>(tokens);
    current = current * affine3f{{{x, 0, 0}, {0, y, 0}, {0, 0, z}}, {}};
  } else if (directive == "Rotate") {
    const auto [degrees, x, y, z] = TakeNumbers<4>(tokens);
    current = current * Rotation(degrees, {x, y, z});
  } else if (directive == "LookAt") {
    const auto n = TakeNumbers<9>(tokens);
    current = current * LookAt({n[0], n[1], n[2]}, {n[3], n[4], n[5]}, {n[6], n[7], n[8]});
  } else if (directive == "Transform") {
    current = TakeMatrix(tokens);
  } else if (directive == "ConcatTransform") {
    current = current * TakeMatrix(tokens);
  } else if (directive == "CoordinateSystem") {
    coordinate_systems_[TakeText(tokens)] = current;
  } else if (directive == "CoordSysTransform") {
    const std::string name = TakeText(tokens);
    const auto found = coordinate_systems_.find(name);
    if (found == coordinate_systems_.end()) {
      Report("no coordinate system '" + name + "'");
    } else {
      current = found->second;
    }
  } else {
    return false;
  }
  return true;
}

bool Parser::ParseOption(Tokenizer& tokens, std::string_view directive) {
  if (directive == "Camera") {
    const std::string kind = TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    const affine3f camera_to_world = Inverse(state_.transform);
    coordinate_systems_["camera"] = camera_to_world;
    if (kind != "perspective") Report("camera '" + kind + "' is taken for a perspective one");
    auto camera = std::make_shared<Camera>();
    camera->fov = parameters.GetFloat("fov", camera->fov);
    camera->lensRadius = parameters.GetFloat("lensradius", camera->lensRadius);
    camera->focalDistance = parameters.GetFloat("focaldistance", camera->focalDistance);
    camera->frame = camera_to_world;
    scene_->cameras.push_back(std::move(camera));
  } else if (directive == "Film") {
    TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    scene_->film = std::make_shared<Film>();
    vec2i& resolution = scene_->film->resolution;
    resolution = {parameters.GetInteger("xresolution", resolution.x),
                  parameters.GetInteger("yresolution", resolution.y)};
  } else if (directive == "PixelFilter") {
    static const std::map<std::string, std::pair<PixelFilter::Type, float>> kKinds = {
        {"box", {PixelFilter::Box, 0.5f}},
        {"gaussian", {PixelFilter::Gaussian, 2.0f}},
        {"triangle", {PixelFilter::Triangle, 2.0f}}};
    const std::string name = TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    const auto kind = kKinds.find(name);
    if (kind == kKinds.end()) {
      Report("pixel filter '" + name + "' is left out");
      scene_->pixelFilter = nullptr;
    } else {
      const auto [type, radius] = kind->second;
      scene_->pixelFilter = std::make_shared<PixelFilter>();
      scene_->pixelFilter->type = type;
      scene_->pixelFilter->radius = {parameters.GetFloat("xwidth", radius), parameters.GetFloat("ywidth", radius)};
    }
  } else if (directive == "Sampler") {
    const std::string kind = TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    scene_->sampler = std::make_shared<Sampler>();
    int& samples = scene_->sampler->samplesPerPixel;
    if (kind == "stratified") {
      const auto [x, y] = std::pair(parameters.GetInteger("xsamples", 4), parameters.GetInteger("ysamples", 4));
      samples = static_cast<int>(std::clamp<long long>(1LL * x * y, 1, 1 << 30));
    } else {
      samples = parameters.GetInteger("pixelsamples", samples);
    }
  } else {
    return false;
  }
  return true;
}

bool Parser::ParseScope(Tokenizer& tokens, std::string_view directive) {
  if (directive == "WorldBegin") {
    scene_->world = std::make_shared<Object>();
    state_ = {};
    coordinate_systems_["world"] = {};
  } else if (directive == "WorldEnd") {
    // What follows belongs to another picture; files in use hold only one.
  } else if (directive == "AttributeBegin") {
    saved_states_.push_back(state_);
  } else if (directive == "AttributeEnd") {
    if (saved_states_.empty()) tokens.Fail("AttributeEnd without AttributeBegin");
    state_ = std::move(saved_states_.back());
    saved_states_.pop_back();
  } else if (directive == "TransformBegin") {
    saved_transforms_.push_back(state_.transform);
  } else if (directive == "TransformEnd") {
    if (saved_transforms_.empty()) tokens.Fail("TransformEnd without TransformBegin");
    state_.transform = saved_transforms_.back();
    saved_transforms_.pop_back();
  } else if (directive == "ObjectBegin") {
    if (open_object_) tokens.Fail("ObjectBegin inside of an object");
    saved_states_.push_back(state_);
    open_object_ = std::make_shared<Object>();
    open_object_->name = TakeText(tokens);
  } else if (directive == "ObjectEnd") {
    if (!open_object_ || saved_states_.empty()) tokens.Fail("ObjectEnd without ObjectBegin");
    objects_[open_object_->name] = std::move(open_object_);
    open_object_ = nullptr;
    state_ = std::move(saved_states_.back());
    saved_states_.pop_back();
  } else if (directive == "ReverseOrientation") {
    state_.reverse_orientation = !state_.reverse_orientation;
  } else {
    return false;
  }
  return true;
}

bool Parser::ParseWorld(Tokenizer& tokens, std::string_view directive) {
  if (directive == "Texture") {
    const std::string name = TakeText(tokens);
    TakeText(tokens);  // whether it holds numbers or colours shows where it is used
    const std::string kind = TakeText(tokens);
    AddTexture(name, kind, ReadParameters(tokens));
    return true;
  }
  if (directive == "Material") {
    const std::string kind = TakeText(tokens);
    state_.material = MakeMaterial(kind, ReadParameters(tokens));
    return true;
  }
  if (directive == "MakeNamedMaterial") {
    const std::string name = TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    materials_[name] = MakeMaterial(parameters.GetText("type", "matte"), parameters);
    if (materials_[name]) materials_[name]->name = name;
    return true;
  }
  if (directive == "NamedMaterial") {
    const std::string name = TakeText(tokens);
    const auto found = materials_.find(name);
    if (found == materials_.end()) Report("no material '" + name + "'");
    state_.material = found == materials_.end() ? nullptr : found->second;
    return true;
  }

  const bool adds_to_world = directive == "Shape" || directive == "LightSource" || directive == "ObjectInstance";
  if (adds_to_world && !scene_->world) tokens.Fail(std::string(directive) + " before WorldBegin");

  if (directive == "AreaLightSource") {
    TakeText(tokens);
    state_.area_light = MakeAreaLight(ReadParameters(tokens));
  } else if (directive == "LightSource") {
    const std::string kind = TakeText(tokens);
    GetTarget().lightSources.push_back(MakeLight(kind, ReadParameters(tokens)));
  } else if (directive == "Shape") {
    const std::string kind = TakeText(tokens);
    Shape::SP shape = MakeShape(tokens, kind, ReadParameters(tokens));
    shape->material = state_.material;
    shape->areaLight = state_.area_light;
    GetTarget().shapes.push_back(std::move(shape));
  } else if (directive == "ObjectInstance") {
    const std::string name = TakeText(tokens);
    const auto found = objects_.find(name);
    if (found == objects_.end()) {
      Report("no object '" + name + "'");
    } else {
      GetTarget().instances.push_back(std::make_shared<Instance>(Instance{found->second, state_.transform}));
    }
  } else {
    return false;
  }
  return true;
}

// Directives that say nothing about what is kept here.
bool Parser::SkipDirective(Tokenizer& tokens, std::string_view directive) {
  for (const std::string_view known :
       {"Integrator", "SurfaceIntegrator", "VolumeIntegrator", "Accelerator", "Renderer", "MakeNamedMedium"}) {
    if (directive != known) continue;
    TakeText(tokens);
    ReadParameters(tokens);
    return true;
  }
  if (directive == "MediumInterface") {
    TakeText(tokens);
    if (tokens.Peek().kind == Token::kString) TakeText(tokens);
  } else if (directive == "ActiveTransform") {
    tokens.Take();
  } else if (directive == "TransformTimes") {
    TakeNumbers<2>(tokens);
  } else {
    return false;
  }
  Report(std::string(directive) + " is left out");
  return true;
}

void Parser::AddTexture(const std::string& name, const std::string& kind, const Parameters& parameters) {
  Texture::SP& texture = textures_[name];
  if (kind == "imagemap") {
    auto image = std::make_shared<ImageTexture>();
    image->fileName = parameters.GetText("filename");
    image->uscale = parameters.GetFloat("uscale", 1);
    image->vscale = parameters.GetFloat("vscale", 1);
    texture = std::move(image);
  } else if (kind == "constant") {
    auto constant = std::make_shared<ConstantTexture>();
    constant->value = parameters.GetColor("value", constant->value);
    texture = std::move(constant);
  } else if (kind == "checkerboard") {
    auto checker = std::make_shared<CheckerTexture>();
    checker->uscale = parameters.GetFloat("uscale", 1);
    checker->vscale = parameters.GetFloat("vscale", 1);
    checker->tex1 = GetPlainColor(parameters, "tex1", checker->tex1);
    checker->tex2 = GetPlainColor(parameters, "tex2", checker->tex2);
    texture = std::move(checker);
  } else {
    Report("texture kind '" + kind + "' is left out");
    texture = std::make_shared<Texture>();
  }
}

// A colour that may be bound to a constant texture.
vec3f Parser::GetPlainColor(const Parameters& parameters, std::string_view name, vec3f otherwise) const {
  const auto constant = std::dynamic_pointer_cast<ConstantTexture>(FindTexture(parameters, name));
  return constant ? constant->value : parameters.GetColor(name, otherwise);
}

Texture::SP Parser::FindTexture(const Parameters& parameters, std::string_view name) const {
  const std::string texture = parameters.GetTexture(name);
  if (texture.empty()) return nullptr;
  const auto found = textures_.find(texture);
  if (found == textures_.end()) Report("no texture '" + texture + "'");
  return found == textures_.end() ? nullptr : found->second;
}

Material::SP Parser::MakeMaterial(const std::string& kind, const Parameters& p) const {
  if (kind == "matte") {
    auto matte = std::make_shared<MatteMaterial>();
    matte->kd = p.GetColor("Kd", matte->kd);
    matte->map_kd = FindTexture(p, "Kd");
    return matte;
  }
  if (kind == "plastic") {
    auto plastic = std::make_shared<PlasticMaterial>();
    plastic->kd = p.GetColor("Kd", plastic->kd);
    plastic->ks = p.GetColor("Ks", plastic->ks);
    plastic->roughness = p.GetFloat("roughness", plastic->roughness);
    plastic->map_kd = FindTexture(p, "Kd");
    plastic->map_ks = FindTexture(p, "Ks");
    plastic->map_roughness = FindTexture(p, "roughness");
    return plastic;
  }
  if (kind == "substrate") {
    auto substrate = std::make_shared<SubstrateMaterial>();
    substrate->kd = p.GetColor("Kd", substrate->kd);
    substrate->ks = p.GetColor("Ks", substrate->ks);
    substrate->uRoughness = p.GetFloat("uroughness", substrate->uRoughness);
    substrate->vRoughness = p.GetFloat("vroughness", substrate->vRoughness);
    substrate->map_kd = FindTexture(p, "Kd");
    substrate->map_ks = FindTexture(p, "Ks");
    substrate->map_uRoughness = FindTexture(p, "uroughness");
    substrate->map_vRoughness = FindTexture(p, "vroughness");
    return substrate;
  }
  if (kind == "mirror") {
    auto mirror = std::make_shared<MirrorMaterial>();
    mirror->kr = p.GetColor("Kr", mirror->kr);
    mirror->map_kr = FindTexture(p, "Kr");
    return mirror;
  }
  if (kind == "metal") {
    auto metal = std::make_shared<MetalMaterial>();
    metal->eta = p.GetColor("eta", metal->eta);
    metal->k = p.GetColor("k", metal->k);
    metal->spectrum_eta = p.GetSpectrum("eta");
    metal->spectrum_k = p.GetSpectrum("k");
    metal->roughness = p.GetFloat("roughness", metal->roughness);
    metal->map_roughness = FindTexture(p, "roughness");
    return metal;
  }
  if (kind == "glass") {
    auto glass = std::make_shared<GlassMaterial>();
    glass->kr = p.GetColor("Kr", glass->kr);
    glass->kt = p.GetColor("Kt", glass->kt);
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
  if (kind != "none" && !kind.empty()) Report("material '" + kind + "' is left out");
  return nullptr;
}

AreaLight::SP Parser::MakeAreaLight(const Parameters& parameters) const {
  const vec3f scale = parameters.GetColor("scale", {1, 1, 1});
  const Parameter* radiance = parameters.Find("L");
  if (radiance && radiance->type == "blackbody" && !radiance->numbers.empty()) {
    auto light = std::make_shared<DiffuseAreaLightBB>();
    light->temperature = static_cast<float>(radiance->numbers[0]);
    light->scale = scale.x * (radiance->numbers.size() > 1 ? static_cast<float>(radiance->numbers[1]) : 1.0f);
    return light;
  }
  auto light = std::make_shared<DiffuseAreaLightRGB>();
  const vec3f color = parameters.GetColor("L", light->L);
  light->L = {scale.x * color.x, scale.y * color.y, scale.z * color.z};
  return light;
}

LightSource::SP Parser::MakeLight(const std::string& kind, const Parameters& parameters) const {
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

// Brings a mesh from its own space into the world and turns it over where the format says so.
void PlaceMesh(const affine3f& transform, bool reverse_orientation, TriangleMesh& mesh) {
  const float determinant = Determinant(transform.l);
  const linear3f cofactors = Cofactors(transform.l);
  // Cofactors turn a mirrored normal inwards, and a reversed surface has its outside where its inside was.
  const float sign = (determinant < 0) != reverse_orientation ? -1.0f : 1.0f;
  for (vec3f& vertex : mesh.vertex) vertex = transform * vertex;
  for (vec3f& normal : mesh.normal) normal = sign * Normalized(cofactors * normal);
  if (sign < 0) {
    for (vec3i& triangle : mesh.index) std::swap(triangle.y, triangle.z);
  }
}

template <class T, std::size_t kSize>
std::vector<T> TakeTuples(const Parameter* parameter, T (*make)(const double*)) {
  std::vector<T> tuples;
  if (!parameter) return tuples;
  tuples.reserve(parameter->numbers.size() / kSize);
  for (std::size_t i = 0; i + kSize <= parameter->numbers.size(); i += kSize) {
    tuples.push_back(make(parameter->numbers.data() + i));
  }
  return tuples;
}

Shape::SP Parser::MakeShape(Tokenizer& tokens, const std::string& kind, const Parameters& parameters) const {
  if (kind != "trianglemesh" && kind != "plymesh") {
    Report("shape '" + kind + "' is left out");
    return std::make_shared<Shape>();
  }

  auto mesh = std::make_shared<TriangleMesh>();
  if (kind == "plymesh") {
    try {
      ReadPly(ResolvePath(folder_, parameters.GetText("filename")), *mesh);
    } catch (const std::runtime_error& error) {
      tokens.Fail(error.what());
    }
  } else {
    const auto to_vec3 = [](const double* v) { return vec3f{float(v[0]), float(v[1]), float(v[2])}; };
    const auto to_vec2 = [](const double* v) { return vec2f{float(v[0]), float(v[1])}; };
    const auto to_triangle = [](const double* v) {
      const auto index = [](double value) { return value >= 0 && value < 2147483648.0 ? static_cast<int>(value) : -1; };
      return vec3i{index(v[0]), index(v[1]), index(v[2])};
    };
    mesh->vertex = TakeTuples<vec3f, 3>(parameters.Find("P"), to_vec3);
    mesh->normal = TakeTuples<vec3f, 3>(parameters.Find("N"), to_vec3);
    const Parameter* uv = parameters.Find("uv");
    mesh->texcoord = TakeTuples<vec2f, 2>(uv ? uv : parameters.Find("st"), to_vec2);
    mesh->index = TakeTuples<vec3i, 3>(parameters.Find("indices"), to_triangle);
    if (!parameters.Find("indices") && mesh->vertex.size() == 3) mesh->index = {{0, 1, 2}};
  }
  PlaceMesh(state_.transform, state_.reverse_orientation, *mesh);
  return mesh;
}

}  // namespace

Scene::SP importPBRT(const std::string& fileName, const std::string& basePath) {
  if (!fileName.ends_with(".pbrt")) {
    throw std::runtime_error("could not detect input file format!? (unknown extension in '" + fileName + "')");
  }
  const std::string folder = basePath.empty() ? std::filesystem::path(fileName).parent_path().string() : basePath;
  Parser parser(folder);
  parser.ParseFile(fileName, 0);
  return parser.Finish();
}

}  // namespace pbrt
