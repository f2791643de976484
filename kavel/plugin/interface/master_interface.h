// How scripts and other plug-ins drive a rig.
//
// Every controller of a rig answers the interface ids below with one and the same pointer. Callers may be
// older than the library and call by position: an operation never moves and never goes, a new one gets a new
// class at the end. Nothing here throws; failure is 0, false, null or an empty text. Parts and links are
// those of engine/keys/part_ids.h, times are ticks, nodes may be null. Texts belong to the rig and hold until
// its next change.
//
// A pointer is good as long as the rig lives. Once IsKavelDeleted answers true, nothing else may be asked.
#pragma once

#include <string>
#include <vector>

class Animatable;
class Control;
class INode;
class Interval;
class Matrix3;
struct Point3;
struct Quat;
struct ScaleValue;
template <class T>
class Tab;
using INodeTab = Tab<INode*>;

namespace kavel {

class ICopyCollection;
class IKavelCopy;
class IMixer;
class IMixer8;
class IMoFlow;
struct MultFprintParams;
struct NamedTrack;
struct NodeTrack;

class IKavMaster {
  public:
    static constexpr unsigned long INTERFACE_ID = 0x9165;

    virtual ~IKavMaster() = default;

    // Which tracks of the centre of mass are chosen, as a level.
    virtual void SetTrackSelection(int selection) = 0;
    virtual int GetTrackSelection() = 0;

    // Files. The dialogs are for figures in figure mode, else for motion.
    virtual int SaveFileDlg() = 0;
    virtual void LoadFileDlg() = 0;
    virtual int SaveFigFile(const char* fileName) = 0;
    virtual int SaveStpFile(const char* fileName) = 0;
    virtual int SaveKavFile(const char* fileName, bool saveExtraTracks, bool saveHostObjects,
                            const std::vector<NodeTrack>* extraTracks, const INodeTab* hostObjects) = 0;
    virtual int SaveKavFileSegment(const char* fileName, int start, int end, int keyPerFrame,
                                   bool saveExtraTracks, bool saveHostObjects,
                                   const std::vector<NodeTrack>* extraTracks,
                                   const INodeTab* hostObjects) = 0;
    virtual int LoadFigFile(const char* fileName, bool redraw, bool showMessages) = 0;
    virtual int LoadStpFile(const char* fileName, bool redraw, bool showMessages, bool matchStructure,
                            bool zeroHeight, bool loadHostObjects, bool promptForDuplicates,
                            bool retargetHeight, bool retargetLimbSizes, bool scaleIKObjectSize,
                            bool loadExtraTracks, const std::vector<std::string>* hostObjects,
                            const std::vector<NamedTrack>* extraTracks) = 0;  // motion files too
    virtual int LoadMocapFile(const char* fileName, bool redraw, bool showMessages, int option) = 0;

    // Modes, as a mask of ModeBit (plugin/modes/mode_switches.h). EnterMode doesn't ask MayEnterMode.
    virtual int IsBeingCreated() = 0;
    virtual void EnterMode(int modes, int redraw) = 0;
    virtual void ExitMode(int modes, int redraw) = 0;
    virtual int GetActiveModes() = 0;
    virtual int MayEnterMode(int mode) = 0;
    virtual void ConvertToFreeForm(bool keyPerFrame) = 0;
    virtual void ConvertToFootSteps(bool keyPerFrame, bool flattenToZ) = 0;

    // Display: 1 bones, 2 objects, 4 footsteps, 8 their numbers, 16 trajectories.
    virtual int GetDisplaySettings() = 0;
    virtual void SetDisplaySettings(int mask) = 0;
    virtual int DisplayPrefsDlg() = 0;
    virtual int GetBodyType() = 0;  // 0 to 3
    virtual void SetBodyType(int style) = 0;

    virtual int GetDynamicsType() = 0;
    virtual void SetDynamicsType(int type) = 0;
    virtual float GetGravAccel() = 0;
    virtual void SetGravAccel(float acceleration) = 0;

    virtual const char* GetRootName() = 0;
    virtual void SetRootName(const char* name, bool renameNodes) = 0;

    virtual int GetAdaptLock(int index) = 0;  // AdaptLock, engine/rig/adapt_locks.h
    virtual void SetAdaptLock(int index, int on) = 0;

    virtual int GetSeparateTracks(int part) = 0;
    virtual void SetSeparateTracks(int part, int on) = 0;
    virtual void SetBodySpaceNeckRotation(bool on) = 0;
    virtual int GetBodySpaceNeckRotation() = 0;

