/*
 * Starts the built program in a shell and judges it by its exit code, its output and the files it
 * leaves. Each test has a temporary folder with a small scene, an orange wall; Run executes one
 * command there and returns an Outcome, and ReadColor takes the middle pixel of a rendered image.
 * Runs within a test share the folder, so pictures of an earlier run remain for comparison, while
 * output.txt and errors.txt are written anew each time.
 */
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <nlohmann/json.hpp>
#include <utility>

#include "AssetService.h"
#include "TemporaryFolder.h"
#include "TestFolder.h"
#include "imaging/ImageLoader.h"

// The program as people call it: on its command line, without a screen.
namespace {

using testing::HasSubstr;

class Program : public testing::Test {
 protected:
  struct Outcome {
    // It is -1 if the command was ended by a signal instead of exiting.
    int exit_code;
    std::string output, errors;
  };

  Program() {
    // An orange wall across the view.
    Write("wall.mtl", "newmtl Paint\nKd 1 0.5 0\n");
    // A square in the plane y = 0, from -9 to 9 in x and z. Its material is looked up in wall.mtl
    // beside it, whose Kd of 1, 0.5, 0 is the color that the tests expect.
    Write("wall.obj", "mtllib wall.mtl\nv -9 0 -9\nv 9 0 -9\nv 9 0 9\nv -9 0 9\nusemtl Paint\nf 1 2 3 4\n");
  }

  void Write(const char* name, const std::string& text) { folder_.Write(name, text); }

  // A file that can't be opened gives an empty string and no error.
  std::string Read(const char* name) {
    std::ifstream file(folder_ / name);
    return {std::istreambuf_iterator(file), {}};
  }

  // In the test's folder, which is also the user's home. `before` can be another program that starts this one.
  Outcome Run(const std::string& arguments, const std::string& before = "") {
    const std::string home = folder_.GetPath().string();
    // The quotes protect blanks in paths, but `arguments` goes to the shell as it is, so callers
    // quote their own. `before` stands after the variables and can therefore override them, as a
    // test does with HOME. Without the two display variables the program finds no screen. The
    // output files have relative names and land in the folder because cd comes first.
    const std::string command = "cd '" + home + "' && env -u DISPLAY -u WAYLAND_DISPLAY HOME='" + home + "' " + before +
                                " '" PROGRAM "' " + arguments + " >output.txt 2>errors.txt </dev/null";
    const int status = std::system(command.c_str());
    std::string errors = Read("errors.txt");
#ifdef __SANITIZE_THREAD__
    // There TBB tells that it may use one thread only.
    if (const auto warning = errors.find("TBB Warning"); warning != std::string::npos) {
      // Removes the warning with the blank line that ends it, so that tests can still expect empty
      // errors. If it starts at 10 and the blank line is found at 50, 42 characters go.
      errors.erase(warning, errors.find("\n\n", warning) + 2 - warning);
    }
#endif
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, Read("output.txt"), std::move(errors)};
  }

  // The pixel in the middle.
  std::vector<float> ReadColor(const char* name) {
    const auto image =
        imaging::ImageLoader(imaging::AggregateImageCache::MakeNullCache()).LoadHdrFromDisk(folder_ / name);
    EXPECT_EQ(image.error, "");
    // An empty result fails the comparison with three values and makes at() throw, so a missing
    // picture can't pass for a color.
    if (!image.pixels) return {};
    const auto [width, height] = image.size;
    EXPECT_EQ(image.size, cgmath::Size<int>(48, 27));
    // The file decides whether there is an alpha channel. At 48 pixels a stride of 576 bytes gives
    // 3 floats for each pixel, one of 768 gives 4.
    const auto channels = image.stride / sizeof(float) / static_cast<std::size_t>(width);
    const auto* pixels = reinterpret_cast<const float*>(image.pixels->data());
    // For 48 by 27 this is row 13 and column 24, so pixel 648. It relies on rows without gaps
    // between them.
    const auto* pixel = pixels + static_cast<std::size_t>(height / 2 * width + width / 2) * channels;
    return {pixel, pixel + 3};
  }

