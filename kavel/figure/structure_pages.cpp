// Both pages show structureParams, which is the rig's structure as soon as there is a rig. A change goes the
// way of scripts.
#include "kavel/figure/structure_pages.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/figure/creation_manager.h"
#include "kavel/figure/page_controls.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtras_panel.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_sections.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

void LayoutStructureSections(KavMaster& rig);
int OnStructureCommand(KavMaster& rig, HWND window, WPARAM wParam, LPARAM lParam);
int OnStructureSpinner(KavMaster& rig, HWND window, unsigned message, WPARAM wParam, LPARAM lParam);

LRESULT TwistLinksPanelProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);

constexpr int LoadButton = 1443;  // and its toolbar: of the page for new rigs
enum Control : int {
    HeightEdit = 1010,
    AnkleEdit = 1016,
    HeightSpinner = 1017,
    AnkleSpinner = 1019,
    NameField = 1114,
    StructureSource = 1388,  // of a figure file; the next one: of the page
    DragMeaning = 1390,      // the place; the next one: the height
    BodyTypes = 1598,
};

struct CountSpinner {
    int spinner, edit, least, most;
    int StructureParams::*count;
    int undo;
    void (*apply)(KavMaster& master, int count);
};
template <int Part>
void SetLinks(KavMaster& master, int count) {
    master.SetNumLinks(Part, count);
}
constexpr CountSpinner COUNTS[] = {
    {1045, 1044, 1, 10, &StructureParams::spineLinks, 139, SetLinks<part::Spine>},
    {1043, 1042, 1, 25, &StructureParams::neckLinks, 140, SetLinks<part::Neck>},
    {1065, 1012, 0, 25, &StructureParams::tailLinks, 138, SetLinks<part::Tail>},
    {1066, 1013, 0, 25, &StructureParams::pony1Links, 310, SetLinks<part::Pony1>},
    {1067, 1014, 0, 25, &StructureParams::pony2Links, 311, SetLinks<part::Pony2>},
    {1071, 1070, 3, 4, &StructureParams::legLinks, 141, SetLinks<part::LeftLeg>},
    {1079, 1078, 0, 5, &StructureParams::fingers, 142,
     [](KavMaster& master, int n) { master.SetNumFingers(n); }},
    {1077, 1076, 1, 4, &StructureParams::fingerLinks, 313, SetLinks<part::LeftFingers>},
    {1073, 1072, 1, 5, &StructureParams::toes, 143, [](KavMaster& master, int n) { master.SetNumToes(n); }},
    {1075, 1074, 1, 3, &StructureParams::toeLinks, 314, SetLinks<part::LeftToes>},
    {1637, 1627, 0, 10, &StructureParams::forearmTwistLinks, 503, SetLinks<part::LeftForearmTwist>},
    {1636, 1626, 0, 10, &StructureParams::upperarmTwistLinks, 40507, SetLinks<part::LeftUpperArmTwist>},
    {1638, 1628, 0, 10, &StructureParams::thighTwistLinks, 40508, SetLinks<part::LeftThighTwist>},
    {1639, 1629, 0, 10, &StructureParams::calfTwistLinks, 40509, SetLinks<part::LeftCalfTwist>},
    {1640, 1630, 0, 10, &StructureParams::horseTwistLinks, 40510, SetLinks<part::LeftHorseTwist>}};

enum Check : int {
    Arms = 1021,
    Prop3 = 1022,
    Prop2 = 1023,
    Prop1 = 1024,
    TrianglePelvis = 1386,
    TwistLinks = 1393,
    TriangleNeck = 1673,
    ForeFeet = 1674,
    Knuckles = 1675,
    ShortThumb = 1677,
};
struct Switch {
    int check;
    int StructureParams::*value;
    int undo;
    void (*apply)(KavMaster& master, int on);
};
constexpr Switch SWITCHES[] = {
    {Arms, &StructureParams::arms, 144, [](KavMaster& master, int on) { master.SetArms(on); }},
    {TrianglePelvis, &StructureParams::trianglePelvis, 315,
     [](KavMaster& master, int on) { master.SetTrianglePelvis(on); }},
    {TriangleNeck, &StructureParams::triangleNeck, 653,
     [](KavMaster& master, int on) { master.SetTriangleNeck(on); }},
    {ForeFeet, &StructureParams::foreFeet, 657, [](KavMaster& master, int on) { master.SetForeFeet(on); }},
    {Knuckles, &StructureParams::knuckles, 660, [](KavMaster& master, int on) { master.SetKnuckles(on); }},
    {ShortThumb, &StructureParams::shortThumb, 661,
     [](KavMaster& master, int on) { master.SetShortThumb(on); }},
    {TwistLinks, &StructureParams::twistLinks, 40515,
     [](KavMaster& master, int on) { master.SetTwists(on != 0); }}};

