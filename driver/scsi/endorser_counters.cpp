// The imprinter's two page counters. They stand in its text, "No.[007.012]", and the scanner counts them on.
#include "driver/sdk_driver.h"
#include <charconv>
#include <string_view>

static std::optional<int> ReadDigits(std::string_view text) {
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    const bool plain = !text.empty() && text[0] != '-' && error == std::errc() && end == text.data() + text.size();
    return plain ? std::optional(value) : std::nullopt;
}

struct CounterField {
    int count = 0;
    int counter1 = 0, counter2 = 0;
};

// The last field counts. The user's own brackets hold no digits alone: the scanner has a backslash before them.
static CounterField FindCounters(std::string_view text) {
    CounterField found;
    for (size_t start = text.find('['); start != text.npos; start = text.find('[', start + 1)) {
        const size_t end = text.find(']', start);
        if (end == text.npos) break;
        const std::string_view field = text.substr(start + 1, end - start - 1);
        const size_t point = field.find('.');
        if (point == field.npos) {
            if (const auto counter1 = ReadDigits(field)) found = {1, *counter1, 0};
            continue;
        }
        const auto counter2 = ReadDigits(field.substr(0, point)), counter1 = ReadDigits(field.substr(point + 1));
        if (counter1 && counter2) found = {2, *counter1, *counter2};
    }
    return found;
}

bool SDK_DRIVERC::GetEndorserCounterDigits(int& count, int& counter1, int& counter2) {
    CounterField found;
    try {
        found = FindCounters(GetImprinterFormat());
    } catch (int) {
        return false;
    }
    count = found.count;
    if (found.count >= 1) counter1 = found.counter1;
    if (found.count == 2) counter2 = found.counter2;
    return true;
}

int SDK_DRIVERC::SetEndorserCounters(int counter1, int counter2) {
    const auto isOffered = [](LongTag& tag, int value) {
        const Choice choice = tag.GetChoice();
        return value >= choice.GetLong(Choice::First) && value <= choice.GetLong(Choice::Last);
    };
    try {
        if (!isOffered(EndorserIncStart, counter1) || !isOffered(EndorserIncStart2, counter2))
            return PixError::Parameter;
        DefineImprinter(counter1, counter2);
        return SaveEndorserCounters();
    } catch (int code) {
        return code;
    }
}

Choice SDK_DRIVERC::GetEndorserIncReasonChoice(int defaultValue) {
    return List({0, 1, 2, 3, 4, 5, 6, 7}, defaultValue);
}
Choice SDK_DRIVERC::GetEndorserResetReasonChoice(int defaultValue) {
    return List({0, 1, 2, 3, 4, 5, 6, 7}, defaultValue);
}
