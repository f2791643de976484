// Many keys of one controller at once: deleting, selecting and moving them.
#include <algorithm>
#include <cstdint>

#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/resources.h"
#include "kavel/script/key_time_edit.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

// Shifts times by a fixed offset and holds the result between EarliestTime and LatestTime. Near
// those ends UnmapTime does not undo MapTime: with an offset of 100, LatestTime - 40 maps to
// LatestTime, which maps back to LatestTime - 100.
class MyTimeMap : public TimeMap {
  public:
    explicit MyTimeMap(int offset) : offset(offset) {}
    int MapTime(int t) override { return Shifted(t, offset); }
    // The offset is widened before the minus sign is applied, because the lowest int has no
    // positive counterpart in an int.
    int UnmapTime(int t) override { return Shifted(t, -static_cast<int64_t>(offset)); }

  private:
    static int Shifted(int t, int64_t by) {
        // The sum is formed in 64 bits and cut to the range before it is narrowed. 2,000,000,000 +
        // 500,000,000 would already overflow an int.
        return static_cast<int>(std::clamp<int64_t>(t + by, EarliestTime, LatestTime));
    }
    int offset;
};

// Announces a change over all time, whichever keys were touched, and returns ok so that a
// primitive can end with this call.
Value* TellChange(Control& controller) {
    controller.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    return &ok;
}

// deleteKeys controller #allKeys #selection #slide #rightToLeft
Value* deleteKeys(Value** args, int count) {
    ExpectAtLeast(__func__, 1, count);
    Control* controller = ControllerArgument(args[0]);
    unsigned flags = 0;
    // Without options every key is meant.
    if (count == 1) flags = KEYS_ALL;
    for (int i = 1; i < count; ++i) {
        if (args[i] == n_allKeys) {
            flags |= KEYS_ALL;
        } else if (args[i] == n_selection) {
            // Takes back an earlier #allKeys: after #allKeys #selection only KEYS_SELECTED is left
            // of the two.
            flags = (flags & ~KEYS_ALL) | KEYS_SELECTED;
        } else if (args[i] == n_slide) {
            flags |= KEYS_SLIDE_OTHERS;
        } else if (args[i] == n_rightToLeft) {
            flags |= KEYS_LAST_TO_FIRST;
        } else {
            RaiseTypeError(text::NoKeyOption, args[i]);
        }
    }
    // Both refusals come after the options are read and before the first key is deleted.
    ScriptRig(controller).RefuseHiddenFootsteps();
    ScriptRig(controller).RefuseWhenLocked();
    controller->DeleteKeys(flags);
    controller->MouseCycleCompleted(GetCOREInterface()->GetTime());  // tells when they stay
    return TellChange(*controller);
}

// Every key; those at a time; or those in an interval or between two times, both ends included.
Value* ChangeSelection(const char* primitive, Value** args, int count, bool select) {
    ExpectAtLeast(primitive, 1, count);
    if (count > 3) throw ArgCountError(primitive, 3, count);
    Interval range;
    // An interval is recognised only as the sole argument after the controller. With three
    // arguments both of the others must be times.
    if (count == 2 && args[1]->class_tag == &TSInterval_class) {
        range = args[1]->as_interval();
    } else if (count > 1) {
        const int start = TimeArgument(args[1]);
        // A single time serves as both ends, so 20 gives the range 20 to 20 and finds only a key
        // exactly there.
        range = Interval(start, count == 3 ? TimeArgument(args[2]) : start);
    }
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    Control& controller = *rig.controller;
    if (controller.ClassID() == BODY_CONTROL_CLASS_ID) RaiseError(text::NoBodyTrack);
    rig.RefuseWhenLocked();

    // With the controller alone no range was set, so this branch must not look at it.
    if (count == 1) {
        for (int i = 0; i < controller.NumKeys(); ++i) controller.SelectKey(i, select);
    } else {
        // Keys outside the range are not touched and keep their state, so calls add up: selecting
        // 0 to 10 and then 20 to 30 leaves both groups selected.
        for (int i = 0; i < controller.NumKeys(); ++i)
            if (range.InInterval(controller.GetKeyTime(i))) controller.SelectKey(i, select);
    }
    return TellChange(controller);
}

// Shares all its checks with deselectKeys; only the last argument differs. The name is passed on
// for error messages.
Value* selectKeys(Value** args, int count) {
    return ChangeSelection(__func__, args, count, true);
}

Value* deselectKeys(Value** args, int count) {
    return ChangeSelection(__func__, args, count, false);
}

// moveKeys controller offset #selection
Value* moveKeys(Value** args, int count) {
    ExpectAtLeast(__func__, 2, count);
    if (count > 3) throw ArgCountError(__func__, 3, count);
    Control* controller = ControllerArgument(args[0]);
    const int offset = TimeArgument(args[1]);
    // #selection is the only option, and it must come third. Without it all keys are moved.
    if (count == 3 && args[2] != n_selection) RaiseTypeError(text::NoKeyOption, args[2]);
    unsigned flags = count == 3 ? KEYS_SELECTED : KEYS_ALL;
    if (offset < 0) flags |= KEYS_LAST_TO_FIRST;
    const ScriptRig rig(controller);
    rig.RefuseHiddenFootsteps();
    rig.RefuseWhenLocked();
    // Footsteps are not moved while an upper layer is active. The script gets a warning and false
    // instead of an error, and as this comes before EditKeyTimes, no undo step is begun.
    if (controller->ClassID() == FOOTPRINT_CONTROL_CLASS_ID && rig.Internal().IsUpperLayerActive()) {
        Warn(text::UpperLayer);
        return &false_value;
    }
    MyTimeMap map(offset);
    // EditKeyTimes calls the lambda before it returns, so the lambda may refer to map and flags,
    // which live on this stack. The undo step and the mouse cycle around the move are handled
    // there.
    EditKeyTimes(*controller, [&] { controller->MapKeys(&map, flags); });
    return TellChange(*controller);
}

// The unnamed namespace keeps this table apart from tables of the same name in other source files.
// The optional arguments are listed like the required ones; only the functions enforce the counts.
RigPrimitive primitives[] = {
    {"deleteKeys", "kavel", deleteKeys, 0, "controller #allKeys #selection #slide #rightToLeft",
     "Deletes all keys of a part, or with #selection those selected. Of a whole rig: `clearAllAnimation`. "
     "#slide and #rightToLeft have no effect."},
    {"selectKeys", "kavel", selectKeys, 0, "controller start end",
     "Selects all keys, those at one time, or those in a range."},
    {"deselectKeys", "kavel", deselectKeys, 0, "controller start end", "Does the opposite."},
    {"moveKeys", "kavel", moveKeys, 0, "controller time #selection",
     "Moves all keys of a part, or those selected, by so much time. Of a whole rig: see Times above."},
};

const ReferenceChapter help("Many keys at once", primitives);

}  // namespace
}  // namespace kavel
