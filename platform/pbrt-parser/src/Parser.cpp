/*
 * Reads a .pbrt file into a Scene. Each directive is offered to a chain of handlers until one
 * accepts it; they change the current graphics state or add to the scene, and a shape takes the
 * transform, material and area light in force where it stands. So the order in the file matters:
 * named materials and objects must be declared before use, and WorldBegin must come before shapes.
 * Included files work on the same state. Broken syntax throws, while an unknown name of a
 * material, object or coordinate system is reported and reading goes on.
 */
#include <algorithm>
#include <array>
#include <charconv>
#include <filesystem>
#include <map>

#include "Parameters.h"
#include "SceneParts.h"
#include "Tokenizer.h"
#include "Transform.h"

namespace pbrt {
namespace {

// The scene file itself has depth 0, so a file that includes itself is open 33 times before the
// parser gives up.
constexpr int kDeepestInclude = 32;

// What AttributeBegin saves and AttributeEnd brings back.
struct GraphicsState {
  // Before WorldBegin this leads from world to camera; after it, from the space of the shapes to
  // the world.
  affine3f transform;
  bool reverse_orientation = false;
  // Null until a material is set, and shapes then carry none.
  Material::SP material;
  AreaLight::SP area_light;
};

// Holds everything that outlives a single directive. Use one Parser for each scene: ParseFile
// first, then Finish once, since it moves the scene out.
class Parser {
 public:
  explicit Parser(std::string folder) : folder_(std::move(folder)) {}

  void ParseFile(const std::string& file, int depth);
  Scene::SP Finish() { return std::move(scene_); }

 private:
  void ParseDirective(Tokenizer& tokens, int depth);
  // These handlers return false before taking any token when a directive isn't theirs, so that the
  // next one finds the input untouched. A new handler must do the same.
  bool ParseTransform(Tokenizer& tokens, std::string_view directive);
  bool ParseOption(Tokenizer& tokens, std::string_view directive);
  bool ParseScope(Tokenizer& tokens, std::string_view directive);
  bool ParseWorld(Tokenizer& tokens, std::string_view directive);
  bool SkipDirective(Tokenizer& tokens, std::string_view directive);

  Parameters ReadParameters(Tokenizer& tokens) const { return Parameters::Read(tokens, folder_); }
  // Shapes, lights and instances go to the object being defined, or else to the world. The world
  // must exist by then; ParseWorld checks that first.
  Object& GetTarget() { return open_object_ ? *open_object_ : *scene_->world; }

  std::string folder_;
  Scene::SP scene_ = std::make_shared<Scene>();
  GraphicsState state_;
  // Shared by attribute blocks and object definitions, so these must nest properly.
  std::vector<GraphicsState> saved_states_;
  // Kept apart from the states: TransformEnd brings back the transform alone, and a material set
  // in between stays.
  std::vector<affine3f> saved_transforms_;
  std::map<std::string, affine3f, std::less<>> coordinate_systems_;
  Textures textures_;
  std::map<std::string, Material::SP, std::less<>> materials_;
  std::map<std::string, Object::SP, std::less<>> objects_;
  // Null outside of ObjectBegin and ObjectEnd.
  Object::SP open_object_;
};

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
    // The whole word has to be a number: "1.5x" stops short of the end and fails. A quoted number
    // fails by its kind.
    if (tokens.Peek().kind != Token::kWord || std::from_chars(text.data(), end, number).ptr != end) {
      tokens.Fail("expected " + std::to_string(kCount) + " numbers, found '" + std::string(text) + "'");
    }
    tokens.Take();
  }
  // Also catches a list with too many numbers.
  if (bracketed && tokens.Take().kind != Token::kClose) tokens.Fail("expected ']'");
  return numbers;
}

affine3f TakeMatrix(Tokenizer& tokens) {
  // Each group of four is the image of an axis, and the last group is the translation. The fourth
  // number of every group is dropped, as an affine transform has no use for it. A matrix that ends
  // in 5 6 7 1 moves by (5, 6, 7).
  const auto m = TakeNumbers<16>(tokens);
  return {{{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}}, {m[12], m[13], m[14]}};
}

