/*
 * Keeps the references of the centre-of-mass controller and passes what the host asks or announces
 * on to the master and the tracks. The order master, vertical, horizontal, turn is shared by the
 * constructor, the reference methods, cloning and the sub-animations, so it can only be changed in
 * all of them together. References may be null, which is why they are tested before use. When this
 * controller or one of its targets is deleted, the master is marked through its KavelDeletedFlag.
 */
#include "kavel/plugin/controllers/body_control.h"

#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/drag_keying.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/scene/cloning.h"

namespace kavel {

KavBodyControl::KavBodyControl(KavMaster* master, KavSlaveControl* vertical, KavSlaveControl* horizontal,
                               KavSlaveControl* turn) {
    // ReplaceReference registers the dependency with the host and fills the member through
    // SetReference. Assigning the members directly would leave the host unaware of the link.
    ReplaceReference(0, master);
    ReplaceReference(1, vertical);
    ReplaceReference(2, horizontal);
    ReplaceReference(3, turn);
}

KavBodyControl::~KavBodyControl() {
    // The flag has to be set first, because dropping the references also clears master.
    if (master) master->life.KavelDeletedFlag = true;
    DeleteAllRefsFromMe();
}

void KavBodyControl::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::VerticalHorizontalTurn);
}

ReferenceTarget* KavBodyControl::GetReference(int i) {
    switch (i) {
        case 0: return master;
        case 1: return vertical;
        case 2: return horizontal;
        case 3: return turn;
        default: return nullptr;
    }
}

// What a scene file refers to may be of another kind.
void KavBodyControl::SetReference(int i, ReferenceTarget* target) {
    // The casts turn a target of the wrong kind into null, so the members can be used without
    // checking their kind again. Other indices, such as that of the fifth reference, are ignored.
    switch (i) {
        case 0: master = dynamic_cast<KavMaster*>(target); break;
        case 1: vertical = dynamic_cast<KavSlaveControl*>(target); break;
        case 2: horizontal = dynamic_cast<KavSlaveControl*>(target); break;
        case 3: turn = dynamic_cast<KavSlaveControl*>(target); break;
    }
}

Animatable* KavBodyControl::SubAnim(int i) {
    // Reference 0, the master, is not a sub-animation. Without the lower bound, an i of -1 would
    // reach it.
    return i >= 0 && i < NumSubs() ? GetReference(i + 1) : nullptr;
}

CStr KavBodyControl::SubAnimName(int i) {
    // The three texts must have consecutive numbers, starting at text::Vertical and in the order
    // of the tracks.
    return i >= 0 && i < NumSubs() ? LoadResourceCStr(text::Vertical + i) : CStr();
}

ReferenceTarget* KavBodyControl::Clone(RemapDir& remap) {
    auto* copy = new KavBodyControl;
    // The references go through remap, so that an object which is cloned along with this one is
    // shared by the copies instead of being cloned twice.
    for (int i = 0; i < 4; ++i) copy->ReplaceReference(i, remap.CloneRef(GetReference(i)));
    BaseClone(this, copy, remap);
    return copy;
}

void KavBodyControl::CollectSystemNodes(Tab<INode*>& nodes, int context) {
    if (master) master->CollectSystemNodes(nodes, context);
}

int KavBodyControl::NotifyDependents(Interval changed, unsigned part, int message, unsigned classes,
                                     bool propagate, ReferenceTarget* about) {
    // The master hears of the message before the dependents do.
    if (master) HearOfDrag(*master, message);
    return Control::NotifyDependents(changed, part, message, classes, propagate, about);
}

int KavBodyControl::NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) {
    // The target isn't looked at: the loss of a track marks the master just as any other deleted
    // reference does.
    if (master && message == MESSAGE_TARGET_DELETED) master->life.KavelDeletedFlag = true;
    return REFERENCE_SUCCEEDED;
}

void KavBodyControl::GetValue(int t, void* value, Interval& valid, int method) {
    // The horizontal track answers for the whole node. Without it, value and valid stay as the
    // caller passed them.
    if (horizontal) horizontal->GetValue(t, value, valid, method);
}

int KavBodyControl::ParentChanged(int t, const Matrix3& oldParent, const Matrix3& newParent,
                                  const Matrix3& node) {
    return master ? SetPlacementParent(*master, t, oldParent, newParent, node) : 1;
}

}  // namespace kavel
