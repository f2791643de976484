// What a rig is made of: its nodes by part and link, their parents, and the values of single joints.
//
// In scripts parts and links count from 1: a part's number is its id plus one.
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

// Twist parts have this bound of their own, which getNode checks against and maxTwistLinks
// reports.
constexpr int kTwistLinks = 10;
// Degrees in one radian, 180 / pi. The joint readers multiply the rig's angles by it before a
// script sees them.
constexpr float kDegrees = 57.29578f;

// -1 when no part has that name.
int PartOfName(Value* name) {
    for (const BodyPartName& row : BodyPartNameTable) {
        // Interning gives one object for a spelling, so comparing addresses is enough.
        if (name == Name::intern(row.name)) return row.id;
    }
    return -1;
}

// Turns a script's number into a part id, so 1 becomes 0. It returns only ids that one of the two
// tests accepts and throws for the others.
int PartOfNumber(Value* number) {
    const int count = number->as_int();
    // Zero and all negative numbers become -1, which also avoids subtracting from the lowest int.
    const int part = count > 0 ? count - 1 : -1;
    if (!IsStandardPartId(part) && !IsTwistLinkId(part)) RaiseError(text::NoSuchPart, number);
    return part;
}

// getNode rig part link:number
Value* getNode(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = ScriptRig::OfNodeOrController(args[0]);
    Value* linkNumber = _get_key_arg(args, count, names::link);
    // An omitted `link:` means the first link.
    const int number = linkNumber == &unsupplied ? 1 : linkNumber->as_int();
    const int part = args[1]->class_tag == &Name_class ? PartOfName(args[1]) : PartOfNumber(args[1]);
    // An unknown name arrives here as -1 and is only warned about, whereas a wrong number has
    // already thrown in PartOfNumber.
    if (part < 0) {
        Warn(text::UnknownPart, args[1]);
        return &undefined;
    }
    // The bound is what parts of this kind can have at most, not what this part has. A link within
    // the bound that the rig lacks therefore passes the test and is left to GetNode.
    const int links = IsTwistLinkId(part) ? kTwistLinks : rig->MaxNumLinks();
    if (number < 1 || number > links) RaiseError(text::NoSuchLink, linkNumber);
    // Scripts count links from 1 and the rig from 0, so `link:1` asks for link 0.
    return TAVONode::intern(rig->GetNode(part, number - 1));
}

Value* maxNumNodes(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return new Integer(ScriptRig::OfNodeOrController(args[0])->MaxNumNodes());
}

Value* maxNumLinks(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return new Integer(ScriptRig::OfNodeOrController(args[0])->MaxNumLinks());
}

Value* getTwistStartId(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    // The temporary is dropped at once: it is made so that an argument without a rig raises an
    // error, though the answer is the same for every rig.
    ScriptRig::OfNodeOrController(args[0]);
    // This is a part's number, so it is shifted by one like the others and can be handed back to
    // getNode.
    return new Integer(part::FirstTwist + 1);
}

Value* maxTwistNodes(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    ScriptRig::OfNodeOrController(args[0]);
    // A count, not an id, so nothing is added.
    return new Integer(kTwistParts);
}

Value* maxTwistLinks(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    ScriptRig::OfNodeOrController(args[0]);
    return new Integer(kTwistLinks);
}

Value* getCurrentRange(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    // Only a controller is accepted here; a node raises a type error, unlike in maxNumNodes, which
    // takes either.
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    Interval range;
    rig->GetCurrentRange(range);
    return new TSInterval(range.Start(), range.End());
}

// A node of a rig, with its part and link.
struct PartNode {
    // The comma operator puts the count check before args[0] is read, which matters when a script
    // gives no argument. Both stand in the initializer because ScriptRig has no default
    // constructor.
    PartNode(const char* primitive, Value** args, int count)
        : rig((ExpectCount(primitive, 1, count), ScriptRig::OfNode(args[0]))) {
        isPart = rig->GetIdLink(rig.node, part, link);
        // Sets part back whatever GetIdLink may have left in it, since several readers below test
        // only part and not isPart.
        if (!isPart) part = -1;
    }

