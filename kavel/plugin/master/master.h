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

// These two are types of the host and so stand outside kavel. Declared inside the namespace they
// would be new, unrelated types, and a pointer to one would not fit what the host expects.
class Box3;
class GraphicsWindow;

namespace kavel {

// Names alone are enough for pointers and references, so a change inside one of these types does
// not rebuild the users of this header. Code that looks into one, or deletes it, has to include
// its own header.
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

// In an object with several bases, pointers to the bases differ in address. A void pointer may
// therefore be cast back just to the type it was made from: the notification handlers cast to
// KavMaster because &master was registered as a KavMaster. Whoever registers the object through
// one of its bases has to cast back to that base.
class KavMaster : public ReferenceTarget,
                  public TimeChangeCallback,
                  public EventUser,
                  public CommandModeChangedCallback,
                  public AxisChangeCallback,
                  public IKavMaster12,
                  public IKavMasterInternal,
                  public ISystemXRef {
  public:
    // The class descriptor passes 0 for the rigs that the host creates or loads. A scratch master
    // is registered for the notifications marked scratchToo and no others, so the closing of a
    // scene and a change of ticks per frame pass it by. Explicit, so that a stray int does not
    // turn into a rig.
    explicit KavMaster(int loading);  // 1: a work area that is never in the scene
    // The host keeps the plain address given to RegisterMasterNotifications.
    // UnregisterMasterNotifications has to run with the same address before the object is gone, or
    // a later notification would reach freed memory.
    ~KavMaster() override;

    // The records are public, and free functions such as the notification handlers read and write
    // them directly, so a changed field has users beyond this class. They are built in this order
    // and destroyed in reverse, life first and nodes last: a record whose destructor needs another
    // has to stand below it.
    RigNodes nodes;
    // records.record can be null. OnFigureRefresh and OnTimeUnitsChanged test it before use, while
    // CheckTicksPerFrame relies on its caller having done so.
    RigRecords records;
    RigPlacement placement;
    // evaluation.savedTicksPerFrame is the frame length to which the base layer was last fitted.
    // It has to change together with that layer: set alone, it would make the next check see no
    // difference and leave the layer as it was.
    EvaluationState evaluation;
    IKObjects ik;
    DisplaySettings display;
    // These modes belong to one rig. The global modeSwitches are common to all rigs, and
    // ResetClassParams resets those switches without touching this record.
    ModeState modes;
    // While footstepDeleteUser is not 0, OnSceneClosing calls SetFootstepDeleteUser(master, 2),
    // and does so before it clears the node tables.
    FootstepState footsteps;
    FigureEdits figure;
    PendingEdits edits;
    RetargetState retarget;
    CrossReference xref;
    // OnTimeUnitsChanged calls sources.moflow without a test, so it has to be set in a rig whose
    // nodes stand in the scene.
    MotionSources sources;
    // life.actionCallback may be empty. While it is active in the curve action table the host
    // holds its raw pointer, so it has to be deactivated before it is reset or replaced.
    MasterLife life;

    // ---- plugin/ ----

    // The class.
    void GetClassName(CStr& name) override;
    // SuperClassID and ClassID have to give the same pair as the class descriptor,
    // SUPER_CLASS_SYSTEM and MASTER_CLASS_ID. By this pair the host finds the descriptor for an
    // object in a scene file.
    unsigned SuperClassID() override;
    Class_ID ClassID() override;
    // The remap directory pairs originals with their clones during one copying. Going through it
    // lets a thing shared by several copied objects be cloned once and stay shared among the
    // clones.
    ReferenceTarget* Clone(RemapDir& remap) override;

    // References, sub-animations and parameter blocks.
    int NumRefs() override;
    // An index runs from 0 to NumRefs() - 1 and has to mean the same target here and in
    // SetReference, since the host replaces targets by index. A new numbering also touches scenes
    // already saved, whose references are stored by number.
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    // The host calls this when a referenced target sends a message. A plain pointer kept to a
    // target has to be dropped when the message says that the target is being deleted.
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    int NumSubs() override;
    Animatable* SubAnim(int i) override;
    // Shares the numbering of SubAnim, 0 to NumSubs() - 1. A track added or moved in one has to be
    // added or moved in the other, or the host lists it under the name of its neighbour.
    CStr SubAnimName(int i) override;
    int ParamBlockCount() override;
    IParamBlock2* ParamBlockAt(int i) override;
    // An id is the block's own number and need not equal its place in ParamBlockAt. With two
    // blocks of ids 3 and 7, place 1 holds id 7.
    IParamBlock2* ParamBlockById(int id) override;

    // The node tables, filled as the monitors of the nodes report.
    void CollectSystemNodes(INodeTab& nodes, int context) override;
    void RescaleWorldUnits(float factor) override;
    bool PartHasSharedTrack(int part) override;
    int SharedTrackKeyIKKind(int part, int key) override;

    // Nodes and their marks by part and link. What lies outside the tables reads as null or 0 and is not
    // written.
    INode* GetNode(int part, int link) override;

    // The Delete key.
    void Notify() override;

    // Telling the host and the open pages what changed.
    int NotifyDependents(Interval changed, unsigned part, int message, unsigned classes = 0xFFFFFFF0,
                         bool propagate = true, ReferenceTarget* about = nullptr) override;
    void MouseCycleStarted(int t) override;

    // Queries about keys and footsteps, and ranges of time.
    void GetCurrentRange(Interval& range) override;

    // Layers and in-place mode.
    bool IsUpperLayerActive() override;
    bool IsBaseWithLayersAndSwitches() override;

    // Keying of parts, and of the selection where part or link is negative.
    int SetKey(int t, INode* node, int horizontal, int vertical, int turn) override;
    void SetSnapKey(int t, INode* node) override;
    void ResetAllLimbKeys() override;

    // Reading and writing places of nodes.
    ScaleValue GetKavelScale(int t, INode* node) override;
    Point3 GetKavelPosition(int t, INode* node) override;
    Quat GetKavelRotation(int t, INode* node, int relative) override;
    // The flag stands first here and makes the scale relative. In the setters of position and
    // rotation the flag stands last and is about setting a key, so a call cannot be carried over
    // by exchanging the value alone.
    void SetKavelScale(int relative, const ScaleValue& scale, int t, INode* node) override;
    void SetKavelPosition(const Point3& position, int t, INode* node, int setKey) override;
    void SetKavelRotation(const Quat& rotation, int t, INode* node, int setKey) override;

    // Batches of transforms.
    void BeginSetValues() override;
    // Closes what BeginSetValues opened. A caller that leaves its batch early, for example on an
    // error, still has to come through here, or the batch stays open.
    void EndSetValues() override;
    void SetPartTransform(int t, const Matrix3& world, int part, int link) override;
    // The rotation is a reference that is not const, unlike in SetKavelRotation. A temporary
    // cannot be passed, and a caller that needs the value afterwards should keep a copy.
    void SetPartRotation(int t, Quat& rotation, int part, int link) override;

    // Structure, for other plug-ins and scripts.
    int GetBodySpaceNeckRotation() override;
    void SetBodySpaceNeckRotation(bool on) override;
    // The setter, SetSeparateTracks, is defined with the key tools and not beside this getter, so
    // a change in what the flag means touches two folders.
    int GetSeparateTracks(int part) override;
    int GetArms() override;
    void SetArms(int on) override;
    int GetNumLinks(int part) override;
    // Both arguments are ints, so an exchange compiles unseen: SetNumLinks(4, 2) gives part 4 two
    // links, not part 2 four links.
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
    // Addressed by part alone. The bias of a twist pose is reached another way, by limb and index
    // through SetTwistPoseBias.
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
    // Inside the body the parameter hides the field of the same name: modes is the int, and the
    // rig's ModeState has to be written this->modes. The same holds for ExitMode.
    void EnterMode(int modes, int redraw) override;
    void ExitMode(int modes, int redraw) override;
    int GetActiveModes() override;
    int MayEnterMode(int mode) override;
    void ConvertToFreeForm(bool keyPerFrame) override;
    void ConvertToFootSteps(bool keyPerFrame, bool flattenToZ) override;
    int ConvertFromBuffer() override;
    int PasteFromBuffer() override;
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
    // The duration is in ticks, not in frames. At 160 ticks per frame, 10 frames are passed as
    // 1600; at 200 ticks per frame the same 1600 are 8 frames.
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
    // The caller does not own the text. If it is needed after the layer is renamed or deleted, it
    // has to be copied first.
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
    // Clips are added, deleted and looked for by name but listed by index. A walk goes from 0 to
    // NumPrefClips() - 1 and uses one index for both the name and its probability.
    int GetPrefClipProb(int index) override;
    IMixer8* GetMixer8() override;

    // Queries about nodes and joints.
    int MaxNumNodes() override;
    int MaxNumLinks() override;
    // The way back from a node to the pair that GetNode takes. The answer comes through the two
    // references, and they are to be used when the result is true.
    bool GetIdLink(INode* node, int& part, int& link) override;
    Control* GetHorizontalControl() override;
    Control* GetVerticalControl() override;
    Control* GetTurnControl() override;
    INode* GetRotParentNode(int part, int link) override;
    INode* GetPosParentNode(int part, int link) override;
    Quat GetParentNodeRot(int t, int part, int link) override;
    Point3 GetParentNodePos(int t, int part, int link) override;
    // This and the four joint queries below hand their values back through references and return
    // nothing. A caller cannot learn from them whether the part has such a joint, so it has to
    // know that beforehand or give the variables a value of its own first.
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
    // Runs on an object that Create has just made. A field for which the file holds nothing keeps
    // the value from the constructor unless this method sets it.
    IOResult Load(ILoad* load) override;

    // Extra tracks of the nodes.
    void CreatePosSubAnims(Control* controller, bool onlyIfMissing) override;
    void CreateRotSubAnims(Control* controller, bool onlyIfMissing) override;
    void CreateScaleSubAnims(Control* controller, bool onlyIfMissing) override;
    void SetPosSubAnim(const Point3& position, int t, INode* node, bool world) override;
    void SetRotSubAnim(const Quat& rotation, int t, INode* node, bool world) override;
    // There is no world flag as there is for position and rotation, so the caller cannot choose
    // the space in which the scale is given.
    void SetScaleSubAnim(const ScaleValue& scale, int t, INode* node) override;
    // perFrame and keep are two bools side by side, and an exchange compiles unseen. Their order
    // is the same in the four collapsing calls; the two that work on a single node take it last.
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
    // The parameters are not const, so the call may write into them. A caller that adds several
    // series should not count on finding its values unchanged.
    void AddMultipleFootprints(MultFprintParams& parameters) override;
    void NewFootprintKeys() override;
    void BendFootprints(float angle) override;
    void ScaleFootprints(float factor) override;

    // ---- figure/ ----

    // Body meshes.
    int GetBodyType() override;
    void SetBodyType(int style) override;

    // The whole figure, also as an external reference.
    float GetHeight() override;
    void SetHeight(float height, int keepFeetOnGround) override;
    void PrepareForXRef() override;
    void ClearXRefState() override;
    void TakeXRefFigure(INode* other) override;

    // ---- keytools/ ----

    // Which parts may be keyed, and keys on all of them.
    int SetMultipleKeys() override;

    // IK objects and kinds of IK keys.
    void SetOsObject(INode* node) override;
    INode* GetOsObject() override;
    void SetPlantedKey(int t, INode* node) override;
    void SetSlidingKey(int t, INode* node) override;
    void SetFreeKey(int t, INode* node) override;

    // The head's target.
    void SetHeadObject(INode* node) override;
    INode* GetHeadObject() override;

    // Links with keys of their own.
    void SetSeparateTracks(int part, int on) override;

    // Clearing, mirroring, held limbs, bent paths.
    void ClearAllAnimation() override;
    void ClearSelectedAnimation() override;
    int Mirror() override;
    int MirrorInPlace() override;

    // Tracks of the centre of mass, in step with the host's tool.
    void SetTrackSelection(int selection) override;
    int GetTrackSelection() override;
    // The getter, GetLockCom, stands with the settings of plugin/. This setter is defined with the
    // tracks of the centre of mass, which the lock concerns.
    void SetLockCom(bool on) override;
    void ModeChanged(CommandMode* oldMode, CommandMode* newMode) override;
    // The small letter is the host's own spelling. Under another name the function would no longer
    // override that of AxisChangeCallback, and the compiler would refuse it.
    void proc(Interface* ip) override;  // the axis changed

    // Twist poses.
    int NumTwistPoses(int limb) override;
    int CreateTwistPose(int limb) override;
    bool SetTwistPose(int limb, int index) override;
    bool DeleteTwistPose(int limb, int index) override;
    int SetDefaultTwistPoses(int limb) override;
    bool SetTwistPoseName(int limb, int index, const char* name) override;
    // The twist is in degrees: a quarter turn is 90, not 1.57.
    bool SetTwistPoseTwist(int limb, int index, float degrees) override;
    bool SetTwistPoseBias(int limb, int index, float bias) override;
    const char* GetTwistPoseName(int limb, int index) override;
    float GetTwistPoseTwist(int limb, int index) override;
    float GetTwistPoseBias(int limb, int index) override;
    // The last argument is a flag although it is an int like the two before it: ApplyTwistPose(2,
    // 0, 1) applies pose 0 of limb 2 and serves the opposite limb too.
    void ApplyTwistPose(int limb, int index, int oppositeToo) override;

    // ---- files/ ----

    // Figure files.
    int SaveFigFile(const char* fileName) override;
    // With both flags false, a script that loads several files can work without messages and leave
    // the drawing to the end.
    int LoadFigFile(const char* fileName, bool redraw, bool showMessages) override;
    int LoadFigNoTwists(const char* fileName, bool redraw, bool showMessages) override;
    int LoadFigJustTwists(const char* fileName, bool redraw, bool showMessages) override;

    // Motion, footstep and capture files.
    int SaveFileDlg() override;
    void LoadFileDlg() override;
    int SaveStpFile(const char* fileName) override;
    // Ten bools stand in a row, so a call with two of them exchanged still compiles; check each
    // against this list. The host objects and extra tracks are given by name, since a file can
    // hold names but no pointers to nodes.
    int LoadStpFile(const char* fileName, bool redraw, bool showMessages, bool matchStructure,
                    bool zeroHeight, bool loadHostObjects, bool promptForDuplicates, bool retargetHeight,
                    bool retargetLimbSizes, bool scaleIKObjectSize, bool loadExtraTracks,
                    const std::vector<std::string>* hostObjects,
                    const std::vector<NamedTrack>* extraTracks) override;
    // Saving takes nodes where loading takes names. The extra tracks come before the host objects
    // here, both as flags and as lists, which is the reverse of LoadStpFile.
    int SaveKavFile(const char* fileName, bool saveExtraTracks, bool saveHostObjects,
                    const std::vector<NodeTrack>* extraTracks, const INodeTab* hostObjects) override;
    int SaveKavFileSegment(const char* fileName, int start, int end, int keyPerFrame, bool saveExtraTracks,
                           bool saveHostObjects, const std::vector<NodeTrack>* extraTracks,
                           const INodeTab* hostObjects) override;
    int LoadMocapFile(const char* fileName, bool redraw, bool showMessages, int option) override;
    // The host asks here for the outside files that the rig depends on. A new kind of file kept by
    // name has to be reported too, or the host will not know of it.
    void EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) override;

