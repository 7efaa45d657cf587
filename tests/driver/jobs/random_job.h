// Jobs with any mix of features, each fixed by its dice
#pragma once
#include "tests/driver/jobs/job.h"
#include <random>

class Dice {
public:
    explicit Dice(int seed) : m_Random(seed) {}
    int Below(size_t count) { return int(m_Random() % count); }
    bool OneIn(int count) { return Below(count) == 0; }
    template <class Value> Value OneOf(std::initializer_list<Value> values) {
        return values.begin()[Below(values.size())];
    }

private:
    std::mt19937 m_Random;
};

Workplace RandomWorkplace(Dice& dice);
Job RandomJob(Dice& dice, const Workplace& place);
const JobSheet& RandomSheet(Dice& dice);
