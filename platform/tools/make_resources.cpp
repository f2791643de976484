// make_resources OUT IN...: checks the resource sources with the loader's own reader and joins them.
#include <cstdio>
#include <string>

#include "platform/windows/resources.h"
#include "platform/windows/runtime.h"

namespace {

int Fail(const std::string& message) {
    std::fprintf(stderr, "%s\n", message.c_str());
    return 1;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 2) return Fail("usage: make_resources OUT IN...");
    std::string joined;
    Resources resources;
    for (int i = 2; i < argc; ++i) {
        std::FILE* file = OpenFile(argv[i], "r");
        if (!file) return Fail(std::string(argv[i]) + ": cannot be read");
        std::string text;
        char block[65536];
        while (std::size_t count = std::fread(block, 1, sizeof block, file)) text.append(block, count);
        std::fclose(file);
        std::string error = ReadResources(text, argv[i], resources);
        if (!error.empty()) return Fail(error);
        joined += text + "\n";
    }
    std::FILE* out = OpenFile(argv[1], "w");
    if (!out) return Fail(std::string(argv[1]) + ": cannot be written");
    bool written = std::fwrite(joined.data(), 1, joined.size(), out) == joined.size();
    if (std::fclose(out) != 0 || !written) {
        RemoveFile(argv[1]);
        return Fail(std::string(argv[1]) + ": cannot be written");
    }
    return 0;
}
