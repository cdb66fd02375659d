/*
 * Runs the whole parse and fills a RawParsed from it. The sections come first, since they own the
 * stream with all the objects; materials, layers and geometry are then copied out by slot. The
 * pages come last, because their search starts where the cursor was left and needs the known
 * layers. A standard exception on the way becomes a single SkpParseError that carries the first
 * one as its cause.
 */
#include "legacy/LegacyWalk.h"

#include <fmt/format.h>

#include "Find.h"
#include "legacy/LegacyGeometry.h"
#include "legacy/LegacyPages.h"
#include "legacy/Sections.h"
#include "openskp/SkpParseError.h"

namespace openskp {
namespace legacy {
namespace {

void add_materials(const Sections& sections, RawParsed& raw) {
  // Keyed by the slot of the picture, so that materials with the same picture share one buffer.
  std::map<Slot, std::shared_ptr<const ByteBuffer>> pictures;
  for (const Slot slot : sections.materials) {
    const auto* source = sections.stream->get<Material>(slot);
    if (!source) continue;
    const auto material = std::make_shared<RawMaterial>(source->material);
    if (auto& texture = material->texture) {
      const Bytes* file = sections.stream->get<Bytes>(source->dib);
      auto& picture = pictures[source->dib];
      if (file && !picture) picture = std::make_shared<const ByteBuffer>(file->begin(), file->end());
      texture->image_data = picture;
      // 0x89 is the first byte of the PNG signature. A nameless texture of the material "Brick"
      // becomes "Brick.png" with it, and "Brick.jpg" otherwise, even if there is no picture.
      const bool is_png = file && file->size() >= 4 && file->front() == 0x89;
      if (texture->name.empty()) texture->name = material->name + (is_png ? ".png" : ".jpg");
    }
    // Of two materials with one name the later stays here, while both slots keep their entry in
    // the map of names.
    raw.materials_by_name[material->name] = material;
    raw.material_names[slot] = material->name;
  }
}

void add_layers(const Sections& sections, RawParsed& raw) {
  for (const Slot slot : sections.layers) {
    const auto* layer = sections.stream->get<Layer>(slot);
    if (!layer) continue;
    raw.layer_names[slot] = layer->name;
    set_layer_color(raw, layer->name, layer->color);
    raw.layer_hidden[layer->name] = layer->hidden;
    const Dictionaries dictionaries = collect_attribute_dictionaries(layer->attributes, *sections.stream);
    if (!dictionaries.empty()) raw.layer_dictionaries[layer->name] = dictionaries_to_strings(dictionaries);
  }
}

void add_geometry(const Sections& sections, RawParsed& raw) {
  const ObjectStream& stream = *sections.stream;
  // Serves the model and the definitions alike, and collects the report of each list that wasn't
  // read in full.
  const auto fill = [&](Definition& definition, const EntityList& list) {
    definition.geometry = build_legacy_geometry(list, stream);
    if (list.incomplete) raw.incomplete_lists.push_back(*list.incomplete);
  };
  fill(raw.root, sections.root);

  std::vector<Slot> shown_by_images;
  // The slots come in no particular order, so an image may turn up before its definition. Images
  // are therefore only noted here and marked once all definitions are in place.
  for (const auto& [slot, entry] : stream.slots()) {
    if (const auto* source = std::any_cast<ComponentDefinition>(&entry.object))
      raw.definitions[slot] = source->definition;
    // Images are kept in the same type as instances, so only the class name tells them apart.
    const auto* image = entry.class_name == "CImage" ? std::any_cast<WithAttributes<Instance>>(&entry.object) : nullptr;
    if (image) shown_by_images.push_back(*image->record.definition_id);
  }
  // Each key came from a ComponentDefinition in the stream, so this lookup finds one.
  for (auto& [slot, definition] : raw.definitions) fill(definition, stream.get<ComponentDefinition>(slot)->list);
  for (const Slot slot : shown_by_images) {
    if (Definition* definition = find(raw.definitions, slot)) definition->is_image = true;
  }
}

}  // namespace
}  // namespace legacy

RawParsed parse_legacy_archive(Bytes file, int version, const ParseOptions& options) {
  report_log(options, kLogDetail, fmt::format("Parsing legacy MFC container ({} bytes)", file.size()));
  RawParsed raw;
  try {
    const legacy::Sections sections = legacy::read_sections(file, version);
    legacy::add_materials(sections, raw);
    legacy::add_layers(sections, raw);
    legacy::add_geometry(sections, raw);
    raw.pages = legacy::scan_legacy_pages(*sections.stream);
  } catch (const std::exception&) {
    throw SkpParseError("legacy .skp parse failed",
                        {.stage = ParseStage::kLegacyWalk, .cause = std::current_exception()});
  }
  // Reported once, at the end, with the work done equal to the total.
  report_progress(options, ParseStage::kLegacyDefs, raw.definitions.size(), raw.definitions.size());
  return raw;
}

}  // namespace openskp
