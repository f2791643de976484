// Undo of a mix: all of it before and after the edit, without the motions, which clips share.
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// Looks up the mixer through a weak reference to the rig each time, since either may be gone by
// then; undo and redo do nothing in that case.
class SingleMixRest : public RestoreObj {
  public:
    explicit SingleMixRest(Mixer& mixer) : master(mixer.master) { before.CopyMixFrom(mixer, true); }

    void Restore(int isUndo) override {
        Mixer* mixer = FindMixer();
        if (!mixer) return;
        // The edited state has to be taken before Apply overwrites it, as Redo returns to this
        // copy.
        if (isUndo) after.CopyMixFrom(*mixer, true);
        Apply(*mixer, before);
    }
    void Redo() override {
        if (Mixer* mixer = FindMixer()) Apply(*mixer, after);
    }

  private:
    Mixer* FindMixer() {
        auto* rig = static_cast<KavMaster*>(master.Get());
        return rig ? rig->sources.mixer.get() : nullptr;
    }
    static void Apply(Mixer& mixer, const Mixer& state) {
        mixer.CopyMixFrom(state, true);
        mixer.SetDirty(true);
    }

    WeakReference master;
    Mixer before, after;
};

}  // namespace

// Call it before the edit, because SingleMixRest copies the mix as it stands. Nothing is recorded
// for a mixer without a rig or while no hold is open.
void BaseMixer::PutUndo() {
    auto* mixer = dynamic_cast<Mixer*>(this);
    if (mixer && mixer->master && theHold.Holding()) theHold.Put(new SingleMixRest(*mixer));
}

}  // namespace kavel
