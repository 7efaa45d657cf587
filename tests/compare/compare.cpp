// Whether a host gets the same from two drivers: compare OLD.pxn NEW.pxn
// In the environment: JOBS_COUNT random jobs from number JOBS_SEED on, where one alone is shown side by side; WITHOUT,
// a pattern of lines that are meant to differ.
#include "tests/compare/random_steps.h"
#include "tests/environment.h"
#include <csignal>
#include <cstring>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <regex>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {
using Lines = std::vector<std::string>;

void TakeSteps(const std::string& module, const SteppedJob& job) {
    void* const library = dlopen(module.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) throw std::runtime_error(dlerror());
    TellingHost host(job.place, reinterpret_cast<host::ModuleEntry>(dlsym(library, "PixMain")));
    for (const Step& step : job.steps) {
        std::cout << "> " << step.name << '\n';
        host.Do(step.take);
    }
    host.End();
}

// In a process of its own, since a driver may crash or hang
Lines Run(const std::string& module, const SteppedJob& job) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> output(std::tmpfile(), std::fclose);
    const pid_t child = fork();
    if (child == 0) {
        dup2(fileno(output.get()), STDOUT_FILENO);
        if (!std::freopen("/dev/null", "w", stderr)) std::abort();
        constexpr int Seconds = 100;
        alarm(Seconds);
        try {
            TakeSteps(module, job);
        } catch (const std::exception& error) {
            std::cout << "ended: " << error.what() << '\n';
        }
        std::exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    static const char* const pattern = std::getenv("WITHOUT");
    static const std::regex without(pattern ? pattern : "^$");
    Lines lines;
    std::ifstream input("/dev/fd/" + std::to_string(fileno(output.get())));
    for (std::string line; std::getline(input, line);)
        if (!std::regex_search(line, without)) lines.push_back(line);
    if (WIFSIGNALED(status)) lines.push_back(std::string("ended: ") + strsignal(WTERMSIG(status)));
    return lines;
}

// Of lines, the gravest first
constexpr std::string_view Kinds[] = {"ended", "answer", "sheet", "fact", "picture", "setting", "choice", "command"};
constexpr size_t NoKind = std::size(Kinds);
constexpr const char* Nothing = "nothing"; // behind the last line of a kind

struct Difference {
    size_t kind = NoKind;
    std::string before, now;

    std::string Subject() const { // "fact ImageWidth"
        const std::string& line = before == Nothing ? now : before;
        return line.substr(0, line.find(':'));
    }
};

// The first lines that differ, of the gravest kind
Difference Compare(const Lines& before, const Lines& now) {
    for (size_t kind = 0; kind < NoKind; ++kind) {
        const auto ofKind = [&](Lines lines) {
            std::erase_if(lines, [&](const std::string& line) { return !line.starts_with(Kinds[kind]); });
            lines.emplace_back(Nothing);
            return lines;
        };
        const Lines first = ofKind(before), second = ofKind(now);
        const auto [one, other] = std::ranges::mismatch(first, second);
        if (one != first.end() && other != second.end()) return {kind, *one, *other};
    }
    return {};
}

enum Outcome { Different, Same, Unsteady }; // the first is also that of a process that was killed

class Comparison {
public:
    Comparison(const char* before, const char* now) : m_Before(before), m_Now(now) {
        for (const std::string& driver : {m_Before, m_Now})
            if (const Difference failure = Compare({}, Run(driver, {})); failure.kind == 0)
                throw std::runtime_error(driver + ' ' + failure.now);
    }

    // Tells what differs, and the steps that it takes
    Outcome Check(int number, SteppedJob& job) const {
        const Lines before = Run(m_Before, job), now = Run(m_Now, job);
        Difference difference = Compare(before, now);
        if (difference.kind == NoKind) return Same;
        // By the speed of its threads, one and the same driver can come out in several ways.
        for (int again = 0; again < 2; ++again)
            if (Compare(before, Run(m_Before, job)).kind <= difference.kind ||
                Compare(now, Run(m_Now, job)).kind <= difference.kind)
                return Unsteady;
        Shorten(job, difference);
        std::string text = "Job " + std::to_string(number) + ", " + job.place.Describe() +
                           "\n  old:   " + difference.before + "\n  new:   " + difference.now + "\n  steps: ";
        for (const Step& step : job.steps) text += step.name + "; ";
        std::cout << text + '\n' << std::flush;
        return Different;
    }

    void ShowSideBySide(const SteppedJob& job) const {
        const std::string folder = std::filesystem::temp_directory_path();
        for (const auto& [name, driver] : {std::pair("/old", m_Before), {"/new", m_Now}}) {
            std::ofstream file(folder + name);
            for (const std::string& line : Run(driver, job)) file << line << '\n';
        }
        // Settings that are the same would hide the rest.
        std::system(
            ("diff -y -t -W 160 " + folder + "/old " + folder + "/new" + R"( | grep -vE '^(setting .*[^ ]) +\1$')")
                .c_str());
    }

private:
    // Leaves out steps for as long as the same differs
    void Shorten(SteppedJob& job, Difference& difference) const {
        for (size_t size = job.steps.size() / 2; size > 0; size /= 2)
            for (size_t at = 0; at < job.steps.size();) {
                SteppedJob less = job;
                const auto first = less.steps.begin() + long(at);
                less.steps.erase(first, first + long(std::min(size, job.steps.size() - at)));
                const Difference found = Compare(Run(m_Before, less), Run(m_Now, less));
                if (found.Subject() == difference.Subject()) {
                    job = less;
                    difference = found;
                } else {
                    at += size;
                }
            }
    }

    const std::string m_Before, m_Now;
};

// Each job in a process of its own, some at a time
std::map<int, int> CountOutcomes(const Comparison& comparison, int first, int count) {
    std::map<int, int> outcomes;
    int running = 0;
    const auto awaitOne = [&] {
        int status = 0;
        wait(&status);
        ++outcomes[WEXITSTATUS(status)];
        --running;
    };
    for (int number = first; number < first + count; ++number) {
        if (running == int(std::thread::hardware_concurrency() + 1) / 2) awaitOne(); // a driver has several threads
        ++running;
        if (fork() != 0) continue;
        SteppedJob job = RandomSteps(number);
        std::exit(comparison.Check(number, job));
    }
    while (running > 0) awaitOne();
    return outcomes;
}
} // namespace

int main(int count, char** arguments) try {
    if (count != 3) throw std::runtime_error("compare OLD.pxn NEW.pxn");
    const Comparison comparison(arguments[1], arguments[2]);
    for (const JobSheet& sheet : JobSheet::All()) sheet.Drawn(); // takes its time, and serves all jobs
    const int first = NumberFromEnvironment("JOBS_SEED", 1), jobs = NumberFromEnvironment("JOBS_COUNT", 300);
    if (jobs == 1) {
        SteppedJob job = RandomSteps(first);
        const Outcome outcome = comparison.Check(first, job);
        comparison.ShowSideBySide(job);
        return outcome == Different;
    }
    std::map<int, int> outcomes = CountOutcomes(comparison, first, jobs);
    std::cout << outcomes[Different] << " of " << jobs << " jobs differ. " << outcomes[Unsteady]
              << " come out in several ways with one and the same driver.\n";
    return outcomes[Different] != 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 2;
}
