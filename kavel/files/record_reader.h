// Values of nested records from the tagged stream. What makes no sense fails the stream, which then ends
// every list that is read.
#pragma once

#include <string>
#include <utility>

#include "kavel/engine/keys/io_processor.h"
#include "platform/host/files/assets.h"

namespace kavel {

class RecordReader {
  protected:
    // path: of the file that is read; a scene has none.
    explicit RecordReader(IOProcessor& stream, std::string path = {})
        : stream(stream), path(std::move(path)) {}

    int ReadInt();
    int ReadInt(int low, int high);
    float ReadFloat();
    int ReadCount();
    int ReadTime();
    // In the lines of former versions, for a time with a number before them.
    std::string ReadWord(bool behindNumber);

    // A scene has its id, a file its name. What was sent along with a file lies beside it.
    AssetUser AssetOf(const std::string& text) const;

    IOProcessor& stream;

  private:
    const std::string path;
};

}  // namespace kavel
