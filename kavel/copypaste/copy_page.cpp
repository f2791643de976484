/*
 * Runs the copy and paste page of the motion panel. Messages come in at CopyPasteRolloutProc:
 * notifications of the two lists go on to OnList, button presses to RunCommand, and these change
 * the shared options, the current type or the choice, or call the functions that copy, paste and
 * delete. UpdateCopyPasteRollout goes the other way and sets the controls by the options and
 * collections, keeping no state of its own. Initialise has to fill the toolbars before the first
 * such update. The current type runs through all of it, choosing the list, the button images and
 * what is enabled.
 */
#include "kavel/copypaste/copy_page.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_names.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/other_file_dialogs.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/typed_name.h"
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

constexpr PageButton COLLECTION_TOOLBAR[] = {
    {copy_page::NewCollection, BUTTON_PUSH, 0, text::NewCollection},
    {copy_page::LoadCollection, BUTTON_PUSH, 2, text::LoadCollections},
    {copy_page::SaveCollection, BUTTON_PUSH, 8, text::SaveCollection},
    {copy_page::DeleteCollection, BUTTON_PUSH, 12, text::DeleteCollection},
    {copy_page::DeleteAllCollections, BUTTON_PUSH, 14, text::DeleteAllCollections},
    {copy_page::Options, BUTTON_PUSH, 6, text::CopyOptions},
};
// Images and tooltips are those of postures to start with. ShowType exchanges them for the current
// type by TYPED_BUTTONS.
constexpr PageButton COPY_TOOLBAR[] = {
    {copy_page::Copy, BUTTON_PUSH, 0, text::CopyPosture},
    {copy_page::Paste, BUTTON_PUSH, 10, text::PastePosture, true},
    {copy_page::PasteOpposite, BUTTON_PUSH, 12, text::PastePostureOpposite},
    {copy_page::PasteOntoXtras, BUTTON_PUSH, 22, text::PastePostureOntoXtras},
    {copy_page::DeleteCopy, BUTTON_PUSH, 18, text::DeletePosture, true},
    {copy_page::DeleteAllCopies, BUTTON_PUSH, 20, text::DeleteAllPostures},
};
constexpr PageButton SNAPSHOT_TOOLBAR[] = {
    {copy_page::PictureFromView, BUTTON_CHECK, 6, text::PicturesThroughView},
    {copy_page::PictureOfRig, BUTTON_CHECK, 8, text::PicturesOfWholeRig},
    {copy_page::NoPicture, BUTTON_CHECK, 10, text::NoPictures}};
constexpr PageButton BODY_TOOLBAR[] = {{copy_page::WithPlace, BUTTON_CHECK, 0, text::PastePlace},
                                       {copy_page::WithHeight, BUTTON_CHECK, 2, text::PasteHeight},
                                       {copy_page::WithTurn, BUTTON_CHECK, 4, text::PasteTurn}};
constexpr PageButton PICTURE_TOOLBAR[] = {{copy_page::Fold, BUTTON_PUSH, 0, text::HidePictures}};
constexpr PageButtonSize SMALL = {12, 12, 20, 20}, NARROW = {12, 12, 16, 23};

// What the copy buttons look like and say for postures, poses and tracks.
struct TypedButton {
    int id;
    // The first of two images in a row: ShowType also uses the one after it. Copy has 4 for tracks
    // and so takes 4 and 5.
    int firstImage[CopyTypeCount];
    int tooltip[CopyTypeCount];
};
// Each inner list goes by CopyType: posture, pose, track. Poses can't be pasted onto Xtras, so
// there the tooltip says so and IsCopyPasteActionEnabled keeps the button off.
constexpr TypedButton TYPED_BUTTONS[] = {
    {copy_page::Copy, {0, 2, 4}, {text::CopyPosture, text::CopyPose, text::CopyTrack}},
    {copy_page::Paste, {10, 6, 14}, {text::PastePosture, text::PastePose, text::PasteTrack}},
    {copy_page::PasteOpposite,
     {12, 8, 16},
     {text::PastePostureOpposite, text::PastePoseOpposite, text::PasteTrackOpposite}},
    {copy_page::PasteOntoXtras,
     {22, 22, 22},
     {text::PastePostureOntoXtras, text::NoPosesOntoXtras, text::PasteTrackOntoXtras}},
    {copy_page::DeleteCopy, {18, 18, 18}, {text::DeletePosture, text::DeletePose, text::DeleteTrack}},
    {copy_page::DeleteAllCopies,
     {20, 20, 20},
     {text::DeleteAllPostures, text::DeleteAllPoses, text::DeleteAllTracks}},
};

