/*
 * Builds the catalogue entries for geometry: a group, a scatter node, a sphere, a triangle mesh
 * and the configuration of an instance. The first four output kGeometry, and the group and scatter
 * nodes also take kGeometry, so the types allow them to be nested. The instance configuration has
 * an output type of its own, which is what the scatter node's configuration socket accepts. Bulk
 * data such as vertices and transformations is declared under params, while links to other nodes
 * are declared under inputs. Two descriptions tie the halves together, because values in a param
 * array select an input by its index.
 */
#include "node-types/NodeTypes.h"
#include "node-types/Rows.h"

namespace scenegraph {

// Takes no arguments and hands the caller a vector of its own. Here the prefixes matter more than
// elsewhere: kInstanceConfiguration is an InputId, an InputTypeId and a NodeTypeId, and kGeometry
// and kMaterial are both InputId and InputTypeId. The bare name is the InputId because of the
// using-enum declaration, so a Socket call reads as slot first, accepted type second. ParamId and
// ParamTypeId are written out in full as well, since they are separate enums that the declaration
// doesn't cover.
std::vector<NodeInfo> MakeGeometryNodeInfos() {
  using enum InputId;
  // Nothing here checks array lengths, so whoever fills the params must keep them consistent. A
  // quad of 4 vertices and 2 triangles needs 12 vertex floats, 12 normal floats, 8 texture
  // coordinate floats, 6 indices and 2 material indices. For scattering, 3 transformations give 3
  // instances. With 2 configurations connected and the indices 0, 1 and 5, the first two instances
  // use inputs 0 and 1, and the third gets default properties because 5 is invalid. Sockets given
  // std::nullopt name no default node, unlike the material sockets of the sphere and mesh, which
  // name kDiffuseMaterial.
  return {
      {
          .type = NodeTypeId::kGeometryGroup,
          .name = "Geometry Group",
          .description = "Groups different geometries into a single node.",
          .output = InputTypeId::kGeometry,
          .inputs = {Socket(kGeometry, "Geometry", InputTypeId::kGeometry, std::nullopt, "Geometry input.").Dynamic()},
      },
      {
          .type = NodeTypeId::kScatter,
          .name = "Scatter",
          .description =
              "Scatters the input geometry via instancing. Scattering the same object multiple times saves memory.",
          .output = InputTypeId::kGeometry,
          .params =
              {
                  {ParamId::kObjectToWorldTransformations, "Object To World Transformations", ParamTypeId::kAffine3d,
                   kArray,
                   "List of object-to-world transformations, for every transformation we create a scattered instance "
                   "of the input geometry."},
                  {ParamId::kInstanceConfigurationIndices, "Instance Configuration Indices", ParamTypeId::kInt, kArray,
                   "Maps an instance, defined by its index in the object-to-world transformations array, to the input "
                   "index of its configuration. When the index is invalid, the instance will have default properties"},
              },
          .inputs =
              {
                  Socket(kGeometry, "Geometry", InputTypeId::kGeometry, std::nullopt,
                         "The geometry that is instanced once or more in the scene. We create as many instances as "
                         "there are object-to-world transformations provided."),
                  Socket(kInstanceConfiguration, "Instance Configuration", InputTypeId::kInstanceConfiguration,
                         std::nullopt,
                         "Configuration for one or more instances. Instances are mapped to a configuration using the "
                         "instance configuration index param.")
                      .Dynamic(),
              },
      },
      {
          .type = NodeTypeId::kSphere,
          .name = "Sphere",
          .description = "Configures a sphere.",
          .output = InputTypeId::kGeometry,
          .inputs =
              {
                  Socket(kMaterial, "Material", InputTypeId::kMaterial, NodeTypeId::kDiffuseMaterial,
                         "Material applied to the surface of the sphere."),
                  Float(kRadius, "Radius", 1, {0.0001f, 1000}, "The radius of the sphere."),
                  Socket(kCenter, "Center", InputTypeId::kFloat, NodeTypeId::kFloat, "Center of the sphere."),
              },
      },
      {
          .type = NodeTypeId::kTriangleMesh,
          .name = "Triangle Mesh",
          .description = "Configures a triangle mesh.",
          .output = InputTypeId::kGeometry,
          .params =
              {
                  {ParamId::kIndices, "Indices", ParamTypeId::kInt, kArray,
                   "Array with integer offsets in in the vertex-data arrays. Each triplet of successive values "
                   "represents a triangle. The length is a multiple of 3."},
                  {ParamId::kVertices, "Vertices", ParamTypeId::kFloat, kArray,
                   "Array with the vertex positions of the triangle mesh. Each triplet of successive values represents "
                   "a vertex."},
                  {ParamId::kNormals, "Normals", ParamTypeId::kFloat, kArray,
                   "Array with the vertex shading normals of the triangle mesh. Each triplet of successive values "
                   "represents a normal. The length equals the vertices array length."},
                  {ParamId::kMaterialIndices, "Material Indices", ParamTypeId::kInt, kArray,
                   "Array with per the per triangle material index. The material index is also the index of the input "
                   "that connects the material node. The length equals the number of triangles."},
                  {ParamId::kTextureCoordinates, "Texture Coordinates", ParamTypeId::kFloat, kArray,
                   "Array with per vertex texture coordinates. Usually texture coordinates are between 0 and 1 but "
                   "this is not strictly required. The length equals twice the number of vertices."},
              },
          .inputs =
              {
                  Socket(kMaterial, "Material", InputTypeId::kMaterial, NodeTypeId::kDiffuseMaterial, "Material input.")
                      .Dynamic(),
                  Socket(kFlipNormals, "Flip Normals", InputTypeId::kBool, NodeTypeId::kBool,
                         "Flips the geometric normal for every triangle. This option does not apply to user-supplied "
                         "normals."),
              },
      },
      {
          .type = NodeTypeId::kInstanceConfiguration,
          .name = "Instance Configuration",
          .description = "Configuration for one geometric instance",
          .output = InputTypeId::kInstanceConfiguration,
          .params = {{ParamId::kSketchupTextureScale, "SketchUp Texture Scale", ParamTypeId::kFloat, kSingle,
                      "The texture scaling factor for SketchUp materials that are inherited from a parent instance. "
                      "This texture scaling factor does not apply to faces that directly apply the material."}},
          .inputs = {Socket(
              kFallbackMaterial, "Fallback Material", InputTypeId::kMaterial, std::nullopt,
              "A fallback material for geometry primitives that don't have a material assigned. The input index maps "
              "to the instance with the corresponding object-to-world transformation index.")},
      },
  };
}

}  // namespace scenegraph
