/*
 * Turns a shader graph into a flat program of 16-bit words. Compile starts at the output node,
 * Closure follows the closure links, and nodes call back through Float, Vector and Add for what
 * they need. Steps go to code_ with registers handed out in order, while steps_ and outputs_
 * remember results for later uses until the branch that made them ends. Constants are kept apart
 * and placed behind the registers by Finish, which therefore has to come last. Compile then
 * repeats the work for either side of the surface to learn whether its emission is constant.
 */
#include "svm/compiler.h"

#include <cmath>
#include <cstring>

#include "scene/shader_nodes.h"
#include "sky/sky_texture.h"
#include "svm/evaluate.h"
#include "util/ies.h"
#include "util/log.h"
#include "util/math.h"

namespace ccl {
namespace {

// Registers and distances are 16 bits in the program. Nobody builds graphs that come near.
constexpr std::size_t kLongestProgram = 50000;
// Output and Closure recurse along links, so this bounds the depth of the call stack.
constexpr std::size_t kDeepestGraph = 2000;

// Null if no socket has that name. Callers here use the result unchecked, so they must pass a name
// that the node has.
const ShaderInput* FindInput(const ShaderNode& node, std::string_view link_name) {
  const auto found =
      std::ranges::find_if(node.inputs, [&](const ShaderInput& input) { return input.socket->link_name == link_name; });
  return found == node.inputs.end() ? nullptr : &*found;
}

// Every output that the closure linked to an input depends on.
void CollectOutputs(const ShaderInput& input, std::set<const ShaderOutput*>& outputs) {
  std::vector<const ShaderInput*> waiting{&input};
  while (!waiting.empty()) {
    const ShaderOutput* output = waiting.back()->link;
    waiting.pop_back();
    // An output that is in the set already isn't followed again, which ends circles and keeps
    // shared parts from being walked twice.
    if (!output || !outputs.insert(output).second) continue;
    for (const ShaderInput& next : output->parent->inputs) waiting.push_back(&next);
  }
}

// Whether directions keep their angles, be it mirrored.
bool IsRotation(const Transform& t) {
  const float3 x = transform_column(t, 0), y = transform_column(t, 1), z = transform_column(t, 2);
  const auto is_near = [](float a, float b) { return std::fabs(a - b) < 1e-4f; };
  // The columns must have length 1 and be at right angles, within a tolerance. The sign of the
  // determinant isn't tested, so mirrors pass.
  return is_zero(transform_column(t, 3)) && is_near(dot(x, x), 1) && is_near(dot(y, y), 1) && is_near(dot(z, z), 1) &&
         is_near(dot(x, y), 0) && is_near(dot(y, z), 0) && is_near(dot(z, x), 0);
}

}  // namespace

std::shared_ptr<const ShaderProgram> ShaderCompiler::Compile(const ShaderGraph* graph, ustring aov_name,
                                                             ShaderResources& resources) {
  ShaderCompiler compiler(aov_name, resources);
  if (graph) compiler.CompileGraph(*graph);
  // This has to be asked before Finish, which cuts words to 16 bits. The replacement gets a
  // compiler of its own because this one holds half a graph.
  if (compiler.IsTooLong()) {
    log_message(LogLevel::kError, "A shader graph is too large and is shown in magenta.");
    ShaderCompiler replacement(aov_name, resources);
    replacement.AddClosure(Operation::kEmission, {1.0f, float3{1, 0, 1}, 1.0f});
    replacement.Finish();
    return replacement.program_;
  }
  compiler.Finish();
  if (graph) {
    ShaderProgram& program = *compiler.program_;
    const std::optional<float3> front = FindConstantEmission(*graph, Side::kFront, resources);
    const std::optional<float3> behind = FindConstantEmission(*graph, Side::kBack, resources);
    // No value means that the emission varies, which counts as emitting. A graph without any
    // emission gives zero here, so that side is marked as dark.
    program.emits_in_front = !front || !is_zero(*front);
    program.emits_behind = !behind || !is_zero(*behind);
    program.is_constant_emission = front && behind;
    if (program.is_constant_emission) {
      program.constant_emission = *front;
      program.constant_emission_behind = *behind;
    }
  }
  return compiler.program_;
}

void ShaderCompiler::CompileGraph(const ShaderGraph& graph) {
  Closure(*graph.output(), "Surface", 1.0f);
  if (aov_name_.empty()) return;
  for (const auto& node : graph.nodes) {
    // The loop goes on after a match, so several nodes of the same name each add their colour.
    if (node->type != &OutputAOVNode::node_type() || node->name != aov_name_) continue;
    AddClosure(Operation::kAov, {Vector(*node, "Color")});
  }
}

// ---- Values ----

ShaderValue ShaderCompiler::Input(const ShaderNode& node, std::string_view link_name, int size) {
  const ShaderInput& input = *FindInput(node, link_name);
  const ShaderValue value = input.link ? Output(*input.link) : Unlinked(input);
  if (value.size() == size) return value;
  // A single number is repeated for all three components, and longer values lose what follows the
  // third.
  if (size == 3 && value.size() == 1) return Add(Operation::kPack, 3, {value, value, value});
  if (size == 3) return value.slice(0, 3);

  // Only a linked colour output is weighed by luminance. Other vectors, unlinked ones included,
  // are averaged.
  const bool is_color = input.link && input.link->socket->kind == OutputKind::kColor;
  return Add(is_color ? Operation::kLuminance : Operation::kAverage, 1, {value.slice(0, 3)});
}

ShaderValue ShaderCompiler::Normal(const ShaderNode& node) {
  // The constant zero adds no kNormal step, so an unlinked normal doesn't set uses_normal.
  return FindInput(node, "Normal")->link ? Vector(node, "Normal") : ShaderValue(float3{});
}

ShaderValue ShaderCompiler::FloatAside(const ShaderNode& node, std::string_view link_name, int change) {
  // Everything upstream sees the changed place, since change_ is part of the key in Output and a
  // number of the position steps. The earlier value is put back, not 0, so that calls can nest.
  const int change_before = std::exchange(change_, change);
  const ShaderValue value = Float(node, link_name);
  change_ = change_before;
  return value;
}

ShaderValue ShaderCompiler::VectorOfBoxAxis(const ShaderNode& node, std::string_view link_name, int axis) {
  const std::optional<int> axis_before = std::exchange(box_axis_, axis);
  const ShaderValue value = Vector(node, link_name);
  box_axis_ = axis_before;
  return value;
}

ShaderValue ShaderCompiler::Output(const ShaderOutput& output) {
  // The same output has a separate entry for each place and box axis, as its steps may differ.
  const OutputKey key(&output, change_, box_axis_);
  if (const auto found = outputs_.find(key); found != outputs_.end()) return found->second;

  const ShaderNode& node = *output.parent;
  // A graph that is too large or too deep, or a link back to a node being compiled, gives zero
  // here. That zero isn't remembered for the output, so the open call further up still stores its
  // own result.
  if (IsTooLong() || open_nodes_.size() > kDeepestGraph || !open_nodes_.insert(&node).second) return 0.0f;
  // The output must be an element of its parent's outputs, as its index comes from its address.
  const ShaderValue value = node.compile_value(*this, static_cast<std::size_t>(&output - node.outputs.data()));
  open_nodes_.erase(&node);

  // EndBranch uses this order to forget outputs. The iterators stay valid because a map doesn't
  // move its entries.
  output_order_.push_back(outputs_.emplace(key, value).first);
  return value;
}

ShaderValue ShaderCompiler::Unlinked(const ShaderInput& input) {
  switch (input.socket->unlinked) {
    case SocketDefault::kNormal:
      return Add(Operation::kNormal, 3, {});
    case SocketDefault::kTangent:
      return Add(Operation::kTangent, 3, {});
    case SocketDefault::kUv:
      // The place is a number of the step, so coordinates for different places don't count as the
      // same step.
      return Add(Operation::kUv, 3, {}, {change_});
    case SocketDefault::kGenerated:
      return Add(Operation::kObjectPosition, 3, {}, {change_});
    case SocketDefault::kValue:
    case SocketDefault::kClosure:
      break;
  }
  const SocketMember& member = input.socket->member;
  if (const auto* number = std::get_if<float Node::*>(&member)) return input.parent->*(*number);
  if (const auto* color = std::get_if<float3 Node::*>(&member)) return input.parent->*(*color);
  // Members that are neither a number nor a colour read as zero.
  return 0.0f;
}

ShaderValue ShaderCompiler::Add(Operation operation, int size, std::initializer_list<ShaderValue> operands,
                                std::initializer_list<int> numbers) {
  // Operations before kFirstOfPoint can be worked out without a shading point, so the order of the
  // enum matters here. With no operands, all_of is true and such an operation is folded as well.
  const bool is_known = operation < Operation::kFirstOfPoint &&
                        std::ranges::all_of(operands, [](const ShaderValue& value) { return value.is_constant(); });
  if (is_known) return Fold(operation, size, operands, numbers);
  // When compiling for one side, these answers are known. Returning constants lets later steps
  // fold and lets Closure drop parts whose weight becomes zero.
  if (side_ && operation == Operation::kBackFacing) return *side_ == Side::kBack ? 1.0f : 0.0f;
  if (side_ && operation == Operation::kIsRay && *numbers.begin() == kRayCamera) return 0.0f;

  // Steps that were folded or answered above don't get here, so they ask nothing of the shading
  // point.
  switch (operation) {
    case Operation::kUv:
      program_->uses_uv = true;
      program_->uses_changes |= change_ != 0;
      break;
    case Operation::kObjectPosition:
      program_->uses_object = true;
      program_->uses_changes |= change_ != 0;
      break;
    case Operation::kImageBox:
    case Operation::kNormalMapBox:
      program_->uses_object = true;
      break;
    case Operation::kTangent:
    case Operation::kNormalMap:
      program_->uses_tangent = true;
      break;
    case Operation::kBump:
      program_->uses_changes = true;
      break;
    case Operation::kNormal:
      program_->uses_normal = true;
      break;
    default:
      break;
  }

  // The same step with the same operands has the same result.
  Step step{{static_cast<int>(operation), false}};
  // Operand gives equal constants the same index, so steps with equal constants compare equal too.
  for (const ShaderValue& value : operands) step.push_back(Operand(value));
  for (const int number : numbers) step.push_back({number, false});
  if (const auto found = steps_.find(step); found != steps_.end()) {
    return ShaderValue::InRegister(found->second, size);
  }

  // The result takes consecutive registers: with 4 in use, a result of size 3 gets 4 to 6, and the
  // next step starts at 7.
  const int result = register_count_;
  register_count_ += size;
  highest_register_count_ = std::max(highest_register_count_, register_count_);
  code_.push_back(step.front());
  code_.push_back({result, false});
  // In code the result register stands between the operation and the operands. It isn't part of
  // the key, or equal steps would never match.
  code_.insert(code_.end(), step.begin() + 1, step.end());
  step_order_.push_back(steps_.emplace(std::move(step), result).first);
  return ShaderValue::InRegister(result, size);
}

ShaderValue ShaderCompiler::Fold(Operation operation, int size, std::initializer_list<ShaderValue> operands,
                                 std::initializer_list<int> numbers) {
  // Runs the single step right away on registers of its own, the result first and the operands
  // behind it. For kPack with three numbers, the result is in 0 to 2 and the operands in 3 to 5,
  // so the code is the operation, 0, 3, 4, 5.
  std::vector<float> registers(static_cast<std::size_t>(size));
  std::vector<std::uint16_t> code{static_cast<std::uint16_t>(operation), 0};
  for (const ShaderValue& value : operands) {
    code.push_back(static_cast<std::uint16_t>(registers.size()));
    registers.insert(registers.end(), value.constant().begin(), value.constant().end());
  }
  for (const int number : numbers) code.push_back(static_cast<std::uint16_t>(number));

  ClosureList closures;
  // The empty shading point will do, as Add folds no operation that needs one.
  RunSteps(code.data(), code.data() + code.size(), registers.data(), *program_, {}, closures);
  return ShaderValue(std::span<const float>(registers).first(static_cast<std::size_t>(size)));
}

ShaderCompiler::Word ShaderCompiler::Operand(const ShaderValue& value) {
  if (!value.is_constant()) return {value.register_index(), false};
  std::vector<float>& constants = program_->constants;
  // Any run of equal numbers will do, even within another constant: with 0.5, 1, 1, 1 stored, both
  // the number 1 and the vector (1, 1, 1) get index 1. The index is relative to the constants
  // until Finish shifts it.
  const auto same = std::search(constants.begin(), constants.end(), value.constant().begin(), value.constant().end());
  const int index = static_cast<int>(same - constants.begin());
  if (same == constants.end()) constants.insert(constants.end(), value.constant().begin(), value.constant().end());
  return {index, true};
}

// ---- Closures ----

void ShaderCompiler::AddClosure(Operation operation, std::initializer_list<ShaderValue> operands) {
  // Closures have no result register and aren't entered in steps_, so adding the same one twice
  // counts twice.
  code_.push_back({static_cast<int>(operation), false});
  for (const ShaderValue& value : operands) code_.push_back(Operand(value));
}

void ShaderCompiler::AddPrincipled(const ShaderValue& weight, std::span<const PrincipledValue> values) {
  // The words are the operation, the weight, an index into principled, a count, and then a pair of
  // member and register for each number that isn't known yet. Known numbers go into the stored
  // parameters instead.
  code_.push_back({static_cast<int>(Operation::kPrincipled), false});
  code_.push_back(Operand(weight));
  code_.push_back({static_cast<int>(program_->principled.size()), false});
  // The place of the count is kept as an index, because code_ may move its contents as it grows.
  const std::size_t count = code_.size();
  code_.push_back({0, false});

  PrincipledParameters ready;
  for (const auto& [offset, value] : values) {
    for (int i = 0; i < value.size(); ++i) {
      // Places count floats, not bytes: a vector at offset 12 fills places 3, 4 and 5.
      const std::size_t place = offset / sizeof(float) + static_cast<std::size_t>(i);
      if (value.is_constant()) {
        const float number = std::isfinite(value.constant()[i]) ? value.constant()[i] : 0;
        std::memcpy(reinterpret_cast<char*>(&ready) + place * sizeof(float), &number, sizeof(number));
      } else {
        code_.push_back({static_cast<int>(place), false});
        code_.push_back({value.register_index() + i, false});
        ++code_[count].value;
      }
    }
  }
  program_->principled.push_back(ready);
}

void ShaderCompiler::NoteTransparency() { program_->has_transparency = true; }

void ShaderCompiler::NoteNormal() { program_->uses_normal = true; }

void ShaderCompiler::NoteEmission(bool is_constant) {
  // One varying emission settles it for the whole program. So does one inside a branch, since the
  // branch may be skipped.
  is_constant_emission_ = is_constant_emission_ && is_constant && branch_depth_ == 0;
}

void ShaderCompiler::Closure(const ShaderNode& node, std::string_view link_name, const ShaderValue& weight) {
  const ShaderOutput* link = FindInput(node, link_name)->link;
  // Links from outputs that aren't closures are ignored, and a weight known to be zero saves
  // compiling the whole subtree.
  if (!link || link->socket->kind != OutputKind::kClosure || weight.is_constant(0)) return;

  const ShaderNode& closure = *link->parent;
  if (IsTooLong() || open_nodes_.size() > kDeepestGraph || !open_nodes_.insert(&closure).second) return;
  if (OnlyScatters(closure)) {
    IfScattering([&] { closure.compile_closure(*this, weight); });
  } else {
    closure.compile_closure(*this, weight);
  }
  // Once closed, the node may be reached again by another path, and is then compiled again with
  // that path's weight.
  open_nodes_.erase(&closure);
}

void ShaderCompiler::MixedClosures(const ShaderNode& node, const ShaderValue& weight1, const ShaderValue& weight2) {
  // Closure itself drops a constant weight of zero, so no test at run time is added here.
  if (weight1.is_constant() || weight2.is_constant()) {
    Closure(node, "Closure1", weight1);
    Closure(node, "Closure2", weight2);
    return;
  }
  // What both closures use has to be computed before the branches. Otherwise the end of the first
  // would forget it and the second would compute it again.
  CompileSharedOutputs(*FindInput(node, "Closure1"), *FindInput(node, "Closure2"));
  Branch(Operation::kSkipIfZero, {weight1}, [&] { Closure(node, "Closure1", weight1); });
  Branch(Operation::kSkipIfZero, {weight2}, [&] { Closure(node, "Closure2", weight2); });
}

void ShaderCompiler::CompileSharedOutputs(const ShaderInput& closure1, const ShaderInput& closure2) {
  std::set<const ShaderOutput*> outputs1, outputs2;
  CollectOutputs(closure1, outputs1);
  CollectOutputs(closure2, outputs2);
  for (const ShaderOutput* output : outputs1) {
    // Closure outputs have no value to keep in a register. The others are compiled for the current
    // place and box axis only.
    if (output->socket->kind != OutputKind::kClosure && outputs2.contains(output)) Output(*output);
  }
}

bool ShaderCompiler::OnlyScatters(const ShaderNode& node) {
  if (const auto known = only_scatters_.find(&node); known != only_scatters_.end()) return known->second;
  // True leaves the result of the "and" below to the other inputs.
  only_scatters_[&node] = true;  // for a circle of links

  const NodeType* const others[] = {&EmissionNode::node_type(), &BackgroundNode::node_type(),
                                    &TransparentBsdfNode::node_type(), &PrincipledBsdfNode::node_type()};
  // These four do more than scatter, and so does a node with one of them anywhere below its
  // closure inputs. A mix of a diffuse and an emission closure isn't skipped as a whole, but
  // Closure still wraps the diffuse one by itself.
  bool only_scatters = std::ranges::find(others, node.type) == std::end(others);
  for (const ShaderInput& input : node.inputs) {
    if (input.socket->unlinked != SocketDefault::kClosure || !input.link) continue;
    only_scatters = only_scatters && OnlyScatters(*input.link->parent);
  }
  return only_scatters_[&node] = only_scatters;
}

// ---- Branches ----

ShaderCompiler::BranchStart ShaderCompiler::BeginBranch(Operation skip, std::initializer_list<ShaderValue> condition) {
  code_.push_back({static_cast<int>(skip), false});
  for (const ShaderValue& value : condition) code_.push_back(Operand(value));
  // Stands in for the distance, which EndBranch fills in once the length of the steps is known.
  code_.push_back({0, false});
  ++branch_depth_;
  return {code_.size() - 1, step_order_.size(), output_order_.size(), register_count_};
}

void ShaderCompiler::EndBranch(const BranchStart& start) {
  // Counts the words after the distance itself: with the distance at index 10 and 18 words in all,
  // 7 are skipped.
  code_[start.distance].value = static_cast<int>(code_.size() - start.distance - 1);
  // If the branch is skipped, its registers are never written, and later steps reuse them anyway.
  // Nothing after it may rely on these results.
  for (; step_order_.size() > start.step_count; step_order_.pop_back()) steps_.erase(step_order_.back());
  for (; output_order_.size() > start.output_count; output_order_.pop_back()) outputs_.erase(output_order_.back());
  // The highest count stays as it was, since the program needs room for its largest branch.
  register_count_ = start.register_count;
  --branch_depth_;
}

// ---- The program ----

int ShaderCompiler::AddTexture(std::shared_ptr<const Texture> texture) {
  const auto found = std::ranges::find(program_->textures, texture);
  // The index is taken first, because push_back may invalidate the iterator.
  const int index = static_cast<int>(found - program_->textures.begin());
  if (found == program_->textures.end()) program_->textures.push_back(std::move(texture));
  return index;
}

int ShaderCompiler::AddEnvironment(std::shared_ptr<const Texture> texture, const ShaderValue& direction) {
  const std::optional<Transform> to_image = FindTransform(direction);
  // Noted only if the direction is the position itself or one rotation of it. A later image that
  // qualifies replaces an earlier one.
  if (to_image && IsRotation(*to_image)) program_->environment_image = {texture, *to_image};
  return AddTexture(std::move(texture));
}

std::optional<Transform> ShaderCompiler::FindTransform(const ShaderValue& value) const {
  if (value.is_constant()) return std::nullopt;
  // Looks for the step whose result starts at this register. Steps of branches that have ended are
  // forgotten and aren't found.
  const auto made = std::ranges::find(steps_, value.register_index(), [](const auto& step) { return step.second; });
  if (made == steps_.end()) return std::nullopt;

  const Step& step = made->first;
  switch (static_cast<Operation>(step[0].value)) {
    case Operation::kObjectPosition:
      return Transform();
    case Operation::kTransformPoint: {
      // A step has no result register, so its operands start at index 1.
      const auto [position, matrix] = std::pair(step[1], step[2]);
      // The position must come without a transform of its own, as two aren't combined. A missing
      // result also differs from Transform() and ends the search.
      if (!matrix.is_constant || FindTransform(ShaderValue::InRegister(position.value, 3)) != Transform()) {
        return std::nullopt;
      }
      const float* m = &program_->constants[matrix.value];
      return Transform{{m[0], m[1], m[2], m[3]}, {m[4], m[5], m[6], m[7]}, {m[8], m[9], m[10], m[11]}};
    }
    default:
      return std::nullopt;
  }
}

int ShaderCompiler::AddSky(const SkyTextureNode& node) {
  std::shared_ptr<const SkyTexture> sky = resources_.GetSky(node);
  // The sun is read before the sky is moved into the program. Of several skies with a sun disc,
  // the last one sets it.
  if (sky->settings.has_sun_disc) program_->sun = {true, sky->sun_direction(), sky->sun_half_angle()};
  program_->skies.push_back(std::move(sky));
  return static_cast<int>(program_->skies.size()) - 1;
}

int ShaderCompiler::AddIes(std::shared_ptr<const IESFile> file) {
  // Unlike textures, profiles aren't compared with those added before, so each call gets a new
  // index.
  program_->ies_files.push_back(std::move(file));
  return static_cast<int>(program_->ies_files.size()) - 1;
}

bool ShaderCompiler::IsTooLong() const {
  // The sum bounds code, registers and constants together, so both distances and shifted constant
  // indices fit 16 bits. Output and Closure ask as they go, which stops a huge graph early.
  return code_.size() + highest_register_count_ + program_->constants.size() > kLongestProgram;
}

void ShaderCompiler::Finish() {
  program_->register_count = highest_register_count_ + static_cast<int>(program_->constants.size());
  program_->code.reserve(code_.size());
  for (const Word& word : code_) {
    // Constants move behind the registers: with 20 registers, constant 3 becomes register 23. The
    // shift is right only when no more steps follow, as the highest count could still rise.
    program_->code.push_back(
        static_cast<std::uint16_t>(word.is_constant ? word.value + highest_register_count_ : word.value));
  }
}

std::optional<float3> ShaderCompiler::FindConstantEmission(const ShaderGraph& graph, Side side,
                                                           ShaderResources& resources) {
  // Without an AOV name, CompileGraph adds the surface alone.
  ShaderCompiler compiler(ustring(), resources);
  compiler.side_ = side;
  compiler.CompileGraph(graph);
  if (!compiler.is_constant_emission_) return std::nullopt;

  compiler.Finish();
  ShadingPoint point{};
  // The emission was found not to vary, so one made-up point stands for all. It still needs
  // directions of length 1 and the right side.
  point.normal = point.geometric_normal = point.incoming = point.object_normal = point.object_incoming = {0, 0, 1};
  point.back_facing = side == Side::kBack;
  point.ray = kRayToLight;
  point.ray_length = 1;
  ClosureList closures;
  closures.Clear();
  closures.wants_bsdf = false;
  EvaluateShader(*compiler.program_, point, closures);
  // Emission that isn't finite counts as none, and Compile then marks this side as dark.
  return is_finite(closures.emission) ? closures.emission : float3{};
}

}  // namespace ccl
