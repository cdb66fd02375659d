/*
 * Exercises SceneGraph as the owner of its nodes: connecting, finding, observing, copying,
 * replacing and destroying them. Nodes are made by the graph or through NodeCreateUtils and get
 * ascending ids from 1, on which several expectations rest. Listener turns the events of a graph
 * into a short string, so that their order and their grouping into changes can be compared at
 * once.
 */
#include "scenegraph/SceneGraph.h"

#include <gmock/gmock.h>

#include <utility>

#include "scenegraph/NodeCreateUtils.h"
#include "scenegraph/SceneGraphError.h"

namespace scenegraph {
namespace {

using enum InputId;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Writes down what it hears, a sign for each event.
struct Listener : ISceneGraphObserver {
  Listener() : ISceneGraphObserver("listener") {}
  void OnStartChange() override { heard += "("; }
  void OnEndChange() override { heard += ")"; }
  void OnNodeCreated(Node&) override { heard += "*"; }
  void OnNodeDestroyed(Node&) override { heard += "x"; }
  void OnNodeNameChanged(Node&) override { heard += "n"; }
  void OnNodeReplaced(Node&, Node&) override { heard += "r"; }
  void OnNodeConnected(const ConnectionEvent&) override { heard += "+"; }
  void OnNodeDisconnected(const ConnectionEvent&) override { heard += "-"; }
  void OnNodeParamChanged(Node&, ParamId) override { heard += "p"; }
  // Empties the record, so that the next check sees just the events since this one.
  std::string Take() { return std::exchange(heard, ""); }

