/*
 * Lets the user choose nodes from a list of candidates, together with a name, and offers helpers
 * for messages, proposed names and wildcard matching. Run opens a modal dialog and passes the
 * picker's address to NodePickerDlgProc, which stores it in the window and sends later messages to
 * it. While the dialog is open the list box itself holds the selection, and each line carries its
 * index into candidates, by which NodeAt finds the node. Only Accept writes the choice and the
 * name back, so Cancel leaves both as they were; the indent and subtree switches take effect at
 * once and stay.
 */
#include "kavel/hostmixer/node_picker.h"

#include <algorithm>
#include <cctype>

#include "kavel/curves/curve_texts.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/fields.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace objects_dialog;

void SetField(HWND dialog, int id, const char* text) {
    if (const HeldControl<ICustEdit> field{dialog, id}) field->SetText(text);
}

// Gives an empty text if the dialog has no such field, just as SetField then does nothing.
std::string FieldText(HWND dialog, int id) {
    std::string text;
    if (const HeldControl<ICustEdit> field{dialog, id}) text = field->Text();
    return text;
}

// Counts all levels but not the node itself: two children, one of which has a child of its own,
// give 2 + 1 = 3.
int CountDescendants(const INode& node) {
    int count = node.ChildCount();
    for (int i = 0; i < node.ChildCount(); ++i) count += CountDescendants(*node.Child(i));
    return count;
}

// The root has no parent and so isn't top level itself.
bool IsTopLevel(const INode& node) {
    return node.Parent() && node.Parent()->IsRoot();
}

// Adds two blanks for each ancestor below the root: a top-level node gets none, its grandchild
// four.
std::string NodeDisplayName(const INode& node, bool indent) {
    std::string blanks;
    for (const INode* above = &node; indent && above->Parent() && !above->Parent()->IsRoot();
         above = above->Parent())
        blanks += "  ";
    return blanks + node.Name();
}

}  // namespace

void ShowMixerMessage(int textId) {
    ShowMixerMessage(std::string(LoadResourceCStr(textId).Data()));
}

void ShowMixerMessage(const std::string& text) {
    // Copied into a string because the loaded text is a temporary, gone before the message box
    // would use its pointer.
    const std::string title = LoadResourceCStr(text::MotionMixerTitle).Data();
    MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), title.c_str(), MB_OK | MB_ICONEXCLAMATION);
}

// Takes the top-level node with the most descendants. On a tie the earlier one stays: with 4, 9
// and 9 it is the second. Without any top-level node the first of the list serves, and failing
// that a general text.
std::string ProposeNameFor(const INodeTab& nodes) {
    const INode* best = nullptr;
    for (const INode* node : nodes)
        if (node && IsTopLevel(*node) && (!best || CountDescendants(*node) > CountDescendants(*best)))
            best = node;
    if (!best && nodes.Count() > 0) best = nodes[0];
    return best ? best->Name() : LoadResourceCStr(text::MixerObjects).Data();
}

// Compares the whole name without regard to case; * stands for any run of letters, also an empty
// one, and ? for exactly one. On a mismatch only the last star takes one letter more. For "a*bc"
// and "abbc" the star first takes nothing, c fails against the second b, the star then takes the
// first b, and the rest fits. An empty pattern matches only an empty name.
bool MatchesPattern(const char* name, const char* pattern) {
    // The cast matters, since tolower is undefined for negative values, which a plain char may
    // have.
    const auto lower = [](char letter) { return std::tolower(static_cast<unsigned char>(letter)); };
    const char *star = nullptr, *retry = nullptr;
    while (*name) {
        if (*pattern == '*') {
            star = ++pattern;
            retry = name;
        } else if (*pattern == '?' || (*pattern && lower(*pattern) == lower(*name))) {
            ++pattern;
            ++name;
        } else if (star) {
            pattern = star;
            name = ++retry;
        } else {
            return false;
        }
    }
    while (*pattern == '*') ++pattern;
    return !*pattern;
}

// ---- The dialog

