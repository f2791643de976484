// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/footsteps/crowd_interfaces.h"
#include "kavel/footsteps/airborne_dynamics.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footprint_track.h"
#include "kavel/footsteps/footstep_generation.h"
#include "kavel/footsteps/footsteps_from_keys.h"
#include "kavel/footsteps/ground_geometry.h"
#include "kavel/footsteps/limb_key_solving.h"
#include "kavel/plugin/master.h"

#include "platform/host/files/scene_stream.h"

namespace kavel {

void* NewCrowdInterface(unsigned long, KavMaster*, int) {
    Unbuilt("NewCrowdInterface");
    return nullptr;
}

void DeleteCrowdInterface(unsigned long, void*) {
    Unbuilt("DeleteCrowdInterface");
}

// Footsteps: creation, keys, changes of many.

int KavMaster::GetFSAppendState() {
    Unbuilt("IKavMaster::GetFSAppendState");
    return 0;
}

void KavMaster::SetFSAppendState(int state) {
    Unbuilt("IKavMaster::SetFSAppendState");
}

int KavMaster::GetFSCreateState() {
    Unbuilt("IKavMaster::GetFSCreateState");
    return 0;
}

void KavMaster::SetFSCreateState(int state) {
    Unbuilt("IKavMaster::SetFSCreateState");
}

int KavMaster::GetFSGaitMode() {
    Unbuilt("IKavMaster::GetFSGaitMode");
    return 0;
}

int KavMaster::AddFootprint(Point3 position, float heading, Matrix3 matrix, int where) {
    Unbuilt("IKavMaster::AddFootprint");
    return 0;
}

void KavMaster::AddMultipleFootprints(MultFprintParams& parameters) {
    Unbuilt("IKavMaster::AddMultipleFootprints");
}

void KavMaster::NewFootprintKeys() {
    Unbuilt("IKavMaster::NewFootprintKeys");
}

void KavMaster::BendFootprints(float angle) {
    Unbuilt("IKavMaster::BendFootprints");
}

void KavMaster::ScaleFootprints(float factor) {
    Unbuilt("IKavMaster::ScaleFootprints");
}

void KavMaster::ApplyPendingFootstepChanges() {
    Unbuilt("KavMaster::ApplyPendingFootstepChanges");
}

// FootprintControl

int FootprintControl::NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part,
                                       int message) {
    Unbuilt("FootprintControl::NotifyRefChanged");
    return REFERENCE_SUCCEEDED;
}

IOResult FootprintControl::Load(ILoad* load) {
    Unbuilt("FootprintControl::Load");
    return IO_OK;
}

void FootprintControl::MouseCycleCompleted(int t) {
    Unbuilt("FootprintControl::MouseCycleCompleted");
}

void FootprintControl::BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) {
    Unbuilt("FootprintControl::BeginEditParams");
}

void FootprintControl::EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) {
    Unbuilt("FootprintControl::EndEditParams");
}

void FootprintControl::Copy(Control* from) {
    Unbuilt("FootprintControl::Copy");
}

int FootprintControl::NumKeys() {
    Unbuilt("FootprintControl::NumKeys");
    return 0;
}

int FootprintControl::GetKeyTime(int i) {
    Unbuilt("FootprintControl::GetKeyTime");
    return 0;
}

int FootprintControl::KeyIndex(int t) {
    Unbuilt("FootprintControl::KeyIndex");
    return -1;
}

bool FootprintControl::HasKeyAt(int t, unsigned flags) {
    Unbuilt("FootprintControl::HasKeyAt");
    return false;
}

int FootprintControl::NextKeyTime(int t, unsigned flags, int& out) {
    Unbuilt("FootprintControl::NextKeyTime");
    return 0;
}

int FootprintControl::KeyTimes(Tab<int>& times, Interval range, unsigned flags) {
    Unbuilt("FootprintControl::KeyTimes");
    return 0;
}

int FootprintControl::KeySelection(BitArray& selected, Interval range, unsigned flags) {
    Unbuilt("FootprintControl::KeySelection");
    return 0;
}

