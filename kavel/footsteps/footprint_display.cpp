// Footsteps in the viewports: outlines of feet that can be picked, moved and turned. While a paste floats,
// its footsteps take the place of the rig's own for that.
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <string>
#include <utility>

#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/posture_drawing.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// HEEL and TIP are places in OUTLINE, at {0, 0} and {1.9, 0}. Both lie on the middle line, so a
// line between them runs along the foot. They must be changed along with the table.
constexpr int OUTLINE_POINTS = 15, HEEL = 4, TIP = 11;
constexpr int HIGHLIGHT_NONE = 0, HIGHLIGHT_CURRENT = 1, HIGHLIGHT_NEXT = 2;

// Of the left foot, from the heel. Along the foot 0 to 1 is the sole and 1 to 2 the toes.
constexpr Point2 OUTLINE[OUTLINE_POINTS] = {{0.8f, -0.4f}, {0.5f, -0.3f},  {0.25f, -0.35f}, {0.05f, -0.2f},
                                            {0, 0},        {0.05f, 0.25f}, {0.25f, 0.35f},  {0.5f, 0.35f},
                                            {0.8f, 0.4f},  {1, 0.5f},      {1.4f, 0.45f},   {1.9f, 0},
                                            {2, -0.4f},    {1.9f, -0.45f}, {1.1f, -0.5f}};

using Outline = std::array<Point3, OUTLINE_POINTS>;

// Stretches the unit outline to the foot's size. Without digits, the whole length is split into
// four fifths sole and one fifth toes. With digits, the longest toe gives the toes, and the sole
// ends at the base nearest to the heel.
Outline OutlineOf(const LimbRecord& leg, bool isLeft) {
    const HandFootRecord& foot = leg.hand;
    const float length = foot.size[FrontLength], width = foot.size[FrontWidth], heel = foot.size[HeelLength];
    float toes = 0.2f * (length + heel), sole = 0.8f * (length + heel);
    if (foot.digitCount > 0) {
        toes = 0;
        float base = INFINITY;
        for (int d = 0; d < foot.digitCount; ++d) {
            const DigitChain& toe = foot.digits[d];
            float toeLength = 0;
            for (int k = 0; k < toe.linkCount; ++k) toeLength += toe.links[k].length;
            toes = std::max(toes, toeLength);
            // Bases at 0 are passed over. If no other is left, base stays infinite and the foot's
            // length takes its place.
            if (toe.base.origin.y != 0) base = std::min(base, toe.base.origin.y);
        }
        sole = heel + (std::isfinite(base) ? base : length);
    }
    Outline outline;
    for (int i = 0; i < OUTLINE_POINTS; ++i) {
        const auto [along, across] = OUTLINE[i];
        // The origin lies `heel` in front of the back edge. With a heel of 2, a sole of 8 and toes
        // of 2, along 0 gives -2, along 1 gives 6 and along 2 gives 8.
        outline[i].x = (along < 1 ? along * sole : (along - 1) * toes + sole) - heel;
        // The table is of the left foot, so the right one is its mirror image.
        outline[i].y = (isLeft ? across : -across) * width;
    }
    return outline;
}

// Footsteps as they are drawn and picked.
class FootstepShapes {
  public:
    // A footstep's side indexes the outlines, so leg 0 has to stay the right one and leg 1 the
    // left one.
    explicit FootstepShapes(const SkeletonRecord& record)
        : outlines{OutlineOf(record.legs[0], false), OutlineOf(record.legs[1], true)} {}

