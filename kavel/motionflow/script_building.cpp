/*
 * Lets the user build the active script by clicking clips in the graph, and cuts, copies and
 * pastes its items. BeginScriptDefinition settles where clips go and switches the graph to
 * PickClips, AddClipToActiveScript then puts in one clip per call, and EndScriptDefinition returns
 * to the former mode. The flow carries the state between these calls: buildChoice is the kind of
 * building, buildIndex the place of the next inserted clip. Throughout, an item's tranIndex means
 * something only together with the clip of the next item, so edits that give an item another
 * successor set it back to 0.
 */
#include "kavel/motionflow/script_building.h"

#include <algorithm>
#include <string>
#include <utility>

#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/graph_settings.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

enum BuildChoice { NewScript = 1, RedefineScript, InsertBefore, InsertAfter, AppendClips };
struct ChoiceButton {
    int id, choice;
};
// Ties each button of the dialog to the choice that it stands for; the dialog procedure goes
// through this table both to show and to read them.
constexpr ChoiceButton kChoices[] = {{define_script_dialog::NewScript, NewScript},
                                     {define_script_dialog::RedefineScript, RedefineScript},
                                     {define_script_dialog::InsertBefore, InsertBefore},
                                     {define_script_dialog::InsertAfter, InsertAfter},
                                     {define_script_dialog::AppendClips, AppendClips}};

bool IsInserting(int choice) {
    return choice == InsertBefore || choice == InsertAfter;
}

// Returns 1 for OK and 0 for cancel or close. A click writes buildChoice at once, before OK, so
// the caller has to restore the former choice when the dialog is cancelled.
LRESULT ScriptDefineOptionsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // Only WM_INITDIALOG brings the flow along; later messages fetch it from here.
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        MoFlow& flow = *reinterpret_cast<MoFlow*>(lParam);
        SetDlgFont(dialog);
        PlaceWindowNearCursor(dialog);
        // Before or after needs exactly one selected item to refer to. Without it a remembered
        // insert choice turns into appending, and both buttons are disabled.
        const bool hasPlace = GetSelectedItems(flow).size() == 1;
        if (!hasPlace && IsInserting(flow.buildChoice)) flow.buildChoice = AppendClips;
        for (const ChoiceButton& button : kChoices) {
            CheckDlgButton(dialog, button.id, button.choice == flow.buildChoice);
            if (IsInserting(button.choice)) EnableWindow(GetDlgItem(dialog, button.id), hasPlace);
        }
        return 1;
    }
    if (message == WM_CLOSE) return EndDialog(dialog, 0);
    if (message != WM_COMMAND) return 0;
    const int id = LOWORD(wParam);
    auto& flow = *reinterpret_cast<MoFlow*>(GetWindowLong(dialog, GWL_USERDATA));
    for (const ChoiceButton& button : kChoices) {
        if (button.id != id) continue;
        flow.buildChoice = button.choice;
        for (const ChoiceButton& other : kChoices) CheckDlgButton(dialog, other.id, other.id == id);
    }
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id == IDOK);
    return 1;
}

// Which of its ways a transition goes. The first one without an answer.
LRESULT TranInfoChooserDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    const HWND list = GetDlgItem(dialog, which_way_dialog::Ways);
    if (message == WM_INITDIALOG) {
        const auto& transition = *reinterpret_cast<const Transition*>(lParam);
        SetDlgFont(dialog);
        PlaceWindowNearCursor(dialog);
        for (std::size_t i = 0; i < transition.tranInfos.size(); ++i)
            AddLine(list, std::to_string(i) + ": " + transition.tranInfos[i].note);
        return 1;
    }
    if (message == WM_CLOSE) return EndDialog(dialog, 0);
    if (message != WM_COMMAND || LOWORD(wParam) != which_way_dialog::Ways || HIWORD(wParam) != LBN_SELCHANGE)
        return 0;
    // A click on a line is the answer and closes the dialog. The line number is used as the number
    // of the way, so the lines have to stay in the order of tranInfos. No current line gives -1,
    // which becomes 0.
    return EndDialog(dialog, std::max<LRESULT>(SendMessage(list, LB_GETCURSEL, 0, 0), 0));
}

// Makes the transition between an item and the next one where there is none, and lets the user choose its
// way.
void JoinToNextItem(MoFlow& flow, int item, bool choose) {
    std::vector<ScriptItem>& items = flow.activeScript->items;
    // Callers may pass -1 or the last item, which have no pair to join, and needn't check for the
    // ends themselves.
    if (item < 0 || item + 1 >= int(items.size())) return;
    Snippet *clip = items[item].snippet, *next = items[item + 1].snippet;
    if (!clip || !next) return;
    if (!clip->IsChild(next)) clip->AddTransition(next, 0);
    clip->ActivateTransitionTo(next);
    if (!choose) return;
    const Transition* transition = clip->GetTransitionTo(next);
    // The old number may belong to another successor. It is reset before the early return, so that
    // a transition with a single way gets 0 without a question.
    items[item].tranIndex = 0;
    if (!transition || transition->tranInfos.size() < 2) return;
    const auto way =
        DialogBoxParam(resourceLibrary, which_way_dialog::Dialog, GetCOREInterface()->MainWindow(),
                       TranInfoChooserDlgProc, reinterpret_cast<LPARAM>(transition));
    // Keeps the number within the list even if the dialog could not be shown and gave -1.
    items[item].tranIndex = std::clamp(int(way), 0, int(transition->tranInfos.size()) - 1);
}

