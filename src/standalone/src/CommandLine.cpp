/*
 * Turns the arguments of the program into CommandLineOptions, or into an exit code when there is
 * nothing left to run. ParseCommandLine registers every option with CLI11 first and parses
 * afterwards; during the parse, checks look at files and stored callbacks convert text into typed
 * values. A setting that isn't given stays an empty optional, so later code can tell "not given"
 * from "given with the default value". Capture arguments are collected apart and merged with their
 * defaults at the end. Refused input travels as a CLI11 exception to one place, which prints a
 * single sentence.
 */
#include "CommandLine.h"

#include <fmt/format.h>
#include <unistd.h>

#include <CLI/CLI.hpp>
#include <cmath>
#include <fstream>
#include <nlohmann/json.hpp>
#include <string>

#include "gui/ScaleRange.h"
#include "importers/ImporterFactory.h"
#include "util/Text.h"
#include "world/rendering/PostProcessing.h"

namespace standalone {
namespace {

constexpr int kWrongCommandLine = 1;

// ---- Files, checked before anything starts

std::string CheckScene(const std::string& text) {
  // Like the other checks here, this follows the CLI11 convention for validators: an empty string
  // accepts the text, anything else is the error shown. The tests run from the plainest cause to
  // the most special one, so a missing file isn't reported as an unknown format.
  const util::Path path(text);
  if (path.ExistsAsDirectory()) return fmt::format("'{}' is a folder.", text);
  if (!path.ExistsAsFile()) return fmt::format("The scene file '{}' doesn't exist.", text);
  if (importer::IsSupportedSceneFile(path)) return {};
  return fmt::format("'{}' is in no format that can be imported: {}.", text,
                     fmt::join(importer::GetSupportedSceneExtensions(), ", "));
}

std::string CheckOutput(const std::string& text) {
  const util::Path path(text);
  // Lower case lets "Picture.PNG" through. The extension is tested before the disk is touched.
  const std::string extension = util::GetLowerCaseExtension(path);
  if (extension != ".png" && extension != ".exr") {
    return fmt::format("'{}' must end in .png or .exr.", text);
  }
  if (path.ExistsAsDirectory()) return fmt::format("'{}' is a folder.", text);
  // A bare name such as "out.png" has no parent, and an empty path would fail the folder test
  // although the current folder is meant.
  const util::Path folder = path.GetParent().IsEmpty() ? util::Path(".") : path.GetParent();
  if (!folder.ExistsAsDirectory()) return fmt::format("The folder '{}' doesn't exist.", folder);

  // access() fails for a path that doesn't exist too, so without the Exists() test each new output
  // file would be refused. For a new file the folder alone decides; for an existing one both the
  // file and its folder must be writable.
  const auto is_protected = [](const util::Path& place) {
    return place.Exists() && access(place.ToString().c_str(), W_OK) != 0;
  };
  if (is_protected(path) || is_protected(folder)) return fmt::format("'{}' can't be written.", text);
  return {};
}

std::string CheckOverride(const std::string& text) {
  std::ifstream file(text);
  // The stream alone isn't enough of a test, since on Linux a folder can be opened for reading as
  // well.
  if (!util::Path(text).ExistsAsFile() || !file) return fmt::format("'{}' can't be opened.", text);
  try {
    // Valid JSON of another kind, such as "[1, 2]", parses without an exception and gets the
    // message below. The parsed object is dropped: what is passed on later is the path, not the
    // content.
    if (nlohmann::json::parse(file).is_object()) return {};
    return fmt::format("'{}' doesn't hold a JSON object.", text);
  } catch (const nlohmann::json::exception& error) {
    return fmt::format("'{}' is not valid JSON: {}", text, error.what());
  }
}

std::string CheckImage(const std::string& text) {
  // Looks at existence alone. Whether the content is an image isn't examined here.
  if (util::Path(text).ExistsAsFile()) return {};
  return fmt::format("The image '{}' doesn't exist.", text);
}

// ---- Values

template <class Number>
struct Range {
  // Both ends belong to the range.
  Number min, max;
};

std::optional<double> ReadNumber(const std::string& text) {
  double value = 0;
  // "inf" and "nan" convert without an error, so they are turned away here. A NaN would otherwise
  // slip through ReadInRange, where both comparisons with it are false.
  if (!CLI::detail::lexical_cast(text, value) || !std::isfinite(value)) return std::nullopt;
  return value;
}

// Every number is read as a double first, whole ones too, so "1e3" is a valid integer, 1000. The
// range is tested before the cast because converting a double that doesn't fit into an int is
// undefined. For integers a fraction is refused last: "2.5" leaves 2 in `value` and returns false,
// so callers must not use `value` after a failure.
template <class Number>
bool ReadInRange(const std::string& text, const Range<Number>& range, Number& value) {
  const auto number = ReadNumber(text);
  if (!number || *number < range.min || *number > range.max) return false;
  value = static_cast<Number>(*number);
  return std::is_floating_point_v<Number> || *number == std::trunc(*number);
}

// "1280x720"
bool Read(const std::string& text, cgmath::Size<int>& size) {
  constexpr Range<int> kSide{1, 16384};
  // Splits at the first x: "1280x720" gives "1280" and "720". "1x2x3" leaves "2x3" for the height,
  // which is no number and fails. The npos test has to come first, as the substrings depend on the
  // position.
  const auto x = text.find_first_of("xX");
  return x != std::string::npos && ReadInRange(text.substr(0, x), kSide, size.width) &&
         ReadInRange(text.substr(x + 1), kSide, size.height);
}

// "1,0.5,0"
bool Read(const std::string& text, cgmath::RgbColor<float>& color) {
  // Channels may exceed 1, for light brighter than white. Exactly three parts are needed, so
  // "1,0.5" is refused.
  constexpr Range<float> kChannel{0, 1000};
  const auto channels = CLI::detail::split(text, ',');
  return channels.size() == 3 && ReadInRange(channels[0], kChannel, color.r) &&
         ReadInRange(channels[1], kChannel, color.g) && ReadInRange(channels[2], kChannel, color.b);
}

bool Read(const std::string& text, bool& value) {
  const std::string lower = util::ToLowerCase(text);
  // Any text but "true" sets false, and the return value tells a real "false" from a word that
  // isn't known, such as "yes" or "1".
  value = lower == "true";
  return value || lower == "false";
}

template <world::NamedEnum E>
bool Read(const std::string& text, E& value) {
  // E{} serves to select the GetEnumNames overload; its value doesn't matter. Case is ignored on
  // both sides, and the first matching row wins.
  for (const auto& row : GetEnumNames(E{})) {
    if (util::ToLowerCase(std::string(row.name)) != util::ToLowerCase(text)) continue;
    value = row.value;
    return true;
  }
  return false;
}

template <world::NamedEnum E>
std::string ListNames() {
  std::vector<std::string_view> names;
  // Uses the same rows as Read, so the names in the help and in error messages are those that are
  // accepted.
  for (const auto& row : GetEnumNames(E{})) names.push_back(row.name);
  return fmt::format("{}", fmt::join(names, ", "));
}

// ---- Options

// One setting of the scene: how it is called, what it means and which values it takes.
class SettingOptions {
 public:
  explicit SettingOptions(CLI::App& program) : program_(program) {}

