// Controls for how a key shapes the motion around it: five spinners and a graph. Every dialog that has them
// uses the same numbers.
#pragma once

#include "kavel/engine/keys/key_track.h"
#include "platform/windows/handles.h"

namespace kavel {

struct TCBSpinner {
    int spinner, edit;
    float TCBParams::*value;
};
inline constexpr TCBSpinner TCB_SPINNERS[] = {{1334, 1335, &TCBParams::easeTo},
                                              {1079, 1080, &TCBParams::easeFrom},
                                              {1081, 1082, &TCBParams::tension},
                                              {1083, 1084, &TCBParams::bias},
                                              {1206, 1195, &TCBParams::continuity}};

void SetUpTCBSpinners(HWND dialog);
void ShowTCBGraph(HWND dialog, const TCBParams* values);  // null: nothing to show

}  // namespace kavel
