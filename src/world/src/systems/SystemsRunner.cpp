/*
 * Holds systems by id and drives their lifecycle in dependency order. Adding a system marks the
 * order as stale; OnInit then validates, sorts and initialises, and the update calls follow the
 * order it left behind. PreUpdate and OnUpdate run forwards, PostUpdate and OnDestroy backwards,
 * so that dependents go before what they depend on. A system added after OnInit takes no part
 * until OnInit runs again.
 */
#include "world/systems/SystemsRunner.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>
#include <stdexcept>
#include <unordered_set>
#include <utility>

namespace world {

void SystemsRunner::AddSystem(SystemId id, std::unique_ptr<ISystem> system, const std::vector<SystemId>& dependencies) {
  // Taken first, because the move below empties `system`.
  ISystem* const pointer = system.get();
  Add(id, {.system = pointer, .owned = std::move(system), .dependencies = dependencies});
}

// The runner does not own this system, which must stay alive for as long as the runner may call
// it.
void SystemsRunner::AddReference(SystemId id, const std::vector<SystemId>& dependencies, ISystem& system) {
  Add(id, {.system = &system, .owned = nullptr, .dependencies = dependencies});
}

void SystemsRunner::Add(SystemId id, Entry entry) {
  // Checked before anything is stored, so a duplicate id leaves the runner as it was.
  if (IsSystemRegistered(id)) throw std::runtime_error(fmt::format("System with id {} already exists", id));

  systems_.emplace(id, std::move(entry));
  // The sort walks this list, which settles the order between systems that don't depend on each
  // other.
  registration_order_.push_back(id);
  sorted_ = false;
}

bool SystemsRunner::IsSystemRegistered(SystemId id) const { return systems_.contains(id); }

ISystem* SystemsRunner::GetSystem(SystemId id) const {
  const auto found = systems_.find(id);
  return found == systems_.end() ? nullptr : found->second.system;
}

const std::vector<SystemId>& SystemsRunner::GetDependencies(SystemId id) const { return systems_.at(id).dependencies; }

std::size_t SystemsRunner::GetSystemCount() const { return systems_.size(); }

// Dependencies may be added after the systems that need them, as they are looked up only here.
// Unknown ones are reported first, since the sort could not tell them from a cycle.
void SystemsRunner::ValidateDependencies() const {
  for (const SystemId id : registration_order_) {
    for (const SystemId dependency : GetDependencies(id)) {
      if (IsSystemRegistered(dependency)) continue;
      throw std::runtime_error(fmt::format("System {} depends on unknown system {}", id, dependency));
    }
  }
  if (HasCyclicDependency()) throw std::runtime_error("Cyclic dependencies detected in system graph");
}

// If A, which needs C, is added first, then B and C, the passes place B, then C, then A.
std::vector<SystemId> SystemsRunner::TopologicalSort() const {
  std::vector<SystemId> order;
  std::unordered_set<SystemId> placed;
  const auto is_placed = [&](SystemId id) { return placed.contains(id); };
  const auto is_next = [&](SystemId id) {
    return !is_placed(id) && std::ranges::all_of(GetDependencies(id), is_placed);
  };

  while (order.size() < registration_order_.size()) {
    // From the start each time, so that a system runs as soon as what it waits for has its place.
    const auto next = std::ranges::find_if(registration_order_, is_next);
    // Systems remain but none can run, so at least one dependency can't be met. The one named is
    // the first without a place; it may merely wait for a cycle rather than be part of it.
    if (next == registration_order_.end()) {
      const SystemId stuck = *std::ranges::find_if_not(registration_order_, is_placed);
      throw std::runtime_error(fmt::format("Cyclic dependency detected involving system {}", stuck));
    }
    order.push_back(*next);
    placed.insert(*next);
  }
  return order;
}

// Sorts just to see whether it throws, so an unknown dependency also gives true.
bool SystemsRunner::HasCyclicDependency() const {
  try {
    TopologicalSort();
    return false;
  } catch (const std::runtime_error&) {
    return true;
  }
}

void SystemsRunner::OnInit(World& world) {
  if (!sorted_) {
    ValidateDependencies();
    sorted_order_ = TopologicalSort();
    sorted_ = true;
  }

  for (const SystemId id : sorted_order_) {
    Entry& entry = systems_.at(id);
    // Lets OnInit be called again after systems were added, without starting the earlier ones
    // twice.
    if (entry.initialized) continue;
    entry.system->OnInit(world);
    // Set after the call: a system whose OnInit throws counts as not initialised, and OnDestroy
    // passes over it.
    entry.initialized = true;
  }
}

void SystemsRunner::PreUpdate(World& world) {
  for (const SystemId id : sorted_order_) GetSystem(id)->PreUpdate(world);
}

void SystemsRunner::OnUpdate(World& world) {
  for (const SystemId id : sorted_order_) GetSystem(id)->OnUpdate(world);
}

void SystemsRunner::PostUpdate(World& world) {
  for (const SystemId id : sorted_order_ | std::views::reverse) GetSystem(id)->PostUpdate(world);
}

void SystemsRunner::OnDestroy(World& world) {
  for (const SystemId id : sorted_order_ | std::views::reverse) {
    Entry& entry = systems_.at(id);
    if (!entry.initialized) continue;
    entry.system->OnDestroy(world);
    // A second OnDestroy then skips this system, and a later OnInit starts it again.
    entry.initialized = false;
  }
}

}  // namespace world
