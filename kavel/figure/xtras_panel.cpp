/*
 * Runs the panel section that lists, creates, deletes, renames, pairs and attaches Xtras, both for
 * a rig and for the template of the next one. Window messages enter through XtrasPanelDlgProc, and
 * commands go on to functions that change the rig or the template and then refill the list box.
 * The selection is held in three places, the list box, the entries of GetXtraList and the scene's
 * nodes; TakeSelection carries it from the box outwards, SyncXtraListFromScene from the scene
 * back. Two flags keep these directions from setting each other off and limit what is selected for
 * partners.
 */
#include "kavel/figure/xtras_panel.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/creation_manager.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/resources.h"
#include "kavel/figure/structure_pages.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtra_names.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

void UpdateXtraControls(KavMaster& rig);
void UpdateXtraCreateButtons(KavMaster& rig);
void SelectXtraNodesInScene(KavMaster& rig);
void CreateXtraFromPanel(KavMaster& rig);
void CreateOppositesFromPanel(KavMaster& rig);
void DeleteSelectedXtras(KavMaster& rig);
void RenameCurrentXtra(KavMaster& rig, HWND window);

constexpr PageButton BUTTONS[] = {{xtras_section::CreateXtra, BUTTON_PUSH, 0, text::CreateXtra},
                                  {xtras_section::DeleteXtras, BUTTON_PUSH, 2, text::DeleteXtras},
                                  {xtras_section::Opposites, BUTTON_PUSH, 4, text::CreateOpposites},
                                  {xtras_section::SelectNodes, BUTTON_CHECK, 6, text::SelectNodesToo},
                                  {xtras_section::Symmetric, BUTTON_CHECK, 8, text::SymmetricalPartsAction}};

// While partners are selected for nodes that the user selected in the scene: only the same links of theirs.
bool selectsMatchingLinks = false;

// While the panel selects the nodes of what is selected in its list.
bool selectsNodes = false;

// The next rig is drawn up, or one is being made.
bool IsOnCreationPage() {
    return GetMotionPanel().pages[PageCreationStructure].window != nullptr;
}
// On the creation page a record alone is not enough: the creation manager must be attached as
// well. Otherwise edits go without an undo step.
bool HasRig(const KavMaster& master) {
    return master.records.record && (!IsOnCreationPage() || GetCreationManager().attached);
}
bool FollowsScene() {
    return GetXtraList().selectNodes && !IsOnCreationPage();
}

// Reads the selection from the box itself, not from the entries. A list box answers with a
// negative number on failure, which becomes an empty result here. Lines beyond the entries are
// dropped, so callers may index the list with what they get.
std::vector<int> GetSelectedLines() {
    const HWND box = GetDlgItem(GetXtrasPanel(), xtras_section::List);
    std::vector<int> lines(std::max<LRESULT>(SendMessage(box, LB_GETCOUNT, 0, 0), 0));
    const LRESULT count =
        SendMessage(box, LB_GETSELITEMS, lines.size(), reinterpret_cast<LPARAM>(lines.data()));
    lines.resize(std::max<LRESULT>(count, 0));
    std::erase_if(lines, [](int line) { return line >= std::ssize(GetXtraList().xtras); });
    return lines;
}

// Reads the entries' own flags, which may already hold partners and descendants that the box does
// not show yet.
std::vector<int> GetSelectedEntries() {
    const auto& entries = GetXtraList().xtras;
    std::vector<int> selected;
    for (int i = 0; i < std::ssize(entries); ++i)
        if (entries[i].selected) selected.push_back(i);
    return selected;
}

void SelectNone() {
    for (XtraListRecord& entry : GetXtraList().xtras) entry.selected = false;
}

// The index must be valid. Descendants are the entries right behind this one with a higher tree
// level, so the list must be in tree order. With levels 1, 2, 3, 2, 1 and index 1, the entry at
// index 2 is taken too, and the one at index 3 ends the walk because its level is 2 again.
void SelectEntry(int index, bool withDescendants) {
    auto& entries = GetXtraList().xtras;
    entries[index].selected = true;
    for (int i = index + 1; withDescendants && i < std::ssize(entries); ++i) {
        if (entries[i].treeLevel <= entries[index].treeLevel) return;
        entries[i].selected = true;
    }
}

