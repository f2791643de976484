/*
 * Numbers the pivots of hands and feet, shows them as markers in the views and changes the pivot
 * of a key. One numbering runs through it all: first the pivots of the sole, then the joints digit
 * by digit. In the selection mode ik.selectedPivot names one link, whose control draws the markers
 * and is tested for hits; a click goes through HitPivot to SetLimbPivotAt. The mode is a single
 * object that has to be given its rig and time before it is entered. It ends itself at a mouse
 * message after the time has changed or no hand or foot is selected any more.
 */
#include "kavel/ui/pivot_selection.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/limbs/planted_pivot.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/keytools/pages/key_info_page.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/resources.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// ---- Which pivots there are.

struct DigitPivot {
    int digit, link;  // the link ends at the joint, and counts from 1
    bool operator==(const DigitPivot&) const = default;
};

// All links of the first digit come first, then those of the next. Empty if the part is of no hand
// or foot, or if the digits have tracks of their own.
std::vector<DigitPivot> GetDigitPivots(const SkeletonRecord& record, int limb) {
    std::vector<DigitPivot> pivots;
    int arm = 0, part = 0;
    if (!GetLimbGroupParts(limb, &arm, &part) || GetSeparateTracks(record, part)) return pivots;
    const int digits = GetDigitCount(record, part), links = GetLinkCount(record, part);
    for (int digit = 0; digit < digits; ++digit) {
        const int own = LinksOfDigit(part, digit, digits, links, record.shortThumb);
        for (int link = 1; link <= own; ++link) pivots.push_back({digit, link});
    }
    // GetPivotPositions fills an array of MAX_PIVOTS without checking, so what doesn't fit is cut
    // off here and can't be chosen.
    constexpr std::size_t MOST = MAX_PIVOTS - kSolePivots;
    if (pivots.size() > MOST) pivots.resize(MOST);
    return pivots;
}

// With 3 links on each digit, link 2 of digit 1 is the fifth in the list and gets kSolePivots + 4.
// A pivot that isn't in the list gives -1.
int IndexOf(const std::vector<DigitPivot>& pivots, const DigitPivot& pivot) {
    const auto found = std::ranges::find(pivots, pivot);
    return found == pivots.end() ? -1 : kSolePivots + int(found - pivots.begin());
}

// ---- Markers: small balls of lines.

constexpr int AROUND = 8;
constexpr float RADIUS = 0.5f;

struct Ball {
    Point3 top{0, 0, RADIUS}, bottom{0, 0, -RADIUS};
    Point3 rings[3][AROUND];  // from the lower one up
};

// The rings lie at -40, 0 and 40 degrees of latitude, so height is an angle here. The outer two
// have a radius of 0.5 * cos 40 = 0.38 and lie 0.32 below and above the centre.
Ball MakeBall() {
    constexpr float PI = std::numbers::pi_v<float>, TILT = 40 * PI / 180;
    Ball ball;
    for (int ring = 0; ring < 3; ++ring) {
        const float height = TILT * float(ring - 1);
        for (int i = 0; i < AROUND; ++i) {
            const float angle = 2 * PI * float(i) / AROUND;
            ball.rings[ring][i] = RADIUS * Point3(std::cos(height) * std::cos(angle),
                                                  std::cos(height) * std::sin(angle), std::sin(height));
        }
    }
    return ball;
}

const Ball& TheBall() {
    static const Ball ball = MakeBall();
    return ball;
}

// These are 26 points: both poles and three rings of 8. Hit test and box use them alone, so a
// click is measured against the corners of a ball and not its lines.
template <class Action>
void ForEachBallPoint(Action action) {
    action(TheBall().top);
    action(TheBall().bottom);
    for (const auto& ring : TheBall().rings)
        for (const Point3& point : ring) action(point);
}

