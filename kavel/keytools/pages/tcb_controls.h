// Controls for how a key shapes the motion around it: five spinners and a graph. Every dialog that has them
// uses the same numbers.
#pragma once

#include "kavel/engine/keys/key_track.h"
#include "kavel/keytools/resources.h"
#include "platform/windows/handles.h"

namespace kavel {

struct TCBSpinner {
    int spinner, edit;
    float TCBParams::*value;
};
inline constexpr TCBSpinner TCB_SPINNERS[] = {
    {key_params_section::EaseToSpinner, key_params_section::EaseToEdit, &TCBParams::easeTo},
    {key_params_section::EaseFromSpinner, key_params_section::EaseFromEdit, &TCBParams::easeFrom},
    {key_params_section::TensionSpinner, key_params_section::TensionEdit, &TCBParams::tension},
    {key_params_section::BiasSpinner, key_params_section::BiasEdit, &TCBParams::bias},
    {key_params_section::ContinuitySpinner, key_params_section::ContinuityEdit, &TCBParams::continuity}};

void SetUpTCBSpinners(HWND dialog);
void ShowTCBGraph(HWND dialog, const TCBParams* values);  // null: nothing to show

}  // namespace kavel