// What the user selected in the list. A double click takes what hangs from it too.
void TakeSelection(KavMaster& master, bool withDescendants) {
    XtraList& list = GetXtraList();
    SelectNone();
    const std::vector<int> lines = GetSelectedLines();
    if (withDescendants && lines.empty()) return;
    // Partners are not taken along on the creation page, whatever the option says.
    const bool isSymmetric = list.symmetric && !IsOnCreationPage();
    for (int line : lines) {
        SelectEntry(line, withDescendants);
        const XtraListRecord& entry = list.xtras[line];
        // A side of 0 means there is no partner, and then oppositeIndex says nothing. The range
        // check guards against an index that the list does not reach.
        if (isSymmetric && entry.side && entry.oppositeIndex < std::ssize(list.xtras))
            SelectEntry(entry.oppositeIndex, withDescendants);
    }
    // Partners and descendants were selected in the entries alone, so the box must be filled again
    // to show them. A plain selection already stands in the box, and the controls suffice.
    if (isSymmetric || withDescendants)
        FillXtraListBox(master);
    else
        UpdateXtraControls(master);
    if (FollowsScene()) SelectXtraNodesInScene(master);
}

// ---- The next rig's list.

void AddTemplateEntry() {
    XtraList& list = GetXtraList();
    if (std::ssize(list.xtras) >= kMaxXtras) return;
    std::string name;
    // A taken name is cleared, which keeps the loop going. With 01 and 03 taken, the new entry
    // gets 02.
    for (int number = 1; name.empty(); ++number) {
        name = FormatNumberedName(LoadResourceCStr(text::NewXtraName).Data(), number);
        if (std::ranges::find(list.xtras, name, &XtraListRecord::name) != list.xtras.end()) name.clear();
    }
    SelectNone();
    list.current = int(list.xtras.size());
    // What is not given here keeps the defaults of XtraListRecord: one link, top level, no partner
    // and no node. The missing node later tells RefillXtraList to match this entry by position.
    list.xtras.push_back({.name = name, .selected = true});
}

void DeleteTemplateEntries(const std::vector<int>& lines) {
    XtraList& list = GetXtraList();
    for (auto line = lines.rbegin(); line != lines.rend(); ++line)
        list.xtras.erase(list.xtras.begin() + *line);
    SelectNone();
    list.current = -1;
}

// ---- Commands.

void SwitchAttachMode(KavMaster& master) {
    // The button has already changed when its command arrives, so its state tells what the user
    // wants now.
    const bool isOn = IsToolbarChecked(GetXtrasPanel(), xtras_section::Pick, xtras_section::Pick);
    isOn ? StartNodePick(std::make_unique<ExAttachCMode>(master)) : EndNodePick();
}

// Wraps a command in a RigEdit, which lives until the action has returned. Without a rig the
// action changes just the template and runs bare.
template <class Action>
void InOneStep(KavMaster& master, int undo, Action action) {
    if (!HasRig(master)) return action();
    const RigEdit step(master, undo);
    action();
}

// Returns 0 for other spinners, so that the message counts as not handled. For the template there
// is just the final value to take; with a rig, the further callbacks save undo, show the figure
// while the value changes and bring the list up to date.
int OnSpinner(KavMaster& master, HWND panel, unsigned message, WPARAM wParam) {
    if (LOWORD(wParam) != xtras_section::LinksSpinner) return 0;
    const auto take = [&](bool isDragged) {
        const int links = ReadWholeSpinner(panel, xtras_section::LinksSpinner);
        SetSelectedXtrasLinkCount(master, panel, links, isDragged);
    };
    SpinnerEdit edit = {.finish = [&] { take(false); }, .undoText = text::ChangeXtraLinks};
    if (HasRig(master)) {
        edit.save = [&] { SaveUndo(master, 0); };
        edit.change = [&] {
            take(true);
            // The changed chain must be posed again before the redraw, or the view would show the
            // links where they were.
            RunForwardKinematics(*master.records.record, true);
            RedrawNow();
        };
        edit.show = [&] {
            RunForwardKinematics(*master.records.record, true);
            // The link counts are now in the rig's record; the entries must be read from there
            // before the controls show them.
            RefillXtraList(master);
            UpdateXtraControls(master);
            RedrawNow();
        };
    }
    EditBySpinner(message, wParam, edit);
    return 1;
}

