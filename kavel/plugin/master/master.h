// The master of a rig: the one object that owns what the rig is and does it. The controllers of the rig's
// nodes, the scripts and every tool reach the rig through it.
//
// Its state lies in the records of master_state.h. The operations stand in groups by subject; each is defined
// in the folder that its group belongs to, in the file of its subject.
#pragma once

#include <string>
#include <vector>

#include "kavel/engine/keys/number_set.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/master/master_state.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/scene/references.h"

class Box3;
class GraphicsWindow;

namespace kavel {

class CopyCollection;
class CopyInfo;
class SkelObject;
struct KeyTrack;
struct LimbRecord;
struct LinkTrackMasks;
struct MotionFileInfo;
struct PartFlags;
struct RandomMotionFiles;
struct Trajectory;
struct TwistPoseTable;

class KavMaster : public ReferenceTarget,
                  public TimeChangeCallback,
                  public EventUser,
                  public CommandModeChangedCallback,
                  public AxisChangeCallback,
                  public IKavMaster12,
                  public IKavMasterInternal,
                  public ISystemXRef {
  public:
    explicit KavMaster(int loading);  // 1: a work area that is never in the scene
    ~KavMaster() override;

    RigNodes nodes;
    RigRecords records;
    RigPlacement placement;
    EvaluationState evaluation;
    IKObjects ik;
    DisplaySettings display;
    ModeState modes;
    FootstepState footsteps;
    FigureEdits figure;
    PendingEdits edits;
    RetargetState retarget;
    CrossReference xref;
    MotionSources sources;
    MasterLife life;

    // ---- plugin/ ----

    // The class.
    void GetClassName(CStr& name) override;
    unsigned SuperClassID() override;
    Class_ID ClassID() override;
    ReferenceTarget* Clone(RemapDir& remap) override;

    // A node's place at a time. The whole rig is posed for the first node that is asked.
    void EvaluateNodeAtTime(int t, Matrix3& value, Interval& valid, int method, int part, int link);
    void SelectPostureSource(int t);
    bool IsDrivenByMotionFlow() const;
    void EvaluateSubAnims(int t);
    void ApplySubAnimsToPosture(int t, INode* node);  // null: of all nodes

    // What the rig follows: IK objects, head target, the parent of its centre of mass.
    void GetIKObjectTM(int t, int part);  // into the limb's record
    void UpdateIKObjectMatrices(int t);
    void UpdateLimbFromIKObject(int part, int t);
    // Solve the keys of the limb, or of all limbs, anew: those whose place the edit may have changed.
    void UpdateIKObjectKeys(int part, int t, Interval edited = Interval::AllTime());
    void UpdateAllIKObjectKeys(Interval edited = Interval::AllTime());
    // Of every rig that follows a node of this one.
    void UpdateDependentIKObjectKeys(int t, bool useCurrentTime);
    void UpdateHeadTarget(int t);
    int SetPlacementParent(int t, const Matrix3& oldParent, const Matrix3& newParent, const Matrix3& node);
    void UpdatePlacementFromParent(int t);
    void UpdatePostMatrices(SkeletonRecord& record);  // puts its stored sizes and offsets back

    // References, sub-animations and parameter blocks.
    int NumRefs() override;
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    int NumSubs() override;
    Animatable* SubAnim(int i) override;
    CStr SubAnimName(int i) override;
    int ParamBlockCount() override;
    IParamBlock2* ParamBlockAt(int i) override;
    IParamBlock2* ParamBlockById(int id) override;
    void RemoveEmptyRandMotionNodes(ReferenceTarget* block);
    void InvalidateParamUI();

    // The node tables, filled as the monitors of the nodes report.
    void ClearNodeTables();
    void RebuildNodeRefs();
    void RegisterNodeInTables(INode* node);
    void RegisterMonitoredNode(ReferenceTarget* monitor);
    void FinishNodeSetup();
    void CollectSystemNodes(INodeTab& nodes, int context) override;
    void RescaleWorldUnits(float factor) override;
    bool PartHasSharedTrack(int part) override;
    int SharedTrackKeyIKKind(int part, int key) override;

    // Nodes and their marks by part and link. What lies outside the tables reads as null or 0 and is not
    // written.
    INode* GetNode(int part, int link) override;
    void SetNode(int part, int link, INode* node);
    INode* LookupNode(int part, int link, bool dummyRow);
    INode* GetDummyNode(int id, int link);
    void SetDummyNode(int id, int link, INode* node);
    int GetLinkState(int part, int link);
    void SetLinkState(int part, int link, int value);
    int IsLinkDirty(int part, int link);
    void SetLinkDirty(int part, int link, int value);
    int GetXtraNodeCount();
    void SetXtraNodeCount(int count);
    void AddNodeMonitor(INode* node);
    bool IsComNodeBelow(INode* node);
    bool IsScratchMaster() const;
    int GetPartLinkCount(int part);
    int GetPartDigitCount(int part);
    void SetPartSeparateTracks(int part, int on);

    // Upkeep of keys and footsteps.
    int CheckFootstepsAndKeys(int kind, int ask);  // 1: a problem was told and stays
    void RemoveInvalidKeys();
    void RecomputeSelectedFootstepMotion(bool showWaitCursor);
    bool OtherLinkHasKeySelection(int part, int link, int flag);
    void PropagateCurveKeySelection(int part, int t, int operation);

    // Keys of single links that belong together become one key.
    void RegroupLinkTrackKeys(bool selectedOnly);

    // Whether key times are in order; 0: they are, or were repaired.
    int CheckKeyTimes(int kind, int ask);
    void ValidateMotionBeforeSave();

    // Free-form keys on another stretch of time.
    void RescaleFreeFormKeyTimes(int from0, int from1, int to0, int to1);

    // The set-multiple-keys dialog.
    void ScaleTailKeys(float factor, int component);
    void SelectKeysByFootstepPhase(int leftLeg, int rightLeg, int horizontal, int vertical, int phase2,
                                   int phase0, int phase1, int phase3, int select);

    // The Delete key.
    void Notify() override;
    void SetDeleteUser(int mode);  // 1 takes it, 2 leaves it
    void SetFootstepDeleteUser(int mode);
    void UpdateMoFlowDeleteUser();

    // Telling the host and the open pages what changed.
    int NotifyDependents(Interval changed, unsigned part, int message, unsigned classes = 0xFFFFFFF0,
                         bool propagate = true, ReferenceTarget* about = nullptr) override;
    void NotifyAllControllersChanged();
    void NotifyControllersStructureChanged();
    void NotifyPartControllerChanged(int part);
    void InvalidateComAfterChange();
    void UpdateAfterMotionChange(int redraw);
    void TimeChanged(int t) override;
    void MouseCycleStarted(int t) override;
    void FinishControllerMouseCycles();
    void EnterFreeForm();
    void LeaveFreeFormWithoutKeys();
    void RefreshKeyInfo(int part, int link);
    void RefreshPartKeyInfo(int part, int mode);
    void RefreshAllKeyInfo();
    void CloseKeyInfoDialogs();

    // Queries about keys and footsteps, and ranges of time.
    void GetCurrentRange(Interval& range) override;
    void GetFootstepRange(Interval& range);
    void ExtendAnimRangeToMotion();
    bool CheckFootstepSides(int kind);
    bool HasNoFootsteps();
    bool HasFootstepBeforeZero();
    bool HasKeyBeforeZero();
    float GetLowestToeHeight();
    void RescaleFigure(float scale);
    int GetLinkTrackIndex(int part, int link, int mode);
    LinkTrackSet GetLinkTrackMask(int part, int link);
    void SyncLinkKeyTimes();
    void SyncLinkTrackCounts();
    void ClearKeyTrackCopiedFlags();
    bool IsSelectionUnmixed();
    bool OtherPartLinkHasKeySelection(int part, int link);
    bool OtherDigitLinkHasKeySelection(int part, int link);  // of the same digit
    bool OtherDigitsLinkHasKeySelection(int part, int link);
    void SetCurveKeySelection(int part, int t, int mode);
    void SetCurveKeySelectionForKey(int key, int part, int link, bool select);
    void ForwardCurveKeyTimes(int part, int a, int b);
    void ShowKeyEditRefused();

    // Controls of the motion panel that follow the rig.
    void ResetLimbHoldButtons();
    void UpdateDynamicsRollout();
    void UpdateMocapRolloutButtons();
    void UpdateTailKeySpinners();

    // Layers and in-place mode.
    bool IsInPlaceMode();
    bool IsUpperLayerActive() override;
    bool IsBaseWithLayersAndSwitches() override;

    // The host's frame rate.
    void CheckTicksPerFrame();

    // The end of a drag sets the keys.
    void KeyMovedPart(int part, int link, int t);

    // Paths of the nodes through the animation, for every frame.
    void InvalidatePart(int part, int link);  // marks what the link moves
    void MarkChildrenChanged(INode* node);
    void RecomputeTrajectory(bool all, int firstFrame, int lastFrame);
    int UpdateSelectedTrajectories();
    void UpdateTrajectoriesAroundTime(int t);
    void ApplyCOMKeyEdits(const KeyTrack& track, bool wholeTrack);
    Trajectory* GetTrajectory(int part, int link, bool atEnd);
    void GetTrajectoryFrameRange(int& first, int& last);
    void EnsureTrajectoryCapacity();
    int DrawTrajectory(int part, int link, int t, ViewExp* view, unsigned flags, bool hitTest, bool* hit,
                       INode* node);
    void DrawKeyMarkers(int part, int link, int firstFrame, int lastFrame, ViewExp* view, bool hitTest,
                        bool* hit);
    void AddTrajectoryToBox(int part, int link, Box3& box);

    // Undo: a record of the whole rig, once for each hold, before anything is changed. The flags are those of
    // rig_undo.h.
    void SaveUndo(unsigned flags);
    // Takes a refused edit back, to the start of the hold, or to where its cloned keys were made. False
    // without a record; the rig then stays as it is.
    bool RestoreSavedRecord(bool beforeCloning);

    // Keying of parts, and of the selection where part or link is negative.
    int SetKey(int t, INode* node, int horizontal, int vertical, int turn) override;
    void SetSnapKey(int t, INode* node) override;
    int SetPartKey(int t, bool removes, bool layerAware, bool undo, int part, int link, bool refresh);
    int SetPartKeyNow(bool removes, bool layerAware, bool undo, int part, int link);
    int KeySelectedParts(bool useCurrentTime, int t, int part, int link);
    bool GetNodePartLink(INode* node, int& part, int& link);
    void BuildLinkSelectionMasks(const int (&selection)[part::StandardCount][kMaxLinks],
                                 LinkTrackSet (&masks)[part::StandardCount]);
    bool AreBothSidesSelected();
    bool IsLinkEditRoot(int part, int link);
    bool IsSoleFlaggedNode(int part, int link);

    // Setting a node's transform: the edit that the host hands to a controller.
    void SetPartValue(int part, int link, int t, PartTransformRecord& record, int commit, int method,
                      Control* controller);
    void SetNodeWorldTransform(int part, int link, int t, const Matrix3& world);
    void ReplantForeFeetFingers(int handPart, int t);

    // Rotating.
    void RotatePart(int part, int link, int t, PartTransformRecord& request, int commit, bool drag);
    void RotateWholeRig(const Quat& rotation);
    void SetTurnFromRotation(int part, int link, int t, PartTransformRecord& request, int commit);

    // Edits that go to a node's extra tracks.
    int EditExtraTrack(int part, int link, int t, PartTransformRecord& request, int commit, int method,
                       Control* controller);
    void MoveExtraTrackEntry(int part, int link, int t, PartTransformRecord& request, int commit, int method,
                             Control* entry);

    // Sizes.
    void ScaleLink(int part, int link, int t, float x, float y, float z);
    void UpdateNodeObjectScale(int part, int link);
    void UpdateAllNodeObjectScales(bool storeDimensions);
    void ScaleNode(const Point3& factors, int t, INode* node);

    // Moving.
    int SolveMoveAbsolute(int part, int link, int t, PartTransformRecord& record, int commit, bool check);
    int SolveMoveRelative(int part, int link, int t, PartTransformRecord& record, int commit, bool drag);
    void MovePartByDelta(int part, int link, float x, float y, float z);
    void MoveWholeRig(const Point3& delta);
    void NotifyChangedNodes(int part, int link, const PartTransformRecord* request, int t);

    // Reading and writing places of nodes.
    ScaleValue GetKavelScale(int t, INode* node) override;
    Point3 GetKavelPosition(int t, INode* node) override;
    Quat GetKavelRotation(int t, INode* node, int relative) override;
    void SetKavelScale(int relative, const ScaleValue& scale, int t, INode* node) override;
    void SetKavelPosition(const Point3& position, int t, INode* node, int setKey) override;
    void SetKavelRotation(const Quat& rotation, int t, INode* node, int setKey) override;
    void GetNodeLinkPosition(Point3& position, int t, INode* node);
    void GetNodeLinkRotation(Quat& rotation, int t, INode* node);
    void SetLimbOrComPosition(const Point3& position, int t, INode* node);
    void SetNodeRotation(const Quat& rotation, int t, INode* node, bool apply);
    void SetNodeWorldRotation(const Quat& rotation, int t, INode* node, bool key, bool refresh);
    void SetLinkWorldRotation(const Quat& rotation, int t, int part, int link, bool apply, bool key,
                              bool compensate, bool refresh);
    void SetLinkWorldRotationAndKey(const Quat& rotation, int t, int part, int link);
    void SetLinkValue(PartTransformRecord& record, int t, int part, int link, bool setKey, bool update,
                      bool refreshPanel);
    void SetNodePosition(const Point3& position, int t, INode* node, bool setKey, bool update);
    void SetPartPositionAtTime(const Point3& position, int t, int part, int link);

    // Batches of transforms.
    void BeginSetValues() override;
    void EndSetValues() override;
    void SetPartTransform(int t, const Matrix3& world, int part, int link) override;
    void SetPartRotation(int t, Quat& rotation, int part, int link) override;

    // Structure, for other plug-ins and scripts.
    void SetBodySpaceNeckRotation(bool on) override;
    int GetSeparateTracks(int part) override;
    int GetArms() override;
    void SetArms(int on) override;
    int GetNumLinks(int part) override;
    void SetNumLinks(int part, int count) override;
    int GetNumFingers() override;
    void SetNumFingers(int count) override;
    int GetNumToes() override;
    void SetNumToes(int count) override;
    float GetAnkleAttach() override;
    void SetAnkleAttach(float ratio) override;
    int GetTrianglePelvis() override;
    void SetTrianglePelvis(int on) override;
    int GetProp1Exists() override;
    void SetProp1Exists(int on) override;
    int GetProp2Exists() override;
    void SetProp2Exists(int on) override;
    int GetProp3Exists() override;
    void SetProp3Exists(int on) override;
    bool GetTwists() override;
    void SetTwists(bool on) override;
    float GetTwistBias(int twistPart) override;
    void SetTwistBias(int twistPart, float bias) override;
    int GetTriangleNeck() override;
    void SetTriangleNeck(int on) override;
    int GetForeFeet() override;
    void SetForeFeet(int on) override;
    int GetKnuckles() override;
    void SetKnuckles(int on) override;
    int GetShortThumb() override;
    void SetShortThumb(int on) override;

    // Modes.
    int IsBeingCreated() override;
    void EnterMode(int modes, int redraw) override;
    void ExitMode(int modes, int redraw) override;
    int GetActiveModes() override;
    int MayEnterMode(int mode) override;
    void ConvertToFreeForm(bool keyPerFrame) override;
    void ConvertToFootSteps(bool keyPerFrame, bool flattenToZ) override;
    int ConvertFromBuffer() override;
    int PasteFromBuffer() override;
    int GetTalentFigMode() override;
    void SetTalentFigMode(int on) override;
    void AdjustTalentPose() override;
    bool IsKavelDeleted() override;

    // Settings.
    int GetDisplaySettings() override;
    void SetDisplaySettings(int mask) override;
    int DisplayPrefsDlg() override;
    int GetDynamicsType() override;
    void SetDynamicsType(int type) override;
    float GetGravAccel() override;
    void SetGravAccel(float acceleration) override;
    int GetAdaptLock(int index) override;
    void SetAdaptLock(int index, int on) override;
    int GetDisplayBuffer() override;
    void SetDisplayBuffer(int on) override;
    int GetDisplayBufferTraj() override;
    void SetDisplayBufferTraj(int on) override;
    void SetFSGaitMode(int gait) override;
    int GetFSGroundDuration() override;
    void SetFSGroundDuration(int ticks) override;
    int GetFSAirDuration() override;
    void SetFSAirDuration(int ticks) override;
    void MultipleFSDlg() override;
    void DoSetMultipleKeysDlg() override;
    int GetVisibleBefore() override;
    void SetVisibleBefore(int count) override;
    int GetVisibleAfter() override;
    void SetVisibleAfter(int count) override;
    bool GetKeyHighlight() override;
    void SetKeyHighlight(bool on) override;
    bool GetEnableSubAnims() override;
    void SetEnableSubAnims(bool on) override;
    bool GetManipSubAnims() override;
    void SetManipSubAnims(bool on) override;
    bool GetShowAllTracksInTV() override;
    void SetShowAllTracksInTV(bool on) override;
    bool GetShowKavelInTrackBar() override;
    void SetShowKavelInTrackBar(bool on) override;
    void RefreshRollouts() override;
    bool GetLockCom() override;

    // Layers.
    int NumLayers() override;
    void CreateLayer(int index, const char* name) override;
    void DeleteLayer(int index) override;
    bool CollapseAtLayer(int index) override;
    bool GetLayerActive(int index) override;
    void SetLayerActive(int index, bool on) override;
    const char* GetLayerName(int index) override;
    void SetLayerName(int index, const char* name) override;
    int GetCurrentLayer() override;
    void SetCurrentLayer(int index) override;
    void UpdateAfterLayerChange() override;
    bool GetLimbRetargetState(int limb) override;
    void SetLimbRetargetState(int limb, bool on) override;
    INode* GetRetargetRefKav() override;
    int SetRetargetRefKav(INode* node) override;
    void RetargetToBaseLayer(bool keysOnly) override;
    void RetargetToReferenceKavel(bool keysOnly) override;

    // Motion flow, mixer and preferred clips.
    IMoFlow* GetMoFlow() override;
    void UnifyMotion() override;
    const char* GetClipAtTime(int t) override;
    IMixer* GetMixer() override;
    void ClearPrefClips() override;
    bool AddPrefClip(const char* clipName, int probability) override;
    bool DeletePrefClip(const char* clipName) override;
    int IsPrefClip(const char* clipName) override;
    const char* GetCurrentClip() override;
    int NumPrefClips() override;
    const char* GetPrefClip(int index) override;
    int GetPrefClipProb(int index) override;
    IMixer8* GetMixer8() override;

    // Queries about nodes and joints.
    int MaxNumNodes() override;
    int MaxNumLinks() override;
    bool GetIdLink(INode* node, int& part, int& link) override;
    Control* GetHorizontalControl() override;
    Control* GetVerticalControl() override;
    Control* GetTurnControl() override;
    INode* GetRotParentNode(int part, int link) override;
    INode* GetPosParentNode(int part, int link) override;
    Quat GetParentNodeRot(int t, int part, int link) override;
    Point3 GetParentNodePos(int t, int part, int link) override;
    void GetClavicleVals(int t, int part, float& a, float& b) override;
    void GetHingeVal(int t, int part, float& value) override;
    void GetHorseAnkleVal(int t, int part, float& value) override;
    void GetPelvisVal(int t, float& value) override;
    void GetFingerVal(int t, int part, int link, float& value) override;
    int GetIKActive(int t, int part) override;

    // Xtras.
    INode* CreateXtra(int links, const char* name) override;
    INode* CreateXtraOpposite(INode* node, bool withChildren) override;
    INode* GetXtraOpposite(INode* node) override;
    bool DeleteXtra(INode* node) override;
    bool AttachXtra(INode* xtra, INode* parent) override;
    void SetXtraName(INode* node, const char* name) override;
    const char* GetXtraName(INode* node) override;

    // Twist of chains.
    int ZeroTwist(int part) override;
    int ZeroAll(int part) override;
    int SmoothTwist(int part, float bias) override;

    // Scene storage.
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

    // Extra tracks of the nodes.
    void ClearAllSubAnimKeys();
    void CreatePosSubAnims(Control* controller, bool onlyIfMissing) override;
    void CreateRotSubAnims(Control* controller, bool onlyIfMissing) override;
    void CreateScaleSubAnims(Control* controller, bool onlyIfMissing) override;
    void SetPosSubAnim(const Point3& position, int t, INode* node, bool world) override;
    void SetRotSubAnim(const Quat& rotation, int t, INode* node, bool world) override;
    void SetScaleSubAnim(const ScaleValue& scale, int t, INode* node) override;
    void CollapseAllPosSubAnims(bool perFrame, bool keep) override;
    void CollapseAllRotSubAnims(bool perFrame, bool keep) override;
    void CollapseRotSubAnims(bool perFrame, bool keep, INode* node) override;
    void CollapsePosSubAnims(bool perFrame, bool keep, INode* node) override;

    // ---- footsteps/ ----

    // Footsteps: creation, keys, changes of many.
    int GetFSAppendState() override;
    void SetFSAppendState(int state) override;
    int GetFSCreateState() override;
    void SetFSCreateState(int state) override;
    int GetFSGaitMode() override;
    int AddFootprint(Point3 position, float heading, Matrix3 matrix, int where) override;
    void AddMultipleFootprints(MultFprintParams& parameters) override;
    void NewFootprintKeys() override;
    void BendFootprints(float angle) override;
    void ScaleFootprints(float factor) override;
    void ApplyPendingFootstepChanges();  // ends a floating paste
    bool UnifyMotion(int start, int end, bool quiet);  // false: the user changed his mind

    // ---- figure/ ----

    // Creation: the record from the structure settings, then the nodes from the record.
    void BuildRecordFromStructureParams(const Point3& position, float height, float angle);
    void BuildRigNodes(Interface* creation);  // null outside interactive creation
    void CreatePartNodes(int part, int count, Interface* creation);
    INode* CreatePartLinkNode(int part, int link, Interface* creation);
    void LayoutHandDigits(int arm, int fingers, int linksPerFinger);
    void ParentTwistLinks();
    void ReparentThighs(bool trianglePelvis);
    void ReparentClavicles(bool triangleNeck);
    bool ThighsHangFromSpine();
    bool ClaviclesHangFromNeck();
    void ShadeXtraNodes(int xtraId);

    // Body meshes.
    int GetBodyType() override;
    void SetBodyType(int style) override;
    void ApplyBodyType(int style);
    void AssignBodyKind(int part, int link, SkelObject& object);
    void UpdateHandObjects(bool hands, bool fingers);
    void UpdateHandObjectsForeFeet();
    void UpdateHandObjectsKnuckles();

    // Names of nodes.
    std::string MakeNodeName(int part, int link);
    void NameNode(INode* node, int part, int link);
    void RenameAllNodes();
    void RenameXtraNodes(int xtra);

    // The whole figure, also as an external reference.
    float GetHeight() override;
    void SetHeight(float height, int keepFeetOnGround) override;
    const char* CopyPosture(int kind, bool unused1, bool unused2, bool unused3) override;
    void SetLegAnkleAttach(float attachment, int leg);
    void PrepareForXRef() override;
    void ClearXRefState() override;
    void TakeXRefFigure(INode* other) override;

    // Link counts. changeRecord: the record is reshaped too, else it is already.
    void SetPartLinkCount(int part, int count, bool changeRecord);
    void SetPartLinkCountFromRollout(bool viaCreation, int part, int count);
    void SetSelectedXtrasLinkCount(HWND panel, int count, bool skipTrackResize);
    void ResizeNodeChain(INode** nodeRow, INode** endNodeSlot, int part, int endNodePart, int oldCount,
                         int newCount, int linkOffset, int endNodeLink);
    void ResizeTwistChain(int twistPart, int newCount, bool changeRecord, int oldCount, int parentPart,
                          int parentLink);
    void AddProp(int part, bool changeRecord);
    void RemoveProp(int part, bool changeRecord);
    void DeleteRigNode(INode* node, Interface* host, int fallbackPart);

    // Digits, arms and twist links.
    void SetArms(int on, bool changeRecord);
    void SetDigitStructure(int part, int digits, int linksPerDigit, bool changeRecord, bool shortThumb,
                           bool handsNew);
    void SetTwistLinks(bool on);

    // The structure page.
    void LoadStructureParamsFromRig();
    void SetStructureControlsFromParams(HWND window);
    void ApplyStructureEnableStates(HWND window);
    void LayoutStructureSections();
    void RefreshStructureChecks(HWND window);
    void RefreshStructureRollout();
    void UpdateStructureControls(HWND window);
    void UpdateStructureControlsIfOpen(HWND window);
    int OnStructureCommand(HWND window, WPARAM wParam, LPARAM lParam);
    int OnStructureSpinner(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
    void RefreshHeightSpinner();

    // Xtra chains, by index.
    INode* AddXtraChain(int links, int parentPart, int parentLink);
    bool AddOppositeXtra(int xtra);
    bool RemoveXtra(int xtra, bool saveUndo);
    void AttachXtraToNode(int xtra, INode* parent, bool resetOrientation, bool refresh);
    bool CanAttachXtraToNode(int xtraId, INode* node);
    void SeparateOverlappingXtra(int xtra);
    void SortXtras();
    void CollectXtraTree(int part, int link, int level, std::vector<int>& order);

    // The Xtras panel.
    void InitXtrasPanel(HWND window);
    void EnableXtrasPanel(HWND window);
    void XtrasPanelCommand(HWND window, WPARAM wParam, LPARAM lParam);
    void FillXtraListBox();
    void UpdateXtraControls();
    void UpdateXtraCreateButtons();
    void SyncXtraListFromScene();
    void SelectXtraNodesInScene();
    void CreateXtraFromPanel(HWND window, int links);
    void CreateOppositesFromPanel(HWND window);
    void DeleteSelectedXtras(HWND window);
    void RenameCurrentXtra(HWND window);
    void AttachSelectedXtras(INode* node);

    // The motion panel.
    void BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) override;
    void EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) override;
    void AddMotionPanelRollouts(IObjParam* ip, int selectionKind, bool rebind, bool refreshKeyInfo);
    void AddKeyframingRollouts(IObjParam* ip);
    void RebuildMotionPanel();
    void RefreshRollouts(bool full, bool refreshKeyInfo);
    int UpdateSelectedPart();  // the kind of what is selected
    void UpdateFootstepCreationButtons();
    void UpdateFootstepSelectionButtons();
    void UpdateKeyInfoFootstepButton();

