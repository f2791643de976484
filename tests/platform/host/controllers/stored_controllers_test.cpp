/*
 * Gives a node a position list with two kinds of entry, Euler angles and a scale, all animated,
 * and notes its world matrices at several times. The node is then cloned, and both go through a
 * scene file. After loading, original and copy must give the noted matrices again, and the list
 * must remember its active entry.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <vector>

#include "platform/host/base/matrix3.h"
#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"

namespace {

// Every kind of host controller on one moving node, through a scene file and through a copy of the node.
TEST(StoredControllers, MoveTheNodeAsBefore) {
    Interface* core = GetCOREInterface();
    INode* node = core->NewNode(new DummyObject);
    node->SetName("mover");
    Control* transform = node->Controller();
    Control* positions = CreatePositionList();
    positions->AssignController(CreateInterpPosition(), positions->NumSubs() - 1);
    positions->AssignController(CreatePositionXYZ(), positions->NumSubs() - 1);
    auto* list = static_cast<IListControl*>(positions->GetInterface(IListControl::INTERFACE_ID));
    Control* euler = CreateEulerXYZ();
    static_cast<IEulerControl*>(euler->GetInterface(INTERFACE_EULER))->SetEulerOrder(3);
    ASSERT_TRUE(transform->SetPositionPart(positions) && transform->SetRotationPart(euler));
    {
        AnimateScope on(true);
        for (int t : {0, 1600}) {
            for (int entry : {0, 1}) {
                // Move edits the active entry, so each entry gets its own keys at both times. The
                // loop ends with entry 1 active, which the check after loading expects.
                list->SetActive(entry);
                node->Move(t, Matrix3(), Point3(float(t), 5, float(entry)));
            }
            node->Scale(t, Matrix3(), Point3(1, 2, 1 + t / 1600.0f));
            Quat turn = QFromAngAxis(0.5f + t / 1600.0f, Normalize(Point3(1, 2, 3)));
            euler->SetValue(t, &turn, 1, METHOD_ABSOLUTE);
        }
    }
    // These lie before the first key, on both keys, between them and after the last, so behaviour
    // outside the keys is compared too.
    const std::vector<int> times = {-100, 0, 700, 1600, 5000};
    std::vector<Matrix3> places;
    for (int t : times) places.push_back(node->WorldMatrix(t));
    // A node that stood still would pass all the comparisons below, so make sure that it moves.
    EXPECT_FALSE(places[0].Equals(places[2], 0.1f));

    INodeTab nodes;
    nodes.Append(1, &node);
    INodeTab copies = core->CloneNodes(nodes);
    ASSERT_EQ(copies.Count(), 1);
    std::string copyName = copies[0]->Name();

    // The process id keeps test runs at the same time from sharing a file.
    auto path =
        std::filesystem::temp_directory_path() / ("controllers_" + std::to_string(getpid()) + ".scene");
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    // With the scene emptied first, the nodes found below can only come from the file.
    core->ResetScene();
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    std::filesystem::remove(path);
    for (const std::string& name : {std::string("mover"), copyName}) {
        INode* loaded = core->FindNode(name.c_str());
        ASSERT_NE(loaded, nullptr) << name;
        for (size_t i = 0; i < times.size(); ++i) {
            EXPECT_TRUE(loaded->WorldMatrix(times[i]).Equals(places[i], 1e-4f)) << name << " at " << times[i];
        }
        Control* loadedList = loaded->Controller()->PositionPart();
        EXPECT_EQ(static_cast<IListControl*>(loadedList->GetInterface(IListControl::INTERFACE_ID))->Active(),
                  1);
    }
    core->ResetScene();
}

}  // namespace
