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

// Structure, for other plug-ins and scripts.

void KavMaster::SetBodySpaceNeckRotation(bool on) {
    Unbuilt("IKavMaster::SetBodySpaceNeckRotation");
}

int KavMaster::GetSeparateTracks(int part) {
    Unbuilt("IKavMaster::GetSeparateTracks");
    return 0;
}

int KavMaster::GetArms() {
    Unbuilt("IKavMaster::GetArms");
    return 0;
}

void KavMaster::SetArms(int on) {
    Unbuilt("IKavMaster::SetArms");
}

int KavMaster::GetNumLinks(int part) {
    Unbuilt("IKavMaster::GetNumLinks");
    return 0;
}

void KavMaster::SetNumLinks(int part, int count) {
    Unbuilt("IKavMaster::SetNumLinks");
}

int KavMaster::GetNumFingers() {
    Unbuilt("IKavMaster::GetNumFingers");
    return 0;
}

void KavMaster::SetNumFingers(int count) {
    Unbuilt("IKavMaster::SetNumFingers");
}

int KavMaster::GetNumToes() {
    Unbuilt("IKavMaster::GetNumToes");
    return 0;
}

void KavMaster::SetNumToes(int count) {
    Unbuilt("IKavMaster::SetNumToes");
}

float KavMaster::GetAnkleAttach() {
    Unbuilt("IKavMaster::GetAnkleAttach");
    return 0;
}

void KavMaster::SetAnkleAttach(float ratio) {
    Unbuilt("IKavMaster::SetAnkleAttach");
}

int KavMaster::GetTrianglePelvis() {
    Unbuilt("IKavMaster::GetTrianglePelvis");
    return 0;
}

void KavMaster::SetTrianglePelvis(int on) {
    Unbuilt("IKavMaster::SetTrianglePelvis");
}

int KavMaster::GetProp1Exists() {
    Unbuilt("IKavMaster::GetProp1Exists");
    return 0;
}

void KavMaster::SetProp1Exists(int on) {
    Unbuilt("IKavMaster::SetProp1Exists");
}

int KavMaster::GetProp2Exists() {
    Unbuilt("IKavMaster::GetProp2Exists");
    return 0;
}

void KavMaster::SetProp2Exists(int on) {
    Unbuilt("IKavMaster::SetProp2Exists");
}

int KavMaster::GetProp3Exists() {
    Unbuilt("IKavMaster::GetProp3Exists");
    return 0;
}

void KavMaster::SetProp3Exists(int on) {
    Unbuilt("IKavMaster::SetProp3Exists");
}

bool KavMaster::GetTwists() {
    Unbuilt("IKavMaster8::GetTwists");
    return false;
}

void KavMaster::SetTwists(bool on) {
    Unbuilt("IKavMaster8::SetTwists");
}

float KavMaster::GetTwistBias(int twistPart) {
    Unbuilt("IKavMaster8::GetTwistBias");
    return 0;
}

void KavMaster::SetTwistBias(int twistPart, float bias) {
    Unbuilt("IKavMaster8::SetTwistBias");
}

int KavMaster::GetTriangleNeck() {
    Unbuilt("IKavMaster11::GetTriangleNeck");
    return 0;
}

void KavMaster::SetTriangleNeck(int on) {
    Unbuilt("IKavMaster11::SetTriangleNeck");
}

int KavMaster::GetForeFeet() {
    Unbuilt("IKavMaster11::GetForeFeet");
    return 0;
}

void KavMaster::SetForeFeet(int on) {
    Unbuilt("IKavMaster11::SetForeFeet");
}

int KavMaster::GetKnuckles() {
    Unbuilt("IKavMaster12::GetKnuckles");
    return 0;
}

void KavMaster::SetKnuckles(int on) {
    Unbuilt("IKavMaster12::SetKnuckles");
}

int KavMaster::GetShortThumb() {
    Unbuilt("IKavMaster12::GetShortThumb");
    return 0;
}

void KavMaster::SetShortThumb(int on) {
    Unbuilt("IKavMaster12::SetShortThumb");
}

// Modes.

int KavMaster::IsBeingCreated() {
    Unbuilt("IKavMaster::IsBeingCreated");
    return 0;
}

void KavMaster::EnterMode(int modes, int redraw) {
    Unbuilt("IKavMaster::EnterMode");
}

void KavMaster::ExitMode(int modes, int redraw) {
    Unbuilt("IKavMaster::ExitMode");
}

