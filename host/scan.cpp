// scan: scans what lies in the feeder and writes each page as a file
#include "host/page_files.h"
#include "platform/scanner/scanner.h"
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <iostream>
#include <strings.h>
#include <sys/file.h>

using namespace host;

namespace {
constexpr const char* Usage =
    "scan [--sheets DIR] [--out DIR] [--model NAME] [--connection NAME] [--set Tag=value]... [--format png|tiff|pnm]\n"
    "     [--tags] [--help]\n"
    "  --sheets      folder of pictures that lie in the scanner's feeder\n"
    "  --out         folder for the pages (default: out); those that lie there stay\n"
    "  --model       the scanner, one of those below\n"
    "  --connection  \"SCSI 3\", or the name of a USB device\n"
    "  --set         a setting by its name and the text of its choice\n"
    "  --format      png (default) and pnm: a file for each page; tiff: one for each job\n"
    "  --tags        lists the settings: name, value, what is allowed now, what they do\n";

constexpr const char* SheetsVariable = "SCANNER_SHEETS";
constexpr const char* Maker = "Orvik ";

struct Options {
    std::string out = "out", model, connection, format = "png";
    std::vector<std::pair<std::string, std::string>> settings;
    bool listTags = false, help = false;
};

struct UsageError : std::runtime_error {
    using runtime_error::runtime_error;
};

void LaySheets(const std::string& folder) {
    if (!std::filesystem::is_directory(folder)) throw UsageError("There is no folder " + folder);
    setenv(SheetsVariable, folder.c_str(), 1);
}

std::pair<std::string, std::string> SplitSetting(const std::string& text) {
    const size_t equals = text.find('=');
    if (equals == std::string::npos) throw UsageError("--set needs Tag=value, not \"" + text + "\"");
    return {text.substr(0, equals), text.substr(equals + 1)};
}

// Other programs know a scanner that is in use by its exact name.
std::string FindModel(const std::string& text) {
    for (const std::string model : platform::Products)
        for (const std::string& name : {model, Maker + model})
            if (strcasecmp(name.c_str(), text.c_str()) == 0) return Maker + model;
    throw UsageError("There is no model \"" + text + "\"");
}

std::string FindConnection(const std::string& text) {
    constexpr std::string_view Scsi = "SCSI ";
    const bool isScsi = strncasecmp(text.c_str(), Scsi.data(), Scsi.size()) == 0;
    return isScsi ? std::string(Scsi) + text.substr(Scsi.size()) : text;
}

Options ReadOptions(int count, char** words) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string word = words[i];
        const auto value = [&] {
            if (++i == count || !*words[i]) throw UsageError(word + " needs a value");
            return std::string(words[i]);
        };
        // clang-format off
        if      (word == "--sheets")     LaySheets(value());
        else if (word == "--out")        options.out = value();
        else if (word == "--model")      options.model = FindModel(value());
        else if (word == "--connection") options.connection = FindConnection(value());
        else if (word == "--set")        options.settings.push_back(SplitSetting(value()));
        else if (word == "--format")     options.format = value();
        else if (word == "--tags")       options.listTags = true;
        else if (word == "--help")       options.help = true;
        else throw UsageError("Unknown option " + word);
        // clang-format on
    }
    return options;
}

// The driver keeps "<model> on <connection>" as one setting and remembers it for the next time. Where that scanner is
// missing, it takes another one.
void StartScanner(Driver& driver, const TagFacts& device, const Options& options) {
    const std::string present = driver.Get(device), on = " on ";
    const size_t border = present.rfind(on);
    const std::string model = options.model.empty() ? present.substr(0, border) : options.model;
    const std::string connection = !options.connection.empty()   ? options.connection
                                   : border == std::string::npos ? ""
                                                                 : present.substr(border + on.size());
    const std::string wanted = model + on + connection;
    const bool isChosen = !options.model.empty() || !options.connection.empty();
    if (!isChosen) return driver.Start();
    driver.Set(device, wanted);
    try {
        driver.Start();
        const std::string found = driver.Get(device);
        if (found != wanted) throw std::runtime_error("There is no scanner \"" + wanted + "\". Found: " + found);
    } catch (const std::exception&) {
        driver.Set(device, present);
        throw;
    }
}

void ListTags(Driver& driver, const TagList& tags) {
    for (const TagFacts& tag : tags.Reachable()) {
        if (!driver.Has(tag)) continue;
        const std::string allowed = driver.Allowed(tag);
        std::cout << tag.name << " = " << driver.Get(tag) << (allowed.empty() ? "" : "  (" + allowed + ")") << "\n    "
                  << tag.meaning << '\n';
    }
}

SheetLayout ReadLayout(Driver& driver, const TagList& tags) {
    constexpr int BothSides = 4, BothSidesBackFirst = 5; // every side, whatever TagBlankSkip says
    const auto read = [&](const char* name) { return driver.GetLong(tags.Find(name)); };
    const int scanType = read("ScanType");
    return {.backFirst = scanType == BothSidesBackFirst || read("ReverseScanType") == 1,
            .sidesAreSkipped = read("TagBlankSkip") != 0 && scanType != BothSides && scanType != BothSidesBackFirst,
            .frontWindows = read("WindowCountFront"),
            .backWindows = read("WindowCountBack")};
}

