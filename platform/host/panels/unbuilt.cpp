/*
 * Passes its own name to Unbuilt and returns 0, ignoring every argument.
 */
#include "platform/host/panels/param_dialog.h"
#include "platform/windows/unbuilt.h"

int ParamDialog(IParamBlock2*, int, HMODULE, HWND, ParamMap2UserDlgProc*) {
    Unbuilt("ParamDialog");
    return 0;
}