int KavMaster::GetActiveModes() {
    Unbuilt("IKavMaster::GetActiveModes");
    return 0;
}

int KavMaster::MayEnterMode(int mode) {
    Unbuilt("IKavMaster::MayEnterMode");
    return 0;
}

void KavMaster::ConvertToFreeForm(bool keyPerFrame) {
    Unbuilt("IKavMaster::ConvertToFreeForm");
}

void KavMaster::ConvertToFootSteps(bool keyPerFrame, bool flattenToZ) {
    Unbuilt("IKavMaster::ConvertToFootSteps");
}

int KavMaster::ConvertFromBuffer() {
    Unbuilt("IKavMaster::ConvertFromBuffer");
    return 0;
}

int KavMaster::PasteFromBuffer() {
    Unbuilt("IKavMaster::PasteFromBuffer");
    return 0;
}

int KavMaster::GetTalentFigMode() {
    Unbuilt("IKavMaster::GetTalentFigMode");
    return 0;
}

void KavMaster::SetTalentFigMode(int on) {
    Unbuilt("IKavMaster::SetTalentFigMode");
}

void KavMaster::AdjustTalentPose() {
    Unbuilt("IKavMaster::AdjustTalentPose");
}

bool KavMaster::IsKavelDeleted() {
    Unbuilt("IKavMaster::IsKavelDeleted");
    return false;
}

// Settings.

int KavMaster::GetDisplaySettings() {
    Unbuilt("IKavMaster::GetDisplaySettings");
    return 0;
}

void KavMaster::SetDisplaySettings(int mask) {
    Unbuilt("IKavMaster::SetDisplaySettings");
}

void KavMaster::DisplayPrefsDlg() {
    Unbuilt("IKavMaster::DisplayPrefsDlg");
}

int KavMaster::GetDynamicsType() {
    Unbuilt("IKavMaster::GetDynamicsType");
    return 0;
}

void KavMaster::SetDynamicsType(int type) {
    Unbuilt("IKavMaster::SetDynamicsType");
}

float KavMaster::GetGravAccel() {
    Unbuilt("IKavMaster::GetGravAccel");
    return 0;
}

void KavMaster::SetGravAccel(float acceleration) {
    Unbuilt("IKavMaster::SetGravAccel");
}

int KavMaster::GetAdaptLock(int index) {
    Unbuilt("IKavMaster::GetAdaptLock");
    return 0;
}

void KavMaster::SetAdaptLock(int index, int on) {
    Unbuilt("IKavMaster::SetAdaptLock");
}

int KavMaster::GetDisplayBuffer() {
    Unbuilt("IKavMaster::GetDisplayBuffer");
    return 0;
}

void KavMaster::SetDisplayBuffer(int on) {
    Unbuilt("IKavMaster::SetDisplayBuffer");
}

int KavMaster::GetDisplayBufferTraj() {
    Unbuilt("IKavMaster::GetDisplayBufferTraj");
    return 0;
}

void KavMaster::SetDisplayBufferTraj(int on) {
    Unbuilt("IKavMaster::SetDisplayBufferTraj");
}

void KavMaster::SetFSGaitMode(int gait) {
    Unbuilt("IKavMaster::SetFSGaitMode");
}

int KavMaster::GetFSGroundDuration() {
    Unbuilt("IKavMaster::GetFSGroundDuration");
    return 0;
}

void KavMaster::SetFSGroundDuration(int ticks) {
    Unbuilt("IKavMaster::SetFSGroundDuration");
}

int KavMaster::GetFSAirDuration() {
    Unbuilt("IKavMaster::GetFSAirDuration");
    return 0;
}

void KavMaster::SetFSAirDuration(int ticks) {
    Unbuilt("IKavMaster::SetFSAirDuration");
}

void KavMaster::MultipleFSDlg() {
    Unbuilt("IKavMaster::MultipleFSDlg");
}

void KavMaster::DoSetMultipleKeysDlg() {
    Unbuilt("IKavMaster::DoSetMultipleKeysDlg");
}

int KavMaster::GetVisibleBefore() {
    Unbuilt("IKavMaster::GetVisibleBefore");
    return 0;
}

void KavMaster::SetVisibleBefore(int count) {
    Unbuilt("IKavMaster::SetVisibleBefore");
}

int KavMaster::GetVisibleAfter() {
    Unbuilt("IKavMaster::GetVisibleAfter");
    return 0;
}

void KavMaster::SetVisibleAfter(int count) {
    Unbuilt("IKavMaster::SetVisibleAfter");
}