// A reference, so that the type can also be set through it.
int& CurrentType() {
    return GetCopyCollections().currentCopyType;
}

// The functions that are called from outside the page test this for null before they touch a
// control.
HWND Page() {
    return GetMotionPanel().pages[PageCopyPaste].window;
}

// Loaded once and kept, as the toolbar gets it when it is filled and again with each change of
// type.
HIMAGELIST CopyImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 24, strip::CopyTools, strip::CopyToolsMask);
    return images;
}

bool HasCopies() {
    CopyCollection* active = GetActiveCollection();
    return active && active->NumCopies(CurrentType()) > 0;
}

bool MayKeyNow(KavMaster& master) {
    // The record isn't tested here. MayPaste does that before it asks.
    const SkeletonRecord& record = *master.records.record;
    return !record.talentFigMode && MayKeyAtTimeWithFootsteps(master, GetCOREInterface()->GetTime(), false);
}

bool MayPaste(KavMaster& master) {
    // Keying matters only while the Animate button is on; otherwise the time and the footsteps
    // aren't asked about. The test of the record has to stay in front, as MayKeyNow reads it.
    return master.records.record && HasCopies() && !master.IsBaseWithLayersAndSwitches() &&
           (!IsAnimateButtonOn() || MayKeyNow(master));
}

bool OnlyXtrasAreSelected(KavMaster& master) {
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        // One node that isn't of this rig, or is no Xtra, is enough for false. The loop finds
        // nothing against an empty selection.
        if (!GetNodePartLink(master, host->SelectedNode(i), part, link) || !IsXtraId(part)) return false;
    }
    return true;
}

// The action doesn't run if the toolbar or the button isn't there.
template <class Action>
void WithCopyButton(int id, Action action) {
    const HeldControl<ICustToolbar> toolbar(Page(), copy_page::CopyToolbar);
    if (!toolbar) return;
    if (const HeldControl<ICustButton> button{toolbar->Button(id)}) action(*button);
}

// ---- The lists.

void FillList(HWND list, const std::vector<std::string>& names, int chosen) {
    const KeptCursor cursor(list);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    // Added in the order of the collection, because positions in the box serve as indexes: chosen
    // on the way in, and the answer of CB_GETCURSEL in OnList on the way out.
    for (const std::string& name : names) SendMessage(list, CB_ADDSTRING, 0, LPARAM(name.c_str()));
    // After the strings, since a choice needs its entry to exist. -1 chooses nothing and clears
    // the text.
    SendMessage(list, CB_SETCURSEL, WPARAM(chosen), 0);
}

template <class Item>
std::vector<std::string> NamesOf(const std::vector<std::unique_ptr<Item>>& items) {
    std::vector<std::string> names;
    for (const auto& item : items) names.push_back(item->name);
    return names;
}

void FillCollectionList() {
    CopyCollections& scene = GetCopyCollections();
    // Reads and clears the flag in one go, so a rename leads to one sort. This comes before the
    // names and the active index are read, as the sort changes both.
    if (std::exchange(scene.collectionsRenamed, false)) SortCollectionList();
    FillList(GetDlgItem(Page(), copy_page::CollectionNames), NamesOf(scene.copyCollections),
             scene.activeCollection);
}

