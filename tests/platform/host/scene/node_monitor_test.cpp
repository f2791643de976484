/*
 * Checks that a node monitor tells its owner when the watched node is set, deleted, brought back
 * by undo or loaded with a scene. The references form a chain: the node holds its controller, the
 * controller holds the master, and the master holds the monitor that watches the node again.
 * Messages of the monitor end up in the master's NotifyRefChanged, which records them in a global
 * list for the tests to compare.
 */
#include "platform/host/scene/node_monitor.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <filesystem>
#include <utility>
#include <vector>

#include "platform/host/controllers/control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"

namespace {

// A small rig: a master that watches its node through a monitor, and the node's controller, which refers to
// the master.
std::vector<std::pair<int, INode*>> seen;  // messages of the monitor, and what it watched then

class RigMaster : public ReferenceTarget {
  public:
    // Done here and not left to a base class, because by then calls to SetReference would no
    // longer reach this class.
    ~RigMaster() override { DeleteAllRefsFromMe(); }
    unsigned SuperClassID() override { return SUPER_CLASS_SYSTEM; }
    Class_ID ClassID() override { return Class_ID(0x7E57, 1); }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override { return i == 0 ? monitor : nullptr; }
    // A null or a target of another type leaves monitor null.
    void SetReference(int i, ReferenceTarget* target) override {
        monitor = dynamic_cast<NodeMonitor*>(target);
    }
    // Records the message before it lets go of the monitor, since it still needs the pointer for
    // Watched(). On deletion it drops its reference while the hold is open, and undo is expected
    // to put it back.
    int NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) override {
        if (target != monitor) return REFERENCE_SUCCEEDED;
        seen.emplace_back(message, monitor->Watched());
        if (message == MESSAGE_MONITOR_NODE_DELETED) DeleteReference(0);
        return REFERENCE_STOP;
    }
    NodeMonitor* monitor = nullptr;
};

class RigControl : public Control {
  public:
    ~RigControl() override { DeleteAllRefsFromMe(); }
    unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
    Class_ID ClassID() override { return Class_ID(0x7E57, 2); }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override { return i == 0 ? master : nullptr; }
    void SetReference(int i, ReferenceTarget* target) override { master = dynamic_cast<RigMaster*>(target); }
    RigMaster* master = nullptr;
};

// The ids must equal those that ClassID() gives above, so that a saved scene finds the right class
// again when it is opened.
HostClassDesc masterClass("TestMaster", SUPER_CLASS_SYSTEM, Class_ID(0x7E57, 1),
                          []() -> ReferenceTarget* { return new RigMaster; });
HostClassDesc controlClass("TestControl", SUPER_CLASS_TRANSFORM, Class_ID(0x7E57, 2),
                           []() -> ReferenceTarget* { return new RigControl; });

class NodeMonitors : public testing::Test {
  protected:
    // Builds the chain from the node down to the monitor. The list is cleared just before Watch,
    // so that a test starts with the one message Watch causes.
    NodeMonitors() {
        node = core->NewNode(new DummyObject);
        node->SetName("watched");
        auto* master = new RigMaster;
        master->ReplaceReference(0, new NodeMonitor);
        auto* control = new RigControl;
        control->ReplaceReference(0, master);
        node->SetController(control);
        seen.clear();
        master->monitor->Watch(node);
    }
    // The scene belongs to the shared core interface, so it has to be emptied for the next test.
    ~NodeMonitors() override { core->ResetScene(); }

    // Goes through the node each time, because opening a scene makes new objects and an older
    // pointer would be stale.
    RigMaster* Master() { return static_cast<RigControl*>(node->Controller())->master; }

    Interface* core = GetCOREInterface();
    INode* node;
};

using Seen = std::vector<std::pair<int, INode*>>;

TEST_F(NodeMonitors, TellsOfDeletionAndUndo) {
    EXPECT_EQ(seen, (Seen{{MESSAGE_MONITOR_NODE_SET, node}}));
    // An ordinary change of the node must not reach the master, so the list keeps its single
    // entry.
    node->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    EXPECT_EQ(seen.size(), 1u) << "nothing else passes the monitor";

    seen.clear();
    theHold.Begin();
    node->Delete(0, true);
    theHold.Accept("delete");
    // The monitor has already let go of the node when it tells of the deletion, hence the null.
    EXPECT_EQ(seen, (Seen{{MESSAGE_MONITOR_NODE_DELETED, nullptr}}));
    EXPECT_EQ(Master()->monitor, nullptr);

    seen.clear();
    theHold.Undo();
    ASSERT_NE(Master()->monitor, nullptr);
    EXPECT_EQ(Master()->monitor->Watched(), node);
    EXPECT_EQ(seen, (Seen{{MESSAGE_MONITOR_NODE_SET, node}}));
}

TEST_F(NodeMonitors, ComesBackWithTheScene) {
    // The process id keeps test runs at the same time from using one file.
    auto path =
        std::filesystem::temp_directory_path() / ("node_monitor_" + std::to_string(getpid()) + ".scene");
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    core->ResetScene();
    seen.clear();
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    std::filesystem::remove(path);
    // The reset has destroyed the old node, so the pointer is fetched again by name before
    // Master() uses it.
    node = core->FindNode("watched");
    ASSERT_NE(node, nullptr);
    EXPECT_EQ(Master()->monitor->Watched(), node);
    EXPECT_EQ(seen, (Seen{{MESSAGE_MONITOR_NODE_SET, node}}));
}

}  // namespace
