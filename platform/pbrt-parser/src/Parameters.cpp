/*
 * Reads the typed parameters behind a directive and answers lookups by name. Read gathers tokens
 * into records without judging whether a name or type is known; the getters interpret them later
 * and return the caller's fallback or an empty result when nothing fits. Numbers and texts are
 * kept in separate lists. A spectrum can stand inline or in a file, and that file is opened only
 * when the spectrum is asked for.
 */
#include "Parameters.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <filesystem>
#include <limits>

#include "Color.h"

namespace pbrt {
namespace {

double ParseNumber(const Tokenizer& tokens, std::string_view text) {
  // std::from_chars doesn't accept a leading plus. It also stops quietly at the first character
  // that doesn't fit, so the end is compared below: "12abc" is refused, not read as 12.
  if (text.starts_with('+')) text.remove_prefix(1);
  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // "nan" is a number to the library, but spectra are sorted.
  if (error == std::errc::invalid_argument || end != text.data() + text.size() || std::isnan(value)) {
    tokens.Fail("expected a number, found '" + std::string(text) + "'");
  }
  return value;
}

void AddValue(const Tokenizer& tokens, Parameter& parameter, const Token& token) {
  // Bare true and false are stored like quoted ones, so GetText finds both spellings.
  if (token.kind == Token::kString || token.text == "true" || token.text == "false") {
    parameter.texts.emplace_back(token.text);
  } else {
    parameter.numbers.push_back(ParseNumber(tokens, token.text));
  }
}

// A file of a spectrum holds pairs of wavelength and value.
Spectrum ReadSpectrumFile(const std::string& file) {
  Tokenizer tokens(file);
  Spectrum spectrum;
  while (tokens.Peek().kind != Token::kEnd) {
    const double wavelength = ParseNumber(tokens, tokens.Take().text);
    // Without this check an odd count of numbers would be noticed only as an empty number.
    if (tokens.Peek().kind == Token::kEnd) tokens.Fail("a wavelength without a value");
    spectrum.spd.emplace_back(wavelength, ParseNumber(tokens, tokens.Take().text));
  }
  return spectrum;
}

}  // namespace

std::string ResolvePath(const std::string& folder, const std::string& path) {
  return (std::filesystem::path(folder) / path).string();
}

Parameters Parameters::Read(Tokenizer& tokens, const std::string& folder) {
  Parameters parameters;
  parameters.folder_ = folder;
  // Each parameter starts with a quoted declaration. The first token of another kind, normally the
  // next directive, ends the list and stays unread for the caller.
  while (tokens.Peek().kind == Token::kString) {
    // The declaration: a type and a name with blanks between them.
    const std::string_view declaration = tokens.Take().text;
    // A search that fails yields npos, and one that starts from npos fails too. So the single
    // check below catches empty, blank and one-word declarations. " float  fov " gives the type
    // "float" and the name "fov".
    const std::size_t type_start = declaration.find_first_not_of(" \t");
    const std::size_t type_end = declaration.find_first_of(" \t", type_start);
    const std::size_t name_start = declaration.find_first_not_of(" \t", type_end);
    if (type_start == declaration.npos || type_end == declaration.npos || name_start == declaration.npos) {
      tokens.Fail("expected a parameter's type and name, found '" + std::string(declaration) + "'");
    }
    // npos is the largest value, so the minimum is the end of the text when no blank follows the
    // name.
    const std::size_t name_end = std::min(declaration.find_first_of(" \t", name_start), declaration.size());
    Parameter parameter;
    parameter.type = declaration.substr(type_start, type_end - type_start);
    parameter.name = declaration.substr(name_start, name_end - name_start);

    // The values: a list in brackets, or a single one.
    if (tokens.Peek().kind == Token::kOpen) {
      tokens.Take();
      // An empty list is accepted and leaves a parameter without values, for which the getters
      // fall back. A second opening bracket or the end of the file fails, so a forgotten "]" can't
      // swallow the rest of the scene.
      while (tokens.Peek().kind != Token::kClose) {
        if (tokens.Peek().kind == Token::kEnd || tokens.Peek().kind == Token::kOpen) {
          tokens.Fail("the values of '" + parameter.name + "' do not end");
        }
        AddValue(tokens, parameter, tokens.Take());
      }
      tokens.Take();
    } else if (tokens.Peek().kind == Token::kWord || tokens.Peek().kind == Token::kString) {
      // A quoted value is taken right here, so the loop doesn't mistake it for the next
      // declaration.
      AddValue(tokens, parameter, tokens.Take());
    } else {
      tokens.Fail("parameter '" + parameter.name + "' has no value");
    }
    parameters.all_.push_back(std::move(parameter));
  }
  return parameters;
}

const Parameter* Parameters::Find(std::string_view name) const {
  // When a name occurs twice, the first one counts.
  const auto found = std::ranges::find(all_, name, &Parameter::name);
  return found == all_.end() ? nullptr : &*found;
}

float Parameters::GetFloat(std::string_view name, float otherwise) const {
  const Parameter* parameter = Find(name);
  // The declared type is not compared; a parameter that holds only texts gives the fallback.
  return parameter && !parameter->numbers.empty() ? static_cast<float>(parameter->numbers[0]) : otherwise;
}

int Parameters::GetInteger(std::string_view name, int otherwise) const {
  const Parameter* parameter = Find(name);
  if (!parameter || parameter->numbers.empty()) return otherwise;
  using Limits = std::numeric_limits<int>;
  // Converting a double that doesn't fit into an int is undefined, hence the clamp before the
  // cast. Fractions are cut off: 7.9 becomes 7.
  return static_cast<int>(std::clamp<double>(parameter->numbers[0], Limits::min(), Limits::max()));
}

std::string Parameters::GetText(std::string_view name, const std::string& otherwise) const {
  const Parameter* parameter = Find(name);
  return parameter && !parameter->texts.empty() ? parameter->texts[0] : otherwise;
}

std::string Parameters::GetTexture(std::string_view name) const {
  const Parameter* parameter = Find(name);
  // The type decides, since the text of another parameter may be a file name or a plain option.
  return parameter && parameter->type == "texture" && !parameter->texts.empty() ? parameter->texts[0] : "";
}

Spectrum Parameters::GetSpectrum(std::string_view name) const {
  const Parameter* parameter = Find(name);
  if (!parameter || parameter->type != "spectrum") return {};
  // A text means a file with the pairs; otherwise they stand inline as numbers.
  if (!parameter->texts.empty()) return ReadSpectrumFile(ResolvePath(folder_, parameter->texts[0]));

  Spectrum spectrum;
  // A last wavelength without a value is dropped: five numbers give two pairs.
  for (std::size_t i = 0; i + 1 < parameter->numbers.size(); i += 2) {
    spectrum.spd.emplace_back(parameter->numbers[i], parameter->numbers[i + 1]);
  }
  return spectrum;
}

vec3f Parameters::GetColor(std::string_view name, vec3f otherwise) const {
  const Parameter* parameter = Find(name);
  if (!parameter) return otherwise;
  if (parameter->type == "spectrum") {
    const Spectrum spectrum = GetSpectrum(name);
    // SpectrumToRgb needs a sample, so an empty spectrum must not reach it.
    return spectrum.spd.empty() ? otherwise : SpectrumToRgb(spectrum);
  }

  const std::vector<double>& values = parameter->numbers;
  if (parameter->type == "blackbody" && !values.empty()) {
    // The first number is the temperature in kelvin, the second an optional scale.
    return BlackbodyToRgb(static_cast<float>(values[0]), values.size() > 1 ? static_cast<float>(values[1]) : 1.0f);
  }
  // One number stands for a grey. Two numbers, or none, are no colour and give the fallback;
  // beyond three the rest is ignored.
  if (values.size() == 1) {
    const float grey = static_cast<float>(values[0]);
    return {grey, grey, grey};
  }
  if (values.size() < 3) return otherwise;
  const vec3f color{static_cast<float>(values[0]), static_cast<float>(values[1]), static_cast<float>(values[2])};
  // Types other than "xyz" that get here are taken as RGB already.
  return parameter->type == "xyz" ? XyzToRgb(color) : color;
}

}  // namespace pbrt
