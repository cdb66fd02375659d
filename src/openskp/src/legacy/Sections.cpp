#include "legacy/Sections.h"

#include "legacy/DefinitionRecord.h"

namespace openskp::legacy {
namespace {

constexpr std::uint32_t kMaxMaterials = 100'000;
constexpr std::uint32_t kMaxLayers = 100'000;
constexpr std::uint32_t kMaxDefinitions = 1'000'000;
// A probe counts from here, above all true numbers of the tables.
constexpr Slot kProbeBase = 0x100000;
// Each costs a walk.
constexpr std::size_t kMaxSlotBases = 1000;

struct Start {
  std::size_t offset = 0;
  std::uint32_t material_count = 0;
};

std::optional<std::size_t> find_declaration(Bytes file, std::string_view class_name) {
  constexpr std::size_t kHeadSize = 6;
  const std::string_view bytes = as_chars(file);
  for (std::size_t at = bytes.find(class_name, kHeadSize); at != bytes.npos; at = bytes.find(class_name, at + 1)) {
    if (has_declaration_at(file, at - kHeadSize, class_name)) return at - kHeadSize;
  }
  return std::nullopt;
}

// The bytes between the last material and the count of the layers.
std::size_t gap_before_layers(int version) { return version >= 17 ? 5 : 4; }

Start find_start(Bytes file, int version) {
  if (const auto material = find_declaration(file, "CMaterial"); material && *material >= 4) {
    const std::uint32_t count = read_le_u32(file, *material - 4);
    if (count > kMaxMaterials) throw std::runtime_error("implausible material count");
    return {*material, count};
  }
  const auto layer = find_declaration(file, "CLayer");
  if (!layer) throw std::runtime_error("no CMaterial or CLayer class record found");
  return {*layer - 4 - gap_before_layers(version), 0};
}

// The layers beyond their count, and the null references between them. A probe doesn't know the class's true number.
void read_layer_run(ObjectStream& stream, std::vector<Slot>& layers, bool any_class) {
  while (stream.has(2)) {
    if (stream.peek_u16() == kNullTag) {
      stream.skip(2);
    } else if (stream.has_object_at(stream.cursor, "CLayer") || (any_class && is_class_tag(stream.peek_u16()))) {
      layers.push_back(stream.read_object("CLayer").slot);
    } else {
      break;
    }
  }
}

// The numbers that the first object may have.
std::vector<Slot> find_slot_bases(Bytes file, int version, const Start& start) {
  ObjectStream probe(file, start.offset, version, kProbeBase);
  if (start.material_count > 0) probe.read_object("CMaterial");

  // A second material names its class, and that was the first thing to be numbered.
  if (start.material_count > 1) {
    if (!is_class_tag(probe.peek_u16())) throw std::runtime_error("cannot bootstrap the slot base");
    return {probe.peek_u16() & ~kClassBit};
  }

  // Otherwise the reference to the active layer gives the true number of one of the layers.
  probe.skip(gap_before_layers(version));
  const std::uint32_t count = probe.read_u32();
  if (count == 0 || count > kMaxLayers) throw std::runtime_error("implausible layer count in base probe");
  std::vector<Slot> layers;
  while (layers.size() < count) layers.push_back(probe.read_object("CLayer").slot);
  read_layer_run(probe, layers, true);
  const ObjectRef active = probe.read_object();
  if (active.class_name != kPremodel) throw std::runtime_error("base probe: anchor resolved to " + active.class_name);

  std::vector<Slot> bases;
  for (const Slot layer : layers) {
    const Slot base = active.slot + kProbeBase - layer;
    if (base > 0 && base < kProbeBase && bases.size() < kMaxSlotBases) bases.push_back(base);
  }
  if (bases.empty()) throw std::runtime_error("no viable slot base candidate");
  return bases;
}

std::vector<Slot> read_layers(ObjectStream& stream) {
  stream.skip(gap_before_layers(stream.version));
  const std::uint32_t count = stream.read_u32();
  if (count > kMaxLayers) throw std::runtime_error("invalid layer count");

  std::vector<Slot> layers;
  while (layers.size() < count && (stream.peek_u16() == kNullTag || stream.peek_u16() & kClassBit)) {
    if (const ObjectRef layer = stream.read_object("CLayer"); layer.is_new) layers.push_back(layer.slot);
  }
  read_layer_run(stream, layers, false);
  if (stream.read_object().class_name != "CLayer") throw std::runtime_error("definition anchor is not a layer");
  return layers;
}

bool is_definition_next(const ObjectStream& stream) {
  std::size_t ahead = 0;
  while (stream.has(ahead + 2) && stream.peek_u16(ahead) == kNullTag) ahead += 2;
  // The model's own entities can't begin with a reference to an earlier one.
  return (stream.has(ahead + 2) && stream.peek_u16(ahead) < kLongTag) ||
         stream.has_object_at(stream.cursor + ahead, "CComponentDefinition");
}

// The definitions stay in the stream. Returns the count of the entities that follow them.
std::uint32_t read_definitions(ObjectStream& stream) {
  const std::size_t start = stream.cursor;
  const std::uint32_t count = read_count(stream, kMaxDefinitions, "invalid definition count");
  // The search for a count passes over a zero, and then finds that of the entities.
  const bool was_searched = stream.cursor != start + sizeof(count);
  if (was_searched && !is_definition_next(stream)) return count;

  for (std::uint32_t i = 0; i < count; ++i) stream.read_object("CComponentDefinition");
  while (stream.has_object_at(stream.cursor, "CComponentDefinition")) stream.read_object();
  return read_count(stream, kMaxEntities, "implausible root entity count");
}

Sections walk(Bytes file, int version, const Start& start, Slot slot_base) {
  Sections sections{std::make_unique<ObjectStream>(file, start.offset, version, slot_base)};
  ObjectStream& stream = *sections.stream;
  for (std::uint32_t i = 0; i < start.material_count; ++i) {
    sections.materials.push_back(stream.read_object("CMaterial").slot);
  }
  sections.layers = read_layers(stream);
  sections.root = read_entity_list(stream, read_definitions(stream), true);
  return sections;
}

}  // namespace

Sections read_sections(Bytes file, int version) {
  const Start start = find_start(file, version);

  // A wrong base may get as far as the model's entities, so the walk that reads most of them wins.
  std::optional<Sections> best;
  std::exception_ptr failure;
  for (const Slot base : find_slot_bases(file, version, start)) {
    try {
      Sections sections = walk(file, version, start, base);
      if (!sections.root.incomplete) return sections;
      if (!best || sections.root.entities.size() > best->root.entities.size()) best = std::move(sections);
    } catch (const NestingError&) {
      throw;
    } catch (const std::exception&) {
      // That of the likeliest base says most.
      if (!failure) failure = std::current_exception();
    }
  }
  if (!best) std::rethrow_exception(failure);
  return std::move(*best);
}

}  // namespace openskp::legacy
