// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/skeleton_record.h"
#include "kavel/plugin/body_control.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/exit_callback.h"
#include "kavel/plugin/link_sizes.h"
#include "kavel/plugin/master.h"
#include "kavel/plugin/multiple_keys_dialog.h"
#include "kavel/plugin/post_mat_manager.h"
#include "kavel/plugin/scratch_masters.h"
#include "kavel/plugin/slave_control.h"
#include "kavel/plugin/sub_anims.h"
#include "kavel/plugin/trajectory.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {

// The set-multiple-keys dialog.

void KavMaster::ScaleTailKeys(float factor, int component) {
    Unbuilt("KavMaster::ScaleTailKeys");
}

void KavMaster::SelectKeysByFootstepPhase(int leftLeg, int rightLeg, int horizontal, int vertical, int phase2,
                                          int phase0, int phase1, int phase3, int select) {
    Unbuilt("KavMaster::SelectKeysByFootstepPhase");
}

// Controls of the motion panel that follow the rig.

void KavMaster::ResetLimbHoldButtons() {
    Unbuilt("KavMaster::ResetLimbHoldButtons");
}

void KavMaster::UpdateDynamicsRollout() {
    Unbuilt("KavMaster::UpdateDynamicsRollout");
}

void KavMaster::UpdateMocapRolloutButtons() {
    Unbuilt("KavMaster::UpdateMocapRolloutButtons");
}

void KavMaster::UpdateRandMotionDialog(HWND window) {
    Unbuilt("KavMaster::UpdateRandMotionDialog");
}

void KavMaster::UpdateTailKeySpinners() {
    Unbuilt("KavMaster::UpdateTailKeySpinners");
}

// KavSlaveControl

int KavSlaveControl::NumKeys() {
    Unbuilt("KavSlaveControl::NumKeys");
    return -1;
}

int KavSlaveControl::GetKeyTime(int i) {
    Unbuilt("KavSlaveControl::GetKeyTime");
    return 0;
}

int KavSlaveControl::KeyIndex(int t) {
    Unbuilt("KavSlaveControl::KeyIndex");
    return -1;
}

bool KavSlaveControl::HasKeyAt(int t, unsigned flags) {
    Unbuilt("KavSlaveControl::HasKeyAt");
    return false;
}

int KavSlaveControl::NextKeyTime(int t, unsigned flags, int& out) {
    Unbuilt("KavSlaveControl::NextKeyTime");
    return 0;
}

int KavSlaveControl::KeyTimes(Tab<int>& times, Interval range, unsigned flags) {
    Unbuilt("KavSlaveControl::KeyTimes");
    return 0;
}

int KavSlaveControl::KeySelection(BitArray& selected, Interval range, unsigned flags) {
    Unbuilt("KavSlaveControl::KeySelection");
    return 0;
}

void KavSlaveControl::SelectKeys(const TrackHitTab& hits, unsigned flags) {
    Unbuilt("KavSlaveControl::SelectKeys");
}

void KavSlaveControl::SelectKey(int i, bool on) {
    Unbuilt("KavSlaveControl::SelectKey");
}

bool KavSlaveControl::KeySelected(int i) {
    Unbuilt("KavSlaveControl::KeySelected");
    return false;
}

int KavSlaveControl::NumSelectedKeys() {
    Unbuilt("KavSlaveControl::NumSelectedKeys");
    return 0;
}

void KavSlaveControl::FlagKey(TrackHit hit) {
    Unbuilt("KavSlaveControl::FlagKey");
}

int KavSlaveControl::FlaggedKey() {
    Unbuilt("KavSlaveControl::FlaggedKey");
    return -1;
}

void KavSlaveControl::AddNewKey(int t, unsigned flags) {
    Unbuilt("KavSlaveControl::AddNewKey");
}

void KavSlaveControl::CopyKeysFromTime(int from, int to, unsigned flags) {
    Unbuilt("KavSlaveControl::CopyKeysFromTime");
}

void KavSlaveControl::DeleteKeys(unsigned flags) {
    Unbuilt("KavSlaveControl::DeleteKeys");
}

void KavSlaveControl::RemoveKeyAt(int i) {
    Unbuilt("KavSlaveControl::RemoveKeyAt");
}

void KavSlaveControl::DeleteKeyAtTime(int t) {
    Unbuilt("KavSlaveControl::DeleteKeyAtTime");
}

