// The dialog of the shared motion flows: which there are, who shares them, and what figure they have.
#include <string>
#include <vector>

#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/motionflow/windows/flow_file_dialogs.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/typed_name.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr PageButton kModeButtons[] = {
    {shared_flows_dialog::EnterMode, BUTTON_PUSH, 0, text::AllIntoMotionFlowMode},
    {shared_flows_dialog::ExitMode, BUTTON_PUSH, 2, text::AllOutOfMotionFlowMode}};

// Rigs that share no flow, by their centre of mass.
class RigsWithoutSharedFlow : public SelectObjectsInTAVO {
  public:
    bool UseFilter() override { return true; }
    // Nodes that are no centre of mass yield no master and are left out. Result relies on this
    // when it stores the masters without testing them.
    bool Filter(INode* node) override {
        const KavMaster* master = GetComNodeMaster(node);
        return master && !master->sources.moflow->sharedFlow;
    }
    bool UseResult() override { return true; }
    void Result(INodeTab& nodes) override {
        for (INode* node : nodes) rigs.push_back(GetComNodeMaster(node));
    }
    bool ShowHiddenAndFrozen() override { return false; }

    // Filled by Result while the host's dialog runs, and read by ChooseRigs once that was
    // confirmed.
    std::vector<KavMaster*> rigs;
};

// Made anew for each message, so a value kept in a member would be lost by the next one. What must
// last is in the shared flows themselves and in the controls of the window, such as the selection
// of the rig list.
class SharedFlowDialog {
  public:
    explicit SharedFlowDialog(HWND window) : window(window), flows(GetSharedFlows()) {}

    void Initialise();
    void Command(int id, int notification);

  private:
    // Null while there is no flow to edit; callers must test it.
    GlobalMoFlow* Edited() const { return flows.GetEdited(); }
    std::vector<KavMaster*> SelectedRigs() const;
    void FillFlows();
    void FillRigs();
    void ShowButtons();
    void EndTyping() {
        EndTypedName();
        // A start of -1 takes the marking off the text.
        SendMessage(GetDlgItem(window, shared_flows_dialog::FlowBox), CB_SETEDITSEL, 0, MAKELPARAM(-1, 0));
    }

    void MakeFlow();
    void Rename();
    void ChooseRigs(GlobalMoFlow& flow);
    void CommandOnFlow(GlobalMoFlow& flow, int id);

    HWND window;
    SharedFlowList flows;
};

void SharedFlowDialog::Initialise() {
    // Static, since the dialog object itself doesn't outlive the message.
    static const HIMAGELIST images = LoadButtonImages(16, 15, 4, strip::SharedFlow, strip::SharedFlowMask);
    FillPageToolbar(GetDlgItem(window, shared_flows_dialog::ModeToolbar), images, kModeButtons);
    if (GlobalMoFlow* flow = Edited()) flow->CheckFigures(true);
    FillFlows();
    FillRigs();
}

// Adds the names in the order of the flows, so that a chosen row can be used as an index for
// flows.Get in Command.
void SharedFlowDialog::FillFlows() {
    const HWND box = GetDlgItem(window, shared_flows_dialog::FlowBox);
    SendMessage(box, CB_RESETCONTENT, 0, 0);
    for (int i = 0; i < flows.Count(); ++i)
        SendMessage(box, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(flows.Get(i)->GetName().c_str()));
    if (const int edited = flows.IndexOf(Edited()); edited >= 0) SendMessage(box, CB_SETCURSEL, edited, 0);
    EndTyping();
}

// Lists the rigs in the order of Participants(), by which SelectedRigs finds them again. A rig
// whose legs don't match gets a note after its name.
void SharedFlowDialog::FillRigs() {
    const HWND list = GetDlgItem(window, shared_flows_dialog::RigList);
    SendMessage(list, LB_RESETCONTENT, 0, 0);
    if (GlobalMoFlow* flow = Edited())
        for (KavMaster* master : flow->Participants())
            AddLine(list,
                    std::string(master->GetRootName()) +
                        (master->sources.legsMatchShared ? "" : LoadResourceCStr(text::OtherLegs).Data()));
    // Filling the list has dropped its selection, so buttons that need a selected rig must be
    // disabled again.
    ShowButtons();
}