// Triangles round both poles and two belts of quadrilaterals between the rings. next wraps round,
// so that the last corner joins the first.
void DrawBall(GraphicsWindow& window) {
    const auto draw = [&window](const auto&... corners) {
        const Point3 points[] = {corners...};
        window.Polyline(int(std::size(points)), points, nullptr, 1);
    };
    const auto& rings = TheBall().rings;
    for (int i = 0; i < AROUND; ++i) {
        const int next = (i + 1) % AROUND;
        draw(TheBall().bottom, rings[0][i], rings[0][next]);
        draw(TheBall().top, rings[2][i], rings[2][next]);
        for (int ring = 0; ring < 2; ++ring)
            draw(rings[ring][i], rings[ring][next], rings[ring + 1][next], rings[ring + 1][i]);
    }
}

// True for the one link that the mode has chosen, so that the markers aren't drawn again for each
// link of the limb. After the mode selectedPivot holds -1, and the test of control.part keeps a
// control without a part from matching that.
bool AreMarkersOf(const KavSlaveControl& control) {
    const KavMaster* master = control.master;
    return master && master->records.record && control.part >= 0 &&
           master->ik.selectedPivot.limb == control.part && master->ik.selectedPivot.index == control.link;
}

// With the place of each marker in the scene.
template <class Action>
void ForEachMarker(KavSlaveControl& control, Action action) {
    // Master and record are used unchecked, so AreMarkersOf has to be asked first.
    KavMaster& master = *control.master;
    Point3 positions[MAX_PIVOTS];
    const int count = GetPivotPositions(master, control.part, positions);
    constexpr float OF_THE_HAND = 0.05f;
    // A ball has a radius of 0.5, so this makes it 1/40 of the hand's front length: a length of 20
    // gives a scale of 1.
    const float scale =
        GetLimbRecordOfPart(*master.records.record, control.part)->hand.size[FrontLength] * OF_THE_HAND;
    const Matrix3 frame = GetRigFrame(master);
    for (int i = 0; i < count; ++i) {
        Matrix3 marker = ScaleMatrix(Point3(scale, scale, scale));
        marker.SetTranslation(positions[i]);
        // Size and place come first and the frame of the rig last, as points are multiplied from
        // the left. The number handed on is the pivot's index.
        action(i, marker * frame);
    }
}

// Gives the index of the marker with the smallest hit distance, or -1. At equal distances the
// earlier one stays.
int FindHitMarker(KavSlaveControl& control, GraphicsWindow& window) {
    const int limits = window.RenderLimits();
    // Picks without painting. The former limits are put back at the end, as the same window is
    // also drawn in.
    window.SetRenderLimits((limits | GraphicsWindow::LIMIT_PICK) & ~GraphicsWindow::LIMIT_PAINT);
    int hit = -1, nearest = 0;
    ForEachMarker(control, [&](int i, const Matrix3& marker) {
        window.SetTransform(marker);
        ForEachBallPoint([&](const Point3& point) {
            // Otherwise the hit of an earlier point would count for this one too.
            window.ClearHit();
            window.Marker(point, GraphicsWindow::PLUS_SIGN);
            if (!window.WasHit() || (hit >= 0 && window.HitDistance() >= nearest)) return;
            hit = i;
            nearest = window.HitDistance();
        });
    });
    window.SetRenderLimits(limits);
    return hit;
}

// ---- The mode.

struct LimbLink {
    int part = -1, link = -1;
};

// The first one of a limb or its digits.
template <class Condition>
LimbLink FindLink(KavMaster& master, int limb, Condition isWanted) {
    // The digits' part has the number of its limb plus 2. The limb is searched first, so a link of
    // the digits is found only if none of the limb fits.
    for (int part : {limb, limb + 2}) {
        for (int link = 0, links = CountAllLinks(master, part); link < links; ++link)
            if (isWanted(part, link)) return {part, link};
    }
    return {};
}

// Of the first hand or foot with a selected link, feet first.
LimbLink FindSelectedPivotLimb(KavMaster& master) {
    const auto isSelected = [&master](int part, int link) {
        const INode* node = master.GetNode(part, link);
        return node && node->Selected();
    };
    for (int limb : {part::LeftLeg, part::RightLeg, part::LeftArm, part::RightArm})
        if (const LimbLink selected = FindLink(master, limb, isSelected); selected.part >= 0) return selected;
    return {};
}