    // They are those of the rig's own feet, however long its strides are.
    static Matrix3 PlaceOf(const FootprintTrack& track, int i, const Matrix3& frame) {
        Matrix3 place = track.matrices[i] * frame;
        // A clip's frame may stretch the strides. That has to move the footstep, so scaling is
        // taken out only after the product: the place keeps it, and the axes lose it.
        place.NoScale();
        return place;
    }
    // HitTest draws with this too, so what can be picked is just what is seen, including the line
    // through keyed footsteps. The window keeps the footstep's transform afterwards.
    void Draw(GraphicsWindow& window, const FootprintTrack& track, int i, const Matrix3& frame) const {
        Outline points = outlines[int(track.sides[i])];
        window.SetTransform(PlaceOf(track, i, frame));
        window.Polyline(OUTLINE_POINTS, points.data(), nullptr, true);
        if (!track.keyedSteps.Test(i)) return;
        const Point3 line[] = {points[TIP], points[HEEL]};
        window.Polyline(2, line, nullptr, false);
    }
    Point3 Middle(int side) const { return (outlines[side][HEEL] + outlines[side][TIP]) * 0.5f; }
    const Outline& Of(int side) const { return outlines[side]; }

  private:
    Outline outlines[2];  // right, left
};

struct Look {
    const KavMaster& master;
    int highlighted = -1;  // a footstep
    bool isPlacement = false;
    int highlight = HIGHLIGHT_NONE;  // of all
};

// The order of the tests is the precedence. The footstep that a paste would be dropped on is red
// even if selected; pasted ones show their side and not their selection; selection outdoes a
// clip's highlight.
Point3 ColourOf(const FootprintTrack& track, int i, const Look& look) {
    constexpr Point3 RED(1, 0, 0), GREEN(0, 1, 0), BLUE(0, 0, 1), YELLOW(1, 1, 0), WHITE(1, 1, 1);
    const bool isLeft = track.sides[i] == 1;
    if (i == look.highlighted) return RED;
    if (look.isPlacement) return isLeft ? BLUE : GREEN;
    if (track.IsSelected(i)) return WHITE;
    if (look.highlight == HIGHLIGHT_CURRENT) return YELLOW;
    if (look.highlight == HIGHLIGHT_NEXT) return RED;
    if (!track.activeSteps.Test(i)) return isLeft ? BLUE : GREEN;
    // The display's colours have the left foot first, the other way round from the sides, where
    // the left one is 1.
    const COLORREF colour = look.master.display.footstepColors[isLeft ? 0 : 1];
    // From 0 to 255 for each channel to the window's 0 to 1: 51 becomes 0.2.
    return Point3(float(GetRValue(colour)), float(GetGValue(colour)), float(GetBValue(colour))) / 255;
}

void DrawFootsteps(GraphicsWindow& window, const FootstepShapes& shapes, const FootprintTrack& track,
                   const Matrix3& frame, const Look& look) {
    for (int i = 0; i < track.count; ++i) {
        const Point3 colour = ColourOf(track, i, look);
        window.SetTextColour(1, 1, 1);
        window.SetLineColour(colour.x, colour.y, colour.z);
        shapes.Draw(window, track, i, frame);
        // The middle is in the foot's own coordinates and relies on the transform that Draw has
        // just set.
        if (look.master.display.showFootstepNumbers)
            window.Text(shapes.Middle(track.sides[i]), std::to_string(i).c_str());
    }
}

// In free form the only footsteps are new ones, which have no motion yet.
bool HasFootsteps(const SkeletonRecord& record) {
    return !record.freeForm || record.footsteps.HasInactiveFootsteps();
}

// Each track that the rig shows, with its frame.
template <typename Action>
void ForEachShownTrack(KavMaster& master, bool withPlacement, Action action) {
    const FootstepCopy& copy = GetFootstepCopy();
    const int target = master.footsteps.footstepsChanged ? copy.pasteTarget : -1;
    // Under motion flow the clips of the script are shown in place of the rig's own track and of a
    // paste. Clips without a motion, or with one in free form, are left out.
    if (IsDrivenByMotionFlow(master)) {
        for (const ScriptClip& clip : master.sources.moflow->GetScriptClips())
            if (clip.motion && !clip.motion->freeForm)
                action(clip.motion->footsteps,
                       GetClipPlacement(clip.pivot, clip.angle, clip.offset, clip.strides),
                       Look{master, target, false, clip.highlight});
        return;
    }
    if (!HasFootsteps(*master.records.record)) return;
    action(master.records.record->footsteps, GetRigFrame(master), Look{master, target});
    // A paste's matrices are already in world space, hence the identity as its frame.
    if (withPlacement && copy.placement) action(copy.placement->footsteps, Matrix3(), Look{master, -1, true});
}

}  // namespace