void FillCopyList() {
    const int type = CurrentType();
    const HWND list = GetDlgItem(Page(), copy_page::CopyNames);
    CopyCollection* active = GetActiveCollection();
    // May come before the sort below, which keeps the same copy chosen.
    ShowCopyThumbnail(Page(), GetCurrentCopy());
    // Without an active collection the box is emptied, or it would go on showing names of a
    // collection that is gone.
    if (!active) return FillList(list, {}, -1);
    for (const auto& copy : active->copies[type]) {
        // One changed name is enough, as SortCopyList sorts the whole list and lowers all its
        // flags. The loop has to end then, because the sort has moved the elements that it walks
        // over.
        if (!copy->nameChanged) continue;
        SortCopyList(*active, type);
        break;
    }
    FillList(list, NamesOf(active->copies[type]), active->current[type]);
}

// What is typed names what is chosen, whatever the list becomes.
void RenameChosen(HWND list, int id) {
    char name[kLongestCopyName + 1] = "";
    // Cuts the text to 255 characters, so its length is never a reason for SetName to refuse it.
    GetWindowText(list, name, sizeof name);
    CopyCollection* active = GetActiveCollection();
    CopyInfo* copy = GetCurrentCopy();
    // A collection can be renamed without copies in it, a copy only if one is chosen. If there is
    // a copy, there is also an active collection for the sort below.
    if (id == copy_page::CollectionNames ? !active : !copy) return;
    TakeTypedName(list, text::Rename, [&] {
        if (id == copy_page::CollectionNames) {
            active->SetName(name);
            // Sorted with each change of the text. The chosen index moves along with the renamed
            // item, so the next letter typed still reaches the same one, even if it now stands
            // elsewhere.
            SortCollectionList();
        } else {
            copy->SetName(name);
            SortCopyList(*active, copy->copyType);
        }
    });
    AskPanelRefresh();
}

void OnList(KavMaster& master, HWND page, int id, int notification) {
    const HWND list = GetDlgItem(page, id);
    CopyCollection* active = GetActiveCollection();
    // Comes before the choice changes below, so that a name still being typed ends with the item
    // that it belongs to.
    if (notification == CBN_SETFOCUS || notification == CBN_SELCHANGE) EndTypedName();
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
    switch (notification) {
        case CBN_SELCHANGE: {
            // CB_GETCURSEL gives -1 with nothing chosen. That may be stored as it is:
            // GetActiveCollection and GetCopy answer null for it.
            const int chosen = int(SendMessage(list, CB_GETCURSEL, 0, 0));
            if (id == copy_page::CollectionNames)
                GetCopyCollections().activeCollection = chosen;
            else if (active)
                active->current[CurrentType()] = chosen;
            // Takes the keyboard away from the list, so that further keys don't edit the name of
            // the copy just chosen.
            if (id == copy_page::CopyNames) SetFocus(page);
            break;
        }
        // Sent when the text has changed but isn't drawn yet. GetWindowText already gives the new
        // text.
        case CBN_EDITUPDATE: RenameChosen(list, id); break;
        // Filled anew as it opens, since other commands and other plug-ins may have changed the
        // names or their order.
        case CBN_DROPDOWN: id == copy_page::CollectionNames ? FillCollectionList() : FillCopyList(); break;
        // Start and end are both 0, which takes away the highlight that the box puts on its text
        // when it closes.
        case CBN_CLOSEUP: SendMessage(list, CB_SETEDITSEL, 0, 0); break;
        default: break;
    }
}

// ---- Commands.

