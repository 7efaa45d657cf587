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

// The parameters that others than sdklib/model/model_capabilities.cpp read
namespace ModelParameter {
enum : int {
    // Each kind of image has these three: see OfKind
    Images = 1000,
    Brightness = 1001,
    Contrast = 1002,

    HalftoneNames = 1050, // a text for each pattern
    FillOrder = 3301,
    BrightnessLevels = 4001, // what the values -2, -1 and 0 stand for
    AutomaticBrightness = 4005,
    AutomaticContrast = 4101,

    // How the scanner is found
    InquiryLength = 12000,
    InquiryTemplate = 12001,
    InquiryMask = 12002,
    SearchTimeout = 12003,
    Timeout = 12004 // once it is found
};
constexpr int OfKind(int parameter, int imageKind) { return parameter + 100 * imageKind; }
} // namespace ModelParameter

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
