/*
 * Lets the user drag out a new rig in a viewport. While creation is on, a single manager holds a
 * master without record or nodes; a press builds both, moving the mouse changes height or place,
 * and the release accepts the undo step or gives the rig up. The manager keeps a reference to the
 * centre node, and when that is deselected or deleted it lets the rig go and prepares the next
 * master. The flag attached tells whether the current master has its nodes, and dragging_ whether
 * a drag is under way.
 */
#include "kavel/figure/creation_manager.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/engine/structure/structure_changes.h"
#include "kavel/figure/foot_shape.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/resources.h"
#include "kavel/figure/rig_nodes.h"
#include "kavel/figure/whole_figure.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtra_names.h"
#include "kavel/files/dialogs/figure_dialogs.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/figures/figure_loading.h"
#include "kavel/files/resources.h"
#include "kavel/keytools/twist_pose_defaults.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_descriptor.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/euler_settings.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr unsigned CREATE_PANEL = 1, REMOVE_PAGES = 1;  // of pages that begin or end
constexpr float SMALLEST_HEIGHT = 1;
constexpr float HEADING = -1.570795f;  // towards the viewer of the front view

// Expects a record without xtras, so that each gets the same index as its entry in the list;
// AttachXtras relies on this. The first entry that the record doesn't take ends the loop, since
// later ones would be out of step.
void AddXtras(SkeletonRecord& record) {
    for (const XtraListRecord& entry : GetXtraList().xtras) {
        const int index = AppendXtra(record) - 1;
        if (index < 0 || index >= GetXtraCount(record)) return;
        SetXtraRecordName(record, index, entry.name);
        ChangePartStructure(record, XtraIndexToId(index), entry.linkCount);
        XtraRecord& xtra = *GetXtra(record, index);
        xtra.side = entry.side;
        xtra.oppositeIndex = entry.oppositeIndex;
        xtra.parentPart = entry.parentPart;
        xtra.parentLink = entry.parentLink;
    }
}

void AttachXtras(KavMaster& master) {
    for (int i = 0; i < std::ssize(GetXtraList().xtras); ++i) {
        XtraListRecord& entry = GetXtraList().xtras[i];
        INode* parent = master.GetNode(entry.parentPart, entry.parentLink);
        // A parent that this rig lacks is replaced by the centre of mass, and the list itself is
        // changed, so the next rig starts with the replacement too.
        if (!parent) {
            entry.parentPart = part::Horizontal;
            entry.parentLink = 0;
            parent = master.GetNode(part::Horizontal, 0);
        }
        AttachXtraToNode(master, i, parent, true, false);
    }
    // Sorting waits until all are attached, because the loop uses one index for both the list and
    // the rig.
    SortXtras(master);
}

void TakeSettings(SkeletonRecord& record) {
    const StructureParams& structure = structureParams;
    record.footsteps.timeBase = GetTicksPerFrame();
    record.trianglePelvis = structure.trianglePelvis;
    record.triangleNeck = structure.triangleNeck;
    record.foreFeet = structure.foreFeet;
    record.knuckles = structure.knuckles;
    record.shortThumb = structure.shortThumb;

    KeepCreationCounts(record, structure);
    TakeLastTwistPoses(record);
}

void ShowRootName(INode* node) {
    HWND page = GetMotionPanel().pages[PageCreationStructure].window;
    if (!page || !node) return;
    EnableWindow(GetDlgItem(page, new_structure_page::NameField), true);
    EnableToolbarButton(page, new_structure_page::Load, new_structure_page::Load, true);
    ShowText(PageCreationStructure, new_structure_page::NameField, node->Name());
}

void ShowHeight(float height) {
    ShowSpinner(PageCreationStructure, structure_page::HeightSpinner, height);
}

void TellFigureNotLoaded(const std::string& path) {
    const std::string text = LoadResourceText(text::FigureFileUnusable, path) +
                             LoadResourceCStr(text::StructureOfCreatePanel).Data();
    MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), LoadResourceCStr(text::Title).Data(),
               MB_ICONEXCLAMATION);
}