LRESULT OptionsProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM) {
    // Static, because it is filled at WM_INITDIALOG and read in a later call, when Cancel is
    // pressed.
    static CopyPasteOptions former;
    CopyPasteOptions& options = copyPasteOptions;
    if (message == WM_INITDIALOG) {
        former = options;
        PlaceWindowNearCursor(dialog);
        CheckDlgButton(dialog, copy_options::KeepOnOpen, options.keepCollectionsOnOpen);
        CheckDlgButton(dialog, copy_options::LoadFromScene, options.loadSceneCollections);
        return 1;
    }
    if (message == WM_CLOSE) return EndDialog(dialog, 1), 1;  // as with OK
    if (message != WM_COMMAND) return 0;
    switch (LOWORD(wParam)) {
        case copy_options::KeepOnOpen:
            // The boxes write into the shared options at once, so OK has nothing left to store and
            // Cancel has to undo.
            options.keepCollectionsOnOpen = IsDlgButtonChecked(dialog, copy_options::KeepOnOpen) != 0;
            return 1;
        case copy_options::LoadFromScene:
            options.loadSceneCollections = IsDlgButtonChecked(dialog, copy_options::LoadFromScene) != 0;
            return 1;
        case IDCANCEL:
            // Only the two values that this dialog edits go back; the rest of the options aren't
            // its business.
            options.keepCollectionsOnOpen = former.keepCollectionsOnOpen;
            options.loadSceneCollections = former.loadSceneCollections;
            EndDialog(dialog, -1);
            return 1;
        case IDOK: EndDialog(dialog, 1); return 1;
        default: return 0;
    }
}

void DeleteAllCollections(KavMaster& master) {
    // DeleteAllCopyCollections saves the state but opens no step, so the step is made around it.
    theHold.Begin();
    master.DeleteAllCopyCollections();
    AcceptUndo(text::DeleteCopyCollection);
}

void RunCommand(KavMaster& master, HWND page, int id) {
    CopyPasteOptions& options = copyPasteOptions;
    // Three groups of buttons are told by ranges of ids, and what is stored is the distance from
    // the first. The ids of a group therefore have to follow each other in the order of the
    // values. UpdateCopyPasteRollout takes the same distance to find the button to check.
    if (id >= copy_page::PictureFromView && id <= copy_page::NoPicture) {
        options.copyMode = id - copy_page::PictureFromView;
    } else if (id >= copy_page::Smooth && id <= copy_page::AsNeighbours) {
        // Tracks bring their own keys, so for them the choice of how keys are set is left as it
        // was.
        if (CurrentType() != TrackCopy) options.pasteMode = id - copy_page::Smooth;
    } else if (id >= copy_page::PostureType && id <= copy_page::TrackType) {
        // The type buttons stand in the order of CopyType: the first gives 0 for postures, the
        // last 2 for tracks.
        CurrentType() = id - copy_page::PostureType;
    } else {
        switch (id) {
            case copy_page::NewCollection:
                NewCopyCollection(master, DefaultCollectionName().c_str(), true);
                break;
            case copy_page::LoadCollection: LoadCopyCollectionsDialog(master); break;
            case copy_page::SaveCollection: SaveCopyCollectionDialog(master); break;
            case copy_page::DeleteCollection:
                // Without an active collection the index is out of range, and DeleteCopyCollection
                // does nothing.
                DeleteCopyCollection(master, GetCopyCollections().activeCollection, true);
                break;
            case copy_page::DeleteAllCollections: DeleteAllCollections(master); break;
            case copy_page::Options:
                DialogBoxParam(resourceLibrary, copy_options::Dialog, page, OptionsProc, 0);
                break;
            case copy_page::Copy: CopyIntoActiveCollection(master, CurrentType()); break;
            case copy_page::Paste: PasteCurrentCopy(master, false); break;
            case copy_page::PasteOpposite: PasteCurrentCopy(master, true); break;
            case copy_page::PasteOntoXtras: PasteCurrentCopyToSelectedXtras(master); break;
            case copy_page::DeleteCopy: DeleteCurrentCopy(master); break;
            case copy_page::DeleteAllCopies: master.DeleteAllCopies(CurrentType(), 1); break;
            case copy_page::WithPlace:
                // The option follows the state of the button instead of being flipped, so the two
                // can't drift apart.
                options.pasteHorizontal = IsToolbarChecked(page, copy_page::BodyToolbar, id);
                break;
            case copy_page::WithHeight:
                options.pasteVertical = IsToolbarChecked(page, copy_page::BodyToolbar, id);
                break;
            case copy_page::WithTurn:
                options.pasteTurn = IsToolbarChecked(page, copy_page::BodyToolbar, id);
                break;
            case copy_page::Fold:
                options.showThumbnails = !options.showThumbnails;
                ApplyThumbnailLayout(page);
                break;
            case copy_page::ByVelocity:
                options.comPasteOption = IsDlgButtonChecked(page, copy_page::ByVelocity) != 0;
                break;
            default: break;
        }
    }
}