// Compares the rows with the participants of the edited flow, so the list must be filled for that
// flow. LB_GETSEL gives a negative value for a row that isn't there, which counts as not selected.
std::vector<KavMaster*> SharedFlowDialog::SelectedRigs() const {
    std::vector<KavMaster*> selected;
    const std::vector<KavMaster*> rigs = Edited() ? Edited()->Participants() : std::vector<KavMaster*>();
    for (std::size_t i = 0; i < rigs.size(); ++i)
        if (SendMessage(GetDlgItem(window, shared_flows_dialog::RigList), LB_GETSEL, i, 0) > 0)
            selected.push_back(rigs[i]);
    return selected;
}

// Some buttons need a flow to exist, others an edited one, and two depend on the selected rigs.
// Called after the list is filled and when its selection changes.
void SharedFlowDialog::ShowButtons() {
    const bool hasFlows = flows.Count() > 0;
    const GlobalMoFlow* flow = Edited();
    const std::size_t selected = SelectedRigs().size();
    const auto enable = [this](int id, bool on) { EnableWindow(GetDlgItem(window, id), on); };
    for (int id :
         {shared_flows_dialog::DeleteFlow, shared_flows_dialog::AddRigs, shared_flows_dialog::ScaleLegs})
        enable(id, hasFlows);
    for (int id : {shared_flows_dialog::LoadFlow, shared_flows_dialog::SaveFlow}) enable(id, flow != nullptr);
    // Clips can be loaded only into a flow that has a figure.
    enable(shared_flows_dialog::LoadClips, flow && flow->HasFigure());
    enable(shared_flows_dialog::RemoveRigs, selected > 0);
    // Exactly one, since the flow takes over the figure of a single rig.
    enable(shared_flows_dialog::TakeFigure, selected == 1);
}

// Names the flow with the lowest free number: if 0, 1 and 3 are taken after the base name, it gets
// 2.
void SharedFlowDialog::MakeFlow() {
    const std::string base = LoadResourceCStr(text::SharedFlowName).Data();
    const auto isTaken = [this](const std::string& name) {
        for (int i = 0; i < flows.Count(); ++i)
            if (flows.Get(i)->GetName() == name) return true;
        return false;
    };
    int number = 0;
    while (isTaken(base + std::to_string(number))) ++number;
    // Creating, naming, inserting and choosing the flow lie between Begin and AcceptUndo, so they
    // are undone together.
    theHold.Begin();
    auto* flow = static_cast<GlobalMoFlow*>(ClassDescriptor(PluginClass::GlobalMoFlow)->Create());
    flow->SetName((base + std::to_string(number)).c_str());
    flows.Insert(*flow);
    flows.SetEdited(flow);
    AcceptUndo(text::NewSharedMotionFlow);
    // The new flow is now the edited one, so both its name and its rigs, none or some, are shown
    // anew.
    FillFlows();
    FillRigs();
}

// Called at each change of the typed text. Without an edited flow the text has no effect.
void SharedFlowDialog::Rename() {
    char name[260] = "";
    const HWND box = GetDlgItem(window, shared_flows_dialog::FlowBox);
    GetWindowText(box, name, sizeof name);
    if (GlobalMoFlow* flow = Edited()) TakeTypedName(box, text::Rename, [&] { flow->SetName(name); });
}

void SharedFlowDialog::ChooseRigs(GlobalMoFlow& flow) {
    RigsWithoutSharedFlow choice;
    // If the selection is cancelled, no rig is added.
    if (GetCOREInterface()->SelectByName(&choice)) flow.AddParticipants(choice.rigs);
}

