// Figure files become the figure of a rig, with its nodes.
#include <utility>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_fitting.h"
#include "kavel/figure/previous_link_counts.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/figures/figure_file.h"
#include "kavel/files/figures/figure_loading.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/rig_load.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/post_mat_manager.h"

namespace kavel {
namespace {

// The record has another structure; its nodes follow.
void FitNodesToFigure(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    // This has to look at figureMode before the next line overwrites it.
    if (record.figureMode) master.figure.figureResized = 1;  // its motion is fitted when figure mode ends
    // Fitting runs with both flags at 1. Their old values come back afterwards, so a rig outside
    // figure mode goes from 0 to 1 and back to 0.
    const int figureMode = std::exchange(record.figureMode, 1);
    const int fromScene = std::exchange(fileReading.LoadingFromScene, 1);
    FitNodesToRecord(master);
    record.figureMode = figureMode;
    fileReading.LoadingFromScene = fromScene;
}

// It is read once more to know them.
void ArrangeXtrasForFile(KavMaster& master, const char* path) {
    // The file goes into a scratch record, so the rig's xtras can be arranged for it while they
    // are still the old ones. If this reading fails nothing is arranged, and the main reading
    // fails and is reported.
    if (GetXtraCount(*master.records.record) == 0) return;
    SkeletonRecord figure(true, false);
    if (ReadFigureFile(figure, path, true, false)) ArrangeXtrasFor(master, figure);
}

// What the three methods below call redraw arrives here as waitCursor. LoadFigureFile hands it to
// RigLoad and, inverted, to AfterLoadRefresh.
int LoadFigure(KavMaster& master, const char* path, bool waitCursor, bool showMessages, bool structure,
               bool twists) {
    const int promptMode = showMessages ? AskUser : ReportNothing;
    if (!path || !LoadFigureFile(master, path, waitCursor, promptMode, true, structure, twists)) return 0;
    if (twists) SaveTwistPosesToGlobals(master);
    return 1;
}

}  // namespace

int KavMaster::LoadFigFile(const char* fileName, bool redraw, bool showMessages) {
    return LoadFigure(*this, fileName, redraw, showMessages, true, true);
}

int KavMaster::LoadFigNoTwists(const char* fileName, bool redraw, bool showMessages) {
    return LoadFigure(*this, fileName, redraw, showMessages, true, false);
}

// Without structure neither xtras nor nodes are touched: the file's figure is read and dropped,
// and only its twists reach the record.
int KavMaster::LoadFigJustTwists(const char* fileName, bool redraw, bool showMessages) {
    return LoadFigure(*this, fileName, redraw, showMessages, false, true);
}

int LoadFigureFile(KavMaster& rig, const char* path, bool waitCursor, int promptMode, bool undo,
                   bool structure, bool twists) {
    fileReading.FileIsNewer = fileReading.FileIsOlder = 0;
    // With undo a missing file ends here, before anything is prepared or reported. Without undo it
    // fails in ReadFigureFile and goes through ReportLoad.
    if (!rig.records.record || (undo && !FileExists(path))) return 0;
    RigLoad load(rig, waitCursor, undo);
    if (structure) ArrangeXtrasForFile(rig, path);
    // The counts must be taken now, because the next line overwrites the record with the file's
    // structure.
    StorePreviousLinkCounts(rig.records.record);
    const bool isLoaded = ReadFigureFile(*rig.records.record, path, structure, twists);
    if (isLoaded) {
        // The record is already the new one, so the nodes follow it first. Refreshing and storing
        // the link dimensions come after that, and Succeed is called only when all of it is done.
        if (structure) FitNodesToFigure(rig);
        AfterLoadRefresh(rig, *rig.records.record, !waitCursor);
        StoreLinkDimensions(*rig.evaluation.postMatrices, *rig.records.record);
        load.Succeed();
    }
    ReportLoad(promptMode, path, isLoaded);
    return isLoaded;
}

}  // namespace kavel
