// Both pages show structureParams, which is the rig's structure as soon as there is a rig. A change goes the
// way of scripts.
#include "kavel/figure/structure_pages.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/figure/creation_manager.h"
#include "kavel/figure/resources.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtras_panel.h"
#include "kavel/mixer/resources.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/page_sections.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace structure_page;

void LayoutStructureSections(KavMaster& rig);
int OnStructureCommand(KavMaster& rig, HWND window, WPARAM wParam, LPARAM lParam);
int OnStructureSpinner(KavMaster& rig, HWND window, unsigned message, WPARAM wParam, LPARAM lParam);

LRESULT TwistLinksPanelProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);

// One row ties a spinner to its limits, its field in structureParams, its undo text and the call
// that changes the rig. Set-up, display, enabling and input all loop over the rows, so a new count
// mostly needs a new row.
struct CountSpinner {
    int spinner, edit, least, most;
    int StructureParams::*count;
    int undo;
    void (*apply)(KavMaster& master, int count);
};
// Makes a plain function for each part, so that the table can hold a simple pointer and stay
// constexpr.
template <int Part>
void SetLinks(KavMaster& master, int count) {
    master.SetNumLinks(Part, count);
}
// Limbs, digits and twists are named by their left part only. The rows with controls from
// twist_links_section have their spinners in the twist links panel and the others on the page
// itself, which is why lookups go through HolderOf.
constexpr CountSpinner COUNTS[] = {
    {SpineSpinner, SpineEdit, 1, 10, &StructureParams::spineLinks, text::ChangeSpine, SetLinks<part::Spine>},
    {NeckSpinner, NeckEdit, 1, 25, &StructureParams::neckLinks, text::ChangeNeck, SetLinks<part::Neck>},
    {TailSpinner, TailEdit, 0, 25, &StructureParams::tailLinks, text::ChangeTail, SetLinks<part::Tail>},
    {PonytailASpinner, PonytailAEdit, 0, 25, &StructureParams::pony1Links, text::ChangePonytailA,
     SetLinks<part::Pony1>},
    {PonytailBSpinner, PonytailBEdit, 0, 25, &StructureParams::pony2Links, text::ChangePonytailB,
     SetLinks<part::Pony2>},
    {LegsSpinner, LegsEdit, 3, 4, &StructureParams::legLinks, text::ChangeLegs, SetLinks<part::LeftLeg>},
    {FingersSpinner, FingersEdit, 0, 5, &StructureParams::fingers, text::ChangeFingers,
     [](KavMaster& master, int n) { master.SetNumFingers(n); }},
    {FingerLinksSpinner, FingerLinksEdit, 1, 4, &StructureParams::fingerLinks, text::ChangeFingerLinks,
     SetLinks<part::LeftFingers>},
    {ToesSpinner, ToesEdit, 1, 5, &StructureParams::toes, text::ChangeToes,
     [](KavMaster& master, int n) { master.SetNumToes(n); }},
    {ToeLinksSpinner, ToeLinksEdit, 1, 3, &StructureParams::toeLinks, text::ChangeToeLinks,
     SetLinks<part::LeftToes>},
    {twist_links_section::ForearmSpinner, twist_links_section::ForearmEdit, 0, 10,
     &StructureParams::forearmTwistLinks, text::ChangeForearmTwistLinks, SetLinks<part::LeftForearmTwist>},
    {twist_links_section::UpperArmSpinner, twist_links_section::UpperArmEdit, 0, 10,
     &StructureParams::upperarmTwistLinks, text::ChangeUpperArmTwistLinks, SetLinks<part::LeftUpperArmTwist>},
    {twist_links_section::ThighSpinner, twist_links_section::ThighEdit, 0, 10,
     &StructureParams::thighTwistLinks, text::ChangeThighTwistLinks, SetLinks<part::LeftThighTwist>},
    {twist_links_section::CalfSpinner, twist_links_section::CalfEdit, 0, 10, &StructureParams::calfTwistLinks,
     text::ChangeCalfTwistLinks, SetLinks<part::LeftCalfTwist>},
    {twist_links_section::HorseLinkSpinner, twist_links_section::HorseLinkEdit, 0, 10,
     &StructureParams::horseTwistLinks, text::ChangeHorseLinkTwistLinks, SetLinks<part::LeftHorseTwist>}};