void BeginNewScript(MoFlow& flow) {
    flow.AddScript(flow.MakeUniqueScriptName().c_str(), 1);
    flow.MarkActiveTransitions(1);
    flow.UpdateScriptCombo();
}

// Returns the chosen line, or -1 when cancelled or closed. The line is taken as an index into the
// flow's scripts, so the list has to keep their order.
LRESULT ScriptPickerDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    const HWND list = GetDlgItem(dialog, script_picker::List);
    if (message == WM_INITDIALOG) {
        SetDlgFont(dialog);
        SetWindowText(dialog, LoadResourceCStr(text::ChooseScriptTitle).Data());
        PlaceWindowNearCursor(dialog);
        for (const auto& script : reinterpret_cast<const MoFlow*>(lParam)->scripts)
            AddLine(list, script->name);
        // Gives the list a width to scroll over, so that long names can be read to their end.
        SendMessage(list, LB_SETHORIZONTALEXTENT, 1024, 0);
        return 1;
    }
    if (message == WM_CLOSE) return EndDialog(dialog, -1);
    if (message != WM_COMMAND) return 0;
    const int id = LOWORD(wParam);
    if (id == IDCANCEL) EndDialog(dialog, -1);
    if (id == IDOK || (id == script_picker::List && HIWORD(wParam) == LBN_DBLCLK))
        EndDialog(dialog, SendMessage(list, LB_GETCURSEL, 0, 0));
    return 1;
}

}  // namespace

// Cancelling and pressing OK without a chosen line both reach GetScript as -1.
Script* MoFlow::PickScript(HWND owner) {
    if (scripts.empty()) return nullptr;
    return GetScript(int(DialogBoxParam(resourceLibrary, script_picker::Dialog, owner, ScriptPickerDlgProc,
                                        reinterpret_cast<LPARAM>(this))));
}

// Defining a script

bool IsDefiningScript() {
    return moflowGraphSettings.editingMode == PickClips;
}

void ToggleScriptDefinition(MoFlow& flow, bool quiet) {
    if (!IsDefiningScript()) {
        // Has to be read before the definition begins, which sets the mode to PickClips. Creating
        // clips is not a mode to come back to, so selecting takes its place.
        const int mode = moflowGraphSettings.editingMode;
        moflowGraphSettings.modeBeforePick = mode == CreateClip ? int(SelectClips) : mode;
        BeginScriptDefinition(flow, quiet);
    } else {
        EndScriptDefinition(flow, true);
    }
    flow.RefreshRolloutButtons();
}

bool BeginScriptDefinition(MoFlow& flow, bool quiet) {
    const int formerChoice = flow.buildChoice;
    // With no active script there is nothing to redefine or extend, so a new one is made without
    // asking.
    if (!quiet && !flow.activeScript) flow.buildChoice = NewScript;
    if (!quiet && flow.activeScript &&
        DialogBoxParam(resourceLibrary, define_script_dialog::Dialog, GetCOREInterface()->MainWindow(),
                       ScriptDefineOptionsDlgProc, reinterpret_cast<LPARAM>(&flow)) != 1) {
        flow.buildChoice = formerChoice;
        return false;
    }
    CloseTransitionDialog(false);
    // Read before the list box is refreshed below, since the place for inserting depends on what
    // the user had selected.
    const std::vector<int> rows = GetSelectedItems(flow);
    SetGraphMode(flow, PickClips, false);
    if (!GetGraphWindow().window) OpenGraphDialog(flow);
    if (!quiet) {
        if (flow.buildChoice == NewScript) BeginNewScript(flow);
        if (flow.buildChoice == RedefineScript) flow.ClearActiveScript();
        // With row 2 selected, InsertBefore gives place 2 and InsertAfter place 3.
        if (IsInserting(flow.buildChoice))
            flow.buildIndex = (rows.empty() ? 0 : rows[0]) + (flow.buildChoice == InsertAfter);
        flow.UpdateScriptListBox(true, true);
        flow.UpdateGraph();
    }
    UpdateModeButtons();
    return true;
}

// buildIndex stands just behind the last inserted clip, so the item before it is joined to what
// follows. This has to come before the mode changes, because IsDefiningScript reads the mode.
// Without refresh this join is all that happens.
void EndScriptDefinition(MoFlow& flow, bool refresh) {
    if (flow.activeScript && IsDefiningScript() && IsInserting(flow.buildChoice))
        JoinToNextItem(flow, flow.buildIndex - 1, false);
    if (!refresh) return;
    // Mode 0 means that none was remembered.
    SetGraphMode(flow, moflowGraphSettings.modeBeforePick ? moflowGraphSettings.modeBeforePick : SelectClips,
                 false);
    ShowChangedScript(flow);
    flow.UpdateGraph();
    flow.UpdateScriptListBox(false, true);
    flow.RefreshRolloutButtons();
    UpdateModeButtons();
}

