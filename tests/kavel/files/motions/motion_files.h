// Rigs save and load motions.
#pragma once

#include <string>

#include "kavel/plugin/master/master.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/rig_test.h"

class MotionFiles : public RigTest {
  protected:
    // A fatal failure in here ends only this function, and the test goes on.
    void Save(kavel::KavMaster& rig) {
        ASSERT_TRUE(rig.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    }
    int Load(kavel::KavMaster& rig, bool matchStructure = false, bool zeroHeight = false) {
        return rig.LoadStpFile(file.c_str(), true, false, matchStructure, zeroHeight, false, false, false,
                               false, false, false, nullptr, nullptr);
    }

    // Each Save of a test writes to this one path, so Load reads whatever was put there last.
    std::string file = TemporaryFolder() + "/Motion.KAV";
};