    // ---- copypaste/ ----

    // Copy collections.
    void DeleteAllCopies(int kind, int withUndo) override;
    int NumCopies(int kind) override;
    int DeleteCopy(int kind, const char* name) override;
    // Copies are fetched and renamed by index within their kind but deleted by name.
    // SetCopyName(0, 2, name) is about copy 2 of kind 0.
    const char* GetCopyName(int kind, int index) override;
    void SetCopyName(int kind, int index, const char* name) override;
    int NumCopyCollections() override;
    // Gives two results, the collection itself and, through the reference, its index.
    // DeleteCopyCollection takes that index, which should be used before the list changes.
    ICopyCollection* FindCopyCollection(const char* name, int& index) override;
    // The collections are not the rig's own: OnSceneClosing clears them without naming a master,
    // unless a scene is being opened and keepCollectionsOnOpen is set. A pointer from here must
    // not be kept beyond that.
    ICopyCollection* GetCopyCollection(int index) override;
    ICopyCollection* CreateCopyCollection(const char* name) override;
    bool DeleteCopyCollection(int index) override;
    void DeleteAllCopyCollections() override;
    int SaveCopyPasteFile(const char* fileName) override;
    int LoadCopyPasteFile(const char* fileName) override;

    // Copying. Without nodes the selection.
    const char* CopyPosture(int kind, bool unused1, bool unused2, bool unused3) override;
    // The parameter hides the field nodes. In this method and in CopyKavTrack the rig's own tables
    // have to be written this->nodes.
    IKavelCopy* CopyKavPosture(ICopyCollection* collection, const INodeTab* nodes, int snapshotType) override;
    IKavelCopy* CopyKavPose(ICopyCollection* collection, int snapshotType) override;
    IKavelCopy* CopyKavTrack(ICopyCollection* collection, const INodeTab* nodes, int snapshotType) override;