    // Structure. The setters act in figure mode and while the rig is being created.
    virtual int GetArms() = 0;
    virtual void SetArms(int on) = 0;
    virtual int GetNumLinks(int part) = 0;
    virtual void SetNumLinks(int part, int count) = 0;
    virtual int GetNumFingers() = 0;
    virtual void SetNumFingers(int count) = 0;
    virtual int GetNumToes() = 0;
    virtual void SetNumToes(int count) = 0;
    virtual float GetAnkleAttach() = 0;
    virtual void SetAnkleAttach(float ratio) = 0;
    virtual float GetHeight() = 0;
    virtual void SetHeight(float height, int keepFeetOnGround) = 0;
    virtual int GetTrianglePelvis() = 0;
    virtual void SetTrianglePelvis(int on) = 0;
    virtual int GetProp1Exists() = 0;
    virtual void SetProp1Exists(int on) = 0;
    virtual int GetProp2Exists() = 0;
    virtual void SetProp2Exists(int on) = 0;
    virtual int GetProp3Exists() = 0;
    virtual void SetProp3Exists(int on) = 0;

    // The motion-capture buffer and the figure of its talent.
    virtual int ConvertFromBuffer() = 0;
    virtual int PasteFromBuffer() = 0;
    virtual int GetDisplayBuffer() = 0;
    virtual void SetDisplayBuffer(int on) = 0;
    virtual int GetDisplayBufferTraj() = 0;
    virtual void SetDisplayBufferTraj(int on) = 0;
    virtual int GetTalentFigMode() = 0;
    virtual void SetTalentFigMode(int on) = 0;
    virtual void AdjustTalentPose() = 0;
    virtual int SaveTalentFigFile(const char* fileName) = 0;
    virtual int SaveTalentPoseFile(const char* fileName) = 0;

    // Footsteps. Gaits: 1 walk, 2 run, 3 jump.
    virtual int GetFSAppendState() = 0;
    virtual void SetFSAppendState(int state) = 0;
    virtual int GetFSCreateState() = 0;
    virtual void SetFSCreateState(int state) = 0;
    virtual int GetFSGaitMode() = 0;
    virtual void SetFSGaitMode(int gait) = 0;
    virtual int GetFSGroundDuration() = 0;
    virtual void SetFSGroundDuration(int ticks) = 0;
    virtual int GetFSAirDuration() = 0;
    virtual void SetFSAirDuration(int ticks) = 0;
    virtual void MultipleFSDlg() = 0;
    // where: 0 at the current time, 1 at the end, else at the insert index.
    virtual int AddFootprint(Point3 position, float heading, Matrix3 matrix, int where) = 0;
    virtual void AddMultipleFootprints(MultFprintParams& parameters) = 0;
    virtual void NewFootprintKeys() = 0;
    virtual void BendFootprints(float angle) = 0;
    virtual void ScaleFootprints(float factor) = 0;

    virtual IMoFlow* GetMoFlow() = 0;
    virtual void UnifyMotion() = 0;
    virtual const char* GetClipAtTime(int t) = 0;
    virtual IMixer* GetMixer() = 0;

    // IK object of the selected limb, target of the head.
    virtual void SetOsObject(INode* node) = 0;
    virtual INode* GetOsObject() = 0;
    virtual void SetHeadObject(INode* node) = 0;
    virtual INode* GetHeadObject() = 0;

    virtual bool IsKavelDeleted() = 0;
    virtual void GetCurrentRange(Interval& range) = 0;

    // Nodes and controllers.
    virtual int MaxNumNodes() = 0;
    virtual int MaxNumLinks() = 0;
    virtual INode* GetNode(int part, int link) = 0;
    virtual bool GetIdLink(INode* node, int& part, int& link) = 0;
    virtual Control* GetHorizontalControl() = 0;
    virtual Control* GetVerticalControl() = 0;
    virtual Control* GetTurnControl() = 0;

    // Keys; without a node, of everything selected. The three flags choose tracks of the centre of mass.
    virtual int SetKey(int t, INode* node, int horizontal, int vertical, int turn) = 0;
    virtual void SetPlantedKey(int t, INode* node) = 0;
    virtual void SetSlidingKey(int t, INode* node) = 0;
    virtual void SetFreeKey(int t, INode* node) = 0;

    // Transforms.
    virtual ScaleValue GetKavelScale(int t, INode* node) = 0;
    virtual Point3 GetKavelPosition(int t, INode* node) = 0;
    virtual Quat GetKavelRotation(int t, INode* node, int relative) = 0;
    virtual void SetKavelScale(int relative, const ScaleValue& scale, int t, INode* node) = 0;
    virtual void SetKavelPosition(const Point3& position, int t, INode* node, int setKey) = 0;
    virtual void SetKavelRotation(const Quat& rotation, int t, INode* node, int setKey) = 0;
    virtual int SetMultipleKeys() = 0;
    virtual void DoSetMultipleKeysDlg() = 0;
    virtual void ResetAllLimbKeys() = 0;
    virtual int CollapseMoveAllMode(int showMessage) = 0;