bool KavMaster::GetKeyHighlight() {
    Unbuilt("IKavMaster::GetKeyHighlight");
    return false;
}

void KavMaster::SetKeyHighlight(bool on) {
    Unbuilt("IKavMaster::SetKeyHighlight");
}

bool KavMaster::GetEnableSubAnims() {
    Unbuilt("IKavMaster::GetEnableSubAnims");
    return false;
}

void KavMaster::SetEnableSubAnims(bool on) {
    Unbuilt("IKavMaster::SetEnableSubAnims");
}

bool KavMaster::GetManipSubAnims() {
    Unbuilt("IKavMaster::GetManipSubAnims");
    return false;
}

void KavMaster::SetManipSubAnims(bool on) {
    Unbuilt("IKavMaster::SetManipSubAnims");
}

bool KavMaster::GetShowAllTracksInTV() {
    Unbuilt("IKavMaster::GetShowAllTracksInTV");
    return false;
}

void KavMaster::SetShowAllTracksInTV(bool on) {
    Unbuilt("IKavMaster::SetShowAllTracksInTV");
}

bool KavMaster::GetShowKavelInTrackBar() {
    Unbuilt("IKavMaster::GetShowKavelInTrackBar");
    return false;
}

void KavMaster::SetShowKavelInTrackBar(bool on) {
    Unbuilt("IKavMaster::SetShowKavelInTrackBar");
}

void KavMaster::RefreshRollouts() {
    Unbuilt("IKavMaster8::RefreshRollouts");
}

bool KavMaster::GetLockCom() {
    Unbuilt("IKavMaster8::GetLockCom");
    return false;
}

// Layers.

int KavMaster::NumLayers() {
    Unbuilt("IKavMaster::NumLayers");
    return 0;
}

void KavMaster::CreateLayer(int index, const char* name) {
    Unbuilt("IKavMaster::CreateLayer");
}

void KavMaster::DeleteLayer(int index) {
    Unbuilt("IKavMaster::DeleteLayer");
}

bool KavMaster::CollapseAtLayer(int index) {
    Unbuilt("IKavMaster::CollapseAtLayer");
    return false;
}

bool KavMaster::GetLayerActive(int index) {
    Unbuilt("IKavMaster::GetLayerActive");
    return false;
}

void KavMaster::SetLayerActive(int index, bool on) {
    Unbuilt("IKavMaster::SetLayerActive");
}

const char* KavMaster::GetLayerName(int index) {
    Unbuilt("IKavMaster::GetLayerName");
    return "";
}

void KavMaster::SetLayerName(int index, const char* name) {
    Unbuilt("IKavMaster::SetLayerName");
}

int KavMaster::GetCurrentLayer() {
    Unbuilt("IKavMaster::GetCurrentLayer");
    return 0;
}

void KavMaster::SetCurrentLayer(int index) {
    Unbuilt("IKavMaster::SetCurrentLayer");
}

void KavMaster::UpdateAfterLayerChange() {
    Unbuilt("IKavMaster::UpdateAfterLayerChange");
}

bool KavMaster::GetLimbRetargetState(int limb) {
    Unbuilt("IKavMaster12::GetLimbRetargetState");
    return false;
}

void KavMaster::SetLimbRetargetState(int limb, bool on) {
    Unbuilt("IKavMaster12::SetLimbRetargetState");
}

INode* KavMaster::GetRetargetRefKav() {
    Unbuilt("IKavMaster12::GetRetargetRefKav");
    return nullptr;
}

int KavMaster::SetRetargetRefKav(INode* node) {
    Unbuilt("IKavMaster12::SetRetargetRefKav");
    return 0;
}

void KavMaster::RetargetToBaseLayer(bool keysOnly) {
    Unbuilt("IKavMaster12::RetargetToBaseLayer");
}

void KavMaster::RetargetToReferenceKavel(bool keysOnly) {
    Unbuilt("IKavMaster12::RetargetToReferenceKavel");
}

// Motion flow, mixer and preferred clips.

IMoFlow* KavMaster::GetMoFlow() {
    Unbuilt("IKavMaster::GetMoFlow");
    return nullptr;
}

void KavMaster::UnifyMotion() {
    Unbuilt("IKavMaster::UnifyMotion");
}

const char* KavMaster::GetClipAtTime(int t) {
    Unbuilt("IKavMaster::GetClipAtTime");
    return "";
}

IMixer* KavMaster::GetMixer() {
    Unbuilt("IKavMaster::GetMixer");
    return nullptr;
}

