#pragma once

#include "openskp/RawParsed.h"
#include "zipped/Tlv.h"

// Each adds what it finds in a record or below it.
namespace openskp {

void scan_layers(const TlvNode& root, RawParsed& raw);
void scan_material_names(const TlvNode& root, RawParsed& raw);
void scan_definitions(const TlvNode& root, Definitions& definitions);
void scan_model_attributes(const TlvNode& model_entities, Dictionaries& dictionaries);

// The folders of the styles that a model has in use.
struct StyleSelection {
  std::string selected, named;
  bool flag = false;
};

StyleSelection read_style_selection(const TlvNode& style_table);

}  // namespace openskp
