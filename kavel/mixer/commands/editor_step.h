// A command of the mixer editor is one undo step, and its window shows the result.
#pragma once

namespace kavel {

class MixerMain;

enum UndoKept { UndoMixes = 0, UndoSources = 2, UndoAnimationRange = 16 };  // by a step

class EditorStep {
  public:
    EditorStep(MixerMain& editor, int undoText, int kept = UndoMixes);
    ~EditorStep();  // accepts the step, or takes it back
    EditorStep(const EditorStep&) = delete;
    EditorStep& operator=(const EditorStep&) = delete;
    void Cancel() { cancelled = true; }

  private:
    MixerMain& editor;
    const int undoText;
    bool cancelled = false;
};

// What is dragged, or was found under the cursor, may be gone: a script has removed it, or undo.
void ForgetLostItems(MixerMain& editor);

}  // namespace kavel