    // What of the rig is shown.
    void ApplyBoneObjectDisplay();
    void ApplyFingerDisplay();
    void ApplyToeDisplay();
    void ApplyTwistLinkDisplay();
    void SetDisplayFootsteps(int on);
    void SetDisplayFootstepNumbers(int on);
    void RefreshDisplayButtons();
    void UpdateBoneObjectButton();
    void UpdateFootstepDisplayButton();

    // Drawing in the viewports.
    int DrawRigExtras(int t, ViewExp* view, unsigned flags);
    int DrawNodeExtras(int part, int link, int t, INode* node, ViewExp* view, unsigned flags, bool hitTest,
                       bool* hit);
    int DrawNodeMarkers(int part, int link, int t, ViewExp* view, unsigned flags);
    int DrawLimbPivotMarker(int part, int t, INode* node, ViewExp* view, unsigned flags);
    int DrawLegStateLabel(int part, int link, ViewExp* view, Box3* box);  // with a box: only measures
    int GetNodeWorldBox(int part, int link, int t, INode* node, ViewExp* view, Box3& box);
    int DrawLayerGhosts(int t, ViewExp* view, unsigned flags);
    void DrawLayerGhost(SkeletonRecord& layer, ViewExp* view, GraphicsWindow* window, const Matrix3& world,
                        int t, const Point3& colour);
    void GetLayerGhostsBox(int t, INode* node, ViewExp* view, Box3& box);

