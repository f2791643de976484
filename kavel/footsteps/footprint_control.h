// The controller of the footsteps node: shows the rig's footsteps and lets them be edited as sub-objects and
// keys.
#pragma once

#include <functional>
#include <memory>

#include "kavel/footsteps/resources.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"

namespace kavel {

class KavMaster;
struct EditedFootsteps;
struct FootprintTrack;

constexpr Class_ID FOOTPRINT_CONTROL_CLASS_ID(0x3011, 0);

// How scripts and other plug-ins set up the footsteps' track; called by position.
class IKavFootStep {
  public:
    static constexpr unsigned long INTERFACE_ID = 0x9166;

    virtual ~IKavFootStep() = default;
    virtual void SetFreeFormMode(int on) = 0;
    virtual int GetFreeFormMode() = 0;
    virtual void SetDispNumType(int type) = 0;  // 0 to 3
    virtual int GetDispNumType() = 0;
    virtual void SetDispAirDur(int on) = 0;
    virtual int GetDispAirDur() = 0;
    virtual void SetDispNoSupport(int on) = 0;
    virtual int GetDispNoSupport() = 0;
    virtual void RefreshParamsDialog() = 0;
    virtual void UpdateFootsteps(int t) {}
};

// By their places in the track. None: -1.
struct ChangedFootsteps {
    int first = -1, last = -1;

    void Add(int i) {  // in their order
        if (first < 0) first = i;
        last = i;
    }
};

// What the steps of an edit leave for its end. It goes as a whole, by then or when they are taken back.
struct UnfinishedEdit {
    bool arePlacesChanged = false;
    bool areTimesChanged = false;
    ChangedFootsteps changed;          // by these times
    bool isRangeComplete = false;      // else the selected ones may have moved past others
    bool isKeyedMotionMoved = false;   // along with them
    bool isOfBase = false;             // while a layer above it is current
    std::function<void()> moveLayers;  // when the rig's other tracks turn out to have been edited, too
};

class FootprintControl : public Control, public EventUser, public IKeyControl, public IKavFootStep {
  public:
    explicit FootprintControl(KavMaster* master = nullptr);
    ~FootprintControl() override;

    KavMaster* master = nullptr;  // reference 0

    UnfinishedEdit unfinished;
    std::shared_ptr<const FootprintTrack> former;  // before the edit
    ChangedFootsteps written;  // as keys, one after the other, since the rig last followed

    int flaggedKey = 0;
    Box3 lastBoundBox;

    // How the track is shown.
    int freeFormEdit = 0;
    int numberDisplay = footstep_track_dialog::StartAndEnd;  // id of the chosen button
    int showAirDurations = 0;
    int showNoSupport = 0;
    HWND paramsDialog = nullptr;  // null while closed

    void SaveUndo(unsigned flags);
    void SaveSelection();  // for undo, once in each hold
    void CloseParamsDialog();

    // Null without a rig; of the second also while motion flow or the mixer moves it.
    FootprintTrack* Track() const;
    FootprintTrack* EditableTrack() const;
    // The footsteps that the user drags: the rig's, or those of a floating paste.
    FootprintTrack* DraggedTrack() const;

    void SetFreeFormMode(int on) override;
    int GetFreeFormMode() override;
    void SetDispNumType(int type) override;
    int GetDispNumType() override;
    void SetDispAirDur(int on) override;
    int GetDispAirDur() override;
    void SetDispNoSupport(int on) override;
    int GetDispNoSupport() override;
    void RefreshParamsDialog() override;
    // The start, the end or both edges, by the button, of footsteps that have a selected edge.
    void SetFootstepEditFlags(int button);
    void UpdateFootsteps(int t) override;

    void Notify() override;  // the Delete key

    // Identity and references.
    unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
    Class_ID ClassID() override { return FOOTPRINT_CONTROL_CLASS_ID; }
    void GetClassName(CStr& name) override;
    void* GetInterface(unsigned long id) override;
    using Control::GetInterface;
    void ReleaseInterface(unsigned long id, void* object) override;
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    void CollectSystemNodes(Tab<INode*>& nodes, int context) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    IOResult Load(ILoad* load) override;