// The same for all, or nothing.
template <class Value, class Read>
bool GetCommonValue(const std::vector<int>& entries, Read read, Value& value) {
    // With no entries the value stays untouched, and with differing ones it holds that of the
    // first, so callers must look at the result before they use it.
    if (entries.empty()) return false;
    value = read(entries[0]);
    return std::ranges::all_of(entries, [&](int entry) { return read(entry) == value; });
}

void InitXtrasPanel(HWND window) {
    // Static, so the images are loaded once and serve every later opening of the panel.
    static const HIMAGELIST images = LoadButtonImages(16, 15, 10, strip::Xtras, strip::XtrasMask);
    const XtraList& list = GetXtraList();
    SetUpSpinner(window, xtras_section::LinksSpinner, xtras_section::LinksEdit, 1, kMaxLinks, 0.1f,
                 SPINNER_POSITIVE_INT);
    FillPageToolbar(GetDlgItem(window, xtras_section::Toolbar), images, BUTTONS, {16, 15, 28, 23});
    for (int button : {xtras_section::SelectNodes, xtras_section::Symmetric})
        HighlightToolbarButton(window, xtras_section::Toolbar, button,
                               GetColorManager()->Colour(COLOUR_HIGHLIGHT_3));
    ShowCheck(window, xtras_section::TurnWithParent, list.resetOrientation);
    // Lets the field report the Return key, on which XtrasPanelCommand relies to tell a finished
    // name from one still being typed.
    if (const HeldControl<ICustEdit> name{window, xtras_section::NameField}) name->ReportReturn(true);
    const int show = IsOnCreationPage() ? SW_HIDE : SW_SHOW;
    for (int control : {xtras_section::ParentField, xtras_section::Pick})
        ShowWindow(GetDlgItem(window, control), show);
    // The template has no nodes to hang from, so the parent field and the pick button are hidden
    // there and the button is not even made.
    if (IsOnCreationPage()) return;
    const HeldControl<ICustToolbar> picks(window, xtras_section::Pick);
    picks->SetImageList(FollowImages());
    picks->AddButton(BUTTON_CHECK, xtras_section::Pick, 0, 0, 1, 1, 12, 12, 18, 17);
    HighlightToolbarButton(window, xtras_section::Pick, xtras_section::Pick,
                           GetColorManager()->Colour(COLOUR_HIGHLIGHT));
}

void XtrasPanelCommand(KavMaster& rig, HWND window, WPARAM wParam, LPARAM) {
    XtraList& list = GetXtraList();
    switch (LOWORD(wParam)) {
        case xtras_section::List: {
            const int event = HIWORD(wParam);
            // Loss of focus counts too, so that the entries agree with the box when the user goes
            // on to another control.
            if (event == LBN_SELCHANGE || event == LBN_SELCANCEL || event == LBN_KILLFOCUS)
                TakeSelection(rig, false);
            if (event == LBN_DBLCLK) TakeSelection(rig, true);
            return;
        }
        case xtras_section::NameField: {
            const HeldControl<ICustEdit> name(window, xtras_section::NameField);
            // Each typed letter reports a change; the rename waits for Return, or every letter
            // would make an undo step of its own.
            const bool isTyped = HIWORD(wParam) == EDIT_CHANGED && name->ReturnPressed();
            if (isTyped) RenameCurrentXtra(rig, window);
            return;
        }
        case xtras_section::CreateXtra:
            return InOneStep(rig, text::CreateXtras, [&] { CreateXtraFromPanel(rig); });
        case xtras_section::DeleteXtras:
            return InOneStep(rig, text::DeleteXtrasUndo, [&] { DeleteSelectedXtras(rig); });
        case xtras_section::Opposites:
            return InOneStep(rig, text::CreateXtras, [&] { CreateOppositesFromPanel(rig); });
        case xtras_section::SelectNodes:
            list.selectNodes = IsToolbarChecked(window, xtras_section::Toolbar, xtras_section::SelectNodes);
            return;
        case xtras_section::Symmetric:
            list.symmetric = IsToolbarChecked(window, xtras_section::Toolbar, xtras_section::Symmetric);
            return;
        case xtras_section::TurnWithParent:
            list.resetOrientation = IsDlgButtonChecked(window, xtras_section::TurnWithParent) != 0;
            return;
        case xtras_section::Pick: return SwitchAttachMode(rig);
        default: return;
    }
}