    // What a link's rotation and position are relative to, and the values of single joints.
    virtual INode* GetRotParentNode(int part, int link) = 0;
    virtual INode* GetPosParentNode(int part, int link) = 0;
    virtual Quat GetParentNodeRot(int t, int part, int link) = 0;
    virtual Point3 GetParentNodePos(int t, int part, int link) = 0;
    virtual void GetClavicleVals(int t, int part, float& a, float& b) = 0;
    virtual void GetHingeVal(int t, int part, float& value) = 0;
    virtual void GetHorseAnkleVal(int t, int part, float& value) = 0;
    virtual void GetPelvisVal(int t, float& value) = 0;
    virtual void GetFingerVal(int t, int part, int link, float& value) = 0;
    virtual int GetIKActive(int t, int part) = 0;

    // Animation layers; 0 is the base.
    virtual int NumLayers() = 0;  // above the base
    virtual void CreateLayer(int index, const char* name) = 0;
    virtual void DeleteLayer(int index) = 0;
    virtual bool CollapseAtLayer(int index) = 0;  // the layer above goes into this one
    virtual bool GetLayerActive(int index) = 0;
    virtual void SetLayerActive(int index, bool on) = 0;
    virtual const char* GetLayerName(int index) = 0;
    virtual void SetLayerName(int index, const char* name) = 0;
    virtual int GetCurrentLayer() = 0;            // less 1
    virtual void SetCurrentLayer(int index) = 0;  // UpdateAfterLayerChange follows
    virtual void UpdateAfterLayerChange() = 0;
    virtual void SetSnapKey(int t, INode* node) = 0;
    virtual int GetVisibleBefore() = 0;
    virtual void SetVisibleBefore(int count) = 0;
    virtual int GetVisibleAfter() = 0;
    virtual void SetVisibleAfter(int count) = 0;
    virtual bool GetKeyHighlight() = 0;
    virtual void SetKeyHighlight(bool on) = 0;

    // Clips that a crowd prefers for this rig.
    virtual void ClearPrefClips() = 0;
    virtual bool AddPrefClip(const char* clipName, int probability) = 0;
    virtual bool DeletePrefClip(const char* clipName) = 0;
    virtual int IsPrefClip(const char* clipName) = 0;
    virtual const char* GetCurrentClip() = 0;
    virtual int NumPrefClips() = 0;
    virtual const char* GetPrefClip(int index) = 0;
    virtual int GetPrefClipProb(int index) = 0;

    // Settings of all rigs.
    virtual bool GetEnableSubAnims() = 0;  // the nodes' extra tracks count
    virtual void SetEnableSubAnims(bool on) = 0;
    virtual bool GetManipSubAnims() = 0;  // transforms edit them
    virtual void SetManipSubAnims(bool on) = 0;
    virtual bool GetShowAllTracksInTV() = 0;
    virtual void SetShowAllTracksInTV(bool on) = 0;
    virtual bool GetShowKavelInTrackBar() = 0;
    virtual void SetShowKavelInTrackBar(bool on) = 0;

    virtual int Mirror() = 0;
    virtual void ClearAllAnimation() = 0;
    virtual void ClearSelectedAnimation() = 0;

    // Extra tracks. The controller is copied onto every part.
    virtual void CreatePosSubAnims(Control* controller, bool onlyIfMissing) = 0;
    virtual void CreateRotSubAnims(Control* controller, bool onlyIfMissing) = 0;
    virtual void CreateScaleSubAnims(Control* controller, bool onlyIfMissing) = 0;
    virtual void SetPosSubAnim(const Point3& position, int t, INode* node, bool world) = 0;
    virtual void SetRotSubAnim(const Quat& rotation, int t, INode* node, bool world) = 0;
    virtual void SetScaleSubAnim(const ScaleValue& scale, int t, INode* node) = 0;
    virtual void CollapseAllPosSubAnims(bool perFrame, bool keep) = 0;
    virtual void CollapseAllRotSubAnims(bool perFrame, bool keep) = 0;
    virtual void CollapseRotSubAnims(bool perFrame, bool keep, INode* node) = 0;
    virtual void CollapsePosSubAnims(bool perFrame, bool keep, INode* node) = 0;

