/*
 * Writes values through the tagged stream and reads them back in text, binary and scene mode, and
 * checks exact bytes, bad input and files on disk. Most tests use a StreamFile: Write runs a
 * function against the shared FileStream and leaves the result in bytes, which a test may replace
 * or cut, and Read runs another function over them and returns the final status. Reads have to
 * follow the order of the writes. Some tests also change process-wide state, the locale or
 * fileReading, and put it back at the end.
 */
#include "kavel/engine/keys/io_processor.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cmath>
#include <cstring>
#include <filesystem>

#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/math/values.h"
#include "tests/kavel/files/stream_file.h"

namespace kavel {
namespace {

// Reads in binary, so that line ends arrive unchanged. A file that cannot be opened gives an empty
// string.
std::string Contents(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

constexpr IOProcessor::Mode kModes[] = {IOProcessor::Text, IOProcessor::Binary, IOProcessor::Scene};

TEST(TaggedStream, GivesBackEveryKindOfValueInAllBackEnds) {
    for (const IOProcessor::Mode mode : kModes) {
        SCOPED_TRACE(mode);
        const Matrix matrix = {{1, -2.5f, 1e-3f, 3e38f}, {0, 6, 7, 8}, {9, 10, 11, 12}, {13, 14, 15, -1e6f}};
        StreamFile file(mode);
        file.Write([&] {
            // The smallest int has to be written as a difference, since 2147483648 does not fit
            // into an int.
            FileStream.WriteInt(-2147483647 - 1);
            FileStream.WriteFloat(0.1234567f);
            FileStream.WritePoint3(matrix.Floats() + 1);
            FileStream.WriteMatrix(matrix.Floats());
            FileStream.WriteString("");
            FileStream.WriteString("Figure \xC3\xBC");
        });
        EXPECT_TRUE(file.written);

        int number = 0;
        float decimals = 0;
        Vec point = {};
        Matrix read = {};
        // The second text has 9 bytes, as its last character takes two. The buffer has room for 8
        // and the terminator, which would split that character, so it is left out whole and 7
        // bytes remain.
        char nothing[8] = "full", cut[9] = "";
        EXPECT_EQ(file.Read([&] {
            FileStream.ReadInt(&number);
            FileStream.ReadFloat(&decimals);
            FileStream.ReadPoint3(point.Floats());
            FileStream.ReadMatrix(read.Floats());
            FileStream.ReadString(nothing, sizeof nothing);
            FileStream.ReadString(cut, sizeof cut);
        }),
                  IOProcessor::Good);
        EXPECT_TRUE(file.atEnd);
        EXPECT_EQ(number, -2147483647 - 1);
        // Text keeps six decimals, the other modes keep the float bit by bit.
        EXPECT_EQ(decimals, mode == IOProcessor::Text ? 0.123457f : 0.1234567f);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(point[i], matrix[i + 1]);
        for (int i = 0; i < 16; ++i) EXPECT_EQ(read[i], matrix[i]);
        EXPECT_STREQ(nothing, "");
        EXPECT_STREQ(cut, "Figure ") << "whole characters only, and all of the text is consumed";
    }
}

TEST(TaggedStream, TextFilesLookTheSameInEveryLocaleAndHaveSomeTagsAsWords) {
    // The name is copied because later calls of setlocale may overwrite the string it returned.
    const std::string former = std::setlocale(LC_NUMERIC, nullptr);
    // A locale that is not installed changes nothing, so the last one available is in force for
    // the writing.
    for (const char* commaLocale : {"de_DE.UTF-8", "fr_FR.UTF-8"}) std::setlocale(LC_NUMERIC, commaLocale);
    StreamFile file(IOProcessor::Text);
    file.Write([] {
        FileStream.WriteTag(400);
        FileStream.WriteInt(52);
        FileStream.WriteTag(12);
        const Point quat = {0.5f, -0.25f, 0, 1};
        FileStream.WriteFloat4(quat.Floats());
        FileStream.WriteString("two\nlines\n\n");
        FileStream.EndTag();
    });
    std::setlocale(LC_NUMERIC, former.c_str());
    // Tag 400 has a word, 12 has none and appears as a number. The line break inside the text
    // becomes a space and those at its end go, since a text takes up one line.
    EXPECT_EQ(file.bytes, "VERSION\n52\n12\n0.500000 -0.250000 0.000000 1.000000\ntwo lines\n");

    StreamFile binary(IOProcessor::Binary);
    binary.Write([] {
        FileStream.WriteTag(400);
        FileStream.WriteString("a\n");
    });
    // The tag is two bytes, low one first: 400 is 0x190. Then come the length 2 in four bytes and
    // the text itself, here with its line break kept.
    EXPECT_EQ(binary.bytes, std::string("\x90\x01\x02\0\0\0a\n", 8));
}

TEST(TaggedStream, ReadsTagsAsWordsAndNumbers) {
    StreamFile file(IOProcessor::Text);
    // Leading blanks and whatever follows the word on its line are skipped. An unknown word gives
    // 0, 65535.7 loses its fraction and 1e30, too large for a tag, gives 0. The last line counts
    // without a line break at its end.
    file.bytes = "VERSION\r\n  KEYFF rest\n12\nabc\n65535.7\n1e30\nfirst line\nsecond";
    std::string first, second;
    file.Read([&] {
        for (const int tag : {400, 204, 12, 0, 65535, 0}) EXPECT_EQ(FileStream.ReadTag(), tag);
        EXPECT_TRUE(FileStream.ReadLine(&first));
        EXPECT_TRUE(FileStream.ReadLine(&second));
        EXPECT_FALSE(FileStream.ReadLine(&second));
    });
    EXPECT_EQ(first, "first line");
    EXPECT_EQ(second, "second");
}

// Replaces the words for tags in both directions. The two methods have to agree, or a written tag
// would not be found again.
struct OtherWords : IOProcessor {
    bool WordToId(const std::string& word, std::uint16_t* tag) const override {
        if (word != "CLIPS") return false;
        *tag = 802;
        return true;
    }
    const char* IdToWord(std::uint16_t tag) const override { return tag == 802 ? "CLIPS" : nullptr; }
};

TEST(TaggedStream, CanHaveWordsOfItsOwn) {
    const std::string path = TemporaryFolder() + "/words";
    OtherWords stream;
    ASSERT_TRUE(stream.OpenForWrite(IOProcessor::Text, path.c_str()));
    for (const int tag : {802, 200}) stream.WriteTag(std::uint16_t(tag));
    stream.WriteString("STEPS");
    EXPECT_TRUE(stream.Close());
    ASSERT_TRUE(stream.OpenForRead(IOProcessor::Text, path.c_str()));
    // Tag 200 has no word here and goes through the file as a number, while STEPS is not among the
    // words and reads as 0.
    for (const int tag : {802, 200, 0}) EXPECT_EQ(stream.ReadTag(), tag);
}

TEST(TaggedStream, LeavesDestinationsAloneAfterTheEndOrAFailure) {
    struct Case {
        IOProcessor::Mode mode;
        std::string bytes;
        IOProcessor::Status status;
    };
    // The failures are a word, an empty line and a number too large for an int. The seven binary
    // bytes hold one whole int and three bytes of the next, which counts as the end and not as a
    // failure.
    const Case cases[] = {
        {IOProcessor::Text, "", IOProcessor::AtEnd},
        {IOProcessor::Text, "1\n", IOProcessor::AtEnd},
        {IOProcessor::Text, "1\nword\n3\n", IOProcessor::Failed},
        {IOProcessor::Text, "1\n\n3\n", IOProcessor::Failed},
        {IOProcessor::Text, "1\n99999999999\n3\n", IOProcessor::Failed},
        {IOProcessor::Binary, std::string("\1\0\0\0\2\0\0", 7), IOProcessor::AtEnd},
        {IOProcessor::Scene, "", IOProcessor::AtEnd},
    };
    for (const Case& test : cases) {
        StreamFile file(test.mode);
        file.bytes = test.bytes;
        // The first value already is the 1 that the files hold, so the same expectation serves the
        // empty files. The 3 behind a bad line must not be read either: once reading has stopped,
        // later calls leave their destinations as they are.
        int first = 1, second = 7, third = 7;
        Point quat = {7, 7, 7, 7};
        char text[4] = "abc";
        EXPECT_EQ(file.Read([&] {
            FileStream.ReadInt(&first);
            FileStream.ReadInt(&second);
            FileStream.ReadInt(&third);
            FileStream.ReadFloat4(quat.Floats());
            FileStream.ReadString(text, sizeof text);
            EXPECT_EQ(FileStream.ReadTag(), 0);
        }),
                  test.status)
            << test.bytes;
        EXPECT_EQ(first, 1);
        EXPECT_EQ(second, 7);
        EXPECT_EQ(third, 7);
        EXPECT_EQ(quat.x, 7);
        EXPECT_STREQ(text, "abc");
    }
    IOProcessor stream;
    EXPECT_FALSE(stream.OpenForRead(IOProcessor::Binary, "/no/such/file"));
    EXPECT_EQ(stream.GetError(), IOProcessor::Failed);
    EXPECT_FALSE(stream.IsGood());
}

TEST(TaggedStream, TextsHoldNothingButNumbers) {
    // The first two are words that the C number parsers accept, and 1e39 exceeds the largest
    // float, about 3.4e38.
    for (const char* text : {"nan\n", "-inf\n", "1e39\n"}) {
        StreamFile file(IOProcessor::Text);
        file.bytes = text;
        float value = 7;
        EXPECT_EQ(file.Read([&] { FileStream.ReadFloat(&value); }), IOProcessor::Failed) << text;
        EXPECT_EQ(value, 7);
    }
    StreamFile file(IOProcessor::Text);
    file.Write([] { FileStream.WriteFloat(std::nanf("")); });
    EXPECT_EQ(file.bytes, "0.000000\n") << "it has to be readable";
}

TEST(TaggedStream, TellsWhenTheDiskIsFull) {
    for (const IOProcessor::Mode mode : {IOProcessor::Text, IOProcessor::Binary}) {
        IOProcessor stream;
        // Opening this Linux device succeeds, but writes to it fail for lack of space. Output may
        // wait in a buffer until the file is closed, so the result of Close is what counts.
        if (!stream.OpenForWrite(mode, "/dev/full")) GTEST_SKIP() << "no full disk here";
        stream.WriteInt(1);
        EXPECT_FALSE(stream.Close());
    }
}

TEST(TaggedStream, LeavesTheFormerFileUntilTheNewOneIsWhole) {
    const std::string folder = TemporaryFolder() + "/folder", path = folder + "/file",
                      link = folder + "/link";
    std::filesystem::create_directory(folder);
    std::ofstream(path) << "former";
    std::filesystem::create_symlink("file", link);
    // Writes through the link. While the stream is open the target still has its former text, so
    // the new one must be kept elsewhere until Close succeeds.
    const auto write = [&](int value, bool fails) {
        IOProcessor stream;
        ASSERT_TRUE(stream.OpenForWrite(IOProcessor::Text, link.c_str()));
        stream.WriteInt(value);
        EXPECT_EQ(Contents(path), "former");
        if (fails) stream.SetFailed();
        // Leaving here destroys the stream without Close, which must not replace the file either.
        if (value == 0) return;  // never closed
        EXPECT_EQ(stream.Close(), !fails);
    };
    write(1, true);
    write(0, false);
    EXPECT_EQ(Contents(path), "former");
    write(2, false);
    EXPECT_EQ(Contents(path), "2\n");
    // Putting the new file in the place of the link itself would turn the link into a plain file
    // and leave its target outdated.
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    // The two entries are the file and its link. A temporary file from any of the three runs would
    // be a third.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2)
        << "something was left behind";
}

TEST(TaggedStream, RefusesTextsLongerThanTheFile) {
    for (const IOProcessor::Mode mode : {IOProcessor::Binary, IOProcessor::Scene})
        for (const int length : {-1, 5, 2000000000}) {
            StreamFile file(mode);
            // The first int stands where the length of a text is expected, and the second supplies
            // four bytes of text. A length of 5 is thus just one too many.
            file.Write([length] {
                FileStream.WriteInt(length);
                FileStream.WriteInt(0);
            });
            std::string text = "as before";
            EXPECT_EQ(file.Read([&text] { FileStream.ReadString(&text); }), IOProcessor::Failed);
            EXPECT_EQ(text, "as before");
        }
}

TEST(TaggedStream, OldScenesHaveNoTextsButThoseOfCopies) {
    StreamFile file(IOProcessor::Scene);
    file.Write([] { FileStream.WriteString("name"); });
    // This applies to the reading only and so is set after the writing. At this version a text in
    // a scene is left unread unless copies are being read.
    fileReading.FileVersion = 18;
    for (const int copies : {0, 1}) {
        fileReading.ReadingCopiesFromScene = copies;
        std::string text = "as before";
        file.Read([&text] { FileStream.ReadString(&text); });
        EXPECT_EQ(text, copies ? "name" : "as before");
    }
    // The state is shared with all other tests.
    fileReading = {};
}

TEST(TaggedStream, CarriesWholeFiles) {
    const std::string picture = TemporaryFolder() + "/picture", copy = TemporaryFolder() + "/copy";
    std::string content(100000, 'x');
    // A line end, a zero and an end-of-file character: each would be changed or cut off if the
    // contents were treated as text.
    content += std::string("\r\n\0\x1A", 4);
    std::ofstream(picture, std::ios::binary) << content;
    for (const IOProcessor::Mode mode : {IOProcessor::Binary, IOProcessor::Scene}) {
        StreamFile file(mode);
        file.Write([&] {
            // The second copy is for the path that cannot be created. Its bytes still have to be
            // skipped, or the int behind it would be read from the middle of the picture.
            for (int i = 0; i < 2; ++i) EXPECT_TRUE(FileStream.WriteFileContents(picture.c_str()));
            FileStream.WriteInt(5);
        });
        int behind = 0;
        file.Read([&] {
            EXPECT_TRUE(FileStream.ReadFileContents(copy.c_str()));
            EXPECT_FALSE(FileStream.ReadFileContents("/no/such/folder/copy"));
            FileStream.ReadInt(&behind);
        });
        EXPECT_TRUE(Contents(copy) == content);
        EXPECT_EQ(behind, 5) << "also behind a file that could not be made";

        // Less than one of the two copies is left, so the contents end too early.
        file.bytes.resize(file.bytes.size() / 2 - 100);
        EXPECT_NE(file.Read([&copy] { EXPECT_FALSE(FileStream.ReadFileContents(copy.c_str())); }),
                  IOProcessor::Good);
    }
    // Opening for output empties the picture.
    std::ofstream(picture, std::ios::binary).close();
    StreamFile file(IOProcessor::Binary);
    file.Write([&picture] { EXPECT_FALSE(FileStream.WriteFileContents(picture.c_str())); });
    EXPECT_EQ(file.bytes, "") << "an empty file";
    EXPECT_FALSE(file.written);
}

TEST(RecordIO, OnlyTextFilesHaveLabels) {
    for (const IOProcessor::Mode mode : kModes) {
        StreamFile file(mode);
        file.Write([] {
            RecordWriteString("step0");
            // The 5 comes back as 5 and not as 1. In the modes without labels it is the only thing
            // in the file, so reading the label must consume nothing.
            RecordWriteBool(5);
        });
        char label[20] = "none";
        int flag = 0;
        file.Read([&] {
            RecordReadString(label, sizeof label);
            RecordReadBool(&flag);
        });
        EXPECT_STREQ(label, mode == IOProcessor::Text ? "step0" : "none");
        EXPECT_EQ(flag, 5);
    }
}

}  // namespace
}  // namespace kavel