void Initialise(HWND page) {
    // The image lists are static: loaded for the first page and used again each time the page is
    // opened.
    static const HIMAGELIST collectionImages =
        LoadButtonImages(16, 15, 16, strip::Collections, strip::CollectionsMask);
    static const HIMAGELIST smallImages =
        LoadButtonImages(12, 12, 12, strip::SmallCopyTools, strip::SmallCopyToolsMask);
    static const HIMAGELIST pictureImages = LoadButtonImages(12, 12, 2, strip::Fold, strip::FoldMask);
    for (int type = copy_page::PostureType; type <= copy_page::TrackType; ++type) {
        const HeldControl<ICustButton> button(page, type);
        if (!button) continue;
        // Check buttons, so that ShowType can keep the one of the current type pressed.
        button->SetKind(BUTTON_CHECK);
        button->SetHighlight(GetColorManager()->Colour(COLOUR_HIGHLIGHT_3));
    }
    FillPageToolbar(GetDlgItem(page, copy_page::CollectionToolbar), collectionImages, COLLECTION_TOOLBAR);
    FillPageToolbar(GetDlgItem(page, copy_page::CopyToolbar), CopyImages(), COPY_TOOLBAR);
    FillPageToolbar(GetDlgItem(page, copy_page::PictureToolbar), smallImages, SNAPSHOT_TOOLBAR, SMALL);
    FillPageToolbar(GetDlgItem(page, copy_page::BodyToolbar), smallImages, BODY_TOOLBAR, SMALL);
    FillPageToolbar(GetDlgItem(page, copy_page::Fold), pictureImages, PICTURE_TOOLBAR, NARROW);
    SetupThumbnailPicture(page);
}

void ShowType(HWND page) {
    const int type = CurrentType();
    for (int i = 0; i < CopyTypeCount; ++i) {
        if (const HeldControl<ICustButton> button{page, copy_page::PostureType + i})
            button->SetChecked(i == type);
    }
    // Counts on the three texts following each other in the order of CopyType.
    ShowText(page, copy_page::CopyFrame, LoadResourceCStr(text::CopiedPostures + type).Data());
    for (const TypedButton& typed : TYPED_BUTTONS) {
        WithCopyButton(typed.id, [&](ICustButton& button) {
            const int image = typed.firstImage[type];
            // Four states from two images: Paste for poses, with first image 6, gets 6, 6, 7, 7.
            button.SetImages(CopyImages(), image, image, image + 1, image + 1, 16, 15);
            button.SetTooltip(LoadResourceCStr(typed.tooltip[type]).Data());
        });
    }
}

// Of a posture that doesn't hold the body there is nothing to choose.
void EnableBodyChoice(HWND page) {
    const CopyInfo* copy = GetCurrentCopy();
    const int type = CurrentType();
    // A track always counts as having the body. A pose does as soon as there is one; it has no
    // link masks, so GetLinkFlag would wrongly say no. A posture has to hold the horizontal part.
    const bool hasBody =
        type == TrackCopy || (copy && (type == PoseCopy || copy->GetLinkFlag(part::Horizontal, 0)));
    for (int button : {copy_page::WithPlace, copy_page::WithHeight, copy_page::WithTurn})
        EnableToolbarButton(page, copy_page::BodyToolbar, button, hasBody);
    // Of no use to tracks, so it goes by the type as well.
    EnableControl(page, copy_page::ByVelocity, hasBody && type != TrackCopy);
}

}  // namespace