  // Holds for the options added from now on, so it must be called before the first Add of a group.
  void SetGroup(std::string name) { group_ = std::move(name); }

  // Number is deduced from both the target and the default, so their types must be identical. The
  // braces of the range take no part in the deduction, which is why callers can write {1, 179};
  // the help then says "1 to 179".
  template <class Number>
  void Add(const char* name, std::optional<Number>& target, const char* meaning, Range<Number> range,
           Number default_value) {
    const std::string values = fmt::format("{} to {}", range.min, range.max);
    Add(name, target, std::is_integral_v<Number> ? "INTEGER" : "NUMBER", meaning, values,
        fmt::format("{}", default_value),
        [range](const std::string& text, Number& value) { return ReadInRange(text, range, value); });
  }

  template <world::NamedEnum E>
  void Add(const char* name, std::optional<E>& target, const char* meaning, E default_value) {
    Add(name, target, "NAME", meaning, ListNames<E>(), std::string(world::GetName(default_value)),
        [](const std::string& text, E& value) { return Read(text, value); });
  }

  void Add(const char* name, std::optional<bool>& target, const char* meaning, bool default_value) {
    Add(name, target, "BOOL", meaning, "true, false", fmt::format("{}", default_value),
        [](const std::string& text, bool& value) { return Read(text, value); });
  }

