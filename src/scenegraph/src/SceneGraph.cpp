/*
 * Owns the nodes of a graph by id and keeps two indexes of plain pointers beside them, one by name
 * and one by user data. Every change to a node's name, user data or lifetime has to pass through
 * here, so that the indexes never hold a stale key or a dead node. Events go out through
 * NotifyObservers, which wraps each one in a start and an end call unless StartChange has already
 * opened a bracket.
 */
#include "scenegraph/SceneGraph.h"

#include <utility>

#include "logging/Check.h"
#include "scenegraph/SceneGraphError.h"

namespace scenegraph {

namespace {

// Hands out a copy of the set, so a caller may rename or destroy the nodes it walks over. An
// unknown key gives an empty set.
template <class Key>
SceneGraph::NodeSet FindAll(const std::unordered_map<Key, SceneGraph::NodeSet>& index, const Key& key) {
  const auto found = index.find(key);
  return found == index.end() ? SceneGraph::NodeSet() : found->second;
}

// No set of an index is empty.
template <class Key>
Node* FindAny(const std::unordered_map<Key, SceneGraph::NodeSet>& index, const Key& key) {
  const auto found = index.find(key);
  // Taking the first element unchecked relies on the removal code erasing a set as soon as it runs
  // empty.
  return found == index.end() ? nullptr : *found->second.begin();
}

}  // namespace

SceneGraph::~SceneGraph() {
  // Goes first so that whatever the dying nodes report reaches no observer. Clear() does it the
  // other way round and keeps them until the nodes are gone.
  observers_.clear();
  DestroyAllNodes();
  // DestroyAllNodes tends only the name index, so this holds only if each node with user data has
  // left through RemoveUserData while dying.
  CHECK(user_data_to_nodes_.empty(), "User data index should be empty.");
}

void SceneGraph::Clear() {
  // Ids are handed out from 1 again, so one kept from before may come to mean another node.
  next_id_ = 1;
  // Forgets an open bracket: its EndChange() must not follow, as it would throw.
  change_depth_ = 0;
  DestroyAllNodes();
  observers_.clear();
}

// A node calls the graph and its observers while it dies, so each leaves the indexes first.
void SceneGraph::DestroyAllNodes() {
  while (!nodes_.empty()) {
    // The handle takes the node out of the map but keeps it alive to the end of the loop body.
    // Taking the first entry anew each round means that no iterator has to survive a node's death.
    const auto dying = nodes_.extract(nodes_.begin());
    RemoveFromNameIndex(*dying.mapped(), dying.mapped()->GetName());
  }
}

Node* SceneGraph::MakeNode(NodeTypeId type, const std::string& name) {
  // The id is used up even if the factory makes no node, so ids may have gaps.
  return MakeNodeInternal(type, next_id_++, name);
}

Node* SceneGraph::MakeNodeInternal(NodeTypeId type, std::uint32_t id, const std::string& name) {
  CHECK(!nodes_.contains(id), "");
  std::unique_ptr<Node> owner = node_factory_->CreateNode(*this, id, type, name);
  Node* const node = owner.get();
  if (!node) return nullptr;

  // Both the map and the name index know the node before observers hear of it, so they can look it
  // up at once.
  nodes_.emplace(id, std::move(owner));
  name_to_nodes_[name].insert(node);
  NotifyObservers([&](ISceneGraphObserver& observer) { observer.OnNodeCreated(*node); });
  return node;
}

void SceneGraph::DestroyNode(Node& node) {
  const std::uint32_t id = node.GetId();
  // Ids are unique only within a graph. Comparing the parent keeps a foreign node from deleting
  // the one that has the same id here.
  const auto found = &node.GetParent() == this ? nodes_.find(id) : nodes_.end();
  CHECK(found != nodes_.end(), "");

  node.DisconnectAll();
  node.DisconnectFromAllOutputNodes();
  // Observers get a node that has lost its connections but can still be found by id and name. The
  // erase below deletes it, and the caller's reference with it.
  NotifyObservers([&](ISceneGraphObserver& observer) { observer.OnNodeDestroyed(node); });
  RemoveFromNameIndex(node, node.GetName());
  nodes_.erase(id);
}

void SceneGraph::DestroyNodeTree(Node& root, NodeSet* destroyed) {
  NodeSet unshared;
  root.WalkNodeTree([&](Node& node) {
    // The counts are read before anything is destroyed. If A uses B and C, which both use D, then
    // D counts 2 and stays, along with its inputs. The same test spares a root that several nodes
    // use.
    const bool is_collected = node.GetOutputNodeCount() <= 1 && unshared.insert(&node).second;
    return is_collected ? Node::WalkBehavior::kContinue : Node::WalkBehavior::kSkipInputs;
  });
  // Adds to what the caller's set already holds. The pointers are dead on return and serve only
  // for comparison.
  if (destroyed) destroyed->insert(unshared.begin(), unshared.end());
  for (Node* node : unshared) DestroyNode(*node);
}

Node* SceneGraph::GetNodeById(std::uint32_t id) { return const_cast<Node*>(std::as_const(*this).GetNodeById(id)); }

const Node* SceneGraph::GetNodeById(std::uint32_t id) const {
  const auto found = nodes_.find(id);
  return found == nodes_.end() ? nullptr : found->second.get();
}

void SceneGraph::Apply(const std::function<void(Node&)>& function) {
  // Walks the owning map itself, so the function must not create or destroy nodes.
  for (const auto& [id, node] : nodes_) function(*node);
}

void SceneGraph::ApplyConst(const std::function<void(const Node&)>& function) const {
  for (const auto& [id, node] : nodes_) function(*node);
}

void SceneGraph::GetRootNodes(std::vector<const Node*>& roots) const {
  for (const auto& [id, node] : nodes_) {
    if (node->GetOutputNodeCount() == 0) roots.push_back(node.get());
  }
}

SceneGraph::NodeSet SceneGraph::FindNodesByTypeId(NodeTypeId type) const {
  NodeSet found;
  for (const auto& [id, node] : nodes_) {
    if (node->GetTypeId() == type) found.insert(node.get());
  }
  return found;
}

SceneGraph::NodeSet SceneGraph::FindNodesByOutputTypeId(InputTypeId type) const {
  NodeSet found;
  for (const auto& [id, node] : nodes_) {
    if (node->GetOutputTypeId() == type) found.insert(node.get());
  }
  return found;
}

SceneGraph::NodeSet SceneGraph::FindNodesByName(const std::string& name) const { return FindAll(name_to_nodes_, name); }
Node* SceneGraph::FindAnyNodeByName(const std::string& name) const { return FindAny(name_to_nodes_, name); }
SceneGraph::NodeSet SceneGraph::FindNodesByUserData(void* data) const { return FindAll(user_data_to_nodes_, data); }
Node* SceneGraph::FindAnyNodeByUserData(void* data) const { return FindAny(user_data_to_nodes_, data); }

// Takes the name apart from the node, because after a renaming the node no longer knows the key it
// is filed under.
void SceneGraph::RemoveFromNameIndex(Node& node, const std::string& name) {
  const auto found_in_name_index = name_to_nodes_.find(name);
  CHECK(found_in_name_index != name_to_nodes_.end(), "");
  found_in_name_index->second.erase(&node);
  if (found_in_name_index->second.empty()) name_to_nodes_.erase(found_in_name_index);
}

void SceneGraph::AddUserData(Node& node) {
  CHECK(node.HasUserData(), "");
  // The node's present pointer is the key, so this has to follow setting it, and RemoveUserData
  // has to come before it changes.
  user_data_to_nodes_[node.GetUserData()].insert(&node);
}

void SceneGraph::RemoveUserData(Node& node) {
  CHECK(node.HasUserData(), "");
  const auto found = user_data_to_nodes_.find(node.GetUserData());
  CHECK(found != user_data_to_nodes_.end(), "");
  found->second.erase(&node);
  if (found->second.empty()) user_data_to_nodes_.erase(found);
}

void SceneGraph::OnNameChanged(Node& node, const std::string& old_name) {
  RemoveFromNameIndex(node, old_name);
  name_to_nodes_[node.GetName()].insert(&node);
  NotifyObservers([&](ISceneGraphObserver& observer) { observer.OnNodeNameChanged(node); });
}

void SceneGraph::OnParamChanged(Node& node, ParamId id) {
  NotifyObservers([&](ISceneGraphObserver& observer) { observer.OnNodeParamChanged(node, id); });
}

void SceneGraph::OnConnect(const ISceneGraphObserver::ConnectionEvent& event) {
  NotifyObservers([&](ISceneGraphObserver& observer) { observer.OnNodeConnected(event); });
}

void SceneGraph::OnDisconnect(const ISceneGraphObserver::ConnectionEvent& event) {
  NotifyObservers([&](ISceneGraphObserver& observer) { observer.OnNodeDisconnected(event); });
}

void SceneGraph::StartChange() {
  // Brackets nest and only the outermost counts: for two starts and two ends, observers hear one
  // start (0 to 1) and one end (1 to 0).
  if (++change_depth_ == 1) ForEachObserver(&ISceneGraphObserver::OnStartChange);
}

void SceneGraph::EndChange() {
  if (change_depth_ == 0) throw SceneGraphError("EndChange() without StartChange() for scene graph.");
  if (--change_depth_ == 0) ForEachObserver(&ISceneGraphObserver::OnEndChange);
}

void SceneGraph::NotifyObservers(const std::function<void(ISceneGraphObserver&)>& notify) {
  // The depth is asked for each of them, since an observer may open a bracket itself.
  ForEachObserver([this](ISceneGraphObserver& observer) {
    if (change_depth_ == 0) observer.OnStartChange();
  });
  // All observers have been told of the start before the first one gets the event, and all get the
  // event before the first end.
  ForEachObserver(notify);
  ForEachObserver([this](ISceneGraphObserver& observer) {
    if (change_depth_ == 0) observer.OnEndChange();
  });
}

// Observers may add and remove observers meanwhile.
void SceneGraph::ForEachObserver(const std::function<void(ISceneGraphObserver&)>& notify) {
  // The copy keeps the loop valid when the set changes. The lookup below skips observers removed
  // meanwhile, and those added wait for the next pass.
  const std::vector<ISceneGraphObserver*> registered(observers_.begin(), observers_.end());
  for (ISceneGraphObserver* observer : registered) {
    if (observers_.contains(observer)) notify(*observer);
  }
}

}  // namespace scenegraph