    ScriptRig rig;
    int part = -1, link = 0;
    bool isPart = false;  // false: a node without a part of its own
};

Value* getIdLink(Value** args, int count) {
    const PartNode node(__func__, args, count);
    if (!node.isPart) return &undefined;
    // Both are shifted to count from 1, so part id 0 with link 2 gives [1, 3]. Point2Value holds
    // floats, hence the casts.
    return new Point2Value(static_cast<float>(node.part + 1), static_cast<float>(node.link + 1));
}

Value* getRotParentNode(Value** args, int count) {
    const PartNode node(__func__, args, count);
    if (!node.isPart) return &undefined;
    // Part and link go back to the rig as it gave them, counted from 0; only values that scripts
    // see are shifted.
    return TAVONode::intern(node.rig->GetRotParentNode(node.part, node.link));
}

Value* getPosParentNode(Value** args, int count) {
    const PartNode node(__func__, args, count);
    if (!node.isPart) return &undefined;
    return TAVONode::intern(node.rig->GetPosParentNode(node.part, node.link));
}

Value* getParentNodeRot(Value** args, int count) {
    const PartNode node(__func__, args, count);
    if (!node.isPart) return &undefined;
    return new QuatValue(node.rig->GetParentNodeRot(script_time(), node.part, node.link));
}

Value* getParentNodePos(Value** args, int count) {
    const PartNode node(__func__, args, count);
    if (!node.isPart) return &undefined;
    return new Point3Value(node.rig->GetParentNodePos(script_time(), node.part, node.link));
}

Value* getClavicleVals(Value** args, int count) {
    const PartNode node(__func__, args, count);
    // A node without a part has -1 here and matches neither arm, so isPart needs no test. The link
    // isn't looked at, so any node of the arm gives the same two angles.
    if (node.part != part::LeftArm && node.part != part::RightArm) return &undefined;
    float first = 0, second = 0;
    node.rig->GetClavicleVals(script_time(), node.part, first, second);
    return new Point2Value(first * kDegrees, second * kDegrees);
}

Value* getHingeVal(Value** args, int count) {
    const PartNode node(__func__, args, count);
    // The part alone decides, and it is -1 for a node without one. The link plays no role, so each
    // node of a limb answers for its one hinge.
    if (!IsLimbPartId(node.part)) return &undefined;
    float angle = 0;
    node.rig->GetHingeVal(script_time(), node.part, angle);
    return new Float(angle * kDegrees);
}

Value* getHorseAnkleVal(Value** args, int count) {
    const PartNode node(__func__, args, count);
    const bool isLeg = node.part == part::LeftLeg || node.part == part::RightLeg;
    // The number of links is asked only for legs, as the first test cuts the second short. A leg
    // with three links gives undefined.
    if (!isLeg || node.rig->GetNumLinks(node.part) < 4) return &undefined;
    float angle = 0;
    node.rig->GetHorseAnkleVal(script_time(), node.part, angle);
    return new Float(angle * kDegrees);
}

Value* getPelvisVal(Value** args, int count) {
    const PartNode node(__func__, args, count);
    // GetPelvisVal is given no part, so this test alone ties the answer to the node.
    if (node.part != part::Pelvis) return &undefined;
    float angle = 0;
    node.rig->GetPelvisVal(script_time(), angle);
    return new Float(angle * kDegrees);
}

Value* getFingerVal(Value** args, int count) {
    const PartNode node(__func__, args, count);
    if (!IsDigitPartId(node.part)) return &undefined;
    float angle = 0;
    // The link matters here, unlike for a limb: neighbouring nodes of one finger ask for different
    // angles.
    node.rig->GetFingerVal(script_time(), node.part, node.link, angle);
    return new Float(angle * kDegrees);
}

