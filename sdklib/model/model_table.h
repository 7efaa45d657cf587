// The parameters of each scanner model: numbers and texts in one table, a group a model
#pragma once
#include <span>
#include <string>

struct ModelTableEntry {
    static constexpr int Group = -1; // opens the group of the model whose key is the value
    int id;                          // the marker above, or a parameter number
    int value = 0;
    const char* text = nullptr; // a number may stand for a value and for a text
};

constexpr int FIRST_MODEL = 150;  // the keys of the models follow each other from here
std::string ModelName(int model); // empty: there is no such model

// What one model says. Its key is the string id of its name.
class ModelTable {
public:
    ModelTable(std::span<const ModelTableEntry> entries, int model) : m_Entries(entries), m_lModel(model) {}
    int GetLong(int id, int whenMissing) const;
    std::string GetText(int id, const std::string& whenMissing) const;

private:
    const ModelTableEntry* Find(int id, bool text) const;
    std::span<const ModelTableEntry> m_Entries;
    int m_lModel;
};
