#include "host/tag_list.h"
#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <fstream>
#include <numeric>
#include <sstream>
#include <stdexcept>
#include <string_view>
#include <strings.h>

namespace host {

// Addresses in the scanning program: no text can stand for them
constexpr std::string_view Addresses[] = {"PreviewCallback", "YieldProc", "TwainYieldProc", "TwainBatchsepDlg"};

// The list has the driver's own numbers. To hosts it gives one setting, ManualFeedEx, another.
static int NumberForHosts(int id) { return id == 2140 ? 0x1061 : id; }

TagList::TagList(const std::string& file) {
    std::ifstream input(file);
    if (!input) throw std::runtime_error("The list of settings is missing: " + file);
    std::string line;
    std::getline(input, line); // the columns' names
    while (std::getline(input, line)) {
        std::istringstream cells(line);
        std::string name, type, id, saved, twain, meaning;
        for (std::string* cell : {&name, &type, &id, &saved, &twain, &meaning}) std::getline(cells, *cell, '\t');
        const int value = std::atoi(id.c_str());
        if (value != 0)
            (std::ranges::count(Addresses, name) ? m_Addresses : m_Tags)
                .push_back({name, NumberForHosts(value), meaning});
    }
}

int TagList::IdOf(const std::string& name) const {
    const auto address = std::ranges::find(m_Addresses, name, &TagFacts::name);
    return address != m_Addresses.end() ? address->id : Find(name).id;
}

// How many letters must change, come or go to make one word of the other
static size_t Distance(const std::string& from, const std::string& to) {
    std::vector<size_t> row(to.size() + 1); // to each beginning of `to`
    std::iota(row.begin(), row.end(), 0);
    for (const char letter : from) {
        size_t diagonal = row[0]++;
        for (size_t i = 0; i < to.size(); ++i) {
            const size_t changed = diagonal + (letter != to[i]);
            diagonal = row[i + 1];
            row[i + 1] = std::min({changed, diagonal + 1, row[i] + 1});
        }
    }
    return row.back();
}

const TagFacts& TagList::Find(const std::string& name) const {
    for (const TagFacts& tag : m_Tags)
        if (strcasecmp(tag.name.c_str(), name.c_str()) == 0) return tag;

    const auto lower = [](std::string text) {
        for (char& letter : text) letter = char(std::tolower(static_cast<unsigned char>(letter)));
        return text;
    };
    constexpr size_t Misspelled = 2;
    std::string near;
    for (const TagFacts& tag : m_Tags)
        if (!name.empty() && (lower(tag.name).find(lower(name)) != std::string::npos ||
                              Distance(lower(tag.name), lower(name)) <= Misspelled))
            near += (near.empty() ? " Near: " : ", ") + tag.name;
    throw std::runtime_error("There is no setting \"" + name + "\"." +
                             (near.empty() ? " --tags lists them all." : near + "."));
}

} // namespace host
