/*
 * Plays a range of the scene through the host's own playback and puts the user's settings back
 * afterwards. Begin saves the animation range, speed and selection, applies those of the preview
 * and starts playing; End stops and restores them, and is also called before the scene is saved.
 * The options live in the one shared RangePreview, so they hold from one preview to the next.
 * While a preview plays, a change of range, speed or selection goes through ChangeWhilePlaying,
 * which stops, applies it and starts again.
 */
#include "kavel/ui/range_preview.h"

#include <algorithm>

#include "kavel/mixer/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/core/notify.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace transition_editor;

struct SpeedButton {
    int id, code;
};
// CheckRadioButton works on the ids from the first entry's to the last one's, so these must keep
// their order, with no other control's id between them.
constexpr SpeedButton kSpeeds[] = {{QuarterSpeed, Interface::SPEED_QUARTER},
                                   {HalfSpeed, Interface::SPEED_HALF},
                                   {FullSpeed, Interface::SPEED_NORMAL}};

void SetUpTime(HWND dialog, int id, int edit, int value) {
    constexpr int kLongest = 99999999;
    SetUpSpinner(dialog, id, edit, 0, kLongest, 10, SPINNER_TIME);
    ShowSpinner(dialog, id, value);
}

// Else the scene would be opened with the range of the preview.
void EndBeforeSaving(void*, NotifyRecord*) {
    GetRangePreview().End();
}

}  // namespace

// timeAfter copies timeBefore, so the class must declare timeBefore first: members are initialised
// in the order of their declaration.
RangePreview::RangePreview() : timeBefore(10 * GetTicksPerFrame()), timeAfter(timeBefore) {}

RangePreview& GetRangePreview() {
    static RangePreview preview;
    return preview;
}

void RangePreview::Begin(Interval range, KavMaster& master) {
    // A preview that still runs ends first; otherwise its range and speed would be saved as the
    // user's.
    if (active) End();
    Interface* host = GetCOREInterface();
    savedRange = host->GetAnimRange();
    savedSpeed = host->Speed();
    host->SetAnimRange(range);
    host->SetSpeed(speed);
    ShowTransitionDisplay = displayOption;
    rigSelected = false;
    rig = WeakReference(&master);
    savedSelection.clear();
    for (int i = 0; i < host->SelectedCount(); ++i) savedSelection.emplace_back(host->SelectedNode(i));
    if (rigOnly) SelectRigNodes();
    host->Play(rigOnly != 0);
    active = true;
    RegisterNotification(EndBeforeSaving, nullptr, NOTIFY_BEFORE_SAVE);
}

void RangePreview::End() {
    ShowTransitionDisplay = 1;
    if (!active) return;
    active = false;
    UnRegisterNotification(EndBeforeSaving, nullptr);
    ShowToolbarCheck(controls, PreviewToolbar, Preview, false);
    Interface* host = GetCOREInterface();
    host->Stop();
    host->SetAnimRange(savedRange);
    host->SetSpeed(savedSpeed);
    if (!rigSelected) return;
    const SuspendedHold withoutUndo;
    INodeTab former;
    for (const WeakReference& node : savedSelection)
        if (auto* selected = static_cast<INode*>(node.Get())) former.Append(1, &selected);
    // Goes backwards, so that a node taken out of the selection shifts only indices already
    // passed.
    for (int i = host->SelectedCount() - 1; i >= 0; --i) {
        INode* node = host->SelectedNode(i);
        if (std::find(former.begin(), former.end(), node) == former.end()) host->Deselect(node, false);
    }
    host->SelectNodes(former, true, false);
}

