// Makes the scene nodes of a rig from its record.
#include <vector>

#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/digit_layout.h"
#include "kavel/engine/structure/structure_changes.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/figure/node_colours.h"
#include "kavel/figure/node_display.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/node_names.h"
#include "kavel/figure/rig_nodes.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"

namespace kavel {
namespace {

// Tips are the nodes that get a small box object instead of a body mesh. They are also kept in the
// table of dummy nodes and not in that of the links.
constexpr bool IsTipId(int id) {
    return IsDummyPartId(id) || IsXtraBaseId(id);
}

// Small boxes that go on where the chain ends: along y for chains, along x for digits and the head.
Box3 TipBox(int id) {
    // Each id from Pony1Tip upwards gets the box along y, so the order of the part ids matters
    // here. Both boxes reach from -1 to 2 in their own direction and from -1 to 1 across it.
    const bool alongY = id == part::TailTip || id >= part::Pony1Tip;
    return alongY ? Box3(Point3(-1, 0, -1), Point3(1, 2, 1)) : Box3(Point3(0, -1, -1), Point3(2, 1, 1));
}

// A crowd comes rig by rig: this looks no further than to the second.
bool HasSeveralRigs() {
    // Walks the scene with its own stack of waiting nodes instead of recursion, so deep
    // hierarchies do not use up the call stack. Nodes are tested when they are put on the stack,
    // so the root itself is not tested.
    int rigs = 0;
    std::vector<INode*> waiting{GetCOREInterface()->Root()};
    while (!waiting.empty() && rigs < 2) {
        const INode* node = waiting.back();
        waiting.pop_back();
        for (int i = 0; i < node->ChildCount(); ++i) {
            waiting.push_back(node->Child(i));
            if (GetComNodeMaster(waiting.back())) ++rigs;
        }
    }
    return rigs > 1;
}

void Show(INode& node, NodeDisplay display) {
    node.SetBoneAsLine(true);
    node.SetBoneDisplay(display.boneDisplay);
    node.SetHidden(display.hidden);
}

}  // namespace

// Makes one node with its object, controller, name and display, but does not enter it in the rig's
// tables or attach it. CreatePartNodes does both afterwards. The interface is the one given, else
// the panel's, else the application's. Returns null if the host makes no node.
INode* CreatePartLinkNode(KavMaster& rig, int part, int link, Interface* creation) {
    Interface* host = creation ? creation : GetMotionPanel().panelInterface;
    if (!host) host = GetCOREInterface();
    const bool bonesShown = AreBonesShown(rig.display.boneDisplay);
    const bool objectsShown = AreObjectsShown(rig.display.boneDisplay);

    if (IsTipId(part)) {
        auto* box = new DummyObject;
        box->SetBox(TipBox(part));
        INode* node = host->NewNode(box);
        if (!node) return nullptr;
        node->SetController(new KavSlaveControl(&rig, part, link, 0));
        Show(*node, NodeDisplayForDummy(bonesShown, objectsShown));
        NameNode(rig, node, part, link);
        AddNodeMonitor(rig, node);
        return node;
    }

    auto* object = new SkelObject;
    AssignBodyKind(rig, part, link, *object);
    INode* node = host->NewNode(object);
    if (!node) return nullptr;
    if (part == part::Horizontal) {
        // The centre is one node with three tracks. Each gets its own slave controller with its
        // own part id, and the body controller joins them.
        auto track = [&](int id) { return new KavSlaveControl(&rig, id, link, 0); };
        node->SetController(
            new KavBodyControl(&rig, track(part::Vertical), track(part::Horizontal), track(part::Turn)));
        node->SetMoveAll(modeSwitches.moveAllMode != 0);
    } else if (part == part::Footprints) {
        node->SetController(new FootprintControl(&rig));
    } else {
        // The last argument is true only for the first link of a limb.
        node->SetController(new KavSlaveControl(&rig, part, link, IsLimbPartId(part) && link == 0));
    }
    NameNode(rig, node, part, link);
    AddNodeMonitor(rig, node);

    if (rig.records.record) {
        // The scene is searched for the head alone, because && stops before the call for other
        // parts. A rig built link by link thus walks the scene once and not once per node.
        const bool isOnlyRig = part == part::Head && !HasSeveralRigs();
        if (auto colour = GetWireColour(*rig.records.record, part, link, isOnlyRig))
            node->SetWireColour(*colour);
    }
    // Twist nodes are frozen and leave here, so the display settings below do not reach them.
    if (IsTwistLinkId(part)) {
        node->SetFrozen(true);
        return node;
    }
    NodeDisplay shown = NodeDisplayForBody(bonesShown, objectsShown);
    // The head shows its object even where the other parts show bones only.
    if (part == part::Head && shown.boneDisplay == INode::BONE_ONLY)
        shown.boneDisplay = INode::BONE_WITH_OBJECT;
    Show(*node, shown);
    return node;
}

// The count covers all digits of a part together. Five fingers of 3 links come as 15, which makes
// perDigit 3; link 7 is then digit 7 / 3 = 2 and link 7 - 6 = 1 within it.
void CreatePartNodes(KavMaster& rig, int part, int count, Interface* creation) {
    if (!rig.records.record || (!creation && !GetMotionPanel().panelInterface)) return;
    const int digits = IsDigitPartId(part) ? GetPartDigitCount(rig, part) : 1;
    // A part of digits that has none ends here, before the division by digits.
    if (digits <= 0) return;
    const int perDigit = count / digits;
    const bool isChained = !IsTipId(part) && !IsTwistLinkId(part) && !IsBodyTrackPartId(part);

    for (int link = 0; link < count; ++link) {
        const int digit = perDigit > 0 ? link / perDigit : 0;
        const int inDigit = link - digit * perDigit;
        // A digit with fewer links leaves its last places empty. The numbering still goes by
        // perDigit, so the first link of the next digit keeps its number.
        if (inDigit >= LinksOfDigit(part, digit, digits, perDigit, rig.records.record->shortThumb)) continue;
        INode* node = CreatePartLinkNode(rig, part, link, creation);
        if (!node) continue;
        if (IsBodyTrackPartId(part)) {
            // The one centre node stands for all three body tracks, so a lookup by any of them
            // finds it.
            for (int track : {part::Vertical, part::Horizontal, part::Turn}) SetNode(rig, track, link, node);
        } else if (IsTipId(part)) {
            SetDummyNode(rig, part, link, node);
        } else {
            SetNode(rig, part, link, node);
        }
        // Links hang on the one before them, within their digit. The first link of a part or digit
        // stays unattached here, as do tips, twists and the body node; BuildRigNodes ends with
        // LinkRigNodes for the whole rig.
        INode* above = isChained && inDigit > 0 ? rig.GetNode(part, link - 1) : nullptr;
        if (above) above->Attach(node, true);
    }
    if (IsXtraId(part)) ShadeXtraNodes(rig, part);
}

// Makes the nodes in the order of the body, and changes the record on the way where twists, props
// and missing arms need it. Each such change comes before the nodes that take their count from it,
// except for the props. Without a record nothing happens.
void BuildRigNodes(KavMaster& rig, Interface* creation) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    // Redrawing is held until ReleaseRedraw at the end, so a return added in between would have to
    // release it too.
    GetCOREInterface()->HoldRedraw();
    auto links = [&](int id) { return GetLinkCount(record, id); };
    auto create = [&](int id) { CreatePartNodes(rig, id, links(id), creation); };
    const bool hasArms = links(part::RightArm) > 0;

