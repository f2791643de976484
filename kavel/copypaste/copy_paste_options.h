// The choices of the copy and paste page.
#pragma once

namespace kavel {

struct CopyPasteOptions {
    void Reset() {  // at a scene reset; the last two stay
        CopyPasteOptions fresh;
        fresh.keepCollectionsOnOpen = keepCollectionsOnOpen;
        fresh.loadSceneCollections = loadSceneCollections;
        *this = fresh;
    }

    int copyMode = 1;  // picture of a new copy: 0 the active view, 1 the whole rig, 2 none
    bool pasteHorizontal = false;
    bool pasteVertical = false;
    bool pasteTurn = false;
    bool comPasteOption = false;  // by velocity
    int pasteMode = 0;            // key parameters: 0 default, 1 copied, 2 interpolated
    bool showThumbnails = true;
    bool keepCollectionsOnOpen = false;
    bool loadSceneCollections = true;
};

inline CopyPasteOptions copyPasteOptions;

}  // namespace kavel
