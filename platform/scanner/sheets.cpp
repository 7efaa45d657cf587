#include "platform/scanner/sheets.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <new>
#include <set>
#include <stdexcept>
#include <string_view>

#include "platform/scanner/picture_files.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

constexpr double MinMillimetres = 10;
constexpr double MaxWidth = 304.8;
constexpr double MaxLength = 432.6;

struct SheetFiles {
    std::array<std::string, 2> pictures;
    std::string size;
};

void Warn(const std::string& path, const std::string& text) {
    std::fprintf(stderr, "%s: %s\n", path.c_str(), text.c_str());
}

std::string Extension(const fs::path& path) {
    std::string extension = path.extension().string();
    std::transform(extension.begin(), extension.end(), extension.begin(),
                   [](unsigned char character) { return static_cast<char>(std::tolower(character)); });
    return extension;
}

bool IsPicture(std::string_view extension) {
    constexpr std::string_view Extensions[] = {".png", ".jpg", ".jpeg", ".pbm", ".pgm", ".ppm"};
    return std::find(std::begin(Extensions), std::end(Extensions), extension) != std::end(Extensions);
}

// Files by sheet: "01" for 01-front.png, 01-back.png and 01.txt.
std::map<std::string, SheetFiles> FindSheets(const fs::path& folder) {
    constexpr std::string_view Endings[] = {"-front", "-back"};
    std::map<std::string, SheetFiles> sheets;
    std::map<std::string, std::string> sizes;
    const std::set<fs::path> paths(fs::directory_iterator(folder), {});
    for (const fs::path& path : paths) {
        const std::string stem = path.stem().string();
        const std::string extension = Extension(path);
        if (extension == ".txt") {
            sizes[stem] = path.string();
        } else if (IsPicture(extension)) {
            const auto ending = std::find_if(std::begin(Endings), std::end(Endings),
                                             [&](std::string_view text) { return stem.ends_with(text); });
            if (ending == std::end(Endings)) {
                Warn(path.string(), "not scanned: its name ends neither in -front nor in -back");
                continue;
            }
            const std::string name = stem.substr(0, stem.size() - ending->size());
            std::string& picture = sheets[name].pictures[ending - std::begin(Endings)];
            if (picture.empty()) {
                picture = path.string();
            } else {
                Warn(path.string(), "not scanned: " + picture + " is that side of the sheet");
            }
        }
    }
    for (auto& [name, files] : sheets) {
        files.size = sizes.contains(name) ? sizes[name] : std::string();
    }
    return sheets;
}

void ReadSize(const std::string& path, Sheet& sheet) {
    std::ifstream file(path);
    double width = 0;
    double length = 0;
    if (!(file >> width >> length) || !(width >= MinMillimetres && width <= MaxWidth) ||
        !(length >= MinMillimetres && length <= MaxLength)) {
        Warn(path, "no width and length in millimetres that the scanner takes; the sheet counts as A4");
        return;
    }
    sheet.width = UnitsFromMillimetres(width);
    sheet.length = UnitsFromMillimetres(length);
}

bool LoadPictures(const std::array<std::string, 2>& paths, Sheet& sheet) {
    for (std::size_t side = 0; side < paths.size(); ++side) {
        if (paths[side].empty()) {
            continue;
        }
        try {
            sheet.pictures[side] = std::make_shared<const Bitmap>(ReadPictureFile(paths[side]));
        } catch (const std::bad_alloc&) {
            Warn(paths[side], "sheet left out: not enough memory");
            return false;
        } catch (const std::exception& error) {
            Warn(paths[side], std::string("sheet left out: ") + error.what());
            return false;
        }
    }
    return true;
}

} // namespace

std::vector<Sheet> SheetsFromFolder(const std::string& folder) {
    std::vector<Sheet> sheets;
    try {
        for (const auto& [name, files] : FindSheets(folder)) {
            Sheet sheet;
            sheet.name = name;
            if (!files.size.empty()) {
                ReadSize(files.size, sheet);
            }
            sheet.load = [paths = files.pictures](Sheet& self) { return LoadPictures(paths, self); };
            sheets.push_back(std::move(sheet));
        }
    } catch (const fs::filesystem_error& error) {
        Warn(folder, "no sheets: " + error.code().message());
    }
    return sheets;
}

} // namespace platform