// The same idea for check boxes. The call gets the int that SetSwitch also writes into the field:
// 2 for on and 0 for off.
struct Switch {
    int check;
    int StructureParams::*value;
    int undo;
    void (*apply)(KavMaster& master, int on);
};
constexpr Switch SWITCHES[] = {
    {Arms, &StructureParams::arms, text::ChangeArms, [](KavMaster& master, int on) { master.SetArms(on); }},
    {TrianglePelvis, &StructureParams::trianglePelvis, text::ChangePelvis,
     [](KavMaster& master, int on) { master.SetTrianglePelvis(on); }},
    {TriangleNeck, &StructureParams::triangleNeck, text::ChangeClaviclesAtNeck,
     [](KavMaster& master, int on) { master.SetTriangleNeck(on); }},
    {ForeFeet, &StructureParams::foreFeet, text::ChangeForeFeet,
     [](KavMaster& master, int on) { master.SetForeFeet(on); }},
    {Knuckles, &StructureParams::knuckles, text::ChangeKnuckles,
     [](KavMaster& master, int on) { master.SetKnuckles(on); }},
    {ShortThumb, &StructureParams::shortThumb, text::ChangeThumbs,
     [](KavMaster& master, int on) { master.SetShortThumb(on); }},
    {twist_links_section::TwistLinks, &StructureParams::twistLinks, text::TwistLinks,
     [](KavMaster& master, int on) { master.SetTwists(on != 0); }}};

// Made on the first call and shared by both pages. The order of the entries is relied on:
// GetTwistLinksPanel asks for body 0 and GetXtrasPanel for body 1.
PageSections& Sections() {
    static PageSections sections({{text::TwistLinksSection, twist_links_section::Dialog, TwistLinksPanelProc},
                                  {text::XtrasSection, xtras_section::Dialog, XtrasPanelDlgProc}},
                                 &LayoutStructureSections);
    return sections;
}

// The part of the page that has a control.
HWND HolderOf(HWND page, int control) {
    // A control that the page doesn't have is looked for in the twist links panel. Called with
    // that panel as the page, it finds the panel's own controls directly.
    return GetDlgItem(page, control) ? page : GetTwistLinksPanel();
}

// Of a rig in figure mode, or of the one that is being drawn up.
bool HasRigToShape(const KavMaster& master) {
    // Decides whether an input changes a rig or only structureParams. While the creation page is
    // open, a record is not enough: the creation manager must be attached as well. Where this
    // returns true, the record is not null.
    if (!master.records.record) return false;
    return !GetMotionPanel().pages[PageCreationStructure].window || GetCreationManager().attached;
}

// The creation page comes first if both windows should exist.
HWND OpenStructurePage() {
    const MotionPanel& panel = GetMotionPanel();
    const HWND creation = panel.pages[PageCreationStructure].window;
    return creation ? creation : panel.pages[PageFigureStructure].window;
}

// With a record, the rig's values replace structureParams before the page is filled, so the page
// shows what the rig made of an input. Without one, the page shows what the user has set so far.
void ShowRig(KavMaster& master) {
    if (master.records.record) LoadStructureParamsFromRig(master);
    const HWND page = OpenStructurePage();
    if (!page) return;
    SetStructureControlsFromParams(master, page);
}

void Enable(HWND page, const CountSpinner& count, bool on) {
    EnableControl(HolderOf(page, count.spinner), count.spinner, on);
}

