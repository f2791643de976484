/*
 * Compiles a script of the host's once and then calls its last function for each pair of nodes, to
 * put the animation of one onto the other. The compiled function lives in the script's globals, so
 * each call looks it up there and compiles again only if it is gone. Script errors end here: they
 * are told in the script's output, and the caller gets false. After the first failure, in
 * compiling or in running, later calls return at once without trying.
 */
#include "kavel/files/host_objects/host_object_script.h"

#include <optional>

#include "kavel/files/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/script/function.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// KavReplaceNodeAnim starts, and KavCopyKeyController goes down from there: Position_XYZ is made
// of others, so its three parts are visited by name, and the keys of each Bezier_Float are copied
// singly. Constraints skip the keys and are copied whole once TestGoodController has changed their
// targets. It takes target 1 each round and adds the namesake at the end, so A, B, C become B, C,
// A', then C, A', B', then A', B', C' when each has a namesake below the rig's root: the order is
// kept.
constexpr char SCRIPT[] = R"script(
-- The animation of one node, and what it is made of, goes onto another.

-- The position of the attribute definition of that name.
function KavGetDefIndex obj str {
    definitions = custAttributes.getDefs obj
    if undefined == definitions { return undefined }
    for i in range 1 definitions.count {
        if definitions[i].name == str { return i }
    }
    undefined
}

-- Attributes that the other one lacks are left out: their definitions are texts from a file, which nobody
-- asked to run.
function KavReplaceCAAnim fromAnim toAnim kavNode oldList newList {
    definitions = custAttributes.getDefs fromAnim
    if undefined == definitions { return ok }
    for from in definitions {
        i = KavGetDefIndex toAnim from.name
        if not (undefined == i) {
            to = (custAttributes.getDefs toAnim)[i]
            for name in getSubAnimNames to {
                if positionOf (getSubAnimNames from) name > 0 {
                    if not (undefined == from[name]) and isAnimated from[name] {
                        KavReplaceController from[name] to[name] kavNode oldList newList
                    }
                }
            }
        }
    }
}

-- Another node of the same name.
function ReturnAlternateNode cnode parentNode {
    if parentNode.name == cnode.name and parentNode.handle != cnode.handle { return parentNode }
    for child in parentNode.children {
        found = ReturnAlternateNode cnode child
        if not (undefined == found) { return found }
    }
    undefined
}

-- Whether a controller can be copied as a whole. The nodes that it names become those of the scene.
function TestGoodController newCtrl kavNode {
    if undefined == newCtrl { return false }
    kind = className newCtrl
    if (kind == #Surface_Position or kind == #Attachment) and not (undefined == newCtrl.heldNode) {
        other = ReturnAlternateNode newCtrl.heldNode kavNode
        if not (undefined == other) { newCtrl.heldNode = other }
        return true
    }
    if positionOf #[#LookAt_Constraint, #Path_Constraint, #Position_Constraint, #Orientation_Constraint] kind > 0 {
        before = 0
        behind = 0
        if kind == #Path_Constraint { before = 3 }
        if kind == #LookAt_Constraint { behind = 1 }
        for i in range 1 (targetCount newCtrl) {
            other = ReturnAlternateNode (targetNode newCtrl 1) kavNode
            if not (undefined == other) {
                weight = targetWeight newCtrl 1
                weightCtrl = newCtrl[before + 1]
                if not (undefined == weightCtrl) { weightCtrl = copy weightCtrl }
                removeTarget newCtrl 1
                addTarget newCtrl other weight
                if not (undefined == weightCtrl) { newCtrl[numsubs newCtrl - behind] = weightCtrl }
            }
        }
        if kind == #LookAt_Constraint and not (undefined == newCtrl.heldNode) {
            other = ReturnAlternateNode newCtrl.heldNode kavNode
            if not (undefined == other) { newCtrl.heldNode = other }
        }
        return true
    }
    positionOf #[#Bezier_Float, #Bezier_Position, #Bezier_Rotation, #Bezier_Scale, #Bezier_Point3,
                 #TCB_Float, #TCB_Position, #TCB_Rotation, #TCB_Scale, #TCB_Point3,
                 #Linear_Float, #Linear_Position, #Linear_Rotation, #Linear_Scale, #Link_Constraint,
                 #AudioFloat, #Float_Expression, #Float_Reactor, #Float_Script, #Noise_Float, #Waveform_Float,
                 #AudioPoint3, #Noise_Point3, #Point3_Expression, #Point3_Reactor, #Point3_Script,
                 #Audioposition, #Dynamic_Position_Controller, #Noise_Position, #Path, #Position_Expression,
                 #Position_Reactor, #Position_Script, #Surfaceposition,
                 #AudioRotation, #Dynamics_Rotation_Controller, #Noise_Rotation, #Rotation_Reactor, #Rotation_Script,
                 #AudioScale, #Noise_Scale, #Scale_Expression, #Scale_Reactor, #Scale_Script,
                 #Position_List, #Rotation_List, #Scale_List] kind > 0
}

