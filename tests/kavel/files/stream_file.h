// What a codec writes through the shared stream, in any of its back ends, for reading back:
//
//     StreamFile file(IOProcessor::Binary);
//     file.Write([&] { WritePropKeyList(list); });
//     file.Read([&] { ReadPropKeyList(back); });
//
// Bytes can be cut off and changed in between.
#pragma once

#include <fstream>
#include <iterator>
#include <string>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/io_processor.h"
#include "platform/host/files/scene_stream.h"
#include "platform/windows/runtime.h"

namespace kavel {

class StreamFile {
  public:
    explicit StreamFile(IOProcessor::Mode mode) : mode(mode) {}

    template <typename WriteValues>
    void Write(WriteValues write) {
        if (mode == IOProcessor::Scene) {
            ISave save;
            FileStream.OpenForWrite(save);
            FileStream.WriteTag(1);
            write();
            FileStream.EndTag();
            bytes.assign(save.Bytes().begin(), save.Bytes().end());
        } else {
            RemoveFile(path.c_str());
            FileStream.OpenForWrite(mode, path.c_str());
            write();
        }
        written = FileStream.Close();
        if (mode == IOProcessor::Scene) return;
        std::ifstream file(path, std::ios::binary);
        bytes.assign(std::istreambuf_iterator<char>(file), {});
    }

    // The status after it. A file that was read to its end is good.
    template <typename ReadValues>
    IOProcessor::Status Read(ReadValues read) {
        ILoad load(bytes.data(), bytes.size());
        if (mode == IOProcessor::Scene) {
            FileStream.OpenForRead(load);
            FileStream.ReadTag();
        } else {
            std::ofstream(path, std::ios::binary) << bytes;
            FileStream.OpenForRead(mode, path.c_str());
        }
        read();
        const IOProcessor::Status status = FileStream.GetError();
        FileStream.ReadInt(&valueBehind);
        atEnd = FileStream.GetError() == IOProcessor::AtEnd;
        FileStream.Close();
        return status;
    }

    const IOProcessor::Mode mode;
    std::string bytes;
    bool written = false;
    bool atEnd = false;  // there was nothing left to read

  private:
    const std::string path = TemporaryFolder() + "/stream";
    int valueBehind = 0;
};

}  // namespace kavel