// Derives the state of the controls from the selected entries. It also sets the current entry,
// which exists just when exactly one is selected; renaming and the parent of a new Xtra depend on
// it.
void UpdateXtraControls(KavMaster& rig) {
    const HWND panel = GetXtrasPanel();
    if (!panel) return;
    XtraList& list = GetXtraList();
    const std::vector<int> selected = GetSelectedEntries();
    list.current = selected.size() == 1 ? selected[0] : -1;
    EnableToolbarButton(panel, xtras_section::Toolbar, xtras_section::DeleteXtras, !selected.empty());
    EnableControl(panel, xtras_section::LinksSpinner, !selected.empty());
    int links = 0;
    // Chains of 3 and 3 links show 3; chains of 3 and 5 show no value.
    if (GetCommonValue(
            selected, [&](int i) { return list.xtras[i].linkCount; }, links))
        ShowSpinner(panel, xtras_section::LinksSpinner, links);
    else
        ShowNoValue(panel, xtras_section::LinksSpinner);
    EnableControl(panel, xtras_section::NameField, selected.size() == 1);
    ShowText(panel, xtras_section::NameField,
             selected.size() == 1 ? list.xtras[selected[0]].name.c_str() : "");
    // What follows needs the rig's nodes. On the creation page the create buttons therefore stay
    // as EnableXtrasPanel left them.
    if (IsOnCreationPage() || !rig.records.record) return;

    INode* parent = nullptr;
    const auto parentOf = [&](int i) {
        const XtraRecord* xtra = GetXtra(*rig.records.record, i);
        return xtra ? GetXtraParent(rig, *xtra) : nullptr;
    };
    // A common parent of null is no parent to show: the field stays empty then, as it does for
    // differing parents.
    const bool isShared = GetCommonValue(selected, parentOf, parent) && parent;
    EnableToolbarButton(panel, xtras_section::Pick, xtras_section::Pick, !selected.empty());
    ShowText(panel, xtras_section::ParentField, isShared ? parent->Name() : "");
    UpdateXtraCreateButtons(rig);
}

void UpdateXtraCreateButtons(KavMaster& rig) {
    const auto& entries = GetXtraList().xtras;
    // Counts the selected entries without a partner, as those are the ones that can still get an
    // opposite.
    const auto unpaired = std::ranges::count_if(
        entries, [](const XtraListRecord& entry) { return entry.selected && !entry.side; });
    EnableToolbarButton(GetXtrasPanel(), xtras_section::Toolbar, xtras_section::CreateXtra,
                        std::ssize(entries) < kMaxXtras);
    EnableToolbarButton(GetXtrasPanel(), xtras_section::Toolbar, xtras_section::Opposites,
                        unpaired > 0 && std::ssize(entries) + unpaired < kMaxXtras);
}