// Measures from the first footstep of the paste alone and considers only the rig's footsteps of
// the same foot.
int FindPasteTarget(KavMaster& master) {
    const FootprintTrack& own = master.records.record->footsteps;
    const std::unique_ptr<SkeletonRecord>& placement = GetFootstepCopy().placement;
    if (!placement || placement->footsteps.count == 0) return -1;
    const Point3 place = placement->footsteps.matrices[0].Translation();
    const Matrix3 frame = GetRigFrame(master);
    // Bounds each axis by itself, a box and not a ball. With a refReach of 10, an offset of (25,
    // 25, 0) is near enough, although it is about 35 long.
    const float reach = 3 * own.refReach;
    int nearest = -1;
    float shortest = INFINITY;
    for (int i = 0; i < own.count; ++i) {
        if (own.sides[i] != placement->footsteps.sides[0]) continue;
        // The rig's footsteps are kept in its own frame and the pasted ones in the world's, so the
        // former are brought into the world first.
        const Point3 offset = own.matrices[i].Translation() * frame - place;
        const bool isNear =
            std::abs(offset.x) <= reach && std::abs(offset.y) <= reach && std::abs(offset.z) <= reach;
        // Of two equally near footsteps the first one stays.
        if (!isNear || Length(offset) >= shortest) continue;
        shortest = Length(offset);
        nearest = i;
    }
    return nearest;
}

int FootprintControl::Display(int, INode*, ViewExp* view, unsigned) {
    if (!Track() || !view || !master->display.showFootsteps) return 0;
    const FootstepShapes shapes(*master->records.record);
    GraphicsWindow& window = *view->Graphics();
    ForEachShownTrack(*master, master->footsteps.footstepsChanged,
                      [&](const FootprintTrack& track, const Matrix3& frame, const Look& look) {
                          DrawFootsteps(window, shapes, track, frame, look);
                      });
    return 0;
}

int FootprintControl::HitTest(int, INode* node, int type, int crossing, unsigned flags, IPoint2* point,
                              ViewExp* view) {
    constexpr int REACH = 4;
    if (!EditableTrack() || !view || !HasFootsteps(*master->records.record)) return 0;
    const FootstepShapes shapes(*master->records.record);
    GraphicsWindow& window = *view->Graphics();
    HitRegion region;
    MakeHitRegion(region, type, crossing, REACH, point);
    window.SetHitRegion(&region);
    const int limits = window.RenderLimits();
    // Draws for picking and not for painting. The former limits must be put back before returning,
    // or later drawing in this window would stay invisible.
    window.SetRenderLimits((limits & ~GraphicsWindow::LIMIT_PAINT) | GraphicsWindow::LIMIT_PICK);

    bool found = false;
    const auto test = [&](const FootprintTrack& track, const Matrix3& frame, int firstInfo) {
        // `found` is shared by both tracks, so with HIT_STOP_AT_FIRST a hit on the rig's footsteps
        // also keeps the pasted ones from being tested.
        for (int i = 0; i < track.count && !(found && flags & HIT_STOP_AT_FIRST); ++i) {
            const bool isSelected = track.IsSelected(i);
            if ((flags & HIT_SELECTED_ONLY && !isSelected) || (flags & HIT_UNSELECTED_ONLY && isSelected))
                continue;
            // Without this, a hit on one footstep would count for those after it, too.
            window.ClearHit();
            shapes.Draw(window, track, i, frame);
            if (!window.WasHit()) continue;
            view->LogHit(node, window.HitDistance(), firstInfo + i, nullptr);
            found = true;
        }
    };
    test(*Track(), GetRigFrame(*master), 0);
    // Pasted footsteps are numbered after the rig's own: with 10 of those, the third pasted one is
    // logged as 12. SelectHits can tell them apart by that.
    if (DraggedTrack() != Track()) test(*DraggedTrack(), Matrix3(), Track()->count);
    window.SetRenderLimits(limits);
    return found;
}

