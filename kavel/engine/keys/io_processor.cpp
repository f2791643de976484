/*
 * Moves tags, numbers, texts and whole files between memory and a stdio file or a scene's ILoad or
 * ISave. Public calls come down to a few primitives: ReadBytes and WriteBytes for binary files and
 * scenes, NextLine and WriteLine for text, and ReadWord, which takes single characters itself.
 * They share one Stream, which an open call replaces whole and Close empties except for its
 * status. Which strings a scene has, and how the version tag is written, also depend on the global
 * fileReading, so its version must be set before those calls.
 */
#include "kavel/engine/keys/io_processor.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <utility>
#include <vector>

#include "kavel/engine/keys/file_reading.h"
#include "platform/host/files/scene_stream.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

static_assert(std::endian::native == std::endian::little, "values are written as they lie in memory");

constexpr std::size_t kLongestLine = 9999;   // what a line holds beyond that is dropped
constexpr std::size_t kLongestString = 999;  // in text files
constexpr int kStringsInScenesVersion = 19;  // but for copies, which always had them
constexpr int kVersionWordVersion = 13;

struct Keyword {
    const char* word;
    std::uint16_t tag;
};
constexpr std::uint16_t kVersionTag = 400;
constexpr Keyword kKeywords[] = {{"STEPS", 200}, {"SCORE", 201}, {"SCALE", 202},
                                 {"END", 203},   {"KEYFF", 204}, {"VERSION", kVersionTag}};

bool IsSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

// Takes numbers from the beginning of a text, each after white space.
class NumberReader {
  public:
    // Keeps pointers into the text, which must outlive the reader.
    explicit NumberReader(const std::string& text) : place(text.data()), end(text.data() + text.size()) {}

    template <typename Number>
    bool Read(Number* value) {
        while (place < end && IsSpace(*place)) ++place;
        // from_chars takes a minus but no plus, so one plus is skipped here. Before a minus it
        // stays, and "+-5" is refused.
        if (place + 1 < end && place[0] == '+' && place[1] != '-') ++place;
        const std::from_chars_result result = std::from_chars(place, end, *value);
        place = result.ptr;
        return result.ec == std::errc();
    }

  private:
    const char* place;
    const char* end;
};

std::string FirstWord(const std::string& line) {
    const auto begin = std::find_if_not(line.begin(), line.end(), IsSpace);
    return std::string(begin, std::find_if(begin, line.end(), IsSpace));
}

// The range is checked before the cast, and NaN fails it. Fractions are cut and negative numbers
// wrap: "200.7" gives 200, "-1" gives 65535. Anything else gives 0.
std::uint16_t NumberOfWord(const std::string& word) {
    double number = 0;
    const bool isTag = NumberReader(word).Read(&number) && number > -65536 && number < 65536;
    return isTag ? std::uint16_t(int(number)) : 0;
}

}  // namespace

// Opening

bool IOProcessor::OpenForRead(Mode mode, const char* path) {
    stream = {};
    stream.mode = mode;
    stream.file.reset(OpenFile(path, mode == Binary ? "rb" : "r"));
    if (!stream.file) {
        stream.status = Failed;
        return false;
    }
    // Only binary files are measured; the end of a text file shows when a line is read. If ftell
    // fails with -1, the size counts as 0 and the first read reports AtEnd.
    if (mode == Binary) {
        std::fseek(stream.file.get(), 0, SEEK_END);
        stream.bytesLeft = std::size_t(std::max(std::ftell(stream.file.get()), 0L));
        std::rewind(stream.file.get());
    }
    return true;
}

bool IOProcessor::OpenForWrite(Mode mode, const char* path) {
    stream = {};
    stream.mode = mode;
    stream.written = NewFile(path, mode == Binary ? "wb" : "w");
    if (!stream.written.Stream()) stream.status = Failed;
    return stream.status != Failed;
}

// The load is borrowed, not owned: it must live until Close or the next opening.
void IOProcessor::OpenForRead(ILoad& load) {
    stream = {};
    stream.mode = Scene;
    stream.load = &load;
}

void IOProcessor::OpenForWrite(ISave& save) {
    stream = {};
    stream.mode = Scene;
    stream.save = &save;
}

