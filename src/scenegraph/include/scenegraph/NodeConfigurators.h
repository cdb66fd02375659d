#pragma once

#include <memory>

#include "cgmath/Tuple.h"

namespace scenegraph {

class Node;

// Finishes the default node of an input where that is no value node.
class INodeConfigurator {
 public:
  virtual ~INodeConfigurator() = default;
  virtual void ConfigureNode(Node& node) const = 0;
};

// Gives a kFloatConstantTexture its value.
class FloatConstantTextureNodeConfigurator : public INodeConfigurator {
 public:
  explicit FloatConstantTextureNodeConfigurator(float value) : value_(value) {}
  static std::shared_ptr<const INodeConfigurator> Create(float value);

  void ConfigureNode(Node& node) const override;

 private:
  float value_;
};

// Gives a kConstantTexture its colour.
class ConstantTextureNodeConfigurator : public INodeConfigurator {
 public:
  ConstantTextureNodeConfigurator(float r, float g, float b) : color_{r, g, b} {}
  static std::shared_ptr<const INodeConfigurator> Create(float r, float g, float b);

  void ConfigureNode(Node& node) const override;

 private:
  cgmath::Tuple3<float> color_;
};

}  // namespace scenegraph