// Goes by structureParams and not by the rig, so the parameters have to be up to date before the
// call.
void EnableStructureControls(KavMaster& rig, HWND window) {
    const StructureParams& shown = structureParams;
    const bool hasArms = shown.arms != 0, hasTwists = shown.twistLinks != 0;
    EnableXtrasPanel(rig, GetXtrasPanel());
    EnableControl(window, TriangleNeck, hasArms);
    // Knuckles and fore feet exclude each other: while one is on, the other cannot be switched on.
    // The short thumb in turn needs knuckles.
    EnableControl(window, Knuckles, hasArms && !shown.foreFeet);
    EnableControl(window, ForeFeet, hasArms && !shown.knuckles);
    EnableControl(window, ShortThumb, hasArms && shown.knuckles);
    for (const CountSpinner& count : COUNTS) {
        // True if the row's field is one of those given. Rows are thus recognised by the value
        // they hold and not by their place in the table.
        const auto is = [&count](auto... fields) { return ((count.count == fields) || ...); };
        if (is(&StructureParams::fingers, &StructureParams::fingerLinks)) Enable(window, count, hasArms);
        if (is(&StructureParams::forearmTwistLinks, &StructureParams::upperarmTwistLinks))
            Enable(window, count, hasTwists && hasArms);
        if (is(&StructureParams::thighTwistLinks, &StructureParams::calfTwistLinks))
            Enable(window, count, hasTwists);
        // The horse link is the fourth link of a leg, so with three links its twists have nothing
        // to sit on.
        if (is(&StructureParams::horseTwistLinks)) Enable(window, count, hasTwists && shown.legLinks == 4);
    }
}

// The parameter is written in both cases. With a rig the change goes on to it; without one it
// waits in structureParams for the next figure.
void SetSwitch(KavMaster& master, const Switch& choice, bool on) {
    structureParams.*choice.value = on ? 2 : 0;
    if (HasRigToShape(master)) {
        // The step lives to the end of this block, so the change to the rig has to be made inside
        // it.
        const RigEdit step(master, choice.undo);
        choice.apply(master, on ? 2 : 0);
    } else if (choice.check == Knuckles) {
        structureParams.shortThumb = on;
        if (!on) return;
        structureParams.fingers = 5;
        structureParams.fingerLinks = 4;
    }
}

void SetProp(KavMaster& master, int check, bool on) {
    // The ids of the three check boxes run downwards, so the difference is the index: Prop1 gives
    // 0 and Prop3, two below it, gives 2.
    structureParams.props[Prop1 - check] = on;
    if (!HasRigToShape(master)) return;
    if (check == Prop1) master.SetProp1Exists(on);
    if (check == Prop2) master.SetProp2Exists(on);
    if (check == Prop3) master.SetProp3Exists(on);
}

// Accelerators are switched as the list gains and loses the focus, so that keys typed there are
// not taken as shortcuts. The chosen index is itself the body type, so the order in which OpenPage
// fills the list must match the body types.
void OnBodyTypes(KavMaster& master, HWND page, int notification) {
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
    if (notification == CBN_SELCHANGE)
        master.SetBodyType(int(SendMessage(GetDlgItem(page, BodyTypes), CB_GETCURSEL, 0, 0)));
}

// Gives 0 for a spinner that has no undo text here.
int UndoTextOf(int spinner) {
    if (spinner == HeightSpinner) return text::ChangeHeight;
    if (spinner == AnkleSpinner) return text::ChangeAnkles;
    for (const CountSpinner& count : COUNTS)
        if (count.spinner == spinner) return count.undo;
    return 0;
}

// Stores the spinner's value in structureParams and, if there is a rig to shape, passes it on.
// OnStructureSpinner calls it during the edit with a rig and at its end without one.
void TakeValue(KavMaster& master, HWND page, int spinner) {
    const bool hasRig = HasRigToShape(master);
    const float value = ReadSpinner(page, spinner);
    if (spinner == HeightSpinner) {
        structureParams.height = value;
        if (hasRig) master.SetHeight(value, 1);
        // While a figure is being drawn up, a new height also sets up its props afresh. Later
        // height changes leave the props as they are.
        if (hasRig && master.life.beingCreated) InitPropRecords(*master.records.record);
    }
    if (spinner == AnkleSpinner) {
        structureParams.ankleAttach = value;
        if (hasRig) master.SetAnkleAttach(value);
    }
    // Height and ankle match no row, so the loop does nothing for them. The spinners here are
    // integer ones, so the cast loses nothing.
    for (const CountSpinner& count : COUNTS) {
        if (count.spinner != spinner) continue;
        structureParams.*count.count = int(value);
        if (hasRig) count.apply(master, int(value));
    }
    // Each change during creation alters the body, so gravity and references are worked out again
    // after it, whichever spinner it was.
    if (hasRig && master.life.beingCreated) InitGravityAndReferences(*master.records.record);
}

