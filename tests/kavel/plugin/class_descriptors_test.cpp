// The library's front door: what it offers the host.
#include "platform/host/core/class_desc.h"
#include "tests/fixtures/plugin_test.h"

// Compares the class descriptions that the library exports through two C functions with a table
// written out by hand. The test walks the indices from 0 to the reported count, checks each
// description against the row at the same index, and looks up that row's ids in the host's class
// directory. Both ways must lead to the same object, so the order of the rows matters as much as
// what they hold.
extern "C" int LibNumberClasses();
extern "C" ClassDesc* LibClassDesc(int i);

namespace {

struct Row {
    unsigned superClass;
    Class_ID id;
    const char* internalName;  // empty: none
    bool isPublic;
};

// Scene files hold these ids.
constexpr Row ROWS[] = {
    {0x60, {0x9155, 0}, "Kavel", true},
    {0x9008, {0x9154, 0}, "", false},
    {0x10, {0x9125, 0}, "", false},
    {0x9008, {0x3011, 0}, "", false},
    {0x9008, {0x9156, 0}, "", false},
    {0x200, {0x10D13CE1, 0x13D641F5}, "SharedMoflowList", true},
    {0x200, {0x29FB5745, 0x00CA7D7D}, "SharedMoflow", true},
    {0x9003, {0x6B147369, 0x078C6B2A}, "Kavel SubAnim", true},
    {0x200, {0x56E36460, 0x057C34DA}, "MasterClip", false},
    {0x900F, {0x2CB9607E, 0x1AE44F82}, "", false},
    {0x9003, {0x0ED63317, 0x1A55054B}, "SlaveFloat", false},
    {0x900B, {0x77D776AE, 0x26E16054}, "SlavePos", false},
    {0x900C, {0x611B5AD7, 0x07485235}, "SlaveRotation", false},
    {0x900D, {0x5F712FD0, 0x376A57A8}, "SlaveScale", false},
    {0x9005, {0x68233163, 0x3E7802EE}, "SlavePoint3", false},
    {0x900F, {0x57A52B8C, 0x30935AFC}, "TavoMotionClipMaster", false},
    {0x200, {0x71313526, 0x28696F6A}, "ClipAssociation", false},
    {0x9012, {0x531E2DDA, 0x67926815}, "SlavePoint4", false},
    {0x9008, {0x20FA45E0, 0x58EF2CED}, "SlaveMatrix3", false},
    {0x9003, {0x7B7E1832, 0x49334005}, "Reservoir", false},
    {0x9003, {0x7611206F, 0x20B36078}, "SharedMoflowList", false},
};

using FrontDoor = PluginTest;

TEST_F(FrontDoor, OffersItsClassesInOrderAndTheHostFindsThemById) {
    // This has to stop the test: the loop below runs to the library's count, and a larger one
    // would read past the end of ROWS.
    ASSERT_EQ(LibNumberClasses(), std::ssize(ROWS));
    for (int i = 0; i < LibNumberClasses(); ++i) {
        SCOPED_TRACE(i);
        const Row& row = ROWS[i];
        ClassDesc* description = LibClassDesc(i);
        // Pointers are compared, so a second description with equal ids would not pass.
        EXPECT_EQ(ClassDirectory::Get().Find(row.superClass, row.id), description);
        // A null name counts as an empty one, because EXPECT_STREQ treats null and "" as
        // different.
        EXPECT_STREQ(description->InternalName() ? description->InternalName() : "", row.internalName);
        EXPECT_EQ(description->Public() != 0, row.isPublic);
        EXPECT_STRNE(description->ClassName(), "");
    }
    // Both ends are tried: one below the first index and one past the last.
    EXPECT_EQ(LibClassDesc(-1), nullptr);
    EXPECT_EQ(LibClassDesc(LibNumberClasses()), nullptr);
}

}  // namespace
