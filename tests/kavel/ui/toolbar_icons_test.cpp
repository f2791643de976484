// The buttons' images: there from the first rig on, and again after the host had them loaded anew.
#include "kavel/ui/toolbar_icons.h"

#include <map>

#include "platform/host/core/notify.h"
#include "platform/windows/image_list.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

using ToolbarIcons = RigTest;

TEST_F(ToolbarIcons, AreReloadedInPlace) {
    constexpr int STRIPS[] = {121, 140, 162, 168, 175, 207, 217, 227, 262, 273, 280, 295,  304,
                              312, 339, 346, 410, 428, 529, 565, 576, 610, 614, 642, 2164, 2204};
    MakeRig();
    std::map<HIMAGELIST, int> counts;
    for (int strip : STRIPS) {
        const HIMAGELIST images = FindToolbarIcons(strip);
        EXPECT_GT(counts[images] = ImageList_GetImageCount(images), 1) << strip;
    }
    BroadcastNotification(NOTIFY_ICONS);
    for (int strip : STRIPS) {
        const HIMAGELIST images = FindToolbarIcons(strip);
        ASSERT_TRUE(counts.contains(images)) << strip;
        EXPECT_EQ(ImageList_GetImageCount(images), counts[images]) << strip;
    }
    EXPECT_FALSE(FindToolbarIcons(1));
}

}  // namespace
}  // namespace kavel