void FootprintControl::SelectKeys(const TrackHitTab& hits, unsigned flags) {
    Unbuilt("FootprintControl::SelectKeys");
}

void FootprintControl::SelectKey(int i, bool on) {
    Unbuilt("FootprintControl::SelectKey");
}

bool FootprintControl::KeySelected(int i) {
    Unbuilt("FootprintControl::KeySelected");
    return false;
}

int FootprintControl::NumSelectedKeys() {
    Unbuilt("FootprintControl::NumSelectedKeys");
    return 0;
}

void FootprintControl::FlagKey(TrackHit hit) {
    Unbuilt("FootprintControl::FlagKey");
}

int FootprintControl::FlaggedKey() {
    Unbuilt("FootprintControl::FlaggedKey");
    return -1;
}

void FootprintControl::DeleteKeys(unsigned flags) {
    Unbuilt("FootprintControl::DeleteKeys");
}

void FootprintControl::MapKeys(TimeMap* map, unsigned flags) {
    Unbuilt("FootprintControl::MapKeys");
}

bool FootprintControl::TimeOpsSupported() {
    Unbuilt("FootprintControl::TimeOpsSupported");
    return false;
}

void FootprintControl::ScaleTime(Interval range, float factor) {
    Unbuilt("FootprintControl::ScaleTime");
}

void FootprintControl::InsertTime(int at, int amount) {
    Unbuilt("FootprintControl::InsertTime");
}

void FootprintControl::EditTimeRange(Interval range, unsigned flags) {
    Unbuilt("FootprintControl::EditTimeRange");
}

int FootprintControl::RescaleTime(Interval from, Interval to) {
    Unbuilt("FootprintControl::RescaleTime");
    return 1;
}

Interval FootprintControl::GetTimeRange(unsigned flags) {
    Unbuilt("FootprintControl::GetTimeRange");
    return Interval();
}

int FootprintControl::CountKeys() {
    Unbuilt("FootprintControl::CountKeys");
    return 0;
}

void FootprintControl::SetKeyCount(int count) {
    Unbuilt("FootprintControl::SetKeyCount");
}

void FootprintControl::ReadKey(int i, KeyRecord* record) {
    Unbuilt("FootprintControl::ReadKey");
}

void FootprintControl::WriteKey(int i, KeyRecord* record) {
    Unbuilt("FootprintControl::WriteKey");
}

int FootprintControl::AppendKey(KeyRecord* record) {
    Unbuilt("FootprintControl::AppendKey");
    return 0;
}

void FootprintControl::SortKeys() {
    Unbuilt("FootprintControl::SortKeys");
}

int FootprintControl::KeySize() {
    Unbuilt("FootprintControl::KeySize");
    return 0;
}

int FootprintControl::RowLines() {
    Unbuilt("FootprintControl::RowLines");
    return 1;
}

int FootprintControl::PaintTrack(ParamDimension* dimension, HDC dc, const RECT& track, const RECT& paint,
                                 float zoom, int scroll, unsigned flags) {
    Unbuilt("FootprintControl::PaintTrack");
    return 0;
}

int FootprintControl::HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                               unsigned flags) {
    Unbuilt("FootprintControl::HitTrack");
    return 0;
}

int FootprintControl::TrackParamsKind() {
    Unbuilt("FootprintControl::TrackParamsKind");
    return 0;
}

void FootprintControl::EditTrackParams(int t, ParamDimension* dimension, const char* name, HWND parent,
                                       IObjParam* ip, unsigned flags) {
    Unbuilt("FootprintControl::EditTrackParams");
}

int FootprintControl::PaintFCurves(ParamDimension* dimension, HDC dc, const RECT& graph, const RECT& paint,
                                   float timeZoom, int timeScroll, float valueZoom, int valueScroll,
                                   unsigned flags) {
    Unbuilt("FootprintControl::PaintFCurves");
    return 0;
}

