// Motion files that are damaged, of no size, or of other versions.
#include <random>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/resources.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/motions/motion_files.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// Measures that no figure has would throw the rig out of sight.
TEST_F(MotionFiles, OfNoSizeAreRefused) {
    KavMaster& rig = MakeWalkingRig();
    Save(rig);
    // 1e-40f lies below the smallest normal float, about 1.18e-38, and yet isn't zero, so a mere
    // comparison with zero would let it pass.
    const float tiny = 1e-40f;
    std::string bytes = ReadAll(file);
    // The length is looked for by the four bytes it has in memory, which works only because the
    // motion file holds its floats in that same raw form. The view points into the record itself,
    // so it has to be used before anything is loaded into the rig.
    const std::string_view length(reinterpret_cast<const char*>(&rig.records.record->footsteps.refLegLength),
                                  4);
    const std::size_t place = bytes.find(length);
    ASSERT_NE(place, std::string::npos);
    // Four bytes give way to four, so whatever follows keeps its place and the measure is the one
    // thing wrong with the file.
    bytes.replace(place, 4, reinterpret_cast<const char*>(&tiny), 4);
    WriteAll(file, bytes);
    const RigImage before(rig);
    EXPECT_FALSE(Load(rig));
    ExpectSame(before, RigImage(rig));
}

// Each kind of report, to the user and to the log of a host without one.
TEST_F(MotionFiles, TellOfOtherVersions) {
    KavMaster& rig = MakeWalkingRig();
    file = TemporaryFolder() + "/steps.stp";
    ASSERT_TRUE(rig.SaveStpFile(file.c_str()));
    const std::string whole = ReadAll(file);
    // Each call starts from a fresh copy of the whole file. The first "52" in it has to be the
    // version number; if other text with these digits came before it, that text would be changed
    // instead.
    const auto withVersion = [&](const char* version) {
        std::string bytes = whole;
        return bytes.replace(bytes.find("52"), 2, version);
    };
    // A textId of 0 means that nothing is told. A file of a newer version is reported as an error
    // and still loads, so the kind of report doesn't say whether the rig has changed.
    const struct {
        std::string bytes;
        bool loads;
        int textId;
        Shown::Kind box;
        int log;
    } cases[] = {
        {whole, true, 0, {}, 0},
        {withVersion("51"), true, text::FileOld, Shown::Dialog, Interface::LOG_WARNING},
        {withVersion("53"), true, text::FileTooNew, Shown::Box, Interface::LOG_ERROR},
        {whole.substr(0, whole.size() - 5), false, text::FileDamaged, Shown::Box, Interface::LOG_ERROR},
    };
    for (const auto& test : cases) {
        // Every case runs twice: first for a user who sees a dialog or box, then for a quiet host,
        // which gets the same words in its log.
        for (const bool quiet : {false, true}) {
            SCOPED_TRACE(test.textId);
            WriteAll(file, test.bytes);
            core->SetQuiet(quiet);
            core->ClearLog();
            User::Reset();
            const RigImage before(rig);
            std::string told;
            // What to do in the dialog has to be set before the load that opens it. The callback
            // takes down the notice while the dialog exists, then presses OK.
            if (test.box == Shown::Dialog)
                User::InDialog(older_file_dialog::Dialog, [&](HWND dialog) {
                    char text[300];
                    GetDlgItemText(dialog, older_file_dialog::NoticeText, text, sizeof text);
                    told = text;
                    User::Press(dialog, IDOK);
                });
            EXPECT_EQ(LoadMotionFile(rig, file.c_str(), {}), test.loads);
            if (!test.loads) ExpectSame(before, RigImage(rig));
            const bool tells = test.textId != 0;
            // The bool counts as 0 or 1, so exactly one report is wanted in the right place and
            // none in the other. For the damaged file and a quiet host that is 0 in User::log and
            // 1 in the host's log.
            ASSERT_EQ(User::log.size(), tells && !quiet);
            ASSERT_EQ(core->LogEntries().size(), tells && quiet);
            if (!tells) continue;
            if (quiet) {
                EXPECT_EQ(core->LogEntries()[0].kind, test.log);
                told = core->LogEntries()[0].text;
            } else {
                EXPECT_EQ(User::log[0].kind, test.box);
                if (test.box == Shown::Box) told = User::log[0].text;
            }
            EXPECT_EQ(told, file + "\n" + LoadResourceCStr(test.textId).Data() + "\n");
        }
    }
}

// Cuts, other bytes, and numbers driven to extremes: each file is refused, and changes nothing, or is loaded
// to a rig that works and can be brought back.
class DamagedRigFiles : public MotionFiles, public testing::WithParamInterface<const char*> {};

INSTANTIATE_TEST_SUITE_P(Of, DamagedRigFiles, testing::Values("kav", "stp", "fig"),
                         [](const auto& test) { return std::string(test.param); });

TEST_P(DamagedRigFiles, CostNothing) {
    const std::string kind = GetParam();
    file = TemporaryFolder() + "/damaged." + kind;
    // The model has a tail link that the rig below isn't given, so a load that succeeds has to
    // change the structure too, and undo has to take that back.
    KavMaster& model = MakeWalkingRig(2, {.tailLinks = 1});
    ASSERT_TRUE(kind == "kav"   ? model.SaveKavFile(file.c_str(), false, false, nullptr, nullptr)
                : kind == "stp" ? model.SaveStpFile(file.c_str())
                                : model.SaveFigFile(file.c_str()));
    const std::string whole = ReadAll(file);
    KavMaster& rig = MakeWalkingRig(2);
    const RigImage before(rig, 0, 0);
    // A fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(5);
    int refused = 0;
    for (int i = 0; i < 50; ++i) {
        std::string bytes = whole;
        // The damage is done here, inside the trace: the call changes bytes and returns the words
        // that describe the change. Without this line the whole file would be tried 50 times.
        SCOPED_TRACE(kind == "kav" ? Damage(bytes, random) : DamageText(bytes, random));
        WriteAll(file, bytes);
        if (kind == "fig" ? rig.LoadFigFile(file.c_str(), false, false) : Load(rig, i % 4 == 0)) {
            EXPECT_TRUE(theHold.Undo());
        } else {
            ++refused;
        }
        // Refused or undone, the rig must look as it did at the start. The comparison is made in
        // every fourth round, 13 of the 50, and still covers the rounds before it, as the rig is
        // never made anew.
        if (i % 4 == 0) ExpectSame(before, RigImage(rig, 0, 0));
        if (HasFailure()) return;
    }
    // At least 11 files must be refused; otherwise the damage would be too mild to test anything.
    EXPECT_GT(refused, 10);
}

}  // namespace
