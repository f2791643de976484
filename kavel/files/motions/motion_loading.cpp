// Motion and footstep files become the motion of a rig. It is fitted to the rig's figure, or the rig takes
// the file's.
#include <algorithm>
#include <optional>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/other_figure.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/figures/figure_file.h"
#include "kavel/files/figures/figure_loading.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/host_objects/ik_object_places.h"
#include "kavel/files/host_objects/track_choices.h"
#include "kavel/files/host_objects/world_held_limbs.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/motions/brought_objects.h"
#include "kavel/files/motions/footstep_file.h"
#include "kavel/files/motions/kept_grips.h"
#include "kavel/files/motions/loaded_layer.h"
#include "kavel/files/motions/loaded_motion.h"
#include "kavel/files/motions/loaded_xtras.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/motions/motion_refit.h"
#include "kavel/files/resources.h"
#include "kavel/files/rig_load.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Footsteps

void TellOverlappingFootsteps(int promptMode) {
    // Only asking and logging modes say anything. In the log the text is an argument of "%s", so
    // percent signs in a translation aren't taken for formats.
    Interface* host = GetCOREInterface();
    if (promptMode == AskUser) {
        ShowResourceMessage(text::FootstepsTooClose, 0);
    } else if (promptMode == ReportToLog) {
        host->Log(Interface::LOG_WARNING, true, LoadResourceCStr(text::Title).Data(), "%s",
                  LoadResourceCStr(text::FootstepsTooClose).Data());
    }
}

// The frame rate question lives as long as the reading, and is put to the user only if the load
// brings no answer. Footsteps that overlap are reported but don't make the load fail.
bool LoadFootsteps(KavMaster& master, const char* path, const MotionLoad& load) {
    SkeletonRecord& record = *master.records.record;
    const FrameRateQuestion question(!load.convertsFrameRate);
    if (!ReadFootstepFile(record, path, load.scaleStrides)) return false;
    if (!record.footsteps.AreSideListsValid()) TellOverlappingFootsteps(load.promptMode);
    return true;
}

// Fitting

// As far from the scene's origin as the rig is large. Fitted motion is where it was.
class ScaledStart {
  public:
    // Has to be made before the motion is fitted, as it keeps the leg length and the first place
    // from then. Without horizontal keys the start stays at the origin, and nothing moves
    // sideways.
    explicit ScaledStart(const SkeletonRecord& record) : formerLeg(record.footsteps.refLegLength) {
        const auto& path = record.horizontalKeys.records;
        if (!path.empty()) start = path[0].position;
    }
    void Apply(KavMaster& master, SkeletonRecord& record, bool isOnGround) {
        const float ratio = RatioTo(formerLeg, record.footsteps.refLegLength);
        if (ratio == 1) return;
        // On the ground the height is 0, so the motion shifts only sideways. Otherwise the height
        // at which it stands grows, too.
        start.y = isOnGround ? 0 : WhereItStands(record, FindStandingTime(record)).y;
        Matrix way;
        // Only the difference is added: a start at x 100 with a ratio of 1.25 gives 25, which
        // takes the motion to 125.
        way.origin = start * (ratio - 1);
        MoveMotion(record, way);
        ResetFollowersKeys(record, master, true);
        NoteBodyPlaces(record);
    }

  private:
    const float formerLeg;
    Vec start = {0, 0, 0};
};

void FitToFigure(KavMaster& master, const MotionLoad& load) {
    SkeletonRecord& record = *master.records.record;
    ScaledStart start(record);
    // Files older than kFigureVersion bring no figure, so it is worked out from the read record
    // itself. This has to come before the refit, which sets FileVersion to the newest one.
    const FormerFigure former =
        GetFigureOfReadMotion(fileReading.FileVersion < kFigureVersion ? record : GetFileFigureRecord());
    FitLegKeysToLinks(record, former);
    RefitMotionToFigure(record, former, &master, load.scaleStrides, load.options.ZeroFootHeight);
    if (load.scalesStart) start.Apply(master, record, load.options.ZeroFootHeight);
}