void CopyPage::ShowPictureButton(HWND page, bool on) {
    const HeldControl<ICustToolbar> toolbar(page, copy_page::Fold);
    if (!toolbar) return;
    if (const HeldControl<ICustButton> button{toolbar->Button(copy_page::Fold)}) {
        static const HIMAGELIST images = LoadButtonImages(12, 12, 2, strip::Fold, strip::FoldMask);
        // The flag serves as the image number, 0 or 1. The tooltip tells what a press will do, so
        // with the pictures shown it offers to hide them.
        button->SetImages(images, on, on, on, on, 12, 12);
        button->SetTooltip(LoadResourceCStr(on ? text::HidePictures : text::ShowPictures).Data());
    }
}

// Makes room for the picture or takes it back: a positive way moves the controls down, a negative
// one up.
void CopyPage::MoveControlsBelowPicture(HWND page, int way) {
    // GetWindowRect answers in screen coordinates, while MoveWindow wants those of the page. With
    // the page's corner at (290, 100), a control from (300, 400) to (400, 420) becomes 10, 300,
    // 110, 320; a way of 60 then puts its top at 360.
    const auto place = [page](HWND control) {
        RECT area;
        GetWindowRect(control, &area);
        POINT corner = {area.left, area.top};
        ScreenToClient(page, &corner);
        return RECT{corner.x, corner.y, corner.x + area.right - area.left, corner.y + area.bottom - area.top};
    };
    for (int id : {copy_page::PictureToolbar, copy_page::Fold, copy_page::BodyToolbar,
                   copy_page::AnimatingLabel, copy_page::ByVelocity, copy_page::KeysLabel, copy_page::Smooth,
                   copy_page::AsCopied, copy_page::AsNeighbours, copy_page::KeysFrame}) {
        const HWND control = GetDlgItem(page, id);
        if (!control) continue;
        const RECT area = place(control);
        MoveWindow(control, area.left, area.top + way, area.right - area.left, area.bottom - area.top, 1);
    }
    const HWND frame = GetDlgItem(page, copy_page::CopyFrame);
    const RECT area = place(frame);
    // The frame surrounds the picture, so its top stays and its height takes up the way.
    MoveWindow(frame, area.left, area.top, area.right - area.left, area.bottom - area.top + way, 1);
}

void UpdatePasteButtons(KavMaster& master) {
    const HWND page = Page();
    // The page shows one rig at a time. News about another rig must not change its buttons.
    if (!page || !IsInPanel(master)) return;
    const bool mayPaste = MayPaste(master);
    EnableToolbarButton(page, copy_page::CopyToolbar, copy_page::Paste, mayPaste);
    EnableToolbarButton(page, copy_page::CopyToolbar, copy_page::PasteOpposite, mayPaste);
    EnableToolbarButton(page, copy_page::CopyToolbar, copy_page::PasteOntoXtras,
                        IsCopyPasteActionEnabled(master, rig_actions::PasteOntoXtras));
    // How to set keys is a question only if pasting sets some: with the Animate button on, and not
    // for tracks, which have their own.
    const bool setsKeys = CurrentType() != TrackCopy && IsAnimateButtonOn();
    for (int id : {copy_page::KeysFrame, copy_page::KeysLabel, copy_page::AnimatingLabel, copy_page::Smooth,
                   copy_page::AsCopied, copy_page::AsNeighbours})
        EnableControl(page, id, setsKeys);
}

