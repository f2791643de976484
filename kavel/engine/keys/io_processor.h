// The tagged stream: one serialiser for text files, binary files and scenes. A codec is written once against
// it and runs unchanged over all three.
//
// A document is a sequence of tags, numbers that name what follows, and values. Text files have one of them a
// line, and some tags as words; floats keep six decimals, whatever the locale. In scenes every tag is a
// chunk: a writer ends each tag after its values, and who walks the chunks of a scene leaves them.
//
// The status is sticky: after a failure or the end of the data reads leave their destinations alone, so that
// a codec reads a whole section and asks once at the end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>

#include "platform/windows/new_file.h"

class ILoad;
class ISave;

namespace kavel {

class IOProcessor {
  public:
    enum Mode : int { Closed = 0, Text = 1, Binary = 2, Scene = 3 };
    enum Status : int { Good = 0, AtEnd = 1, Failed = 2 };

    constexpr IOProcessor() = default;
    virtual ~IOProcessor() = default;
    IOProcessor(const IOProcessor&) = delete;
    IOProcessor& operator=(const IOProcessor&) = delete;

    // Opening. The first forms are for files, in text or binary mode. A file that is written takes the place
    // of a former one when it is closed, if nothing failed: until then that stays as it was.
    bool OpenForRead(Mode mode, const char* path);
    bool OpenForWrite(Mode mode, const char* path);
    void OpenForRead(ILoad& load);
    void OpenForWrite(ISave& save);
    bool Close();  // false: something failed, or not all that was written has arrived

    Mode GetMode() const { return stream.mode; }
    Status GetError() const { return stream.status; }
    bool IsGood() const { return stream.mode != Closed && stream.status == Good; }
    void SetFailed() { stream.status = Failed; }  // what was read makes no sense
    std::size_t BytesLeft() const;                // of a binary file or a scene's chunk
    void GoBackTo(std::size_t formerBytesLeft);   // reads a part of a binary file once more

    // Tags. 0 when there is none to read; the status says why.
    std::uint16_t ReadTag();
    void WriteTag(std::uint16_t tag);
    void EndTag();

    // Values.
    void ReadInt(int* value);
    void WriteInt(int value);
    void ReadFloat(float* value);
    void WriteFloat(float value);
    void ReadPoint3(float value[3]) { ReadFloats(value, 3); }
    void WritePoint3(const float value[3]) { WriteFloats(value, 3); }
    void ReadFloat4(float value[4]) { ReadFloats(value, 4); }
    void WriteFloat4(const float value[4]) { WriteFloats(value, 4); }
    void ReadMatrix(float value[16]);
    void WriteMatrix(const float value[16]);

    // Texts. What doesn't fit a buffer is dropped. In text files they are one line each, and lose line feeds.
    void ReadString(char* buffer, int size);
    void ReadString(std::string* text);
    void WriteString(const std::string& text);
    bool ReadLine(std::string* line);  // of a text file, without its line feed
    // Of a text file. What else its line holds belongs to the next value.
    void ReadWord(std::string* word);

    // A whole file inside a binary file or a scene. A missing or empty one can't be written, and fails the
    // stream. One that is read is taken from the stream even if its path takes no file.
    bool WriteFileContents(const char* path);
    bool ReadFileContents(const char* path);

  protected:
    // The words that stand for tags in text files. Other words are read as numbers, other tags written so.
    virtual bool WordToId(const std::string& word, std::uint16_t* tag) const;
    virtual const char* IdToWord(std::uint16_t tag) const;  // null: none

  private:
    struct FileCloser {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    struct Stream {
        Mode mode = Closed;
        Status status = Good;
        std::unique_ptr<std::FILE, FileCloser> file;  // that is read
        NewFile written;
        std::size_t bytesLeft = 0;  // of a binary file that is read
        ILoad* load = nullptr;
        ISave* save = nullptr;
    };

    bool NextLine(std::string* line);
    bool NextString(std::string* text);
    bool ReadBytes(void* bytes, std::size_t count);
    void WriteBytes(const void* bytes, std::size_t count);
    void WriteLine(const std::string& line);
    void ReadFloats(float* values, int count);
    void WriteFloats(const float* values, int count);

    Stream stream;
};

// Motion, figures, footsteps, copies and capture parameters. Only one file or scene uses it at a time.
inline constinit IOProcessor FileStream;
inline constinit IOProcessor SettingsStream;

}  // namespace kavel