// Takes the limb or its digits, and gives -1 for a part of neither hand nor foot.
int LimbOf(int part) {
    int limb = -1, digits = 0;
    return GetLimbGroupParts(part, &limb, &digits) ? limb : -1;
}

class SelectPivotMouseProc : public MouseCallBack {
  public:
    int proc(HWND window, int message, int point, int flags, IPoint2 mouse) override;
};

class SelectPivotCMode : public CommandMode {
  public:
    int Class() override { return CLASS_CREATE; }
    int ID() override { return 66301; }
    MouseCallBack* MouseProc(int* points) override {
        *points = 2;
        return &mouse;
    }
    int ChangeFG(CommandMode*) override { return 0; }
    void EnterMode() override;
    void ExitMode() override;

    KavMaster* Master() const { return static_cast<KavMaster*>(master.Get()); }
    int HitPivot(HWND window, IPoint2 at) const;
    // Still at the time that it was started at, and with its hand or foot.
    bool IsValid() const {
        return Master() && GetCOREInterface()->GetTime() == time &&
               FindSelectedPivotLimb(*Master()).part >= 0;
    }

    // StartPivotSelection sets both before the mode is entered.
    WeakReference master;
    int time = 0;

  private:
    void Show(LimbLink limb);

    SelectPivotMouseProc mouse;
};

SelectPivotCMode& Mode() {
    static SelectPivotCMode mode;
    return mode;
}

// An empty link takes the markers away, as no control matches it. The dependents are told in both
// cases, since what the control displays has changed.
void SelectPivotCMode::Show(LimbLink limb) {
    if (!Master()) return;
    Master()->ik.selectedPivot = {limb.part, limb.link};
    Master()->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

void SelectPivotCMode::EnterMode() {
    ShowPivotButton(true);
    // The link may be one of the digits. Its control still shows the pivots of the whole limb, as
    // GetPivotPositions goes from the part to its limb.
    Show(IsValid() ? FindSelectedPivotLimb(*Master()) : LimbLink());
    ShowPromptString(text::ClickPivot, GetCOREInterface(), false);
}

void SelectPivotCMode::ExitMode() {
    // The rig may have been deleted during the mode; Show then does nothing.
    Show({});
    ShowPivotButton(false);
    GetCOREInterface()->PopPrompt();
}

// Needs a living rig, which proc makes sure of with IsValid. Tests the markers in the view of this
// window, with a reach of 4 round the mouse, and gives -1 if there is no control or view.
int SelectPivotCMode::HitPivot(HWND window, IPoint2 at) const {
    constexpr int REACH = 4;
    const auto& limb = Master()->ik.selectedPivot;
    auto* control = static_cast<KavSlaveControl*>(GetNodeControl(*Master(), limb.limb, limb.index));
    ViewExp* view = control ? GetCOREInterface()->ViewOf(window) : nullptr;
    if (!view) return -1;
    HitRegion region;
    MakeHitRegion(region, HitRegion::POINT, 1, REACH, &at);
    view->Graphics()->SetHitRegion(&region);
    const int pivot = DisplayPivotMarkers(*control, GetCOREInterface()->GetTime(), nullptr, view, true);
    GetCOREInterface()->ReleaseView(view);
    return pivot;
}

int SelectPivotMouseProc::proc(HWND window, int message, int point, int, IPoint2 at) {
    Interface* host = GetCOREInterface();
    SelectPivotCMode& mode = Mode();
    KavMaster* master = mode.Master();
    const bool ends = message == MOUSE_PROPCLICK;
    // What counts is a right click, a move with no button down and the first point of a click.
    // Other messages are passed over.
    if (!ends && message != MOUSE_FREEMOVE && (message != MOUSE_POINT || point != 0)) return 1;
    if (ends || !mode.IsValid()) {
        host->SetTool(Interface::TOOL_SELECT);
        if (master) RefreshKeyInfoUI(*master);
        return 1;
    }
    const int pivot = mode.HitPivot(window, at);
    // Moving only changes the cursor. The key is edited when a click hits a marker, and the mode
    // goes on after it.
    if (message == MOUSE_FREEMOVE)
        SetCursor(
            host->HostCursor(pivot >= 0 ? Interface::CURSOR_OVER_ITEM : Interface::CURSOR_OVER_NOTHING));
    else if (pivot >= 0)
        SetLimbPivotAt(*master, host->GetTime(), LimbOf(master->ik.selectedPivot.limb), pivot, true);
    return 1;
}

}  // namespace

