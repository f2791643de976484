/*
 * Gives out colours for mixers and lets the user change those of the selected ones in the host's
 * dialog. While the dialog is open, each change comes back through a callback that writes it
 * straight into the mixers and redraws the track pane. The dialog begins with the colour the
 * selected mixers share, or else with the next palette hue. That hue comes from a counter shared
 * by all callers, so opening the dialog can use one up.
 */
#include "kavel/mixer/window/mixer_colours.h"

#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/host_dialogs.h"
#include "platform/host/panels/look.h"

namespace kavel {
namespace {

constexpr int kPaletteHues[] = {140, 40, 200, 90, 0};

// Mixers that agree begin with their colour, others with the next one of the palette.
COLORREF FirstColour(const MixerMain& editor) {
    const BaseMixer* first = nullptr;
    bool differ = false;
    editor.ForEachMixer([&](const BaseMixer& mixer) {
        if (!mixer.selected) return;
        if (!first) first = &mixer;
        differ = differ || mixer.colour != first->colour;
    });
    return first && !differ ? COLORREF(first->colour) : NextMixerColour();
}

class KavClrClass : public HSVCallback {
  public:
    explicit KavClrClass(MixerMain& editor) : editor(editor) {}
    void ColourChanged(COLORREF colour, bool) override {
        editor.ForEachMixer([&](BaseMixer& mixer) {
            if (mixer.selected) mixer.colour = int(colour);
        });
        InvalidateTrackPane(editor);
    }

  private:
    MixerMain& editor;
};

}  // namespace

COLORREF NextMixerColour() {
    constexpr int kSaturation = 174, kValue = 174;
    static std::size_t next = 0;
    const int hue = kPaletteHues[next];
    // Wraps after five hues: the sixth call gives 140 again.
    next = (next + 1) % std::size(kPaletteHues);
    return HSVtoRGB(hue, kSaturation, kValue);
}

bool EditMixerColour(MixerMain& editor) {
    KavClrClass callback(editor);
    return HSVDlg_Do(editor.windows.window, FirstColour(editor), nullptr, &callback,
                     LoadResourceCStr(text::MixerColour).Data()) != 0;
}

}  // namespace kavel