void AddClipToActiveScript(MoFlow& flow, Snippet& clip) {
    Script* script = flow.activeScript;
    if (!script) return;
    int place = int(script->items.size());
    // The script may have become shorter since the place was set.
    if (IsInserting(flow.buildChoice)) place = std::clamp(flow.buildIndex, 0, place);
    script->InsertSnippet(place, &clip);
    // The next clip goes behind this one, so clips stand in the order in which they are clicked.
    // With place 2 in A B C D, a click on X gives A B X C D and place 3, and the joins below are B
    // to X and X to C. When appending, the second join finds no next item.
    if (IsInserting(flow.buildChoice)) flow.buildIndex = place + 1;
    JoinToNextItem(flow, place - 1, true);
    JoinToNextItem(flow, place, true);
    ShowChangedScript(flow);
    flow.UpdateGraph();
}

// Items

void CopySelectedScriptItems(MoFlow& flow) {
    if (!flow.activeScript) return;
    flow.copiedItems.clear();
    const std::vector<ScriptItem>& items = flow.activeScript->items;
    // Rows have to come in ascending order: the loop ends at the first one past the items, and
    // neighbours are recognised by a difference of one. For rows 1, 2 and 4, item 1 keeps its way
    // and item 2 loses it, as item 3 is not copied.
    for (int former = -1; int row : GetSelectedItems(flow)) {
        if (row >= int(items.size())) break;
        if (!flow.copiedItems.empty() && row != former + 1)
            flow.copiedItems.back().tranIndex = 0;  // to another clip
        flow.copiedItems.push_back(items[row]);
        former = row;
    }
}

bool PasteScriptItems(MoFlow& flow) {
    const std::vector<int> rows = GetSelectedItems(flow);
    // Clips may have left the flow since they were copied. Their items are dropped from the
    // clipboard even if nothing is pasted afterwards.
    std::erase_if(flow.copiedItems,
                  [&](const ScriptItem& item) { return flow.GetSnippetIndex(item.snippet) < 0; });
    if (!flow.activeScript || flow.copiedItems.empty() || rows.size() > 1) return false;
    CloseTransitionDialog(false);
    std::vector<ScriptItem>& items = flow.activeScript->items;
    const int place = rows.empty() ? 0 : std::min(rows[0] + 1, int(items.size()));
    // The clip that followed the item in front of the place. It is the clip that is remembered,
    // not the item, because inserting moves the items.
    const Snippet* former = place < int(items.size()) ? items[place].snippet : nullptr;
    flow.copiedItems.back().tranIndex = 0;
    for (int i = 0; i < int(flow.copiedItems.size()); ++i)
        flow.activeScript->InsertScriptItem(place + i, &flow.copiedItems[i]);
    // If the first pasted item plays the same clip as the former successor, the chosen way still
    // fits and is kept.
    if (place > 0 && items[place].snippet != former) items[place - 1].tranIndex = 0;
    flow.ActivateTransitions();
    ShowChangedScript(flow);
    flow.UpdateGraph();
    return true;
}

void DeleteSelectedScriptItems(MoFlow& flow) {
    const std::vector<int> rows = GetSelectedItems(flow);
    if (rows.empty() || !flow.activeScript || flow.editing) return;
    FlowEdit step(flow);
    // Has to run while the items and the selected rows still match.
    CopySelectedScriptItems(flow);
    CloseTransitionDialog(false);
    std::vector<ScriptItem>& items = flow.activeScript->items;
    std::vector<const Snippet*> formerNext;  // of each item that stays
    std::vector<ScriptItem> kept;
    for (int i = 0; i < int(items.size()); ++i) {
        if (std::find(rows.begin(), rows.end(), i) != rows.end()) continue;
        kept.push_back(items[i]);
        formerNext.push_back(i + 1 < int(items.size()) ? items[i + 1].snippet : nullptr);
    }
    // Successors are compared by clip, not by place. Deleting rows 1 and 2 from A B C B D leaves A
    // B D: A is still followed by B and keeps its way, and so does B before D.
    for (std::size_t i = 0; i < kept.size(); ++i)
        if (formerNext[i] != (i + 1 < kept.size() ? kept[i + 1].snippet : nullptr)) kept[i].tranIndex = 0;
    items = std::move(kept);
    flow.ActivateTransitions();
    ShowChangedScript(flow);
    flow.UpdateScriptListBox(false, true);
    flow.UpdateGraph();
    flow.RefreshRolloutButtons();
    step.Accept(text::CutClips);
}

// One copied item that plays a selected clip is enough to drop the whole clipboard, not just that
// item.
void MoFlow::DropClipboardOfSelectedClips() {
    const bool playsSelected = std::any_of(copiedItems.begin(), copiedItems.end(), [this](const auto& item) {
        return IsSnippetSelected(item.snippet);
    });
    if (!playsSelected) return;
    copiedItems.clear();
    RefreshRolloutButtons();
}

}  // namespace kavel