// Fills in the places in the order of the pivot numbers and returns how many there are, 0 for a
// part of neither hand nor foot. The places are in the rig's frame; ForEachMarker takes them on
// into the scene.
int GetPivotPositions(KavMaster& master, int part, Point3 (&positions)[MAX_PIVOTS]) {
    const int limbPart = LimbOf(part);
    if (limbPart < 0 || !master.records.record) return 0;
    LimbRecord& limb = *GetLimbRecordOfPart(*master.records.record, limbPart);
    int count = 0;
    const auto add = [&](int solePivot, DigitPivot pivot, bool isOnDigit) {
        const Point place = GetFootPivotPosition(limb, solePivot, pivot.digit, pivot.link, isOnDigit);
        positions[count++] = ToHostPoint(place);
    };
    for (int i = 0; i < kSolePivots; ++i) add(i, {0, 0}, false);
    for (const DigitPivot& pivot : GetDigitPivots(*master.records.record, limbPart)) add(0, pivot, true);
    return count;
}

// Joints count from 0 but links from 1, so joint 0 is looked up as link 1.
int GetDigitPivotIndex(KavMaster& master, int limb, int digit, int joint) {
    return master.records.record ? IndexOf(GetDigitPivots(*master.records.record, limb), {digit, joint + 1})
                                 : -1;
}

int GetPivotIndex(KavMaster& master, int limb, const LimbKeyRecord& key) {
    if (!key.digitPivot) return key.solePivot;
    // A digit pivot that isn't in the rig's list counts as pivot 0, so that callers get a usable
    // index.
    return std::max(GetDigitPivotIndex(master, limb, key.pivotDigit, key.pivotLink - 1), 0);
}

// Reads the present pose and not a key, so the answer is for the time at which the rig is posed.
int GetCurrentPivotIndex(KavMaster& master, int part) {
    const int limb = LimbOf(part);
    if (limb < 0 || !master.records.record) return 0;
    return GetPivotIndex(master, limb, GetLimbRecordOfPart(*master.records.record, limb)->current);
}