-- What a controller was replaced by before.
function IsInControlList fromNodeCtrl oldCtrls newCtrls {
    print "% %" fromNodeCtrl oldCtrls.count
    i = positionOf oldCtrls fromNodeCtrl
    if i > 0 { return newCtrls[i] }
    undefined
}

-- Controllers that several nodes share stay shared.
function KavReplaceController fromNodeCtrl &toNodeCtrl kavNode &oldList &newList {
    if undefined == fromNodeCtrl { return ok }
    known = IsInControlList fromNodeCtrl oldList newList
    if undefined == known {
        append oldList fromNodeCtrl
        toNodeCtrl = copy fromNodeCtrl
        append newList toNodeCtrl
    } else {
        toNodeCtrl = known
    }
    for i in range 1 (numsubs fromNodeCtrl) {
        name = getSubAnimName fromNodeCtrl i
        if not (undefined == fromNodeCtrl[i]) and positionOf (getSubAnimNames toNodeCtrl) name > 0 {
            KavReplaceController fromNodeCtrl[i] toNodeCtrl[name] kavNode oldList newList
        }
    }
}

-- Keys go over one by one, other controllers as a whole, and controllers made of others part by part.
function KavCopyKeyController fromNodeCtrl &toNodeCtrl kavNode &oldCtrls &newCtrls {
    if undefined == fromNodeCtrl { return ok }
    kind = className fromNodeCtrl
    isOther = undefined == toNodeCtrl
    if not isOther { isOther = className toNodeCtrl != kind }
    if isOther {
        try {
            toNodeCtrl = newInstance (classOf fromNodeCtrl)
        } catch {
            print "  Merge Error : Controller conversion % -> %" fromNodeCtrl toNodeCtrl
        }
    }
    if positionOf #[#Position_XYZ, #Euler_XYZ, #Color_RGB, #Local_Euler_XYZ, #Point3_XYZ, #ScaleXYZ,
                    #Master_Point_Controller] kind == 0 and not (fromNodeCtrl == toNodeCtrl) {
        isConstraint = positionOf #[#LookAt_Constraint, #Path_Constraint, #Position_Constraint,
                                    #Orientation_Constraint, #Attachment, #Surface_Position] kind > 0
        if not isConstraint and keyCount fromNodeCtrl > 0 {
            within animate:false {
                clearKeys toNodeCtrl
                for i in range 1 (keyCount fromNodeCtrl) { copyKey toNodeCtrl fromNodeCtrl i }
            }
        } else if TestGoodController fromNodeCtrl kavNode {
            toNodeCtrl = copy fromNodeCtrl
            return ok
        }
    }
    for i in range 1 (numsubs fromNodeCtrl) {
        name = getSubAnimName fromNodeCtrl i
        if not (undefined == fromNodeCtrl[i]) and positionOf (getSubAnimNames toNodeCtrl) name > 0 {
            KavCopyKeyController fromNodeCtrl[i] toNodeCtrl[name] kavNode oldCtrls newCtrls
        }
    }
}

function KavReplaceNodeAnim fromNode toNode kavNode recurse &oldList &newList {
    if undefined == fromNode or undefined == toNode { return false }
    if recurse {
        for child in fromNode.children {
            i = 1
            isFound = false
            while not isFound and i <= toNode.children.count {
                print i
                other = toNode.children[i]
                isFound = other.name == child.name
                if isFound { KavReplaceNodeAnim child other kavNode recurse oldList newList }
                i = i + 1
            }
        }
    }

    from = fromNode.controller
    to = toNode.controller
    fromKind = className from
    toKind = className to
    if not (contains fromKind "IK") and not (contains toKind "IK") {
        if fromKind != toKind {
            toNode.controller = copy from
            to = toNode.controller
        }
        if fromKind == #Link_Constraint {
            from = from[1]
            to = to[1]
        }
        for i in range 1 3 { KavCopyKeyController from[i] to[i] kavNode oldList newList }
    } else if fromKind == #IKChainControl and toKind == #IKChainControl {
        if not (undefined == from[1]) { KavCopyKeyController from[1] to[1] kavNode oldList newList }
        fromGoal = from[2]
        toGoal = to[2]
        for i in range 1 (numsubs fromGoal) {
            if not (undefined == fromGoal[i]) and isAnimated fromGoal[i] {
                KavCopyKeyController fromGoal[i] toGoal[i] kavNode oldList newList
            }
        }
        clearKeys to[3]
        for i in range 1 (keyCount from[3]) { makeKey to[3] (keyTime from[3] i) }
    } else if fromKind == #IKChainControl {
        fromGoal = from[2]
        for i in range 1 3 { KavCopyKeyController fromGoal[i] to[i] kavNode oldList newList }
    } else if fromKind == #IKControl {
        toParts = to
        if toKind == #IKControl {
            for i in range 1 3 {
                if not (undefined == from[i]) { KavCopyKeyController from[i] to[i] kavNode oldList newList }
            }
            toParts = to[4]
        }
        fromParts = from[4]
        for i in range 1 3 { KavCopyKeyController fromParts[i] toParts[i] kavNode oldList newList }
    } else {
        for i in range 1 (numsubs from) { KavCopyKeyController from[i] to[i] kavNode oldList newList }
    }

    from = fromNode.object
    to = toNode.object
    if not (undefined == from) and not (undefined == to) {
        for i in range 1 (numsubs from) {
            name = getSubAnimName from i
            if not (undefined == from[i]) and positionOf (getSubAnimNames to) name > 0 {
                if isAnimated from[i] { KavCopyKeyController from[i] to[name] kavNode oldList newList }
            }
        }
    }
    true
}
)script";

