// Reads damaged SketchUp files, and builds a model and scenes from what is accepted.
//   skp_fuzzer 60 [FILE...]
// An archive's checksums hide all damage in it, so a seed may also be a model.dat or an XML file out of one.
#include "FuzzTarget.h"
#include "SkpWriter.h"
#include "openskp/Placements.h"
#include "openskp/SkpFile.h"
#include "openskp/scenes/FlatScene.h"
#include "openskp/scenes/InstancedScene.h"

std::vector<std::string> MakeSeeds() {
  using skp_writer::Square;
  const skp_writer::Model model{
      .materials = {{"Wood", {120, 80, 40}}, {.name = "Tiles", .picture = "P6 1 1 255 abc"}},
      .definitions = {{"Tile", {{.loops = {Square(50), Square(10, 5, 5)}, .material = 1}}}},
      .root = {.faces = {{.loops = {Square(100)}, .material = 0}}, .instances = {{.origin = {0, 0, 9}}}}};
  return {skp_writer::WriteSkp(model, 6), skp_writer::WriteSkp(model, 17), skp_writer::WriteSkp(model, 21),
          skp_writer::ZippedEntries(model).at("model.dat")};
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  std::string file(data, data + size);
  if (file.starts_with('<')) {
    file =
        skp_writer::ZippedFile({{"model.dat", ""}, {"materials/a/material.xml", file}, {"styles/a/style.xml", file}});
  } else if (!openskp::has_skp_header({data, size})) {
    file = skp_writer::ZippedFile({{"model.dat", file}, {"meta/meta.dat", file.substr(0, 1000)}});
  }
  // Without room to spare, so that a read past the end shows.
  const openskp::ByteBuffer bytes(file.begin(), file.end());

  try {
    openskp::RawParsed raw = openskp::parse_skp_buffer(bytes);
    const std::uint64_t placements = openskp::count_placements(raw.root, raw.definitions).count;
    if (placements < 100000) openskp::build_instanced_scene_raw(raw);
    if (placements < 100) openskp::build_scene_raw(raw);
    openskp::build_skp_model(std::move(raw), {});
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
    // A face without one of its vertices.
  }
  return 0;
}
