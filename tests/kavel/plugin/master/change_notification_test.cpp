/*
 * Checks which controllers of a rig pass a change on, and in what order. Listeners on six of them
 * write their names into one shared list, so comparing that list tests both at once. A separate
 * watcher on the master reads a global flag while the message is under way.
 */
#include "kavel/plugin/master/change_notification.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/notification_state.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Hears what a controller tells, and writes its name down.
class Listener : public TargetWatcher {
  public:
    Listener(std::vector<std::string>& heard, std::string name, ReferenceTarget* target)
        : heard(heard), name(std::move(name)) {
        Watch(target);
    }
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override {
        if (message == MESSAGE_CHANGED || message == MESSAGE_SUB_ANIMS_CHANGED) heard.push_back(name);
        EXPECT_TRUE(message != MESSAGE_CHANGED || changed == Interval::AllTime());
        return TargetWatcher::NotifyRefChanged(changed, target, part, message);
    }

  private:
    // The list belongs to the fixture, where it is declared after the rig and before the
    // listeners. It thus exists before the first of them and outlives the last.
    std::vector<std::string>& heard;
    std::string name;
};

class Notifications : public RigTest {
  protected:
    std::vector<std::string> Heard(const std::function<void()>& tell) {
        heard.clear();
        tell();
        return heard;
    }
    KavMaster& rig = MakeRig();
    std::vector<std::string> heard;
    Listener turn{heard, "turn", GetTrackControl(rig, part::Turn, 0)};
    Listener horizontal{heard, "horizontal", GetTrackControl(rig, part::Horizontal, 0)};
    Listener vertical{heard, "vertical", GetTrackControl(rig, part::Vertical, 0)};
    Listener toe{heard, "last toe", GetNodeControl(rig, part::RightToes, 14)};
    Listener pelvis{heard, "pelvis", GetNodeControl(rig, part::Pelvis, 0)};
    Listener neck{heard, "neck", GetNodeControl(rig, part::Neck, 0)};
};

TEST_F(Notifications, ReachWhoeverShowsWhatChanged) {
    using Names = std::vector<std::string>;
    // The names come in the order of notification, not of declaration. The structure message
    // reaches just the toe and the neck, not the body's three tracks or the pelvis.
    EXPECT_EQ(Heard([&] { NotifyAllControllersChanged(rig); }),
              (Names{"horizontal", "vertical", "turn", "last toe", "pelvis", "neck"}));
    EXPECT_EQ(Heard([&] { NotifyControllersStructureChanged(rig); }), (Names{"last toe", "neck"}));
}

TEST_F(Notifications, OfTheMasterAreMarkedAsItsOwn) {
    struct Asker : TargetWatcher {
        int NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int) override {
            notifying = notificationState.notifying;
            return REFERENCE_SUCCEEDED;
        }
        // The start value of -1 tells a watcher that was never called from one that found the flag
        // at 0.
        int notifying = -1;
    } asker;
    asker.Watch(&rig);
    rig.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    EXPECT_EQ(asker.notifying, 1);
    EXPECT_EQ(notificationState.notifying, 0);
}

}  // namespace
