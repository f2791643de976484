// What a motion file tells about itself before anything of it is loaded.
#pragma once

#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "platform/windows/handles.h"

class Bitmap;

namespace kavel {

class HostObjectAnims;
class KavMaster;

constexpr int kPreviewFrames = 5;

struct BitmapDeleter {
    void operator()(Bitmap* bitmap) const;
};

struct ImageListDeleter {
    void operator()(HIMAGELIST images) const;
};

// Small pictures of the motion. A dialog shows them one by one.
struct MotionPreview {
    void Clear();                                              // also where they are shown
    void RenderFrames(KavMaster& master, int start, int end);  // ticks; poses the rig
    void AttachToControl(HWND image, HWND slider);             // shows the first one
    void ShowFrame(int frame);

    std::unique_ptr<Bitmap, BitmapDeleter> frames[kPreviewFrames];  // some may be missing
    int frameCount = 0;
    int width = 0;
    int height = 0;

  private:
    std::unique_ptr<std::remove_pointer_t<HIMAGELIST>, ImageListDeleter> images;
    HWND control = nullptr;
    int shownWidth = 0, shownHeight = 0;
};

struct MotionFileInfo {
    void Clear();
    void DescribeHostObjects(const HostObjectAnims& table);

    // An extra track of one of the rig's nodes that travels with the file.
    struct Controller {
        int part = 0;
        int link = 0;
        int channels = 0;  // 1 rotation, 2 scale, 4 position
        std::string nodeName;
    };

    int Found = 0;       // the file has such a header
    int OldVersion = 0;  // and is too old for one
    std::vector<std::string> hostObjects;
    std::vector<Controller> controllers;
    int SeveralSelected = 0;  // several files are selected: none is described
    MotionPreview preview;
};

}  // namespace kavel
