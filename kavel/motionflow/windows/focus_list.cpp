/*
 * Fills and reads a combo box in which a line's index is the focus value itself, so the automatic
 * line must stay first and kLines must keep the order of the focus constants.
 */
#include "kavel/motionflow/windows/focus_list.h"

#include <string>

#include "kavel/engine/clips/transition_feet.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/transition.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Values out of range, such as the CB_ERR of a combo box without a selection, become the centre of
// mass.
int KnownFocus(int focus) {
    return focus >= FocusAutomatic && focus <= FocusBothFeet ? focus : int(FocusCentreOfMass);
}

}  // namespace

// With start 10, end 30 and plantStart {-1, 14}, the feet count as standing from 30 and 14.
int FindAutomaticFocus(int start, int end, const int plantStart[2]) {
    int planted[2];
    for (int i = 0; i < 2; ++i) planted[i] = plantStart[i] == -1 ? end : plantStart[i];
    return GetTransitionKind(start, end, planted[0], planted[1]);
}

void FillFocusList(HWND list, int focus, int automatic) {
    constexpr int kLines[] = {text::BodyFocus, text::LeftFoot, text::RightFoot, text::BothFeet};
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    const auto add = [list](const std::string& line) {
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
    };
    std::string first = LoadResourceCStr(text::Automatic).Data();
    if (automatic) first += " (" + std::string(LoadResourceCStr(kLines[automatic - 1]).Data()) + ")";
    add(first);
    for (int line : kLines) add(LoadResourceCStr(line).Data());
    SendMessage(list, CB_SETCURSEL, WPARAM(KnownFocus(focus)), 0);
}

int ReadFocusList(HWND list) {
    return KnownFocus(int(SendMessage(list, CB_GETCURSEL, 0, 0)));
}

}  // namespace kavel
