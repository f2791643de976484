/*
 * Supplies button images that are loaded once and shared, and runs the toolbar by which a section
 * lets the user pick a node to follow. FillFollowToolbar has to build the check button before the
 * other functions can read, check or enable it. They find it through the section's window alone,
 * because toolbar and button carry the same number.
 */
#include "kavel/keytools/pages/key_info_sections.h"

#include "kavel/keytools/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"

namespace kavel {
namespace {

constexpr int IMAGE_SIZE = 12;

}  // namespace

HIMAGELIST FollowImages() {
    // Loaded at the first call and kept, so every toolbar gets the same list.
    static const HIMAGELIST images =
        LoadButtonImages(IMAGE_SIZE, IMAGE_SIZE, 2, strip::PickNode, strip::PickNodeMask);
    return images;
}

HIMAGELIST KeyStepImages() {
    static const HIMAGELIST images = LoadButtonImages(11, 9, 4, strip::KeySteps, strip::KeyStepsMask);
    return images;
}

void FillFollowToolbar(HWND section, int tooltip) {
    constexpr int SIZE = 16;
    const HeldControl<ICustToolbar> toolbar(section, ik_key_section::Follow);
    // A section without this toolbar is left as it is.
    if (!toolbar) return;
    toolbar->SetImageList(FollowImages());
    toolbar->AddButton(BUTTON_CHECK, ik_key_section::Follow, 0, 0, 1, 1, IMAGE_SIZE, IMAGE_SIZE, SIZE, SIZE);
    const HeldControl<ICustButton> button(toolbar->Button(ik_key_section::Follow));
    button->SetTooltip(LoadResourceCStr(tooltip).Data());
    button->SetHighlight(GetColorManager()->Colour(COLOUR_HIGHLIGHT));
}

bool IsFollowButtonChecked(HWND section) {
    return IsToolbarChecked(section, ik_key_section::Follow, ik_key_section::Follow);
}

void ShowFollowButton(HWND section, bool checked) {
    ShowToolbarCheck(section, ik_key_section::Follow, ik_key_section::Follow, checked);
}

void EnableFollowButton(HWND section, bool on) {
    EnableToolbarButton(section, ik_key_section::Follow, ik_key_section::Follow, on);
}

}  // namespace kavel
