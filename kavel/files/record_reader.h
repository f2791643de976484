// Values of nested records from the tagged stream. What makes no sense fails the stream, which then ends
// every list that is read.
#pragma once

#include "kavel/engine/keys/io_processor.h"
#include "platform/host/files/assets.h"

namespace kavel {

class RecordReader {
  protected:
    explicit RecordReader(IOProcessor& stream) : stream(stream) {}

    int ReadInt();
    int ReadInt(int low, int high);
    float ReadFloat();
    int ReadCount();
    int ReadTime();
    // In the lines of former versions, for a time with a number before them.
    std::string ReadWord(bool behindNumber);

    static AssetUser AssetOf(const std::string& text);  // a scene has its id, a file its name

    IOProcessor& stream;
};

}  // namespace kavel