  TemporaryFolder folder_;
};

// The pixel in the middle must lie further from the outline of the model than its filter reaches.
constexpr const char* kSmall = " --camera.resolution 48x27 --render.spp 4 ";

TEST_F(Program, CapturesEveryScenarioOfItsInterface) {
  AssetService service;
  service.AddHdri({.id = "dusk"});
  const std::string scene = fmt::format("'{}/../../samples/reading-room.glb'", kTestFolder);
  ASSERT_EQ(Run(scene + kSmall +
                "--ui-capture a --capture.size 640x480 --capture.timeout 200 --capture.open advanced,texture:color")
                .exit_code,
            0);

  const nlohmann::json captures = nlohmann::json::parse(Read("a/ui-capture.json"))["captures"];
  ASSERT_EQ(captures.size(), 13u);
  // A set of the files' contents, so two scenarios that look the same would count as one and miss
  // the 13.
  std::set<std::string> pictures;
  for (const nlohmann::json& entry : captures) {
    EXPECT_EQ(entry["status"], "ready") << entry;
    pictures.insert(Read(("a/" + entry["filename"].get<std::string>()).c_str()));
  }
  EXPECT_EQ(pictures.size(), 13u);
  EXPECT_EQ(captures[2]["selected_asset_type"], "hdri");
}

TEST_F(Program, LeavesNothingOfOneCaptureInTheNext) {
  const std::string capture = "--capture.size 1024x800 --ui-capture ";
  // Captures four scenarios in one process. Below, two of them are captured again, each in a
  // process of its own, and have to give the same bytes; a difference means that an earlier
  // scenario left something behind.
  ASSERT_EQ(
      Run(capture + "a --capture.scenarios settings,agent-connect,missing-files,agent --capture.scales 1,2").exit_code,
      0);
  for (const std::string scenario : {"agent-connect", "missing-files"}) {
    ASSERT_EQ(Run(capture + "b --capture.scales 2 --capture.scenarios " + scenario).exit_code, 0);
    const std::string file = scenario + "_1024x800_200.png";
    // Compares with == inside EXPECT_TRUE, which keeps the binary contents out of a failure
    // message.
    EXPECT_TRUE(Read(("a/" + file).c_str()) == Read(("b/" + file).c_str())) << file;
  }
}

TEST_F(Program, SaysWhatACaptureLacks) {
  // No scene is given, so there is nothing to scatter on. The capture still succeeds with exit
  // code 0; only its entry says that it is partial.
  ASSERT_EQ(Run("--ui-capture a --capture.scenarios scatter --capture.timeout 0").exit_code, 0);
  const nlohmann::json entry = nlohmann::json::parse(Read("a/ui-capture.json"))["captures"][0];
  EXPECT_EQ(entry["status"], "partial");
  EXPECT_EQ(entry["warnings"], nlohmann::json::array({"the scene has no geometry to scatter"}));

  // Names hold the scale in whole percent, so 1 and 1.001 both become 100 and would write to the
  // same file.
  const Outcome twice = Run("--ui-capture a --capture.scales 1,1.001");
  EXPECT_EQ(twice.exit_code, 1);
  EXPECT_THAT(twice.errors, HasSubstr("duplicate filename 'overview_1400x800_100.png'"));
  // No folder can be made below wall.obj, which is a file.
  EXPECT_EQ(Run("--ui-capture wall.obj/a").exit_code, 3);

  folder_.Write("damaged.glb", "no scene");
  EXPECT_EQ(Run("damaged.glb --ui-capture c").exit_code, 4);
  // The folder exists by then, but no picture or list may be left in it.
  EXPECT_TRUE(std::filesystem::is_empty(folder_ / "c"));
}

