// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/exit_callback.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/keying/multiple_keys_dialog.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/scratch_masters.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {

// Controls of the motion panel that follow the rig.

void KavMaster::UpdateRandMotionDialog(HWND window) {
    Unbuilt("KavMaster::UpdateRandMotionDialog");
}

// KavSlaveControl

int KavSlaveControl::PaintTrack(ParamDimension* dimension, HDC dc, const RECT& track, const RECT& paint,
                                float zoom, int scroll, unsigned flags) {
    Unbuilt("KavSlaveControl::PaintTrack");
    return 0;
}

int KavSlaveControl::PaintFCurves(ParamDimension* dimension, HDC dc, const RECT& graph, const RECT& paint,
                                  float timeZoom, int timeScroll, float valueZoom, int valueScroll,
                                  unsigned flags) {
    Unbuilt("KavSlaveControl::PaintFCurves");
    return 0;
}

int KavSlaveControl::GetFCurveExtents(ParamDimension* dimension, float& low, float& high, unsigned flags) {
    Unbuilt("KavSlaveControl::GetFCurveExtents");
    return 0;
}

int KavSlaveControl::HitCurves(ParamDimension* dimension, TrackHitTab& hits, RECT& hit, const RECT& graph,
                               float timeZoom, int timeScroll, float valueZoom, int valueScroll,
                               unsigned flags) {
    Unbuilt("KavSlaveControl::HitCurves");
    return 0;
}

void KavSlaveControl::MoveValues(ParamDimension* dimension, float delta, unsigned flags) {
    Unbuilt("KavSlaveControl::MoveValues");
}

void KavSlaveControl::ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) {
    Unbuilt("KavSlaveControl::ScaleValues");
}

void KavSlaveControl::AdjustTangents(TrackHit hit, ParamDimension* dimension, const RECT& graph,
                                     float timeZoom, int timeScroll, float valueZoom, int valueScroll, int dx,
                                     int dy, unsigned flags) {
    Unbuilt("KavSlaveControl::AdjustTangents");
}

void KavSlaveControl::SelectCurve(bool on) {
    Unbuilt("KavSlaveControl::SelectCurve");
}

int KavSlaveControl::IsCurveSelected() {
    Unbuilt("KavSlaveControl::IsCurveSelected");
    return 0;
}

int KavSlaveControl::GetSelKeyValue(ParamDimension* dimension, int& t, float& value, unsigned flags) {
    Unbuilt("KavSlaveControl::GetSelKeyValue");
    return SELECTED_NONE;
}

void KavSlaveControl::SetSelKeyValue(int t, float value, unsigned flags) {
    Unbuilt("KavSlaveControl::SetSelKeyValue");
}

int KavSlaveControl::SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value,
                                        unsigned flags) {
    Unbuilt("KavSlaveControl::SetSelKeyValueExpr");
    return 0;
}

// KavelSubAnims

void KavSlaveControl::GetKeyRange(Interval&, unsigned) {
    Unbuilt("KavSlaveControl::GetKeyRange");
}

}  // namespace kavel