    // Pasting.
    int PastePosture(int kind, bool opposite, const char* copyName) override;
    // The copy comes as a pointer, while PastePosture finds it by kind and name. The three bools
    // after pasteMode choose among the tracks of the centre of mass.
    bool PasteKavPosture(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal, bool vertical,
                         bool turn, bool byVelocity) override;
    bool PasteKavPose(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal, bool vertical,
                      bool turn, bool byVelocity) override;
    // Takes neither pasteMode nor byVelocity, so the three track flags follow directly after
    // opposite.
    bool PasteKavTrack(IKavelCopy* copy, bool opposite, bool horizontal, bool vertical, bool turn) override;
    bool PastePostureToXtras(IKavelCopy* copy, const INodeTab* nodes, int pasteMode) override;
    bool PasteTrackToXtras(IKavelCopy* copy, const INodeTab* nodes) override;

    // Animation layers and their files.
    bool SaveKavelAnimationLayer(const char* fileName, int layer) override;
    bool LoadKavelAnimationLayer(const char* fileName, int layer) override;
    bool SaveKavelBaseAnimationLayer(const char* fileName, int hostObjectMode, const INodeTab* hostObjects,
                                     int extraTrackMode, const std::vector<NodeTrack>* extraTracks) override;
    // The options differ in form from those of LoadStpFile: one retargetType replaces two
    // retargeting flags, and the host objects and extra tracks each have a mode in place of a
    // bool. There is no argument for redrawing or messages.
    bool LoadKavelBaseAnimationLayer(const char* fileName, bool matchStructure, bool zeroHeight,
                                     bool promptForDuplicates, int retargetType, bool scaleIKObjectSize,
                                     int hostObjectMode, const std::vector<std::string>* hostObjects,
                                     int extraTrackMode, const std::vector<NamedTrack>* extraTracks) override;

