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

// Viewports and track views draw themselves whenever somebody looks: to compare them would tell nothing.
inline void DrawTheViews() {
    for (HWND window : AllWindows())
        if (IsWindowVisible(window) && FindWindowRecord(window)->updatePicture) WindowPicture(window);
}

inline std::string ComparePictures() {
    ProcessMessages();
    std::vector<std::pair<HWND, Picture>> shown;
    for (HWND window : AllWindows())
        if (const auto record = FindWindowRecord(window); IsWindowVisible(window) && !record->updatePicture)
            shown.push_back({window, record->picture});
    for (const auto& [window, before] : shown) InvalidateRect(window, nullptr, 1);
    ProcessMessages();
    for (const auto& [window, before] : shown) {
        if (!IsWindow(window)) continue;
        const Picture& now = FindWindowRecord(window)->picture;
        const std::string name = FindWindowRecord(RootOf(window))->text + ": " + FindWindowRecord(window)->text;
        if (now.width != before.width || now.height != before.height) return name + " has another size";
        const auto [was, is] = std::mismatch(before.pixels.begin(), before.pixels.end(), now.pixels.begin());
        if (was == before.pixels.end()) continue;
        const int at = int(was - before.pixels.begin());
        return name + " draws something else from " + std::to_string(at % now.width) + ", " +
               std::to_string(at / now.width) + " on";
    }
    return "";
}