// The file's figure goes through a file of its own, as one that the user loads.
bool TakeFileFigure(KavMaster& master) {
    // Returns false if the figure can't be written or loaded, and LoadMotion then fits the motion
    // to the rig's own figure. The temporary file is removed either way. After a success the
    // tracks still have the old structure's sizes, so they are resized and the layers get the
    // figure.
    const char* folder = std::getenv("TEMP");
    const std::string path = (folder && *folder ? folder : TemporaryFolder()) + std::string("/tmp.fig");
    const bool isTaken = WriteFigureFile(GetFileFigureRecord(), path.c_str()) &&
                         LoadFigureFile(master, path.c_str(), false, ReportNothing, false, true, true);
    RemoveFile(path.c_str());
    if (!isTaken) return false;
    SkeletonRecord& record = *master.records.record;
    ResizeAllTracksToStructure(record);
    SyncLinkTrackCounts(record);
    PropagateFigureToLayers(master);
    return true;
}

// Host objects

void ChooseHostObjects(HostObjectAnims& table, const MotionLoad& load) {
    // The table steers what the reading and TakeHostObjects bring along, so it is filled before
    // the file is read. Without host objects in the load both kinds are off, whatever the options
    // say. A rig that takes the file's figure uses no retargeting.
    const MotionLoadOptions& options = load.options;
    table.loadHostObjects = load.hasHostObjects && options.LoadHostObjects;
    table.loadControllers = load.hasHostObjects && options.LoadControllers;
    table.RetargetChoice = options.MatchFileStructure ? 0 : options.RetargetChoice;
    table.ScaleIKObjectSize = options.ScaleIKObjectSize;
    table.PromptForDuplicates = options.PromptForDuplicates;
}

// A read motion goes one of three ways: into a layer above others, onto the file's figure, or onto the rig's
// own.

void TakeIntoLayer(KavMaster& master, int number, const FollowersOnLayers& followers) {
    SkeletonRecord& base = *master.records.record;
    SkeletonRecord& layer = *GetLayerRecord(base, number);
    // An upper layer gets no refit, only a scaling of its keys by the ratio of the leg lengths. A
    // file without a figure has no length to compare with, and its keys stay as read.
    if (fileReading.FileVersion >= kFigureVersion)
        RescaleLayerKeys(layer, RatioTo(GetLegLength(GetFileFigureRecord()), GetLegLength(base)));
    followers.RestoreKeptKeys();
    FinishUpperLayer(master, layer, followers);
}

// Once more, with a part for everything that the file has, and that its limbs follow.
bool ReadIntoFileFigure(KavMaster& master, const char* path, const MotionLoad& load, IKObjectPlaces& places,
                        KeptGrips& grips) {
    // The first reading already filled the host object table, so none is passed now. The places
    // are read again, because the rig has other parts since then.
    const MotionReading how{.layer = load.layer, .asksFrameRate = false};  // answered before
    if (!ReadMotionFile(*master.records.record, path, nullptr, &places, how)) return false;

    grips = KeptGrips(*master.records.record,
                      load.layer == kAllLayers);  // also about toes that the rig didn't have
    LetGoOfLostObjects(master, places, grips);
    // The figures are the same now, so a fit is needed only for old motion or to bring the feet to
    // the ground. Otherwise noting the keys is enough, which the fit would have done for motion
    // with footsteps.
    if (fileReading.FileVersion < kRefittedVersion || load.options.ZeroFootHeight)
        FitToFigure(master, load);
    else
        NoteReadKeys(*master.records.record);
    return true;
}

// The rig keeps its structure, and the read tracks are cut or extended to it before anything is
// fitted.
void FitToOwnFigure(KavMaster& master, const MotionLoad& load, const IKObjectPlaces& places,
                    const KeptGrips& grips) {
    SkeletonRecord& record = *master.records.record;
    const HostObjectAnims& table = *master.sources.hostObjects;
    ResizeAllTracksToStructure(record);
    SyncLinkTrackCounts(record);
    LetGoOfLostObjects(master, places, grips);
    // What the limbs follow takes over the file's animation only later. Until then they are as they are bent.
    std::optional<FollowingNothing> following;
    if (table.BringsObjects()) following.emplace(master, true);
    // Keys in the space of an object that the file brings are cleared before the fit, for limbs
    // that will follow it.
    for (int limb : kLimbs)
        if (FindBroughtObject(table, limb)) ClearLimbObjectSpaceKeys(record, limb);
    FitToFigure(master, load);
    if (!following) return;
    // The order matters: the rig is brought up to date while its limbs still follow nothing, then
    // they follow again, and only after that are the followers' keys kept.
    AfterMotionLoadUpdate(master);
    following.reset();
    KeepFollowersKeys(master);
}

