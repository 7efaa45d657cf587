// What a host and an operator do in a job: any settings, sheets, faults and keys, each job fixed by its number
#pragma once
#include "tests/compare/telling_host.h"

struct Step {
    std::string name;
    std::function<void(TellingHost&)> take;
};

struct SteppedJob {
    Workplace place;
    std::vector<Step> steps;
};

SteppedJob RandomSteps(int number);