// One lasting object, because the host is given its address in SetMode and must get the same one
// in RemoveMode.
KavMasterCreateMode& CreateMode() {
    static KavMasterCreateMode mode;
    return mode;
}

void BuildRecordFromStructureParams(KavMaster& rig, const Point3& position, float height, float angle) {
    // A copy, so that the height of this one rig doesn't become the height in the settings.
    StructureParams structure = structureParams;
    structure.height = height;
    InitFootstepTimingDefaults();
    const Vec place = {position.x, position.y, position.z};
    rig.records.record = new SkeletonRecord(place, angle, structure, true, false);
    AddXtras(*rig.records.record);
}

}  // namespace

KavMasterCreationManager& GetCreationManager() {
    static KavMasterCreationManager manager;
    return manager;
}

MouseCallBack* KavMasterCreateMode::MouseProc(int* points) {
    // The number is meant never to be reached: the mouse procedure ends a creation itself by
    // returning 0.
    constexpr int UNTIL_THE_PROCEDURE_ENDS = 100000;
    *points = UNTIL_THE_PROCEDURE_ENDS;
    return &GetCreationManager();
}

// The foreground changes unless the former mode used the same procedure for it; without a former
// mode it does.
int KavMasterCreateMode::ChangeFG(CommandMode* oldMode) {
    return !oldMode || oldMode->ForegroundProc() != ForegroundProc();
}

int KavMasterClassDesc::BeginCreate(Interface* host) {
    // Comes before SetMode, since the mouse procedure needs the host and the master that Begin
    // sets up.
    GetCreationManager().Begin(host);
    host->SetMode(&CreateMode());
    return 1;
}

int KavMasterClassDesc::EndCreate(Interface* host) {
    GetCreationManager().End();
    host->RemoveMode(&CreateMode());
    return 1;
}

void KavMasterCreationManager::Begin(Interface* host) {
    constexpr int MILLISECONDS = 2000;
    host_ = host;
    attached = 0;
    dragging_ = selecting_ = false;
    CreateNewMaster();
    host->ShowPrompt(LoadResourceCStr(text::DragOutRig).Data(), MILLISECONDS);
}

// A master with nodes lives on in the scene and is only released. One without them belongs to
// nobody else and is deleted here, with undo suspended so that no undo step refers to an object
// that is gone.
void KavMasterCreationManager::End() {
    if (!master) return;
    KavMaster* last = master;
    if (attached) {
        ReleaseRig(REMOVE_PAGES);
    } else {
        last->EndEditParams(host_, REMOVE_PAGES, nullptr);
        const SuspendedHold noUndo;
        delete last;
    }
    master = nullptr;
    attached = 0;
}

// Overwrites the pointer without deleting anything, so the former master must have been released
// or be gone. The host must be set, as the panel pages are opened through it.
void KavMasterCreationManager::CreateNewMaster() {
    master = new KavMaster(0);
    master->display.bodyType = structureParams.bodyType;
    master->BeginEditParams(host_, CREATE_PANEL, nullptr);
}

// Ends the creation of the current rig but leaves it in the scene. Pose and link dimensions are
// stored while the record is at hand; then the reference is dropped, so that later messages of
// this node no longer arrive. The pointer to the master stays, and the caller has to replace or
// clear it.
void KavMasterCreationManager::ReleaseRig(unsigned pages) {
    master->life.beingCreated = 0;
    master->EndEditParams(host_, pages, nullptr);
    if (SkeletonRecord* record = master->records.record) {
        StoreFigurePose(*record);
        StoreLinkDimensions(*master->evaluation.postMatrices, *record);
    }
    RestoreReference(0, nullptr);
    attached = 0;
}

ReferenceTarget* KavMasterCreationManager::GetReference(int i) {
    return i == 0 ? node_ : nullptr;
}

void KavMasterCreationManager::SetReference(int i, ReferenceTarget* target) {
    if (i == 0) node_ = static_cast<INode*>(target);
}