// The stream is emptied first, so that its file is closed on return whatever happens, and only the
// status is put back for GetError. Having read to the end is no failure: AtEnd still returns true.
bool IOProcessor::Close() {
    Stream closed = std::exchange(stream, {});
    if (closed.written.Stream() && closed.status != Failed && !closed.written.Keep()) closed.status = Failed;
    stream.status = closed.status;
    return stream.status != Failed;
}

std::size_t IOProcessor::BytesLeft() const {
    return stream.load ? stream.load->BytesLeft() : stream.bytesLeft;
}

// Takes what BytesLeft gave earlier. With 100 then and 60 now, it seeks 40 bytes back. A smaller
// number than the present one would lead forwards and fails the stream, as does a status of AtEnd.
void IOProcessor::GoBackTo(std::size_t formerBytesLeft) {
    if (!IsGood() || stream.mode != Binary || formerBytesLeft < stream.bytesLeft) return SetFailed();
    const long way = long(formerBytesLeft - stream.bytesLeft);
    if (std::fseek(stream.file.get(), -way, SEEK_CUR) != 0) return SetFailed();
    stream.bytesLeft = formerBytesLeft;
}

// Bytes and lines

bool IOProcessor::ReadBytes(void* bytes, std::size_t count) {
    if (!IsGood()) return false;
    // Asked before anything is taken: an int with only 2 bytes left gives AtEnd, and those 2 stay
    // unread.
    if (BytesLeft() < count) {
        stream.status = AtEnd;
    } else if (stream.load) {
        // The cast relies on the load's result codes having the same numbers as Status.
        stream.status = Status(stream.load->ReadBytes(bytes, count));
    } else if (stream.file) {
        stream.bytesLeft -= count;
        if (std::fread(bytes, 1, count, stream.file.get()) != count) stream.status = Failed;
    }
    return stream.status == Good;
}

// Doesn't look at the status first. Writes after a failure are still tried, but none sets the
// status back to Good, so asking once at the end is enough.
void IOProcessor::WriteBytes(const void* bytes, std::size_t count) {
    if (stream.save) {
        if (stream.save->WriteBytes(bytes, count) != IO_OK) stream.status = Failed;
    } else if (!stream.written.Stream() || std::fwrite(bytes, 1, count, stream.written.Stream()) != count) {
        stream.status = Failed;
    }
}

bool IOProcessor::NextLine(std::string* line) {
    line->clear();
    if (!IsGood() || stream.mode != Text) return false;
    std::FILE* file = stream.file.get();
    int c = std::getc(file);
    // Only an end before the first character counts as AtEnd. A last line without a line feed is
    // still returned as good, and the call after it reports the end.
    if (c == EOF) stream.status = std::ferror(file) ? Failed : AtEnd;
    for (; c != EOF && c != '\n'; c = std::getc(file))
        if (line->size() < kLongestLine) line->push_back(char(c));
    return stream.status == Good;
}

void IOProcessor::WriteLine(const std::string& line) {
    WriteBytes(line.data(), line.size());
    WriteBytes("\n", 1);
}

// Tags

std::uint16_t IOProcessor::ReadTag() {
    std::uint16_t tag = 0;
    if (!IsGood()) return 0;
    if (stream.load) {
        stream.status = Status(stream.load->NextChunk());
        if (stream.status == Good) tag = std::uint16_t(stream.load->ChunkId());
    } else if (stream.mode == Binary) {
        ReadBytes(&tag, sizeof tag);
    } else if (std::string line; NextLine(&line)) {
        const std::string word = FirstWord(line);
        // A blank line fails the stream. A word that is neither keyword nor number gives 0 and
        // leaves the status good, so a caller tells it from the end by the status.
        if (word.empty()) stream.status = Failed;
        if (!WordToId(word, &tag)) tag = NumberOfWord(word);
    }
    return tag;
}

void IOProcessor::WriteTag(std::uint16_t tag) {
    if (stream.save) {
        stream.save->StartChunk(tag);
    } else if (stream.mode == Binary) {
        WriteBytes(&tag, sizeof tag);
    } else {
        const char* word = IdToWord(tag);
        WriteLine(word ? word : std::to_string(tag));
    }
}

