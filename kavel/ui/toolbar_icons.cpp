/*
 * Keeps one table of image lists for the toolbars, each known by the id of its strip.
 * FindToolbarIcons makes a list when it is first asked for, and Fill takes the images from an icon
 * file or else from the resource library. ReloadToolbarIcons later refills the lists that exist
 * without replacing their handles, so toolbars that use them needn't be told of new ones.
 */
#include "kavel/ui/toolbar_icons.h"

#include <algorithm>
#include <array>

#include "kavel/copypaste/resources.h"
#include "kavel/figure/resources.h"
#include "kavel/files/resources.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/mixer/resources.h"
#include "kavel/mocap/resources.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/resources.h"
#include "platform/host/panels/look.h"
#include "platform/windows/drawing.h"
#include "platform/windows/image_list.h"

namespace kavel {
namespace {

// The width and height are those of a single image, and count is how many the list has room for at
// first.
struct IconList {
    const char* file;
    int width, height, count;
    int strip, masks;             // 0: the resource library has none
    HIMAGELIST images = nullptr;  // made on first use
};

// The table is built on the first call and shared from then on, which is why the handles stored in
// it last. The array's size has to follow the number of rows: too many don't compile, and too few
// leave blank entries with a null file name.
std::array<IconList, 30>& Lists() {
    static std::array<IconList, 30> lists = {
        {{"kav_display", 16, 15, 24, strip::Display, strip::DisplayMask},
         {"kav_copypaste", 16, 15, 24, strip::CopyTools, strip::CopyToolsMask},
         {"kav_comtrack", 12, 12, 12, strip::SmallCopyTools, strip::SmallCopyToolsMask},
         {"kav_copycol", 16, 15, 16, strip::Collections, strip::CollectionsMask},
         {"kav_mixerio", 16, 15, 4, strip::Mixes, strip::MixesMask},
         {"kav_mixer", 16, 16, 20, strip::Mixer, strip::MixerMask},
         {"kav_mixwgt", 9, 9, 6, strip::MixerKeys, strip::MixerKeysMask},
         {"kav_rsvr", 16, 15, 14, strip::Reservoir, strip::ReservoirMask},
         {"kav_workbench", 16, 15, 10, 0, 0},
         {"kav_segset", 16, 15, 6, strip::Ranges, strip::RangesMask},
         {"kav_layer", 16, 15, 24, strip::Layers, strip::LayersMask},
         {"kav_mocap", 16, 15, 24, strip::Capture, strip::CaptureMask},
         {"kav_general", 16, 15, 30, strip::General, strip::GeneralMask},
         {"kav_modes", 20, 15, 10, strip::Modes, strip::ModesMask},
         {"kav_keyframe", 16, 15, 46, strip::Keyframing, strip::KeyframingMask},
         {"kav_footcre", 16, 15, 12, strip::NewFootsteps, strip::NewFootstepsMask},
         {"kav_footops", 16, 15, 14, strip::Footsteps, strip::FootstepsMask},
         {"kav_footsel", 16, 15, 6, strip::FootstepTracks, strip::FootstepTracksMask},
         {"kav_extend", 10, 9, 2, 0, 0},
         {"kav_keyadvance", 11, 9, 4, strip::KeySteps, strip::KeyStepsMask},
         {"kav_moflow", 16, 15, 10, strip::FlowFiles, strip::FlowFilesMask},
         {"kav_mflshare", 24, 23, 2, strip::FlowScripts, strip::FlowScriptsMask},
         {"kav_mflscript", 16, 15, 22, strip::FlowItems, strip::FlowItemsMask},
         {"kav_mflgraph", 16, 15, 40, strip::Graph, strip::GraphMask},
         {"kav_mfltrans", 16, 15, 26, strip::Transition, strip::TransitionMask},
         {"kav_tomoflow", 16, 15, 4, 0, 0},
         {"kav_picknode", 12, 12, 2, strip::PickNode, strip::PickNodeMask},
         {"kav_ikkey", 16, 15, 10, 0, 0},
         {"kav_branch", 16, 15, 10, strip::Xtras, strip::XtrasMask},
         {"kav_pivselbig", 12, 12, 6, strip::SolePivots, strip::SolePivotsMask}}};
    return lists;
}

// Expects a list that exists and is empty, since images are added behind those already there. When
// no file is loaded and there is no strip, it stays empty.
void Fill(const IconList& list) {
    if (LoadTAVOFileIcon(list.file, list.images, 0, 0) > 0 || !list.strip) return;
    AddImageStrip(list.images, list.strip, list.masks);
}

}  // namespace

void AddImageStrip(HIMAGELIST list, int strip, int masks) {
    const HBITMAP images = LoadBitmap(resourceLibrary, strip), mask = LoadBitmap(resourceLibrary, masks);
    // The number of images follows from the width of the bitmap: in a list of 16 pixel images, a
    // strip of 384 pixels gives 24. The list copies the pixels, so both bitmaps have to be deleted
    // here.
    ImageList_Add(list, images, mask);
    DeleteObject(images);
    DeleteObject(mask);
}

void ReloadToolbarIcons(void* parameter, NotifyRecord*) {
    for (const IconList& list : Lists()) {
        // A list that was not asked for yet needs no reloading, as its first use will fill it.
        if (!list.images) continue;
        ImageList_RemoveAll(list.images);
        Fill(list);
    }
    // Comes last, so that the graph is updated with the new images in place. Without a master just
    // the lists are refilled.
    if (auto* master = static_cast<KavMaster*>(parameter)) master->sources.moflow->UpdateGraph();
}

HIMAGELIST FindToolbarIcons(int strip) {
    const auto list = std::ranges::find(Lists(), strip, &IconList::strip);
    if (list == Lists().end()) return nullptr;
    if (!list->images) {
        // The handle goes into the table before it is filled, and the next call for this strip
        // returns the same list.
        list->images = ImageList_Create(list->width, list->height, ILC_MASK | ILC_COLOR24, list->count, 0);
        Fill(*list);
    }
    return list->images;
}

}  // namespace kavel