// Cases that end in break may change the rigs or their notes and go on to FillRigs; those that
// return leave the list and its selection as they are.
void SharedFlowDialog::CommandOnFlow(GlobalMoFlow& flow, int id) {
    switch (id) {
        case shared_flows_dialog::DeleteFlow:
            flows.Remove(flow);
            // Another flow, or none, may be the edited one now, so the names are filled before the
            // rigs. The reference to the removed flow must not be used from here on.
            FillFlows();
            break;
        case shared_flows_dialog::LoadClips: LoadSharedClipsWithDialog(flow); break;
        case shared_flows_dialog::AddRigs: ChooseRigs(flow); break;
        case shared_flows_dialog::RemoveRigs: flow.RemoveParticipants(SelectedRigs()); break;
        case shared_flows_dialog::LoadFlow: LoadSharedFlowFileWithDialog(flow); break;
        case shared_flows_dialog::SaveFlow: SaveSharedFlowFileWithDialog(flow); return;
        case shared_flows_dialog::ScaleLegs: flow.ScaleParticipantLegs(); break;
        case shared_flows_dialog::TakeFigure:
            // Counted again at the time of the command, because rigs[0] needs one to be there.
            if (const auto rigs = SelectedRigs(); rigs.size() == 1) flow.UseParticipantFigure(*rigs[0]);
            break;
        case shared_flows_dialog::GiveFigure: flow.ApplyFigureToParticipants(); break;
        case shared_flows_dialog::EnterMode: flow.EnterMotionFlowModeAll(); return;
        case shared_flows_dialog::ExitMode: flow.ExitMotionFlowModeAll(); return;
        default: return;
    }
    FillRigs();
}

// Ids that need no flow are dealt with first, then all others but the box go to the edited flow,
// and what remains are notifications of the box itself.
void SharedFlowDialog::Command(int id, int notification) {
    if (id == IDOK || id == IDCANCEL) {
        // Both buttons just close the dialog with 1 or 0. Commands take effect at once, so Cancel
        // takes nothing back.
        EndDialog(window, id == IDOK);
    } else if (id == shared_flows_dialog::NewFlow) {
        MakeFlow();
    } else if (id == shared_flows_dialog::RigList) {
        if (notification == LBN_SELCHANGE) ShowButtons();
    } else if (id != shared_flows_dialog::FlowBox) {
        if (GlobalMoFlow* flow = Edited()) CommandOnFlow(*flow, id);
    } else if (notification == CBN_SELCHANGE) {
        // The rigs are listed after the edited flow is set, since they are those of that flow.
        flows.SetEdited(flows.Get(
            int(SendMessage(GetDlgItem(window, shared_flows_dialog::FlowBox), CB_GETCURSEL, 0, 0))));
        EndTyping();
        FillRigs();
    } else if (notification == CBN_EDITUPDATE) {
        Rename();
    } else if (notification == CBN_DROPDOWN) {
        // The names may have changed by typing, so the list is filled before it is shown.
        FillFlows();
    } else if (notification == CBN_CLOSEUP) {
        EndTyping();
    }
}

// Handles three messages; the comparison at the end tells the dialog manager that closing and
// commands are done with.
LRESULT SharedMoFlowDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM) {
    SharedFlowDialog dialog(window);
    if (message == WM_INITDIALOG) dialog.Initialise();
    if (message == WM_CLOSE) EndDialog(window, 0);
    if (message == WM_COMMAND) dialog.Command(LOWORD(wParam), HIWORD(wParam));
    return message == WM_CLOSE || message == WM_COMMAND;
}

}  // namespace

void ShowSharedMoFlowDialog() {
    EnsureTrackViewGlobalNodes();
    // Modal: returns when the dialog is closed, and its result is not used.
    DialogBoxParam(resourceLibrary, shared_flows_dialog::Dialog, GetCOREInterface()->MainWindow(),
                   SharedMoFlowDlgProc, 0);
}

}  // namespace kavel
