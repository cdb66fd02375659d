#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "world/systems/ISystem.h"

namespace world {

using SystemId = std::uint32_t;

// Runs the phases of a frame through all systems of a world, each after those that it depends on.
class SystemsRunner : public ISystem {
 public:
  // Both throw std::runtime_error when the id is taken.
  void AddSystem(SystemId id, std::unique_ptr<ISystem> system, const std::vector<SystemId>& dependencies);
  // The system must outlive the runner's last phase.
  void AddReference(SystemId id, const std::vector<SystemId>& dependencies, ISystem& system);

  bool IsSystemRegistered(SystemId id) const;
  ISystem* GetSystem(SystemId id) const;  // null when the id is unknown
  const std::vector<SystemId>& GetDependencies(SystemId id) const;
  std::size_t GetSystemCount() const;

  // Throws std::runtime_error for an unknown or a cyclic dependency.
  void ValidateDependencies() const;
  // The order of the run: always the system that was added first among those whose dependencies have their place.
  // Throws std::runtime_error for a cyclic dependency.
  std::vector<SystemId> TopologicalSort() const;
  bool HasCyclicDependency() const;

  // Initializes the systems that aren't yet; systems may be added and this called again.
  void OnInit(world::World& world) override;
  void PreUpdate(world::World& world) override;
  void OnUpdate(world::World& world) override;
  // In reverse order, as is OnDestroy.
  void PostUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct Entry {
    ISystem* system = nullptr;
    std::unique_ptr<ISystem> owned;
    std::vector<SystemId> dependencies;
    bool initialized = false;
  };

  void Add(SystemId id, Entry entry);

  std::unordered_map<SystemId, Entry> systems_;
  std::vector<SystemId> registration_order_;
  std::vector<SystemId> sorted_order_;
  bool sorted_ = false;
};

}  // namespace world
