#include "sdklib/model/model_table.h"
#include "platform/module_exports.h"
#include "platform/windows.h"

const ModelTableEntry* ModelTable::Find(int id, bool text) const {
    int group = -1;
    for (const ModelTableEntry& entry : m_Entries) {
        if (entry.id == ModelTableEntry::Group)
            group = entry.value;
        else if (group == m_lModel && entry.id == id && (entry.text != nullptr) == text)
            return &entry;
    }
    return nullptr;
}

int ModelTable::GetLong(int id, int whenMissing) const {
    const ModelTableEntry* const entry = Find(id, false);
    return entry ? entry->value : whenMissing;
}

std::string ModelTable::GetText(int id, const std::string& whenMissing) const {
    const ModelTableEntry* const entry = Find(id, true);
    return entry ? entry->text : whenMissing;
}

std::string ModelName(int model) {
    char name[128];
    return LoadStringA(platform::DriverModule(), model, name, sizeof name) > 0 ? name : "";
}