bool IsCopyPasteActionEnabled(KavMaster& master, int action) {
    if (action == rig_actions::Copy) return !GetCopyCollections().copyCollections.empty();
    // Actions that aren't about pasting are always enabled here.
    if (action != rig_actions::Paste && action != rig_actions::PasteOpposite &&
        action != rig_actions::PasteOntoXtras)
        return true;
    if (!MayPaste(master)) return false;
    if (action != rig_actions::PasteOntoXtras) return true;
    const CopyInfo* copy = GetCurrentCopy();
    // What goes onto the selected Xtras has to be one Xtra and nothing else, or it wouldn't be
    // clear which to take. The copy is tested before the selection is walked through.
    return copy && copy->copyType != PoseCopy && copy->HoldsSingleXtraOnly() && OnlyXtrasAreSelected(master);
}

void UpdateCopyPasteRollout(KavMaster& rig) {
    const HWND page = Page();
    if (!page || !IsInPanel(rig) || !rig.records.record) return;
    const bool isFigure = rig.records.record->figureMode != 0;
    // There are no tracks in figure mode, so the page falls back to postures. This has to come
    // first, as everything below reads the current type.
    if (isFigure && CurrentType() == TrackCopy) CurrentType() = PostureCopy;
    EnableControl(page, copy_page::TrackType, !isFigure);
    UpdatePasteButtons(rig);
    ShowType(page);

    const CopyPasteOptions& options = copyPasteOptions;
    // These three need a collection to work on. New and Load stay enabled, being the ways to get
    // one.
    for (int button :
         {copy_page::SaveCollection, copy_page::DeleteCollection, copy_page::DeleteAllCollections})
        EnableToolbarButton(page, copy_page::CollectionToolbar, button, GetActiveCollection() != nullptr);
    EnableToolbarButton(page, copy_page::CopyToolbar, copy_page::Copy,
                        IsCopyPasteActionEnabled(rig, rig_actions::Copy));
    for (int button : {copy_page::DeleteCopy, copy_page::DeleteAllCopies})
        EnableToolbarButton(page, copy_page::CopyToolbar, button, HasCopies());
    ShowToolbarCheck(page, copy_page::BodyToolbar, copy_page::WithPlace, options.pasteHorizontal);
    ShowToolbarCheck(page, copy_page::BodyToolbar, copy_page::WithHeight, options.pasteVertical);
    ShowToolbarCheck(page, copy_page::BodyToolbar, copy_page::WithTurn, options.pasteTurn);
    for (int id = copy_page::PictureFromView; id <= copy_page::NoPicture; ++id)
        ShowToolbarCheck(page, copy_page::PictureToolbar, id,
                         id - copy_page::PictureFromView == options.copyMode);
    ShowCheck(page, copy_page::ByVelocity, options.comPasteOption);
    for (int id = copy_page::Smooth; id <= copy_page::AsNeighbours; ++id)
        ShowCheck(page, id, id - copy_page::Smooth == options.pasteMode);
    EnableControl(page, copy_page::CollectionNames, GetActiveCollection() != nullptr);
    EnableControl(page, copy_page::CopyNames, HasCopies());
    // Collections first: showing them may sort them. The active one stays the same, so the copies
    // filled in next belong to the name shown above them.
    FillCollectionList();
    FillCopyList();
    EnableBodyChoice(page);
}

LRESULT CopyPasteRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr unsigned TAKE_FOCUS = 0x402;
    // Handled before the master is asked for, because OpenMotionPage is what ties this window to
    // one. The toolbars are filled next, and only then can the update find their buttons.
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageCopyPaste, page);
        Initialise(page);
        UpdateCopyPasteRollout(master);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageCopyPaste, page, message, wParam, lParam);
    // Without a master there is no rig to act on, and the message is left to the dialog's default
    // handling.
    if (!master) return 0;
    if (message == TAKE_FOCUS) SetFocus(page);
    if (message != WM_COMMAND) return 0;
    const int id = LOWORD(wParam);
    if (id == copy_page::CollectionNames || id == copy_page::CopyNames) {
        // For a list the high word says what happened to it. Buttons need only their id.
        OnList(*master, page, id, HIWORD(wParam));
        return 1;
    }
    RunCommand(*master, page, id);
    return 0;
}

}  // namespace kavel
