/*
 * Checks that a broadcast copes with handlers that register and unregister while it runs. The
 * handlers append their parameter and the record's code to heard, so the comparisons show who was
 * called and in which order.
 */
#include "platform/host/core/notify.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string heard;

void Write(void* parameter, NotifyRecord* record) {
    heard += static_cast<const char*>(parameter) + std::to_string(record->code) + " ";
}

char first[] = "a", second[] = "b", third[] = "c";

// Sends the second away and brings the third.
void Change(void* parameter, NotifyRecord* record) {
    Write(parameter, record);
    UnRegisterNotification(Write, second, record->code);
    RegisterNotification(Write, third, record->code);
    UnRegisterNotification(Change, parameter);
}

TEST(Notification, HandlersMayComeAndGoDuringABroadcast) {
    RegisterNotification(Change, first, NOTIFY_SELECTION);
    RegisterNotification(Write, second, NOTIFY_SELECTION);
    RegisterNotification(Write, second, NOTIFY_ICONS);
    BroadcastNotification(NOTIFY_SELECTION);
    // The second was removed before its turn and the third came too late for this round, so a
    // alone is heard.
    EXPECT_EQ(heard, "a18 ");
    BroadcastNotification(NOTIFY_SELECTION);
    EXPECT_EQ(heard, "a18 c18 ");
    BroadcastNotification(NOTIFY_ICONS);
    EXPECT_EQ(heard, "a18 c18 b85 ");
    // Without a code this covers the registration for icons too.
    UnRegisterNotification(Write, second);
    UnRegisterNotification(Write, third);
    // The repeated removal finds nothing and must do no harm.
    UnRegisterNotification(Write, third);
    BroadcastNotification(NOTIFY_SELECTION);
    BroadcastNotification(NOTIFY_ICONS);
    EXPECT_EQ(heard, "a18 c18 b85 ");
}

}  // namespace
