// A whole scanning program without host/: the fronts of all sheets as grey pictures, page1.pgm, page2.pgm, ...
#include <cstdint>
#include <cstdio>
#include <dlfcn.h>
#include <string>
#include <vector>

struct ModuleRecord {
    int (*entry)(void* instance, int message, intptr_t parameter1, intptr_t parameter2);
    intptr_t word1;
    void* instance;
    intptr_t word2;
};

int main(int, char** arguments) { // the driver's file
    void* const module = dlopen(arguments[1], RTLD_NOW);
    ModuleRecord driver{};
    driver.entry = module ? reinterpret_cast<decltype(driver.entry)>(dlsym(module, "PixMain")) : nullptr;
    if (!driver.entry) return std::puts("No driver"), 1;
    const auto send = [&](int message, intptr_t parameter1 = 0, const void* parameter2 = nullptr) {
        return driver.entry(driver.instance, message, parameter1, reinterpret_cast<intptr_t>(parameter2));
    };
    const auto get = [&](int tag, int value = 0) { return send(0x310, tag, &value), value; };

    int error = send(0x510, 0, &driver) < 0 ? -1 : send(0x520) >> 16; // NewDriver, StartDriver
    driver.entry(driver.instance, 0x321, 258, 8);                     // SetLong BitsPerSample: grey
    for (int page = 1; error == 0; ++page) {
        ModuleRecord level{};
        int paper = 0;
        send(0x511, 0, &level);                                        // NewStack
        if (error = send(0x604, 1, &paper) >> 16; error || paper == 1) // IsPaperLoaded
            break;
        for (const int message : {0x512, 0x513, 0x603}) // NewPage, NewZone, ForwardTags
            if (!error) error = send(message, 0, &level) >> 16;
        const int width = get(256), length = get(257);
        std::vector<char> data, block(0xFFFF);
        int count = 0;
        while (!error && (count = send(0x602, block.size(), block.data())) > 0) // Data
            data.insert(data.end(), block.begin(), block.begin() + count);
        if (!error && count >> 16 != -4522) error = count >> 16;       // the end of the page's data
        for (const int message : {0x533, 0x532, 0x531}) send(message); // EndZone, EndPage, EndStack
        if (error) break;
        std::FILE* const file = std::fopen(("page" + std::to_string(page) + ".pgm").c_str(), "wb");
        if (!file) return std::puts("No file"), 1;
        std::fprintf(file, "P5 %d %d 255\n", width, length);
        std::fwrite(data.data(), 1, data.size(), file);
        std::fclose(file);
    }
    send(0x531);
    send(0x530); // EndDriver
    if (error) std::printf("Error %d\n", error);
    return error != 0;
}