PageSections& Sections() {
    static PageSections sections({{637, 650, TwistLinksPanelProc}, {638, 652, XtrasPanelDlgProc}},
                                 &LayoutStructureSections);
    return sections;
}

// The part of the page that has a control.
HWND HolderOf(HWND page, int control) {
    return GetDlgItem(page, control) ? page : GetTwistLinksPanel();
}

// Of a rig in figure mode, or of the one that is being drawn up.
bool HasRigToShape(const KavMaster& master) {
    if (!master.records.record) return false;
    return !GetMotionPanel().pages[PageCreationStructure].window || GetCreationManager().attached;
}

HWND OpenStructurePage() {
    const MotionPanel& panel = GetMotionPanel();
    const HWND creation = panel.pages[PageCreationStructure].window;
    return creation ? creation : panel.pages[PageFigureStructure].window;
}

void ShowRig(KavMaster& master) {
    if (master.records.record) LoadStructureParamsFromRig(master);
    const HWND page = OpenStructurePage();
    if (!page) return;
    SetStructureControlsFromParams(master, page);
    ApplyStructureEnableStates(master, page);
}

void Enable(HWND page, const CountSpinner& count, bool on) {
    EnableControl(HolderOf(page, count.spinner), count.spinner, on);
    EnableControl(HolderOf(page, count.edit), count.edit, on);
}

void SetSwitch(KavMaster& master, const Switch& choice, bool on) {
    structureParams.*choice.value = on ? 2 : 0;
    if (HasRigToShape(master)) {
        const RigEdit step(master, choice.undo);
        choice.apply(master, on ? 2 : 0);
    } else if (choice.check == Knuckles && on) {
        structureParams.fingers = 5;
        structureParams.fingerLinks = 4;
        structureParams.shortThumb = 1;
    }
}

void SetProp(KavMaster& master, int check, bool on) {
    structureParams.props[Prop1 - check] = on;
    if (!HasRigToShape(master)) return;
    if (check == Prop1) master.SetProp1Exists(on);
    if (check == Prop2) master.SetProp2Exists(on);
    if (check == Prop3) master.SetProp3Exists(on);
}

void OnBodyTypes(KavMaster& master, HWND page, int notification) {
    if (notification == CBN_SETFOCUS) DisableAccelerators();
    if (notification == CBN_KILLFOCUS) EnableAccelerators();
    if (notification == CBN_SELCHANGE)
        master.SetBodyType(int(SendMessage(GetDlgItem(page, BodyTypes), CB_GETCURSEL, 0, 0)));
}

int TakeValue(KavMaster& master, HWND page, int spinner) {
    constexpr int HEIGHT = 135, ANKLE = 137;
    const bool hasRig = HasRigToShape(master);
    const float value = ReadSpinner(page, spinner);
    if (spinner == HeightSpinner) {
        structureParams.height = value;
        if (hasRig) master.SetHeight(value, 1);
        return HEIGHT;
    }
    if (spinner == AnkleSpinner) {
        structureParams.ankleAttach = value;
        if (hasRig) master.SetAnkleAttach(value);
        return ANKLE;
    }
    for (const CountSpinner& count : COUNTS) {
        if (count.spinner != spinner) continue;
        structureParams.*count.count = int(value);
        if (hasRig) count.apply(master, int(value));
        return count.undo;
    }
    return 0;
}

void LinkCountSpinners(HWND window) {
    for (const CountSpinner& count : COUNTS)
        SetUpSpinner(window, count.spinner, count.edit, count.least, count.most, 0.1f, SPINNER_POSITIVE_INT);
}

void OpenPage(HWND page) {
    constexpr int BODY_TYPES[] = {40330, 40331, 40332, 40333};
    SetUpSpinner(page, HeightSpinner, HeightEdit, 0.001, 1e30, 0.1f, SPINNER_POSITIVE_LENGTH);
    SetUpSpinner(page, AnkleSpinner, AnkleEdit, 0, 1, 0.01f, SPINNER_POSITIVE_FLOAT);
    LinkCountSpinners(page);
    if (const HWND files = GetDlgItem(page, LoadButton)) {
        constexpr PageButton BUTTONS[] = {{LoadButton, BUTTON_PUSH, 4, 31}};
        FillPageToolbar(files, LoadButtonImages(16, 15, 30, 175, 177), BUTTONS);
    }
    for (int text : BODY_TYPES)
        SendMessage(GetDlgItem(page, BodyTypes), CB_ADDSTRING, 0,
                    reinterpret_cast<LPARAM>(LoadResourceCStr(text).Data()));
}

