// A change of a mix is one undo step, and the rig shows the new mix when it is done.
#pragma once

namespace kavel {

class BaseMixer;
class ReservoirState;

class MixEdit {
  public:
    // formerSources: when the edit read files. They come back after the mix, whose clips then know their
    // lengths.
    MixEdit(BaseMixer& mixer, int undoText, const ReservoirState* formerSources = nullptr);
    ~MixEdit();  // accepts the step, or takes it back
    MixEdit(const MixEdit&) = delete;
    MixEdit& operator=(const MixEdit&) = delete;
    void Cancel() { cancelled = true; }

  private:
    BaseMixer& mixer;
    const int undoText;
    const bool isOwnStep;
    bool cancelled = false;
};

}  // namespace kavel
