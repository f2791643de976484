#include "kavel/ui/toolbar_icons.h"

#include <algorithm>
#include <array>

#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/panels/look.h"
#include "platform/windows/drawing.h"
#include "platform/windows/image_list.h"

namespace kavel {
namespace {

struct IconList {
    const char* file;
    int width, height, count;
    int strip, masks;  // 0: the resource library has none
    HIMAGELIST images = nullptr;
};

std::array<IconList, 30>& Lists() {
    static std::array<IconList, 30> lists = {{{"kav_display", 16, 15, 24, 121, 124},
                                              {"kav_copypaste", 16, 15, 24, 614, 615},
                                              {"kav_comtrack", 12, 12, 12, 410, 411},
                                              {"kav_copycol", 16, 15, 16, 610, 611},
                                              {"kav_mixerio", 16, 15, 4, 565, 566},
                                              {"kav_mixer", 16, 16, 20, 2204, 2205},
                                              {"kav_mixwgt", 9, 9, 6, 2164, 2165},
                                              {"kav_rsvr", 16, 15, 14, 576, 577},
                                              {"kav_workbench", 16, 15, 10, 0, 0},
                                              {"kav_segset", 16, 15, 6, 312, 313},
                                              {"kav_layer", 16, 15, 24, 304, 305},
                                              {"kav_mocap", 16, 15, 24, 273, 274},
                                              {"kav_general", 16, 15, 30, 175, 177},
                                              {"kav_modes", 20, 15, 10, 428, 429},
                                              {"kav_keyframe", 16, 15, 46, 140, 142},
                                              {"kav_footcre", 16, 15, 12, 168, 169},
                                              {"kav_footops", 16, 15, 14, 162, 163},
                                              {"kav_footsel", 16, 15, 6, 217, 218},
                                              {"kav_extend", 10, 9, 2, 0, 0},
                                              {"kav_keyadvance", 11, 9, 4, 295, 296},
                                              {"kav_moflow", 16, 15, 10, 346, 347},
                                              {"kav_mflshare", 24, 23, 2, 339, 340},
                                              {"kav_mflscript", 16, 15, 22, 262, 263},
                                              {"kav_mflgraph", 16, 15, 40, 227, 228},
                                              {"kav_mfltrans", 16, 15, 26, 280, 281},
                                              {"kav_tomoflow", 16, 15, 4, 0, 0},
                                              {"kav_picknode", 12, 12, 2, 207, 208},
                                              {"kav_ikkey", 16, 15, 10, 0, 0},
                                              {"kav_branch", 16, 15, 10, 529, 486},
                                              {"kav_pivselbig", 12, 12, 6, 642, 644}}};
    return lists;
}

void Fill(const IconList& list) {
    if (LoadTAVOFileIcon(list.file, list.images, 0, 0) > 0 || !list.strip) return;
    AddImageStrip(list.images, list.strip, list.masks);
}

}  // namespace

void AddImageStrip(HIMAGELIST list, int strip, int masks) {
    const HBITMAP images = LoadBitmap(resourceLibrary, strip), mask = LoadBitmap(resourceLibrary, masks);
    ImageList_Add(list, images, mask);
    DeleteObject(images);
    DeleteObject(mask);
}

void LoadToolbarIcons() {
    for (IconList& list : Lists()) {
        if (list.images) continue;
        list.images = ImageList_Create(list.width, list.height, ILC_MASK | ILC_COLOR24, list.count, 0);
        Fill(list);
    }
}

void ReloadToolbarIcons(void* parameter, NotifyRecord*) {
    for (const IconList& list : Lists()) {
        ImageList_RemoveAll(list.images);
        Fill(list);
    }
    if (auto* master = static_cast<KavMaster*>(parameter)) master->sources.moflow->UpdateGraph();
}

HIMAGELIST FindToolbarIcons(int strip) {
    const auto list = std::ranges::find(Lists(), strip, &IconList::strip);
    if (list == Lists().end()) return nullptr;
    LoadToolbarIcons();
    return list->images;
}

}  // namespace kavel