// Changes the pivot of the key at t. Nothing happens without a key exactly there or with a number
// out of range. With rekeys the limb is keyed anew from the pose; without it the edited key is
// stored if it holds its place.
void SetLimbPivotAt(KavMaster& master, int t, int part, int pivot, bool rekeys) {
    const int limbPart = LimbOf(part);
    if (limbPart < 0 || !master.records.record) return;
    SkeletonRecord& record = *master.records.record;
    LimbRecord& limb = *GetLimbRecordOfPart(record, limbPart);
    const KeyTrack& track = *limb.keys.track;
    const std::vector<DigitPivot> digitPivots = GetDigitPivots(record, limbPart);
    if (pivot < 0 || pivot >= kSolePivots + std::ssize(digitPivots) || !track.HasKeyAtTime(t)) return;

    // Comes after the checks, so that a refused call leaves no edit, and before the first change.
    const RigEdit step(master, text::ChoosePivot);
    // The place of the new pivot is worked out from the pose, which therefore has to be that of t.
    if (master.evaluation.evalTime != t) PoseRigAt(master, t);
    // A key at t is certain by now, so this is its index and not that of an earlier one.
    const int key = track.FindKeyAtOrBeforeTime(t);
    LimbKeyRecord& pose = limb.current;
    // The flag tells which fields count. Those of the other kind keep their values.
    pose.digitPivot = pivot >= kSolePivots;
    if (pose.digitPivot) {
        pose.pivotDigit = digitPivots[pivot - kSolePivots].digit;
        pose.pivotLink = digitPivots[pivot - kSolePivots].link;
    } else {
        pose.solePivot = pivot;
    }
    Point place;
    Vec offset;
    GetLimbPivotWorldPosition(record, limb, place, offset);
    // The place comes out in world space and is kept in that of the limb.
    pose.firstPivot = LimbPointToLocal(limb, record.rootMatrix, place);
    LimbKeyRecord& stored = limb.keys.records.Edit(key);
    // Pose and key have to agree, or the next evaluation would bring the old pivot back.
    CopyPivot(pose, stored);
    TellChanged(GetNodeControl(master, limbPart, 0));

    if (rekeys) {
        // With separate tracks a key may belong to some links only, so the first link that has it
        // is keyed. Without them it is the first link of the limb. If none has the key, nothing is
        // keyed.
        const LimbLink keyed = FindLink(master, limbPart, [&](int id, int link) {
            return !track.separateTracks ||
                   track.IsKeyInLinkTrack(key, GetLinkTrackIndex(record, id, link, false));
        });
        if (keyed.part >= 0) KeyPartsAt(master, t, keyed.part, keyed.link);
    } else if (HoldsPlace(stored)) {
        StoreEditedLimbKey(record, limb, key);
    }
    FollowFormerPivot(record, limb, key);
    // The key after this one has the changed pivot before it, so it is treated too. The last key
    // has none after it.
    if (key + 1 < int(limb.keys.records.size())) FollowFormerPivot(record, limb, key + 1);
    // What is remembered of the pose is from before the change, so it has to go before the views
    // are redrawn.
    ForgetPose(master);
    RedrawNow();
}

// False if no hand or foot of the rig is selected; the current mode then stays. Rig and time have
// to be set before SetMode, as EnterMode reads them.
bool StartPivotSelection(KavMaster& master) {
    if (!master.records.record || FindSelectedPivotLimb(master).part < 0) return false;
    Mode().master = WeakReference(&master);
    Mode().time = GetCOREInterface()->GetTime();
    GetCOREInterface()->SetMode(&Mode());
    RedrawNow();
    return true;
}

bool IsPivotSelectionActive() {
    return GetCOREInterface()->CurrentMode() == &Mode();
}

void EndPivotSelection() {
    // Without this test another tool that is in use by now would be dropped.
    if (!IsPivotSelectionActive()) return;
    GetCOREInterface()->SetTool(Interface::TOOL_SELECT);
    RedrawNow();
}

// Serves two purposes: with hitTest it paints nothing and returns the index of the pivot that was
// hit, without it draws the markers and returns -1. A control that has no markers returns -1 at
// once.
int DisplayPivotMarkers(KavSlaveControl& control, int, INode*, ViewExp* view, bool hitTest) {
    if (!AreMarkersOf(control)) return -1;
    GraphicsWindow& window = *view->Graphics();
    if (hitTest) return FindHitMarker(control, window);
    const int current = GetCurrentPivotIndex(*control.master, control.part);
    ForEachMarker(control, [&](int i, const Matrix3& marker) {
        // The current pivot is red, the others are blue.
        window.SetLineColour(i == current, 0, i != current);
        window.SetTransform(marker);
        DrawBall(window);
    });
    return -1;
}

// Adds the points that DrawBall joins with lines, so the box encloses the markers whole. For a
// control without markers it stays as it is.
void GetPivotMarkersBox(KavSlaveControl& control, Box3& box) {
    if (!AreMarkersOf(control)) return;
    ForEachMarker(control, [&box](int, const Matrix3& marker) {
        ForEachBallPoint([&](const Point3& point) { box += point * marker; });
    });
}

}  // namespace kavel
