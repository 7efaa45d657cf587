// Speed, told as a ratio: the work's time against that of a yardstick in the same run, so that it means the same on
// every machine. A file of cases registers them at file level:
//     const bool registered = bench::Add("image.invert", 2, [] { return bench::Ratio(work, yardstick); });
#pragma once
#include <functional>
#include <string>

namespace bench {

// The best of several rounds of each; the two take turns, so that a busy machine slows both.
double Ratio(const std::function<void()>& work, const std::function<void()>& yardstick, int rounds = 15);

// `goal` is the largest ratio that is good enough.
bool Add(std::string name, double goal, std::function<double()> measure);

} // namespace bench