void FootprintControl::GetWorldBoundBox(int, INode*, ViewExp* view, Box3& box) {
    if (!Track() || !master->display.showFootsteps || !HasFootsteps(*master->records.record)) return;
    float numberSize = 0;
    if (master->display.showFootstepNumbers) {
        RECT area;
        // The size of the numbers depends on the window, so without a view the box stays as it
        // was.
        if (!view || !GetClientRect(view->Window(), &area)) return;
        constexpr float PIXELS = 30;
        // As a share of the window's width: if right is 599, the numbers take 30 / 600 = 0.05 of
        // it. Adding 1 keeps an empty window from dividing by zero.
        numberSize = PIXELS / float(area.right + 1);
    }
    const FootstepShapes shapes(*master->records.record);
    int& placementIsStale = GetFootstepCopy().placementBoxStale;
    Box3 extent;
    // A stale paste is included once more even if it no longer floats. The flag is a reference
    // into the shared copy and is reset only after this pass.
    ForEachShownTrack(*master, master->footsteps.footstepsChanged || placementIsStale,
                      [&](const FootprintTrack& track, const Matrix3& frame, const Look&) {
                          for (int i = 0; i < track.count; ++i) {
                              const Matrix3 world = FootstepShapes::PlaceOf(track, i, frame);
                              for (const Point3& point : shapes.Of(track.sides[i])) extent += point * world;
                              if (numberSize == 0) continue;
                              const Point3 place = world.Translation();
                              // Brings the share of the window to a length at the footstep's
                              // depth, so the box has room for the number however far away it is.
                              const float half = numberSize * view->ScreenScale(place);
                              extent +=
                                  Box3(place - Point3(half, half, half), place + Point3(half, half, half));
                          }
                      });
    placementIsStale = 0;
    box += extent;
    // What footsteps have just left is drawn anew too.
    if (std::exchange(master->footsteps.footstepBoxStale, 0)) box += lastBoundBox;
    // Only the present extent is kept, and only after the former one was added; otherwise the box
    // would grow with each move.
    lastBoundBox = extent;
}

// Selecting

static void SelectInViews(FootprintControl& control, const std::function<void(FootprintTrack&)>& select) {
    if (!control.EditableTrack()) return;
    ApplyPendingFootstepChanges(*control.master);
    control.SaveSelection();
    select(*control.Track());
    UpdateFootstepSelectionButtons(*control.master);
    TellChanged(&control);
}

void FootprintControl::SelectHits(HitRecord* hits, bool select, bool all, bool) {
    SelectInViews(*this, [&](FootprintTrack& track) {
        for (HitRecord* hit = hits; hit; hit = all ? hit->next : nullptr)
            if (hit->info >= 0 && hit->info < track.count) track.Select(hit->info, select);
    });
}

void FootprintControl::ClearHits(int) {
    SelectInViews(*this, [](FootprintTrack& track) { track.ClearSelection(); });
}

void FootprintControl::SelectAllHits(int) {
    SelectInViews(*this, [](FootprintTrack& track) {
        for (int i = 0; i < track.count; ++i) track.Select(i, true);
    });
}

void FootprintControl::InvertHits(int) {
    SelectInViews(*this, [](FootprintTrack& track) {
        for (int i = 0; i < track.count; ++i) track.Select(i, !track.IsSelected(i));
    });
}

int FootprintControl::HitIndex(HitRecord* hit) {
    // While a paste floats, a hit's number is no index into the dragged track, so 0 is given.
    return hit && DraggedTrack() == Track() ? hit->info : 0;
}

// Moving and turning

static Matrix3 FrameOfDragged(const FootprintControl& control) {
    // Callers must have found a dragged track. Without a rig both sides are null and thus equal,
    // and master would be dereferenced.
    return control.DraggedTrack() == control.Track() ? GetRigFrame(*control.master) : Matrix3();
}