// The user may have chosen a part of the page. What lies around it is not missed.
bool TakesWholePage(Driver& driver, const TagList& tags) {
    const auto change = [&](const char* name) {
        const TagFacts& tag = tags.Find(name);
        return driver.GetLong(tag) - driver.GetLongDefault(tag);
    };
    return change("XPosition") == 0 && change("YPosition") == 0 && change("ImageWidth") >= 0 &&
           change("ImageLength") >= 0 && change("Marginmm") >= 0;
}

size_t NameCutSheets() {
    const std::vector<std::string> sheets = platform::TakeCutSheets();
    for (const std::string& sheet : sheets) std::cerr << sheet << ": larger than the page: its edges are cut off\n";
    return sheets.size();
}

// Among the sheets the pages would replace pictures, and be fed with the next scan. Folders within are never fed.
void KeepFromSheets(const std::string& out) {
    const char* const sheets = std::getenv(SheetsVariable);
    std::error_code missing;
    if (sheets && std::filesystem::equivalent(out, sheets, missing))
        throw UsageError("The pages cannot go to " + out + ": the sheets lie there. Choose another folder with --out");
}

// Kept until the program ends: two scans at once would give their pages the same names.
void TakeFolder(const std::string& out) {
    const int folder = open(out.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0 && flock(folder, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
        throw UsageError("Another scan writes its pages to " + out + ". Choose another folder with --out");
}

// Whoever wants the program to end gets the pages so far, whole: a page more is soon written, and nothing cuts it off.
volatile std::sig_atomic_t stopSignal = 0;
int Stopped() { return stopSignal ? Cancelled : 0; }
void Stop(int number) {
    if (!stopSignal) stopSignal = number; // Ctrl-C ends the reader of a pipe, too: what follows is only its echo
}
void ListenForStop() {
    for (const int number : {SIGINT, SIGTERM, SIGHUP, SIGPIPE})
        if (std::signal(number, Stop) == SIG_IGN) std::signal(number, SIG_IGN); // as behind `nohup`
}

void Scan(Driver& driver, const TagList& tags, PageWriter& writer) {
    PageCounter counter(ReadLayout(driver, tags), writer.LastSheet());
    const bool edgesAreMissed = TakesWholePage(driver, tags);
    size_t cutSheets = 0;
    PageReader reader(driver);
    bool hadPaper = false;
    for (Page page; reader.Read(page); hadPaper = true) {
        if (page.isImage) {
            const PageNumber number = counter.Next(page.back);
            writer.Write(page, number);
            std::cout << number.Describe() << ": " << page.Describe() << '\n';
            for (const Barcode& barcode : page.barcodes) std::cout << "barcode " << barcode.Describe() << '\n';
        } else {
            counter.EndSheet();
        }
        if (page.separates) {
            std::cout << "separator\n";
            writer.Finish();
        }
        std::cout.flush();
        if (edgesAreMissed) cutSheets += NameCutSheets();
        driver.Check(Stopped());
    }
    writer.Finish();
    if (!hadPaper) driver.Check(NoPage);
    if (edgesAreMissed) cutSheets += NameCutSheets(); // the last one has left the scanner
    if (cutSheets)
        std::cerr << "Larger than the page: " << cutSheets << ". --set TagAutoSize=1 alone takes each sheet whole.\n";
}

int Run(const Options& options) {
    if (options.help) {
        std::cout << Usage << "Scanners:";
        for (const char* const model : platform::Products) std::cout << ' ' << model;
        std::cout << '\n';
        return 0;
    }
    if (!options.listTags) KeepFromSheets(options.out);
    const std::string here = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const TagList tags(here + "/tags.tsv");
    Driver driver(here + "/TQ7730X.pxn");
    StartScanner(driver, tags.Find("Config_1"), options);
    for (const auto& [name, value] : options.settings) driver.Set(tags.Find(name), value);
    if (options.listTags) {
        ListTags(driver, tags);
        return 0;
    }
    const auto writer = PageWriter::Create(options.format, options.out);
    if (!writer) throw UsageError("The format can be png, tiff or pnm, not \"" + options.format + "\"");
    TakeFolder(options.out);
    ListenForStop();
    driver.Send(Message::SetLong, tags.IdOf("YieldProc"), reinterpret_cast<const void*>(Stopped));
    Scan(driver, tags, *writer);
    const int leftOut = platform::PicturesLeftOut();
    if (leftOut) std::cerr << "Not scanned: " << leftOut << ". Each is named above.\n";
    return leftOut ? 1 : 0;
}
} // namespace

static int RunAndTell(int count, char** words) {
    try {
        const int status = Run(ReadOptions(count, words));
        if (!std::cout.flush()) throw std::runtime_error("Cannot write to the standard output");
        return status;
    } catch (const UsageError& error) {
        std::cerr << error.what() << "\n--help lists the options.\n";
        return 2;
    } catch (const DriverError& error) {
        std::cerr << error.what() << " (" << error.code << ")\n";
        if (error.code == NoPage && !std::getenv(SheetsVariable))
            std::cerr << "--sheets lays a folder of pictures in it.\n";
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
    }
    return 1;
}

int main(int count, char** words) {
    const int status = RunAndTell(count, words);
    if (stopSignal) { // whoever started the program sees why it ended
        std::signal(stopSignal, SIG_DFL);
        std::raise(stopSignal);
    }
    return status;
}
