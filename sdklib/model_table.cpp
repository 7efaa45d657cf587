#include "sdklib/model_table.h"
#include "platform/module_exports.h"
#include "platform/windows.h"

const ModelTableEntry* ModelTable::Find(long id, bool text) const {
    long group = -1;
    for (const ModelTableEntry& entry : m_Entries) {
        if (entry.id == ModelTableEntry::Group) group = entry.value;
        else if (group == m_lModel && entry.id == id && (entry.text != nullptr) == text) return &entry;
    }
    return nullptr;
}

long ModelTable::GetLong(long id, long whenMissing) const {
    const ModelTableEntry* const entry = Find(id, false);
    return entry ? entry->value : whenMissing;
}

std::string ModelTable::GetText(long id, const std::string& whenMissing) const {
    const ModelTableEntry* const entry = Find(id, true);
    return entry ? entry->text : whenMissing;
}

std::string ModelName(long model) {
    char name[128];
    return LoadStringA(platform::DriverModule(), model, name, sizeof name) > 0 ? name : "";
}