// Closes the chunk that WriteTag started. Files have no chunks, so there it does nothing.
void IOProcessor::EndTag() {
    if (stream.save) stream.save->FinishChunk();
}

bool IOProcessor::WordToId(const std::string& word, std::uint16_t* tag) const {
    const auto found = std::find_if(std::begin(kKeywords), std::end(kKeywords),
                                    [&word](const Keyword& keyword) { return word == keyword.word; });
    if (found == std::end(kKeywords)) return false;
    *tag = found->tag;
    return true;
}

const char* IOProcessor::IdToWord(std::uint16_t tag) const {
    // For versions below 13 WriteTag then puts the number 400 in place of the word. ReadTag
    // understands both, whatever the version.
    if (tag == kVersionTag && fileReading.FileVersion < kVersionWordVersion) return nullptr;
    const auto found = std::find_if(std::begin(kKeywords), std::end(kKeywords),
                                    [tag](const Keyword& keyword) { return tag == keyword.tag; });
    return found == std::end(kKeywords) ? nullptr : found->word;
}

// Numbers

void IOProcessor::ReadInt(int* value) {
    int read = 0;
    if (stream.mode != Text) {
        if (ReadBytes(&read, sizeof read)) *value = read;
    } else if (std::string line; NextLine(&line)) {
        // Only the beginning of the line has to be a number: "12.7" gives 12, while "3000000000"
        // doesn't fit an int and fails.
        if (NumberReader(line).Read(&read))
            *value = read;
        else
            stream.status = Failed;
    }
}

void IOProcessor::WriteInt(int value) {
    if (stream.mode == Text)
        WriteLine(std::to_string(value));
    else
        WriteBytes(&value, sizeof value);
}

void IOProcessor::ReadFloat(float* value) {
    ReadFloats(value, 1);
}

void IOProcessor::WriteFloat(float value) {
    WriteFloats(&value, 1);
}

// At most 4 values at a time, the size of the local array. They reach the caller only when all
// have been read: a line "1 2" read as a point fails and changes none of its three values.
void IOProcessor::ReadFloats(float* values, int count) {
    constexpr int kMost = 4;
    float read[kMost];
    if (stream.mode != Text) {
        if (!ReadBytes(read, count * sizeof(float))) return;
    } else {
        std::string line;
        if (!NextLine(&line)) return;
        NumberReader numbers(line);
        for (int i = 0; i < count; ++i) {
            // from_chars also accepts "nan" and "inf", hence the second test.
            if (numbers.Read(&read[i]) && std::isfinite(read[i])) continue;
            stream.status = Failed;
            return;
        }
    }
    // What is no number would take the whole rig with it.
    std::replace_copy_if(
        read, read + count, values, [](float value) { return !std::isfinite(value); }, 0.0f);
}

void IOProcessor::WriteFloats(const float* values, int count) {
    if (stream.mode != Text) return WriteBytes(values, count * sizeof(float));
    // The longest float takes a sign, 39 digits, a point and 6 decimals, 47 characters, so the
    // conversion always fits.
    constexpr int kDecimals = 6, kLongestNumber = 64;
    std::string line;
    for (int i = 0; i < count; ++i) {
        char number[kLongestNumber];
        const double value = std::isfinite(values[i]) ? values[i] : 0;  // others are refused on reading
        const std::to_chars_result written =
            std::to_chars(number, number + kLongestNumber, value, std::chars_format::fixed, kDecimals);
        if (i > 0) line += ' ';
        line.append(number, std::size_t(written.ptr - number));
    }
    WriteLine(line);
}

// Row by row, because ReadFloats holds no more than 4 values. If the third row fails, the first 8
// values have already been replaced.
void IOProcessor::ReadMatrix(float value[16]) {
    for (int row = 0; row < 16; row += 4) ReadFloat4(value + row);
}

void IOProcessor::WriteMatrix(const float value[16]) {
    for (int row = 0; row < 16; row += 4) WriteFloat4(value + row);
}

// Texts

void IOProcessor::ReadString(char* buffer, int size) {
    if (std::string text; NextString(&text)) CopyText(buffer, size, text);
}

void IOProcessor::ReadString(std::string* text) {
    if (std::string read; NextString(&read)) *text = std::move(read);
}

