/*
 * Lets a panel below a file dialog fold its lower controls away behind one toolbar button.
 * AddExpandButton puts the button in. FollowExpandButton then takes the panel's messages: a press
 * flips the shared flag, and a press or WM_SIZE shows the flag on the button and changes the
 * height of the parent dialog to match.
 */
#include <cstdlib>

#include "kavel/files/dialogs/motion_open_panel.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int IMAGE_SIZE = 12, BUTTON_SIZE = 16;
bool isExpanded = true;  // of both panels

HIMAGELIST Images() {
    static const HIMAGELIST images =
        LoadButtonImages(IMAGE_SIZE, IMAGE_SIZE, 2, strip::Fold, strip::FoldMask);
    return images;
}

void ShowState(HWND panel) {
    const HeldControl<ICustToolbar> toolbar(panel, motion_open_panel::Expand);
    if (!toolbar) return;
    if (const HeldControl<ICustButton> button{toolbar->Button(motion_open_panel::Expand)}) {
        // The flag serves as index into the strip of two pictures: 0 while folded, 1 while
        // expanded.
        const int image = isExpanded;
        button->SetImages(Images(), image, image, image, image, IMAGE_SIZE, IMAGE_SIZE);
        button->SetTooltip(LoadResourceCStr(isExpanded ? text::FewerOptions : text::MoreOptions).Data());
    }
}

int BottomOf(HWND window) {
    RECT place;
    GetWindowRect(window, &place);
    return place.bottom;
}

// The dialog ends below the button or below the lowest control. It already does so after the first time.
void FitDialog(HWND panel, int lowestControl) {
    constexpr int MARGIN = 15, NEAR_ENOUGH = 20;
    const HWND dialog = GetParent(panel);
    const int folded = BottomOf(GetDlgItem(panel, motion_open_panel::Expand)) + MARGIN;
    const int unfolded = BottomOf(GetDlgItem(panel, lowestControl)) + MARGIN;
    const int wanted = isExpanded ? unfolded : folded;
    RECT place;
    GetWindowRect(dialog, &place);
    // Without this test each WM_SIZE would add or take the difference once more, as the height
    // changes by a step and is not set outright. With folded at 315 and unfolded at 395, folding a
    // dialog that ends at 395 moves it by -80 to 315; the next call finds a distance of 0 and
    // stops.
    if (std::abs(place.bottom - wanted) < NEAR_ENOUGH) return;
    const int way = isExpanded ? unfolded - folded : folded - unfolded;
    MoveWindow(dialog, place.left, place.top, place.right - place.left, place.bottom - place.top + way, 1);
}

}  // namespace

void AddExpandButton(HWND panel) {
    const HeldControl<ICustToolbar> toolbar(panel, motion_open_panel::Expand);
    if (!toolbar) return;
    toolbar->SetImageList(Images());
    toolbar->AddButton(BUTTON_PUSH, motion_open_panel::Expand, 0, 0, 1, 1, IMAGE_SIZE, IMAGE_SIZE,
                       BUTTON_SIZE, BUTTON_SIZE);
    ShowState(panel);
}

bool FollowExpandButton(HWND panel, unsigned message, WPARAM wParam, int lowestControl) {
    const bool isPressed = message == WM_COMMAND && LOWORD(wParam) == motion_open_panel::Expand;
    if (isPressed) isExpanded = !isExpanded;
    if (!isPressed && message != WM_SIZE) return false;
    ShowState(panel);
    FitDialog(panel, lowestControl);
    return true;
}

}  // namespace kavel
