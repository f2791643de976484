// The texts of the windows, as their layouts place them.
#include <gtest/gtest.h>

#include <algorithm>

#include "kavel/plugin/resource_texts.h"
#include "platform/windows/drawing.h"
#include "platform/windows/resources.h"
#include "tests/fixtures/plugin_test.h"

namespace {

// What the control draws beside its text, in pixels; -1 for one without a text.
int RoomBesideText(const std::string& kind) {
    if (kind == "label") return 0;
    if (kind == "check" || kind == "radio" || kind == "frame") return 16;
    return kind == "button" || kind == "CustButton" ? 6 : -1;
}

bool IsOverText(const ControlTemplate& control, const ControlTemplate& text, int right) {
    constexpr int closedHeight = 20;  // of a list that drops down; its height is that of the opened one
    const bool drops = control.kind == "combo" || control.kind == "droplist";
    const int bottom = control.y + (drops ? std::min(control.height, closedHeight) : control.height);
    return control.x > text.x && control.x < right && control.y < text.y + text.height && text.y < bottom;
}

using DialogTexts = PluginTest;

TEST_F(DialogTexts, FitTheirControlsAndLieUnderNoOther) {
    const HDC dc = CreateCompatibleDC(nullptr);
    int texts = 0;
    for (const auto& [id, dialog] : ResourcesOf(kavel::resourceLibrary)->dialogs)
        for (const ControlTemplate& control : dialog.controls) {
            const int beside = RoomBesideText(control.kind);
            if (beside < 0 || control.text.empty()) continue;
            ++texts;
            SIZE size;
            GetTextExtentPoint32(dc, control.text.c_str(), -1, &size);
            const int width = size.cx + beside;
            EXPECT_LE(width, control.width) << "dialog " << id << ": " << control.text;
            if (control.kind == "frame" || control.hidden) continue;
            for (const ControlTemplate& other : dialog.controls)
                EXPECT_FALSE(other.kind != "frame" && !other.hidden &&
                             IsOverText(other, control, control.x + width))
                    << "dialog " << id << ": " << control.text << " is covered by " << other.id;
        }
    EXPECT_GT(texts, 500);
    DeleteDC(dc);
}

}  // namespace
