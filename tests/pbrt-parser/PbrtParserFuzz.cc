// Feeds damaged scenes and PLY files to the parser, which has to end with a scene or an error.
//   pbrt-parser_fuzzer 60 [FILE...]
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iostream>
#include <stdexcept>

#include "FuzzTarget.h"
#include "pbrtParser/Ply.h"
#include "pbrtParser/Scene.h"

// The first bytes choose the route through LLVMFuzzerTestOneInput: the scene goes to importPBRT,
// the two PLY texts to ReadPly. Each seed becomes a string up to its first zero byte, so a zero in
// the binary one would cut it short.
std::vector<std::string> MakeSeeds() {
  return {
      R"(LookAt 0 -5 2  0 0 0  0 0 1
Camera "perspective" "float fov" [40]
Film "image" "integer xresolution" 64 "integer yresolution" [48]
Sampler "random" "integer pixelsamples" 4
WorldBegin
Texture "tiles" "spectrum" "checkerboard" "float uscale" 4 "rgb tex1" [1 0 0]
MakeNamedMaterial "floor" "string type" "matte" "texture Kd" "tiles"
ObjectBegin "a" NamedMaterial "floor"
Shape "trianglemesh" "integer indices" [0 1 2] "point P" [0 0 0  1 0 0  0 1 0] "float uv" [0 0 1 0 0 1] ObjectEnd
AttributeBegin Rotate 30 0 0 1 Scale 1 -2 1 ObjectInstance "a" AttributeEnd
AreaLightSource "diffuse" "blackbody L" [2700 1]
Shape "trianglemesh" "integer indices" [0 1 2] "point P" [0 0 5  1 0 5  0 1 5]
WorldEnd)",
      "ply\nformat ascii 1.0\ncomment TextureFile a.png\nelement vertex 3\nproperty float x\nproperty float y\n"
      "property float z\nelement face 1\nproperty list uchar int vertex_indices\nproperty list uchar float texcoord\n"
      "end_header\n0 0 0\n1 0 0\n0 1 0\n3 0 1 2 6 0 0 1 0 0 1\n",
      "ply\nformat binary_little_endian 1.0\nelement vertex 3\nproperty char x\nelement face 1\n"
      "property list uchar char vertex_indices\nend_header\n\1\2\3\3\1\2\3",
  };
}

// Only std::runtime_error counts as a proper refusal. Any other exception leaves the function and
// ends the run as a finding.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // The process id keeps fuzzers that run side by side from overwriting each other's file.
  static const std::string file =
      (std::filesystem::temp_directory_path() / ("pbrt-fuzz-" + std::to_string(getpid()) + ".pbrt")).string();
  const std::string text(data, data + size);
  // With failbit set, the stream drops whatever the parser prints.
  std::cout.setstate(std::ios::failbit);
  try {
    if (text.starts_with("ply")) {
      pbrt::ReadPly(text);
    } else {
      // The temporary stream closes at the end of this statement, so the text is on disk before
      // importPBRT opens it.
      std::ofstream(file, std::ios::binary) << text;
      pbrt::importPBRT(file);
    }
  } catch (const std::runtime_error&) {
  }
  // After a PLY input there is usually no file, and remove then just returns false.
  std::filesystem::remove(file);
  return 0;
}