TEST_F(Program, RendersToFiles) {
  const auto is_orange = [](float half) {
    return testing::Pointwise(testing::FloatNear(0.02f), std::vector<float>{1, half, 0});
  };
  // Albedo without lighting, tone curve or denoising brings the material's color to the file
  // unchanged, so exact values can be expected.
  const std::string albedo =
      std::string("wall.obj --render.method albedo --post.tonemapper Linear --post.denoise false") + kSmall;

  const Outcome exr = Run(albedo + "--output a.EXR");
  EXPECT_EQ(exr.exit_code, 0) << exr.errors;
  // A render that succeeds prints nothing at all.
  EXPECT_EQ(exr.output + exr.errors, "");
  EXPECT_THAT(ReadColor("a.EXR"), is_orange(0.5f));

  // A web service that can't be reached is no concern of the user's.
  const Outcome png =
      Run(albedo + "--output a.png", "env LUMENTIDE_SERVICE_KEY=key LUMENTIDE_SERVICE_URL=http://127.0.0.1:1");
  EXPECT_EQ(png.exit_code, 0);
  EXPECT_EQ(png.errors, "");
  // The sRGB curve gives 1.055 * 0.5^(1/2.4) - 0.055, about 0.735. It leaves 0 and 1 as they are,
  // so only the middle channel differs from the EXR file.
  EXPECT_THAT(ReadColor("a.png"), is_orange(0.735f));  // 0.5 as a display wants it
}

TEST_F(Program, WaitsForTheImagesOfThePicture) {
  // A text image of two pixels, both pure green.
  Write("green.ppm", "P3 2 1 255 0 255 0 0 255 0");
  const Outcome run = Run(std::string("wall.obj --env.hdri green.ppm --output a.exr") + kSmall);
  EXPECT_EQ(run.exit_code, 0) << run.errors;
  const auto color = ReadColor("a.exr");
  // Green light on a wall of 1, 0.5, 0 reflects green but no red. A render that began before the
  // image was loaded would show other light, and with it red.
  EXPECT_GT(color.at(1), 0.1f);
  EXPECT_LT(color.at(0), 0.05f);

  // The file exists, so the command line is accepted and the failure comes only with decoding.
  const Outcome no_image = Run("wall.obj --env.hdri wall.mtl --output b.exr");
  EXPECT_EQ(no_image.exit_code, 4);
  EXPECT_EQ(no_image.errors, "lumentide: Failed to load image 'wall.mtl': Failed to load image from disk\n");
}

// As in many containers.
TEST_F(Program, ShowsEmbeddedTexturesWithoutAHomeFolder) {
  // A triangle in red, which only its texture says.
  Write("red.gltf", R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],"nodes":[{"mesh":0}],
    "meshes":[{"primitives":[{"attributes":{"POSITION":0,"TEXCOORD_0":1},"material":0}]}],
    "materials":[{"pbrMetallicRoughness":{"baseColorTexture":{"index":0}}}],"textures":[{"source":0}],
    "images":[{"uri":"data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR42mP4z8AAAAMBAQD3A0FDAAAAAElFTkSuQmCC"}],
    "accessors":[{"bufferView":0,"componentType":5126,"count":3,"type":"VEC3","min":[-9,-9,0],"max":[9,18,0]},
                 {"bufferView":1,"componentType":5126,"count":3,"type":"VEC2"}],
    "bufferViews":[{"buffer":0,"byteLength":36},{"buffer":0,"byteOffset":36,"byteLength":24}],
    "buffers":[{"byteLength":60,"uri":"data:application/octet-stream;base64,AAAQwQAAEMEAAAAAAAAQQQAAEMEAAAAAAAAAAAAAkEEAAAAAAAAAPwAAAD8AAAA/AAAAPwAAAD8AAAA/"}]})");
  // Overrides the HOME that Run sets. No folder can be created below a device file, so nothing can
  // be stored there.
  const Outcome run = Run(std::string("red.gltf --render.method albedo --post.denoise false --output a.exr") + kSmall,
                          "env HOME=/dev/null");
  EXPECT_EQ(run.exit_code, 0);
  // One line of complaint is expected, and the picture has to be right nevertheless.
  EXPECT_EQ(std::ranges::count(run.errors, '\n'), 1) << run.errors;
  EXPECT_THAT(ReadColor("a.exr"), testing::Pointwise(testing::FloatNear(0.02f), std::vector<float>{1, 0, 0}));
}