// Selects the chosen Xtras' nodes and deselects all else, if there is anything to choose. A rig
// still in creation is left alone.
void SelectXtraNodesInScene(KavMaster& rig) {
    if (!rig.records.record || IsOnCreationPage() || rig.life.beingCreated) return;
    Interface* host = GetCOREInterface();
    INodeTab chosen, others;
    const auto isChosen = [&](INode* node) {
        for (int i = 0; i < chosen.Count(); ++i)
            if (chosen[i] == node) return true;
        return false;
    };
    for (int index : GetSelectedEntries()) {
        const int id = XtraIndexToId(index);
        const XtraListRecord& entry = GetXtraList().xtras[index];
        for (int link = 0; link < GetPartLinkCount(rig, id); ++link) {
            INode* node = rig.GetNode(id, link);
            const INode* partner =
                entry.side ? rig.GetNode(XtraIndexToId(entry.oppositeIndex), link) : nullptr;
            // Normally all links of a selected Xtra are wanted. While matching links are selected,
            // a link is wanted if it or the same link of its partner is selected: with link 2
            // selected on the left, link 2 on the right joins it and link 3 does not.
            const bool isWanted =
                !selectsMatchingLinks || (node && node->Selected()) || (partner && partner->Selected());
            if (node && isWanted) chosen.Append(1, &node);
        }
    }
    // With nothing to select, the scene keeps its selection rather than losing it.
    if (chosen.Count() == 0) return;
    for (int i = 0; i < host->SelectedCount(); ++i) {
        INode* node = host->SelectedNode(i);
        if (!isChosen(node)) others.Append(1, &node);
    }
    // Raised around both calls, because each changes the scene's selection and
    // SyncXtraListFromScene would otherwise read the half-done state back into the list.
    selectsNodes = true;
    // In this order something of the rig is selected all the time, and the panel stays.
    host->SelectNodes(chosen, true, others.Count() == 0);
    if (others.Count() > 0) host->SelectNodes(others, false);
    selectsNodes = false;
}

void CreateXtraFromPanel(KavMaster& rig) {
    const XtraList& list = GetXtraList();
    if (!rig.records.record) {
        AddTemplateEntry();
        return FillXtraListBox(rig);
    }
    // The new Xtra becomes a sibling of the current one, on the same part and link. Without a
    // single selected entry it hangs from link 0 of the horizontal part.
    const bool hasCurrent = list.current >= 0 && list.current < std::ssize(list.xtras);
    const int parentPart = hasCurrent ? list.xtras[list.current].parentPart : int(part::Horizontal);
    const int parentLink = hasCurrent ? list.xtras[list.current].parentLink : 0;
    if (AddXtraChain(rig, 1, parentPart, parentLink) && FollowsScene()) SelectXtraNodesInScene(rig);
}

void CreateOppositesFromPanel(KavMaster& rig) {
    // The lines are read once, before the rig changes. They are indexes, so sorting has to wait
    // until each of them has been used.
    const std::vector<int> lines = GetSelectedLines();
    if (!rig.records.record || lines.empty()) return;
    SaveUndo(rig, 0);
    for (int line : lines) AddOppositeXtra(rig, line);
    SortXtras(rig);
    FillXtraListBox(rig);
    if (FollowsScene()) SelectXtraNodesInScene(rig);
}

void DeleteSelectedXtras(KavMaster& rig) {
    const std::vector<int> lines = GetSelectedLines();
    if (lines.empty()) return;
    if (rig.records.record) {
        SaveUndo(rig, 0);
        // Backwards, so that the lower indexes still name the same Xtras after each removal. Undo
        // was saved once for all, hence the false.
        for (auto line = lines.rbegin(); line != lines.rend(); ++line) RemoveXtra(rig, *line, false);
        XtraList& list = GetXtraList();
        list.current = -1;
        SortXtras(rig);
        // Removal and sorting leave no certain place for the old selection, so the first entry
        // that remains becomes the selected and current one. An empty list keeps -1.
        if (!list.xtras.empty()) {
            SelectNone();
            list.xtras[list.current = 0].selected = true;
        }
        TellRigChanged(rig, RigChange::Structure);
    } else {
        DeleteTemplateEntries(lines);
    }
    FillXtraListBox(rig);
    if (rig.records.record && FollowsScene()) SelectXtraNodesInScene(rig);
    RedrawNow();
}

