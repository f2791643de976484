// Rigs with clips on the tracks of their mixers.
#pragma once

#include <algorithm>
#include <cstddef>
#include <string>
#include <vector>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/mixer.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

// Gives the mixer tests what they share: motion files, tracks with or without a part filter, and
// samples of where parts are. Saved paths go to AppendClip on the track that AddTrack returns, and
// Places lists from before and after a change go to Farthest, which expects them to be sampled
// alike.
class Mixing : public RigTest {
  protected:
    // The file name holds the test's name, so a name has to be unique within one test only.
    std::string SaveMotion(KavMaster& rig, const char* name) {
        const std::string path =
            testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name() + name;
        EXPECT_TRUE(rig.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
        return path;
    }
    // Of a figure as scripts make it.
    std::string SaveGait(const std::string& gait, const std::string& row = "row.numFootsteps = 8") {
        // A second call with the same gait in one test overwrites the first file.
        const std::string path = testing::TempDir() +
                                 testing::UnitTest::GetInstance()->current_test_info()->name() + gait +
                                 ".kav";
        run_script(("com = (kavel.createNew 180 0 [0, 0, 0]).controller\n"
                    "com.footstepMode = true\n"
                    "row = kavel.getMultipleFSParams #" +
                    gait + "\n" + row +
                    "\n"
                    "kavel.addMultipleFootprints com row\n"
                    "kavel.newFootprintKeys com\n"
                    "com.footstepMode = false\n"
                    "kavel.saveKavFile com \"" +
                    path + "\"")
                       .c_str());
        return path;
    }
    MXtrack& AddTrack(Mixer& mixer, int type, std::vector<int> parts = {}) {
        mixer.InsertTrackgroup(mixer.NumTrackgroups());
        MXtrackgroup& group = *mixer.trackgroups.back();
        // With no parts given the group keeps the filter it was made with. Otherwise all parts are
        // cleared before the listed ones are set.
        for (int part = 0; !parts.empty() && part < TrackgroupFilter::kParts; ++part)
            group.filter.Set(part, 0);
        for (int part : parts) group.filter.Set(part, 1);
        group.tracks[0]->SetTrackType(type);
        return *group.tracks[0];
    }
    Point3 Place(KavMaster& rig, int part, int t) {
        // The last link is used: of a leg with three links, link 2.
        return rig.GetNode(part, GetLinkCount(*rig.records.record, part) - 1)->WorldMatrix(t).Translation();
    }
    std::vector<Point3> Places(KavMaster& rig, const std::vector<int>& parts, int from, int to,
                               int frames = 5) {
        std::vector<Point3> places;
        // The end is included. Places lie time by time, so part p of sample s is at s *
        // parts.size() + p.
        for (int t = from; t <= to; t += frames * 160)
            for (int part : parts) places.push_back(Place(rig, part, t));
        return places;
    }
    static float Farthest(const std::vector<Point3>& a, const std::vector<Point3>& b) {
        float farthest = 0;
        for (std::size_t i = 0; i < a.size(); ++i) farthest = std::max(farthest, Length(a[i] - b[i]));
        return farthest;
    }
};

}  // namespace kavel