// Only two messages matter, and only while there is a node. After a deselection the rig lives on,
// so it is released in full. After a deletion its pose is no longer stored and the node pointer is
// just cleared. Either way a fresh master follows, ready for the next press.
int KavMasterCreationManager::NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) {
    const bool isDeselected = message == MESSAGE_SELECTION_CHANGED && !selecting_;
    if ((message != MESSAGE_TARGET_DELETED && !isDeselected) || !master || !node_) return REFERENCE_SUCCEEDED;
    if (isDeselected) {
        ReleaseRig();
    } else {
        master->life.beingCreated = 0;
        master->EndEditParams(host_, 0, nullptr);
        node_ = nullptr;
        attached = 0;
    }
    // The new master has no record, which Drag and Release would use if the flag stayed on.
    dragging_ = false;
    CreateNewMaster();
    return REFERENCE_SUCCEEDED;
}

// Returning 0 ends the mouse sequence, anything else continues it. The view obtained here is given
// back at the end, so the cases below have to break and not return.
int KavMasterCreationManager::proc(HWND window, int message, int point, int, IPoint2 mouse) {
    if (!resourceLibrary || !master) return 0;
    SetCursor(LoadCursor(resourceLibrary, cursor::NewRig));
    ViewExp* view = host_->ViewOf(window);
    if (!view) return 0;
    int goesOn = 1;
    switch (message) {
        case MOUSE_ABORT:
            if (dragging_) GiveUp();
            goesOn = 0;
            break;
        case MOUSE_POINT:
            if (point == 0) {
                goesOn = Press(window, *view, mouse);
            } else {
                // A press that built nothing leaves dragging_ off, and then the release has
                // nothing to finish.
                if (dragging_) Release(mouse);
                goesOn = 0;
            }
            break;
        case MOUSE_MOVE:
            if (dragging_) Drag(*view, mouse);
            break;
        case MOUSE_FREEMOVE: {
            Matrix3 grid;
            view->SnapPreview(mouse);
            view->TrackGrid(mouse, grid);
            break;
        }
        case MOUSE_PROPCLICK:
            host_->RemoveMode(&CreateMode());
            goesOn = 0;
            break;
        default: break;
    }
    host_->ReleaseView(view);
    return goesOn;
}

int KavMasterCreationManager::Press(HWND window, ViewExp& view, IPoint2 mouse) {
    // Checked before anything is changed, so a refused press leaves nothing to take back.
    if (host_->ActivateView(window) || view.PlaneEdgeOn()) return 0;
    if (attached) {
        ReleaseRig();
        CreateNewMaster();
    }
    firstClick_ = mouse;
    // GiveUp puts these back, as loading a figure or dragging may alter the settings.
    formerParams_ = structureParams;
    PlaceAt(view, mouse);
    dragging_ = true;
    // If the height is dragged, the rig starts at the smallest one and grows with the mouse;
    // otherwise it has the height of the settings from the start.
    height_ = structureParams.creationDragHeight ? SMALLEST_HEIGHT : structureParams.height;

    // Opened before the first node is made, so that cancelling takes back the whole rig.
    theHold.Begin();
    BuildInitialRig();
    StandOnPlace();
    // Selecting the node sends the same message as a deselection by the user. Without the flag
    // NotifyRefChanged would release the rig that was just built.
    selecting_ = true;
    host_->Select(node_);
    selecting_ = false;
    // The figure is loaded into a finished rig, so this comes after building; a source of 0 asks
    // for it.
    if (!structureParams.creationStructureSource) LoadFigure();
    ShowHeight(height_);
    ShowRig();
    return 1;
}

