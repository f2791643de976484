// Rigs that share a motion flow, and its dialog.
#pragma once

#include <iterator>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/script/parser.h"
#include "platform/host/track_view/track_tree.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {

inline MoFlow& FlowOf(const KavMaster& rig) {
    return *rig.sources.moflow;
}

// A short, a middling and a tall rig, and a file of two clips that go over into each other.
class SharedFlows : public PanelTest {
  protected:
    SharedFlows() {
        KavMaster& walker = MakeWalkingRig(6);
        clipPath = testing::TempDir() + "shared_walk.kav";
        flowPath = testing::TempDir() + "shared_clips.mfe";
        walker.SaveKavFile(clipPath.c_str(), false, false, nullptr, nullptr);
        MoFlow& flow = FlowOf(walker);
        for (int x : {40, 200}) flow.NewSnippet(clipPath.c_str(), x, 60, 1, 0);
        Snippet &first = *flow.GetSnippet(1), &second = *flow.GetSnippet(0);
        first.randomStart = 1;
        first.AddTransition(&second, 0);
        second.AddTransition(&first, 0);
        flow.SaveMoFlowFile(flowPath.c_str());
        HostUser::Click(walker.GetNode(part::Horizontal, 0));
        HostUser::PressDelete();
        for (float height : {120.0f, 180.0f, 240.0f}) MakeRig({.height = height}, Point3(height, 0, 0));
        theHold.ClearUndo();
    }

    static std::vector<KavMaster*> Rigs() { return CollectSceneRigs(); }
    static GlobalMoFlow& Edited() { return *GetSharedFlows().GetEdited(); }

    void InDialog(std::function<void(HWND)> acts) {
        User::InDialog(shared_flows_dialog::Dialog, [&](HWND dialog) {
            acts(dialog);
            User::Press(dialog, IDOK);
        });
        ShowSharedMoFlowDialog();
    }
    // A flow that all rigs share, with the clips; each has a script that starts where it stands.
    void ShareAll() {
        InDialog([&](HWND dialog) {
            ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::NewFlow));
            AddAll(dialog);
            User::ChooseFile({flowPath});
            ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::LoadClips));
            ASSERT_TRUE(User::Press(GetDlgItem(dialog, shared_flows_dialog::ModeToolbar),
                                    shared_flows_dialog::EnterMode));
        });
        for (int i = 0; i < 3; ++i) MakeScript(*Rigs()[i], 100.0f * i, 30.0f * i);
        theHold.Accept("scripts");
        theHold.ClearUndo();
    }
    static void MakeScript(KavMaster& rig, float start, float heading) {
        MoFlow& flow = FlowOf(rig);
        flow.AddScript("there and back", 1);
        for (int clip : {1, 0, 1}) flow.activeScript->AddSnippet(flow.GetSnippet(clip));
        flow.activeScript->startPos = Point3(start, 0, 0);
        flow.activeScript->startRot = heading;
        flow.ActivateTransitions();
        flow.ComputeAnimation(1, 0);
    }
    static void AddAll(HWND dialog) {
        std::vector<std::string> names;
        for (KavMaster* rig : Rigs()) names.push_back(rig->GetRootName());
        HostUser::PickNodes(names);
        ASSERT_TRUE(User::Press(dialog, shared_flows_dialog::AddRigs));
    }
    // Where feet, hips and heads are along the way.
    static std::vector<Point3> Motion() {
        std::vector<Point3> places;
        for (int t = 0; t <= 300 * 160; t += 40 * 160)
            for (KavMaster* rig : Rigs())
                for (int part : {part::Horizontal, part::LeftLeg, part::RightLeg, part::Head})
                    places.push_back(rig->GetNode(part, part < 6 ? 2 : 0)->WorldMatrix(t).Translation());
        return places;
    }
    static void ExpectMotion(const std::vector<Point3>& expected, const char* when) {
        const std::vector<Point3> found = Motion();
        ASSERT_EQ(found.size(), expected.size()) << when;
        for (std::size_t i = 0; i < found.size(); ++i)
            ASSERT_LT(Length(found[i] - expected[i]), 0.02f) << when << ", place " << i;
    }
    static int RowCount(HWND dialog) {
        return int(SendMessage(GetDlgItem(dialog, shared_flows_dialog::RigList), LB_GETCOUNT, 0, 0));
    }
    static std::string RowText(HWND dialog, int row) {
        char text[200] = "";
        SendMessage(GetDlgItem(dialog, shared_flows_dialog::RigList), LB_GETTEXT, row,
                    reinterpret_cast<LPARAM>(text));
        return text;
    }
    static bool IsOn(HWND dialog, int id) { return IsWindowEnabled(GetDlgItem(dialog, id)); }

    std::string clipPath, flowPath;
};

}  // namespace kavel