// Runs once for the page and once for the twist links panel. Each goes through all rows though it
// has only some of the controls.
void LinkCountSpinners(HWND window) {
    for (const CountSpinner& count : COUNTS)
        SetUpSpinner(window, count.spinner, count.edit, count.least, count.most, 0.1f, SPINNER_POSITIVE_INT);
}

void OpenPage(HWND page) {
    constexpr int BODY_TYPES[] = {text::BonesBody, text::SlimBody, text::BroadBody, text::BoxesBody};
    SetUpSpinner(page, HeightSpinner, HeightEdit, 0.001, 1e30, 0.1f, SPINNER_POSITIVE_LENGTH);
    SetUpSpinner(page, AnkleSpinner, AnkleEdit, 0, 1, 0.01f, SPINNER_POSITIVE_FLOAT);
    LinkCountSpinners(page);
    // Only a page that has the Load control gets the toolbar, so one function can open both pages.
    if (const HWND files = GetDlgItem(page, new_structure_page::Load)) {
        constexpr PageButton BUTTONS[] = {{new_structure_page::Load, BUTTON_PUSH, 4, text::LoadFile}};
        FillPageToolbar(files, LoadButtonImages(16, 15, 30, strip::General, strip::GeneralMask), BUTTONS);
    }
    // The position in this list is what CB_GETCURSEL returns and what bodyType selects, so entries
    // must keep their order.
    for (int text : BODY_TYPES)
        SendMessage(GetDlgItem(page, BodyTypes), CB_ADDSTRING, 0,
                    reinterpret_cast<LPARAM>(LoadResourceCStr(text).Data()));
}

void ShowCreationChoices(HWND page) {
    // The comparison adds 0 or 1 to the first id, so the two buttons of a pair need consecutive
    // ids. A source of 0 checks FromFigureFile and any other value checks the one after it.
    CheckRadioButton(page, new_structure_page::FromFigureFile, new_structure_page::AsSetHere,
                     new_structure_page::FromFigureFile + (structureParams.creationStructureSource != 0));
    CheckRadioButton(page, new_structure_page::DragPlaces, new_structure_page::DragSizes,
                     new_structure_page::DragPlaces + (structureParams.creationDragHeight != 0));
}

// The same for the page and its part.
LRESULT StructureMessage(KavMaster& master, HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_COMMAND: return OnStructureCommand(master, window, wParam, lParam);
        default:
            // Messages that are not from a spinner give 0, which tells the dialog that they were
            // not handled.
            return IsSpinnerMessage(message) && OnStructureSpinner(master, window, message, wParam, lParam);
    }
}

LRESULT TwistLinksPanelProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Setting up needs no rig, so it is done before a master is looked up.
    if (message == WM_INITDIALOG) {
        SetDlgFont(panel);
        LinkCountSpinners(panel);
        return 1;
    }
    KavMaster* master =
        GetMasterForSection(GetParent(panel), GetStructurePanelOffset(panel), message, wParam, lParam);
    return master ? StructureMessage(*master, panel, message, wParam, lParam) : 0;
}

// Serves both pages; kind says which of them is meant. Opening comes first, since it supplies the
// master that the later steps use.
LRESULT StructureProc(MotionPage kind, HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(kind, page);
        OpenPage(page);
        RECT area = {};
        GetClientRect(page, &area);
        // The sections are placed below the page's own area. They have to exist before ShowRig,
        // because HolderOf looks for the twist controls in them.
        Sections().Make(page, area.bottom);
        LayoutStructureSections(master);
        ShowRig(master);
        // ShowRig has filled either page by now. This adds the name, the Load button and the
        // creation choices, and returns at once if the creation page isn't open.
        RefreshStructureRollout(master);
        return 1;
    }
    // The sections are let go before the lookup below, which may find no master and return.
    if (message == WM_DESTROY) Sections().Forget(page);
    KavMaster* master = GetMasterForMessage(kind, page, message, wParam, lParam);
    if (!master) return 0;
    switch (message) {
        case EDIT_RETURN:
            // A new name is taken on Return and only if it isn't empty. The buffer holds 149
            // characters and the closing zero; longer text is cut off.
            if (LOWORD(wParam) == new_structure_page::NameField && master->records.record) {
                char name[150] = "";
                GetWindowText(GetDlgItem(page, new_structure_page::NameField), name, sizeof name);
                if (*name) master->SetRootName(name, true);
            }
            return 0;
        default: return StructureMessage(*master, page, message, wParam, lParam);
    }
}

