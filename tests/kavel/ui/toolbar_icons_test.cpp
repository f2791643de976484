// The buttons' images: there from the first rig on, and again after the host had them loaded anew.
#include "kavel/ui/toolbar_icons.h"

#include "platform/host/core/notify.h"
#include "platform/windows/image_list.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

using ToolbarIcons = RigTest;

TEST_F(ToolbarIcons, AreReloadedInPlace) {
    constexpr int STRIPS[] = {121, 140, 162, 168, 175, 207, 217, 227, 262, 273, 280,  295, 304,
                              312, 339, 346, 410, 428, 529, 565, 576, 610, 614, 642, 2164, 2204};
    MakeRig();
    for (int strip : STRIPS) {
        SCOPED_TRACE(strip);
        const HIMAGELIST images = FindToolbarIcons(strip);
        const int count = ImageList_GetImageCount(images);
        EXPECT_GT(count, 1);
        BroadcastNotification(NOTIFY_ICONS);
        EXPECT_EQ(FindToolbarIcons(strip), images);
        EXPECT_EQ(ImageList_GetImageCount(images), count);
    }
    EXPECT_FALSE(FindToolbarIcons(1));
}

}  // namespace
}  // namespace kavel
