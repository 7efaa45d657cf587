// bench [text]: runs the cases whose name holds the text, and prints for each its name, the ratio and the goal
#include "bench/bench.h"
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

namespace {

struct Case {
    std::string name;
    double goal;
    std::function<double()> measure;
};

std::vector<Case>& Cases() {
    static std::vector<Case> cases;
    return cases;
}

double Seconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

} // namespace

double bench::Ratio(const std::function<void()>& work, const std::function<void()>& yardstick, int rounds) {
    double best = 1e9, bestYardstick = 1e9;
    for (int i = 0; i < rounds; ++i) {
        bestYardstick = std::min(bestYardstick, Seconds(yardstick));
        best = std::min(best, Seconds(work));
    }
    return best / bestYardstick;
}

bool bench::Add(std::string name, double goal, std::function<double()> measure) {
    Cases().push_back({std::move(name), goal, std::move(measure)});
    return true;
}

int main(int count, char** arguments) {
    std::sort(Cases().begin(), Cases().end(), [](const Case& a, const Case& b) { return a.name < b.name; });
    for (const Case& each : Cases())
        if (count < 2 || each.name.find(arguments[1]) != std::string::npos) {
            std::printf("%-32s %6.2f %6.2f\n", each.name.c_str(), each.measure(), each.goal);
            std::fflush(stdout);
        }
}
