#include "platform/scanner/sheets.h"

#include <algorithm>
#include <atomic>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <new>
#include <set>
#include <stdexcept>
#include <string_view>
#include <utility>

#include "platform/scanner/picture_files.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

constexpr double MinMillimetres = 10;
constexpr double MaxWidth = 304.8;
constexpr double MaxLength = 432.6;
constexpr double MillimetresPerInch = 25.4;

// What desktops, cameras and photo programs keep beside pictures. Anything else could be a page.
constexpr std::string_view Companions[] = {".db", ".ini", ".xmp", ".aae"};

struct SheetFiles {
    std::array<std::string, 2> pictures;
    std::string size;
};

struct InOrder { // 2 comes before 10
    bool operator()(const std::string& a, const std::string& b) const { return strverscmp(a.c_str(), b.c_str()) < 0; }
};

void Warn(const std::string& path, const std::string& text) {
    std::fprintf(stderr, "%s: %s\n", path.c_str(), text.c_str());
}

std::atomic<int> g_LeftOut;

struct CutSheets {
    std::mutex lock;
    std::vector<std::string> pictures;
};

CutSheets& AllCutSheets() {
    static CutSheets& sheets = *new CutSheets; // a driver may end after the program's static objects
    return sheets;
}

void LeaveOut(const std::string& path, const std::string& text) {
    ++g_LeftOut;
    Warn(path, text);
}

std::string LowerCase(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(),
                   [](unsigned char character) { return static_cast<char>(std::tolower(character)); });
    return text;
}

// Cuts the ending that tells the side: a picture without one is a front.
Side TakeSide(std::string& name) {
    constexpr std::pair<std::string_view, Side> Endings[] = {{"-front", Side::Front}, {"-back", Side::Back}};
    for (const auto& [ending, side] : Endings) {
        if (name.ends_with(ending)) {
            name.resize(name.size() - ending.size());
            return side;
        }
    }
    return Side::Front;
}

// Files by sheet: "img_1" for IMG_1.jpg, img_1-back.png and IMG_1.txt.
std::map<std::string, SheetFiles, InOrder> FindSheets(const fs::path& folder) {
    std::map<std::string, SheetFiles, InOrder> sheets;
    std::map<std::string, std::string> sizes;
    const std::set<fs::path> paths(fs::directory_iterator(folder), {});
    for (const fs::path& path : paths) {
        std::string name = LowerCase(path.stem().string());
        const std::string extension = LowerCase(path.extension().string());
        std::error_code unknown;
        if (name.starts_with('.') || std::ranges::count(Companions, extension) || fs::is_directory(path, unknown)) {
            continue;
        }
        if (extension == ".txt") {
            sizes[name] = path.string();
        } else { // what is no picture is told when its sheet is fed, as with a picture that is damaged further in
            const Side side = TakeSide(name);
            std::string& picture = sheets[name].pictures[static_cast<std::size_t>(side)];
            std::string other = path.string();
            if (picture.empty() || (!IsPictureFile(picture) && IsPictureFile(other))) {
                std::swap(picture, other);
            }
            if (!other.empty()) {
                LeaveOut(other, "not scanned: " + picture + " is that side of the sheet");
            }
        }
    }
    for (auto& [name, files] : sheets) {
        files.size = sizes.contains(name) ? sizes[name] : std::string();
        if (files.pictures[0].empty()) { // a back without its front, as blank skip leaves it
            std::swap(files.pictures[0], files.pictures[1]);
        }
    }
    return sheets;
}

bool IsSheetSize(double width, double length) {
    return width >= MinMillimetres && width <= MaxWidth && length >= MinMillimetres && length <= MaxLength;
}

bool ReadSize(const std::string& path, Sheet& sheet) {
    std::ifstream file(path);
    double width = 0;
    double length = 0;
    if (!(file >> width >> length) || !IsSheetSize(width, length)) {
        Warn(path, "no width and length in millimetres that the scanner takes, such as \"210 297\"; not used");
        return false;
    }
    sheet.width = UnitsFromMillimetres(width);
    sheet.length = UnitsFromMillimetres(length);
    return true;
}