  std::string heard;
};

std::size_t CountNodes(const SceneGraph& graph) {
  std::size_t count = 0;
  graph.ApplyConst([&](const Node&) { ++count; });
  return count;
}

TEST(SceneGraph, RefusesOtherTypesAndCyclesWithoutWalkingEveryPath) {
  SceneGraph graph;
  Node& first = *graph.MakeNode(NodeTypeId::kMixTexture, "");
  Node* last = &first;
  // Each new node uses the one before it twice, which gives 2^40 paths from the last node to the
  // first. A search for cycles that followed every path would not finish in reasonable time, so it
  // must visit shared nodes once.
  for (int i = 0; i < 40; ++i) {
    Node* const input = std::exchange(last, graph.MakeNode(NodeTypeId::kMixTexture, ""));
    ASSERT_TRUE(last->Connect(kTextureA, *input) && last->Connect(kTextureB, *input));
  }

  // The last node already depends on the first, so this connection would close a cycle.
  EXPECT_FALSE(first.Connect(kTextureA, *last));
  EXPECT_FALSE(first.Connect(kTextureA, first));
  EXPECT_FALSE(first.Connect(kTextureA, *graph.MakeNode(NodeTypeId::kFloatMixTexture, "")));
  EXPECT_FALSE(first.HasInputNode(kTextureA));
  graph.DestroyNodeTree(*last);
  // The 41 chained nodes are gone and the float texture, which was refused, remains.
  EXPECT_EQ(CountNodes(graph), 1);
}

TEST(SceneGraph, ThrowsForWhatANodeDoesNotHave) {
  SceneGraph graph;
  Node& group = *graph.MakeNode(NodeTypeId::kLightGroup, "");
  const auto says = [](const char* text) { return testing::ThrowsMessage<SceneGraphError>(testing::StrEq(text)); };

  // The light group has kLight as a dynamic input, so asking for it without an index fails, and so
  // does index 0 while the list is empty.
  EXPECT_THAT([&] { group.GetInputNode(kLight); },
              says("Node of type kLightGroup has no static input with id kLight."));
  EXPECT_THAT([&] { group.GetInputNode(kLight, 0); },
              says("Node of type kLightGroup has no dynamic input with id kLight at index 0."));
  EXPECT_THAT([&] { group.RemoveLastDynamicInput(kLight); },
              says("Cannot remove input with id kLight, the list of inputs is empty."));
  EXPECT_THAT([&] { group.SetFloat(1); }, says("Node of type kLightGroup is not a value node."));
  EXPECT_THAT([&] { graph.EndChange(); }, says("EndChange() without StartChange() for scene graph."));
}

TEST(SceneGraph, FindsNodesAsLongAsTheyLive) {
  SceneGraph graph;
  int data = 0;
  Node* const a = graph.MakeNode(NodeTypeId::kFloat, "twin");
  Node* const b = graph.MakeNode(NodeTypeId::kInt, "twin");
  a->SetUserData(&graph);
  // Replaces the first pointer, so the node must no longer be found by that one.
  a->SetUserData(&data);
  EXPECT_THAT(graph.FindNodesByName("twin"), UnorderedElementsAre(a, b));
  EXPECT_EQ(graph.FindAnyNodeByUserData(&data), a);
  EXPECT_THAT(graph.FindNodesByUserData(&graph), IsEmpty());

  b->SetName("Sun");
  // Destroying the node has to remove it from the lookups by name, user data and id.
  graph.DestroyNode(*a);
  EXPECT_EQ(graph.FindAnyNodeByName("Sun")->GetGuiLabel(), "Sun##2");
  EXPECT_EQ(graph.FindAnyNodeByName("twin"), nullptr);
  EXPECT_EQ(graph.FindAnyNodeByUserData(&data), nullptr);
  EXPECT_EQ(graph.GetNodeById(1), nullptr);
  // Id 1 is free again but is not reused.
  EXPECT_EQ(graph.MakeNode(NodeTypeId::kInt, "")->GetId(), 3);
}

TEST(SceneGraph, TellsItsObserversOfEveryChange) {
  // Declared before the graph, so it is destroyed after it and the graph's reference to it stays
  // valid.
  Listener listener;
  SceneGraph graph;
  graph.AddObserver(listener);
  Node& mix = *graph.MakeNode(NodeTypeId::kMixTexture, "");
  EXPECT_EQ(listener.Take(), "(*)");

  // Nested changes are reported as one: a single pair of brackets surrounds all events up to the
  // outermost EndChange.
  graph.StartChange();
  graph.StartChange();
  NodeCreateUtils::CreateAndConnectValueNode(mix, kBlendAmount, 0.1f);
  graph.EndChange();
  NodeCreateUtils::CreateAndConnectValueNode(mix, kBlendAmount, 0.2f);
  mix.SetName("");
  graph.EndChange();
  // The second value node takes over the input without a sign for the lost connection. Node 2
  // stays in the graph without a consumer.
  EXPECT_EQ(listener.Take(), "(*p+*p+n)");
  EXPECT_EQ(graph.GetNodeById(2)->GetOutputNodeCount(), 0);

  graph.DestroyNode(*mix.GetInputNode(kBlendAmount));
  // Disconnecting the node and destroying it are two separate changes.
  EXPECT_EQ(listener.Take(), "(-)(x)");

  mix.Connect(kBlendAmount, *graph.GetNodeById(2));
  graph.Clear();
  // Clear still reports the lost connection but not the destroyed nodes, and it removes the
  // observers as well.
  EXPECT_EQ(listener.Take(), "(+)(-)");
  EXPECT_FALSE(graph.HasObserver(listener));
}

TEST(SceneGraph, IsCopiedWholeOrByTheTree) {
  SceneGraph graph, other;
  Node& mesh = *graph.MakeNode(NodeTypeId::kTriangleMesh, "mesh");
  Node& material = *graph.MakeNode(NodeTypeId::kDiffuseMaterial, "");
  mesh.AddDynamicInputs(kMaterial, 3);
  // Two slots share one material and the slot between them stays open. A copy has to keep both
  // facts, so the shared material may be copied just once.
  mesh.Connect(kMaterial, 0, material);
  mesh.Connect(kMaterial, 2, material);
  material.Connect(kOpacity, *NodeCreateUtils(graph).CreateConstantFloatTextureNode(0.25f));
  mesh.SetArrayParam(ParamId::kIndices, std::make_shared<const std::vector<int>>(3));
  mesh.SetStringAttribute(UserAttributeId(7), "note");
  mesh.SetUserData(&graph);
  graph.MakeNode(NodeTypeId::kFloat, "apart");

  const auto whole = graph.Copy();
  for (const Node* copy : {whole->GetNodeById(mesh.GetId()), other.CopyNodeTree(mesh)}) {
    EXPECT_EQ(copy->GetParent().FindAnyNodeByUserData(&graph), copy);
    EXPECT_EQ(copy->GetStringAttribute(UserAttributeId(7)), "note");
    EXPECT_EQ(copy->GetArrayParam(ParamId::kIndices).GetInts(), mesh.GetArrayParam(ParamId::kIndices).GetInts());
    EXPECT_FALSE(copy->HasInputNode(kMaterial, 1));
    EXPECT_EQ(copy->GetInputNode(kMaterial, 0), copy->GetInputNode(kMaterial, 2));
    EXPECT_EQ(copy->GetInputNode(kMaterial, 2)->GetInputNode(kOpacity)->GetFloatInputValue(kValue), 0.25f);
  }
  // The copy of the whole graph has ids 1 to 5 in use and continues after them.
  EXPECT_EQ(whole->MakeNode(NodeTypeId::kInt, "")->GetId(), 6);
  // The mesh, its material, the opacity texture and the value of that texture are copied. The node
  // named apart does not belong to the tree.
  EXPECT_EQ(CountNodes(other), 4);
}

TEST(SceneGraph, ReplacesANodeForItsConsumers) {
  SceneGraph graph;
  Node& sphere = *NodeCreateUtils(graph).CreateSphereNode(2, {});
  Node& diffuse = *graph.MakeNode(NodeTypeId::kDiffuseMaterial, "paint");
  Node& color = *NodeCreateUtils(graph).CreateColorTextureNode({0, 0, 1});
  sphere.Connect(kMaterial, diffuse);
  diffuse.Connect(kColor, color);

  // The sphere is moved over to the new node, which takes the name and the colour of the old one.
  // The old node is not destroyed and keeps its own connection, so the colour then has two
  // consumers.
  Node* const glass = graph.Replace(diffuse, NodeTypeId::kGlassMaterial);
  EXPECT_EQ(sphere.GetInputNode(kMaterial), glass);
  EXPECT_EQ(glass->GetName(), "paint");
  EXPECT_TRUE(glass->HasInputNode(kRoughness));
  EXPECT_THAT(color.GetOutputNodes(), UnorderedElementsAre(&diffuse, glass));
  // A sphere has one material and a mesh a list of them.
  EXPECT_EQ(graph.Replace(sphere, NodeTypeId::kTriangleMesh)->GetDynamicInputCount(kMaterial), 0);
}

TEST(SceneGraph, ScattersWithOneConfigurationForEachMaterial) {
  SceneGraph graph;
  Node& scatter = *graph.MakeNode(NodeTypeId::kScatter, "");
  Node* const a = graph.MakeNode(NodeTypeId::kDiffuseMaterial, "a");
  Node* const b = graph.MakeNode(NodeTypeId::kDiffuseMaterial, "b");
  NodeCreateUtils(graph).UpdateScatterNode(scatter, {{}, {}}, {a, b}, {{}, {}});
  // Copies with the same material share a configuration, and the missing material gets one of its
  // own, hence the indices 0, 1, 0. A shared configuration keeps the scale of its first copy, so
  // {5, 6} is not used.
  NodeCreateUtils(graph).UpdateScatterNode(scatter, {{}, {}, {}}, {a, nullptr, a}, {{1, 2}, {3, 4}, {5, 6}});

  EXPECT_THAT(*scatter.GetArrayParam(ParamId::kInstanceConfigurationIndices).GetInts(), ElementsAre(0, 1, 0));
  const Node& first = *scatter.GetInputNode(kInstanceConfiguration, 0);
  EXPECT_EQ(first.GetInputNode(kFallbackMaterial), a);
  EXPECT_EQ(first.GetParam(ParamId::kSketchupTextureScale).GetFloat2(), (cgmath::Tuple2<float>{1, 2}));
  EXPECT_EQ(graph.FindAnyNodeByName("b"), nullptr);
  // The scatter, material a and two configurations are left. Material b and the configurations of
  // the first call are gone.
  EXPECT_EQ(CountNodes(graph), 4);
}

}  // namespace
}  // namespace scenegraph
