// Whatever a scene holds, there is a picture without a broken pixel.

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>
#include <string>

#include "TestScene.h"

using ccl::float3;

namespace {

// A quiet NaN spreads through arithmetic without a trap, so that one bad input is carried on into
// the pixels, where the check finds it.
constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
constexpr float kInfinity = std::numeric_limits<float>::infinity();

// ASSERT_TRUE leaves only this function: the first bad pixel ends the loop, and the caller goes on
// with its next case. The description is then the one hint at which case it was.
void ExpectPicture(TestScene& test, const std::string& description) {
  const Picture picture = test.Render(4);
  for (const ccl::float4& pixel : picture.pixels) {
    // One check does for four channels: a NaN or an infinity in any of them makes the sum NaN or
    // infinite, and opposite infinities add up to NaN.
    ASSERT_TRUE(std::isfinite(pixel.x + pixel.y + pixel.z + pixel.w)) << description;
  }
}

// Light from a background and from a lamp, so that a spoilt surface has something to reflect and a
// bad value can reach the pixels.
void LightUp(TestScene& test) {
  test.SetBackground([](auto& graph) { return Constant(graph, {1, 1, 1}); });
  test.AddLight(ccl::LIGHT_POINT, {}, {1, 1, 1});
}

TEST(Robustness, AnyMeshGivesAPicture) {
  // The lambdas capture nothing, so they turn into plain function pointers. Each gets a valid wall
  // and breaks one aspect of it.
  const struct {
    const char* description;
    void (*spoil)(ccl::Mesh&);
  } cases[] = {
      {"no triangles", [](ccl::Mesh& mesh) { mesh.set("triangles", ccl::array<int>{}); }},
      {"nothing at all", [](ccl::Mesh& mesh) { mesh.clear(); }},
      {"a corner that isn't a number",
       [](ccl::Mesh& mesh) {
         mesh.verts.write()[2] = {kNan, 0, 0};
       }},
      {"an infinite corner",
       [](ccl::Mesh& mesh) {
         mesh.verts.write()[2] = {0, kInfinity, 0};
       }},
      {"a corner that doesn't exist",
       [](ccl::Mesh& mesh) {
         // Each triangle has one bad index, 99 past the last corner and -1 before the first, so
         // both ends of the range are tried.
         mesh.set("triangles", ccl::array<int>{0, 1, 99, 0, -1, 2});
       }},
      {"half a triangle",
       [](ccl::Mesh& mesh) {
         // Four indices are one whole triangle and a rest of one; reading a second triangle would
         // run past the end.
         mesh.set("triangles", ccl::array<int>{0, 1, 2, 3});
       }},
      {"a triangle without area",
       [](ccl::Mesh& mesh) {
         // The first triangle is a single point and the second a line. The cross product of their
         // edges is zero, so a normal can't be had by dividing by its length.
         mesh.set("triangles", ccl::array<int>{0, 0, 0, 0, 1, 1});
       }},
      {"shaders that don't exist",
       [](ccl::Mesh& mesh) {
         mesh.set("shader", ccl::array<int>{99, -7});
       }},
      {"no shader", [](ccl::Mesh& mesh) { mesh.set("used_shaders", ccl::array<ccl::Shader*>{nullptr}); }},
      {"too few shader indices", [](ccl::Mesh& mesh) { mesh.set("shader", ccl::array<int>{0}); }},
      {"too few attributes",
       [](ccl::Mesh& mesh) {
         // One entry each, where the wall's two triangles need six for their corners and its four
         // vertices need four. Indexing by corner or vertex would run past the end.
         mesh.set("uv", ccl::array<ccl::float2>{{0, 0}});
         mesh.set("N", ccl::array<float3>{{0, 0, 1}});
         mesh.set("tangent", ccl::array<float3>{{0, 0, 1}});
       }},
      {"attributes that aren't numbers",
       [](ccl::Mesh& mesh) {
         // Here the sizes are right, six per corner and four per vertex, so that it is the values
         // that are put to the test. The zero tangents are finite but have no direction.
         mesh.set("uv", ccl::array<ccl::float2>(6, {kNan, kInfinity}));
         mesh.set("N", ccl::array<float3>(4, {kNan, 0, 0}));
         mesh.set("tangent", ccl::array<float3>(6, {0, 0, 0}));
         mesh.set("tangent_sign", ccl::array<float>(6, kNan));
       }},
  };
  // A new scene for each case, so that no damage is carried over to the next.
  for (const auto& [description, spoil] : cases) {
    TestScene test(8, 8);
    LightUp(test);
    // The UV goes into the base colour and a normal map into the normal, so that spoilt attributes
    // are really used in shading.
    ccl::Mesh* mesh = test.AddWall(test.AddShader([](ccl::ShaderGraph& graph) {
      auto* surface = graph.create_node<ccl::PrincipledBsdfNode>();
      auto* map = graph.create_node<ccl::NormalMapNode>();
      graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("UV"), surface->input("Base Color"));
      graph.connect(map->output("Normal"), surface->input("Normal"));
      return surface->output("BSDF");
    }));
    spoil(*mesh);
    // Some cases write into the mesh directly instead of through set(), so it is marked as changed
    // by hand before the render.
    mesh->tag_update(&test.scene(), true);
    ExpectPicture(test, description);
  }
}

