// What each node computes, seen as the glow of a wall: its colour is the value.

#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "TestScene.h"

using ccl::float3;
using ccl::ShaderGraph;
using ccl::ShaderNode;
using ccl::ShaderOutput;

namespace {

// The colour of a wall that is met in its middle: there the UV is (0.5, 0.5) and the position (0, 2, 0).
float3 Show(const TestScene::Connect& make_color) {
  TestScene test(1, 1);
  test.LookAt({0, 0, 0}, {0, 1, 0}, 0.1f);
  // The wall glows with the value itself, so no light is needed. Values below zero come through as
  // well, which the tests of normals rely on.
  test.AddWall(test.AddGlow(make_color));
  return test.Render(1).Color(0, 0);
}

void ExpectNear(float3 actual, float3 expected, const std::string& what, float tolerance = 2e-3f) {
  // Each channel is checked on its own, so a failure names all those that are off.
  EXPECT_NEAR(actual.x, expected.x, tolerance) << what;
  EXPECT_NEAR(actual.y, expected.y, tolerance) << what;
  EXPECT_NEAR(actual.z, expected.z, tolerance) << what;
}

// Feeds a number through a link, so that it isn't folded away together with the input's own value.
void Link(ShaderGraph& graph, float value, ShaderNode* node, const char* input) {
  auto* source = graph.create_node<ccl::ValueNode>();
  source->set("value", value);
  graph.connect(source->output("Value"), node->input(input));
}

// A vector that is known only while rendering: (0.5, 0.5, 0) as UV.
ShaderOutput* Uv(ShaderGraph& graph) { return graph.create_node<ccl::TextureCoordinateNode>()->output("UV"); }

TEST(ShaderValues, MathNodesCompute) {
  // Operands that a type doesn't use are 9, far from the others, so a result that took them in
  // would stand out. Wrapping takes the value first and then the range: 1.25 in 0 to 1 gives 0.25,
  // and -0.25 gives 0.75. The last row is 0.5 * 0.25 + 1 = 1.125.
  const struct {
    int type;
    float a, b, c, expected;
  } cases[] = {
      {ccl::MATH_ADD, 0.5f, 0.25f, 9, 0.75f},
      {ccl::MATH_SUBTRACT, 0.5f, 0.25f, 9, 0.25f},
      {ccl::MATH_MULTIPLY, 0.5f, 0.25f, 9, 0.125f},
      {ccl::MATH_SINE, 0.5f, 9, 9, std::sin(0.5f)},
      {ccl::MATH_MINIMUM, 0.5f, 0.25f, 9, 0.25f},
      {ccl::MATH_MAXIMUM, 0.5f, 0.25f, 9, 0.5f},
      {ccl::MATH_LESS_THAN, 0.5f, 0.25f, 9, 0},
      {ccl::MATH_LESS_THAN, 0.25f, 0.5f, 9, 1},
      {ccl::MATH_WRAP, 1.25f, 0, 1, 0.25f},
      {ccl::MATH_WRAP, -0.25f, 0, 1, 0.75f},
      {ccl::MATH_MULTIPLY_ADD, 0.5f, 0.25f, 1, 1.125f},
  };
  for (const auto& [type, a, b, c, expected] : cases) {
    // Once with everything known when the graph is compiled, once with a first value that only the surface knows.
    for (const bool is_known : {true, false}) {
      const float3 color = Show([&](ShaderGraph& graph) {
        auto* math = graph.create_node<ccl::MathNode>();
        math->set("math_type", type);
        // The second operand is the input's own value and the third comes through a link, so both
        // ways are covered.
        math->set("value2", b);
        Link(graph, c, math, "Value3");
        if (is_known) {
          Link(graph, a, math, "Value1");
        } else {
          auto* scaled = graph.create_node<ccl::MathNode>();
          scaled->set("math_type", ccl::MATH_MULTIPLY);
          // The X of the UV is 0.5 in the middle of the wall, so this factor brings it back to a:
          // for -0.25 the factor is -0.5, and 0.5 * -0.5 = -0.25.
          scaled->set("value2", a / 0.5f);
          auto* separate = graph.create_node<ccl::SeparateXYZNode>();
          graph.connect(Uv(graph), separate->input("Vector"));
          graph.connect(separate->output("X"), scaled->input("Value1"));
          graph.connect(scaled->output("Value"), math->input("Value1"));
        }
        return math->output("Value");
      });
      // A single number shown as a colour has the same value in all channels.
      ExpectNear(color, {expected, expected, expected}, "math type " + std::to_string(type));
    }
  }
}

TEST(ShaderValues, ColorNodesCompute) {
  const float3 orange{0.8f, 0.4f, 0.1f};
  // Creates a node with orange linked to the given input. The pointer is never followed; it only
  // lets the compiler deduce the node type, so callers pass a null pointer of that type.
  const auto with_color = [&]<class Node>(ShaderGraph& graph, Node*, const char* input) {
    auto* node = graph.create_node<Node>();
    graph.connect(Constant(graph, orange), node->input(input));
    return node;
  };
  const struct {
    const char* description;
    TestScene::Connect make_color;
    float3 expected;
  } cases[] = {
      {"invert",
       [&](ShaderGraph& g) { return with_color(g, static_cast<ccl::InvertNode*>(nullptr), "Color")->first_output(); },
       {0.2f, 0.6f, 0.9f}},
      {"gamma",
       [&](ShaderGraph& g) {
         auto* node = with_color(g, static_cast<ccl::GammaNode*>(nullptr), "Color");
         // Each channel to the power of two: 0.8 becomes 0.64, and 0.1 becomes 0.01.
         node->set("gamma", 2);
         return node->first_output();
       },
       {0.64f, 0.16f, 0.01f}},
      {"luminance",
       [&](ShaderGraph& g) { return with_color(g, static_cast<ccl::RGBToBWNode*>(nullptr), "Color")->first_output(); },
       ccl::make_float3(0.2126f * 0.8f + 0.7152f * 0.4f + 0.0722f * 0.1f)},
      {"mix of half by default",
       [&](ShaderGraph& g) { return with_color(g, static_cast<ccl::MixColorNode*>(nullptr), "A")->first_output(); },
       {0.4f, 0.2f, 0.05f}},
      {"mix with a factor of a quarter",
       [&](ShaderGraph& g) {
         auto* node = with_color(g, static_cast<ccl::MixNode*>(nullptr), "Color1");
         // Three quarters of orange and one quarter of blue: 0.75 * 0.8 = 0.6 for red, and 0.75 *
         // 0.1 + 0.25 = 0.325 for blue.
         node->set("fac", 0.25f);
         node->set("color2", ccl::make_float3(0, 0, 1));
         return node->first_output();
       },
       {0.6f, 0.3f, 0.325f}},
      {"hue, saturation and lightness there and back",
       [&](ShaderGraph& g) {
         auto* apart = with_color(g, static_cast<ccl::SeparateColorNode*>(nullptr), "Color");
         auto* together = g.create_node<ccl::CombineColorNode>();
         // Both nodes need the same type, or the parts would be put together as something else
         // than they were taken apart as.
         apart->set("color_type", ccl::COLOR_HSL);
         together->set("color_type", ccl::COLOR_HSL);
         // The sockets keep the names of the RGB channels, but here they carry hue, saturation and
         // lightness.
         for (const char* part : {"Red", "Green", "Blue"}) g.connect(apart->output(part), together->input(part));
         return together->first_output();
       },
       orange},
      {"hue of orange",
       [&](ShaderGraph& g) {
         auto* apart = with_color(g, static_cast<ccl::SeparateColorNode*>(nullptr), "Color");
         // Red is the largest channel, so the hue is (green - blue) / (largest - smallest) / 6 =
         // 0.3 / 0.7 / 6, about 0.071 of a full turn.
         apart->set("color_type", ccl::COLOR_HSL);
         return apart->output("Red");
       },
       ccl::make_float3(0.3f / 0.7f / 6)},
      {"channels in another order",
       [&](ShaderGraph& g) {
         auto* apart = with_color(g, static_cast<ccl::SeparateColorNode*>(nullptr), "Color");
         auto* together = g.create_node<ccl::CombineColorNode>();
         // Red and green change places. Blue isn't linked and has to stay at its default of 0.
         g.connect(apart->output("Red"), together->input("Green"));
         g.connect(apart->output("Green"), together->input("Red"));
         return together->first_output();
       },
       {0.4f, 0.8f, 0}},
  };
  for (const auto& [description, make_color, expected] : cases) ExpectNear(Show(make_color), expected, description);
}

TEST(ShaderValues, BlackbodyHasTheColorOfDaylightAndCandles) {
  const auto show = [](float kelvin) {
    return Show([&](ShaderGraph& graph) {
      auto* node = graph.create_node<ccl::BlackbodyNode>();
      node->set("temperature", kelvin);
      return node->first_output();
    });
  };
  // Daylight is only roughly white, hence the wide tolerance.
  ExpectNear(show(6500), {1, 1, 1}, "daylight", 0.07f);
  const float3 candle = show(1900);
  // The luminance is one for this dim source too: the node gives the colour, not how bright a body
  // of that temperature would be.
  EXPECT_NEAR(ccl::luminance(candle), 1, 5e-3f);
  // Red has to be more than twice the green, as 4 * 0.5 is 2.
  EXPECT_GT(candle.x, 4 * candle.y * 0.5f);
  EXPECT_LT(candle.z, 0.1f);
}

TEST(ShaderValues, CoordinatesAreThoseOfTheMesh) {
  // Left out of the middle, so that every axis has a value of its own.
  const auto show = [](const char* output) {
    TestScene test(1, 1);
    // The ray meets the wall at (0.5, 2, 1), to the right of its middle and above it.
    test.LookAt({0, 0, 0}, {0.5f, 2, 1}, 1);
    test.AddWall(test.AddGlow(
        [&](ShaderGraph& graph) { return graph.create_node<ccl::TextureCoordinateNode>()->output(output); }));
    return test.Render(1).Color(0, 0);
  };
  ExpectNear(show("Object"), {0.5f, 2, 1}, "object", 0.02f);
  // Generated coordinates equal those of the object here; they aren't stretched to run from 0 to 1
  // over the mesh.
  ExpectNear(show("Generated"), {0.5f, 2, 1}, "generated", 0.02f);
  // The wall reaches from -2 to 2 in x and z, so the UV is (0.5 + 2) / 4 = 0.625 and (1 + 2) / 4 =
  // 0.75.
  ExpectNear(show("UV"), {0.625f, 0.75f, 0}, "uv", 0.01f);
}

TEST(ShaderValues, MappingScalesThenTurnsThenMoves) {
  const float3 color = Show([](ShaderGraph& graph) {
    auto* mapping = graph.create_node<ccl::MappingNode>();
    // The UV (0.5, 0.5, 0) is scaled to (1, 2, 0), turned by 90 degrees around Z to (-2, 1, 0) and
    // moved to (1, 1, 0.5). Turning before scaling would end at (2, 2, 0.5), so the result depends
    // on the order.
    mapping->set("scale", ccl::make_float3(2, 4, 1));
    mapping->set("rotation", ccl::make_float3(0, 0, ccl::kPi / 2));
    mapping->set("location", ccl::make_float3(3, 0, 0.5f));
    graph.connect(Uv(graph), mapping->input("Vector"));
    return mapping->output("Vector");
  });
  ExpectNear(color, {3 - 2, 1, 0.5f}, "mapping");
}

TEST(ShaderValues, VectorRotateTurnsColorsAroundTheMiddleOfTheCube) {
  const float3 color = Show([](ShaderGraph& graph) {
    auto* rotate = graph.create_node<ccl::VectorRotateNode>();
    rotate->set("rotate_type", ccl::VECTOR_ROTATE_Z);
    // Seen from this centre the colour (1, 0.5, 0.7) is (0.5, 0, 0.2). A quarter turn makes that
    // (0, 0.5, 0.2), and with the centre added back it is (0.5, 1, 0.7).
    rotate->set("center", ccl::make_float3(0.5f));
    rotate->set("angle", ccl::kPi / 2);
    graph.connect(Constant(graph, {1, 0.5f, 0.7f}), rotate->input("Vector"));
    return rotate->output("Vector");
  });
  ExpectNear(color, {0.5f, 1, 0.7f}, "rotated");
}

TEST(ShaderValues, CheckerAlternatesFromCellToCell) {
  const auto show = [](float3 position, const char* output) {
    return Show([&](ShaderGraph& graph) {
      auto* checker = graph.create_node<ccl::CheckerTextureNode>();
      checker->set("color1", ccl::make_float3(1, 0, 0));
      checker->set("color2", ccl::make_float3(0, 1, 0));
      graph.connect(Constant(graph, position), checker->input("Vector"));
      return checker->output(output);
    });
  };
  // Cells whose whole-number coordinates have an even sum get a factor of 0 and the second colour,
  // odd ones the first colour. So (0, 0, 0) is even, (1, 0, 0) is odd and (-1, -1, 0), two steps
  // away, is even again.
  ExpectNear(show({0.5f, 0.5f, 0.5f}, "Fac"), {0, 0, 0}, "first cell");
  // A coordinate of exactly 0 still belongs to the first cell, although rounding errors could push
  // it across the border.
  ExpectNear(show({0.5f, 0.5f, 0}, "Color"), {0, 1, 0}, "first cell, on its border");
  ExpectNear(show({1.5f, 0.5f, 0.5f}, "Color"), {1, 0, 0}, "next cell");
  ExpectNear(show({-0.5f, -0.5f, 0.5f}, "Fac"), {0, 0, 0}, "two steps away");
}

TEST(ShaderValues, NoiseSwingsAroundOneHalf) {
  // Each pixel of a wide wall shows another place.
  const auto measure = [](float detail, const char* output) {
    TestScene test(96, 96);
    test.AddWall(test.AddGlow([&](ShaderGraph& graph) {
      auto* noise = graph.create_node<ccl::NoiseTextureNode>();
      noise->set("scale", 23.7f);
      noise->set("detail", detail);
      return noise->output(output);
    }));
    return test.Render(1);
  };
  // The standard deviation of the first channel over all pixels, around the picture's own mean.
  const auto deviation = [](const Picture& picture) {
    const float3 mean = picture.Mean();
    float sum = 0;
    for (const ccl::float4& pixel : picture.pixels) sum += ccl::sqr(pixel.x - mean.x);
    return std::sqrt(sum / picture.pixels.size());
  };
  const Picture single = measure(0, "Fac");
  EXPECT_NEAR(single.Mean().x, 0.5f, 0.02f);
  EXPECT_NEAR(deviation(single), 0.136f, 0.015f);
  // More detail adds finer layers, and the sum is brought back to the same range. Their swings
  // partly cancel, so the values lie closer to the mean.
  EXPECT_LT(deviation(measure(4, "Fac")), deviation(single));

  // The channels of the colour have nothing to do with each other.
  const Picture color = measure(0, "Color");
  // The mean product of the deviations from 0.5, divided by the variance 0.136 squared, is the
  // correlation of the first two channels. It would be near 1 if both showed the same noise and is
  // near 0 if they are independent.
  float together = 0;
  for (const ccl::float4& pixel : color.pixels) together += (pixel.x - 0.5f) * (pixel.y - 0.5f);
  EXPECT_NEAR(together / color.pixels.size() / ccl::sqr(0.136f), 0, 0.15f);
}

TEST(ShaderValues, NormalMapOfHalfTheStrengthBendsHalfWay) {
  TestScene test(1, 1);
  ccl::Mesh* wall = test.AddWall(test.AddGlow([](ShaderGraph& graph) {
    auto* map = graph.create_node<ccl::NormalMapNode>();
    map->set("color", ccl::make_float3(1, 0.5f, 1));  // 45 degrees towards the tangent
    // The mean of two unit vectors halves the angle between them, so 22.5 degrees are expected,
    // which is pi / 8. Halving only the part along the tangent would give about 26.6 degrees.
    map->set("strength", 0.5f);
    return map->output("Normal");
  }));
  // One tangent for each of the six corners, along X. The wall's normal points towards the camera,
  // along -Y, hence the minus sign in the expected normal.
  wall->set("tangent", ccl::array<float3>(6, {1, 0, 0}));
  ExpectNear(test.Render(1).Color(0, 0), {std::sin(ccl::kPi / 8), -std::cos(ccl::kPi / 8), 0}, "normal");
}

TEST(ShaderValues, NormalMapsKeepTheirReliefOnMirroredObjects) {
  TestScene test(1, 1);
  ccl::Mesh* wall = test.AddWall(test.AddGlow([](ShaderGraph& graph) {
    auto* map = graph.create_node<ccl::NormalMapNode>();
    map->set("color", ccl::make_float3(0.5f, 1, 1));  // 45 degrees upwards
    return map->output("Normal");
  }));
  wall->set("tangent", ccl::array<float3>(6, {1, 0, 0}));
  // Mirroring in X turns the tangent to -X while the normal stays -Y. Their cross product then
  // points down instead of up, so without a correction for the mirroring the relief would lean to
  // -Z.
  test.scene().objects.front()->set("tfm", ccl::Transform{{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}});
  ExpectNear(test.Render(1).Color(0, 0), {0, -std::sqrt(0.5f), std::sqrt(0.5f)}, "normal");
}

TEST(ShaderValues, FresnelGrowsTowardsTheEdge) {
  const auto show = [](float3 from) {
    TestScene test(1, 1);
    // From (sqrt(3), 1, 0) the view runs along (-sqrt(3), 1, 0), which has a length of 2. Its
    // cosine with the wall's normal is 1 / 2, hence 60 degrees.
    test.LookAt(from, {0, 2, 0}, 1);
    test.AddWall(test.AddGlow([](ShaderGraph& graph) {
      auto* fresnel = graph.create_node<ccl::FresnelNode>();
      fresnel->set("IOR", 1.5f);
      return fresnel->output("Fac");
    }));
    return test.Render(1).Color(0, 0).x;
  };
  // Seen straight on, the reflectance is ((1.5 - 1) / (1.5 + 1)) squared, which is 0.04.
  EXPECT_NEAR(show({0, 0, 0}), 0.04f, 1e-3f);
  // 60 degrees: the mean of 0.1771 and 0.0016 for the two polarisations.
  EXPECT_NEAR(show({std::sqrt(3.0f), 1, 0}), 0.0892f, 2e-3f);
}

}  // namespace
