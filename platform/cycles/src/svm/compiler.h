#pragma once

#include <algorithm>
#include <array>
#include <compare>
#include <cstddef>
#include <initializer_list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "svm/operation.h"
#include "svm/program.h"
#include "util/ustring.h"

namespace ccl {

class ShaderGraph;
class ShaderNode;
class SkyTextureNode;
struct ShaderInput;
struct ShaderOutput;

// One or more numbers of a program that is being compiled: known already, or in registers.
class ShaderValue {
 public:
  ShaderValue(float value) : size_(1), constant_{value} {}
  ShaderValue(float3 value) : size_(3), constant_{value.x, value.y, value.z} {}
  explicit ShaderValue(std::span<const float> values) : size_(static_cast<int>(values.size())) {
    std::ranges::copy(values, constant_.begin());
  }
  static ShaderValue InRegister(int index, int size) {
    ShaderValue value(0.0f);
    value.size_ = size;
    value.register_ = index;
    return value;
  }

  int size() const { return size_; }
  bool is_constant() const { return register_ < 0; }
  bool is_constant(float number) const {
    return is_constant() && std::ranges::all_of(constant(), [&](float value) { return value == number; });
  }
  std::span<const float> constant() const { return {constant_.data(), static_cast<std::size_t>(size_)}; }
  float3 constant3() const { return {constant_[0], constant_[1], constant_[2]}; }
  int register_index() const { return register_; }

  // A part of it.
  ShaderValue slice(int first, int size) const {
    if (!is_constant()) return InRegister(register_ + first, size);
    return ShaderValue(constant().subspan(first, size));
  }

 private:
  static constexpr int kLongest = 12;

  int size_;
  int register_ = -1;
  std::array<float, kLongest> constant_{};
};

// A value for one member of PrincipledParameters.
struct PrincipledValue {
  std::size_t offset;  // in bytes
  ShaderValue value;
};

// Skies and profiles are costly to prepare, so those in use are shared by all programs of a scene. Any thread may ask.
class ShaderResources {
 public:
  std::shared_ptr<const SkyTexture> GetSky(const SkyTextureNode& node);
  // Null if the text can't be read.
  std::shared_ptr<const IESFile> GetIes(const std::string& text);

 private:
  std::mutex mutex_;
  std::weak_ptr<const SkyTexture> sky_;  // there is one background
  std::map<std::string, std::weak_ptr<const IESFile>> ies_files_;
};

// Makes a program from a graph. Nodes are asked for their outputs, from the graph's end backwards, and add steps.
class ShaderCompiler {
 public:
  // Colours written for the AOV pass of this name are kept. Without a graph the surface is black.
  static std::shared_ptr<const ShaderProgram> Compile(const ShaderGraph* graph, ustring aov_name,
                                                      ShaderResources& resources);

  // ---- What nodes call ----

  // The value of an input by its displayed name: the linked output's, or what the node holds for it.
  ShaderValue Float(const ShaderNode& node, std::string_view link_name) { return Input(node, link_name, 1); }
  ShaderValue Vector(const ShaderNode& node, std::string_view link_name) { return Input(node, link_name, 3); }
  // The normal of a closure: zero, which stands for the surface's own, unless something is linked.
  ShaderValue Normal(const ShaderNode& node);
  // The same as Float for a place a bit aside: 1 and 2 stand for ShadingPoint::dx and dy.
  ShaderValue FloatAside(const ShaderNode& node, std::string_view link_name, int change);
  // Which place the current steps are for.
  int change() const { return change_; }
  // The same as Vector where images that a box shows come from its two sides on one axis only.
  ShaderValue VectorOfBoxAxis(const ShaderNode& node, std::string_view link_name, int axis);
  std::optional<int> box_axis() const { return box_axis_; }

  // Adds a step unless its result is known already.
  ShaderValue Add(Operation operation, int size, std::initializer_list<ShaderValue> operands,
                  std::initializer_list<int> numbers = {});
  void AddClosure(Operation operation, std::initializer_list<ShaderValue> operands);
  void AddPrincipled(const ShaderValue& weight, std::span<const PrincipledValue> values);
  // What a closure does to rays that don't scatter. Constant: the same wherever the closure is reached.
  void NoteTransparency();
  // Says that even the light that goes straight through depends on the normal.
  void NoteNormal();
  void NoteEmission(bool is_constant);

