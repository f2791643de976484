/*
 * Writes nested chunks with ISave and reads them back through ILoad, checking the bytes as well as
 * the calls. A chunk must be opened with NextChunk before its contents are read, and LeaveChunk
 * goes to its end however much was read. The open chunk bounds the reads and the search for
 * further chunks. Lengths that reach beyond the data have to end in an error.
 */
#include "platform/host/files/scene_stream.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

TEST(SceneStream, ReadsWhatWasWrittenAndSkipsTheRest) {
    ISave save;
    save.StartChunk(7);
    save.Write(-5);
    save.WriteText("h\xC3\xA4nd");
    save.Write(1.5f);
    save.FinishChunk();
    save.StartChunk(8);
    save.FinishChunk();
    save.StartChunk(9);
    save.WriteWideText("");
    save.StartChunk(10);
    save.Write(uint8_t{3});
    save.FinishChunk();
    save.FinishChunk();
    // Id, length, then the number: little-endian, without padding.
    const uint8_t head[] = {7, 0, 17, 0, 0, 0, 0xFB, 0xFF, 0xFF, 0xFF};
    ASSERT_EQ(std::memcmp(save.Bytes().data(), head, sizeof head), 0);

    ILoad load(save.Bytes());
    ASSERT_EQ(load.NextChunk(), IO_OK);
    EXPECT_EQ(load.ChunkId(), 7);
    int number = 0;
    std::string text;
    EXPECT_EQ(load.Read(number), IO_OK);
    EXPECT_EQ(number, -5);
    EXPECT_EQ(load.ReadText(text), IO_OK);
    EXPECT_EQ(text, "h\xC3\xA4nd");
    load.LeaveChunk();  // the float stays unread

    ASSERT_EQ(load.NextChunk(), IO_OK);
    EXPECT_EQ(load.ChunkId(), 8);
    // The search stays inside the open chunk: 8 is empty, so the end is reported although 9
    // follows.
    EXPECT_EQ(load.NextChunk(), IO_END);
    load.LeaveChunk();

    ASSERT_EQ(load.NextChunk(), IO_OK);
    EXPECT_EQ(load.ReadWideText(text), IO_OK);
    EXPECT_EQ(text, "");
    ASSERT_EQ(load.NextChunk(), IO_OK);
    EXPECT_EQ(load.ChunkId(), 10);
    uint8_t bytes[4] = {};
    uint32_t came = 0;
    EXPECT_EQ(load.ReadBytes(bytes, sizeof bytes, &came), IO_END);  // never past the end of the chunk
    EXPECT_EQ(came, 1u);
    EXPECT_EQ(bytes[0], 3);
    load.LeaveChunk();
    load.LeaveChunk();
    load.LeaveChunk();  // harmless
    EXPECT_EQ(load.NextChunk(), IO_END);
}

// A reader deep inside closes its chunk, opens the next ones itself and leaves the last for its caller.
TEST(SceneStream, AReaderMayWalkOnByItself) {
    ISave save;
    for (uint16_t id = 1; id <= 3; ++id) {
        save.StartChunk(id);
        // The product is an int, so four bytes are written, which is what Read expects for number.
        save.Write(id * 10);
        save.FinishChunk();
    }
    ILoad load(save.Bytes());
    ASSERT_EQ(load.NextChunk(), IO_OK);
    [&] {
        load.LeaveChunk();
        load.NextChunk();
        load.LeaveChunk();
        load.NextChunk();
    }();
    int number = 0;
    EXPECT_EQ(load.ChunkId(), 3);
    EXPECT_EQ(load.Read(number), IO_OK);
    EXPECT_EQ(number, 30);
    load.LeaveChunk();
    EXPECT_EQ(load.NextChunk(), IO_END);
}

TEST(SceneStream, LengthsBeyondTheDataAreErrors) {
    // Claims 9 bytes of contents but has 2. The second check cuts even the six-byte head.
    const uint8_t chunk[] = {1, 0, 9, 0, 0, 0, 1, 2};
    EXPECT_EQ(ILoad(chunk, sizeof chunk).NextChunk(), IO_ERROR);
    EXPECT_EQ(ILoad(chunk, 3).NextChunk(), IO_ERROR);

    // A negative length, one byte more than the four present, and a length that could overflow
    // when added to a position. The text is emptied on failure, not left as it was.
    for (int32_t length : {-1, 5, 0x7FFFFFFF}) {
        ISave save;
        save.StartChunk(1);
        save.Write(length);
        save.WriteBytes("abcd", 4);
        save.FinishChunk();
        ILoad load(save.Bytes());
        load.NextChunk();
        std::string text = "before";
        EXPECT_EQ(load.ReadText(text), IO_ERROR) << length;
        EXPECT_EQ(text, "");
    }
}

}  // namespace