void ShowCreationChoices(HWND page) {
    CheckRadioButton(page, StructureSource, StructureSource + 1,
                     StructureSource + (structureParams.creationStructureSource != 0));
    CheckRadioButton(page, DragMeaning, DragMeaning + 1,
                     DragMeaning + (structureParams.creationDragHeight != 0));
}

// The same for the page and its part.
LRESULT StructureMessage(KavMaster& master, HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_COMMAND:
            return OnStructureCommand(master, window, wParam, lParam);
        case SPINNER_BUTTON_DOWN:
        case SPINNER_CHANGED:
        case SPINNER_BUTTON_UP:
            return OnStructureSpinner(master, window, message, wParam, lParam);
        default:
            return 0;
    }
}

LRESULT TwistLinksPanelProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetPageMaster(panel, lParam);
        SetDlgFont(panel);
        LinkCountSpinners(panel);
        return 1;
    }
    KavMaster* master = GetPageMaster(panel);
    if (!master || PassMouseToPanel(GetParent(panel), message, wParam, lParam, GetStructurePanelOffset(panel)))
        return 0;
    return StructureMessage(*master, panel, message, wParam, lParam);
}

LRESULT StructureProc(MotionPage kind, HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(kind, page, lParam);
        OpenPage(page);
        RECT area = {};
        GetClientRect(page, &area);
        Sections().Make(page, area.bottom, lParam);
        LayoutStructureSections(master);
        ShowRig(master);
        RefreshStructureRollout(master);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(kind, page, message, wParam, lParam);
    if (!master) return 0;
    switch (message) {
        case WM_DESTROY:
            Sections().Forget(page);
            return 0;
        case EDIT_RETURN:
            if (LOWORD(wParam) == NameField && master->records.record) {
                char name[150] = "";
                GetWindowText(GetDlgItem(page, NameField), name, sizeof name);
                if (*name) master->SetRootName(name, true);
            }
            return 0;
        default:
            return StructureMessage(*master, page, message, wParam, lParam);
    }
}

void LayoutStructureSections(KavMaster& rig) {
    Sections().Layout();
}

int OnStructureCommand(KavMaster& rig, HWND window, WPARAM wParam, LPARAM) {
    const int id = LOWORD(wParam);
    const bool on = IsDlgButtonChecked(window, id) != 0;
    if (id == BodyTypes) return OnBodyTypes(rig, window, HIWORD(wParam)), 1;
    if (id == NameField) return 0;
    if (id == LoadButton) GetCreationManager().LoadFigureFromDialog();
    for (const Switch& choice : SWITCHES)
        if (choice.check == id) SetSwitch(rig, choice, on);
    if (id >= Prop3 && id <= Prop1) SetProp(rig, id, on);
    if (id == StructureSource || id == StructureSource + 1)
        structureParams.creationStructureSource = id - StructureSource;
    if (id == DragMeaning || id == DragMeaning + 1) structureParams.creationDragHeight = id - DragMeaning;
    ShowRig(rig);
    RedrawNow();
    return 1;
}

int OnStructureSpinner(KavMaster& rig, HWND window, unsigned message, WPARAM wParam, LPARAM) {
    static bool isDragged = false;
    const int spinner = LOWORD(wParam);
    const bool hasRig = HasRigToShape(rig);
    if (hasRig && (message == SPINNER_BUTTON_DOWN || (message == SPINNER_CHANGED && !isDragged))) {
        theHold.Begin();
        SaveUndo(rig, 0);
    }
    if (message == SPINNER_BUTTON_DOWN) return isDragged = true;
    if (message == SPINNER_BUTTON_UP) isDragged = false;
    const bool isCancelled = message == SPINNER_BUTTON_UP && !HIWORD(wParam);
    const int undo = isCancelled ? 0 : TakeValue(rig, window, spinner);
    if (isDragged) return 1;
    if (hasRig) isCancelled ? theHold.Cancel() : AcceptUndo(undo);
    ShowRig(rig);
    RedrawNow();
    return 1;
}

}  // namespace

HWND GetTwistLinksPanel() {
    return Sections().Body(0);
}

HWND GetXtrasPanel() {
    return Sections().Body(1);
}

int GetStructurePanelOffset(HWND panel) {
    return Sections().Offset(panel);
}

void BindStructureSections(KavMaster* master) {
    Sections().Bind(master);
}

