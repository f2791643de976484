// Which shape each node of a rig gets.
#include <optional>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/figure/resources.h"
#include "kavel/geometry/part_kinds.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

struct Dimensions {
    float first, second;
};

struct BodyShape {
    int kind = 0;
    std::optional<Dimensions> dimensions;  // without them the object keeps its own
};

constexpr int BOX = part_kind::Box;  // what body style 3 shows for most parts

// Shapes that depend on nothing but the part and whether the body style is 3.
struct PartShape {
    int part;
    int kind, boxStyleKind;
    std::optional<Dimensions> dimensions;
};
// Searched only after the parts with rules of their own. Where the dimensions are empty, the
// object keeps the ones it has.
constexpr PartShape PART_SHAPES[] = {
    {part::LeftToes, part_kind::Toe, part_kind::Toe, Dimensions{0.5f, 0.5f}},
    {part::RightToes, part_kind::Toe, part_kind::Toe, Dimensions{0.5f, 0.5f}},
    {part::Spine, part_kind::Spine, part_kind::Spine, {}},
    {part::Tail, part_kind::TailLink, BOX, Dimensions{0.1f, 0.15f}},
    {part::Head, part_kind::Head, part_kind::Head, {}},
    {part::Pelvis, part_kind::Pelvis, part_kind::PelvisBox, Dimensions{0.3f, 0.3f}},
    {part::Footprints, part_kind::Footprints, part_kind::Footprints, Dimensions{6, 6}},
    {part::Neck, part_kind::Neck, BOX, Dimensions{0.2f, 0.2f}},
    {part::Pony1, part_kind::TailLink, BOX, Dimensions{0.2f, 0.3f}},
    {part::Pony2, part_kind::TailLink, BOX, Dimensions{0.2f, 0.3f}},
    {part::Prop1, part_kind::Prop, part_kind::Prop, Dimensions{0.5f, 0.5f}},
    {part::Prop2, part_kind::Prop, part_kind::Prop, Dimensions{0.5f, 0.5f}},
    {part::Prop3, part_kind::Prop, part_kind::Prop, Dimensions{0.5f, 0.5f}},
    {part::FirstXtra, part_kind::TailLink, BOX, Dimensions{0.2f, 0.3f}},
};

// Adding isRight works because the kind of the right side follows that of the left. Knuckle hands
// are numbered the other way round, so there it is subtracted. In the box style only the clavicle
// and the hand become boxes, and the box takes precedence over knuckles.
BodyShape ArmShape(const SkeletonRecord& record, int link, bool isRight, bool isBoxStyle) {
    switch (link) {
        case 0: return {isBoxStyle ? BOX : part_kind::Clavicle + isRight, Dimensions{0.1f, 0.1f}};
        case 1: return {part_kind::UpperArm + isRight, {}};
        case 2: return {part_kind::Forearm + isRight, {}};
        default:
            if (isBoxStyle) return {BOX, Dimensions{0.1f, 0.4f}};
            return {record.knuckles ? part_kind::LeftKnuckleHand - isRight : part_kind::Hand + isRight,
                    Dimensions{0.2f, 0.2f}};
    }
}

BodyShape LegShape(const SkeletonRecord& record, int part, int link, int style) {
    const bool isRight = part == part::RightLeg;
    // Index 0 of the legs is the right one, index 1 the left.
    const HandFootRecord& foot = record.legs[isRight ? 0 : 1].hand;
    // Chosen by role and not by link number, since a leg may have a fourth link between the calf
    // and the foot.
    switch (GetPartLinkRole(record, part, link)) {
        case UpperLink: return {part_kind::Thigh + isRight, {}};
        case LowerLink:
            return {
                (GetLinkCount(record, part) == 3 && (style == 1 || style == 2) ? part_kind::CalfOfThreeLinks
                                                                               : part_kind::Calf) +
                    isRight,
                {}};
        case HorseLink: return {style == 3 ? BOX : part_kind::HorseLink + isRight, Dimensions{0.1f, 0.1f}};
        default:
            return {part_kind::Foot, Dimensions{foot.size[HeelLength],
                                                foot.size[FrontLength]}};  // behind the ankle, in front of it
    }
}

// The conditions are in order of precedence: fore feet override everything, then knuckles claim
// the first link of each digit, and only what remains follows the body style. A rig with knuckles
// therefore shows them in the box style too.
BodyShape FingerShape(const SkeletonRecord& record, int part, int link, bool isBoxStyle) {
    constexpr Dimensions SIZE = {0.2f, 0.2f};
    int digit = 0, inDigit = 0;
    SplitLinkIndex(record, part, link, &digit, &inDigit);
    if (record.foreFeet) return {part_kind::ForeFootFinger, SIZE};
    if (record.knuckles && inDigit == 0) return {part_kind::KnuckleFinger, SIZE};
    return {isBoxStyle ? BOX : int(part_kind::Finger), SIZE};
}

