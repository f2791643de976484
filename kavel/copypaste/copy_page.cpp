#include "kavel/copypaste/copy_page.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_names.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/page_controls.h"
#include "kavel/files/other_file_dialogs.h"
#include "kavel/keytools/keying_checks.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

enum Control : int {
    HorizontalButton = 1067,
    VerticalButton = 1068,
    PictureButton = 1077,  // its toolbar too
    DeleteCopyButton = 1210,
    FirstPasteMode = 1387,
    LastPasteMode = 1389,
    SnapshotButtons = 1491,
    CopyNames = 1492,
    CollectionNames = 1493,
    CopyFrame = 1494,
    CollectionButtons = 1496,
    CopyButtons = 1497,
    BodyButtons = 1498,
    PostureType = 1499,
    TrackType = 1501,
    KeysLabel = 1623,
    KeepOnOpen = 1624,  // in the dialog of options; on the page a line
    LoadFromScene = 1625,
    ByVelocity = 1630,
    KeysFrame = 1632,
    LoadButton = 2014,
    SaveButton = 2015,
    TurnButton = 2022,
    DeleteAllButton = 2041,
    OptionsButton = 2054,
    NewButton = 2175,
    DeleteButton = 2196,
    FirstSnapshot = 2197,
    LastSnapshot = 2199,
    CopyButton = 2200,
    PasteButton = 2201,
    PasteOppositeButton = 2202,
    DeleteCopiesButton = 2203,
    PasteXtrasButton = 2210,
};

enum Action : int {
    CopyAction = 40005,
    PasteAction = 40006,
    PasteOppositeAction = 40011,
    PasteXtrasAction = 40203
};

constexpr PageButton COLLECTION_TOOLBAR[] = {
    {NewButton, BUTTON_PUSH, 0, 40468},        {LoadButton, BUTTON_PUSH, 2, 40470},
    {SaveButton, BUTTON_PUSH, 8, 40472},       {DeleteButton, BUTTON_PUSH, 12, 40475},
    {DeleteAllButton, BUTTON_PUSH, 14, 40477}, {OptionsButton, BUTTON_PUSH, 6, 40488},
};
constexpr PageButton COPY_TOOLBAR[] = {
    {CopyButton, BUTTON_PUSH, 0, 41},
    {PasteButton, BUTTON_PUSH, 10, 40008, true},
    {PasteOppositeButton, BUTTON_PUSH, 12, 462},
    {PasteXtrasButton, BUTTON_PUSH, 22, 640},
    {DeleteCopyButton, BUTTON_PUSH, 18, 40109, true},
    {DeleteCopiesButton, BUTTON_PUSH, 20, 40110},
};
constexpr PageButton SNAPSHOT_TOOLBAR[] = {
    {2197, BUTTON_CHECK, 6, 40495}, {2198, BUTTON_CHECK, 8, 40496}, {2199, BUTTON_CHECK, 10, 40497}};
constexpr PageButton BODY_TOOLBAR[] = {{HorizontalButton, BUTTON_CHECK, 0, 109},
                                       {VerticalButton, BUTTON_CHECK, 2, 33},
                                       {TurnButton, BUTTON_CHECK, 4, 113}};
constexpr PageButton PICTURE_TOOLBAR[] = {{PictureButton, BUTTON_PUSH, 0, 40498}};
constexpr PageButtonSize SMALL = {12, 12, 20, 20}, NARROW = {12, 12, 16, 23};

// What the copy buttons look like and say for postures, poses and tracks.
struct TypedButton {
    int id;
    int firstImage[CopyTypeCount];
    int tooltip[CopyTypeCount];
};
constexpr TypedButton TYPED_BUTTONS[] = {
    {CopyButton, {0, 2, 4}, {41, 312, 40009}},
    {PasteButton, {10, 6, 14}, {40008, 40105, 40107}},
    {PasteOppositeButton, {12, 8, 16}, {462, 40106, 40108}},
    {PasteXtrasButton, {22, 22, 22}, {640, 641, 642}},
    {DeleteCopyButton, {18, 18, 18}, {40109, 40114, 40115}},
    {DeleteCopiesButton, {20, 20, 20}, {40110, 40111, 40112}},
};

