// The selected nodes say which part the key pages show.
#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class SelectedPart : public RigTest {
  protected:
    struct Link {
        int part, link;
    };
    // The mode, the part and the link that are shown.
    void Expect(std::vector<Link> selected, int mode, int part, int link, bool limbsOnly) {
        // The selection is built anew for each case, with the nodes added one by one.
        // UpdateSelectedPart has to run before the other checks, since it fills keyInfoSelection,
        // which they read.
        core->ClearSelection();
        for (const Link& node : selected) core->Select(rig.GetNode(node.part, node.link), false);
        EXPECT_EQ(UpdateSelectedPart(rig), mode);
        EXPECT_EQ(keyInfoSelection.selectedPart, part);
        EXPECT_EQ(keyInfoSelection.selectedLink, link);
        EXPECT_EQ(keyInfoSelection.limbOrDigitSelectionOnly, limbsOnly);
    }
    KavMaster& rig = MakeRig();
};

TEST_F(SelectedPart, IsShownWhereOneTrackHoldsItsKeys) {
    using namespace part;
    Expect({}, 0, -1, -1, false);
    Expect({{LeftArm, 2}}, 3, LeftArm, 2, true);
    Expect({{RightToes, 4}}, 2, RightToes, 4, true);
    // An arm and its fingers share a track, so one key can be shown. With nodes of more than one
    // link the link is -1.
    Expect({{LeftArm, 2}, {LeftFingers, 1}}, 3, LeftFingers, -1, true);
    // An arm and a leg have no track in common, hence no part. The flag for limbs is still true,
    // as it tells what is selected and not what is shown.
    Expect({{LeftArm, 2}, {LeftLeg, 1}}, 0, -1, -1, true);
    Expect({{Spine, 0}, {LeftLeg, 1}}, 0, -1, -1, false);
    Expect({{Spine, 0}, {Spine, 2}}, 1, Spine, -1, false);
    Expect({{Head, 0}}, 6, Head, 0, false);
    Expect({{Footprints, 0}}, 0, -1, -1, false);
    // The centre of mass has three tracks for one node, and the mask decides between them. Two
    // bits together name no single track, so nothing is shown.
    for (const auto& [tracks, mode, shown] : {std::tuple(int(COMVertical), 4, int(Vertical)),
                                              {int(COMHorizontal), 5, int(Horizontal)},
                                              {int(COMTurn), 1, int(Turn)},
                                              {COMVertical | COMTurn, 0, -1}}) {
        comTrackSelection.trackMask = tracks;
        Expect({{Horizontal, 0}}, mode, shown, shown < 0 ? -1 : 0, false);
    }
    // Global, and so put back for the tests that follow.
    comTrackSelection.trackMask = 0;

    // Separate tracks change the answers: an arm with its fingers no longer has a common key, nor
    // do two spine links. Two links of the fingers still do, as the fingers' own tracks were not
    // separated.
    rig.SetSeparateTracks(LeftArm, 1);
    rig.SetSeparateTracks(Spine, 1);
    Expect({{LeftArm, 2}}, 3, LeftArm, 2, true);
    EXPECT_EQ(keyInfoSelection.selectedLinkTrack, 2);
    Expect({{LeftArm, 2}, {LeftFingers, 1}}, 3, -1, -1, true);
    Expect({{LeftFingers, 2}, {LeftFingers, 1}}, 3, LeftFingers, -1, true);
    Expect({{Spine, 0}, {Spine, 2}}, 0, -1, -1, false);
}

}  // namespace
}  // namespace kavel
