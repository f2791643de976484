// How the user untwists chains, and chooses what turning one link does to the others.
#include <set>

#include "kavel/keytools/chain_twist.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// The first four entries are check buttons, for modes that stay on, and the last two are push
// buttons that act once. ChainTwistCommand tells the two kinds apart by comparing ids, so the ids
// must keep this order.
constexpr PageButton BUTTONS[] = {
    {chains_page::BendLinks, BUTTON_CHECK, 0, text::BendLinksTogether},
    {chains_page::TwistLinks, BUTTON_CHECK, 2, text::TwistLinksTogether},
    {chains_page::TwistSingleLinks, BUTTON_CHECK, 4, text::TwistOneLink},
    {chains_page::SmoothTwist, BUTTON_CHECK, 6, text::SmoothTwist},
    {chains_page::ZeroTwist, BUTTON_PUSH, 8, text::ZeroTwist, true},
    {chains_page::ZeroAll, BUTTON_PUSH, 10, text::ZeroAll},
};

// The images are loaded on the first call and kept in a static, so opening the page again reuses
// the same list.
HIMAGELIST ChainTwistImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 12, strip::Chains, strip::ChainsMask);
    return images;
}

// The toolbar is filled and the spinner set up before any value is shown, because
// UpdateChainTwistButtons at the end sets checks on buttons that must exist by then.
void OpenPage(HWND page) {
    KavMaster& rig = OpenMotionPage(PageLinkModes, page);
    FillPageToolbar(GetDlgItem(page, chains_page::Toolbar), ChainTwistImages(), BUTTONS);
    SetUpWeightSpinner(page, chains_page::BiasSpinner, chains_page::BiasEdit);
    ShowSpinner(page, chains_page::BiasSpinner, keyToolOptions.chainTwistBias);
    UpdateChainTwistButtons(rig);
}

// Typing only sets the bias; a drag smooths the selected chains with it when it ends.
void OnBiasSpinner(KavMaster& rig, unsigned message, WPARAM wParam) {
    // The drag state is read once, before the edit runs, and decides below whether there is a
    // finishing step at all. A typed value gets an empty function and so changes no chain.
    const bool isDragged = IsSpinnerDragged();
    // Permission is asked first, and keys are set only if at least one selected chain belonged to
    // this rig. With nothing selected, the drag leaves just the new bias behind.
    const auto smooth = [&] {
        if (MayChangeChains(rig) && ApplyChainTwistToSelection(rig, chains_page::SmoothTwist))
            KeyChangedChains(rig, -1);
    };
    // The bias goes into the shared options, not to the rig. ApplyChainTwistToSelection reads it
    // from there, so it must be stored before smoothing runs.
    const auto take = [] {
        keyToolOptions.chainTwistBias = ReadSpinner(PageLinkModes, chains_page::BiasSpinner);
    };
    const auto show = [&] {
        UpdateChainTwistButtons(rig);
        RedrawNow();
    };
    EditBySpinner(message, wParam,
                  {.save = [&] { SaveUndo(rig, 0); },
                   .change = take,
                   .finish = isDragged ? smooth : std::function<void()>(),
                   .undoText = text::TwistBias,
                   .show = show});
}

}  // namespace

// Walks the selected nodes and treats each chain of this rig once. The result says whether such a
// chain was found, not whether its rotations changed. Undo and keys are left to the callers.
bool ApplyChainTwistToSelection(KavMaster& rig, int button) {
    Interface* host = GetCOREInterface();
    std::set<int> chains;
    PoseRigNow(rig);
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        // Nodes of another rig, or of none, give a different master here and are passed over, so a
        // mixed selection changes this rig alone.
        if (GetMasterPartLink(host->SelectedNode(i), &part, &link) != &rig) continue;
        // Several links of one chain may be selected: with three links of the same chain, the
        // first insert succeeds and the other two skip the work. Parts that are no chain are
        // turned away before the insert, so an empty set means that no chain was found.
        if (!IsChainPartId(part) || !chains.insert(part).second) continue;
        if (button == chains_page::SmoothTwist) SmoothChainTwist(rig, part, keyToolOptions.chainTwistBias);
        if (button == chains_page::ZeroTwist) ZeroChainTwist(rig, part, false);
        if (button == chains_page::ZeroAll) ZeroChainRotations(rig, part);
    }
    return !chains.empty();
}

// Returns 0 for a button that isn't on this page and 1 otherwise, even when the chains may not be
// changed or none is selected.
int ChainTwistCommand(KavMaster& rig, int button) {
    if (button < chains_page::BendLinks || button > chains_page::ZeroAll) return 0;
    Interface* host = GetCOREInterface();
    if (button <= chains_page::SmoothTwist) {
        // The distance from the first button is added to the first mode, so the third mode button
        // gives BendLinks + 2. Buttons and modes must therefore be numbered in the same order;
        // UpdateChainTwistButtons relies on this too.
        const int mode = button - chains_page::BendLinks + BendLinks;
        // Pressing the button of the mode in force switches back to single links. The tool and
        // axes chosen when the mode was switched on stay as they are.
        if (modeSwitches.chainLinkMode == mode) {
            modeSwitches.chainLinkMode = SingleLinks;
        } else {
            host->SetTool(Interface::TOOL_ROTATE);
            host->SetRefSystem(Interface::REF_LOCAL);
            modeSwitches.chainLinkMode = mode;
        }
        UpdateChainTwistButtons(rig);
        return 1;
    }
    if (!MayChangeChains(rig)) return 1;
    // From here the hold must be closed on both paths: accepted with the name of the button, or
    // cancelled. The rig is saved before the chains change, so that undo has the earlier state.
    theHold.Begin();
    SaveUndo(rig, 0);
    if (ApplyChainTwistToSelection(rig, button)) {
        KeyChangedChains(rig, -1);
        AcceptUndo(button == chains_page::ZeroTwist ? text::ZeroTwist : text::ZeroAll);
    } else {
        // No chain was found, so nothing needs undoing. Cancelling keeps an empty step off the
        // undo list.
        theHold.Cancel();
        TellOnPromptLine(text::SelectChainFirst);
    }
    RedrawNow();
    return 1;
}

void UpdateChainTwistButtons(KavMaster& rig) {
    if (!IsInPanel(rig)) return;
    // Each button is compared with the one current mode, so at most one is shown pressed. Pressing
    // another button thus releases the earlier one here.
    for (int button = chains_page::BendLinks; button <= chains_page::SmoothTwist; ++button)
        ShowToolbarCheck(PageLinkModes, chains_page::Toolbar, button,
                         modeSwitches.chainLinkMode == button - chains_page::BendLinks + BendLinks);
    ShowSpinner(PageLinkModes, chains_page::BiasSpinner, keyToolOptions.chainTwistBias);
}

LRESULT ChainTwistRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Opening is handled ahead of the lookup below, since OpenMotionPage itself supplies the rig
    // for a new page.
    if (message == WM_INITDIALOG) {
        OpenPage(page);
        return 1;
    }
    KavMaster* rig = GetMasterForMessage(PageLinkModes, page, message, wParam, lParam);
    if (!rig) return 0;
    switch (message) {
        case WM_COMMAND: ChainTwistCommand(*rig, LOWORD(wParam)); return 0;
        default:
            if (IsSpinnerMessage(message) && LOWORD(wParam) == chains_page::BiasSpinner)
                OnBiasSpinner(*rig, message, wParam);
            return 0;
    }
}

}  // namespace kavel
