// The tree of nodes, its names, and what the core interface offers of it.

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/link_record.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"

namespace {

// A name taken apart: "Box012" is the stem "Box" and the number 12.
struct NumberedName {
    std::string stem;
    int number = 0;

    explicit NumberedName(const std::string& name) {
        size_t digits = name.size();
        while (digits > 0 && std::isdigit(static_cast<unsigned char>(name[digits - 1]))) --digits;
        stem = name.substr(0, digits);
        if (name.size() - digits <= 8) number = std::atoi(name.c_str() + digits);
    }
};

// The names of all nodes in the scene, so that looking one up walks no tree.
struct NameIndex {
    std::unordered_map<std::string, std::vector<INode*>> nodes;
    std::unordered_map<std::string, int> firstFree;  // by stem; smaller numbers are all taken

    void Add(INode* node) { nodes[node->Name()].push_back(node); }

    void Remove(INode* node) {
        auto found = nodes.find(node->Name());
        if (found == nodes.end()) return;
        std::erase(found->second, node);
        if (!found->second.empty()) return;
        nodes.erase(found);
        NumberedName name(node->Name());
        auto hint = firstFree.find(name.stem);
        if (hint != firstFree.end() && name.number > 0) hint->second = std::min(hint->second, name.number);
    }
};

NameIndex& Names() {
    static auto* names = new NameIndex;
    return *names;
}

// All nodes in their order, until a link changes. To walk the tree takes long in a scene of many rigs.
std::vector<INode*>& KnownNodes() {
    static auto* nodes = new std::vector<INode*>;
    return *nodes;
}

// Whether a comes before b in a depth-first walk.
bool ComesFirst(const INode* a, const INode* b) {
    auto depth = [](const INode* node) {
        int levels = 0;
        while ((node = node->Parent())) ++levels;
        return levels;
    };
    int levelsA = depth(a), levelsB = depth(b);
    const INode *upA = a, *upB = b;
    for (; levelsA > levelsB; --levelsA) upA = upA->Parent();
    for (; levelsB > levelsA; --levelsB) upB = upB->Parent();
    if (upA == upB) return upA == a;
    while (upA->Parent() != upB->Parent()) {
        upA = upA->Parent();
        upB = upB->Parent();
    }
    const INode* shared = upA->Parent();
    for (int i = 0; i < shared->ChildCount(); ++i) {
        if (shared->Child(i) == upA) return true;
        if (shared->Child(i) == upB) return false;
    }
    return false;
}

uint32_t NextWireColour() {
    constexpr uint32_t colours[] = {0xD08030, 0x30A0E0, 0x50B050, 0x5060E0,
                                    0xB060B0, 0x90B020, 0x4090A0, 0xC0A060};
    static unsigned next = 0;
    return colours[next++ % std::size(colours)];
}

}  // namespace

INode* SceneTree::Root() {
    static INode* root = [] {
        auto* node = new INode;
        node->name = "Scene Root";
        return node;
    }();
    return root;
}

std::vector<INode*> SceneTree::Nodes() {
    std::vector<INode*>& nodes = KnownNodes();
    if (nodes.empty()) {
        nodes = Root()->Subtree();
        nodes.erase(nodes.begin());
    }
    return nodes;
}

INode* SceneTree::Find(const char* name) {
    if (!name) return nullptr;
    auto found = Names().nodes.find(name);
    if (found == Names().nodes.end()) return nullptr;
    return *std::min_element(found->second.begin(), found->second.end(), ComesFirst);
}

std::string SceneTree::UniqueName(const char* stem) {
    std::string text = stem ? stem : "";
    int& number = Names().firstFree.try_emplace(text, 1).first->second;
    for (;; ++number) {
        char digits[16];
        std::snprintf(digits, sizeof digits, "%02d", number);
        std::string name = text + digits;
        if (!Names().nodes.contains(name)) return name;
    }
}

int SceneTree::PlaceOf(const INode* node) {
    const auto& siblings = node->parent->children;
    // From the end: what came last is asked for most.
    auto found = std::find(siblings.rbegin(), siblings.rend(), node);
    return static_cast<int>(siblings.rend() - found) - 1;
}