    CreatePartNodes(rig, part::Horizontal, 1, creation);
    CreatePartNodes(rig, part::Pelvis, 1, creation);
    for (int id : {part::Spine, part::LeftLeg, part::RightLeg, part::LeftArm, part::RightArm, part::Head,
                   part::Neck, part::Tail, part::Pony1, part::Pony2}) {
        create(id);
    }
    SetXtraNodeCount(rig, 0);
    SetXtraNodeCount(rig, GetXtraCount(record));
    for (int i = 0; i < GetXtraCount(record); ++i) create(XtraIndexToId(i));

    if (record.twistsOn) {
        for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) {
            // Twist ids come in pairs of left and right that share one stored count. The ids
            // FirstTwist + 4 and FirstTwist + 5 both give pair 2.
            const int pair = (id - part::FirstTwist) / 2;
            const bool isOnArm = id <= part::RightUpperArmTwist, isOnHorseLink = id >= part::LeftHorseTwist;
            // Twists of the arms need arms, and those of the horse link need a leg of four links.
            if ((isOnArm && !hasArms) || (isOnHorseLink && links(part::LeftLeg) < 4)) continue;
            // The record gets the links first, because create reads the count from it.
            ChangePartStructure(record, id, record.creationTwistLinks[pair]);
            create(id);
        }
    }

    INode* centre = rig.GetNode(part::Horizontal, 0);
    for (int id : {part::Prop1, part::Prop2, part::Prop3}) {
        create(id);
        INode* prop = rig.GetNode(id, 0);
        if (!prop) continue;
        if (centre) centre->Attach(prop, true);
        record.propExists[id - part::Prop1] = 0;  // so that the engine puts it into its place
        ChangePartStructure(record, id, 1);
    }

    // Without arms the record also loses its arm links and fingers. This has to come before the
    // loop over DIGIT_PARTS, which takes its counts from the record.
    if (!hasArms) {
        ChangePartStructure(record, part::LeftArm, 0);
        ChangePartStructure(record, part::RightArm, 0);
        for (LimbRecord& arm : record.arms) LayoutDigits(record, arm.hand, 0, 0);
    }
    for (const DigitPart& digits : DIGIT_PARTS)
        CreatePartNodes(rig, digits.part, CountAllLinks(record, digits.part), creation);
    CreatePartNodes(rig, part::Footprints, 1, creation);

    // Each finger and toe gets one tip, so the count is that of the digits and not of their links.
    for (int id : {part::RightFingers, part::LeftFingers, part::RightToes, part::LeftToes})
        CreatePartNodes(rig, FindDigitPart(id)->tips, GetDigitCount(record, id), creation);
    // The comparison serves as the count: 1 tip for a chain that has links, 0 for one that has
    // none.
    CreatePartNodes(rig, part::TailTip, links(part::Tail) > 0, creation);
    CreatePartNodes(rig, part::Pony1Tip, links(part::Pony1) > 0, creation);
    CreatePartNodes(rig, part::Pony2Tip, links(part::Pony2) > 0, creation);
    CreatePartNodes(rig, part::HeadTip, 1, creation);
    for (int i = 0; i < GetXtraCount(record); ++i)
        CreatePartNodes(rig, XtraIndexToBaseId(i), links(XtraIndexToId(i)) > 0, creation);

    // Joins the parts, so it waits until the last tip has been made.
    LinkRigNodes(rig);
    if (INode* footsteps = rig.GetNode(part::Footprints, 0)) footsteps->SetFrozen(true);
    AddRigToWorkbench(rig, false);
    RegisterKavelWithMixer(rig);
    GetCOREInterface()->ReleaseRedraw();
}

}  // namespace kavel