void LayoutStructureSections(KavMaster& rig) {
    Sections().Layout();
}

int OnStructureCommand(KavMaster& rig, HWND window, WPARAM wParam, LPARAM) {
    const int id = LOWORD(wParam);
    // The check state is read for any control but has a meaning only for the switches and props
    // below.
    const bool on = IsDlgButtonChecked(window, id) != 0;
    // The list has notifications of its own, so it is dealt with before the edit test, and the
    // page is not filled again here.
    if (id == BodyTypes) return OnBodyTypes(rig, window, HIWORD(wParam)), 1;
    if (HIWORD(wParam) == EDIT_CHANGED) return 0;  // the page would show the old text again
    if (id == new_structure_page::Load) GetCreationManager().LoadFigureFromDialog();
    for (const Switch& choice : SWITCHES)
        if (choice.check == id) SetSwitch(rig, choice, on);
    // The range test relies on the three ids being neighbours, with Prop3 the lowest.
    if (id >= Prop3 && id <= Prop1) SetProp(rig, id, on);
    // The difference of the ids is the stored choice, 0 or 1, just as ShowCreationChoices reads
    // it.
    if (id == new_structure_page::FromFigureFile || id == new_structure_page::AsSetHere)
        structureParams.creationStructureSource = id - new_structure_page::FromFigureFile;
    if (id == new_structure_page::DragPlaces || id == new_structure_page::DragSizes)
        structureParams.creationDragHeight = id - new_structure_page::DragPlaces;
    // Filled again after each command, since one switch can change others or what may be switched.
    // With a rig, this also puts back a value that the rig did not take.
    ShowRig(rig);
    RedrawNow();
    return 1;
}

// With a rig the value is applied while the spinner moves, with the state saved for undo. Without
// one there is nothing to watch, so the value is taken once, when the edit finishes.
int OnStructureSpinner(KavMaster& rig, HWND window, unsigned message, WPARAM wParam, LPARAM) {
    const int spinner = LOWORD(wParam);
    // The lambdas refer to this function's parameters and locals, so they are good only until it
    // returns.
    const auto take = [&] { TakeValue(rig, window, spinner); };
    const auto show = [&] {
        ShowRig(rig);
        RedrawNow();
    };
    SpinnerEdit edit = {.undoText = UndoTextOf(spinner), .show = show};
    if (HasRigToShape(rig)) {
        edit.save = [&] { SaveUndo(rig, 0); };
        edit.change = take;
    } else {
        edit.finish = take;
    }
    EditBySpinner(message, wParam, edit);
    return 1;
}

}  // namespace

HWND GetTwistLinksPanel() {
    return Sections().Body(0);
}

HWND GetXtrasPanel() {
    return Sections().Body(1);
}

// Where a section sits on the page; TwistLinksPanelProc needs it to find the master.
int GetStructurePanelOffset(HWND panel) {
    return Sections().Offset(panel);
}