void SceneTree::Link(INode* node, INode* parent, int place) {
    if (node->parent) {
        auto& siblings = node->parent->children;
        siblings.erase(siblings.begin() + PlaceOf(node));
        if (!parent) Names().Remove(node);
    } else if (parent) {
        Names().Add(node);
    }
    KnownNodes().clear();
    node->Invalidate();
    node->parent = parent;
    if (!parent) return;
    node->MarkKept();
    auto& siblings = parent->children;
    if (place < 0 || place > static_cast<int>(siblings.size())) place = static_cast<int>(siblings.size());
    siblings.insert(siblings.begin() + place, node);
}

void SceneTree::Clear() {
    // From the last leaf upward. Whoever hears of a deletion may delete further nodes.
    std::vector<WeakReference> nodes;
    for (INode* node : Nodes()) nodes.emplace_back(node);
    for (auto next = nodes.rbegin(); next != nodes.rend(); ++next) {
        auto* node = static_cast<INode*>(next->Get());
        if (node && node->parent) node->Delete(0, false);
    }
}

void INode::Rename(const std::string& text) {
    if (parent) Names().Remove(this);
    name = text;
    if (parent) Names().Add(this);
}

void SceneTree::Add(INode* node, INode* parent) {
    node->HangUp(parent);
    if (theHold.Holding()) theHold.Put(new LinkRecord(node, nullptr, -1));
}

INode* SceneTree::NewNode(Object* object) {
    auto* node = new INode;
    {
        // The node comes and goes as a whole, with its controller at rest.
        SuspendedHold noRecords;
        AnimateScope noKeys(false);
        node->SetNodeObject(object);
        node->SetController(CreateTransformControl());
        CStr stem;
        PluginCall call;
        object->DefaultNodeName(stem);
        node->name = UniqueName(stem.Data());
        node->settings.wireColour = NextWireColour();
    }
    Add(node);
    return node;
}

std::vector<INode*> SceneTree::Clone(const std::vector<INode*>& given) {
    // The nodes asked for first, then the rest of the systems that they belong to.
    std::vector<INode*> originals;
    std::unordered_set<INode*> known;
    auto add = [&](INode* node) {
        if (node && node->parent && known.insert(node).second) originals.push_back(node);
    };
    for (INode* node : given) add(node);
    for (size_t i = 0, count = originals.size(); i < count; ++i) {
        if (!originals[i]->controller) continue;
        Tab<INode*> system;
        PluginCall call;
        originals[i]->controller->CollectSystemNodes(system, 0);
        for (INode* node : system) add(node);
    }
    if (originals.empty()) return {};

    BroadcastNotification(NOTIFY_BEFORE_CLONE);
    DefaultRemapDir remap;
    std::vector<INode*> clones;
    {
        SuspendedHold noRecords;  // each copy comes and goes as a whole
        PluginCall call;
        // All nodes first: the controllers of a system name them.
        for (INode* original : originals) clones.push_back(original->CloneAlone(remap));
        for (size_t i = 0; i < originals.size(); ++i) clones[i]->CloneReferences(originals[i], remap);
    }
    for (INode* original : Nodes()) {  // parents come before their children
        if (!known.contains(original)) continue;
        auto* clone = static_cast<INode*>(remap.FindClone(original));
        auto* parent = static_cast<INode*>(remap.FindClone(original->parent));
        clone->name = UniqueName(NumberedName(clone->name).stem.c_str());
        Add(clone, parent ? parent : original->parent);
    }
    return clones;
}

void SceneTree::SetUpClones(const std::vector<INode*>& clones) {
    if (clones.empty()) return;
    for (INode* clone : clones) {
        if (!clone->controller) continue;
        PluginCall call;
        clone->controller->SetupCallback();
    }
    BroadcastNotification(NOTIFY_AFTER_CLONE);
}

// Members of the core interface

INode* Interface::Root() {
    return SceneTree::Root();
}
INode* Interface::FindNode(const char* name) {
    return SceneTree::Find(name);
}
INode* Interface::NewNode(Object* object) {
    return object ? SceneTree::NewNode(object) : nullptr;
}

INodeTab Interface::CloneNodes(const INodeTab& nodes) {
    std::vector<INode*> clones = SceneTree::Clone(std::vector<INode*>(nodes.begin(), nodes.end()));
    SceneTree::SetUpClones(clones);
    INodeTab result;
    result.Append(static_cast<int>(clones.size()), clones.data());
    return result;
}