bool NodePickerDialog::Run(int dialog) {
    // True only if the dialog ended by IDOK; a dialog that couldn't be opened counts as cancelled.
    return DialogBoxParam(resourceLibrary, dialog, GetCOREInterface()->MainWindow(), NodePickerDlgProc,
                          reinterpret_cast<LPARAM>(this)) == IDOK;
}

LRESULT NodePickerDialog::NodePickerDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // Stored before Open, whose work on the controls may already send messages to this
        // procedure.
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        reinterpret_cast<NodePickerDialog*>(lParam)->Open(dialog);
        return 1;
    }
    auto* const picker = reinterpret_cast<NodePickerDialog*>(GetWindowLong(dialog, GWL_USERDATA));
    // Windows sends some messages before WM_INITDIALOG, when no picker is stored yet.
    if (!picker) return 0;
    switch (message) {
        case WM_SIZE: picker->OnSize(message, wParam, lParam); return 1;
        // Goes the way of the Cancel button, so the window's place is stored here too.
        case WM_CLOSE: return picker->OnCommand(IDCANCEL, BN_CLICKED);
        case EDIT_RETURN:
            if (LOWORD(wParam) == Pattern) picker->SelectByPattern();
            return 1;
        case WM_COMMAND: return picker->OnCommand(LOWORD(wParam), HIWORD(wParam));
    }
    return 0;
}

void NodePickerDialog::Open(HWND dialog) {
    window = dialog;
    list = GetDlgItem(dialog, List);
    PlaceWindowNearCursor(dialog);
    RECT area{};
    GetClientRect(dialog, &area);
    Start(dialog);
    // The size that the dialog opens with becomes the smallest one.
    SetMinimum(area.right, area.bottom);
    for (const int field : {trackgroup_objects_dialog::Name, Pattern})
        AddControl(field, TOP_LEFT, GROWS_WIDER);
    AddControl(List, TOP_LEFT, GROWS_BOTH);
    for (const int below : {All, None, Invert, Indent, Subtrees, SelectionSets, IDOK, IDCANCEL})
        AddControl(below, BOTTOM_LEFT);
    SetField(dialog, trackgroup_objects_dialog::Name, name.c_str());
    FillSelectionSets();
    ShowCheck(dialog, Indent, indentHierarchy);
    ShowCheck(dialog, Subtrees, selectSubtrees);
    FillList(chosenNodes);
    // Comes last, when all controls have been registered with their way of moving and growing.
    RestorePlace(positionKey);
}

void NodePickerDialog::FillList(const INodeTab& selected) {
    SendMessage(list, LB_RESETCONTENT, 0, 0);
    for (int i = 0; i < candidates.Count(); ++i) {
        if (!candidates[i]) continue;
        const std::string line = NodeDisplayName(*candidates[i], indentHierarchy);
        const int at = int(SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str())));
        SendMessage(list, LB_SETITEMDATA, at, i);
        Select(at, std::find(selected.begin(), selected.end(), candidates[i]) != selected.end());
    }
    FitListBoxHorizontalExtent(list, false, {});
}

void NodePickerDialog::FillSelectionSets() {
    const HWND sets = GetDlgItem(window, SelectionSets);
    Interface& host = *GetCOREInterface();
    SendMessage(sets, CB_RESETCONTENT, 0, 0);
    for (int i = 0; i < host.NamedSetCount(); ++i)
        SendMessage(sets, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(host.NamedSetName(i)));
    // Setting the choice by message sends no CBN_SELCHANGE, so refilling the box doesn't alter the
    // selected nodes.
    SendMessage(sets, CB_SETCURSEL, 0, 0);
}

void NodePickerDialog::OnSelectionSets(int notification) {
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
    // Read again at each opening, so sets named in the meantime appear.
    if (notification == CBN_DROPDOWN) FillSelectionSets();
    if (notification != CBN_SELCHANGE) return;
    const int set = int(SendMessage(GetDlgItem(window, SelectionSets), CB_GETCURSEL, 0, 0));
    if (set < 0) return;
    // The position in the box serves as the number of the set, so the box has to keep the order in
    // which it was filled.
    const INodeTab nodes = GetCOREInterface()->NamedSetNodes(set);
    for (int line = 0; line < Lines(); ++line)
        Select(line, std::find(nodes.begin(), nodes.end(), NodeAt(line)) != nodes.end());
}