    // ---- keytools/ ----

    // Which parts may be keyed, and keys on all of them.
    int SetMultipleKeys() override;
    Control* GetPartController(int part, int link);
    bool CollectSelectedParts(PartFlags& parts);
    bool FilterKeyableParts(PartFlags& parts, bool showMessage, bool clearRefused);
    void BuildSelectedLinkMasks(LinkTrackMasks& masks);
    LinkTrackSet GetSelectedLinkMask(int part, bool allLinks, int trackFlag);
    LinkTrackSet GetFlaggedLinkMask(int part, const int (&flags)[part::StandardCount][kMaxLinks]);
    bool MayKeyInCurrentMode(bool showMessage);
    bool MayKeyAtTimeWithFootsteps(int t, bool showMessage);
    bool MayKeyLimbOnLayer(int part, bool showMessage);
    // The masks gain the links that a chain keys along.
    void SetKeysOnParts(int t, int mode, const PartFlags& parts, LinkTrackMasks& masks);
    void InvalidateCurveKeysAt(int t, const PartFlags& parts, const LinkTrackMasks& masks, int part,
                               int link);

    // IK objects and kinds of IK keys.
    void SetOsObject(INode* node) override;
    INode* GetOsObject() override;
    void SetPlantedKey(int t, INode* node) override;
    void SetSlidingKey(int t, INode* node) override;
    void SetFreeKey(int t, INode* node) override;
    void SetIKKeyKindAtTime(int t, int kind, int part, int link);
    void SetIKKeyKindOnSelection(int kind, bool useCurrentTime, int t);
    void ApplyKindTCBDefaults(int part, int kind);
    void SetIKSpaceOrJoinOnSelection(int control, int value);
    void SetIKBlendOrTensionOnSelection(int control, float value);
    void SetIKObjectFromParts(int limb, int objectPart, int objectLink);
    void UpdateIKObjectMatrixForPart(int part, int t);
    void InitIKKeyRollout(HWND window);
    void UpdateIKKeyRollout();
    void RefreshIKKeyControls();
    void OnIKSpinnerChanged(int control);
    void OnIKSpinnerReleased(int control);

