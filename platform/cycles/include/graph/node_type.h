#pragma once

#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "util/array.h"
#include "util/types.h"
#include "util/ustring.h"

namespace ccl {

class Geometry;
class Node;
class Shader;

// The member of a node in which a socket keeps its value. Sockets that only take links have none.
using SocketMember = std::variant<std::monostate, bool Node::*, int Node::*, float Node::*, float3 Node::*,
                                  Transform Node::*, ustring Node::*, std::string Node::*, Shader * Node::*,
                                  Geometry * Node::*, array<bool> Node::*, array<int> Node::*, array<float> Node::*,
                                  array<float2> Node::*, array<float3> Node::*, array<Shader*> Node::*>;

template <class Value, class Owner>
SocketMember Member(Value Owner::*member) {
  return static_cast<Value Node::*>(member);
}

// What an input of a shader graph takes when it isn't linked.
enum class SocketDefault { kValue, kNormal, kTangent, kUv, kGenerated, kClosure };

struct SocketType {
  std::string_view name;       // values are set by this one
  std::string_view link_name;  // links are made by this one; empty if the socket can't be linked
  SocketMember member;
  SocketDefault unlinked = SocketDefault::kValue;
};

enum class OutputKind { kFloat, kColor, kVector, kClosure };

struct OutputType {
  std::string_view link_name;
  OutputKind kind;
};

// The sockets that all nodes of one class have. One table a class, made once.
struct NodeType {
  std::string_view name;
  std::vector<SocketType> inputs;
  std::vector<OutputType> outputs;
};

}  // namespace ccl