int NodePickerDialog::Lines() const {
    return int(SendMessage(list, LB_GETCOUNT, 0, 0));
}

INode* NodePickerDialog::NodeAt(int line) const {
    return candidates[int(SendMessage(list, LB_GETITEMDATA, line, 0))];
}

bool NodePickerDialog::IsSelected(int line) const {
    // An invalid line yields LB_ERR, which is negative and so counts as not selected.
    return SendMessage(list, LB_GETSEL, line, 0) > 0;
}

void NodePickerDialog::Select(int line, bool on) {
    // Unlike the other list messages here, this one takes the line last. It sends no
    // LBN_SELCHANGE, so SelectSubtrees doesn't set itself off again.
    SendMessage(list, LB_SETSEL, on, line);
}

// What is listed behind a selected node, as long as it lies below it.
void NodePickerDialog::SelectSubtrees() {
    // The selected node whose subtree is being passed. The first line not below it ends the run
    // and becomes the new top if it is selected itself. With Hip selected, followed by Leg, Foot
    // and Box, Leg and Foot are added and Box is not. Descendants have to be listed directly after
    // their ancestor.
    const INode* top = nullptr;
    for (int line = 0; line < Lines(); ++line) {
        if (top && NodeAt(line)->IsBelow(top)) {
            Select(line, true);
        } else {
            top = IsSelected(line) ? NodeAt(line) : nullptr;
        }
    }
}

// Replaces the selection: lines that don't match lose theirs.
void NodePickerDialog::SelectByPattern() {
    const std::string pattern = FieldText(window, Pattern);
    for (int line = 0; line < Lines(); ++line)
        Select(line, MatchesPattern(NodeAt(line)->Name(), pattern.c_str()));
}

LRESULT NodePickerDialog::OnCommand(int control, int notification) {
    switch (control) {
        case IDOK:
        case IDCANCEL:
            // If Accept refuses, the dialog stays open, and the user can correct the entry.
            if (control == IDOK && !Accept()) return 1;
            StorePlace(positionKey);
            return EndDialog(window, control);
        case List:
            if (notification == LBN_DBLCLK) return OnCommand(IDOK, BN_CLICKED);
            if (notification == LBN_SELCHANGE && selectSubtrees) SelectSubtrees();
            return 1;
        case All:
        case None:
        case Invert:
            for (int line = 0; line < Lines(); ++line)
                Select(line, control == Invert ? !IsSelected(line) : control == All);
            return 1;
        case SelectionSets: OnSelectionSets(notification); return 1;
        case Indent:
            indentHierarchy = IsDlgButtonChecked(window, Indent) != 0;
            // Selected is evaluated before FillList clears the list box, so the selection survives
            // the new indentation.
            FillList(Selected());
            return 1;
        case Subtrees: selectSubtrees = IsDlgButtonChecked(window, Subtrees) != 0; return 1;
    }
    return 0;
}

INodeTab NodePickerDialog::Selected() const {
    INodeTab selected;
    for (int line = 0; line < Lines(); ++line) {
        INode* const node = NodeAt(line);
        if (IsSelected(line)) selected.Append(1, &node);
    }
    return selected;
}

bool NodePickerDialog::Accept() {
    const INodeTab chosen = Selected();
    // The dialog may come without a name field; the present name is then kept, and an empty one is
    // no obstacle.
    const bool hasName = GetDlgItem(window, trackgroup_objects_dialog::Name) != nullptr;
    const std::string typed = hasName ? FieldText(window, trackgroup_objects_dialog::Name) : name;
    const int problem = chosen.Count() == 0        ? text::NoObjectChosen
                        : hasName && typed.empty() ? text::TrackgroupNeedsName
                                                   : 0;
    if (problem) {
        ShowMixerMessage(problem);
        return false;
    }
    // Written only after both checks have passed, so a refused attempt changes nothing.
    name = typed;
    chosenNodes = chosen;
    return true;
}

}  // namespace kavel