Value* getHorizontalControl(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    // The temporary ScriptRig lives until the whole expression is done, so the call through it
    // still has its master. A node as argument is refused with a type error, here and in the two
    // functions below.
    return TAVOControl::intern(ScriptRig::OfController(args[0])->GetHorizontalControl());
}

Value* getVerticalControl(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    return TAVOControl::intern(ScriptRig::OfController(args[0])->GetVerticalControl());
}

Value* getTurnControl(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    return TAVOControl::intern(ScriptRig::OfController(args[0])->GetTurnControl());
}

// Each row is marked READS_ONLY, and none of these functions calls a Refuse guard. A function
// added here that changes a rig would need those guards and a 0 in place of the mark.
RigPrimitive primitives[] = {
    {"getNode", "kavel", getNode, Primitive::READS_ONLY, "rig part link:1",
     "The node of a part, by its name (`#larm`) or number, and its link. `undefined` where the rig has "
     "none."},
    {"maxNumNodes", "kavel", maxNumNodes, Primitive::READS_ONLY, "rig",
     "The highest number of a part that a rig can have."},
    {"maxNumLinks", "kavel", maxNumLinks, Primitive::READS_ONLY, "rig",
     "The highest number of links that a part can have."},
    {"getTwistStartId", "kavel", getTwistStartId, Primitive::READS_ONLY, "rig",
     "The number of the first twist part."},
    {"maxTwistNodes", "kavel", maxTwistNodes, Primitive::READS_ONLY, "rig",
     "How many twist parts there are."},
    {"maxTwistLinks", "kavel", maxTwistLinks, Primitive::READS_ONLY, "rig",
     "The highest number of links that a twist part can have."},
    {"getCurrentRange", "kavel", getCurrentRange, Primitive::READS_ONLY, "rig",
     "From when to when the rig has motion."},
    {"getIdLink", "kavel", getIdLink, Primitive::READS_ONLY, "node",
     "Part and link of a node, as `[part, link]`."},
    {"getRotParentNode", "kavel", getRotParentNode, Primitive::READS_ONLY, "node",
     "The node that this one's rotation is relative to."},
    {"getPosParentNode", "kavel", getPosParentNode, Primitive::READS_ONLY, "node",
     "The node that this one's position is relative to."},
    {"getParentNodeRot", "kavel", getParentNodeRot, Primitive::READS_ONLY, "node",
     "That parent's rotation in the world, at the script's time."},
    {"getParentNodePos", "kavel", getParentNodePos, Primitive::READS_ONLY, "node",
     "That parent's position in the world."},
    {"getClavicleVals", "kavel", getClavicleVals, Primitive::READS_ONLY, "node",
     "The two angles of a clavicle, in degrees, for a node of the arm."},
    {"getHingeVal", "kavel", getHingeVal, Primitive::READS_ONLY, "node",
     "The angle of an elbow or knee, for a node of the limb; 180 degrees is straight."},
    {"getHorseAnkleVal", "kavel", getHorseAnkleVal, Primitive::READS_ONLY, "node",
     "The bend of the ankle of a leg with four links, in degrees."},
    {"getPelvisVal", "kavel", getPelvisVal, Primitive::READS_ONLY, "node",
     "The angle of the pelvis in degrees."},
    {"getFingerVal", "kavel", getFingerVal, Primitive::READS_ONLY, "node",
     "The bend of a finger's or toe's link in degrees."},
    {"getHorizontalControl", "kavel", getHorizontalControl, Primitive::READS_ONLY, "rig",
     "The track of the body's place, whose keys can be read, added and changed."},
    {"getVerticalControl", "kavel", getVerticalControl, Primitive::READS_ONLY, "rig",
     "The track of the body's height."},
    {"getTurnControl", "kavel", getTurnControl, Primitive::READS_ONLY, "rig",
     "The track of the body's rotation."},
};

// Has to stay below the table, which must be initialized before its rows are handed over.
const ReferenceChapter help("Parts and joints", primitives);

}  // namespace
}  // namespace kavel