    // Copies in the active collection. Kinds: 0 posture, 1 pose, 2 track.
    // Answers the copy's name. The flags have no effect.
    virtual const char* CopyPosture(int kind, bool, bool, bool) = 0;
    virtual int PastePosture(int kind, bool opposite, const char* copyName) = 0;
    virtual void DeleteAllCopies(int kind, int withUndo) = 0;
    virtual int NumCopies(int kind) = 0;
    virtual int DeleteCopy(int kind, const char* name) = 0;
    virtual const char* GetCopyName(int kind, int index) = 0;
    virtual void SetCopyName(int kind, int index, const char* name) = 0;
    virtual int SaveCopyPasteFile(const char* fileName) = 0;
    virtual int LoadCopyPasteFile(const char* fileName) = 0;
};

class IKavMaster8 : public IKavMaster {
  public:
    static constexpr unsigned long INTERFACE_ID = 0x9167;

    virtual void RefreshRollouts() = 0;

    // Kind of a part's rotation keys.
    virtual bool GetEulerActive(int part) = 0;
    virtual int GetEulerOrder(int part) = 0;
    virtual bool SetEulerActive(int part, int order) = 0;
    virtual bool SetQuaternionActive(int part) = 0;
    virtual bool SetEulerOrder(int part, int order) = 0;

    virtual bool GetLockCom() = 0;
    virtual void SetLockCom(bool on) = 0;

    // Twist links, by their part ids, and the poses that twist a limb.
    virtual bool GetTwists() = 0;
    virtual void SetTwists(bool on) = 0;
    virtual float GetTwistBias(int twistPart) = 0;
    virtual void SetTwistBias(int twistPart, float bias) = 0;
    virtual int NumTwistPoses(int limb) = 0;
    virtual int CreateTwistPose(int limb) = 0;
    virtual bool SetTwistPose(int limb, int index) = 0;
    virtual bool DeleteTwistPose(int limb, int index) = 0;
    virtual int SetDefaultTwistPoses(int limb) = 0;
    virtual bool SetTwistPoseName(int limb, int index, const char* name) = 0;
    virtual bool SetTwistPoseTwist(int limb, int index, float degrees) = 0;
    virtual bool SetTwistPoseBias(int limb, int index, float bias) = 0;
    virtual const char* GetTwistPoseName(int limb, int index) = 0;
    virtual float GetTwistPoseTwist(int limb, int index) = 0;
    virtual float GetTwistPoseBias(int limb, int index) = 0;
    virtual void ApplyTwistPose(int limb, int index, int oppositeToo) = 0;
    virtual int LoadFigNoTwists(const char* fileName, bool redraw, bool showMessages) = 0;
    virtual int LoadFigJustTwists(const char* fileName, bool redraw, bool showMessages) = 0;

    // Twist along a chain, at the current time.
    virtual int ZeroTwist(int part) = 0;
    virtual int ZeroAll(int part) = 0;
    virtual int SmoothTwist(int part, float bias) = 0;

    // Copy collections of the scene. Without nodes the selection is copied.
    virtual int NumCopyCollections() = 0;
    virtual ICopyCollection* FindCopyCollection(const char* name, int& index) = 0;
    virtual ICopyCollection* GetCopyCollection(int index) = 0;
    virtual ICopyCollection* CreateCopyCollection(const char* name) = 0;
    virtual bool DeleteCopyCollection(int index) = 0;
    virtual void DeleteAllCopyCollections() = 0;
    virtual IKavelCopy* CopyKavPosture(ICopyCollection* collection, const INodeTab* nodes,
                                       int snapshotType) = 0;
    virtual IKavelCopy* CopyKavPose(ICopyCollection* collection, int snapshotType) = 0;
    virtual IKavelCopy* CopyKavTrack(ICopyCollection* collection, const INodeTab* nodes,
                                     int snapshotType) = 0;
    virtual bool PasteKavPosture(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal,
                                 bool vertical, bool turn, bool byVelocity) = 0;
    virtual bool PasteKavPose(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal, bool vertical,
                              bool turn, bool byVelocity) = 0;
    virtual bool PasteKavTrack(IKavelCopy* copy, bool opposite, bool horizontal, bool vertical,
                               bool turn) = 0;

    virtual IMixer8* GetMixer8() = 0;
};

class IKavMaster9 : public IKavMaster8 {
  public:
    static constexpr unsigned long INTERFACE_ID = 0x9168;

    // Many transforms in one go: between the two they are only collected.
    virtual void BeginSetValues() = 0;
    virtual void EndSetValues() = 0;
    virtual void SetPartTransform(int t, const Matrix3& world, int part, int link) = 0;
    virtual void SetPartRotation(int t, Quat& rotation, int part, int link) = 0;
};

class IKavMaster10 : public IKavMaster9 {
  public:
    static constexpr unsigned long INTERFACE_ID = 0x9170;

