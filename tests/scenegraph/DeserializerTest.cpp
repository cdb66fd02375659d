/*
 * Feeds JSON text to SceneGraphDeserializer and checks the nodes, exceptions and log lines that
 * result. Reader wraps a list of nodes into a document and returns the root of the tree made from
 * it. Its graph and deserializer live on between calls, so several documents can be read into one
 * graph.
 */
#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "LogLines.h"
#include "imaging/ImageCache.h"
#include "scenegraph/SceneGraphDeserializer.h"

namespace scenegraph {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Serves as the deserializer's file resolver itself and resolves no file.
struct Reader final : IFileResolver {
  std::optional<ResolvedFile> Resolve(const util::Path&,
                                      const std::shared_ptr<imaging::AggregateImageCache>&) override {
    return std::nullopt;
  }

  Node& Read(const std::string& nodes) {
    return *deserializer.CreateNodeTreeFromJson(nlohmann::json::parse(R"({"Nodes": [)" + nodes + "]}"));
  }

  // Has to be declared before the deserializer, which is constructed with a reference to it.
  SceneGraph graph;
  SceneGraphDeserializer deserializer{graph, true, imaging::AggregateImageCache::MakeNullCache(), *this};
};

TEST(Deserializer, ReadsEveryKindOfParameter) {
  Reader reader;
  // Node 10 is the root because no other node uses it, and it names node 7 before that one is
  // defined. In the dynamic input, 0 stands for an open slot that still counts, hence three slots
  // with the middle one connected. An unknown input is passed over, and the faulty kTestAffine2d
  // does no harm because it is not read.
  const Node& node = reader.Read(R"(
      {"Id": 10, "Type": "kTest", "Name": "all", "Inputs": {"kTestBoolDynamic": [0, 7, 0], "kUnknown": 99},
       "Params": {"kTestFloat": {"x": 3.4028235e38, "y": 2, "z": 0.5}, "kTestInt": {"x": -2147483648, "y": 2.0, "z": 0},
                  "kTestPath": "a\\b", "kTestByteArray": "AQID", "kTestBoolArray": [true, false],
                  "kTestStringArray": ["s"], "kTestFloatArray": [1.5], "kTestAffine2d": "never read",
                  "kTestAffine3d": [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12],
                  "kTestAffine3dArray": [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]}},
      {"Id": 7, "Type": "kBool", "Name": "", "Params": {"kValue": {"x": false, "y": true, "z": false}}})");

  // The first nine numbers fill the matrix and the last three the translation.
  const cgmath::Affine3d transform = {{{1, 2, 3, 4, 5, 6, 7, 8, 9}}, {10, 11, 12}};
  EXPECT_EQ(node.GetParam(ParamId::kTestFloat).GetFloat3(), (cgmath::Tuple3<float>{3.4028235e38f, 2, 0.5f}));
  // The lowest int is written as a difference because 2147483648 by itself does not fit into an
  // int.
  EXPECT_EQ(node.GetParam(ParamId::kTestInt).GetInt2(), (cgmath::Tuple2<int>{-2147483647 - 1, 2}));
  EXPECT_EQ(node.GetParam(ParamId::kTestPath).GetPath(), "a/b");
  EXPECT_EQ(node.GetParam(ParamId::kTestAffine3d).GetAffine3d(), transform);
  EXPECT_THAT(*node.GetArrayParam(ParamId::kTestAffine3dArray).GetAffine3ds(), ElementsAre(transform));
  EXPECT_THAT(*node.GetArrayParam(ParamId::kTestByteArray).GetBytes(), ElementsAre(1, 2, 3));
  EXPECT_THAT(*node.GetArrayParam(ParamId::kTestBoolArray).GetBools(), ElementsAre(true, false));
  EXPECT_THAT(*node.GetArrayParam(ParamId::kTestStringArray).GetStrings(), ElementsAre("s"));
  EXPECT_THAT(*node.GetArrayParam(ParamId::kTestFloatArray).GetFloats(), ElementsAre(1.5f));
  EXPECT_EQ(node.GetDynamicInputCount(InputId::kTestBoolDynamic), 3);
  EXPECT_TRUE(node.GetDynamicInput(InputId::kTestBoolDynamic, 1).GetBool2().y);
}

TEST(Deserializer, ThrowsForFaultyDocuments) {
  // Each fragment is paired with a part of the message it must cause. The numbers lie just or well
  // outside their types: 4294967296 is one more than 32 unsigned bits hold, 3e9 exceeds the
  // largest int of 2147483647, and 1e39 the largest float of about 3.4e38. kLight takes a list, so
  // a single id is a type error there.
  const std::pair<const char*, const char*> cases[] = {
      {"", "Could not find a root node!"},
      {"7", "type_error"},
      {R"({"Id": 1, "Name": ""})", "key 'Type' not found"},
      {R"({"Id": -1, "Type": "kInt", "Name": ""})", "does not fit"},
      {R"({"Id": 4294967296, "Type": "kInt", "Name": ""})", "does not fit"},
      {R"({"Id": 1, "Type": "kInt", "Name": "", "Params": {"kValue": {"x": 3e9, "y": 0, "z": 0}}})", "does not fit"},
      {R"({"Id": 1, "Type": "kFloat", "Name": "", "Params": {"kValue": {"x": 1e39, "y": 0, "z": 0}}})", "does not fit"},
      {R"({"Id": 1, "Type": "kFloat", "Name": "", "Params": {"kValue": {"x": 1}}})", "key 'y' not found"},
      {R"({"Id": 1, "Type": "kImageTexture", "Name": "", "Params": {}})", "key 'kImagePath' not found"},
      {R"({"Id": 1, "Type": "kRaw3dTransformation", "Name": "", "Params": {"kValue": [1]}})", "Expected 12 floats"},
      {R"({"Id": 1, "Type": "kTest", "Name": "", "Params": {"kTestAffine3dArray": [1]}})", "a multiple of 12"},
      {R"({"Id": 1, "Type": "kLightGroup", "Name": "", "Inputs": {"kLight": 1}})", "type_error"},
      {R"({"Id": 1, "Type": "kReinhard", "Name": "", "Inputs": {"kWhitePoint": 2}})", "source node with id: 2"},
  };
  for (const auto& [nodes, message] : cases) {
    // Every case gets a new Reader, so that id 1 is not a duplicate from the case before.
    const auto read = [nodes = nodes] { Reader().Read(nodes); };
    EXPECT_THAT(read, testing::ThrowsMessage<std::exception>(HasSubstr(message))) << nodes;
  }
}

TEST(Deserializer, TakesTheFirstRootAndKeepsIdsAcrossDocuments) {
  LogLines log;
  Reader reader;
  // The two mix textures use each other. Once b is connected to a, connecting a to b would close a
  // cycle, so that step is logged and skipped. This leaves a without a consumer and makes it the
  // first root. The log gives the extra root's id in the graph, 3, and not its id 1 from the
  // document.
  const Node& first = reader.Read(R"(
      {"Id": 9, "Type": "kMixTexture", "Name": "a", "Inputs": {"kTextureA": 8}},
      {"Id": 8, "Type": "kMixTexture", "Name": "b", "Inputs": {"kTextureA": 9}},
      {"Id": 1, "Type": "kDiffuseMaterial", "Name": ""})");
  EXPECT_EQ(first.GetName(), "a");
  EXPECT_EQ(log.Take(),
            "Failed to connect node 'a' (src) to node 'b' (dst) at input 'kTextureA'.\n"
            "Found additional root node of type Diffuse Material with id 3.\n");

  // Id 9 comes from the first document and has to lead to the same node.
  const Node& second = reader.Read(R"({"Id": 2, "Type": "kMirrorMaterial", "Name": "", "Inputs": {"kColor": 9}})");
  EXPECT_EQ(second.GetInputNode(InputId::kColor), &first);
  // Another attempt to connect a to b would have logged its failure again.
  EXPECT_EQ(log.Take(), "") << "the first document was connected again";
  // Ids must be unique over all documents read by one deserializer, since later ones may refer to
  // them.
  EXPECT_THAT([&] { reader.Read(R"({"Id": 8, "Type": "kInt", "Name": ""})"); },
              testing::ThrowsMessage<std::runtime_error>(HasSubstr("Found node with duplicate id: 8")));
}

}  // namespace
}  // namespace scenegraph