    // The head's target.
    void SetHeadObject(INode* node) override;
    INode* GetHeadObject() override;
    void InitHeadTargetRollout(HWND window);
    void UpdateHeadTargetRollout();
    void StartHeadTargetPick();
    void OnHeadBlendChanged(int control);
    void OnHeadBlendAccepted(int control);

    // The key-info page.
    void InitKeyInfoRollout(HWND window);
    void UpdateKeyInfoRollout();
    void RefreshKeyInfoUI();
    void LayoutKeyInfoSections();
    bool CanSetIKKeysOnSelection(bool& anyLimbKeys);
    bool SelectionHasKeys();
    int IsKeyActionEnabled(int action);
    void GoToAdjacentKey(bool previous);
    void SetCurrentKeyTime(int control);
    void FinishKeyTimeEdit(int control);
    void UpdateKeyTimeSpinner();
    void SetBodyKeyValue(int control);
    void FinishBodyKeyEdit(int control);
    void UpdateHorizontalKeySection();
    void UpdateVerticalKeySection();
    void SetPropKeyPosSpace(HWND section);
    void SetPropKeyRotSpace(HWND section);
    void UpdatePropKeySection();
    void InitKeyParamsSection(HWND section);
    void UpdateKeyParamsSection();
    void UpdateKeyPositionSpinners();
    void ApplyKeyParamsSpinner(WPARAM wParam, HWND section);
    void FinishKeyParamsEdit(WPARAM wParam);

