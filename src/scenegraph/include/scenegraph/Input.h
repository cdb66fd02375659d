#pragma once

#include "scenegraph/NodeInfo.h"
#include "scenegraph/Param.h"

namespace scenegraph {

class Node;

// A place for one connection: a static input, or an entry of a dynamic one.
class Input : public TypedGetters<Input> {
 public:
  explicit Input(const InputInfo& input_info) : info(&input_info) {}

  bool CanConnect(const Node& other) const;

  // The value of the connected value node within the input's constraint, or the constraint's default.
  template <class T>
  T Get() const {
    return node ? info->constraint->Constrain(GetValueParam().Get<T>()) : info->constraint->GetDefault<T>();
  }

  const InputInfo* info;
  Node* node = nullptr;

 private:
  const Param& GetValueParam() const;
};

}  // namespace scenegraph
