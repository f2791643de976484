// The controller of every body-part node. It has no animation of its own: the master poses the whole rig, and
// this one knows which part and link it stands for.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "kavel/engine/keys/key_track.h"
#include "platform/host/controllers/control.h"

class Matrix3;

namespace kavel {

class KavelSubAnims;
class KavMaster;
class TVCurveHandler;
class TVKeyInfo;

// A copy of a key that is being dragged. It becomes a key of the track when the drag ends.
struct KeyClone {
    Key key;
    int sourceTime;
};

constexpr Class_ID SLAVE_CONTROL_CLASS_ID(0x9154, 0);

class KavSlaveControl : public Control, public IKeyControl, public ISoftSelect {
  public:
    KavSlaveControl();  // without a master, for scene files and copies
    KavSlaveControl(KavMaster* master, int part, int link, int rootLinkFlag);
    ~KavSlaveControl() override;

    KavMaster* master = nullptr;  // reference 0
    int part = 0;
    int link = 0;
    int rootLinkFlag = 0;               // on the first link of each limb
    INode* targetNode = nullptr;        // reference 1: IK object of a limb's first link, target of the head
    KavelSubAnims* subAnims = nullptr;  // reference 2: extra position, rotation and scale
    std::optional<unsigned> subAnimsEmptyAt;  // the count of list changes at which its tracks had no entries
    std::unique_ptr<TVCurveHandler> curveHandler;
    TVKeyInfo* keyInfoDialog = nullptr;  // the open one

    int timesEdited = 0;   // the part's keys were re-timed through this link
    int clonePending = 0;  // cloned keys wait to be placed
    std::vector<KeyClone> clones;
    int valuesEdited = 0;  // the part's keys were changed on its curve
    int flagKeyAux = 0;
    int flaggedKey = 0;
    int stateWord = 0;
    Interval validity;

    struct {
        int mode = 0;
        std::vector<float> weights;  // one for each key
    } softSelection;

    // Which node, and what of it is animated.
    INode* GetNode();
    bool UsesEulerCurves();
    bool HasPositionCurves();
    bool IsEulerHandFootLink();
    int GetActiveAxes(bool positional);  // 1 x, 2 y, 4 z

    // Undo records.
    void SaveUndo(unsigned flags);
    void PutKeySelSave();

    // Keys. The times that lose a key come back in `removed`.
    void RekeyAtTimes(const std::vector<int>& times, std::vector<int>& removed);
    void PlaceClonedKeys();
    void ForgetRetimedKeys();  // nothing waits for the end of the drag
    void GetKeyRange(Interval& range, unsigned flags);

    // Identity and references.
    unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
    Class_ID ClassID() override { return SLAVE_CONTROL_CLASS_ID; }
    void GetClassName(CStr& name) override;
    void* GetInterface(unsigned long id) override;
    using Control::GetInterface;
    void ReleaseInterface(unsigned long id, void* object) override;
    int NumRefs() override { return 3; }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NumSubs() override { return 1; }
    int SubAnimReference(int) override { return 2; }
    Animatable* SubAnim(int i) override;
    CStr SubAnimName(int i) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    void CollectSystemNodes(Tab<INode*>& nodes, int context) override;
    int NotifyDependents(Interval changed, unsigned part, int message, unsigned classes = 0xFFFFFFF0,
                         bool propagate = true, ReferenceTarget* about = nullptr) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

