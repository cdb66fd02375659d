#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Tokenizer.h"
#include "pbrtParser/Scene.h"

namespace pbrt {

// One `"type name" values` of a directive.
struct Parameter {
  std::string type, name;
  std::vector<double> numbers;
  std::vector<std::string> texts;
};

class Parameters {
 public:
  // Reads all parameters that follow; files of spectra are looked up below the folder.
  static Parameters Read(Tokenizer& tokens, const std::string& folder);

  float GetFloat(std::string_view name, float otherwise) const;
  int GetInteger(std::string_view name, int otherwise) const;
  std::string GetText(std::string_view name, const std::string& otherwise = {}) const;

  // A colour in linear RGB, however it is given: numbers, a black body or a spectrum.
  vec3f GetColor(std::string_view name, vec3f otherwise) const;

  // The samples of a spectrum, none where the parameter is of another type.
  Spectrum GetSpectrum(std::string_view name) const;

  // The name of the texture that is bound to a parameter, or nothing.
  std::string GetTexture(std::string_view name) const;

  const Parameter* Find(std::string_view name) const;

 private:
  std::vector<Parameter> all_;
  std::string folder_;
};

// A path of the scene file, below the folder unless it is absolute.
std::string ResolvePath(const std::string& folder, const std::string& path);

}  // namespace pbrt
