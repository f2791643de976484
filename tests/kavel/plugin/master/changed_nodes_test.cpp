// A change of one part is told to the nodes that it moves, and to no others.
#include <set>
#include <string>

#include "kavel/plugin/master/changed_nodes.h"
#include "platform/host/controllers/control.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// A reference maker with a single slot that holds one node's controller. Whenever the controller
// reports MESSAGE_CHANGED, the name given to the listener goes into a set that all listeners
// share, so the set ends up naming the nodes that were told, each once however often the message
// comes.
class Listener : public ReferenceMaker {
  public:
    Listener(Control* control, std::string name, std::set<std::string>& told) : name(name), told(told) {
        ReplaceReference(0, control);
    }
    // The reference is dropped here because in the base class's destructor the overrides of
    // GetReference and SetReference would no longer be reached.
    ~Listener() override { DeleteAllRefsFromMe(); }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int) override { return control; }
    void SetReference(int, ReferenceTarget* target) override { control = target; }
    int NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) override {
        if (message == MESSAGE_CHANGED) told.insert(name);
        return REFERENCE_SUCCEEDED;
    }

  private:
    std::string name;
    std::set<std::string>& told;
    ReferenceTarget* control = nullptr;
};

using ChangedNodes = RigTest;

TEST_F(ChangedNodes, AreThoseThatMoveAlong) {
    KavMaster& rig = MakeRig({.upperarmTwists = 2, .thighTwists = 1});
    // Declared before the listeners, which keep a reference to it, so that it is destroyed after
    // them.
    std::set<std::string> told;
    std::vector<std::unique_ptr<Listener>> listeners;
    const std::string root = rig.GetNode(part::Horizontal, 0)->Name();
    for (INode* node : core->Root()->Subtree()) {
        if (!node->Controller()) continue;
        // Every other name is taken to start with the root's name and one separator. If the root's
        // name has 5 characters, the first 6 are skipped, and what remains is a name such as "Left
        // Clavicle".
        const std::string name = node->Name() == root ? "root" : node->Name() + root.size() + 1;
        listeners.push_back(std::make_unique<Listener>(node->Controller(), name, told));
    }
    constexpr int MOVE = PartTransformRecord::MOVE, ROTATE = PartTransformRecord::ROTATE,
                  SCALE = PartTransformRecord::SCALE;
    struct Case {
        int part, link, command;
        float swivel;
        std::set<std::string> told;
    };
    // The sets are compared whole, so a node told needlessly fails as surely as one left out.
    // Turning link 0 of the arm tells the clavicle alone, while moving link 3 tells the upper arm
    // and its twist.
    const Case CASES[] = {
        {part::LeftArm, 1, ROTATE, 0, {"Left Upper Arm", "Left Upper Arm Twist"}},
        {part::LeftArm, 3, MOVE, 0, {"Left Upper Arm", "Left Upper Arm Twist"}},
        {part::LeftArm, 2, ROTATE, 0.5f, {"Left Upper Arm", "Left Upper Arm Twist"}},
        {part::LeftArm, 0, ROTATE, 0, {"Left Clavicle"}},
        {part::RightLeg, 0, ROTATE, 0, {"Right Thigh", "Right Thigh Twist"}},
        {part::RightToes, 3, ROTATE, 0, {"Right Toe1", "Right Thigh", "Right Thigh Twist"}},
        {part::Spine, 2, ROTATE, 0, {"Spine2", "root"}},
        {part::Head, 0, ROTATE, 0, {"Head"}},
        {part::Pelvis, 0, ROTATE, 0, {"Pelvis", "Left Thigh", "Right Thigh"}},
        {part::Pelvis, 0, SCALE, 0, {"Pelvis", "Left Thigh", "Right Thigh", "Footsteps", "root"}},
        {part::Turn, 0, ROTATE, 0, {"root"}},
    };
    for (const Case& change : CASES) {
        PartTransformRecord request;
        request.command = change.command;
        request.rotation.x = change.swivel;
        told.clear();
        NotifyChangedNodes(rig, change.part, change.link, &request, 0);
        EXPECT_EQ(told, change.told) << change.part << " " << change.link << " " << change.command;
    }
    told.clear();
    // The expected set is that of the second row, a MOVE of the same part and link.
    NotifyChangedNodes(rig, part::LeftArm, 3, nullptr, 0);
    EXPECT_EQ(told, CASES[1].told) << "no request counts as a move";
}

}  // namespace