  // Adds the closure that is linked to an input.
  void Closure(const ShaderNode& node, std::string_view link_name, const ShaderValue& weight);
  // Adds the two closures of a mix, and skips either where it turns out to have no weight.
  void MixedClosures(const ShaderNode& node, const ShaderValue& weight1, const ShaderValue& weight2);
  // Adds steps that only count for rays that scatter: shadow rays and light sources skip them.
  template <class Steps>
  void IfScattering(const Steps& steps) {
    if (inside_scattering_) return steps();
    inside_scattering_ = true;
    Branch(Operation::kSkipUnlessScattering, {}, steps);
    inside_scattering_ = false;
  }

  int AddTexture(std::shared_ptr<const Texture> texture);
  // The same for an image of all directions.
  int AddEnvironment(std::shared_ptr<const Texture> texture, const ShaderValue& direction);
  int AddSky(const SkyTextureNode& node);
  int AddIes(std::shared_ptr<const IESFile> file);
  ShaderResources& resources() { return resources_; }

 private:
  struct Word {
    int value;
    bool is_constant;  // an index into the constants, which become the last registers
    friend auto operator<=>(const Word&, const Word&) = default;
  };
  using Step = std::vector<Word>;
  using OutputKey = std::tuple<const ShaderOutput*, int, std::optional<int>>;  // for which place and sides of a box

  ShaderCompiler(ustring aov_name, ShaderResources& resources) : aov_name_(aov_name), resources_(resources) {}

  enum class Side { kFront, kBack };

  void CompileGraph(const ShaderGraph& graph);
  void Finish();
  // The emission of one side towards other rays than the camera's, from a program that is compiled for just that. None
  // if it varies.
  static std::optional<float3> FindConstantEmission(const ShaderGraph& graph, Side side, ShaderResources& resources);

  ShaderValue Input(const ShaderNode& node, std::string_view link_name, int size);
  ShaderValue Output(const ShaderOutput& output);
  ShaderValue Unlinked(const ShaderInput& input);
  ShaderValue Fold(Operation operation, int size, std::initializer_list<ShaderValue> operands,
                   std::initializer_list<int> numbers);
  void CompileSharedOutputs(const ShaderInput& closure1, const ShaderInput& closure2);
  bool OnlyScatters(const ShaderNode& node);

  // Steps that may be skipped. What they compute is forgotten afterwards.
  struct BranchStart {
    std::size_t distance, step_count, output_count;
    int register_count;
  };
  template <class Steps>
  void Branch(Operation skip, std::initializer_list<ShaderValue> condition, const Steps& steps) {
    const BranchStart start = BeginBranch(skip, condition);
    steps();
    EndBranch(start);
  }
  BranchStart BeginBranch(Operation skip, std::initializer_list<ShaderValue> condition);
  void EndBranch(const BranchStart& start);

  Word Operand(const ShaderValue& value);
  // How a value in a register came about from the position, if that took no more than one transform.
  std::optional<Transform> FindTransform(const ShaderValue& value) const;
  bool IsTooLong() const;

  std::shared_ptr<ShaderProgram> program_ = std::make_shared<ShaderProgram>();
  ustring aov_name_;
  ShaderResources& resources_;

  std::vector<Word> code_;
  int register_count_ = 0;
  int highest_register_count_ = 0;
  int change_ = 0;
  std::optional<int> box_axis_;
  int branch_depth_ = 0;
  bool inside_scattering_ = false;
  std::optional<Side> side_;  // the only one that the program is for
  bool is_constant_emission_ = true;

  // What is in registers already, and in which order it came there.
  std::map<Step, int> steps_;
  std::vector<std::map<Step, int>::iterator> step_order_;
  std::map<OutputKey, ShaderValue> outputs_;
  std::vector<std::map<OutputKey, ShaderValue>::iterator> output_order_;

  std::map<const ShaderNode*, bool> only_scatters_;
  std::set<const ShaderNode*> open_nodes_;  // being compiled: a link to one of these closes a circle
};

}  // namespace ccl