bool IOProcessor::NextString(std::string* text) {
    if (stream.mode == Text) return NextLine(text);
    // Returns false but leaves the status good: the caller's text keeps its former value, and
    // reading goes on with the next value.
    if (stream.mode == Scene && fileReading.FileVersion < kStringsInScenesVersion &&
        !fileReading.ReadingCopiesFromScene)
        return false;
    int length = 0;
    ReadInt(&length);
    // Checked before the resize, so that a senseless length fails the stream and doesn't ask for
    // that much memory. The sign comes first, as the cast would turn -1 into a huge size.
    if (length < 0 || std::size_t(length) > BytesLeft()) SetFailed();
    if (!IsGood()) return false;
    text->resize(std::size_t(length));
    return ReadBytes(text->data(), text->size());
}

// Skips white space before the word, even across lines, then blanks after it up to and including
// one line feed. After "NAME 5" the 5 is put back for the next read; after "NAME" alone that read
// starts on the following line. Unlike other reads it empties its destination even when the stream
// isn't good.
void IOProcessor::ReadWord(std::string* word) {
    word->clear();
    if (!IsGood() || stream.mode != Text) return;
    std::FILE* file = stream.file.get();
    int c = std::getc(file);
    while (c != EOF && IsSpace(char(c))) c = std::getc(file);
    for (; c != EOF && !IsSpace(char(c)); c = std::getc(file))
        if (word->size() < kLongestString) word->push_back(char(c));
    while (c != EOF && c != '\n' && IsSpace(char(c))) c = std::getc(file);
    if (c != EOF && c != '\n') std::ungetc(c, file);
    if (word->empty()) stream.status = AtEnd;
}

void IOProcessor::WriteString(const std::string& text) {
    if (stream.mode != Text) {
        WriteInt(int(text.size()));
        WriteBytes(text.data(), text.size());
        return;
    }
    // Line feeds at the end are cut and those inside become blanks, since one would end the value
    // early: "a\nb\n\n" is written as "a b". A text of nothing but line feeds becomes an empty
    // line.
    const std::size_t last = text.find_last_not_of('\n');
    std::string line = text.substr(0, last == std::string::npos ? 0 : last + 1);
    std::replace(line.begin(), line.end(), '\n', ' ');
    if (line.size() > kLongestString) {
        char cut[kLongestString + 1];
        line.resize(std::size_t(CopyText(cut, sizeof cut, line)));
    }
    WriteLine(line);
}

bool IOProcessor::ReadLine(std::string* line) {
    // NextLine empties its argument at once, so a local one keeps the caller's text when there is
    // no line.
    std::string read;
    if (!NextLine(&read)) return false;
    *line = std::move(read);
    return true;
}

// Files

bool IOProcessor::WriteFileContents(const char* path) {
    // The file is read whole before anything is written, because its length goes first.
    std::vector<char> contents;
    if (const std::unique_ptr<std::FILE, FileCloser> file(OpenFile(path, "rb")); file) {
        char block[1 << 16];
        while (const std::size_t count = std::fread(block, 1, sizeof block, file.get()))
            contents.insert(contents.end(), block, block + count);
        // fread returns 0 at the end and on an error alike. After an error the part already read
        // is dropped, so that it isn't stored as if it were the whole file.
        if (std::ferror(file.get())) contents.clear();
    }
    if (contents.empty() || stream.mode == Text) {
        SetFailed();
        return false;
    }
    WriteInt(int(contents.size()));
    WriteBytes(contents.data(), contents.size());
    return stream.status == Good;
}

bool IOProcessor::ReadFileContents(const char* path) {
    if (stream.mode == Text) SetFailed();
    int length = 0;
    ReadInt(&length);
    // A length of 0 is refused too, as WriteFileContents writes none. It is also what remains when
    // ReadInt fails.
    if (length < 1 || std::size_t(length) > BytesLeft()) SetFailed();
    if (!IsGood()) return false;
    std::vector<char> contents(std::size_t(length), 0);
    if (!ReadBytes(contents.data(), contents.size())) return false;

    // By now the stream stands behind the contents. False from here leaves its status good, which
    // tells a path that took no file from a broken stream.
    return WriteWholeFile(path, contents.data(), contents.size());
}

}  // namespace kavel
