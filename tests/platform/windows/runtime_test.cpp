/*
 * Checks the replacements for functions of the Windows C library: files opened as text or as
 * bytes, temporary names, comparison of texts and numbers independent of the locale. The file
 * tests write raw bytes first and read them back in both modes.
 */
#include "platform/windows/runtime.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <clocale>
#include <cstdlib>

namespace {

std::string ReadAll(const std::string& path, const char* mode) {
    std::FILE* file = OpenFile(path.c_str(), mode);
    if (!file) return "(not opened)";
    std::string text;
    // c is an int so that a byte of 255 is not mistaken for the end of the file.
    for (int c; (c = std::fgetc(file)) != EOF;) text += static_cast<char>(c);
    std::fclose(file);
    return text;
}

}  // namespace

// A carriage return is dropped only directly before a line feed; the one inside the second line
// and the one at the very end stay. The path uses a backslash, which opening and removing both
// accept.
TEST(Files, ReadingAsTextDropsTheCarriageReturnsOfLineEnds) {
    const std::string path = TemporaryFolder() + "\\lines.txt";
    std::FILE* file = OpenFile(path.c_str(), "wb");
    std::fputs("one\r\ntwo\rthree\n\r", file);
    std::fclose(file);
    EXPECT_EQ(ReadAll(path, "r"), "one\ntwo\rthree\n\r");
    EXPECT_EQ(ReadAll(path, "rb"), "one\r\ntwo\rthree\n\r");

    file = OpenFile(path.c_str(), "r");
    // Positions count the text as it is read, without the dropped characters: "one" and its line
    // feed make 4, so "two" follows. In the raw bytes, position 4 would be the line feed.
    std::fseek(file, 4, SEEK_SET);
    char word[4] = {};
    EXPECT_EQ(std::fread(word, 1, 3, file), 3u);
    EXPECT_STREQ(word, "two");
    EXPECT_EQ(std::ftell(file), 7);
    std::fclose(file);

    EXPECT_EQ(RemoveFile(path.c_str()), 0);
    EXPECT_FALSE(OpenFile(path.c_str(), "r"));
    EXPECT_FALSE(OpenFile(TemporaryFolder().c_str(), "r")) << "a folder is no file";
}

TEST(Files, TemporaryFilesLieInAFolderOfThisProcessAndUser) {
    ASSERT_STREQ(std::getenv("TEMP"), TemporaryFolder().c_str());
    struct stat about;
    ASSERT_EQ(stat(TemporaryFolder().c_str(), &about), 0);
    EXPECT_EQ(about.st_mode & 0777, 0700u);
    char* first = _tempnam(TemporaryFolder().c_str(), "ZKTZ");
    // Differs from the first name although no file was created under that one.
    char* second = _tempnam(TemporaryFolder().c_str(), "ZKTZ");
    EXPECT_STRNE(first, second);
    EXPECT_EQ(std::string(first).find(TemporaryFolder() + "/ZKTZ"), 0u);
    EXPECT_FALSE(OpenFile(first, "r")) << "the name is free";
    std::free(first);
    std::free(second);
}

TEST(Text, ComparesByByteOrWithoutCase) {
    EXPECT_LT(_mbscmp("Zebra", "apple"), 0);
    // The first byte is 195 against 122 for "z"; as a signed char it would be negative and sort
    // first.
    EXPECT_GT(_mbscmp("\xC3\xA9", "z"), 0) << "bytes are unsigned";
    EXPECT_EQ(_stricmp("Walk.KAV", "wALK.kav"), 0);
    EXPECT_EQ(_mbsnicmp("KAVfile", "kav", 3), 0);
    // An array and not a pointer to a literal, because the text is changed in place.
    char text[] = "mixed Case 1";
    EXPECT_STREQ(_mbsupr(text), "MIXED CASE 1");
}

// While a TavoLocaleHandler lives, numbers are written and read with a point. The end of the inner
// one must not bring the comma back while the outer still stands; after the outer one the comma
// returns.
TEST(Text, NumbersHaveADecimalPointWhateverTheLocaleSays) {
    const std::string make =
        "localedef -i de_DE -f UTF-8 '" + TemporaryFolder() + "/de_DE.UTF-8' >/dev/null 2>&1";
    // Building the locale needs localedef and its sources, so the test is skipped where these are
    // absent.
    if (std::system(make.c_str()) != 0) GTEST_SKIP() << "no locale with a decimal comma can be made here";
    // In a process of its own, which leaves no other locale behind.
    EXPECT_EXIT(
        {
            setenv("LOCPATH", TemporaryFolder().c_str(), 1);
            std::setlocale(LC_ALL, "de_DE.UTF-8");
            std::fprintf(stderr, "%.1f ", 2.5);
            {
                TavoLocaleHandler outer;
                { TavoLocaleHandler inner; }
                std::fprintf(stderr, "%.1f ", std::atof("2.5"));
            }
            std::fprintf(stderr, "%.1f", 2.5);
            _exit(0);
        },
        testing::ExitedWithCode(0), "2,5 2\\.5 2,5");
}