void RangePreview::SelectRigNodes() {
    auto* master = static_cast<KavMaster*>(rig.Get());
    if (!master) return;
    const SuspendedHold withoutUndo;
    Interface* host = GetCOREInterface();
    for (const WeakReference& saved : savedSelection) {
        auto* node = static_cast<INode*>(saved.Get());
        if (node && GetNodeMaster(node) != master) host->Deselect(node, false);
    }
    INodeTab nodes;
    ForEachLink(*master, [&](int part, int link) {
        if (part == part::Vertical || part == part::Turn || part == part::Footprints) return;
        if (INode* node = master->GetNode(part, link)) nodes.Append(1, &node);
    });
    host->SelectNodes(nodes, true, false);
    // Tells End that there is a selection to restore. It stays set when the option is turned off,
    // so the former selection comes back only at the end.
    rigSelected = true;
}

bool RangePreview::IsPlaying() const {
    return active || GetCOREInterface()->IsPlaying();
}

bool RangePreview::HasStopped() const {
    // Between Stop and Play in ChangeWhilePlaying the host isn't playing either; restarting keeps
    // that pause from counting as the end.
    return active && !restarting && !GetCOREInterface()->IsPlaying();
}

template <class Change>
void RangePreview::ChangeWhilePlaying(Change change) {
    Interface* host = GetCOREInterface();
    if (!active || !host->IsPlaying()) return;
    restarting = true;
    host->Stop();
    change(*host);
    restarting = false;
    // Asked again in case the preview was ended meanwhile; then nothing is started.
    if (active) host->Play(rigOnly != 0);
}

void RangePreview::RestartWithRange(Interval range) {
    ChangeWhilePlaying([&](Interface& host) { host.SetAnimRange(range); });
}

void RangePreview::SetSpeed(int code) {
    // Kept even when nothing plays, for the next Begin.
    speed = code;
    ChangeWhilePlaying([&](Interface& host) { host.SetSpeed(speed); });
}

void RangePreview::SetRigOnly(int on) {
    rigOnly = on;
    ChangeWhilePlaying([&](Interface&) {
        if (rigOnly && !rigSelected) SelectRigNodes();
    });
}

// Controls

void RangePreview::InitControls(HWND dialog) {
    controls = dialog;
    SetUpTime(dialog, BeforeSpinner, BeforeEdit, timeBefore);
    SetUpTime(dialog, AfterSpinner, AfterEdit, timeAfter);
    CheckDlgButton(dialog, RigOnly, rigOnly != 0);
    CheckDlgButton(dialog, WithGhosts, displayOption != 0);
    for (const SpeedButton& button : kSpeeds) CheckDlgButton(dialog, button.id, button.code == speed);
}

void RangePreview::ReleaseControls() {
    controls = nullptr;
}

bool RangePreview::IsSpinnerId(int id) {
    return id == BeforeSpinner || id == AfterSpinner;
}

void RangePreview::OnSpinner(unsigned message, WPARAM wParam, const std::function<Interval()>& range) {
    const int id = LOWORD(wParam);
    // Any other id counts as the after spinner, so IsSpinnerId should be asked first.
    int& time = id == BeforeSpinner ? timeBefore : timeAfter;
    const auto take = [&] {
        // Stored before range() is called, so that the interval can be worked out from the new
        // time.
        time = ReadWholeSpinner(controls, id);
        RestartWithRange(range());
    };
    EditBySpinner(message, wParam, {.finish = take, .show = [&] { ShowSpinner(controls, id, time); }});
}

int RangePreview::OnCommand(HWND dialog, int id) {
    for (const SpeedButton& button : kSpeeds) {
        if (id != button.id) continue;
        CheckRadioButton(dialog, kSpeeds[0].id, kSpeeds[2].id, id);
        SetSpeed(button.code);
        return 1;
    }
    if (id == RigOnly) {
        SetRigOnly(IsDlgButtonChecked(dialog, id) != 0);
    } else if (id == WithGhosts) {
        displayOption = IsDlgButtonChecked(dialog, id) != 0;
        // Outside a playing preview only the option is kept: End leaves ShowTransitionDisplay at
        // 1, and Begin sets it from the option.
        if (active && GetCOREInterface()->IsPlaying()) ShowTransitionDisplay = displayOption;
    } else {
        return 0;
    }
    return 1;
}

}  // namespace kavel
