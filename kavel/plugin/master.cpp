/*
 * Gives a rig's node tables their starting state, in which links have no node yet but are marked
 * dirty, and tells whether motion flow drives the rig.
 */
#include "kavel/plugin/master.h"

#include "kavel/curves/curve_action_callback.h"
#include "kavel/curves/rig_sample_cache.h"
#include "kavel/files/host_object_anims.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/post_mat_manager.h"
#include "platform/windows/unbuilt.h"

namespace kavel {

void XtraNodeRecord::Reset() {
    baseNode = nullptr;
    for (int link = 0; link < kMaxLinks; ++link) {
        linkNodes[link] = nullptr;
        linkState[link] = 0;
        linkDirty[link] = 1;
    }
}

RigNodes::RigNodes() {
    for (auto& links : linkDirty) {
        for (int& dirty : links) dirty = 1;
    }
}

EvaluationState::EvaluationState() = default;

EvaluationState::~EvaluationState() = default;

MotionSources::MotionSources() = default;

MotionSources::~MotionSources() = default;

MasterLife::MasterLife() = default;

MasterLife::~MasterLife() = default;

KavMaster::KavMaster(int loading) {
    Unbuilt("KavMaster::KavMaster");
}

KavMaster::~KavMaster() {
    // Done while the object is still a whole KavMaster: once this destructor has ended, virtual
    // calls no longer reach its overrides.
    DeleteAllRefsFromMe();
}

bool KavMaster::IsDrivenByMotionFlow() const {
    // The flow is only looked at when the mode is on, so it must exist by then.
    return modes.motionFlowMode && !sources.moflow->editing;
}

}  // namespace kavel
