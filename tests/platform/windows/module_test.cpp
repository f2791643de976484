/*
 * Loads libraries from a compiled file and from text, and checks handles, paths and the error
 * messages.
 */
#include "platform/windows/module.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "tests/platform/windows/resource_library.h"

TEST(Module, OpensTheLibraryThatStandsBesideTheProgram) {
    const std::string path =
        std::filesystem::canonical("/proc/self/exe").parent_path().string() + "/kavel.dlc";
    HMODULE module = LoadLibraryA(path.c_str());
    ASSERT_TRUE(module) << LoadLibraryError();
    // The same path gives the same handle, but each load counts: two frees succeed and the third
    // fails.
    EXPECT_EQ(LoadLibraryA(path.c_str()), module);
    char name[260];
    ASSERT_EQ(GetModuleFileNameA(module, name, sizeof name), static_cast<int>(path.size()));
    EXPECT_EQ(name, path);
    EXPECT_EQ(GetModuleFileNameA(module, name, 10), 0) << "half a path is none";
    EXPECT_FALSE(GetProcAddress(module, "NoSuchEntryPoint"));
    EXPECT_TRUE(FreeLibrary(module));
    EXPECT_TRUE(FreeLibrary(module));
    EXPECT_FALSE(FreeLibrary(module));
}

TEST(Module, TellsWhyALibraryDoesNotOpen) {
    EXPECT_FALSE(LoadLibraryA("no/such/file.str"));
    EXPECT_STREQ(LoadLibraryError(), "no/such/file.str: cannot be read");
    // The record lacks its text. The file has a temporary name, so only the end of the message is
    // compared.
    EXPECT_FALSE(LibraryOf("text 1\n"));
    EXPECT_NE(std::string(LoadLibraryError()).find(":1: wrong number of words for text"), std::string::npos);
}