// Reads the file once into the base record, then sends the motion one of three ways and finally
// brings in host objects. False means that a reading failed. In that case the steps after it, such
// as the report of missing objects, are left out.
bool LoadMotion(KavMaster& master, const char* path, const MotionLoad& load) {
    SkeletonRecord& base = *master.records.record;
    HostObjectAnims& table = *master.sources.hostObjects;
    ChooseHostObjects(table, load);
    IKObjectPlaces places;
    if (load.hasHostObjects) places.Capture(&master);
    // Both of these remember the rig from before and have to be made ahead of ReadMotionFile,
    // which puts the file's motion into the same record.
    const FollowersOnLayers followers(master, base, load.layer);
    const FormerXtras xtras(base);
    MotionOnOwnFigure ofFile(path);
    const MotionReading how{.layer = load.layer, .asksFrameRate = !load.convertsFrameRate};
    if (!ReadMotionFile(base, path, &table, &places, how)) return false;

    const bool hasFigure = fileReading.FileVersion >= kFigureVersion;
    // An upper layer keeps the figure even if MatchFileStructure is set: layer 2 with that option
    // is still only scaled to the rig. Layer 0 isn't an upper one and can take the file's figure.
    const bool isUpperLayer = load.layer > 0, keepsFigure = isUpperLayer || !load.options.MatchFileStructure;
    if (hasFigure && keepsFigure) TakeXtrasByName(base, xtras, table, ofFile, load.layer);
    if (keepsFigure) xtras.RestorePoses(base);
    KeptGrips grips(base, load.layer == kAllLayers);
    const bool follows = std::ranges::any_of(master.ik.ikObjects, [](const INode* object) { return object; });
    // The copy is made only if some limb follows an object and the motion doesn't go into an upper
    // layer. It may also come back as null, and then nothing is let go.
    if (const auto maker = follows && !isUpperLayer ? CopyOfMaker(base) : nullptr)
        LetGoWhereHeldInWorld(master, *maker);
    if (isUpperLayer) {
        TakeIntoLayer(master, load.layer, followers);
    } else if (!keepsFigure && hasFigure && TakeFileFigure(master)) {
        if (!ReadIntoFileFigure(master, path, load, places, grips)) return false;
    } else {
        FitToOwnFigure(master, load, places, grips);
    }
    for (SkeletonRecord& layer : LayersAbove(base))  // not that of the file's figure
        layer.gravity = layer.footsteps.refGravity = base.gravity;
    // The rig is brought up to date before the host objects are taken in. The link sizes are
    // stored only after them, and the followers settle last.
    AfterMotionLoadUpdate(master);
    ReportMissingObjects(load.promptMode, path, TakeHostObjects(master, grips, places));
    StoreLinkDimensions(*master.evaluation.postMatrices, base);
    followers.Settle();
    return true;
}

// The tracks of these names that the file has.
std::vector<SubAnimRecord> FindControllers(const char* path, const std::vector<NamedTrack>& wanted) {
    // The same value that Controller::channels has for position. Only the file's header is read
    // here, no motion.
    constexpr int POSITION = 4;
    MotionFileInfo info;
    ReadMotionFileHeader(path, info);
    std::vector<SubAnimRecord> found;
    for (const NamedTrack& track : wanted) {
        // A track asked for without a channel means position. Channels are compared as a whole and
        // not bit by bit, so 0 finds a controller with 4 but not one with 5. Names that the file
        // lacks are passed over, and several matches are all taken.
        const int channel = track.channel ? track.channel : POSITION;
        for (const MotionFileInfo::Controller& controller : info.controllers)
            if (controller.nodeName == track.name && controller.channels == channel)
                found.push_back({track.name, controller.part, controller.link, channel});
    }
    return found;
}

}  // namespace

