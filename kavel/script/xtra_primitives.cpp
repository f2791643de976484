// Extra chains of a rig, built in figure mode. A chain is named by its first node.
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

// The gate for the four primitives that change which chains exist or where they hang. It comes
// before their node checks, so outside figure mode a script hears about the mode first, whatever
// node it passed.
void ExpectBuilding(const ScriptRig& rig) {
    rig.RequireMode(ModeFigure);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
}

// Accepts any link of an extra chain, which is enough for finding or making its opposite. It gives
// the warning itself, so callers just return false.
bool IsXtraNode(const ScriptRig& rig, Value* node) {
    int part, link;
    if (rig->GetIdLink(rig.node, part, link) && IsXtraId(part)) return true;
    Warn(text::NoXtraNode, node);
    return false;
}

// Stricter than IsXtraNode, for operations on the chain as a whole. The third node of an extra
// chain has link 2: it passes there and fails here.
bool IsFirstXtraNode(const ScriptRig& rig, Value* node) {
    int part, link;
    if (rig->GetIdLink(rig.node, part, link) && IsXtraId(part) && link == 0) return true;
    Warn(text::NoFirstXtraNode, node);
    return false;
}

// createXtra controller links "name"
Value* createXtra(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    // The rig is found through its controller because there is no chain node yet to start from.
    // The other primitives here start from a node.
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    ExpectBuilding(rig);
    const int links = args[1]->as_int();
    // A name that is not a string ends the call before anything is made. The result is `undefined`
    // here, whereas setXtraName answers the same mistake with false.
    if (!IsOfClass(args[2], String_class)) return &undefined;
    INode* made = rig->CreateXtra(links, args[2]->as_text());
    // The warning does not end the function: the null goes on into the same return as a node that
    // was made.
    if (!made) Warn(text::NoXtraMade);
    return TAVONode::intern(made);
}

// createXtraOpposite node withFollowing
Value* createXtraOpposite(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    ExpectBuilding(rig);
    if (!IsXtraNode(rig, args[0])) return &false_value;
    INode* made = rig->CreateXtraOpposite(rig.node, args[1]->as_bool());
    if (!made) Warn(text::NoOppositeMade, args[0]);
    return TAVONode::intern(made);
}

// Reads without ExpectBuilding, so it also works outside figure mode and on a locked rig. No
// warning is given when the rig finds no counterpart.
Value* getXtraOpposite(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    if (!IsXtraNode(rig, args[0])) return &false_value;
    return TAVONode::intern(rig->GetXtraOpposite(rig.node));
}

Value* deleteXtra(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    ExpectBuilding(rig);
    // The order matters: DeleteXtra is reached only with the first node of an extra chain. A wrong
    // node is warned about by the check, while a refusal by the rig gives a plain false.
    if (!IsFirstXtraNode(rig, args[0]) || !rig->DeleteXtra(rig.node)) return &false_value;
    return &true_value;
}

// attachXtra node parent
Value* attachXtra(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    ExpectBuilding(rig);
    if (!IsFirstXtraNode(rig, args[0])) return &false_value;
    INode* parent = NodeArgument(args[1]);
    int part, link;
    // GetIdLink is asked just to learn whether the parent belongs to this rig; the ids it fills in
    // are not used. The `&&` keeps a node from elsewhere away from AttachXtra, and both failures
    // share one warning.
    const bool isAttached = rig->GetIdLink(parent, part, link) && rig->AttachXtra(rig.node, parent);
    if (!isAttached) Warn(text::NoXtraParent, args[1]);
    return boolean(isAttached);
}

// Outside figure mode too, and on an upper layer.
Value* setXtraName(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    rig.RefuseWhenLocked();
    // The node is tested before the name, so with both wrong the script is told about the node.
    // Nothing is renamed unless both pass.
    if (!IsFirstXtraNode(rig, args[0]) || !IsOfClass(args[1], String_class)) return &false_value;
    rig->SetXtraName(rig.node, args[1]->as_text());
    return &ok;
}

Value* getXtraName(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    // Two cases end as null and so as false: a node that does not begin an extra chain, which has
    // been warned about, and a chain for which the rig gives no name, which has not.
    const char* name = IsFirstXtraNode(rig, args[0]) ? rig->GetXtraName(rig.node) : nullptr;
    return name ? static_cast<Value*>(new String(name)) : &false_value;
}

// The first argument of createXtra is the rig's controller; in the other rows it is a node. Each
// usage text has to agree with the ExpectCount in its function.
RigPrimitive primitives[] = {
    {"createXtra", "kavel", createXtra, 0, "rig links \"name\"",
     "In figure mode: makes an extra chain, for wings, ears or a skirt, and gives its first node."},
    {"createXtraOpposite", "kavel", createXtraOpposite, 0, "node withFollowing",
     "Makes the chain's mirror image on the other side, with true also those that hang from it."},
    {"getXtraOpposite", "kavel", getXtraOpposite, 0, "node", "The chain's counterpart."},
    {"deleteXtra", "kavel", deleteXtra, 0, "node", "Deletes the chain that begins with the node."},
    {"attachXtra", "kavel", attachXtra, 0, "node parent", "Hangs the chain from another node of the rig."},
    {"setXtraName", "kavel", setXtraName, 0, "node \"name\"", "Names the chain."},
    {"getXtraName", "kavel", getXtraName, 0, "node", "Its name."},
};

// Refers to the table above and so has to be defined after it.
const ReferenceChapter help("Extra chains", primitives);

}  // namespace
}  // namespace kavel
