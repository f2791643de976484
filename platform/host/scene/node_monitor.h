// Tells its owner what happens to one node, without keeping the node and without closing a loop of
// references: the owner may be the rig that drives the node.
#pragma once

#include "platform/host/scene/references.h"

// Sent to the monitor's dependents.
enum : int {
    MESSAGE_MONITOR_NODE_SET = 0x3071552C,  // by Watch, by undo, or once a scene is loaded
    MESSAGE_MONITOR_NODE_DELETED = 0x18F91903,
};

class NodeMonitor : public ReferenceTarget {
  public:
    static constexpr Class_ID CLASS_ID{0x18F81903, 0x19033FD2};
    static constexpr Interface_ID INTERFACE_ID{0x18F81903, 0x19033FD2};

    NodeMonitor() : watcher_(this) {}
    ~NodeMonitor() override;

    void Watch(INode* node);
    INode* Watched();  // null when gone
    // The node that was watched last. It may be gone: only to be compared.
    INode* LastWatched() const { return last_; }

    Class_ID ClassID() override { return CLASS_ID; }
    void GetClassName(CStr& name) override { name = "NodeMonitor"; }
    void* GetInterface(Interface_ID id) override;
    using Animatable::GetInterface;

    // The node's id is all that is stored. Loading patches the pointer; the monitor registers with its node
    // and reports it when all objects are in.
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;
    void ReportAfterLoad();

  private:
    class Watcher : public TargetWatcher {
      public:
        explicit Watcher(NodeMonitor* owner) : owner_(owner) {}

      protected:
        void TargetSet() override;
        void TargetDeleted() override;

      private:
        NodeMonitor* owner_;
    };

    Watcher watcher_;
    INode* loaded_ = nullptr;  // patched by the loader, until the monitor reports
    INode* last_ = nullptr;
};