// Without a rig record or path it ends at once and reports nothing. After that the outcome is
// reported once at the end, also for files of a kind that isn't loaded here.
bool LoadMotionFile(KavMaster& rig, const char* path, const MotionLoad& asked) {
    // Cleared first, so that a file without a version, or one that fails early, doesn't show what
    // was found out about the one before.
    fileReading.FileIsNewer = fileReading.FileIsOlder = 0;
    if (!rig.records.record || !path) return false;
    MotionLoad load = asked;
    load.promptMode = ResolveQuietPromptMode(asked.promptMode);
    if (load.convertsFrameRate) fileReading.FrameRateConversion = *load.convertsFrameRate;
    RigLoad step(rig, load.waitCursor, load.undo);
    LeaveTalentFigureMode(rig);  // which would put the capture in place of the motion later
    const FileKindCode kind = FileKindFromExtension(path);
    bool isLoaded = false;
    {
        // Applies to this block only. The record is looked up inside it and again after it, since
        // the current one may differ.
        const LoadIntoBase base(rig);
        SkeletonRecord& record = *rig.records.record;
        UpdatePostMatrices(rig, record);  // extra tracks change its sizes
        // Parts without keys in the file stay as they are now, not as at the time that was seen last.
        if (!record.figureMode) EvaluatePosture(record, GetCOREInterface()->GetTime());
        if (kind == FileKindCode::Footsteps) isLoaded = LoadFootsteps(rig, path, load);
        if (kind == FileKindCode::Motion) isLoaded = LoadMotion(rig, path, load);
    }
    if (isLoaded) {
        step.Succeed();
        AfterLoadRefresh(rig, *rig.records.record, !load.waitCursor);
        if (kind == FileKindCode::Motion) {
            // A rig that took the file's figure may have clips made for the former one, so these
            // are refitted before others are told of the change.
            if (load.options.MatchFileStructure) RefitClipsToFigure(rig, modeSwitches.ScaleStrideMode);
            TellRigChanged(rig, RigChange::Structure);
        }
    }
    if (rig.sources.hostObjects->applyFlag) rig.sources.hostObjects->ClearTables();
    ReportLoad(load.promptMode, path, isLoaded);
    return isLoaded;
}

// Turns a script's switches into options; what isn't named here keeps its default, such as all
// layers. If both retarget switches are set, height wins over limb sizes.
int KavMaster::LoadStpFile(const char* fileName, bool redraw, bool showMessages, bool matchStructure,
                           bool zeroHeight, bool loadHostObjects, bool promptForDuplicates,
                           bool retargetHeight, bool retargetLimbSizes, bool scaleIKObjectSize,
                           bool loadExtraTracks, const std::vector<std::string>* hostObjects,
                           const std::vector<NamedTrack>* extraTracks) {
    const MotionLoadOptions options{.MatchFileStructure = matchStructure,
                                    .ZeroFootHeight = zeroHeight,
                                    .ScaleIKObjectSize = scaleIKObjectSize,
                                    .PromptForDuplicates = promptForDuplicates,
                                    .LoadHostObjects = loadHostObjects,
                                    .LoadControllers = loadExtraTracks,
                                    .RetargetChoice = retargetHeight ? motion_open_panel::RetargetHeight
                                                      : retargetLimbSizes
                                                          ? motion_open_panel::RetargetLimbSizes
                                                          : 0};
    return LoadMotionForScripts(
        *this, fileName,
        {.options = options, .promptMode = showMessages ? AskUser : ReportNothing, .waitCursor = redraw},
        hostObjects, extraTracks);
}

bool LoadMotionForScripts(KavMaster& rig, const char* path, const MotionLoad& load,
                          const std::vector<std::string>* hostObjects,
                          const std::vector<NamedTrack>* extraTracks) {
    // Checked before the table is touched, so a wrong path leaves the former selection in place.
    if (!path || !FileExists(path)) return false;
    HostObjectAnims& table = *rig.sources.hostObjects;
    // Null and an empty list differ: null turns the selection off and all objects may come, while
    // an empty list turns it on with no names in it. The same goes for the extra tracks.
    table.useSelectedObjects = hostObjects != nullptr;
    table.useSelectedControllers = extraTracks != nullptr;
    table.selectedNames = hostObjects ? *hostObjects : std::vector<std::string>();
    table.selectedControllers =
        extraTracks ? FindControllers(path, *extraTracks) : std::vector<SubAnimRecord>();

    if (!LoadMotionFile(rig, path, load)) return false;
    if (load.options.MatchFileStructure) SaveTwistPosesToGlobals(rig);
    return true;
}

}  // namespace kavel