void LoadStructureParamsFromRig(KavMaster& rig) {
    if (!rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    StructureParams& shown = structureParams;
    const bool hasArms = rig.GetArms() != 0;
    shown.height = rig.GetHeight();
    shown.ankleAttach = rig.GetAnkleAttach();
    shown.bodyType = rig.display.bodyType;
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
    shown.fingers = hasArms ? rig.GetNumFingers() : record.creationDigits[0];
    shown.fingerLinks = hasArms ? rig.GetNumLinks(part::LeftFingers) : record.creationDigits[2];
    shown.toes = rig.GetNumToes();
    shown.toeLinks = rig.GetNumLinks(part::LeftToes);
    for (int prop = 0; prop < 3; ++prop) shown.props[prop] = record.propExists[prop] != 0;
    shown.twistLinks = record.twistsOn;
    // What isn't there comes back with its former count.
    int* const twists[] = {&shown.forearmTwistLinks, &shown.upperarmTwistLinks, &shown.thighTwistLinks,
                           &shown.calfTwistLinks, &shown.horseTwistLinks};
    for (int pair = 0; pair < 5; ++pair) {
        const bool isThere = record.twistsOn && (pair >= 2 || hasArms) && (pair < 4 || shown.legLinks == 4);
        *twists[pair] =
            isThere ? rig.GetNumLinks(part::FirstTwist + 2 * pair) : record.creationTwistLinks[pair];
    }
    RefillXtraList(record);
}

void SetStructureControlsFromParams(KavMaster& rig, HWND window) {
    const StructureParams& shown = structureParams;
    for (const Switch& choice : SWITCHES)
        ShowCheck(HolderOf(window, choice.check), choice.check, shown.*choice.value != 0);
    for (int prop = 0; prop < 3; ++prop) ShowCheck(window, Prop1 - prop, shown.props[prop] != 0);
    for (const CountSpinner& count : COUNTS)
        ShowSpinner(HolderOf(window, count.spinner), count.spinner, shown.*count.count);
    FillXtraListBox(rig);
    ShowSpinner(window, HeightSpinner, shown.height);
    ShowSpinner(window, AnkleSpinner, shown.ankleAttach);
    SendMessage(GetDlgItem(window, BodyTypes), CB_SETCURSEL, shown.bodyType, 0);
}

void ApplyStructureEnableStates(KavMaster& rig, HWND window) {
    const StructureParams& shown = structureParams;
    const bool hasArms = shown.arms != 0, hasTwists = shown.twistLinks != 0;
    EnableXtrasPanel(rig, GetXtrasPanel());
    EnableControl(window, TriangleNeck, hasArms);
    EnableControl(window, Knuckles, hasArms && !shown.foreFeet);
    EnableControl(window, ForeFeet, hasArms && !shown.knuckles);
    EnableControl(window, ShortThumb, hasArms && shown.knuckles);
    for (const CountSpinner& count : COUNTS) {
        const auto is = [&count](auto... fields) { return ((count.count == fields) || ...); };
        if (is(&StructureParams::fingers, &StructureParams::fingerLinks)) Enable(window, count, hasArms);
        if (is(&StructureParams::forearmTwistLinks, &StructureParams::upperarmTwistLinks))
            Enable(window, count, hasTwists && hasArms);
        if (is(&StructureParams::thighTwistLinks, &StructureParams::calfTwistLinks))
            Enable(window, count, hasTwists);
        if (is(&StructureParams::horseTwistLinks)) Enable(window, count, hasTwists && shown.legLinks == 4);
    }
}

void RefreshStructureChecks(KavMaster& rig, HWND window) {
    if (!rig.life.panelOpen || !window) return;
    LoadStructureParamsFromRig(rig);
    SetStructureControlsFromParams(rig, window);
}

void RefreshStructureRollout(KavMaster& rig) {
    const HWND page = GetMotionPanel().pages[PageCreationStructure].window;
    if (!rig.life.panelOpen || !page) return;
    const char* name = rig.records.record ? rig.GetRootName() : nullptr;
    EnableControl(page, NameField, rig.records.record != nullptr);
    ShowText(page, NameField, name ? name : "");
    EnableToolbarButton(page, LoadButton, LoadButton, HasRigToShape(rig));
    ShowCreationChoices(page);
    LoadStructureParamsFromRig(rig);
    SetStructureControlsFromParams(rig, page);
}

void UpdateStructureControls(KavMaster& rig, HWND window) {
    if (window) ApplyStructureEnableStates(rig, window);
}

void UpdateStructureControlsIfOpen(KavMaster& rig, HWND window) {
    if (rig.life.panelOpen && window)
        RefreshStructureChecks(rig, window), ApplyStructureEnableStates(rig, window);
}

LRESULT CreateStructureRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    return StructureProc(PageCreationStructure, page, message, wParam, lParam);
}

LRESULT FigureStructureRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    return StructureProc(PageFigureStructure, page, message, wParam, lParam);
}

}  // namespace kavel