    // Links with keys of their own.
    void SetSeparateTracks(int part, int on) override;
    int GetBodySpaceNeckRotation() override;
    void SetLimbSeparateTracks(int limb, bool on);
    void SetDigitSeparateTracks(int digits, bool on, bool quiet);
    int GetXtrasSeparateTracksState();  // -1 mixed
    void InvalidatePartCurves(int part, bool relabel);

    // Clearing, mirroring, held limbs, bent paths.
    void ClearAllAnimation() override;
    void ClearSelectedAnimation() override;
    int Mirror() override;
    int MirrorInPlace() override;
    bool Mirror(bool inPlace);
    void SetLimbAnchor(int limb);
    void BendHorizontalKeys(float angle);
    void FinishPathBend();
    void CollapseMoveAllMode();

    // The keyframing-tools page, and which of its buttons work.
    void InitKeyframingToolsRollout(HWND window);
    void UpdateKeyframingToolsRollout();
    void UpdateKeyframingButtonsEnable();
    void FillXtraTracksCombo(HWND window);
    void GetKeyButtonStates(int& maySet, int& mayUpdate, int& third, bool skipComCheck, bool checkRetarget);
    bool IsKeyToolActionEnabled(int action);
    bool IsLimbGroupSelected(int part);
    bool IsRetargetedLimbSelected();
    bool SelectionHasKeyAt(int t);