void RenameCurrentXtra(KavMaster& rig, HWND window) {
    XtraList& list = GetXtraList();
    if (list.current < 0 || list.current >= std::ssize(list.xtras)) return;
    char name[256] = "";
    // Reads at most 255 characters and the closing zero; a longer text is cut.
    GetWindowText(GetDlgItem(window, xtras_section::NameField), name, sizeof name);
    if (rig.records.record) {
        const RigEdit step(rig, text::Rename);
        // A rig's Xtra is named through the node of its first link; the template has no nodes, and
        // there the entry takes the name directly.
        rig.SetXtraName(rig.GetNode(XtraIndexToId(list.current), 0), name);
    } else {
        list.xtras[list.current].name = name;
    }
    FillXtraListBox(rig);
}

void AttachSelectedXtras(KavMaster& rig, INode* node) {
    const std::vector<int> lines = GetSelectedLines();
    if (!rig.records.record || lines.empty()) return;
    SaveUndo(rig, 0);
    // The refresh is put off for each single chain; sorting, redrawing and refilling the box
    // follow once for all. Sorting earlier would make the remaining lines point to other Xtras.
    for (int line : lines) AttachXtraToNode(rig, line, node, GetXtraList().resetOrientation, false);
    SortXtras(rig);
    RedrawNow();
    FillXtraListBox(rig);
}

}  // namespace

// Brings the section into its first state, then fills the box, which also sets the controls that
// depend on the selection. On the creation page the two selection options appear off and disabled,
// but their stored values stay for the next rig page.
void EnableXtrasPanel(KavMaster& rig, HWND window) {
    if (!window) return;
    const XtraList& list = GetXtraList();
    const bool hasOptions = !IsOnCreationPage();
    EnableToolbarButton(window, xtras_section::Toolbar, xtras_section::CreateXtra, true);
    // Off until UpdateXtraCreateButtons finds a selected Xtra without a partner, which happens
    // with a rig only.
    EnableToolbarButton(window, xtras_section::Toolbar, xtras_section::Opposites, false);
    const auto showOption = [&](int button, bool isOn) {
        EnableToolbarButton(window, xtras_section::Toolbar, button, hasOptions);
        ShowToolbarCheck(window, xtras_section::Toolbar, button, hasOptions && isOn);
    };
    showOption(xtras_section::SelectNodes, list.selectNodes);
    showOption(xtras_section::Symmetric, list.symmetric);
    if (hasOptions) {
        EnableControl(window, xtras_section::TurnWithParent, true);
        ShowCheck(window, xtras_section::TurnWithParent, list.resetOrientation);
    }
    FillXtraListBox(rig);
}