void FootprintControl::HitCentres(HitCentreCallback* callback, int, INode*) {
    const FootprintTrack* track = DraggedTrack();
    // An empty track must not reach the mean below, which divides by the count.
    if (!track || track->count == 0) return;
    const Matrix3 frame = FrameOfDragged(*this);
    const auto placeOf = [&](int i) { return track->matrices[i].Translation() * frame; };
    // Type 1 gets a single centre, the mean of all footsteps, selected or not: places at x 0 and
    // 10 give 5. Other types get one for each selected footstep, under its own number.
    if (callback->Type() == 1) {
        Point3 sum;
        for (int i = 0; i < track->count; ++i) sum += placeOf(i);
        callback->Centre(sum / float(track->count), 0);
        return;
    }
    for (int i = 0; i < track->count; ++i)
        if (track->IsSelected(i)) callback->Centre(placeOf(i), i);
}

void FootprintControl::HitTransforms(HitTransformCallback* callback, int, INode*) {
    const FootprintTrack* track = DraggedTrack();
    const Matrix3 frame = track ? FrameOfDragged(*this) : Matrix3();
    for (int i = 0; track && i < track->count; ++i)
        if (track->IsSelected(i)) callback->Transform(track->matrices[i] * frame, i);
}

// Each step of a drag only leaves a mark here; it doesn't make the rig follow.
void FootprintControl::FinishHitEdit() {
    unfinished.arePlacesChanged = true;
    TellChanged(this);
}

void FootprintControl::MoveHits(int, Matrix3&, Matrix3& axis, Point3& move, bool) {
    FootprintTrack* track = DraggedTrack();
    if (!track) return;
    SaveUndo(0);
    // From the axis system to the world, then into the frame that the matrices are kept in. If the
    // rig's frame is turned by 90 degrees about z, a world move of (1, 0, 0) becomes (0, -1, 0).
    // As vectors, they take no part of either translation.
    const Point3 offset = TransformVector(TransformVector(move, axis), Inverse(FrameOfDragged(*this)));
    for (int i = 0; i < track->count; ++i) {
        if (!track->IsSelected(i)) continue;
        track->matrices[i].SetTranslation(track->matrices[i].Translation() + offset);
        UpdateFootstepHeading(*track, i);
    }
    // Who only turns a floating paste hasn't dropped it yet.
    if (track != Track()) GetFootstepCopy().pasteTarget = FindPasteTarget(*master);
    FinishHitEdit();
}

void FootprintControl::RotateHits(int, Matrix3&, Matrix3& axis, Quat& turn, bool) {
    constexpr int OWN_CENTRES = 1;
    FootprintTrack* track = DraggedTrack();
    if (!track) return;
    Interface& host = *GetCOREInterface();
    const bool ownCentres = host.TransformCentre() == OWN_CENTRES;
    SaveUndo(ownCentres ? unsigned(UNDO_CANCEL_TELLS_STEPS) : 0);
    const Matrix3 frame = FrameOfDragged(*this), fromWorld = Inverse(frame), rotation(turn);
    // Factors apply from left to right: into the centre's system, turned there, and back out.
    const auto turnAbout = [&](const Matrix3& centre) { return Inverse(centre) * rotation * centre; };
    const Matrix3 common = turnAbout(axis);
    int subObject = 0;
    for (int i = 0; i < track->count; ++i) {
        if (!track->IsSelected(i)) continue;
        const Matrix3 turned =
            ownCentres ? turnAbout(host.TransformAxis(master->GetNode(part::Footprints, 0), subObject++))
                       : common;
        // The turn is given in world space, so the footstep is taken there by its frame, turned,
        // and brought back. For a paste both frames are the identity.
        track->matrices[i] = track->matrices[i] * frame * turned * fromWorld;
        UpdateFootstepHeading(*track, i);
    }
    FinishHitEdit();
}

}  // namespace kavel