int FootprintControl::Display(int t, INode* node, ViewExp* view, unsigned flags) {
    Unbuilt("FootprintControl::Display");
    return 0;
}

int FootprintControl::HitTest(int t, INode* node, int type, int crossing, unsigned flags, IPoint2* point,
                              ViewExp* view) {
    Unbuilt("FootprintControl::HitTest");
    return 0;
}

void FootprintControl::GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) {
    Unbuilt("FootprintControl::GetWorldBoundBox");
}

void FootprintControl::ActivateLevel(int level, SubObjectModes& modes) {
    Unbuilt("FootprintControl::ActivateLevel");
}

void FootprintControl::SelectHits(HitRecord* hits, bool select, bool all, bool invert) {
    Unbuilt("FootprintControl::SelectHits");
}

void FootprintControl::ClearHits(int level) {
    Unbuilt("FootprintControl::ClearHits");
}

void FootprintControl::SelectAllHits(int level) {
    Unbuilt("FootprintControl::SelectAllHits");
}

void FootprintControl::InvertHits(int level) {
    Unbuilt("FootprintControl::InvertHits");
}

int FootprintControl::HitIndex(HitRecord* hit) {
    Unbuilt("FootprintControl::HitIndex");
    return 0;
}

void FootprintControl::HitCentres(HitCentreCallback* callback, int t, INode* node) {
    Unbuilt("FootprintControl::HitCentres");
}

void FootprintControl::HitTransforms(HitTransformCallback* callback, int t, INode* node) {
    Unbuilt("FootprintControl::HitTransforms");
}

void FootprintControl::MoveHits(int t, Matrix3& parent, Matrix3& axis, Point3& move, bool localOrigin) {
    Unbuilt("FootprintControl::MoveHits");
}

void FootprintControl::RotateHits(int t, Matrix3& parent, Matrix3& axis, Quat& turn, bool localOrigin) {
    Unbuilt("FootprintControl::RotateHits");
}

void FootprintControl::SaveSelection() {
    Unbuilt("FootprintControl::SaveSelection");
}

void FootprintControl::SetFreeFormMode(int) {
    Unbuilt("FootprintControl::SetFreeFormMode");
}

int FootprintControl::GetFreeFormMode() {
    Unbuilt("FootprintControl::GetFreeFormMode");
    return 0;
}

void FootprintControl::SetDispNumType(int) {
    Unbuilt("FootprintControl::SetDispNumType");
}

int FootprintControl::GetDispNumType() {
    Unbuilt("FootprintControl::GetDispNumType");
    return 0;
}

void FootprintControl::SetDispAirDur(int) {
    Unbuilt("FootprintControl::SetDispAirDur");
}

int FootprintControl::GetDispAirDur() {
    Unbuilt("FootprintControl::GetDispAirDur");
    return 0;
}

void FootprintControl::SetDispNoSupport(int) {
    Unbuilt("FootprintControl::SetDispNoSupport");
}

int FootprintControl::GetDispNoSupport() {
    Unbuilt("FootprintControl::GetDispNoSupport");
    return 0;
}

void FootprintControl::RefreshParamsDialog() {
    Unbuilt("FootprintControl::RefreshParamsDialog");
}

void FootprintControl::UpdateFootsteps(int) {
    Unbuilt("FootprintControl::UpdateFootsteps");
}

void FootprintControl::Notify() {
    Unbuilt("FootprintControl::Notify");
}

void LeaveFootstepCreation(KavMaster&) {
    Unbuilt("LeaveFootstepCreation");
}

void UpdateGaitControls() {
    Unbuilt("UpdateGaitControls");
}

LRESULT MultipleFootstepsDlgProc(HWND, unsigned, WPARAM, LPARAM) {
    Unbuilt("MultipleFootstepsDlgProc");
    return 0;
}

void FootprintControl::ReleaseInterface(unsigned long, void*) {
    Unbuilt("FootprintControl::ReleaseInterface");
}

void ShowPendingFootstepMessage() {
    Unbuilt("ShowPendingFootstepMessage");
}

}  // namespace kavel
