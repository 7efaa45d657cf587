// The page sizes of a user, kept in the registry: a key for each size, named as the list shows it.
// Operations that change something answer the registry's own code, 0 on success.
#pragma once
#include "KorClassLib/named_entries.h"

struct StoredPageSize {
    std::string name;
    unsigned width = 0, length = 0; // inches, as PackRational16 packs them
    int units = 1;                  // in which the size is meant, as in Units
    bool custom = false;            // made by the user
    bool rotated = false;           // wider than the scanner: fits only when it is turned
    std::string partner = {};       // the same sheet, turned; empty: none
    int index = -1;                 // its place in the list; -1: behind all others

    bool operator==(const StoredPageSize&) const = default;
};

class PageSizeStore {
public:
    explicit PageSizeStore(const std::string& scannerKeyName);

    std::vector<StoredPageSize> Read() const; // the sizes of the model before those of the user
    int Save(StoredPageSize size);            // without a partner: the one it has stays. A failure changes nothing
    int Delete(const std::string& name);      // the following sizes move up
    int DeleteAll();
    int SetPartner(const std::string& name, const std::string& partner); // empty: none
private:
    NamedEntries m_Entries;
};