std::string Size(double width, double length) {
    char size[60];
    std::snprintf(size, sizeof size, "%.0f x %.0f mm", width, length);
    return size;
}

// As the picture's resolution tells. Where it tells nothing that the scanner takes, as with cameras, the sheet has the
// picture's shape and is as large as A4 allows.
void TakeSize(const Bitmap& picture, const std::string& path, Sheet& sheet) {
    constexpr double A4Width = 210;
    constexpr double A4Length = 297;
    constexpr double Rounding = 2;
    const bool isTold = picture.xResolution > 0 && picture.yResolution > 0;
    double width = isTold ? picture.width * MillimetresPerInch / picture.xResolution : 0;
    double length = isTold ? picture.height * MillimetresPerInch / picture.yResolution : 0;
    if (!IsSheetSize(width, length)) {
        const std::string told = isTold ? "tells " + Size(width, length) + ", which the scanner does not take"
                                        : std::string("tells no size");
        const bool lies = picture.width > picture.height;
        const double widthOfA4 = lies ? A4Length : A4Width;
        const double lengthOfA4 = lies ? A4Width : A4Length;
        const double scale = std::min(widthOfA4 / picture.width, lengthOfA4 / picture.height);
        width = std::max(picture.width * scale, MinMillimetres);
        length = std::max(picture.height * scale, MinMillimetres);
        if (widthOfA4 - width < Rounding && lengthOfA4 - length < Rounding) {
            width = widthOfA4;
            length = lengthOfA4;
        } else {
            Warn(path, told + ", and counts as " + Size(width, length) + "; " + sheet.name +
                           ".txt can give width and length in millimetres");
        }
    }
    const auto units = [](double millimetres) { // a page of an earlier scan has as many pixels as then
        return static_cast<int>(std::lround(millimetres / MillimetresPerInch * UnitsPerInch));
    };
    sheet.width = units(width);
    sheet.length = units(length);
}

bool LoadPictures(const SheetFiles& files, Sheet& sheet) {
    const std::array<std::string, 2>& paths = files.pictures;
    for (std::size_t side = 0; side < paths.size(); ++side) {
        if (paths[side].empty()) {
            continue;
        }
        try {
            sheet.pictures[side] = std::make_shared<const Bitmap>(ReadPictureFile(paths[side]));
        } catch (const std::bad_alloc&) {
            LeaveOut(paths[side], "sheet not scanned: not enough memory");
            return false;
        } catch (const std::exception& error) {
            LeaveOut(paths[side], std::string("sheet not scanned: ") + error.what());
            return false;
        }
    }
    if (files.size.empty()) {
        TakeSize(*sheet.pictures[0], paths[0], sheet); // a back alone has become the front
    }
    return true;
}

} // namespace

int PicturesLeftOut() { return g_LeftOut; }

std::vector<std::string> TakeCutSheets() {
    const std::lock_guard lock(AllCutSheets().lock);
    return std::exchange(AllCutSheets().pictures, {});
}

std::vector<Sheet> SheetsFromFolder(const std::string& folder) {
    std::vector<Sheet> sheets;
    try {
        for (auto&& [name, files] : FindSheets(folder)) {
            Sheet sheet;
            sheet.name = name;
            if (!files.size.empty() && !ReadSize(files.size, sheet)) {
                files.size.clear(); // a text that belongs to the picture otherwise
            }
            sheet.load = [files = files](Sheet& self) { return LoadPictures(files, self); };
            sheet.cut = [path = files.pictures[0]] {
                const std::lock_guard lock(AllCutSheets().lock);
                AllCutSheets().pictures.push_back(path);
            };
            sheets.push_back(std::move(sheet));
        }
        if (sheets.empty()) {
            Warn(folder, "no sheets: no pictures lie directly in it");
        }
    } catch (const fs::filesystem_error& error) {
        Warn(folder, "no sheets: " + error.code().message());
    }
    return sheets;
}

} // namespace platform
