// The tree of the track view that belongs to the scene: nodes with controllers as items. It is saved with the
// scene and emptied at a reset. The class id of an entry is its own and need not be that of its controller.
#pragma once

#include <string>
#include <vector>

#include "platform/host/base/ids.h"
#include "platform/host/scene/references.h"

class Control;

class ITrackViewNode : public ReferenceTarget {
  public:
    explicit ITrackViewNode(bool hidden) : hidden(hidden) {}
    ~ITrackViewNode() override;

    void AddNode(ITrackViewNode* node, const char* name, Class_ID id);  // takes the node over
    ITrackViewNode* FindNode(Class_ID id);                              // a child, or null
    int NodeCount() const { return static_cast<int>(nodes.size()); }
    ITrackViewNode* Node(int i);
    void RemoveNode(int i);
    void RemoveNode(Class_ID id);

    static constexpr int AT_END = -1;
    void AddItem(Control* controller, const char* name, Class_ID id, int position = AT_END);
    bool HasItem(Class_ID id) const;
    int ItemCount() const { return static_cast<int>(items.size()); }
    Control* Item(int i) const;
    const char* ItemName(int i) const;
    Class_ID ItemId(int i) const;
    void RemoveItem(int i);

    const char* Name() const { return name.c_str(); }
    Class_ID Id() const { return id; }
    bool Hidden() const { return hidden; }

    ReferenceTarget* Reference(int i) { return nullptr; }  // only scenes of old versions have one

    // Removes all items through their `DeleteThis`, then all nodes.
    void Clear();

    // Items first, then nodes.
    void GetClassName(CStr& out) override { out = "TrackViewNode"; }
    int NumRefs() override { return ItemCount() + NodeCount(); }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;

  private:
    struct ItemEntry {
        Control* controller = nullptr;
        std::string name;
        Class_ID id;
    };

    std::string name;
    Class_ID id;
    bool hidden;
    std::vector<ItemEntry> items;
    std::vector<ITrackViewNode*> nodes;
};

ITrackViewNode* CreateITrackViewNode(bool hidden = false);