int& CurrentType() {
    return GetCopyCollections().currentCopyType;
}

HWND Page() {
    return GetMotionPanel().pages[PageCopyPaste].window;
}

HIMAGELIST CopyImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 24, 614, 615);
    return images;
}

bool HasCopies() {
    CopyCollection* active = GetActiveCollection();
    return active && active->NumCopies(CurrentType()) > 0;
}

bool MayKeyNow(KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    return !record.talentFigMode && MayKeyAtTimeWithFootsteps(master, GetCOREInterface()->GetTime(), false);
}

bool MayPaste(KavMaster& master) {
    return master.records.record && HasCopies() && !master.IsBaseWithLayersAndSwitches() &&
           (!Animating() || MayKeyNow(master));
}

bool OnlyXtrasAreSelected(KavMaster& master) {
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        if (!GetNodePartLink(master, host->SelectedNode(i), part, link) || !IsXtraId(part)) return false;
    }
    return true;
}

template <class Action>
void WithCopyButton(int id, Action action) {
    ICustToolbar* toolbar = GetICustToolbar(GetDlgItem(Page(), CopyButtons));
    if (!toolbar) return;
    if (ICustButton* button = toolbar->Button(id)) {
        action(*button);
        ReleaseICustButton(button);
    }
    ReleaseICustToolbar(toolbar);
}

// ---- The lists.

void FillList(HWND list, const std::vector<std::string>& names, int chosen) {
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (const std::string& name : names) SendMessage(list, CB_ADDSTRING, 0, LPARAM(name.c_str()));
    SendMessage(list, CB_SETCURSEL, WPARAM(chosen), 0);
    SendMessage(list, CB_SETEDITSEL, 0, 0);
}

template <class Item>
std::vector<std::string> NamesOf(const std::vector<std::unique_ptr<Item>>& items) {
    std::vector<std::string> names;
    for (const auto& item : items) names.push_back(item->name);
    return names;
}

void FillCollectionList() {
    CopyCollections& scene = GetCopyCollections();
    if (std::exchange(scene.collectionsRenamed, false)) SortCollectionList();
    FillList(GetDlgItem(Page(), CollectionNames), NamesOf(scene.copyCollections), scene.activeCollection);
}

void FillCopyList() {
    const int type = CurrentType();
    const HWND list = GetDlgItem(Page(), CopyNames);
    CopyCollection* active = GetActiveCollection();
    ShowCopyThumbnail(Page(), GetCurrentCopy());
    if (!active) return FillList(list, {}, -1);
    for (const auto& copy : active->copies[type]) {
        if (!copy->nameChanged) continue;
        SortCopyList(*active, type);
        break;
    }
    FillList(list, NamesOf(active->copies[type]), active->current[type]);
}

// What is typed names what is chosen, whatever the list becomes.
void TakeTypedName(HWND list, int id) {
    constexpr int LONGEST = 63;
    char text[LONGEST + 1] = "";
    GetWindowText(list, text, sizeof text);
    CopyCollection* active = GetActiveCollection();
    if (!active) return;
    if (id == CollectionNames) {
        active->name = text;
        SortCollectionList();
    } else if (CopyInfo* copy = GetCurrentCopy()) {
        copy->name = text;
        SortCopyList(*active, copy->copyType);
    }
}

void OnList(KavMaster& master, HWND page, int id, int notification) {
    const HWND list = GetDlgItem(page, id);
    CopyCollection* active = GetActiveCollection();
    switch (notification) {
        case CBN_SELCHANGE: {
            const int chosen = int(SendMessage(list, CB_GETCURSEL, 0, 0));
            if (id == CollectionNames)
                GetCopyCollections().activeCollection = chosen;
            else if (active)
                active->current[CurrentType()] = chosen;
            UpdateCopyPasteRollout(master, true);
            if (id == CopyNames) SetFocus(page);
            break;
        }
        case CBN_SETFOCUS:
            DisableAccelerators();
            break;
        case CBN_KILLFOCUS:
            EnableAccelerators();
            break;
        case CBN_EDITUPDATE:
            TakeTypedName(list, id);
            break;
        case CBN_DROPDOWN:
            id == CollectionNames ? FillCollectionList() : FillCopyList();
            break;
        case CBN_CLOSEUP:
            SendMessage(list, CB_SETEDITSEL, 0, 0);
            break;
        default:
            break;
    }
}