    // Value and edits.
    void GetValue(int t, void* value, Interval& valid, int method) override;
    bool GetPlaceAlone(int t, INode* node, Matrix3& world) override;
    void SetValue(int t, void* value, int commit = 1, int method = METHOD_ABSOLUTE) override;
    void MouseCycleStarted(int t) override;
    void MouseCycleCompleted(int t) override;
    void BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) override;
    void EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) override;
    void SetupCallback() override;
    Control* PositionPart() override { return this; }
    Control* RotationPart() override { return this; }
    Control* ScalePart() override { return this; }
    unsigned InheritanceFlags() override { return 0x1C0; }
    bool IsAnimated() override { return HideFromTrackView() == 0; }
    // Its keys are the rig's: the host neither sets any itself nor puts another controller here.
    bool IsKeyable() override { return false; }
    bool IsReplaceable() override { return false; }
    bool CanMakeUnique() override { return false; }
    bool CanApplyEaseMultCurves() override { return false; }

    // Keys of the part, or of the link alone when the part's tracks are separate.
    int NumKeys() override;
    int GetKeyTime(int i) override;
    int KeyIndex(int t) override;
    bool HasKeyAt(int t, unsigned flags) override;
    int NextKeyTime(int t, unsigned flags, int& out) override;
    int KeyTimes(Tab<int>& times, Interval range, unsigned flags) override;
    int KeySelection(BitArray& selected, Interval range, unsigned flags) override;
    void SelectKeys(const TrackHitTab& hits, unsigned flags) override;
    void SelectKey(int i, bool on) override;
    bool KeySelected(int i) override;
    int NumSelectedKeys() override;
    void FlagKey(TrackHit hit) override;
    int FlaggedKey() override;
    void AddNewKey(int t, unsigned flags) override;
    void CopyKeysFromTime(int from, int to, unsigned flags) override;
    void DeleteKeys(unsigned flags) override;
    void RemoveKeyAt(int i) override;
    void DeleteKeyAtTime(int t) override;
    void MapKeys(TimeMap* map, unsigned flags) override;
    void CloneSelectedKeys(bool offset) override;
    bool TimeOpsSupported() override { return true; }
    void DeleteTime(Interval range, unsigned flags) override;
    void ScaleTime(Interval range, float factor) override;
    void InsertTime(int at, int amount) override;
    int CountKeys() override;
    void SetKeyCount(int count) override;
    void ReadKey(int i, KeyRecord* record) override;
    void WriteKey(int i, KeyRecord* record) override;
    int AppendKey(KeyRecord* record) override;
    void SortKeys() override;
    int KeySize() override;
    unsigned& TrackFlags() override { return reinterpret_cast<unsigned&>(flaggedKey); }
    void ComputeWeights(int range, float pinch) override;
    float Weight(int i) override;
    void ReleaseWeights() override;
    bool TrackCopyable(Interval range, unsigned flags) override { return true; }
    TrackClipObject* CopyTrackRange(Interval range, unsigned flags) override;
    bool TrackPasteable(TrackClipObject* clip, Interval range, unsigned flags) override;
    void PasteTrackRange(TrackClipObject* clip, Interval range, unsigned flags) override;

    // Track view, curves and viewports.
    int HideFromTrackView() override;
    int HideFromTrackBar() override;
    int PaintTrack(ParamDimension* dimension, HDC dc, const RECT& track, const RECT& paint, float zoom,
                   int scroll, unsigned flags) override;
    int HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                 unsigned flags) override;
    int TrackParamsKind() override;
    void EditTrackParams(int t, ParamDimension* dimension, const char* name, HWND parent, IObjParam* ip,
                         unsigned flags) override;
    int PaintFCurves(ParamDimension* dimension, HDC dc, const RECT& graph, const RECT& paint, float timeZoom,
                     int timeScroll, float valueZoom, int valueScroll, unsigned flags) override;
    int GetFCurveExtents(ParamDimension* dimension, float& low, float& high, unsigned flags) override;
    int HitCurves(ParamDimension* dimension, TrackHitTab& hits, RECT& hit, const RECT& graph, float timeZoom,
                  int timeScroll, float valueZoom, int valueScroll, unsigned flags) override;
    void MoveValues(ParamDimension* dimension, float delta, unsigned flags) override;
    void ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) override;
    void AdjustTangents(TrackHit hit, ParamDimension* dimension, const RECT& graph, float timeZoom,
                        int timeScroll, float valueZoom, int valueScroll, int dx, int dy,
                        unsigned flags) override;
    void SelectCurve(bool on) override;
    int IsCurveSelected() override;
    int GetSelKeyValue(ParamDimension* dimension, int& t, float& value, unsigned flags) override;
    void SetSelKeyValue(int t, float value, unsigned flags) override;
    int SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value,
                           unsigned flags) override;
    int Display(int t, INode* node, ViewExp* view, unsigned flags) override;
    void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) override;

  private:
    void ForgetTarget();
    void TargetMoved();
};

}  // namespace kavel