    // Value and edits.
    void GetValue(int t, void* value, Interval& valid, int method) override;
    void MouseCycleCompleted(int t) override;
    void BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) override;
    void EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) override;
    void Copy(Control* from) override;

    // Footsteps as keys, one for each.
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
    void DeleteKeys(unsigned flags) override;
    void MapKeys(TimeMap* map, unsigned flags) override;
    bool TimeOpsSupported() override;
    void DeleteTime(Interval range, unsigned flags) override;
    void ScaleTime(Interval range, float factor) override;
    void InsertTime(int at, int amount) override;
    void EditTimeRange(Interval range, unsigned flags) override;
    int RescaleTime(Interval from, Interval to) override;
    Interval GetTimeRange(unsigned flags) override;
    int CountKeys() override;
    void SetKeyCount(int count) override;
    void ReadKey(int i, KeyRecord* record) override;
    void WriteKey(int i, KeyRecord* record) override;
    int AppendKey(KeyRecord* record) override;
    void SortKeys() override;
    int KeySize() override;
    unsigned& TrackFlags() override { return reinterpret_cast<unsigned&>(flaggedKey); }

    // Track view.
    int RowLines() override;
    int PaintTrack(ParamDimension* dimension, HDC dc, const RECT& track, const RECT& paint, float zoom,
                   int scroll, unsigned flags) override;
    int HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                 unsigned flags) override;
    int TrackParamsKind() override;
    void EditTrackParams(int t, ParamDimension* dimension, const char* name, HWND parent, IObjParam* ip,
                         unsigned flags) override;
    int PaintFCurves(ParamDimension* dimension, HDC dc, const RECT& graph, const RECT& paint, float timeZoom,
                     int timeScroll, float valueZoom, int valueScroll, unsigned flags) override;

    // Viewports, where the footsteps are sub-objects.
    int Display(int t, INode* node, ViewExp* view, unsigned flags) override;
    int HitTest(int t, INode* node, int type, int crossing, unsigned flags, IPoint2* point,
                ViewExp* view) override;
    void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void ActivateLevel(int level, SubObjectModes& modes) override;
    void SelectHits(HitRecord* hits, bool select, bool all, bool invert) override;
    void ClearHits(int level) override;
    void SelectAllHits(int level) override;
    void InvertHits(int level) override;
    int HitIndex(HitRecord* hit) override;
    void HitCentres(HitCentreCallback* callback, int t, INode* node) override;
    void HitTransforms(HitTransformCallback* callback, int t, INode* node) override;
    void MoveHits(int t, Matrix3& parent, Matrix3& axis, Point3& move, bool localOrigin) override;
    void RotateHits(int t, Matrix3& parent, Matrix3& axis, Quat& turn, bool localOrigin) override;

  private:
    enum class Outcome { NothingToDo, Done, Refused };

    void FinishPasteDrag();
    void FollowPlaces();
    Outcome FollowTimes(const UnfinishedEdit& edit);
    void FollowWritten(bool areTimesChanged);
    bool FollowEdits(const EditedFootsteps& edited, const UnfinishedEdit& edit);
    bool ApplyTimes(ChangedFootsteps changed, const UnfinishedEdit& edit);
    ChangedFootsteps WidenToFormerPlaces(ChangedFootsteps changed) const;
    void RestoreRig();
    void FinishTimeEdit(Control* changed);
    void ScaleTime(Interval range, float factor, bool isLayerIncluded);
    void FinishHitEdit();
};

// One footstep, as other plug-ins and scripts get it from the key interface.
struct FootstepKey : KeyRecord {
    enum : int { START_SELECTED = 1, END_SELECTED = 2 };
    int edges = 0;
    int active = 0;
    Matrix3 matrix;
    int side = 0;
    int duration = 0;
};
static_assert(sizeof(FootstepKey) == 76);

// Whether a foot still comes down for one footstep after the other once the key is written. Where it doesn't
// already, any key may be a way to mend that.
bool KeepsFootstepsApart(const FootprintControl& control, int footstep, const FootstepKey& key);

// The footstep of the rig that a floating paste would be dropped on; -1: none is near.
int FindPasteTarget(KavMaster& master);

}  // namespace kavel