void KavSlaveControl::MapKeys(TimeMap* map, unsigned flags) {
    Unbuilt("KavSlaveControl::MapKeys");
}

void KavSlaveControl::CloneSelectedKeys(bool offset) {
    Unbuilt("KavSlaveControl::CloneSelectedKeys");
}

void KavSlaveControl::DeleteTime(Interval range, unsigned flags) {
    Unbuilt("KavSlaveControl::DeleteTime");
}

void KavSlaveControl::ScaleTime(Interval range, float factor) {
    Unbuilt("KavSlaveControl::ScaleTime");
}

void KavSlaveControl::InsertTime(int at, int amount) {
    Unbuilt("KavSlaveControl::InsertTime");
}

int KavSlaveControl::RescaleTime(Interval from, Interval to) {
    Unbuilt("KavSlaveControl::RescaleTime");
    return 1;
}

int KavSlaveControl::CountKeys() {
    Unbuilt("KavSlaveControl::CountKeys");
    return 0;
}

void KavSlaveControl::SetKeyCount(int count) {
    Unbuilt("KavSlaveControl::SetKeyCount");
}

void KavSlaveControl::ReadKey(int i, KeyRecord* record) {
    Unbuilt("KavSlaveControl::ReadKey");
}

void KavSlaveControl::WriteKey(int i, KeyRecord* record) {
    Unbuilt("KavSlaveControl::WriteKey");
}

int KavSlaveControl::AppendKey(KeyRecord* record) {
    Unbuilt("KavSlaveControl::AppendKey");
    return 0;
}

void KavSlaveControl::SortKeys() {
    Unbuilt("KavSlaveControl::SortKeys");
}

int KavSlaveControl::KeySize() {
    Unbuilt("KavSlaveControl::KeySize");
    return 0;
}

void KavSlaveControl::ComputeWeights(int range, float pinch) {
    Unbuilt("KavSlaveControl::ComputeWeights");
}

float KavSlaveControl::Weight(int i) {
    Unbuilt("KavSlaveControl::Weight");
    return 0;
}

void KavSlaveControl::ReleaseWeights() {
    Unbuilt("KavSlaveControl::ReleaseWeights");
}

TrackClipObject* KavSlaveControl::CopyTrackRange(Interval range, unsigned flags) {
    Unbuilt("KavSlaveControl::CopyTrackRange");
    return nullptr;
}

bool KavSlaveControl::TrackPasteable(TrackClipObject* clip, Interval range, unsigned flags) {
    Unbuilt("KavSlaveControl::TrackPasteable");
    return false;
}

void KavSlaveControl::PasteTrackRange(TrackClipObject* clip, Interval range, unsigned flags) {
    Unbuilt("KavSlaveControl::PasteTrackRange");
}

int KavSlaveControl::PaintTrack(ParamDimension* dimension, HDC dc, const RECT& track, const RECT& paint,
                                float zoom, int scroll, unsigned flags) {
    Unbuilt("KavSlaveControl::PaintTrack");
    return 0;
}

int KavSlaveControl::HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                              unsigned flags) {
    Unbuilt("KavSlaveControl::HitTrack");
    return 0;
}

void KavSlaveControl::EditTrackParams(int t, ParamDimension* dimension, const char* name, HWND parent,
                                      IObjParam* ip, unsigned flags) {
    Unbuilt("KavSlaveControl::EditTrackParams");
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

void KavSlaveControl::PutKeySelSave() {
    Unbuilt("KavSlaveControl::PutKeySelSave");
}

void KavSlaveControl::RekeyAtTimes(const std::vector<int>&, std::vector<int>&) {
    Unbuilt("KavSlaveControl::RekeyAtTimes");
}

void KavSlaveControl::PlaceClonedKeys() {
    Unbuilt("KavSlaveControl::PlaceClonedKeys");
}

void KavSlaveControl::GetKeyRange(Interval&, unsigned) {
    Unbuilt("KavSlaveControl::GetKeyRange");
}

LRESULT SetMultipleKeysDlgProc(HWND, unsigned, WPARAM, LPARAM) {
    Unbuilt("SetMultipleKeysDlgProc");
    return 0;
}

void CloseMultipleKeysDialog() {
    Unbuilt("CloseMultipleKeysDialog");
}

}  // namespace kavel
