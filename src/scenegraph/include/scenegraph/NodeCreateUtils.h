#pragma once

#include <memory>
#include <string>
#include <vector>

#include "cgmath/Color.h"
#include "scenegraph/SceneGraph.h"

namespace imaging {
class AggregateImageCache;
}

namespace scenegraph {

// Builds graphs in code. The nodes that it makes have no names.
class NodeCreateUtils {
 public:
  using ImageCache = std::shared_ptr<imaging::AggregateImageCache>;

  explicit NodeCreateUtils(SceneGraph& graph) : graph_(graph) {}

  Node* CreateFloatNode(float value) { return CreateValue(graph_, NodeTypeId::kFloat, value); }
  Node* CreateFloat2Node(const cgmath::Tuple2<float>& value) { return CreateValue(graph_, NodeTypeId::kFloat, value); }
  Node* CreateFloat3Node(const cgmath::Tuple3<float>& value) { return CreateValue(graph_, NodeTypeId::kFloat, value); }
  Node* CreateIntNode(int value) { return CreateValue(graph_, NodeTypeId::kInt, value); }
  Node* CreateInt2Node(const cgmath::Tuple2<int>& value) { return CreateValue(graph_, NodeTypeId::kInt, value); }
  Node* CreateInt3Node(const cgmath::Tuple3<int>& value) { return CreateValue(graph_, NodeTypeId::kInt, value); }
  Node* CreateTransformNode(const cgmath::Affine3d& value) {
    return CreateValue(graph_, NodeTypeId::kRaw3dTransformation, value);
  }
  Node* CreateColorNode(const cgmath::RgbColor<float>& color);

  Node* CreateColorTextureNode(const cgmath::RgbColor<float>& color);
  Node* CreateConstantFloatTextureNode(float value);

  // Feeds a static input with a new value node of the type that belongs to the value: one to three bools, floats or
  // ints, a string or a 3D transform. False when the input refuses it; the new node stays in the graph all the same.
  template <class T>
  static bool CreateAndConnectValueNode(Node& node, InputId id, const T& value) {
    return node.Connect(id, *CreateValue(node.GetParent(), GetValueNodeType(ParamTypeOf<T>()), value));
  }
  static bool CreateAndConnectColorNode(Node& node, InputId id, const cgmath::RgbColor<float>& color);

  // Null or false, and nothing changes, when the file is no image. `flag` sets the attribute kResolvedImageFlag.
  Node* CreateColorImageTextureNode(const util::Path& path, const ImageCache& cache, bool flag);
  Node* CreateFloatImageTextureNode(const util::Path& path, const ImageCache& cache, bool flag);
  static bool UpdateColorImageTextureNode(Node& image_texture_node, const util::Path& path, const ImageCache& cache,
                                          bool flag);
  static bool UpdateFloatImageTextureNode(Node& image_texture_node, const util::Path& path, const ImageCache& cache,
                                          bool flag);

  // Every vertex has a normal and texture coordinates, every triangle a material index.
  Node* CreateMeshNode(const SharedArray<int>& indices, const SharedArray<float>& vertices,
                       const SharedArray<float>& normals, const SharedArray<float>& texture_coordinates,
                       const SharedArray<int>& material_indices);
  static void UpdateMeshNode(Node& mesh_node, const SharedArray<int>& indices, const SharedArray<float>& vertices,
                             const SharedArray<float>& normals, const SharedArray<float>& texture_coordinates,
                             const SharedArray<int>& material_indices);

  Node* CreateSphereNode(float radius, const cgmath::Tuple3<float>& center);

  // Replaces the instances. Those of one material, which may be null, share a configuration, with the texture scaling
  // of the first of them.
  void UpdateScatterNode(Node& scatter_node, const std::vector<cgmath::Affine3d>& object_to_world_transforms,
                         const std::vector<Node*>& instance_material_nodes,
                         const std::vector<cgmath::Tuple2<float>>& texture_scaling);

 private:
  static NodeTypeId GetValueNodeType(ParamTypeId type);

  template <class T>
  static Node* CreateValue(SceneGraph& graph, NodeTypeId type, const T& value) {
    Node* node = graph.MakeNode(type, "");
    node->Set(value);
    return node;
  }

  Node* CreateImageTextureNode(NodeTypeId type, const util::Path& path, const ImageCache& cache, bool flag);

  SceneGraph& graph_;
};

}  // namespace scenegraph
