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

// The part that no window around it hides: what isn't seen needn't be drawn.
inline RECT SeenPart(HWND window) {
    auto record = FindWindowRecord(window);
    RECT seen = {0, 0, record->picture.width, record->picture.height};
    int x = 0, y = 0;  // of the window in the one around it
    for (; record->parent && !record->floating; record = FindWindowRecord(record->parent)) {
        const auto around = FindWindowRecord(record->parent);
        if (!around) break;
        x += record->x, y += record->y;
        seen = {std::max(seen.left, -x), std::max(seen.top, -y), std::min(seen.right, around->width - x),
                std::min(seen.bottom, around->height - y)};
    }
    return seen;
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
        const RECT seen = SeenPart(window);
        for (int y = seen.top; y < seen.bottom; ++y)
            for (int x = seen.left; x < seen.right; ++x)
                if (const size_t at = size_t(y) * size_t(now.width) + size_t(x); now.pixels[at] != before.pixels[at])
                    return name + " draws something else from " + std::to_string(x) + ", " + std::to_string(y) + " on";
    }
    return "";
}
