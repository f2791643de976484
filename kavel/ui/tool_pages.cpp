// The pages that open the mixer's and the workbench's windows, and that load and save mixes.
#include "kavel/mixer/commands/mix_file_dialogs.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/main_page.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/resources.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/windows/window.h"

namespace kavel {

// The page is registered when its dialog is made, and later messages are matched with a master.
// Returning 1 for WM_INITDIALOG lets Windows set the keyboard focus; 0 leaves a message to the
// default handling.
LRESULT ToolWindowsRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        OpenMotionPage(PageApplications, page);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageApplications, page, message, wParam, lParam);
    if (master && message == WM_COMMAND) {
        if (LOWORD(wParam) == windows_page::Mixer) {
            // SuperBegin and SuperAccept enclose whatever undo steps the opening makes, so they
            // must stay paired around it.
            theHold.SuperBegin();  // the rig leaves its other modes for the mixer's
            OpenWindow(GetMixerMain(), GetCOREInterface()->MainWindow(), master);
            theHold.SuperAccept("");
        }
        // The workbench gets no master passed, yet the command still does nothing when none was
        // found for the page.
        if (LOWORD(wParam) == windows_page::Workbench) OpenWorkbenchWindow();
    }
    return 0;
}

// Works like ToolWindowsRolloutProc, but also fills a toolbar when the page is made. The ids in
// BUTTONS are the ones that come back in WM_COMMAND.
LRESULT MixerRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr PageButton BUTTONS[] = {{mixer_page::LoadMix, BUTTON_PUSH, 0, text::LoadFile},
                                      {mixer_page::SaveMix, BUTTON_PUSH, 2, text::SaveFile}};
    if (message == WM_INITDIALOG) {
        OpenMotionPage(PageMixerMode, page);
        // Static, so the images are loaded when the page is first made and the same list serves
        // each later page. It must therefore not be destroyed along with a page.
        static const HIMAGELIST images = LoadButtonImages(16, 15, 4, strip::Mixes, strip::MixesMask);
        FillPageToolbar(GetDlgItem(page, mixer_page::Toolbar), images, BUTTONS, {16, 15, 28, 23});
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageMixerMode, page, message, wParam, lParam);
    if (master && message == WM_COMMAND) {
        if (LOWORD(wParam) == mixer_page::LoadMix) LoadMixWithDialog(*master);
        if (LOWORD(wParam) == mixer_page::SaveMix) SaveMixWithDialog(*master);
    }
    return 0;
}

}  // namespace kavel
