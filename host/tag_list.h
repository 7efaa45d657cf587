// Names, numbers and meanings of the driver's settings, from the file tags.tsv
#pragma once
#include <string>
#include <vector>

namespace host {

struct TagFacts {
    std::string name;
    int id;
    std::string meaning;
};

class TagList {
public:
    explicit TagList(const std::string& file);
    const std::vector<TagFacts>& Reachable() const { return m_Tags; } // in the driver's order
    const TagFacts& Find(const std::string& name) const; // whatever its case; throws a message with what is near
    int IdOf(const std::string& name) const;             // also of a setting that holds an address
private:
    std::vector<TagFacts> m_Tags, m_Addresses;
};

} // namespace host