// It belongs to the script's globals: another script may put something else there.
Value* FindMove() {
    // The global may be missing, or may hold a number or a text by now. Both give null, so callers
    // need no check of their own before they treat the value as a function.
    ScriptGlobal* global = find_global(Name::intern("KavReplaceNodeAnim"));
    return global && is_function(global->value()) ? global->value() : nullptr;
}

// Errors are cleared in any case, but the text is written only while the thread traces back. The
// leading dashes make the line a comment in the script's language.
void Tell(const char* text) {
    ScriptThread& thread = script_thread();
    reset_script_errors();
    if (thread.trace_back)
        thread.output->format("-- %s %s\n", LoadResourceCStr(text::ObjectsNotMoved).Data(), text);
}

// Gives no result of its own: whoever calls it has to ask FindMove again. It is meant for when
// FindMove has found nothing, as its last check relies on that.
void Compile() {
    ValueFrame frame(2);
    auto* source = new StringStream(SCRIPT);
    // The source, and below it each compiled expression, go into the frame and not just into a
    // plain pointer, because script values can be collected while script code runs.
    frame[0] = source;
    Parser parser(script_thread().output);
    // Otherwise each function definition would show up in the output as a result.
    parser.print_values = false;
    set_macro_recording(false);
    try {
        // Each top-level expression is evaluated before the next is compiled, so the functions
        // come to be in the order of the text. An error leaves those before it defined and those
        // after it missing.
        while (parser.more(source)) {
            frame[1] = parser.compile(source);
            // An expression that compiles to nothing ends the loop as an error, before null could
            // be evaluated.
            if (!frame[1]) throw RuntimeError(LoadResourceCStr(text::ObjectsNotMoved).Data());
            parser.evaluate(frame[1]);
        }
    } catch (const ScriptError& error) {
        // The error goes no further, so that macro recording is turned on again and the check
        // below still runs.
        Tell(error.text());
    }
    set_macro_recording(true);
    // KavReplaceNodeAnim is the last function in SCRIPT. If it is there now, the loop has come
    // through to the end, and the functions that it calls were defined before it.
    if (FindMove()) return;
    // The user hears and sees this even when nothing is traced. It happens once, since the caller
    // then stops using the script.
    MessageBeep(MB_ICONEXCLAMATION);
    GetCOREInterface()->ShowPrompt(LoadResourceCStr(text::ObjectsNotMoved).Data(), 3000);
}

}  // namespace

bool ReplaceNodeAnimByScript(INode* from, INode* to, INode* rigRoot) {
    if (!from || !to) return false;
    const WaitCursor wait;
    // With a step open, the changes are recorded in it and can be undone along with the rest of
    // the caller's work. Without one, recording is suspended until this method returns, on each
    // way out, and that covers compiling as well.
    std::optional<SuspendedHold> noRecords;  // without an open step each key would be one
    if (!theHold.Holding()) noRecords.emplace();

    // Shared by all calls for as long as the program runs. When 50 nodes are to be moved and the
    // first one fails, the user is told once and the other 49 calls return false here.
    static bool hasFailed = false;  // it stays out of use then
    if (hasFailed) return false;
    // Usually only the first call compiles. If another script has since put something else into
    // the global, this brings the function back.
    if (!FindMove()) Compile();
    Value* const move = FindMove();
    hasFailed = !move;
    if (hasFailed) return false;
    // The six values are the parameters of KavReplaceNodeAnim in their order: fromNode, toNode,
    // kavNode, recurse, oldList, newList. A change to that function's parameters has to be made
    // here too.
    ValueFrame frame(6);
    frame[0] = TAVONode::intern(from);
    frame[1] = TAVONode::intern(to);
    frame[2] = TAVONode::intern(rigRoot);
    frame[3] = &false_value;  // not what hangs below
    // New arrays for each call, so that no controllers of an earlier pair of nodes are carried
    // over or kept alive by them.
    frame[4] = new Array(0);
    frame[5] = new Array(0);
    try {
        // The cast holds because FindMove returns functions only. The function's own result isn't
        // looked at: it is false just for undefined nodes, and null ones were turned away above.
        // So true here means that the script ran without an error.
        static_cast<Function*>(move)->apply(frame.values(), frame.count(), nullptr);
        return true;
    } catch (const ScriptError& error) {
        hasFailed = true;
        Tell(error.text());
        return false;
    }
}

}  // namespace kavel
