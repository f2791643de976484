// The page of the motion panel on which copies are made, named and pasted.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

LRESULT CopyPasteRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

void UpdatePasteButtons(KavMaster& master);  // whether a key may be set has changed
bool IsCopyPasteActionEnabled(KavMaster& master, int action);

// What the pictures need of the page.
struct CopyPage {
    static void ShowPictureButton(HWND page, bool on);
    static void MoveControlsBelowPicture(HWND page, int way);
};

// Copy collections.
void UpdateCopyPasteRollout(KavMaster& rig);

}  // namespace kavel