// ---- Commands.

LRESULT OptionsProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM) {
    static CopyPasteOptions former;
    CopyPasteOptions& options = copyPasteOptions;
    if (message == WM_INITDIALOG) {
        former = options;
        PlaceWindowNearCursor(dialog);
        CheckDlgButton(dialog, KeepOnOpen, options.keepCollectionsOnOpen);
        CheckDlgButton(dialog, LoadFromScene, options.loadSceneCollections);
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    switch (LOWORD(wParam)) {
        case KeepOnOpen:
            options.keepCollectionsOnOpen = IsDlgButtonChecked(dialog, KeepOnOpen) != 0;
            return 1;
        case LoadFromScene:
            options.loadSceneCollections = IsDlgButtonChecked(dialog, LoadFromScene) != 0;
            return 1;
        case IDCANCEL:
            options.keepCollectionsOnOpen = former.keepCollectionsOnOpen;
            options.loadSceneCollections = former.loadSceneCollections;
            EndDialog(dialog, -1);
            return 1;
        case IDOK:
            EndDialog(dialog, 1);
            return 1;
        default:
            return 0;
    }
}

void DeleteAllCollections(KavMaster& master) {
    constexpr int UNDO = 500;
    theHold.Begin();
    master.DeleteAllCopyCollections();
    AcceptUndo(UNDO);
}

// Commands that bring the page up to date themselves answer false.
bool RunCommand(KavMaster& master, HWND page, int id) {
    CopyPasteOptions& options = copyPasteOptions;
    if (id >= FirstSnapshot && id <= LastSnapshot) {
        options.copyMode = id - FirstSnapshot;
    } else if (id >= FirstPasteMode && id <= LastPasteMode) {
        if (CurrentType() != TrackCopy) options.pasteMode = id - FirstPasteMode;
    } else if (id >= PostureType && id <= TrackType) {
        CurrentType() = id - PostureType;
    } else {
        switch (id) {
            case NewButton:
                NewCopyCollection(master, DefaultCollectionName().c_str(), true);
                break;
            case LoadButton:
                return LoadCopyCollectionsDialog(master), false;
            case SaveButton:
                return SaveCopyCollectionDialog(master), false;
            case DeleteButton:
                DeleteCopyCollection(master, GetCopyCollections().activeCollection, true);
                break;
            case DeleteAllButton:
                DeleteAllCollections(master);
                break;
            case OptionsButton:
                DialogBoxParam(resourceLibrary, 619, page, OptionsProc, 0);
                return false;
            case CopyButton:
                return CopyIntoActiveCollection(master), false;
            case PasteButton:
                return PasteCurrentCopy(master, false), false;
            case PasteOppositeButton:
                return PasteCurrentCopy(master, true), false;
            case PasteXtrasButton:
                return PasteCurrentCopyToSelectedXtras(master), false;
            case DeleteCopyButton:
                return DeleteCurrentCopy(master), false;
            case DeleteCopiesButton:
                return master.DeleteAllCopies(CurrentType(), 1), false;
            case HorizontalButton:
                options.pasteHorizontal = IsToolbarChecked(page, BodyButtons, id);
                break;
            case VerticalButton:
                options.pasteVertical = IsToolbarChecked(page, BodyButtons, id);
                break;
            case TurnButton:
                options.pasteTurn = IsToolbarChecked(page, BodyButtons, id);
                break;
            case PictureButton:
                options.showThumbnails = !options.showThumbnails;
                ApplyThumbnailLayout(page);
                return false;
            case ByVelocity:
                options.comPasteOption = IsDlgButtonChecked(page, ByVelocity) != 0;
                return false;
            default:
                return false;
        }
    }
    return true;
}

void Initialise(HWND page) {
    static const HIMAGELIST collectionImages = LoadButtonImages(16, 15, 16, 610, 611);
    static const HIMAGELIST smallImages = LoadButtonImages(12, 12, 12, 410, 411);
    static const HIMAGELIST pictureImages = LoadButtonImages(12, 12, 2, 559, 560);
    for (int type = PostureType; type <= TrackType; ++type) {
        ICustButton* button = GetICustButton(GetDlgItem(page, type));
        if (!button) continue;
        button->SetKind(BUTTON_CHECK);
        button->SetHighlight(GetColorManager()->Colour(COLOUR_HIGHLIGHT_3));
        ReleaseICustButton(button);
    }
    FillPageToolbar(GetDlgItem(page, CollectionButtons), collectionImages, COLLECTION_TOOLBAR);
    FillPageToolbar(GetDlgItem(page, CopyButtons), CopyImages(), COPY_TOOLBAR);
    FillPageToolbar(GetDlgItem(page, SnapshotButtons), smallImages, SNAPSHOT_TOOLBAR, SMALL);
    FillPageToolbar(GetDlgItem(page, BodyButtons), smallImages, BODY_TOOLBAR, SMALL);
    FillPageToolbar(GetDlgItem(page, PictureButton), pictureImages, PICTURE_TOOLBAR, NARROW);
    SetupThumbnailPicture(page);
}

void ShowType(HWND page) {
    constexpr int CAPTIONS = 40102;
    const int type = CurrentType();
    for (int i = 0; i < CopyTypeCount; ++i) {
        if (ICustButton* button = GetICustButton(GetDlgItem(page, PostureType + i))) {
            button->SetChecked(i == type);
            ReleaseICustButton(button);
        }
    }
    ShowText(page, CopyFrame, LoadResourceCStr(CAPTIONS + type).Data());
    for (const TypedButton& typed : TYPED_BUTTONS) {
        WithCopyButton(typed.id, [&](ICustButton& button) {
            const int image = typed.firstImage[type];
            button.SetImages(CopyImages(), image, image, image + 1, image + 1, 16, 15);
            button.SetTooltip(LoadResourceCStr(typed.tooltip[type]).Data());
        });
    }
}

// Of a posture that doesn't hold the body there is nothing to choose.
void EnableBodyChoice(HWND page) {
    const CopyInfo* copy = GetCurrentCopy();
    const int type = CurrentType();
    const bool hasBody =
        type == TrackCopy || (copy && (type == PoseCopy || copy->GetLinkFlag(part::Horizontal, 0)));
    for (int button : {HorizontalButton, VerticalButton, TurnButton})
        EnableToolbarButton(page, BodyButtons, button, hasBody);
    EnableControl(page, ByVelocity, hasBody && type != TrackCopy);
}

}  // namespace