    // Tracks of the centre of mass, in step with the host's tool.
    void SetTrackSelection(int selection) override;
    int GetTrackSelection() override;
    void SetLockCom(bool on) override;
    void ModeChanged(CommandMode* oldMode, CommandMode* newMode) override;
    void proc(Interface* ip) override;  // the axis changed
    bool SyncCOMTrackMaskFromHostTool();
    void RefreshAfterCOMTrackChange();
    void UpdateLocalCoordsFlagFromSelection();

    // Twist poses.
    int NumTwistPoses(int limb) override;
    int CreateTwistPose(int limb) override;
    bool SetTwistPose(int limb, int index) override;
    bool DeleteTwistPose(int limb, int index) override;
    int SetDefaultTwistPoses(int limb) override;
    bool SetTwistPoseName(int limb, int index, const char* name) override;
    bool SetTwistPoseTwist(int limb, int index, float degrees) override;
    bool SetTwistPoseBias(int limb, int index, float bias) override;
    const char* GetTwistPoseName(int limb, int index) override;
    float GetTwistPoseTwist(int limb, int index) override;
    float GetTwistPoseBias(int limb, int index) override;
    void ApplyTwistPose(int limb, int index, int oppositeToo) override;
    TwistPoseTable* GetTwistPoseTable(int part);
    int GetCurrentTwistPoseIndex(int part);
    bool SetCurrentTwistPose(int part, int index);
    void SaveTwistPosesToGlobals();  // for the next rig
    bool NextTwistPose();
    bool PreviousTwistPose();
    void UpdateTwistPoseRollout();