    // ---- mocap/ ----

    // The figure of a motion-capture talent.
    int GetTalentFigMode() override;
    void SetTalentFigMode(int on) override;
    void AdjustTalentPose() override;
    int SaveTalentFigFile(const char* fileName) override;
    int SaveTalentPoseFile(const char* fileName) override;

    // ---- ui/ ----

    // The motion panel.
    void BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) override;
    // Closes what BeginEditParams opened. The interface pointer given there is good until this
    // call and must not be used later.
    void EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) override;
    void TimeChanged(int t) override;

    // Kinds of rotation keys, the move-all offset, the rig's name.
    bool GetEulerActive(int part) override;
    int GetEulerOrder(int part) override;
    // Takes the order together with the switch, so a part need not pass through a state with an
    // order left from before. SetEulerOrder takes the order alone, and SetQuaternionActive leads
    // to the other kind of key.
    bool SetEulerActive(int part, int order) override;
    bool SetQuaternionActive(int part) override;
    bool SetEulerOrder(int part, int order) override;
    int CollapseMoveAllMode(int showMessage) override;
    // The name can be null. CheckTicksPerFrame puts an empty text in its place before building a
    // message, and other callers have to test as well.
    const char* GetRootName() override;
    void SetRootName(const char* name, bool renameNodes) override;
};

// In motion-flow mode, while no clip is edited in place.
bool IsDrivenByMotionFlow(const KavMaster& rig);

}  // namespace kavel