void CopyPage::ShowPictureButton(HWND page, bool on) {
    constexpr int SHOWN = 40498, HIDDEN = 40511;
    ICustToolbar* toolbar = GetICustToolbar(GetDlgItem(page, PictureButton));
    if (!toolbar) return;
    if (ICustButton* button = toolbar->Button(PictureButton)) {
        static const HIMAGELIST images = LoadButtonImages(12, 12, 2, 559, 560);
        button->SetImages(images, on, on, on, on, 12, 12);
        button->SetTooltip(LoadResourceCStr(on ? SHOWN : HIDDEN).Data());
        ReleaseICustButton(button);
    }
    ReleaseICustToolbar(toolbar);
}

void CopyPage::MoveControlsBelowPicture(HWND page, int way) {
    const auto place = [page](HWND control) {
        RECT area;
        GetWindowRect(control, &area);
        POINT corner = {area.left, area.top};
        ScreenToClient(page, &corner);
        return RECT{corner.x, corner.y, corner.x + area.right - area.left, corner.y + area.bottom - area.top};
    };
    for (int id : {int(SnapshotButtons), int(PictureButton), int(BodyButtons), int(KeepOnOpen),
                   int(ByVelocity), int(KeysLabel), 1387, 1388, 1389, int(KeysFrame)}) {
        const HWND control = GetDlgItem(page, id);
        if (!control) continue;
        const RECT area = place(control);
        MoveWindow(control, area.left, area.top + way, area.right - area.left, area.bottom - area.top, 1);
    }
    const HWND frame = GetDlgItem(page, CopyFrame);
    const RECT area = place(frame);
    MoveWindow(frame, area.left, area.top, area.right - area.left, area.bottom - area.top + way, 1);
}