void Parser::ParseFile(const std::string& file, int depth) {
  // Each file has its own tokenizer, while the state belongs to the parser. An included file
  // therefore carries on where the outer one stands, and what it changes remains afterwards.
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
      // Paths start from the folder of the whole scene, not from that of the including file.
      ParseFile(ResolvePath(folder_, file), depth + 1);
    } catch (const std::runtime_error& error) {
      // A file that can't be opened doesn't know who asked for it.
      if (std::string_view(error.what()).starts_with("could not")) tokens.Fail(error.what());
      // Other errors keep their message, which concerns a place inside the included file.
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
  // A reference into the state, so AttributeEnd undoes these changes along with the rest.
  affine3f& current = state_.transform;
  if (directive == "Identity") {
    current = {};
  } else if (directive == "Translate") {
    const auto [x, y, z] = TakeNumbers<3>(tokens);
    // New transforms are multiplied on the right, so the one given last acts first on a point.
    // After "Translate 1 0 0" and "Scale 2 2 2", the point (1, 0, 0) goes to (2, 0, 0) and then to
    // (3, 0, 0).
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
    // Replaces what was there, unlike ConcatTransform.
    current = TakeMatrix(tokens);
  } else if (directive == "ConcatTransform") {
    current = current * TakeMatrix(tokens);
  } else if (directive == "CoordinateSystem") {
    // Stores a copy; later transforms don't move the named system.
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
    // The transform in force at this directive leads from world to camera, and the scene wants the
    // opposite. The inverse is also kept by name, so that CoordSysTransform can place things
    // relative to the camera.
    const affine3f camera_to_world = Inverse(state_.transform);
    coordinate_systems_["camera"] = camera_to_world;
    if (kind != "perspective") Report("camera '" + kind + "' is taken for a perspective one");
    auto camera = std::make_shared<Camera>();
    camera->fov = parameters.GetFloat("fov", camera->fov);
    camera->lensRadius = parameters.GetFloat("lensradius", camera->lensRadius);
    camera->focalDistance = parameters.GetFloat("focaldistance", camera->focalDistance);
    camera->frame = camera_to_world;
    // Several cameras add up, whereas a second Film, Sampler or PixelFilter replaces the first.
    scene_->cameras.push_back(std::move(camera));
  } else if (directive == "Film") {
    TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    scene_->film = std::make_shared<Film>();
    vec2i& resolution = scene_->film->resolution;
    // The new Film's own defaults serve as fallbacks, so giving only one side keeps the other at
    // 1280 or 720.
    resolution = {parameters.GetInteger("xresolution", resolution.x),
                  parameters.GetInteger("yresolution", resolution.y)};
  } else if (directive == "PixelFilter") {
    // The second value is the radius for each kind when the file gives none.
    static const std::map<std::string, std::pair<PixelFilter::Type, float>> kKinds = {
        {"box", {PixelFilter::Box, 0.5f}},
        {"gaussian", {PixelFilter::Gaussian, 2.0f}},
        {"triangle", {PixelFilter::Triangle, 2.0f}}};
    const std::string name = TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    const auto kind = kKinds.find(name);
    if (kind == kKinds.end()) {
      Report("pixel filter '" + name + "' is left out");
      // Clears an earlier filter too, which would otherwise seem to be the one chosen last.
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
      // The samples form a grid: 4 by 4 gives 16. The product is computed in 64 bits, since two
      // large ints overflow an int; 100000 by 100000 is then cut to 2^30.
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
    // Drops the camera's transform, which must not move the shapes. Named coordinate systems
    // survive, so "camera" can still be used in the world.
    state_ = {};
    coordinate_systems_["world"] = {};
  } else if (directive == "WorldEnd") {
    // What follows belongs to another picture; files in use hold only one.
  } else if (directive == "AttributeBegin") {
    saved_states_.push_back(state_);
  } else if (directive == "AttributeEnd") {
    // Taking from an empty stack would be undefined.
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
    // There is only one slot for an open object, so definitions can't nest.
    if (open_object_) tokens.Fail("ObjectBegin inside of an object");
    // Objects save the state as AttributeBegin does; a material set inside ends with the object.
    saved_states_.push_back(state_);
    open_object_ = std::make_shared<Object>();
    open_object_->name = TakeText(tokens);
  } else if (directive == "ObjectEnd") {
    // A stray AttributeEnd inside the object may have used up its saved state, so an open object
    // alone is not enough.
    if (!open_object_ || saved_states_.empty()) tokens.Fail("ObjectEnd without ObjectBegin");
    // std::move is only a cast, so the name can still be read for the key before the assignment
    // empties the pointer. A repeated name replaces the object for later instances; earlier ones
    // still share the old one.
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
    // The right side is evaluated first. While the texture is made, its name still stands for an
    // earlier one, if there is any.
    textures_[name] = MakeTexture(kind, ReadParameters(tokens), textures_);
    return true;
  }
  if (directive == "Material") {
    // The kind needs a statement of its own: arguments of a call are evaluated in no fixed order,
    // and the parameters must be read after it.
    const std::string kind = TakeText(tokens);
    state_.material = MakeMaterial(kind, ReadParameters(tokens), textures_);
    return true;
  }
  if (directive == "MakeNamedMaterial") {
    const std::string name = TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    materials_[name] = MakeMaterial(parameters.GetText("type", "matte"), parameters, textures_);
    // A material can be null here, and then its name is known but has nothing to carry it.
    if (materials_[name]) materials_[name]->name = name;
    return true;
  }
  if (directive == "NamedMaterial") {
    const std::string name = TakeText(tokens);
    const auto found = materials_.find(name);
    if (found == materials_.end()) Report("no material '" + name + "'");
    // An unknown name clears the material instead of leaving the previous one on the shapes that
    // follow.
    state_.material = found == materials_.end() ? nullptr : found->second;
    return true;
  }

  const bool adds_to_world = directive == "Shape" || directive == "LightSource" || directive == "ObjectInstance";
  // GetTarget would dereference a null world. Textures, materials and area lights don't need one
  // and are accepted earlier.
  if (adds_to_world && !scene_->world) tokens.Fail(std::string(directive) + " before WorldBegin");

  if (directive == "AreaLightSource") {
    TakeText(tokens);
    // Adds nothing to the scene by itself; following shapes take it until the state is restored.
    state_.area_light = MakeAreaLight(ReadParameters(tokens));
  } else if (directive == "LightSource") {
    const std::string kind = TakeText(tokens);
    GetTarget().lightSources.push_back(MakeLight(kind, ReadParameters(tokens)));
  } else if (directive == "Shape") {
    const std::string kind = TakeText(tokens);
    const Parameters parameters = ReadParameters(tokens);
    Shape::SP shape;
    try {
      shape = MakeShape(kind, parameters, folder_);
    } catch (const std::runtime_error& error) {
      // Raised again through the tokenizer, so that the message tells where in the scene the shape
      // stands.
      tokens.Fail(error.what());
    }
    // Only triangle meshes have vertices to move. Their transform is applied here for good, inside
    // objects too, so an instance's transform comes on top of it. Other shapes are kept without a
    // place.
    if (auto* mesh = dynamic_cast<TriangleMesh*>(shape.get())) {
      PlaceMesh(state_.transform, state_.reverse_orientation, *mesh);
    }
    shape->material = state_.material;
    shape->areaLight = state_.area_light;
    GetTarget().shapes.push_back(std::move(shape));
  } else if (directive == "ObjectInstance") {
    const std::string name = TakeText(tokens);
    // Objects are entered at ObjectEnd. One that is still open isn't found here and so can't
    // contain itself.
    const auto found = objects_.find(name);
    if (found == objects_.end()) {
      Report("no object '" + name + "'");
    } else {
      // Instances share the object and differ only in their transform.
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
    // The kind and parameters must be consumed although nobody uses them, or the next directive
    // would seem to start with a quoted text.
    TakeText(tokens);
    ReadParameters(tokens);
    return true;
  }
  if (directive == "MediumInterface") {
    TakeText(tokens);
    // The second name is optional.
    if (tokens.Peek().kind == Token::kString) TakeText(tokens);
  } else if (directive == "ActiveTransform") {
    // The argument is a bare word, which TakeText would refuse.
    tokens.Take();
  } else if (directive == "TransformTimes") {
    TakeNumbers<2>(tokens);
  } else {
    return false;
  }
  Report(std::string(directive) + " is left out");
  return true;
}

}  // namespace

Scene::SP importPBRT(const std::string& fileName, const std::string& basePath) {
  if (!fileName.ends_with(".pbrt")) {
    throw std::runtime_error("could not detect input file format!? (unknown extension in '" + fileName + "')");
  }
  // A bare file name has no parent path; the folder is then empty and paths count from the working
  // directory.
  const std::string folder = basePath.empty() ? std::filesystem::path(fileName).parent_path().string() : basePath;
  Parser parser(folder);
  parser.ParseFile(fileName, 0);
  return parser.Finish();
}

}  // namespace pbrt
