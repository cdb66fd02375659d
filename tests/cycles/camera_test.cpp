// Where the camera's rays go, seen by a background whose colour is the direction.

#include <gtest/gtest.h>

#include <cmath>

#include "TestScene.h"

using ccl::float3;

namespace {

void ShowDirections(TestScene& test) {
  test.SetBackground([](ccl::ShaderGraph& graph) {
    auto* mapping = graph.create_node<ccl::MappingNode>();
    mapping->set("scale", ccl::make_float3(0.5f));
    mapping->set("location", ccl::make_float3(0.5f));
    graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("Generated"), mapping->input("Vector"));
    return mapping->output("Vector");
  });
  // Pixels then show what is in their middle.
  test.scene().film->set("filter_width", 1e-3f);
}

void ExpectDirection(const Picture& picture, int x, int y, float3 expected) {
  const float3 direction = picture.Color(x, y) * 2.0f - ccl::make_float3(1);
  EXPECT_LT(ccl::len(direction - ccl::normalize(expected)), 4e-3f)
      << "pixel " << x << ", " << y << " looks along " << direction.x << ", " << direction.y << ", " << direction.z;
}

TEST(Camera, PerspectiveOpensAlongTheShorterSide) {
  for (const auto& [width, height] : {std::pair(15, 5), {5, 15}}) {
    TestScene test(width, height);
    ShowDirections(test);
    const Picture picture = test.Render(1);

    // 90 degrees over 5 pixels, and the same step beyond them.
    const float step = 2.0f / 5;
    ExpectDirection(picture, width / 2, height / 2, {0, 1, 0});
    ExpectDirection(picture, width - 1, height / 2, {width / 2 * step, 1, 0});
    ExpectDirection(picture, 0, height - 1, {-(width / 2) * step, 1, height / 2 * step});
  }
}

TEST(Camera, PanoramaHoldsAllDirections) {
  TestScene test(16, 8);
  ShowDirections(test);
  // Looks along +y: the columns are the view direction, the left and the upper side.
  test.scene().camera->set("matrix", ccl::transform_from_columns({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 0}));
  test.scene().camera->set("camera_type", ccl::CAMERA_PANORAMA);
  test.scene().camera->set("aperturesize", 1);  // left over from another projection

  const Picture picture = test.Render(1);

  for (const auto& [x, y] : {std::pair(8, 4), {11, 4}, {3, 6}, {0, 0}, {15, 7}}) {
    const float to_the_right = ((x + 0.5f) / 16 - 0.5f) * 2 * ccl::kPi, up = ((y + 0.5f) / 8 - 0.5f) * ccl::kPi;
    ExpectDirection(picture, x, y,
                    {std::sin(to_the_right) * std::cos(up), std::cos(to_the_right) * std::cos(up), std::sin(up)});
  }
}

// A wall whose colour is the position divided by ten.
void AddPositionWall(TestScene& test, float distance) {
  ccl::Shader* shader = test.AddGlow([](ccl::ShaderGraph& graph) {
    auto* mapping = graph.create_node<ccl::MappingNode>();
    mapping->set("scale", ccl::make_float3(0.1f));
    mapping->set("location", ccl::make_float3(0.5f));
    graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("Object"), mapping->input("Vector"));
    return mapping->output("Vector");
  });
  test.AddQuad({-9, distance, -9}, {9, distance, -9}, {9, distance, 9}, {-9, distance, 9}, shader);
}

TEST(Camera, OrthographicShowsItsViewPlane) {
  TestScene test(4, 2);
  AddPositionWall(test, 2);
  ccl::Camera& camera = *test.scene().camera;
  camera.set("camera_type", ccl::CAMERA_ORTHOGRAPHIC);
  camera.set("viewplane.left", -4);
  camera.set("viewplane.right", 4);
  camera.set("viewplane.bottom", -2);
  camera.set("viewplane.top", 2);
  test.scene().film->set("filter_width", 1e-3f);

  const Picture picture = test.Render(1);

  EXPECT_NEAR(picture.Color(3, 1).x, 0.5f + 0.3f, 1e-3f);
  EXPECT_NEAR(picture.Color(3, 1).z, 0.5f + 0.1f, 1e-3f);
  EXPECT_NEAR(picture.Color(0, 0).x, 0.5f - 0.3f, 1e-3f);
}

TEST(Camera, LensBlursWhatIsOutOfFocus) {
  // A lens of radius r that is focused at a distance f spreads a point at 2 f over a disc of radius r. The root of the
  // mean square of the distance from its middle is r / sqrt(2).
  const auto measure = [](float wall) {
    TestScene test(1, 1);
    test.LookAt({0, 0, 0}, {0, 1, 0}, 0.01f);
    AddPositionWall(test, wall);
    test.scene().camera->set("aperturesize", 0.5f);
    test.scene().camera->set("focaldistance", 2);
    // The colour's square tells how far rays land from the middle.
    test.scene().objects.front()->geometry->used_shaders = {test.AddGlow([](ccl::ShaderGraph& graph) {
      auto* dot = graph.create_node<ccl::VectorMathNode>();
      auto* place = graph.create_node<ccl::MappingNode>();
      place->set("scale", ccl::make_float3(1, 0, 1));
      graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output("Object"), place->input("Vector"));
      graph.connect(place->output("Vector"), dot->input("Vector1"));
      graph.connect(place->output("Vector"), dot->input("Vector2"));
      return dot->output("Value");
    })};
    return std::sqrt(test.Render(1024).Color(0, 0).x);
  };
  EXPECT_NEAR(measure(2), 0, 1e-3f);
  EXPECT_NEAR(measure(4), 0.5f / std::sqrt(2.0f), 0.01f);
}

TEST(Camera, NearClipCutsAlongTheViewAxis) {
  TestScene test(3, 3);
  test.AddWall(test.AddGlow([](ccl::ShaderGraph& graph) { return Constant(graph, {1, 1, 1}); }));
  test.scene().camera->set("nearclip", 1.99f);
  EXPECT_EQ(test.Render(1).Mean().x, 1);
  test.scene().camera->set("nearclip", 2.01f);
  EXPECT_EQ(test.Render(1).Mean().x, 0);
}

}  // namespace
