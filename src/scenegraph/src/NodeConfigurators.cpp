/*
 * Gives a newly made constant texture its value by writing to the value node at its input, not to
 * the texture itself. Each configurator accepts one node type and keeps the value it was created
 * with.
 */
#include "scenegraph/NodeConfigurators.h"

#include "logging/Check.h"
#include "scenegraph/Node.h"

namespace scenegraph {

namespace {

Node& GetValueNode(Node& texture, InputId id) {
  // A new texture has no value node yet. An existing one is kept and overwritten.
  if (!texture.HasInputNode(id)) texture.CreateDefaultInputNodes();
  return *texture.GetInputNode(id);
}

}  // namespace

std::shared_ptr<const INodeConfigurator> FloatConstantTextureNodeConfigurator::Create(float value) {
  return std::make_shared<FloatConstantTextureNodeConfigurator>(value);
}

void FloatConstantTextureNodeConfigurator::ConfigureNode(Node& node) const {
  CHECK(node.GetTypeId() == NodeTypeId::kFloatConstantTexture, "");
  GetValueNode(node, InputId::kValue).SetFloat(value_);
}

std::shared_ptr<const INodeConfigurator> ConstantTextureNodeConfigurator::Create(float r, float g, float b) {
  return std::make_shared<ConstantTextureNodeConfigurator>(r, g, b);
}

void ConstantTextureNodeConfigurator::ConfigureNode(Node& node) const {
  CHECK(node.GetTypeId() == NodeTypeId::kConstantTexture, "");
  GetValueNode(node, InputId::kColor).SetFloat3(color_);
}

}  // namespace scenegraph
