#include <cstdio>
int main(int argc, char** argv) {
    std::FILE* out = argc > 1 ? std::fopen(argv[1], "w") : nullptr;
    return out ? std::fclose(out) : 1;
}
