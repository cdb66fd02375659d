/*
 * Builds and updates common groups of nodes in a graph: colors, constant and image textures,
 * meshes, spheres and scatter nodes. Input is tested before nodes are made or params set, so an
 * image that cannot be loaded adds nothing to the graph. Values that a node takes through an input
 * get a node of their own, while images and mesh arrays are stored as params. Updating a scatter
 * node is the most involved case, since it swaps a whole set of input nodes for a new one.
 */
#include "scenegraph/NodeCreateUtils.h"

#include <unordered_map>

#include "imaging/ImageLoader.h"
#include "logging/Check.h"

namespace scenegraph {

namespace {

void SetImage(Node& node, const util::Path& path, bool flag) {
  // The attribute goes in before the path, so that it is in place when the path param is set.
  if (flag) node.SetBoolAttribute(UserAttributeId::kResolvedImageFlag, true);
  node.SetParam(ParamId::kImagePath, path);
}

bool UpdateImageTextureNode(Node& node, const util::Path& path, const NodeCreateUtils::ImageCache& cache, bool flag) {
  // On failure the node keeps its former image.
  if (!imaging::ImageLoader(cache).CanLoad(path)) return false;

  SetImage(node, path, flag);
  return true;
}

}  // namespace

// Maps a param type to the node type that holds one value of it. Bytes and paths have no such
// node, so asking for them fails the check.
NodeTypeId NodeCreateUtils::GetValueNodeType(ParamTypeId type) {
  switch (type) {
    case ParamTypeId::kAffine2d:
      return NodeTypeId::kRaw2dTransformation;
    case ParamTypeId::kAffine3d:
      return NodeTypeId::kRaw3dTransformation;
    case ParamTypeId::kBool:
      return NodeTypeId::kBool;
    case ParamTypeId::kFloat:
      return NodeTypeId::kFloat;
    case ParamTypeId::kInt:
      return NodeTypeId::kInt;
    case ParamTypeId::kString:
      return NodeTypeId::kString;
    case ParamTypeId::kByte:
    case ParamTypeId::kPath:
      break;
  }
  CHECK(false, "No value node holds a {}.", ToString(type));
}

Node* NodeCreateUtils::CreateColorNode(const cgmath::RgbColor<float>& color) {
  return CreateValue(graph_, NodeTypeId::kColor, cgmath::Tuple3<float>{color.r, color.g, color.b});
}

bool NodeCreateUtils::CreateAndConnectColorNode(Node& node, InputId id, const cgmath::RgbColor<float>& color) {
  // The color node is made in the graph that owns the given node. The result is that of Connect,
  // so it is false when the input takes another type.
  return node.Connect(id, *NodeCreateUtils(node.GetParent()).CreateColorNode(color));
}

Node* NodeCreateUtils::CreateColorTextureNode(const cgmath::RgbColor<float>& color) {
  Node* const value = CreateColorNode(color);
  Node* const texture = graph_.MakeNode(NodeTypeId::kConstantTexture, "");
  // Connecting the color here means that no default node has to be made for this input.
  texture->Connect(InputId::kColor, *value);
  return texture;
}

Node* NodeCreateUtils::CreateConstantFloatTextureNode(float value) {
  Node* const texture = graph_.MakeNode(NodeTypeId::kFloatConstantTexture, "");
  // The configurator first has the default inputs made, then overwrites the default value.
  FloatConstantTextureNodeConfigurator(value).ConfigureNode(*texture);
  return texture;
}

Node* NodeCreateUtils::CreateImageTextureNode(NodeTypeId type, const util::Path& path, const ImageCache& cache,
                                              bool flag) {
  // Returns null before a node is made, so callers have to test the result.
  if (!imaging::ImageLoader(cache).CanLoad(path)) return nullptr;

  Node* const texture = graph_.MakeNode(type, "");
  SetImage(*texture, path, flag);
  return texture;
}

Node* NodeCreateUtils::CreateColorImageTextureNode(const util::Path& path, const ImageCache& cache, bool flag) {
  return CreateImageTextureNode(NodeTypeId::kImageTexture, path, cache, flag);
}

Node* NodeCreateUtils::CreateFloatImageTextureNode(const util::Path& path, const ImageCache& cache, bool flag) {
  return CreateImageTextureNode(NodeTypeId::kFloatImageTexture, path, cache, flag);
}

bool NodeCreateUtils::UpdateColorImageTextureNode(Node& image_texture_node, const util::Path& path,
                                                  const ImageCache& cache, bool flag) {
  // The type test is needed because float and color image textures both count as image textures.
  CHECK(!image_texture_node.IsFloatTexture() && image_texture_node.IsImageTexture(), "");
  return UpdateImageTextureNode(image_texture_node, path, cache, flag);
}

bool NodeCreateUtils::UpdateFloatImageTextureNode(Node& image_texture_node, const util::Path& path,
                                                  const ImageCache& cache, bool flag) {
  return UpdateImageTextureNode(image_texture_node, path, cache, flag);
}

Node* NodeCreateUtils::CreateMeshNode(const SharedArray<int>& indices, const SharedArray<float>& vertices,
                                      const SharedArray<float>& normals, const SharedArray<float>& texture_coordinates,
                                      const SharedArray<int>& material_indices) {
  Node* const mesh = graph_.MakeNode(NodeTypeId::kTriangleMesh, "");
  // The arrays pass the same checks as in an update.
  UpdateMeshNode(*mesh, indices, vertices, normals, texture_coordinates, material_indices);
  return mesh;
}

void NodeCreateUtils::UpdateMeshNode(Node& mesh_node, const SharedArray<int>& indices,
                                     const SharedArray<float>& vertices, const SharedArray<float>& normals,
                                     const SharedArray<float>& texture_coordinates,
                                     const SharedArray<int>& material_indices) {
  CHECK(mesh_node.GetTypeId() == NodeTypeId::kTriangleMesh, "The node is not a triangle mesh node.");
  // The arrays are flat. A square of 4 vertices and 2 triangles has 6 indices, 12 vertex floats,
  // 12 normal floats, 8 texture coordinate floats and 2 material indices. The arrays are
  // dereferenced here, so none may be null, though they may be empty.
  CHECK(indices->size() % 3 == 0, "Indices size should be a multiple of 3.");
  CHECK(vertices->size() % 3 == 0, "Vertices size should be a multiple of 3.");
  CHECK(normals->size() % 3 == 0, "Normals size should be a multiple of 3.");
  CHECK(texture_coordinates->size() % 2 == 0, "Texture coordinates size should be a multiple of 2.");
  CHECK(vertices->size() == normals->size(), "Every vertex should have a normal");
  // Counts are compared per vertex, as the element counts differ: 12 / 3 equals 8 / 2.
  CHECK(vertices->size() / 3 == texture_coordinates->size() / 2, "Every vertex should have a texture coordinate");
  CHECK(indices->size() / 3 == material_indices->size(), "Every triangle should have a material index.");

  // The arrays are shared with the caller, not copied element by element.
  mesh_node.SetArrayParam(ParamId::kIndices, indices);
  mesh_node.SetArrayParam(ParamId::kVertices, vertices);
  mesh_node.SetArrayParam(ParamId::kNormals, normals);
  mesh_node.SetArrayParam(ParamId::kTextureCoordinates, texture_coordinates);
  mesh_node.SetArrayParam(ParamId::kMaterialIndices, material_indices);
}

Node* NodeCreateUtils::CreateSphereNode(float radius, const cgmath::Tuple3<float>& center) {
  Node* const sphere = graph_.MakeNode(NodeTypeId::kSphere, "");
  CreateAndConnectValueNode(*sphere, InputId::kRadius, radius);
  CreateAndConnectValueNode(*sphere, InputId::kCenter, center);
  return sphere;
}

// Instances with the same material share one configuration, and an index array tells which one an
// instance uses. For the materials A, B, A there are two configurations and the indices 0, 1, 0.
// Empty lists leave the scatter node without configurations.
void NodeCreateUtils::UpdateScatterNode(Node& scatter_node,
                                        const std::vector<cgmath::Affine3d>& object_to_world_transforms,
                                        const std::vector<Node*>& instance_material_nodes,
                                        const std::vector<cgmath::Tuple2<float>>& texture_scaling) {
  CHECK(object_to_world_transforms.size() == instance_material_nodes.size(), "");
  CHECK(object_to_world_transforms.size() == texture_scaling.size(), "");

  // The new configurations come first: a material that one of them uses then outlives the old ones.
  std::vector<Node*> configurations;
  std::unordered_map<Node*, int> index_of_material;
  std::vector<int> indices;
  for (std::size_t i = 0; i < instance_material_nodes.size(); ++i) {
    Node* const material = instance_material_nodes[i];
    // The size is read before the new configuration is added, so it is the position that
    // configuration will get. A known material keeps its first index.
    const auto [entry, is_new] = index_of_material.try_emplace(material, static_cast<int>(configurations.size()));
    indices.push_back(entry->second);
    if (!is_new) continue;

    Node* const configuration = configurations.emplace_back(graph_.MakeNode(NodeTypeId::kInstanceConfiguration, ""));
    // Null is a key like any other: instances without a material share a configuration whose
    // fallback input stays empty.
    if (material) configuration->Connect(InputId::kFallbackMaterial, *material);
    configuration->SetParam(ParamId::kSketchupTextureScale, texture_scaling[i]);
  }
  scatter_node.SetArrayParam(ParamId::kObjectToWorldTransformations,
                             std::make_shared<const std::vector<cgmath::Affine3d>>(object_to_world_transforms));
  scatter_node.SetArrayParam(ParamId::kInstanceConfigurationIndices, std::make_shared<const std::vector<int>>(indices));

  scatter_node.ForEachDynamicInput([this](InputId, std::size_t, Node* old) {
    // A node that is destroyed clears the slots it filled but does not shorten the list, so the
    // visit can go on.
    if (old) graph_.DestroyNodeTree(*old);
  });
  // The list is emptied and rebuilt so that its length matches the new configurations exactly.
  scatter_node.RemoveAllDynamicInputs(InputId::kInstanceConfiguration);
  scatter_node.AddDynamicInputs(InputId::kInstanceConfiguration, configurations.size());
  for (std::size_t i = 0; i < configurations.size(); ++i) {
    // Entry i must hold configuration i, because the index array refers to these positions.
    scatter_node.Connect(InputId::kInstanceConfiguration, i, *configurations[i]);
  }
}

}  // namespace scenegraph
