#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "graph/node_type.h"

namespace ccl {

// Everything that a scene or a shader graph consists of. Values are plain members of the derived classes; they are set
// by name, which marks the socket as modified when the value changed. A name or a kind of value that the node doesn't
// know throws std::invalid_argument.
class Node {
 public:
  const NodeType* type;
  ustring name;

  template <class T>
  requires(std::is_arithmetic_v<T> || std::is_enum_v<T>) void set(std::string_view socket, T value) {
    set_number(socket, static_cast<double>(value));
  }
  void set(std::string_view socket, float3 value);
  void set(std::string_view socket, const Transform& value);
  void set(std::string_view socket, ustring value);
  void set(std::string_view socket, std::string_view value);
  void set(std::string_view socket, const char* value) { set(socket, std::string_view(value)); }
  void set(std::string_view socket, Shader* value);
  void set(std::string_view socket, Geometry* value);
  void set(std::string_view socket, std::nullptr_t);
  void set(std::string_view socket, array<bool> value);
  void set(std::string_view socket, array<int> value);
  void set(std::string_view socket, array<float> value);
  void set(std::string_view socket, array<float2> value);
  void set(std::string_view socket, array<float3> value);
  void set(std::string_view socket, array<Shader*> value);

  // T is the type of the member: get<float>("fov"), get<ccl::Shader*>("shader").
  template <class T>
  const T& get(std::string_view socket) const {
    return this->*std::get<T Node::*>(type->inputs[find_socket(socket)].member);
  }

  bool is_modified() const { return modified_ != 0; }
  bool socket_is_modified(std::string_view socket) const { return modified_ >> find_socket(socket) & 1; }
  void tag_socket_modified(std::string_view socket) { modified_ |= std::uint64_t{1} << find_socket(socket); }
  void tag_modified() { modified_ = ~std::uint64_t{0}; }
  void clear_modified() { modified_ = 0; }

  int reference_count() const { return reference_count_; }
  void reference() { ++reference_count_; }
  void clear_reference_count() { reference_count_ = 0; }

  // Place in the scene's list of such nodes. It changes when others are deleted, but never for shaders.
  std::uint32_t scene_index() const { return scene_index_; }

 protected:
  explicit Node(const NodeType& node_type) : type(&node_type) {}
  ~Node() = default;
  Node(const Node& other) : type(other.type), name(other.name) {}
  // Takes over the values only: the node keeps its place in the scene and its users.
  Node& operator=(const Node& other) {
    name = other.name;
    tag_modified();
    return *this;
  }

 private:
  friend class Scene;

  std::size_t find_socket(std::string_view socket) const;
  void set_number(std::string_view socket, double value);
  template <class T>
  void assign(std::string_view socket, T value);

  std::uint64_t modified_ = ~std::uint64_t{0};  // a bit for each input, in the order of the type's table
  std::int32_t reference_count_ = 0;
  std::uint32_t scene_index_ = 0;
};

}  // namespace ccl
