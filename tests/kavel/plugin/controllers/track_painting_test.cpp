// The rows of a rig's nodes in the track view.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "platform/host/track_view/drawn_picture.h"
#include "platform/host/track_view/track_view.h"
#include "platform/windows/drawing.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class TrackRowsOfRigs : public RigTest {
  protected:
    // What the row shows at a time, so many pixels beside the middle of a key.
    static COLORREF Colour(KavSlaveControl& track, int t, int beside = 0) {
        constexpr float ZOOM = 0.1f;
        constexpr int X = 100, Y = TRACK_LINE_HEIGHT / 2, SHOW_SELECTION = 1;
        const DrawnPicture canvas(2 * X, TRACK_LINE_HEIGHT);
        track.PaintTrack(PlainDimension(), canvas.dc, canvas.area, canvas.area, ZOOM,
                         int(float(t) * ZOOM) - X, SHOW_SELECTION);
        return GetPixel(canvas.dc, X + beside, Y);
    }
};

TEST_F(TrackRowsOfRigs, ShowKeysWithTheirSelectionAndHowTheyHoldAFoot) {
    constexpr COLORREF GREY = 0x808080, WHITE = 0xFFFFFF;
    constexpr COLORREF HELD[] = {GREY, 0x00E5E2, 0x0080FF, 0xFFAF4B};
    constexpr int EDGE = 2;  // beside the mark for the foot, inside the key
    KavMaster& rig = MakeWalkingRig();
    KavSlaveControl& leg = *GetTrackControl(rig, part::LeftLeg, 0);
    HostUser::ClickTrack(&leg, leg.GetKeyTime(1), SELECT_ON | SELECT_CLEAR_FIRST);
    KeyTrack& keys = *GetPartKeyTrack(*rig.records.record, part::LeftLeg);
    for (int kind = 0; kind < 4; ++kind) keys.keys.Edit(kind).ikKind = kind;
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(Colour(leg, leg.GetKeyTime(i)), HELD[i]) << i;
        EXPECT_EQ(Colour(leg, leg.GetKeyTime(i), EDGE), i == 1 ? WHITE : GREY) << i;
    }
    rig.modes.mixerMode = 1;  // its keys don't count
    EXPECT_NE(Colour(leg, leg.GetKeyTime(2)), HELD[2]);
    rig.modes.mixerMode = 0;
}

}  // namespace
}  // namespace kavel