// Copies the rig's structure into structureParams, overwriting what was set there. Without a
// record the parameters stay untouched, so choices made before a figure exists are kept.
void LoadStructureParamsFromRig(KavMaster& rig) {
    if (!rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    StructureParams& shown = structureParams;
    const bool hasArms = rig.GetArms() != 0;
    shown.height = rig.GetHeight();
    shown.ankleAttach = rig.GetAnkleAttach();
    shown.bodyType = rig.display.bodyType;
    // Stores 1 for arms, where SetSwitch writes 2. Readers on these pages therefore test against 0
    // and don't compare with a certain value.
    shown.arms = hasArms;
    shown.trianglePelvis = record.trianglePelvis;
    shown.triangleNeck = record.triangleNeck;
    shown.foreFeet = record.foreFeet;
    shown.knuckles = record.knuckles;
    shown.shortThumb = record.shortThumb;
    shown.spineLinks = rig.GetNumLinks(part::Spine);
    shown.neckLinks = rig.GetNumLinks(part::Neck);
    shown.tailLinks = rig.GetNumLinks(part::Tail);
    shown.pony1Links = rig.GetNumLinks(part::Pony1);
    shown.pony2Links = rig.GetNumLinks(part::Pony2);
    shown.legLinks = rig.GetNumLinks(part::RightLeg);
    // Without arms the rig has no fingers to count. The numbers kept in the record are shown
    // instead, so switching the arms on again can bring back the same hand.
    shown.fingers = hasArms ? rig.GetNumFingers() : record.creationDigits[0];
    shown.fingerLinks = hasArms ? rig.GetNumLinks(part::LeftFingers) : record.creationDigits[LinksOfFingers];
    shown.toes = rig.GetNumToes();
    shown.toeLinks = rig.GetNumLinks(part::LeftToes);
    for (int prop = 0; prop < 3; ++prop) shown.props[prop] = record.propExists[prop] != 0;
    shown.twistLinks = record.twistsOn;
    // What isn't there comes back with its former count.
    int* const twists[] = {&shown.forearmTwistLinks, &shown.upperarmTwistLinks, &shown.thighTwistLinks,
                           &shown.calfTwistLinks, &shown.horseTwistLinks};
    for (int pair = 0; pair < 5; ++pair) {
        // Pairs 0 and 1 are on the arms, 2 and 3 on the legs, and 4 on the horse link. With twists
        // on, no arms and three leg links, pairs 2 and 3 are read from the rig and 0, 1 and 4 from
        // the record.
        const bool isThere = record.twistsOn && (pair >= 2 || hasArms) && (pair < 4 || shown.legLinks == 4);
        *twists[pair] =
            isThere ? rig.GetNumLinks(part::FirstTwist + 2 * pair) : record.creationTwistLinks[pair];
    }
    RefillXtraList(rig);
}

// Writes structureParams into the controls and changes no rig. Whoever wants the rig's present
// state shown calls LoadStructureParamsFromRig first.
void SetStructureControlsFromParams(KavMaster& rig, HWND window) {
    const StructureParams& shown = structureParams;
    for (const Switch& choice : SWITCHES)
        ShowCheck(HolderOf(window, choice.check), choice.check, shown.*choice.value != 0);
    // Runs against the ids as in SetProp: index 2 goes to Prop1 - 2, which is Prop3.
    for (int prop = 0; prop < 3; ++prop) ShowCheck(window, Prop1 - prop, shown.props[prop] != 0);
    for (const CountSpinner& count : COUNTS)
        ShowSpinner(HolderOf(window, count.spinner), count.spinner, shown.*count.count);
    FillXtraListBox(rig);
    ShowSpinner(window, HeightSpinner, shown.height);
    ShowSpinner(window, AnkleSpinner, shown.ankleAttach);
    SendMessage(GetDlgItem(window, BodyTypes), CB_SETCURSEL, shown.bodyType, 0);
    // Runs on the same parameters that were just shown, so values and enabling agree.
    EnableStructureControls(rig, window);
}

// Fills the creation page and returns if it isn't open or the rig is not the one in the panel.
// Without a record the name field is empty and disabled.
void RefreshStructureRollout(KavMaster& rig) {
    const HWND page = GetMotionPanel().pages[PageCreationStructure].window;
    if (!IsInPanel(rig) || !page) return;
    const char* name = rig.records.record ? rig.GetRootName() : nullptr;
    EnableControl(page, new_structure_page::NameField, rig.records.record != nullptr);
    ShowText(page, new_structure_page::NameField, name ? name : "");
    // Loading a figure file needs a figure to put it on, so the button follows the same test as
    // the other inputs.
    EnableToolbarButton(page, new_structure_page::Load, new_structure_page::Load, HasRigToShape(rig));
    ShowCreationChoices(page);
    LoadStructureParamsFromRig(rig);
    SetStructureControlsFromParams(rig, page);
}

// The lighter refresh for a page whose window the caller supplies; a null window is allowed and
// does nothing. Name, Load button and creation choices are left alone.
void UpdateStructureControlsIfOpen(KavMaster& rig, HWND window) {
    if (!IsInPanel(rig) || !window) return;
    LoadStructureParamsFromRig(rig);
    SetStructureControlsFromParams(rig, window);
}

LRESULT CreateStructureRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    return StructureProc(PageCreationStructure, page, message, wParam, lParam);
}

LRESULT FigureStructureRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    return StructureProc(PageFigureStructure, page, message, wParam, lParam);
}

}  // namespace kavel