void KavMasterCreationManager::Drag(ViewExp& view, IPoint2 mouse) {
    if (structureParams.creationDragHeight) {
        const float way = view.PlaneOffset(Point3(0, 0, 1), planePoint_, firstClick_, mouse);
        // The sign is dropped, so dragging down works like dragging up: a snapped way of -40 gives
        // a height of 40, one of 0.3 gives 1.
        height_ = std::max(std::abs(view.SnapLength(way)), SMALLEST_HEIGHT);
        ShowHeight(height_);
        master->SetHeight(height_, 1);
        // Prop records and the stored figure pose go by the size of the rig and are renewed at
        // each step of the drag.
        InitPropRecords(*master->records.record);
        StoreFigurePose(*master->records.record);
    } else {
        PlaceAt(view, mouse);
        StandOnPlace();
    }
    ShowRig();
}

void KavMasterCreationManager::Release(IPoint2 mouse) {
    constexpr int NEAR = 15;
    InitGravityAndReferences(*master->records.record);
    InitPropRecords(*master->records.record);
    SetCursor(nullptr);
    // Both axes must stay within 15 pixels: from (100, 100) to (115, 90) is a click, to (116, 100)
    // is a drag. A click gives up the rig only if the height was to be dragged; with a fixed
    // height it is enough to place one.
    const bool isClick =
        std::abs(mouse.x - firstClick_.x) <= NEAR && std::abs(mouse.y - firstClick_.y) <= NEAR;
    if (structureParams.creationDragHeight && isClick) return GiveUp();
    theHold.Accept(LoadResourceCStr(text::CreateKavel).Data());
    dragging_ = false;
}

// Takes back everything since the press. The master dies with its nodes.
void KavMasterCreationManager::GiveUp() {
    dragging_ = false;
    // Must precede the cancelling, since it still reads the master and its record.
    ReleaseRig();
    theHold.Cancel();
    // Restored before the new master is made, which takes its body style from here.
    structureParams = formerParams_;
    CreateNewMaster();
    host_->Redraw(host_->GetTime());
}

// The record and its settings come first, because the nodes are built from them. Then the posture
// is evaluated, the bases of hands and feet are derived from it, and forward kinematics places the
// nodes. Xtras come late, as they look up their parents among the finished nodes.
void KavMasterCreationManager::BuildInitialRig() {
    BuildRecordFromStructureParams(*master, position_, height_, HEADING);
    SkeletonRecord& record = *master->records.record;
    TakeSettings(record);
    for (int leg = 0; leg < 2; ++leg) SetLegAnkleAttach(*master, structureParams.ankleAttach, leg);
    BuildRigNodes(*master, host_);
    attached = 1;
    INode* centre = master->GetNode(part::Horizontal, 0);
    ShowRootName(centre);
    RestoreReference(0, centre);

    EvaluatePosture(record, 0);
    for (LimbRecord* limb : {&record.legs[1], &record.legs[0], &record.arms[1], &record.arms[0]})
        UpdateHandFootBaseMatrix(limb->hand, record.scaledDisplay);
    RunForwardKinematics(record, true);
    if (!record.scaledDisplay) UpdateAllNodeObjectScales(*master, true);
    SyncLinkTrackCounts(*master);
    if (GetPartLinkCount(*master, part::Tail) > 0) master->SetSeparateTracks(part::Tail, 1);
    InitPropRecords(record);
    ApplyStoredEulerSettings(*master);
    AttachXtras(*master);
    master->SetHeight(height_, 1);
}

// Figure mode is on only during the load. The tracks are then fitted to the structure that the
// file brought. If loading fails, the rig remains with the structure of the panel and the user is
// told at the very end, when it is complete again.
void KavMasterCreationManager::LoadFigure() {
    SkeletonRecord& record = *master->records.record;
    record.figureMode = 1;
    const bool isLoaded = LoadFigureFile(*master, FigureFilePath.c_str(), false, 1, false, true, false);
    ResizeAllTracksToStructure(record);
    kavel::SyncLinkTrackCounts(record);
    // A height that is being dragged wins over that of the file; otherwise the file decides and
    // height_ follows it.
    if (structureParams.creationDragHeight) {
        master->SetHeight(height_, 1);
    } else {
        height_ = master->GetHeight();
    }
    record.figureMode = 0;
    // The figure may have other legs, so the soles have to be set on the ground anew.
    StandOnPlace();
    if (!isLoaded) TellFigureNotLoaded(FigureFilePath);
}

