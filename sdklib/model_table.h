// The parameters of each scanner model: numbers and texts in one table, a group a model
#pragma once
#include <span>
#include <string>

struct ModelTableEntry {
    static constexpr long Group = -1; // opens the group of the model whose key is the value
    long id;                          // the marker above, or a parameter number
    long value = 0;
    const char* text = nullptr;       // a number may stand for a value and for a text
};

constexpr long FIRST_MODEL = 150;     // the keys of the models follow each other from here
std::string ModelName(long model);    // empty: there is no such model

// What one model says. Its key is the string id of its name.
class ModelTable {
public:
    ModelTable(std::span<const ModelTableEntry> entries, long model) : m_Entries(entries), m_lModel(model) {}
    long GetLong(long id, long whenMissing) const;
    std::string GetText(long id, const std::string& whenMissing) const;
private:
    const ModelTableEntry* Find(long id, bool text) const;
    std::span<const ModelTableEntry> m_Entries;
    long m_lModel;
};