  // The other overloads end here. `read` gets the text and a value to fill, and returns false to
  // refuse. `default_value` is mere text for the brackets in the help and is never stored in the
  // target.
  template <class Value, class ReadValue>
  void Add(const std::string& name, std::optional<Value>& target, const char* value_type, const std::string& meaning,
           const std::string& values, const std::string& default_value, ReadValue read) {
    // CLI11 runs this during the parse, long after Add has returned. Texts and `read` are
    // therefore copied, while the target is held by reference and must live until the parse is
    // over. Nothing of this object is captured, so the SettingOptions itself may be gone by then.
    const auto store = [=, &target](const std::string& text) {
      // Read into a local first, because a reader may leave a half-filled value when it fails. The
      // target changes after success only.
      Value value{};
      if (!read(text, value)) {
        throw CLI::ValidationError(fmt::format("{} takes {}, not '{}'.", name, values, text));
      }
      target = value;
    };
    program_.add_option_function<std::string>(name, store, fmt::format("{}: {} [{}]", meaning, values, default_value))
        ->type_name(value_type)
        ->group(group_);
  }

 private:
  CLI::App& program_;
  std::string group_;
};

void AddSettings(CLI::App& program, application::CommandLineOptions& options) {
  // These default-made objects supply the values in the brackets of the help, which so follow the
  // defaults of the scene types. None of them reaches `options`.
  const world::Camera camera;
  const cgmath::Size<int> picture = importer::kDefaultPictureSize;
  const world::RenderMethodData render;
  const world::NishitaSky sky;
  const world::ColorEnvironment color;
  const world::ToneMappingData tone_mapping;
  constexpr Range<int> kDepth{0, 1024};

  SettingOptions settings(program);
  settings.SetGroup("Camera");
  settings.Add("--camera.fov", options.camera_fov, "Horizontal field of view in degrees", {1, 179},
               camera.perspective_horizontal_fov_deg);
  // A size is no number, enum or bool, so this calls the general Add and spells out the value
  // type, the range and the default. The range text must be kept in step with kSide in Read by
  // hand.
  settings.Add("--camera.resolution", options.camera_resolution, "WIDTHxHEIGHT", "Size of the picture in pixels",
               "1x1 to 16384x16384", fmt::format("{}x{}", picture.width, picture.height),
               [](const std::string& text, cgmath::Size<int>& size) { return Read(text, size); });
  settings.Add("--camera.projection", options.camera_projection, "Projection", camera.projection_type);

  settings.SetGroup("Render");
  settings.Add("--render.spp", options.render_spp, "Samples per pixel", {1, 32000}, render.samples_per_pixel);
  settings.Add("--render.method", options.render_method, "What the picture shows", render.method);
  settings.Add("--render.max_diffuse_depth", options.render_max_diffuse_depth, "Diffuse bounces of light", kDepth,
               render.gi_max_diffuse_depth);
  settings.Add("--render.max_glossy_depth", options.render_max_glossy_depth, "Glossy bounces of light", kDepth,
               render.gi_max_glossy_depth);
  settings.Add("--render.max_transmission_depth", options.render_max_transmission_depth, "Refractions of light", kDepth,
               render.gi_max_transmission_depth);
  settings.Add("--render.max_transparent_depth", options.render_max_transparent_depth, "Transparent surfaces in a row",
               kDepth, render.max_transparent_depth);
  settings.Add("--render.highlight_clamp", options.render_highlight_clamp, "Brightest value that one sample may add",
               {0, 1e6f}, render.highlight_clamp);

  settings.SetGroup("Environment");
  settings.Add("--env.type", options.env_type, "Kind of environment", world::MakeDefaultEnvironment().type);
  settings.Add("--env.color", options.env_color, "R,G,B", "Colour around the scene", "0,0,0 to 1000,1000,1000",
               fmt::format("{},{},{}", color.rgb.r, color.rgb.g, color.rgb.b),
               [](const std::string& text, cgmath::RgbColor<float>& rgb) { return Read(text, rgb); });
  // Bypasses SettingOptions, since a path has no default to show and needs a file check. The group
  // name is repeated here and must match the one set above, or the help lists the option under a
  // heading of its own.
  program.add_option("--env.hdri", options.env_hdri, "Image around the scene")
      ->type_name("FILE")
      ->group("Environment")
      ->check(CheckImage);
  settings.Add("--env.power", options.env_power, "Brightness of the environment", {0, 1e6f}, sky.power);
  settings.Add("--env.transparent", options.env_transparent, "Leave the environment out of the picture", false);
  settings.Add("--env.sun_elevation", options.env_sun_elevation, "Height of the sky's sun in degrees", {-90, 90},
               sky.sun_elevation_degrees);
  settings.Add("--env.sun_rotation", options.env_sun_rotation, "Compass direction of the sky's sun in degrees",
               {-360, 360}, sky.sun_rotation_degrees);

  settings.SetGroup("Post-processing");
  settings.Add("--post.denoise", options.post_denoise, "Remove the noise", tone_mapping.denoise);
  settings.Add("--post.exposure", options.post_exposure, "Brightness of the picture in stops", {-20, 20},
               tone_mapping.exposure);
  settings.Add("--post.tonemapper", options.post_tonemapper, "Tone mapping", tone_mapping.tonemap_operator_type);
  settings.Add("--post.bloom", options.post_bloom, "Let bright light spill over", world::BloomGlareData().enable);
}

// "a,b,c", each of which `read` must take.
template <class Value, class ReadItem>
bool ReadList(const std::string& text, std::vector<Value>& values, ReadItem read) {
  for (const std::string& item : CLI::detail::split(text, ',')) {
    // Each item is read straight into a new element, so a refused list keeps the items before it
    // and a default one at its end. The general Add throws such a list away.
    if (!read(item, values.emplace_back())) return false;
  }
  return true;
}

// What the command line says of a capture of the interface.
struct CaptureArguments {
  // Filled by CLI11 directly. Whether it was given is asked of the option's count, whereas the
  // optionals below carry that themselves.
  std::string folder;
  std::optional<std::vector<gui::UiCaptureScenario>> scenarios;
  std::optional<std::vector<float>> scales;
  std::optional<cgmath::Size<int>> size;
  std::optional<int> timeout;
  std::optional<bool> wait_for_render;
  std::optional<asslib::AssetType> asset_type;
  std::optional<std::vector<std::string>> open;
};

void AddCaptureOptions(CLI::App& program, CaptureArguments& capture) {
  constexpr char kGroup[] = "Pictures of the interface";
  const gui::UiCaptureOptions defaults;
  // CLI11 looks up excluded options by name at once and throws if they aren't registered, so
  // --output and --dump-scene must be added before this function is called.
  CLI::Option* folder = program
                            .add_option("--ui-capture", capture.folder,
                                        "Write pictures of the interface into this folder, without a window, and end")
                            ->type_name("FOLDER")
                            ->group(kGroup)
                            ->excludes("--output", "--dump-scene");

  SettingOptions settings(program);
  settings.SetGroup(kGroup);
  settings.Add("--capture.scenarios", capture.scenarios, "A,B", "What the pictures show",
               ListNames<gui::UiCaptureScenario>(), "all",
               [](const std::string& text, std::vector<gui::UiCaptureScenario>& scenarios) {
                 return ReadList(text, scenarios, [](const std::string& name, gui::UiCaptureScenario& scenario) {
                   const auto known = gui::UiCaptureScenarioFromString(name);
                   // An unknown name leaves the element as it was; returning false then refuses
                   // the whole list.
                   scenario = known.value_or(scenario);
                   return known.has_value();
                 });
               });
  settings.Add("--capture.scales", capture.scales, "1,2", "Scales of the interface",
               fmt::format("{} to {}", gui::kSmallestScale, gui::kLargestScale), "1",
               [](const std::string& text, std::vector<float>& scales) {
                 return ReadList(text, scales, [](const std::string& number, float& scale) {
                   return ReadInRange(number, {gui::kSmallestScale, gui::kLargestScale}, scale);
                 });
               });
  settings.Add("--capture.size", capture.size, "WIDTHxHEIGHT", "Size of the pictures in pixels", "1x1 to 16384x16384",
               fmt::format("{}x{}", defaults.window_size.width, defaults.window_size.height),
               [](const std::string& text, cgmath::Size<int>& size) { return Read(text, size); });
  // The cast in the default makes its type match the optional<int> target, as both have to deduce
  // the same Number.
  settings.Add("--capture.timeout", capture.timeout, "Seconds after which a picture is taken, ready or not", {0, 86400},
               static_cast<int>(defaults.ready_timeout_seconds));
  settings.Add("--capture.wait_for_render", capture.wait_for_render, "Wait until the render has finished",
               defaults.wait_for_render);
  settings.Add("--capture.asset_type", capture.asset_type, "NAME", "What \"assets\" shows", "hdri, material",
               "material", [](const std::string& text, asslib::AssetType& type) {
                 const std::string name = util::ToLowerCase(text);
                 // Any other word yields kMaterial for a moment, but the return value refuses it
                 // before it is stored.
                 type = name == "hdri" ? asslib::AssetType::kHdri : asslib::AssetType::kMaterial;
                 return name == "hdri" || name == "material";
               });
  settings.Add("--capture.open", capture.open, "A,B", "Editors that \"materials\" opens",
               "save, texture-mapping, advanced, normal-map, texture:INPUT", "none",
               [](const std::string& text, std::vector<std::string>& modes) {
                 modes = CLI::detail::split(text, ',');
                 return std::ranges::all_of(modes, gui::IsValidUiCaptureOpen);
               });
  // Must come after the last --capture option, because one added later would be accepted without
  // --ui-capture. As it is, "--capture.size 800x600" alone is an error. The dot in the prefix
  // limits the match to the settings.
  for (CLI::Option* option : program.get_options()) {
    if (option->get_name().starts_with("--capture.")) option->needs(folder);
  }
}

gui::UiCaptureOptions MakeCaptureOptions(const CaptureArguments& capture) {
  // Defaults are filled in here rather than before the parse. The asset type stays optional and is
  // passed on even when empty.
  const gui::UiCaptureOptions defaults;
  return {.output_folder = capture.folder,
          .scenarios = capture.scenarios.value_or(defaults.scenarios),
          .scales = capture.scales.value_or(defaults.scales),
          .window_size = capture.size.value_or(defaults.window_size),
          .ready_timeout_seconds = capture.timeout.value_or(defaults.ready_timeout_seconds),
          .wait_for_render = capture.wait_for_render.value_or(defaults.wait_for_render),
          .asset_type = capture.asset_type,
          .open = capture.open.value_or(defaults.open)};
}

}  // namespace

CommandLine ParseCommandLine(int argc, char** argv) {
  application::CommandLineOptions options;
  std::string scene, output, override;

  CLI::App program("Renders a scene file to a picture, or shows it in a window.", "lumentide");
  program.footer(
      "Settings that aren't given stay as the scene has them. Brackets hold the value of a scene without its own.");
  // A name without dashes makes this positional. It isn't required, so a start without a scene is
  // valid unless the test after the parse objects.
  program.add_option("SCENE", scene, "Scene file to open")->type_name("FILE")->check(CheckScene);
  program.add_option("--output", output, "Render to this file, .png or .exr, without a window, and end")
      ->type_name("FILE")
      ->check(CheckOutput);
  program.add_option("--override", override, "JSON file with changes to the scene")
      ->type_name("FILE")
      ->check(CheckOverride);
  program.add_flag("--dump-scene", options.dump_scene, "Print the scene's settings as JSON and end")
      ->excludes("--output");
  program.add_flag("--no-mcp", options.disable_mcp, "Don't let agents connect");
  AddSettings(program, options);
  // Lives in this function, since the stored callbacks write into it during the parse.
  CaptureArguments capture;
  AddCaptureOptions(program, capture);

  try {
    program.parse(argc, argv);
    // CLI11 can't check this pairing while it reads single options, so it follows the parse,
    // inside the try block, to be reported like any other mistake. As --output and --dump-scene
    // exclude each other, the message has just one to name.
    if (scene.empty() && (!output.empty() || options.dump_scene)) {
      throw CLI::ValidationError(fmt::format("{} needs a scene file.", output.empty() ? "--dump-scene" : "--output"));
    }
  } catch (const CLI::CallForHelp&) {
    // CallForHelp derives from ParseError, so its handler must stand first or help would be
    // reported as an error. The empty result means no options and exit code 0.
    fmt::print("{}", program.help());
    return {};
  } catch (const CLI::ParseError& error) {
    fmt::print(stderr, "lumentide: {}\n", error.what());
    return {.options = std::nullopt, .exit_code = kWrongCommandLine};
  }

  // An empty string means "not given" for these three, and the optional stays empty.
  if (!scene.empty()) options.import_scene = scene;
  if (!output.empty()) options.render_output = output;
  if (!override.empty()) options.json_override = override;
  // A capture sets neither of the two flags below; main tests ui_capture on its own when it
  // decides whether a screen is needed.
  if (program.count("--ui-capture") > 0) options.ui_capture = MakeCaptureOptions(capture);
  // Both end by themselves, and nobody needs to look on.
  options.exit_after_render = options.hidden_window = options.render_output || options.dump_scene;
  return {.options = options, .exit_code = 0};
}

}  // namespace standalone
