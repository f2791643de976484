// The controller of the centre-of-mass node, with the controllers of its three tracks.
#pragma once

#include <vector>

#include "platform/host/controllers/control.h"

namespace kavel {

class KavMaster;
class KavSlaveControl;
struct KeyTrack;

constexpr Class_ID BODY_CONTROL_CLASS_ID(0x9156, 0);

// What ChangeKeySelection does to the keys of the active tracks: clear, set or flip their
// selection.
enum class KeySelectionChange { None, All, Invert };

// Presents a master and three tracks to the host as one transform controller. Which tracks the key
// methods reach is not stored here but read from comTrackSelection.trackMask at each call, so the
// same call can touch other tracks once the choice has changed. Some methods need exactly one
// chosen track and do nothing with several.
class KavBodyControl : public Control {
  public:
    KavBodyControl() = default;  // without a master and tracks, for scene files and copies
    KavBodyControl(KavMaster* master, KavSlaveControl* vertical, KavSlaveControl* horizontal,
                   KavSlaveControl* turn);
    ~KavBodyControl() override;

    // SetReference fills these four. They are null before that, and again once the host takes a
    // target away.
    KavMaster* master = nullptr;            // reference 0
    KavSlaveControl* vertical = nullptr;    // 1
    KavSlaveControl* horizontal = nullptr;  // 2
    KavSlaveControl* turn = nullptr;        // 3

    // Identity and references.
    unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
    Class_ID ClassID() override { return BODY_CONTROL_CLASS_ID; }
    void GetClassName(CStr& name) override;
    void* GetInterface(unsigned long id) override;
    using Control::GetInterface;
    void ReleaseInterface(unsigned long id, void* object) override;
    int NumRefs() override { return 5; }  // the last one is always null
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NumSubs() override { return 3; }
    // Has to agree with SubAnim, which shifts by the same one: sub 2 is reference 3, the turn
    // track.
    int SubAnimReference(int sub) override { return sub + 1; }
    Animatable* SubAnim(int i) override;
    CStr SubAnimName(int i) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    void CollectSystemNodes(Tab<INode*>& nodes, int context) override;
    // Sees the messages that this controller sends out, while NotifyRefChanged receives those that
    // come from its references.
    int NotifyDependents(Interval changed, unsigned part, int message, unsigned classes = 0xFFFFFFF0,
                         bool propagate = true, ReferenceTarget* about = nullptr) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;

    // Value and edits.
    void GetValue(int t, void* value, Interval& valid, int method) override;
    // value is read as a PartTransformRecord, so a caller must not pass any other kind of data.
    void SetValue(int t, void* value, int commit = 1, int method = METHOD_ABSOLUTE) override;
    int ParentChanged(int t, const Matrix3& oldParent, const Matrix3& newParent,
                      const Matrix3& node) override;
    void MouseCycleStarted(int t) override;
    void MouseCycleCompleted(int t) override;
    void BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) override;
    void EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) override;
    Control* PositionPart() override;
    Control* RotationPart() override;
    Control* ScalePart() override;
    unsigned InheritanceFlags() override { return 0x1C0; }

    // Keys of the chosen tracks.
    int NextKeyTime(int t, unsigned flags, int& out) override;
    void CopyKeysFromTime(int from, int to, unsigned flags) override;
    // Answers for a track that is chosen alone. With several tracks or none it returns 0 and
    // leaves times as it is.
    int KeyTimes(Tab<int>& times, Interval range, unsigned flags) override;
    // Appends one bit to selected for each key within the range, and returns how many keys lie
    // before it.
    int KeySelection(BitArray& selected, Interval range, unsigned flags) override;
    void AddNewKey(int t, unsigned flags) override;  // does nothing, like the next two; a script is told
    void DeleteKeys(unsigned flags) override;
    void MapKeys(TimeMap* map, unsigned flags) override;
    void FlagKey(TrackHit hit) override;
    int FlaggedKey() override;

    // Viewports, where the keys are sub-objects.
    int Display(int t, INode* node, ViewExp* view, unsigned flags) override;
    int HitTest(int t, INode* node, int type, int crossing, unsigned flags, IPoint2* point,
                ViewExp* view) override;
    void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void ActivateLevel(int level, SubObjectModes& modes) override;
    // hits is a linked list in which the info of each record is the index of a key in PointTrack.
    void SelectHits(HitRecord* hits, bool select, bool all, bool invert) override;
    void ClearHits(int level) override;
    void SelectAllHits(int level) override;
    void InvertHits(int level) override;
    int HitIndex(HitRecord* hit) override;
    void HitCentres(HitCentreCallback* callback, int t, INode* node) override;
    void HitTransforms(HitTransformCallback* callback, int t, INode* node) override;
    void MoveHits(int t, Matrix3& parent, Matrix3& axis, Point3& move, bool localOrigin) override;

  private:
    // The tracks that are edited; SingleTrack is null unless it is one alone.
    KavSlaveControl* SingleTrack() const;
    // In the order horizontal, vertical, turn, without those that are null.
    std::vector<KavSlaveControl*> ActiveTracks() const;
    // A result that isn't null also means that SingleTrack is the horizontal or the vertical
    // track, so callers use it without another test.
    KeyTrack* PointTrack() const;  // whose keys are sub-objects, null when they may not be edited
    // Takes a time in ticks and needs a master. point is written only when the result is true.
    bool GetKeyPoint(int time, Point3& point);
    // Works on all active tracks, the turn included, whereas the methods that go through
    // PointTrack handle one track with points.
    void ChangeKeySelection(KeySelectionChange change);
};

}  // namespace kavel