    // Extra chains, named by a node of theirs.
    virtual INode* CreateXtra(int links, const char* name) = 0;
    virtual INode* CreateXtraOpposite(INode* node, bool withChildren) = 0;
    virtual INode* GetXtraOpposite(INode* node) = 0;
    virtual bool DeleteXtra(INode* node) = 0;
    virtual bool AttachXtra(INode* xtra, INode* parent) = 0;
    virtual void SetXtraName(INode* node, const char* name) = 0;
    virtual const char* GetXtraName(INode* node) = 0;
    virtual bool PastePostureToXtras(IKavelCopy* copy, const INodeTab* nodes, int pasteMode) = 0;
    virtual bool PasteTrackToXtras(IKavelCopy* copy, const INodeTab* nodes) = 0;

    // Files of one layer. The modes: 0 none, 1 all, 2 those listed. retargetType: 2 height, 3 limb sizes.
    virtual bool SaveKavelAnimationLayer(const char* fileName, int layer) = 0;
    virtual bool LoadKavelAnimationLayer(const char* fileName, int layer) = 0;
    virtual bool SaveKavelBaseAnimationLayer(const char* fileName, int hostObjectMode,
                                             const INodeTab* hostObjects, int extraTrackMode,
                                             const std::vector<NodeTrack>* extraTracks) = 0;
    virtual bool LoadKavelBaseAnimationLayer(const char* fileName, bool matchStructure, bool zeroHeight,
                                             bool promptForDuplicates, int retargetType,
                                             bool scaleIKObjectSize, int hostObjectMode,
                                             const std::vector<std::string>* hostObjects, int extraTrackMode,
                                             const std::vector<NamedTrack>* extraTracks) = 0;
};

class IKavMaster11 : public IKavMaster10 {
  public:
    static constexpr unsigned long INTERFACE_ID = 0x9171;
    static IKavMaster11* GetKavMaster11Interface(Animatable& controller);  // null for what belongs to no rig

    virtual int GetTriangleNeck() = 0;
    virtual void SetTriangleNeck(int on) = 0;
    virtual int GetForeFeet() = 0;  // the hands are feet
    virtual void SetForeFeet(int on) = 0;
    virtual int MirrorInPlace() = 0;
};

class IKavMaster12 : public IKavMaster11 {
  public:
    static constexpr unsigned long INTERFACE_ID = 0x9172;
    static IKavMaster12* GetKavMaster12Interface(Animatable& controller);

    virtual int GetKnuckles() = 0;
    virtual void SetKnuckles(int on) = 0;
    virtual int GetShortThumb() = 0;
    virtual void SetShortThumb(int on) = 0;

    // Limbs that keep their place while layers or another rig's motion go below them.
    virtual bool GetLimbRetargetState(int limb) = 0;
    virtual void SetLimbRetargetState(int limb, bool on) = 0;
    virtual INode* GetRetargetRefKav() = 0;
    virtual int SetRetargetRefKav(INode* node) = 0;
    virtual void RetargetToBaseLayer(bool keysOnly) = 0;
    virtual void RetargetToReferenceKavel(bool keysOnly) = 0;
};

// What the scripts of this library ask besides.
class IKavMasterInternal {
  public:
    static constexpr unsigned long INTERFACE_ID = 0x9169;

    virtual bool PartHasSharedTrack(int part) = 0;  // one key track for all links of a limb or its digits
    virtual int SharedTrackKeyIKKind(int part, int key) = 0;  // 0 free, 1 sliding, 2 planted, 3 body space
    virtual bool IsUpperLayerActive() = 0;                    // a layer above the base is current
    virtual bool IsBaseWithLayersAndSwitches() = 0;  // the base of an external reference may not be edited

  protected:
    ~IKavMasterInternal() = default;
};

// Builds a whole rig. The position is that of the centre of mass on the ground, the angle in radians.
IKavMaster* CreateNewKavel(float height, float angle, const Point3& position, int arms, int trianglePelvis,
                           int neckLinks, int spineLinks, int legLinks, int tailLinks, int ponytail1Links,
                           int ponytail2Links, int fingers, int fingerLinks, int toes, int toeLinks,
                           float ankleAttach, int prop1, int prop2, int prop3, int forearmTwistLinks,
                           int upperarmTwistLinks, int thighTwistLinks, int calfTwistLinks,
                           int horseTwistLinks);

// Side of the next footstep: 0 right, 1 left.
int GetFSAddSide();
void SetFSAddSide(int side);

}  // namespace kavel