// Parts with special rules come first, the table last. An empty result means that the part has no
// shape here, and the caller then leaves its object untouched.
std::optional<BodyShape> FindShape(const SkeletonRecord& record, int part, int link, int style) {
    const bool isBoxStyle = style == 3;
    if (IsTwistLinkId(part)) {
        const float size = style == 0 ? 0.05f : 0.1f;
        return BodyShape{BOX, Dimensions{size, size}};
    }
    if (part == part::LeftArm || part == part::RightArm)
        return ArmShape(record, link, part == part::RightArm, isBoxStyle);
    if (part == part::LeftLeg || part == part::RightLeg) return LegShape(record, part, link, style);
    if (IsFingersPartId(part)) return FingerShape(record, part, link, isBoxStyle);
    // The kind depends on the mode at the time of the call, so a change of that mode shows only
    // once the kind is assigned again.
    if (part == part::Horizontal)
        return BodyShape{modeSwitches.moveAllMode ? part_kind::CentreOfMassWithDisk : part_kind::CentreOfMass,
                         Dimensions{8, 8}};
    for (const PartShape& shape : PART_SHAPES) {
        // The category of the id is compared, not the id itself, so that one row can serve a group
        // of parts, as FirstXtra does.
        if (shape.part == GetPartIdCategory(part))
            return BodyShape{isBoxStyle ? shape.boxStyleKind : shape.kind, shape.dimensions};
    }
    return std::nullopt;
}

// Without a record there are no shapes to assign, so the style is just noted and no undo step is
// made.
void ApplyBodyType(KavMaster& rig, int style) {
    if (!rig.records.record) {
        rig.display.bodyType = style;
        return;
    }
    theHold.Begin();
    SaveUndo(rig, 0);
    // Must be set before the updates, because AssignBodyKind reads the style from here and not
    // from a parameter.
    rig.display.bodyType = style;
    auto update = [&rig](int id) {
        for (int link = 0, links = CountAllLinks(rig, id); link < links; ++link) {
            if (SkelObject* object = GetSkelObject(rig.GetNode(id, link)))
                AssignBodyKind(rig, id, link, *object);
        }
    };
    // Begins at -1 so that the first step leads to the first part. The twist links are visited in
    // a loop of their own.
    for (int id = -1; NextPartId(*rig.records.record, id);) update(id);
    for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) update(id);
    theHold.Accept(LoadResourceCStr(text::ChangeBodyType).Data());
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

}  // namespace

// Takes the style from the rig, so that must be current. It works on the object passed in and does
// not look up the node, which lets it serve an object that isn't in the node table yet.
void AssignBodyKind(KavMaster& rig, int part, int link, SkelObject& object) {
    if (!rig.records.record) return;
    const auto shape = FindShape(*rig.records.record, part, link, rig.display.bodyType);
    if (!shape) return;
    // An object of the spine is also told which link it is and how many there are; a changed link
    // count means assigning all of them again.
    if (part == part::Spine) object.SetLinkInfo(link, GetPartLinkCount(rig, part));
    object.SetStyleAndKind(rig.display.bodyType, shape->kind);
    if (shape->dimensions) object.SetDimensions(shape->dimensions->first, shape->dimensions->second);
}

void UpdateHandObjects(KavMaster& rig, bool handsToo) {
    auto update = [&rig](int part, int link) {
        if (SkelObject* object = GetSkelObject(rig.GetNode(part, link)))
            AssignBodyKind(rig, part, link, *object);
    };
    for (int arm : {part::RightArm, part::LeftArm}) {
        if (handsToo) update(arm, kHandLink);
        // Setting bit 1 turns the id of an arm into that of its fingers, an id of 1 into 3, for
        // instance. This holds only while the ids keep that spacing.
        const int digits = arm | 2;
        for (int link = 0, links = CountAllLinks(rig, digits); link < links; ++link) update(digits, link);
    }
}

void UpdateFootObjects(KavMaster& rig) {
    for (int leg : {part::LeftLeg, part::RightLeg}) {
        // The foot is the last link: 2 in a leg of three links, 3 in one of four.
        const int foot = GetPartLinkCount(rig, leg) - 1;
        if (SkelObject* object = GetSkelObject(rig.GetNode(leg, foot)))
            AssignBodyKind(rig, leg, foot, *object);
    }
}

int KavMaster::GetBodyType() {
    return display.bodyType;
}

// The style also goes into the structure settings, from which the next new rig takes it. Both
// pages are brought up to date if they are open; CB_SETCURSEL sends no selection notice to the
// parent, so this doesn't come back here as a choice of the user.
void KavMaster::SetBodyType(int style) {
    if (style < 0 || style > 3) return;  // there would be no meshes
    structureParams.bodyType = style;
    for (MotionPage page : {PageCreationStructure, PageFigureStructure}) {
        if (HWND window = GetMotionPanel().pages[page].window)
            SendMessage(GetDlgItem(window, structure_page::BodyTypes), CB_SETCURSEL, style, 0);
    }
    ApplyBodyType(*this, style);
}

}  // namespace kavel