void UpdatePasteButtons(KavMaster& master) {
    const HWND page = Page();
    if (!page || !master.life.panelOpen) return;
    const bool mayPaste = MayPaste(master);
    EnableToolbarButton(page, CopyButtons, PasteButton, mayPaste);
    EnableToolbarButton(page, CopyButtons, PasteOppositeButton, mayPaste);
    EnableToolbarButton(page, CopyButtons, PasteXtrasButton,
                        IsCopyPasteActionEnabled(master, PasteXtrasAction));
    const bool setsKeys = CurrentType() != TrackCopy && Animating();
    for (int id : {int(KeysFrame), int(KeysLabel), int(KeepOnOpen), 1387, 1388, 1389})
        EnableControl(page, id, setsKeys);
}

bool IsCopyPasteActionEnabled(KavMaster& master, int action) {
    if (action == CopyAction) return !GetCopyCollections().copyCollections.empty();
    if (action != PasteAction && action != PasteOppositeAction && action != PasteXtrasAction) return true;
    if (!MayPaste(master)) return false;
    if (action != PasteXtrasAction) return true;
    const CopyInfo* copy = GetCurrentCopy();
    return copy && copy->copyType != PoseCopy && copy->HoldsSingleXtraOnly() && OnlyXtrasAreSelected(master);
}

void UpdateCopyPasteRollout(KavMaster& rig, bool) {
    const HWND page = Page();
    if (!page || !rig.life.panelOpen || !rig.records.record) return;
    const bool isFigure = rig.records.record->figureMode != 0;
    if (isFigure && CurrentType() == TrackCopy) CurrentType() = PostureCopy;
    EnableControl(page, TrackType, !isFigure);
    UpdatePasteButtons(rig);
    ShowType(page);

    const CopyPasteOptions& options = copyPasteOptions;
    for (int button : {SaveButton, DeleteButton, DeleteAllButton})
        EnableToolbarButton(page, CollectionButtons, button, GetActiveCollection() != nullptr);
    EnableToolbarButton(page, CopyButtons, CopyButton, IsCopyPasteActionEnabled(rig, CopyAction));
    for (int button : {DeleteCopyButton, DeleteCopiesButton})
        EnableToolbarButton(page, CopyButtons, button, HasCopies());
    ShowToolbarCheck(page, BodyButtons, HorizontalButton, options.pasteHorizontal);
    ShowToolbarCheck(page, BodyButtons, VerticalButton, options.pasteVertical);
    ShowToolbarCheck(page, BodyButtons, TurnButton, options.pasteTurn);
    for (int id = FirstSnapshot; id <= LastSnapshot; ++id)
        ShowToolbarCheck(page, SnapshotButtons, id, id - FirstSnapshot == options.copyMode);
    ShowCheck(page, ByVelocity, options.comPasteOption);
    for (int id = FirstPasteMode; id <= LastPasteMode; ++id)
        ShowCheck(page, id, id - FirstPasteMode == options.pasteMode);
    FillCollectionList();
    FillCopyList();
    EnableBodyChoice(page);
}

LRESULT CopyPasteRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr unsigned TAKE_FOCUS = 0x402;
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageCopyPaste, page, lParam);
        Initialise(page);
        UpdateCopyPasteRollout(master, true);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageCopyPaste, page, message, wParam, lParam);
    if (!master) return 0;
    if (message == TAKE_FOCUS) SetFocus(page);
    if (message != WM_COMMAND) return 0;
    const int id = LOWORD(wParam);
    if (id == CollectionNames || id == CopyNames) {
        OnList(*master, page, id, HIWORD(wParam));
        return 1;
    }
    if (RunCommand(*master, page, id)) UpdateCopyPasteRollout(*master, true);
    return 0;
}

}  // namespace kavel