    // ---- files/ ----

    // Figure files.
    int SaveFigFile(const char* fileName) override;
    int LoadFigFile(const char* fileName, bool redraw, bool showMessages) override;
    int LoadFigNoTwists(const char* fileName, bool redraw, bool showMessages) override;
    int LoadFigJustTwists(const char* fileName, bool redraw, bool showMessages) override;
    int LoadFigureFile(const char* path, bool waitCursor, int promptMode, bool undo, bool structure,
                       bool twists);
    bool LoadFigureDialog(bool redraw, int flag);
    bool SaveFigureDialog();

    // Motion, footstep and capture files.
    int SaveFileDlg() override;
    void LoadFileDlg() override;
    int SaveStpFile(const char* fileName) override;
    int LoadStpFile(const char* fileName, bool redraw, bool showMessages, bool matchStructure,
                    bool zeroHeight, bool loadHostObjects, bool promptForDuplicates, bool retargetHeight,
                    bool retargetLimbSizes, bool scaleIKObjectSize, bool loadExtraTracks,
                    const std::vector<std::string>* hostObjects,
                    const std::vector<NamedTrack>* extraTracks) override;
    int SaveKavFile(const char* fileName, bool saveExtraTracks, bool saveHostObjects,
                    const std::vector<NodeTrack>* extraTracks, const INodeTab* hostObjects) override;
    int SaveKavFileSegment(const char* fileName, int start, int end, int keyPerFrame, bool saveExtraTracks,
                           bool saveHostObjects, const std::vector<NodeTrack>* extraTracks,
                           const INodeTab* hostObjects) override;
    int LoadMocapFile(const char* fileName, bool redraw, bool showMessages, int option) override;
    int LoadMotionFile(const char* path, bool waitCursor, int promptMode, bool undo);
    int OpenMotionFile(bool waitCursor, bool load, bool undo, bool footstepsToo, bool resetPlacement,
                       int historyKind, bool useHistory);
    int LoadCaptureFile(const char* path, bool waitCursor, int promptMode, bool undo, int option);
    int OpenCaptureFileDialog(bool waitCursor);
    void LoadLayerFileDlg(int layer);
    int SaveMotionDialog();
    int SaveMotionSegment(const char* path, int start, int end, int keyPerFrame);
    int SaveKavfileSegmentI(const char* path, int start, int end, int keyPerFrame, MotionFileInfo& header);
    int SaveMotionWithHostObjects(const char* path);
    bool LoadCopyCollectionsDialog();
    bool SaveCopyCollectionDialog();
    void EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) override;

    // ---- copypaste/ ----

    // Copy collections.
    void DeleteAllCopies(int kind, int withUndo) override;
    int NumCopies(int kind) override;
    int DeleteCopy(int kind, const char* name) override;
    const char* GetCopyName(int kind, int index) override;
    void SetCopyName(int kind, int index, const char* name) override;
    int NumCopyCollections() override;
    ICopyCollection* FindCopyCollection(const char* name, int& index) override;
    ICopyCollection* GetCopyCollection(int index) override;
    ICopyCollection* CreateCopyCollection(const char* name) override;
    bool DeleteCopyCollection(int index) override;
    void DeleteAllCopyCollections() override;
    int SaveCopyPasteFile(const char* fileName) override;
    int LoadCopyPasteFile(const char* fileName) override;
    CopyCollection* NewCopyCollection(const char* name, bool withUndo);
    bool DeleteCopyCollection(int index, bool withUndo);
    void SetActiveCopyCollection(int index);
    void UpdateCopyPasteRollout(bool refresh);

    // Copying. Without nodes the selection.
    IKavelCopy* CopyKavPosture(ICopyCollection* collection, const INodeTab* nodes, int snapshotType) override;
    IKavelCopy* CopyKavPose(ICopyCollection* collection, int snapshotType) override;
    IKavelCopy* CopyKavTrack(ICopyCollection* collection, const INodeTab* nodes, int snapshotType) override;
    CopyInfo* CopyToCollection(CopyCollection& collection, int copyType, const INodeTab* nodes,
                               int snapshotType, bool beginHold);
    CopyInfo* CopyIntoActiveCollection();
    void DeleteCurrentCopy();

    // Pasting.
    int PastePosture(int kind, bool opposite, const char* copyName) override;
    bool PasteKavPosture(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal, bool vertical,
                         bool turn, bool byVelocity) override;
    bool PasteKavPose(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal, bool vertical,
                      bool turn, bool byVelocity) override;
    bool PasteKavTrack(IKavelCopy* copy, bool opposite, bool horizontal, bool vertical, bool turn) override;
    bool PastePostureToXtras(IKavelCopy* copy, const INodeTab* nodes, int pasteMode) override;
    bool PasteTrackToXtras(IKavelCopy* copy, const INodeTab* nodes) override;
    bool PasteCopy(CopyInfo* copy, int oppositeMode, int pasteMode, const INodeTab* targets, bool horizontal,
                   bool vertical, bool turn, bool byVelocity, bool beginHold);
    bool PasteCaptureBuffer(bool beginHold);
    bool PasteCurrentCopy(bool opposite);
    bool PasteCurrentCopyToSelectedXtras();

    // Animation layers and their files.
    bool SaveKavelAnimationLayer(const char* fileName, int layer) override;
    bool LoadKavelAnimationLayer(const char* fileName, int layer) override;
    bool SaveKavelBaseAnimationLayer(const char* fileName, int hostObjectMode, const INodeTab* hostObjects,
                                     int extraTrackMode, const std::vector<NodeTrack>* extraTracks) override;
    bool LoadKavelBaseAnimationLayer(const char* fileName, bool matchStructure, bool zeroHeight,
                                     bool promptForDuplicates, int retargetType, bool scaleIKObjectSize,
                                     int hostObjectMode, const std::vector<std::string>* hostObjects,
                                     int extraTrackMode, const std::vector<NamedTrack>* extraTracks) override;
    void InsertLayerAboveCurrent();
    void DeleteCurrentLayer();
    void SaveLayerFileDlg(int layer);
    bool IsLayerActionEnabled(int action);
    void LayersRolloutCommand(int control);
    void UpdateLayersRollout();

    // Retargeting: marked limbs keep their place over other motion.
    void Retarget();
    void RetargetLimbs(SkeletonRecord& source);
    void AdoptReferenceAnimation(SkeletonRecord& reference);
    int SetRetargetReference(INode* node);
    bool IsValidRetargetReference(INode* node);
    void ToggleLimbRetarget(int limb);
    void ChangeLimbRetargetState(int limb, bool on);
    void SetLimbRetargetFlag(LimbRecord& limb, bool on);
    void ApplyRetargetFlagsToLayers(bool on);
    void MarkIKObjectLimbsRetargeted();

    // ---- mocap/ ----

    // The figure of a motion-capture talent.
    int SaveTalentFigFile(const char* fileName) override;
    int SaveTalentPoseFile(const char* fileName) override;

    // ---- motionflow/ ----

    // Random motion and crowds.
    void RunRandomMotionDialog(HWND parent);
    // others: null unless the flow makes it for several rigs.
    void CreateRandomMotion(IParamBlock2* block, RandomMotionFiles* others, const Matrix3& start, int startTime);
    int GetRandomStartTime();
    void GetRandomStartTransform(Matrix3& transform, IParamBlock2* block);
    int IsReadyForCrowdComputation(int mode);
    bool IsTimeInLastScriptItem(int t);

    // ---- ui/ ----

    // Switching modes, and conversions between footsteps and free form.
    void EnterFigureMode();
    void EnterFigureModeEx(bool withUndo);
    void ExitFigureMode(bool refresh);
    void ExitFigureModeEx(bool refresh, bool withUndo);
    void EnterMotionFlowMode();
    void ExitMotionFlowMode();
    void EnterMixerMode(bool withUndo);
    void ExitMixerMode(bool redraw);
    void EnterBufferMode();
    void ExitBufferMode();
    void EnterScaleStrideMode();
    void ExitScaleStrideMode();
    void EnterMoveAllMode();
    void ExitMoveAllMode();
    void ResyncMixerRecord();
    void PropagateFigureToLayers();
    void ConvertToFreeForm();
    int ConvertToFootSteps();

    // Kinds of rotation keys, the move-all offset, the rig's name.
    bool GetEulerActive(int part) override;
    int GetEulerOrder(int part) override;
    bool SetEulerActive(int part, int order) override;
    bool SetQuaternionActive(int part) override;
    bool SetEulerOrder(int part, int order) override;
    int CollapseMoveAllMode(int showMessage) override;
    const char* GetRootName() override;
    void SetRootName(const char* name, bool renameNodes) override;
    void ResetAllLimbKeys() override;
    bool CanCollapseMoveAll();
};

}  // namespace kavel
