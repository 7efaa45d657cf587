// A whole scanning program without host/: the front of each sheet becomes a grey picture, page1.pgm, page2.pgm, ...
#include <cerrno>
#include <cstdint>
#include <dlfcn.h>
#include <fstream>
#include <iostream>

enum Message { GetLong = 0x310, SetLong = 0x321, StartDriver = 0x520, Data = 0x602, ForwardTags, IsPaperLoaded };
enum Open { NewDriver = 0x510, NewStack, NewPage, NewZone };
enum Close { EndDriver = 0x530, EndStack, EndPage, EndZone };
enum Setting { ImageWidth = 256, ImageLength, BitsPerSample, TagAutoSize = 1403 };
constexpr int NoPaper = 1, EndOfData = -4522;

struct ModuleRecord {
    int (*entry)(void* instance, int message, intptr_t parameter1, intptr_t parameter2);
    intptr_t word1;
    void* instance;
    intptr_t word2;
} driver, level; // the host needs nothing of what stands in the second

template <class Value = int> int Send(int message, intptr_t parameter1 = 0, Value parameter2 = 0) {
    const int answer = driver.entry(driver.instance, message, parameter1, intptr_t(parameter2));
    if (answer >= 0) return answer;
    return answer >> 16 == EndOfData ? EndOfData : throw answer >> 16;
}

int main(int, char** arguments) try {
    if (void* const module = dlopen(arguments[1] ? arguments[1] : "TQ7730X.pxn", RTLD_NOW)) // the driver's file
        driver.entry = reinterpret_cast<decltype(driver.entry)>(dlsym(module, "PixMain"));
    if (!driver.entry) return std::cout << dlerror() << '\n', 1;
    Send(NewDriver, 0, &driver);
    Send(StartDriver);
    Send(SetLong, BitsPerSample, 8);
    Send(SetLong, TagAutoSize, 1);
    for (int page = 1, paper, width, length;; ++page) {
        Send(NewStack, 0, &level);
        Send(IsPaperLoaded, 1, &paper);
        if (paper == NoPaper) break;
        Send(NewPage, 0, &level);
        Send(NewZone, 0, &level);
        Send(ForwardTags);
        Send(GetLong, ImageWidth, &width);
        Send(GetLong, ImageLength, &length);
        std::ofstream file("page" + std::to_string(page) + ".pgm");
        file << "P5 " << width << ' ' << length << " 255\n";
        char block[0xFFFF];
        for (int count; (count = Send(Data, sizeof block, block)) != EndOfData; file.write(block, count))
            for (char& pixel : block) pixel = ~pixel; // the driver's 0 is white, the file's is black
        if (!file.flush()) throw errno;
        for (const int message : {EndZone, EndPage, EndStack}) Send(message);
    }
    return Send(EndDriver); // closes what is open
} catch (int error) {
    std::cout << "Error " << error << '\n';
    driver.entry(driver.instance, EndDriver, 0, 0);
    return 1;
}
