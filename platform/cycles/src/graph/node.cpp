/*
 * Writes values into a node's members by the name of a socket and notes which of them changed. The
 * set overloads and set_number end in assign, which finds the input in the node's type, checks
 * that its member holds this kind of value and stores it. An unknown name or a wrong kind throws
 * std::invalid_argument and leaves the node as it was.
 */
#include "graph/node.h"

#include <stdexcept>
#include <utility>

namespace ccl {
namespace {

[[noreturn]] void ThrowUnknownSocket(const NodeType& type, std::string_view socket, const char* problem) {
  throw std::invalid_argument("Socket \"" + std::string(socket) + "\" of node type \"" + std::string(type.name) +
                              "\" " + problem);
}

}  // namespace

std::size_t Node::find_socket(std::string_view socket) const {
  for (std::size_t i = 0; i < type->inputs.size(); ++i) {
    if (type->inputs[i].name == socket) return i;
  }
  ThrowUnknownSocket(*type, socket, "doesn't exist");
}

template <class T>
void Node::assign(std::string_view socket, T value) {
  const std::size_t index = find_socket(socket);
  const auto* member = std::get_if<T Node::*>(&type->inputs[index].member);
  if (!member) ThrowUnknownSocket(*type, socket, "takes another kind of value");
  // An equal value leaves the bit alone, so setting the same again doesn't mark the node as
  // modified. Arrays compare by content if they don't share their storage.
  if (this->**member == value) return;
  this->** member = std::move(value);
  // Bit i stands for input i of the type, so an index has to stay below 64.
  modified_ |= std::uint64_t{1} << index;
}

void Node::set_number(std::string_view socket, double value) {
  const SocketMember& member = type->inputs[find_socket(socket)].member;
  if (std::holds_alternative<bool Node::*>(member)) {
    assign(socket, value != 0);
  } else if (std::holds_alternative<int Node::*>(member)) {
    // Assign takes the member's exact type, hence the casts. This one cuts towards zero, 2.9 to 2,
    // and the value must fit an int.
    assign(socket, static_cast<int>(value));
  } else {
    // Members of other kinds land here too, and assign throws for those that aren't floats.
    assign(socket, static_cast<float>(value));
  }
}

void Node::set(std::string_view socket, float3 value) { assign(socket, value); }
void Node::set(std::string_view socket, const Transform& value) { assign(socket, value); }
void Node::set(std::string_view socket, ustring value) { assign(socket, value); }
void Node::set(std::string_view socket, Shader* value) { assign(socket, value); }
void Node::set(std::string_view socket, Geometry* value) { assign(socket, value); }
void Node::set(std::string_view socket, array<bool> value) { assign(socket, std::move(value)); }
void Node::set(std::string_view socket, array<int> value) { assign(socket, std::move(value)); }
void Node::set(std::string_view socket, array<float> value) { assign(socket, std::move(value)); }
void Node::set(std::string_view socket, array<float2> value) { assign(socket, std::move(value)); }
void Node::set(std::string_view socket, array<float3> value) { assign(socket, std::move(value)); }
void Node::set(std::string_view socket, array<Shader*> value) { assign(socket, std::move(value)); }

void Node::set(std::string_view socket, std::string_view value) {
  if (std::holds_alternative<ustring Node::*>(type->inputs[find_socket(socket)].member)) {
    assign(socket, ustring(value));
  } else {
    assign(socket, std::string(value));
  }
}

void Node::set(std::string_view socket, std::nullptr_t) {
  if (std::holds_alternative<Shader * Node::*>(type->inputs[find_socket(socket)].member)) {
    assign(socket, static_cast<Shader*>(nullptr));
  } else {
    // Whatever isn't a shader socket is tried as geometry; assign throws if it is neither.
    assign(socket, static_cast<Geometry*>(nullptr));
  }
}

}  // namespace ccl
