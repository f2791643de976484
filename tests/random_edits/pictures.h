// What windows show is what they would draw now.
#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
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

// What is seen of a window, row by row: a copy of all pictures would take most of the time.
struct SeenPicture {
    HWND window;
    int width, height;
    RECT seen;
    std::vector<std::size_t> rows;

    explicit SeenPicture(HWND window) : window(window), seen(SeenPart(window)) {
        const Picture& picture = FindWindowRecord(window)->picture;
        width = picture.width, height = picture.height;
        const std::size_t bytes = sizeof(COLORREF) * std::size_t(std::max(seen.right - seen.left, 0));
        for (int y = seen.top; y < seen.bottom; ++y) {
            const COLORREF* row =
                picture.pixels.data() + std::size_t(y) * std::size_t(width) + std::size_t(seen.left);
            rows.push_back(std::hash<std::string_view>()({reinterpret_cast<const char*>(row), bytes}));
        }
    }
};

inline std::string ComparePictures() {
    ProcessMessages();
    std::vector<SeenPicture> shown;
    for (HWND window : AllWindows())
        if (IsWindowVisible(window) && !FindWindowRecord(window)->updatePicture) shown.emplace_back(window);
    for (const SeenPicture& before : shown) InvalidateRect(before.window, nullptr, 1);
    ProcessMessages();
    for (const SeenPicture& before : shown) {
        if (!IsWindow(before.window)) continue;
        const SeenPicture now(before.window);
        const std::string name =
            FindWindowRecord(RootOf(now.window))->text + ": " + FindWindowRecord(now.window)->text;
        if (now.width != before.width || now.height != before.height) return name + " has another size";
        const auto [row, other] = std::ranges::mismatch(now.rows, before.rows);
        if (row != now.rows.end())
            return name + " draws something else from row " +
                   std::to_string(now.seen.top + (row - now.rows.begin())) + " on";
    }
    return "";
}