TEST_F(Program, PrintsTheSceneWithItsOverrides) {
  Write("changes.json", R"({"render_method": {"samples_per_pixel": 7, "gi_max_diffuse_depth": 1}})");
  const Outcome run = Run("wall.obj --dump-scene --override changes.json --render.spp 9 --env.type color");
  EXPECT_EQ(run.exit_code, 0) << run.errors;

  const auto scene = nlohmann::json::parse(run.output);
  EXPECT_EQ(scene["render_method"]["samples_per_pixel"], 9);
  EXPECT_EQ(scene["render_method"]["gi_max_diffuse_depth"], 1);
  EXPECT_EQ(scene["environment"]["type"], "Color");
  EXPECT_EQ(scene["sketchup"]["materials"][0], (nlohmann::json{{"name", "Paint"}, {"type", "PBR"}}));
}

TEST_F(Program, KeepsStandardOutputForThePrintedScene) {
  Write("a.pbrt", R"(Camera "perspective" WorldBegin Shape "sphere")");
  const Outcome run = Run("a.pbrt --dump-scene");
  // accept refuses any text around the JSON, so a message of the importer on standard output would
  // fail here. It belongs in the errors, checked next.
  EXPECT_TRUE(nlohmann::json::accept(run.output)) << run.output;
  EXPECT_THAT(run.errors, HasSubstr("sphere"));
}

TEST_F(Program, TellsAllThatIsWrongWithAnOverride) {
  Write("changes.json", R"({"materials": [{"name": "Oak"}, {"name": "Elm"}], "lights": [{"name": "Moon"}]})");
  const Outcome run = Run("wall.obj --dump-scene --override changes.json");
  // All three names must appear, so the program can't stop at the first that it doesn't find.
  for (const char* name : {"'Oak'", "'Elm'", "'Moon'"}) EXPECT_THAT(run.errors, HasSubstr(name));
}

TEST_F(Program, AsksForAScreenToOpenAWindow) {
  const Outcome run = Run("wall.obj");
  EXPECT_EQ(run.exit_code, 1);
  EXPECT_THAT(run.errors, HasSubstr("There is no screen"));
}

TEST_F(Program, FailsWithoutAPicture) {
  for (const char* name : {"broken.glb", "broken.skp"}) {
    // Four letters and nothing more, whatever the extension promises, so neither file can be
    // loaded.
    Write(name, "glTF");
    const Outcome broken = Run(std::string(name) + " --output a.png");
    EXPECT_EQ(broken.exit_code, 4);
    EXPECT_THAT(broken.errors, HasSubstr(name));
    EXPECT_EQ(std::ranges::count(broken.errors, '\n'), 1) << broken.errors;
  }

  // /dev/full can be opened but refuses every write, as a full disk does. The error shows only if
  // the program checks its writes and not just the opening.
  std::filesystem::create_symlink("/dev/full", folder_ / "full.png");
  const Outcome full_disk = Run(std::string("wall.obj --output full.png") + kSmall);
  EXPECT_EQ(full_disk.exit_code, 4);
  EXPECT_THAT(full_disk.errors, HasSubstr("full.png"));
}

TEST_F(Program, EndsWhenItIsInterrupted) {
  // Sends SIGINT after one second and kills the program if it still runs 60 seconds later.
  // --preserve-status returns the program's own exit code instead of that of timeout. The many
  // samples keep it busy for long enough.
  const Outcome run = Run("wall.obj --render.spp 32000 --output a.png", "timeout --preserve-status -k 60 -s INT 1");
  // 128 plus 2, the number of SIGINT, as shells report it.
  EXPECT_EQ(run.exit_code, 130);
  EXPECT_FALSE(std::filesystem::exists(folder_ / "a.png"));
}

TEST_F(Program, FailsWhenTheDumpCannotBeWritten) {
  // The inner shell gets the program as $0 and its arguments as "$@". It redirects standard output
  // once more, which replaces the output.txt that Run has set.
  EXPECT_EQ(Run("wall.obj --dump-scene", R"(sh -c 'exec "$0" "$@" >/dev/full')").exit_code, 1);
}

}  // namespace
