// Undo of which keys of a node are selected.
#pragma once

#include <vector>

#include "kavel/curves/value_curve_undo.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/references.h"

namespace kavel {

class KavSlaveControl;

class KeySelSave : public RestoreObj {
  public:
    explicit KeySelSave(KavSlaveControl& control);

    void Restore(int isUndo) override;
    void Redo() override;
    void EndHold() override;
    int Size() override;

  private:
    struct KeyState {
        bool selected;
        BitArray linkSelected;  // selecting one link may select others
        unsigned curveParts;    // bits 1, 2, 4: point, in-handle, out-handle in the function curve
    };
    using Selection = std::vector<KeyState>;

    KavSlaveControl* Control() const;
    static Selection Read(KavSlaveControl& control);
    static void Write(KavSlaveControl& control, const Selection& selection);

    WeakReference control;
    Selection before;
    Selection after;
    ValueCurveUndoRedo curves;  // of other nodes, too, that show the keys
};

}  // namespace kavel
