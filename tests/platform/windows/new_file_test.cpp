/*
 * Checks that a file is replaced completely or not at all. The fixture starts with a file holding
 * "former" in a folder of its own; after each attempt ExpectAlone checks the contents and that no
 * other file remains beside it.
 */
#include "platform/windows/new_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

class NewFiles : public testing::Test {
  protected:
    NewFiles() {
        std::filesystem::create_directory(folder);
        // Anyone may create and replace files here, so in the last test only the permissions of
        // the file itself forbid the change.
        std::filesystem::permissions(folder, std::filesystem::perms::all);
        std::ofstream(path) << "former";
    }
    ~NewFiles() override { std::filesystem::remove_all(folder); }

    void ExpectAlone(const std::string& contents) {
        std::ifstream file(path);
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), contents);
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1)
            << "something was left behind";
    }

    // Carries the process id so that test processes running at once do not meet, and stands before
    // path, which is built from it.
    const std::string folder =
        (std::filesystem::temp_directory_path() / ("new_file_test" + std::to_string(getpid()))).string();
    const std::string path = folder + "/file";
};

TEST_F(NewFiles, TakeTheirPlaceOnlyWhole) {
    // The temporary object ends with this statement, unfinished, and must discard what was
    // written.
    std::fputs("half", NewFile(path.c_str()).Stream());
    ExpectAlone("former");

    // A full disk: no file may grow beyond some bytes.
    rlimit former;
    getrlimit(RLIMIT_FSIZE, &former);
    // Otherwise the signal for exceeding the limit would end the process instead of letting the
    // write fail.
    const auto onSignal = std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit falls; the hard one stays, so that the former limit can be set again.
    const rlimit full = {100, former.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const std::string large(5000, 'x');
    const bool isWritten = WriteWholeFile(path.c_str(), large.data(), large.size());
    setrlimit(RLIMIT_FSIZE, &former);
    std::signal(SIGXFSZ, onSignal);
    EXPECT_FALSE(isWritten);
    ExpectAlone("former");

    EXPECT_TRUE(WriteWholeFile(path.c_str(), large.data(), large.size()));
    ExpectAlone(large);
}

TEST_F(NewFiles, ReplaceNothingThatMayNotBeChanged) {
    constexpr uid_t NOBODY = 65534;
    std::filesystem::permissions(path,
                                 std::filesystem::perms::owner_read | std::filesystem::perms::others_read);
    const bool isRoot = geteuid() == 0;  // who may change everything
    // Permissions do not stop root, so the write is tried as another user, and root returns before
    // the checks and the clean-up.
    if (isRoot) {
        ASSERT_EQ(seteuid(NOBODY), 0);
    }
    const bool isWritten = WriteWholeFile(path.c_str(), "new", 3);
    if (isRoot) {
        ASSERT_EQ(seteuid(0), 0);
    }
    EXPECT_FALSE(isWritten);
    ExpectAlone("former");
}

}  // namespace
