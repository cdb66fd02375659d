/*
 * Collects the names of layers and materials, the component definitions with their geometry, the
 * attributes of the model and the choice of style. The scans search a record and the containers
 * below it and add to maps that outlast the call, so they can be run on one record after another.
 * Layers and materials get their ids from find_table_id, definitions from find_entity_id.
 */
#include "zipped/Tables.h"

#include <algorithm>

#include "Texts.h"
#include "zipped/AttributeRecords.h"
#include "zipped/GeometryRecords.h"

namespace openskp {
namespace {

using enum Tag;

// Of a layer or a material. Unlike an entity's, it may stand in its record without a head.
std::optional<Id> find_table_id(const TlvNode& node) {
  const Bytes entity = find_payload(node, kEntity);
  if (entity.empty()) return std::nullopt;
  // A bare payload of 07 00 is too short for a record head and is read whole, as 7. An id that is
  // there but empty counts as 0.
  return read_number(unwrap_id_bytes(entity)).value_or(0);
}

}  // namespace

void scan_layers(const TlvNode& root, RawParsed& raw) {
  for_each_tlv(root, kLayerList, [&](const TlvNode& list) {
    for (const TlvNode& layer : list.children()) {
      const auto name_record = layer.tag == kLayer ? find_first_tlv(layer, kLayerName) : std::nullopt;
      if (!name_record) continue;
      const std::string name = utf8_to_text(name_record->payload);
      if (const auto id = find_table_id(layer)) raw.layer_names[*id] = name;
      // Visibility is kept by name, not by id: layers of the same name share one value, and the
      // last one read decides.
      if (const Bytes hidden = find_payload(layer, kLayerHidden); !hidden.empty())
        raw.layer_hidden[name] = hidden[0] == 1;
    }
  });
}

void scan_material_names(const TlvNode& root, RawParsed& raw) {
  for_each_tlv(root, kMaterial, [&](const TlvNode& material) {
    const auto name = find_first_tlv(material, kMaterialName);
    if (const auto id = name ? find_table_id(material) : std::nullopt)
      raw.material_names[*id] = utf8_to_text(name->payload);
  });
}

void scan_definitions(const TlvNode& root, Definitions& definitions) {
  for_each_tlv(root, kDefinition, [&](const TlvNode& node) {
    const auto id = find_entity_id(node);
    if (!id) return;
    // Looks only at the definition's direct children, so that the fields of nested records are not
    // taken for its own.
    const TlvList fields = node.children(), behavior = fields.descend({kBehavior});
    Definition& definition = definitions[*id];
    definition = {.id = *id,
                  .guid = read_guid(fields.payload(kDefinitionGuid)),
                  .name = utf8_to_text(fields.payload(kDefinitionName)),
                  .flag0 = read_number(behavior.payload(kBehaviorFlag0)) == 1,
                  .flag1 = read_number(behavior.payload(kBehaviorFlag1)) == 1,
                  .is_image = read_number(fields.payload(kDefinitionKind)) == 2};
    // Must follow the assignment above, which replaces the whole definition and would wipe the
    // geometry. A repeated id thus starts afresh instead of adding to the earlier one.
    scan_geometry_records(node, definition.geometry);
  });
}

void scan_model_attributes(const TlvNode& model_entities, Dictionaries& dictionaries) {
  for (const TlvNode& child : find_first_tlv(model_entities, kEntities).value_or(TlvNode()).children()) {
    // Only properties directly in the entity list belong to the model; those inside an entity are
    // not reached.
    if (child.tag != kProperties) continue;
    for (const TlvNode& field : child.children()) {
      if (field.tag == kEntity) extract_attribute_dictionaries(field, dictionaries);
    }
  }
}

StyleSelection read_style_selection(const TlvNode& style_table) {
  const TlvList fields = style_table.records();
  const Bytes flag = fields.payload(kStyleFlag);
  StyleSelection selection{.named = utf8_to_text(fields.descend({kStyleNamed, kStyle}).payload(kStyleKey)),
                           .flag = !flag.empty() && flag[0] != 0};

  const auto selected = fields.find(kStyleSelected);
  for (const TlvNode& style : fields.descend({kStyleList})) {
    const auto key = style.records().find(kStyleKey), name = style.records().descend({kEntity}).find(kEntityId);
    // The keys are compared byte for byte, and the matching style's kEntityId is then read as
    // text, not as a number. Without a match the selected folder stays empty.
    if (style.tag == kStyle && selected && key && name && std::ranges::equal(key->payload, selected->payload)) {
      selection.selected = utf8_to_text(name->payload);
    }
  }
  return selection;
}

}  // namespace openskp