// Writes the entries and their selection into the box and then updates the controls. It does
// nothing for a rig whose Xtras are not the listed ones, so callers need not check. The box's
// former content and selection are lost, so TakeSelection must have read them before.
void FillXtraListBox(KavMaster& rig) {
    const HWND panel = GetXtrasPanel();
    if (!panel || !IsXtraListOf(rig)) return;
    constexpr int EXTENT = 1024;
    const HWND box = GetDlgItem(panel, xtras_section::List);
    const auto& entries = GetXtraList().xtras;
    SendMessage(box, LB_RESETCONTENT, 0, 0);
    for (int i = 0; i < std::ssize(entries); ++i) {
        // Two spaces for each level below the first: level 1 has none, level 3 has four. The
        // maximum keeps a level of 0 from giving a negative length.
        const std::string line =
            std::string(2 * std::max(entries[i].treeLevel - 1, 0), ' ') + entries[i].name;
        SendMessage(box, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
        // A selection set by message sends no notification, so this does not lead back into
        // TakeSelection.
        SendMessage(box, LB_SETSEL, entries[i].selected, i);
    }
    SendMessage(box, LB_SETHORIZONTALEXTENT, EXTENT, 0);
    UpdateXtraControls(rig);
}

// Takes the scene's selection into the list and, with the symmetric option, extends it to
// partners. It returns at once when the panel itself is selecting nodes.
void SyncXtraListFromScene(KavMaster& rig) {
    struct SelectedLink {
        int xtra, link;
    };
    if (selectsNodes) return;
    RefillXtraList(rig);  // undo selects nodes before the page shows which Xtras there are
    XtraList& list = GetXtraList();
    const std::vector<int> before = GetSelectedEntries();
    std::vector<SelectedLink> links;
    SelectNone();
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        INode* node = host->SelectedNode(i);
        if (!GetNodePartLink(rig, node, part, link) || rig.GetNode(part, link) != node) return;
        const int index = XtraIdToIndex(part);
        // Nodes of other body parts may be selected along with the Xtras; they have no entry and
        // are passed over.
        if (!IsXtraId(part) || index >= std::ssize(list.xtras)) continue;
        list.xtras[index].selected = true;
        links.push_back({index, link});
    }
    const std::vector<int> selected = GetSelectedEntries();
    list.current = selected.size() == 1 ? selected[0] : -1;
    // The same Xtras as before, perhaps by other links: the box is already right, and partners are
    // not selected again.
    if (selected == before) return;
    FillXtraListBox(rig);
    if (!list.symmetric || !GetXtrasPanel()) return;
    // The box must be filled by now, since TakeSelection reads it. Partners that are already
    // selected are passed over, and so are those too short to have the link: link 2 needs a
    // partner of at least 3 links.
    for (const SelectedLink& chosen : links) {
        const XtraListRecord& entry = list.xtras[chosen.xtra];
        const int partner = entry.side ? entry.oppositeIndex : -1;
        if (partner < 0 || partner >= std::ssize(list.xtras) || list.xtras[partner].selected ||
            chosen.link >= list.xtras[partner].linkCount)
            continue;
        // Without this flag the partner's whole chain would be selected, although the user picked
        // single links. One pass covers all matching links of a partner, so its further links find
        // it selected and do nothing.
        selectsMatchingLinks = true;
        SendMessage(GetDlgItem(GetXtrasPanel(), xtras_section::List), LB_SETSEL, 1, partner);
        // Called by hand, because the message above sends no notification. It reads all lines of
        // the box, so those selected earlier remain.
        TakeSelection(rig, false);
        selectsMatchingLinks = false;
    }
}

LRESULT XtrasPanelDlgProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Handled before the search for a master, since the controls can be set up without one.
    if (message == WM_INITDIALOG) {
        SetDlgFont(panel);
        InitXtrasPanel(panel);
        return 1;
    }
    KavMaster* master =
        GetMasterForSection(GetParent(panel), GetStructurePanelOffset(panel), message, wParam, lParam);
    if (!master) return 0;
    switch (message) {
        case WM_COMMAND: XtrasPanelCommand(*master, panel, wParam, lParam); return 1;
        // Returns 0 for whatever is not a spinner's message, which leaves it to the dialog's
        // default handling.
        default: return IsSpinnerMessage(message) && OnSpinner(*master, panel, message, wParam);
    }
}

// ---- The pick mode.

void ExAttachCMode::ShowButton(bool checked) const {
    ShowToolbarCheck(GetXtrasPanel(), xtras_section::Pick, xtras_section::Pick, checked);
}

int ExAttachCMode::Prompt() const {
    return text::ClickXtraParent;
}

bool ExAttachCMode::Filter(INode* node) {
    // A node is accepted only if every selected Xtra can hang from it; one that cannot rules it
    // out for all. With nothing selected the condition holds for any node, but AttachSelectedXtras
    // then finds no lines and changes nothing.
    return node && Master() && std::ranges::all_of(GetSelectedEntries(), [&](int index) {
               return CanAttachXtraToNode(*Master(), XtraIndexToId(index), node);
           });
}

bool ExAttachCMode::Choose(KavMaster& master, INode* node) {
    // Must outlive the attachment, so that all selected chains move in one undo step.
    const RigEdit step(master, text::AttachXtras);
    AttachSelectedXtras(master, node);
    return true;
}

}  // namespace kavel