TEST(Robustness, AnyTransformGivesAPicture) {
  // Rows of a 3x4 matrix, with the translation in the fourth column. The last one has a
  // determinant of about 1, yet the squares of its entries, 1e60 and 1e-60, overflow and vanish in
  // a float.
  const ccl::Transform transforms[] = {
      {{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}},     // a point
      {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0, 0}},     // flat
      {{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}},    // mirrored
      {{kNan, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}},  // not a number
      {{1e30f, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1e-30f, 0}},
  };
  for (const ccl::Transform& transform : transforms) {
    TestScene test(8, 8);
    LightUp(test);
    test.AddWall(test.scene().default_surface);
    // Counts through the values of the enum, one light for each type from point to spot.
    for (int type = ccl::LIGHT_POINT; type <= ccl::LIGHT_SPOT; ++type) test.AddLight(type, transform, {1, 1, 1});
    for (ccl::Object* object : test.scene().objects) object->set("tfm", transform);
    // The index comes from the address within the array, which works only because the loop
    // variable is a reference.
    ExpectPicture(test, "transform " + std::to_string(&transform - transforms));
    // The second render keeps the transformed lights and wall, so the camera is broken in addition
    // to them.
    test.scene().camera->set("matrix", transform);
    ExpectPicture(test, "camera transform " + std::to_string(&transform - transforms));
  }
}

// Graphs of all nodes with random links and values, open inputs, circles and closures in the place of numbers.
TEST(Robustness, AnyGraphGivesAPicture) {
  using namespace ccl;
  using Create = ShaderNode* (*)(ShaderGraph&);
  // Makes one creating function for each type in the list. The types can't be deduced from
  // arguments, hence the call by operator() with its template arguments written out. A type that
  // is listed twice is drawn twice as often.
  const auto create = []<class... Nodes>() {
    return std::vector<Create>{[](ShaderGraph& graph) -> ShaderNode* { return graph.create_node<Nodes>(); }...};
  };
  const std::vector<Create> kinds =
      create.
      operator()<OutputAOVNode, BackgroundNode, EmissionNode, DiffuseBsdfNode, TranslucentBsdfNode, TransparentBsdfNode,
                 GlossyBsdfNode, RefractionBsdfNode, GlassBsdfNode, MetallicBsdfNode, PrincipledBsdfNode,
                 MixClosureNode, MixClosureNode, AddClosureNode, AddClosureNode, TextureCoordinateNode, GeometryNode,
                 LightPathNode, TangentNode, FresnelNode, ImageTextureNode, EnvironmentTextureNode, CheckerTextureNode,
                 NoiseTextureNode, IESLightNode, MappingNode, VectorRotateNode, VectorMathNode, SeparateXYZNode,
                 NormalMapNode, BumpNode, ColorNode, BlackbodyNode, MixNode, MixColorNode, InvertNode, GammaNode,
                 SeparateColorNode, CombineColorNode, RGBToBWNode, ValueNode, MathNode, ClampNode, MixFloatNode>();
  // A fixed seed, and a generator whose sequence the standard lays down: round 12 builds the same
  // graph in each run.
  std::mt19937 random(7);
  // A number from 0 to count - 1. The count must not be zero.
  const auto below = [&](std::size_t count) { return random() % count; };
  const float numbers[] = {0, 1, -1, 0.5f, 1e-20f, 1e20f, kNan, kInfinity, 3, -0.2f};

  for (int round = 0; round < 60; ++round) {
    TestScene test(4, 4);
    LightUp(test);
    test.AddWall(test.AddShader([&](ShaderGraph& graph) {
      std::vector<ShaderOutput*> closures;
      std::vector<ShaderOutput*> outputs;
      std::vector<ShaderNode*> nodes;
      for (int i = 0; i < 30; ++i) {
        nodes.push_back(kinds[below(kinds.size())](graph));
        for (ShaderOutput& output : nodes.back()->outputs) {
          outputs.push_back(&output);
          if (output.socket->kind == OutputKind::kClosure) closures.push_back(&output);
        }
        for (const SocketType& socket : nodes.back()->type->inputs) {
          // Only inputs that are a single float get a random value; the others keep their
          // defaults.
          if (std::holds_alternative<float Node::*>(socket.member)) {
            nodes.back()->set(socket.name, numbers[below(std::size(numbers))]);
          }
        }
      }
      // Makes sure that there is a closure to choose, even if the draw gave none. This node isn't
      // in the list of nodes, so its own inputs stay open.
      closures.push_back(graph.create_node<PrincipledBsdfNode>()->first_output());
      for (ShaderNode* node : nodes) {
        for (ShaderInput& input : node->inputs) {
          const bool takes_closure = input.socket->unlinked == SocketDefault::kClosure;
          // Three of four inputs are linked on average. The source may be any node, even the same
          // one or a later one, which gives the circles. A closure input gets only closures, while
          // other inputs may get either kind.
          if (below(4) != 0) {
            graph.connect(takes_closure ? closures[below(closures.size())] : outputs[below(outputs.size())], &input);
          }
        }
      }
      return closures[below(closures.size())];
    }));
    ExpectPicture(test, "graph " + std::to_string(round));
  }
}

TEST(Robustness, AnyNumberOfClosuresGivesAPicture) {
  // Each level uses the one below twice: a million closures when written out.
  TestScene test(2, 2);
  LightUp(test);
  test.AddWall(test.AddShader([](ccl::ShaderGraph& graph) {
    ccl::ShaderOutput* surface = graph.create_node<ccl::DiffuseBsdfNode>()->first_output();
    // After n rounds the surface stands for 2^n uses of the one diffuse closure, but the graph has
    // only n + 1 nodes: 21 nodes for 1,048,576 uses. Following each path singly would take far too
    // long.
    for (int i = 0; i < 20; ++i) {
      auto* sum = graph.create_node<ccl::AddClosureNode>();
      graph.connect(surface, sum->input("Closure1"));
      graph.connect(surface, sum->input("Closure2"));
      surface = sum->first_output();
    }
    return surface;
  }));
  ExpectPicture(test, "a million closures");
}

}  // namespace
