// What windows show is what they would draw now.
#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "platform/windows/drawing.h"
#include "platform/windows/window.h"
#include "platform/windows/window_record.h"
#include "tests/random_edits/rules.h"

inline std::string ComparePictures() {
    ProcessMessages();
    std::vector<std::pair<HWND, Picture>> shown;
    for (HWND window : AllWindows())
        if (IsWindowVisible(window) && !FindWindowRecord(window)->parent)
            shown.push_back({window, PictureWithChildren(window)});
    for (HWND window : AllWindows()) InvalidateRect(window, nullptr, 1);
    ProcessMessages();
    for (const auto& [window, before] : shown) {
        if (!IsWindow(window)) continue;
        const Picture now = PictureWithChildren(window);
        if (now.width != before.width || now.height != before.height)
            return FindWindowRecord(window)->text + ": has another size";
        const auto [was, is] = std::mismatch(before.pixels.begin(), before.pixels.end(), now.pixels.begin());
        if (was == before.pixels.end()) continue;
        const int at = int(was - before.pixels.begin());
        return FindWindowRecord(window)->text + ": draws something else from " + std::to_string(at % now.width) + ", " +
               std::to_string(at / now.width) + " on";
    }
    return "";
}