void KavMaster::ClearPrefClips() {
    Unbuilt("IKavMaster::ClearPrefClips");
}

bool KavMaster::AddPrefClip(const char* clipName, int probability) {
    Unbuilt("IKavMaster::AddPrefClip");
    return false;
}

bool KavMaster::DeletePrefClip(const char* clipName) {
    Unbuilt("IKavMaster::DeletePrefClip");
    return false;
}

int KavMaster::IsPrefClip(const char* clipName) {
    Unbuilt("IKavMaster::IsPrefClip");
    return 0;
}

const char* KavMaster::GetCurrentClip() {
    Unbuilt("IKavMaster::GetCurrentClip");
    return "";
}

int KavMaster::NumPrefClips() {
    Unbuilt("IKavMaster::NumPrefClips");
    return 0;
}

const char* KavMaster::GetPrefClip(int index) {
    Unbuilt("IKavMaster::GetPrefClip");
    return "";
}

int KavMaster::GetPrefClipProb(int index) {
    Unbuilt("IKavMaster::GetPrefClipProb");
    return 0;
}

IMixer8* KavMaster::GetMixer8() {
    Unbuilt("IKavMaster8::GetMixer8");
    return nullptr;
}

// Queries about nodes and joints.

int KavMaster::MaxNumNodes() {
    Unbuilt("IKavMaster::MaxNumNodes");
    return 0;
}

int KavMaster::MaxNumLinks() {
    Unbuilt("IKavMaster::MaxNumLinks");
    return 0;
}

bool KavMaster::GetIdLink(INode* node, int& part, int& link) {
    Unbuilt("IKavMaster::GetIdLink");
    return false;
}

Control* KavMaster::GetHorizontalControl() {
    Unbuilt("IKavMaster::GetHorizontalControl");
    return nullptr;
}

Control* KavMaster::GetVerticalControl() {
    Unbuilt("IKavMaster::GetVerticalControl");
    return nullptr;
}

Control* KavMaster::GetTurnControl() {
    Unbuilt("IKavMaster::GetTurnControl");
    return nullptr;
}

INode* KavMaster::GetRotParentNode(int part, int link) {
    Unbuilt("IKavMaster::GetRotParentNode");
    return nullptr;
}

INode* KavMaster::GetPosParentNode(int part, int link) {
    Unbuilt("IKavMaster::GetPosParentNode");
    return nullptr;
}

Quat KavMaster::GetParentNodeRot(int t, int part, int link) {
    Unbuilt("IKavMaster::GetParentNodeRot");
    return Quat();
}

Point3 KavMaster::GetParentNodePos(int t, int part, int link) {
    Unbuilt("IKavMaster::GetParentNodePos");
    return Point3(0, 0, 0);
}

void KavMaster::GetClavicleVals(int t, int part, float& a, float& b) {
    Unbuilt("IKavMaster::GetClavicleVals");
}

void KavMaster::GetHingeVal(int t, int part, float& value) {
    Unbuilt("IKavMaster::GetHingeVal");
}

void KavMaster::GetHorseAnkleVal(int t, int part, float& value) {
    Unbuilt("IKavMaster::GetHorseAnkleVal");
}

void KavMaster::GetPelvisVal(int t, float& value) {
    Unbuilt("IKavMaster::GetPelvisVal");
}

void KavMaster::GetFingerVal(int t, int part, int link, float& value) {
    Unbuilt("IKavMaster::GetFingerVal");
}

int KavMaster::GetIKActive(int t, int part) {
    Unbuilt("IKavMaster::GetIKActive");
    return 0;
}

// Twist of chains.

int KavMaster::ZeroTwist(int part) {
    Unbuilt("IKavMaster8::ZeroTwist");
    return 0;
}

int KavMaster::ZeroAll(int part) {
    Unbuilt("IKavMaster8::ZeroAll");
    return 0;
}

int KavMaster::SmoothTwist(int part, float bias) {
    Unbuilt("IKavMaster8::SmoothTwist");
    return 0;
}

// Scene storage.

IOResult KavMaster::Save(ISave* save) {
    Unbuilt("KavMaster::Save");
    return IO_ERROR;
}

IOResult KavMaster::Load(ILoad* load) {
    Unbuilt("KavMaster::Load");
    return IO_ERROR;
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

void CloseMultipleKeysDialog() {
    Unbuilt("CloseMultipleKeysDialog");
}

}  // namespace kavel
