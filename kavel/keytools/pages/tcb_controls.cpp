/*
 * Sets up the TCB spinners with a range of 0 to 50 and passes a key's values to the graph, scaled
 * to what it draws.
 */
#include "kavel/keytools/pages/tcb_controls.h"

#include "kavel/keytools/resources.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/window.h"

namespace kavel {

void SetUpTCBSpinners(HWND dialog) {
    constexpr double MOST = 50;
    for (const TCBSpinner& value : TCB_SPINNERS)
        SetUpSpinner(dialog, value.spinner, value.edit, 0, MOST, 0.1f, SPINNER_POSITIVE_FLOAT);
}

void ShowTCBGraph(HWND dialog, const TCBParams* values) {
    const HWND graph = GetDlgItem(dialog, key_params_section::Graph);
    EnableWindow(graph, values != nullptr);
    if (!values) return;
    // Moves 0 to 50 onto -1 to 1: 0 gives -1, 25 gives 0 and 50 gives 1. The two eases go onto 0
    // to 1 instead, so 25 gives 0.5.
    const auto centred = [](float value) { return value * 0.04f - 1; };
    const float shown[ITcbGraph::VALUE_COUNT] = {centred(values->tension), centred(values->continuity),
                                                 centred(values->bias), values->easeFrom * 0.02f,
                                                 values->easeTo * 0.02f};
    // SendMessage returns after the graph has handled the message, so a local array lives long
    // enough.
    SendMessage(graph, TCB_GRAPH_VALUES, 0, reinterpret_cast<LPARAM>(shown));
}

}  // namespace kavel
