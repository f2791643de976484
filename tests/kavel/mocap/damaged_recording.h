// Loads a recording again and again, each time with another fault in it. Whatever happens, the rig works and
// can be brought back.
#pragma once

#include <random>

#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/rig_image.h"
#include "tests/kavel/files/whole_file.h"

// Replaces a word, or damages the file in other ways.
inline std::string DamageRecording(std::string& text, std::mt19937& random) {
    if (random() % 3 == 0) return Damage(text, random);
    static const char* const WORDS[] = {"0", "-1", "1e8", "-7e7", "1e-30", "360000",
                                        "3", "}",  "{",   "D",    "JOINT", "$p"};
    // The head of the file is short beside its frames, and tells more.
    const size_t reach = random() % 2 ? text.size() : text.size() / 10;
    const size_t start = text.find_first_of(" \n\t", random() % reach) + 1;
    const size_t end = std::min(text.find_first_of(" \n\t", start), text.size());
    const std::string word = WORDS[random() % std::size(WORDS)];
    const std::string former = text.substr(start, end - start);
    text.replace(start, end - start, word);
    return word + " for " + former + " at " + std::to_string(start);
}

inline void ExpectDamageCostsNothing(kavel::KavMaster& rig, const std::string& file, int times) {
    kavel::MocapImport& import = kavel::GetMocapImport();
    const std::string whole = ReadAll(file);
    const RigImage before(rig, 0, 0);
    std::mt19937 random(7);
    int refused = 0;
    for (int i = 0; i < times; ++i) {
        std::string text = whole;
        SCOPED_TRACE(DamageRecording(text, random));
        WriteAll(file, text);
        import.fsExtractionMode = i % 2;
        import.reduceKeys = i / 2 % 2;
        if (rig.LoadMocapFile(file.c_str(), false, false, 0))
            EXPECT_TRUE(theHold.Undo());
        else
            ++refused;
        if (i % 5 == 0) ExpectSame(before, RigImage(rig, 0, 0));
        if (testing::Test::HasFailure()) return;
    }
    EXPECT_LT(refused, times);
}
