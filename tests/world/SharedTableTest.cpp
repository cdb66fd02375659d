/*
 * Checks that a copied SharedTable goes its own way and that VisitChanges lists the entries in
 * which two tables differ, in either direction. GetContent turns a table into a sorted map, so the
 * expectations don't depend on the order of GetEntries.
 */
#include "world/rendering/SharedTable.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

namespace world {
namespace {

using util::UUID;

// The second one shares its part of the table with the first.
constexpr UUID kA{1}, kNeighbour{1 + 1024}, kB{2}, kC{3};

std::map<UUID, int> GetContent(const SharedTable<int>& table) {
  std::map<UUID, int> content;
  for (const auto& [id, value] : table.GetEntries()) content.emplace(id, value);
  // The map drops repeated ids, so equal sizes also show that no id was listed twice.
  EXPECT_EQ(content.size(), table.GetSize());
  return content;
}

TEST(SharedTable, CopiesAreIndependentAndKnowWhatTheyDifferIn) {
  SharedTable<int> before;
  for (const UUID id : {kA, kNeighbour, kB}) before.Set(id, 1);
  SharedTable<int> after = before;
  after.Set(kA, 2);
  // Sets the value that is there already, which must not count as a change.
  after.Set(kB, 1);
  after.Set(kC, 3);
  EXPECT_EQ(GetContent(before), (std::map<UUID, int>{{kA, 1}, {kNeighbour, 1}, {kB, 1}}));
  EXPECT_EQ(GetContent(after), (std::map<UUID, int>{{kA, 2}, {kNeighbour, 1}, {kB, 1}, {kC, 3}}));

  const auto get_changes = [](const SharedTable<int>& from, const SharedTable<int>& to) {
    std::map<UUID, int> changes;
    // A null value means that the id is gone in the newer table; it is noted as 0, which no entry
    // here uses.
    to.VisitChanges(from, [&](UUID id, const int* value) { changes.emplace(id, value ? *value : 0); });
    return changes;
  };
  EXPECT_EQ(get_changes(before, after), (std::map<UUID, int>{{kA, 2}, {kC, 3}}));
  EXPECT_EQ(get_changes(after, before), (std::map<UUID, int>{{kA, 1}, {kC, 0}}));
}

}  // namespace
}  // namespace world
