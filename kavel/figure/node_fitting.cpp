/*
 * Changes the nodes of a rig until they match a record whose structure was replaced. TakeFigure
 * goes into figure mode through BriefFigureMode, stores the old link counts, copies the new figure
 * into the record and calls FitNodesToRecord, which fits the parts one after another, hangs nodes
 * where the record says and ends with pose and display. The stored counts are shared state: the
 * arms are compared with them, so they have to be taken before the record is overwritten. When
 * TakeFigure returns, the rig goes back to its former modes.
 */
#include "kavel/figure/node_fitting.h"

#include <utility>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/figure/display_settings.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/node_changes.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/node_names.h"
#include "kavel/figure/previous_link_counts.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Where the record hangs its Xtras. Nodes that go or get other numbers on the way hang them elsewhere.
class XtraPlaces {
  public:
    explicit XtraPlaces(KavMaster& master) : master_(master) {
        for (const auto& xtra : master.records.record->xtras)
            places_.push_back({xtra->parentPart, xtra->parentLink, xtra->baseOffset});
    }
    // Writes the places back by index, so the list of Xtras must keep its order and must not
    // shrink between construction and this call.
    void Restore() {
        for (int i = 0; i < std::ssize(places_); ++i) {
            XtraRecord& xtra = *GetXtra(*master_.records.record, i);
            xtra.parentPart = places_[i].part;
            xtra.parentLink = places_[i].link;
            xtra.baseOffset = places_[i].base;
            // The parent is looked up from the fields restored just above, so those must be
            // written first.
            Adopt(GetXtraParent(master_, xtra), master_.GetNode(XtraIndexToId(i), 0));
            RenameXtraNodes(master_, i);
        }
    }

  private:
    struct Place {
        int part, link;
        Matrix base;
    };
    KavMaster& master_;
    std::vector<Place> places_;
};

// Counts down so that pop_back removes the entry whose nodes were just deleted: with 5 entries and
// a count of 3, index 4 goes, then 3. Nothing is deleted when count isn't below the present
// number.
void RemoveSurplusXtraNodes(KavMaster& master, int count) {
    for (int i = GetXtraNodeCount(master) - 1; i >= count; --i) {
        XtraNodeRecord& nodes = master.nodes.xtras[i];
        DeleteRigNode(master, nodes.baseNode, nullptr, part::Horizontal);
        for (int link = kMaxLinks - 1; link >= 0; --link)
            DeleteRigNode(master, nodes.linkNodes[link], nullptr, part::Horizontal);
        master.nodes.xtras.pop_back();
    }
    SetXtraNodeCount(master, count);
}

// A part without digits asks for 1 link, whatever link count the record gives for it.
void FitDigits(KavMaster& master, int part) {
    const SkeletonRecord& record = *master.records.record;
    const int digits = GetDigitCount(record, part);
    SetDigitStructure(master, part, digits, digits > 0 ? GetLinkCount(record, part) : 1, false,
                      record.shortThumb, false);
}

}  // namespace

// The places of the Xtras are copied before the first part is fitted and put back after thighs and
// clavicles have their parents, since the steps between can move them.
void FitNodesToRecord(KavMaster& master) {
    if (!master.records.record) return;
    SkeletonRecord& record = *master.records.record;
    XtraPlaces xtraPlaces(master);
    auto fit = [&](int part) { SetPartLinkCount(master, part, GetLinkCount(record, part), false); };

    // Surplus Xtras go first, so that the loop below meets just the indexes that the record has.
    RemoveSurplusXtraNodes(master, GetXtraCount(record));
    for (int i = 0; i < GetXtraCount(record); ++i) fit(XtraIndexToId(i));
    for (int id : {part::Spine, part::LeftLeg, part::RightLeg}) fit(id);
    for (int id : {part::RightHorseTwist, part::LeftHorseTwist}) fit(id);
    for (int id :
         {part::Tail, part::Pony1, part::Pony2, part::Prop1, part::Prop2, part::Prop3, part::RightThighTwist,
          part::LeftThighTwist, part::RightCalfTwist, part::LeftCalfTwist, part::Neck}) {
        fit(id);
    }

    // The record already holds the new structure, so whether there were arms can be told from the
    // stored counts alone. With 4 links stored and 0 in the record, this is true and false, and
    // SetArms takes the arms away.
    const bool hadArms = previousLinkCounts.GetLinks(part::RightArm) > 0;
    const bool hasArms = GetLinkCount(record, part::RightArm) > 0;
    if (hadArms != hasArms) {
        SetArms(master, hasArms, false);
    } else if (hasArms) {
        for (int fingers : {part::RightFingers, part::LeftFingers}) FitDigits(master, fingers);
        // Counts through the twist parts of the arms, which relies on their ids following one
        // another.
        for (int id = part::LeftForearmTwist; id <= part::RightUpperArmTwist; ++id) fit(id);
    }
    for (int toes : {part::RightToes, part::LeftToes}) FitDigits(master, toes);

    UpdateFootObjects(master);
    for (LimbRecord* limb : {&record.legs[0], &record.legs[1], &record.arms[0], &record.arms[1]})
        UpdateHandFootBaseMatrix(limb->hand, record.scaledDisplay);
    UpdateHandObjects(master, true);
    ReparentThighs(master, record.trianglePelvis);
    ReparentClavicles(master, record.triangleNeck);
    xtraPlaces.Restore();
    if (!record.layerBelow) {
        RunForwardKinematics(record, true);
        UpdateAllNodeObjectScales(master, true);
    }
    ApplyBoneObjectDisplay(master);
}

// The active modes are read in the initialiser list, before the body enters figure mode;
// afterwards they could no longer be told.
BriefFigureMode::BriefFigureMode(KavMaster& master, bool scaleStrides)
    : options(master), master(master), modes(master.GetActiveModes()), scaleStrides(scaleStrides) {
    EnterFigureMode(master, false);
}

// A rig that was in figure mode already stays there. Otherwise figure mode is left before motion
// flow or mixer is entered again. The kept options are a member and so outlast this body.
BriefFigureMode::~BriefFigureMode() {
    if (!(modes & ModeFigure))
        ExitFigureMode(master, false, {.withUndo = false, .scaleStrides = scaleStrides});
    if (modes & ModeMotionFlow) EnterMotionFlowMode(master);
    if (modes & ModeMixer) EnterMixerMode(master, false);
}

void TakeFigure(KavMaster& master, const SkeletonRecord& figure) {
    // Locals are destroyed in reverse order, so the kept ground is finished while the rig is still
    // in figure mode.
    const BriefFigureMode mode(master);
    const KeptGround ground(master);
    SkeletonRecord& record = *master.records.record;
    const float gravity = record.gravity;  // which belongs to the motion, and grows with the figure
    ArrangeXtrasFor(master, figure);
    StorePreviousLinkCounts(&record);
    CopyFigure(record, figure);
    record.gravity = gravity;
    FitNodesToRecord(master);
    master.figure.figureResized = 1;  // its motion is fitted when figure mode ends
}

}  // namespace kavel