void KavMasterCreationManager::LoadFigureFromDialog() {
    // Not during a drag, which has an undo step of its own open.
    if (!master || !attached || dragging_) return;
    SkeletonRecord& record = *master->records.record;
    const Point3 place = node_->WorldMatrix(host_->GetTime()).Translation();
    // The rig may have been moved since it was made, so x and y come from its node. The z of the
    // node is the height of the centre of mass, not of the ground, hence the former one is kept.
    position_ = Point3(place.x, place.y, position_.z);
    theHold.Begin();
    SaveUndo(*master, 0);
    record.figureMode = 1;
    const bool isLoaded = LoadFigureDialog(*master, false);
    master->records.record->figureMode = 0;
    // Figure mode is already off at this point, so a cancelled dialog doesn't leave it on.
    if (!isLoaded) return theHold.Cancel();
    ResizeAllTracksToStructure(record);
    kavel::SyncLinkTrackCounts(record);
    height_ = master->GetHeight();
    InitGravityAndReferences(record);
    StandOnPlace();
    theHold.Accept(LoadResourceCStr(text::LoadFileUndo).Data());
    ShowRig();
}

void KavMasterCreationManager::PlaceAt(ViewExp& view, IPoint2 mouse) {
    Matrix3 grid;
    view.TrackGrid(mouse, grid);
    planePoint_ = view.SnapToPlane(mouse);
    // Either identity flag is enough to count as plain. Then the snapped point on the plane is
    // converted to the world; with any other grid its origin is the place.
    const bool isPlain = grid.flags & (Matrix3::RotationIdentity | Matrix3::ScaleIdentity);
    position_ = isPlain ? view.PlaneToWorld(planePoint_) : grid.Translation();
}

// Puts the lowest sole on the chosen place. The stored pose, the nodes and the ground level all
// depend on the centre of mass, so they are renewed after it has moved.
void KavMasterCreationManager::StandOnPlace() {
    SkeletonRecord& record = *master->records.record;
    const int now = host_->GetTime();
    // The distance from the lowest sole up to the centre of mass: with the centre at 100 and the
    // sole at 5 it is 95, and on a place at z 10 the centre goes to 105.
    const float lift = record.comMatrix.origin.y - LowestSoleHeight(record);
    // The record has y upwards where the scene has z, so the y of the scene goes in last and with
    // its sign turned.
    SetComPosition(record, position_.x, position_.z + lift, -position_.y, now);
    RotationCurves curves;
    EvaluatePonytails(record, now, curves);
    EvaluateXtras(record, now, curves);
    curves.Finish();
    StoreFigurePose(record);
    RunForwardKinematics(record, true);
    ComputeGroundLevel(record, now);
}

void KavMasterCreationManager::ShowRig() {
    TellRigChanged(*master, RigChange::Motion);
    host_->Redraw(host_->GetTime());
}

void KavMasterCreationManager::SetPartLinkCount(int part, int count) {
    if (!master || !attached || !master->records.record) return;
    SkeletonRecord& record = *master->records.record;
    // Qualified because the member of the same name hides the free function, which does the work
    // on record and nodes.
    kavel::SetPartLinkCount(*master, part, count, true);
    // Props are no chains and would be dropped by the test below, so they are handled first.
    if (IsPropPartId(part)) {
        PropRecord& prop = record.props[part - part::Prop1];
        prop.second = prop.current;
        return;
    }
    ChainRecord* chain = IsChainPartId(part) ? GetChainRecord(record, part) : nullptr;
    if (!chain) return;
    chain->second = chain->current;
    if (part != part::Spine && part != part::Neck) return;
    // Spine and neck are straightened after a change of their count. The quaternions are then
    // derived from the zeroed angles, so that both forms of the key agree.
    std::fill(std::begin(chain->current.eulers), std::end(chain->current.eulers), 0.0f);
    ChainKeyEulerToQuats(chain->current, false, 0);
}

}  // namespace kavel
