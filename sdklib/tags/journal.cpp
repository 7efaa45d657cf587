#include "sdklib/tags/journal.h"
#include "sdklib/driver_base.h"
#include "sdklib/tags/tag_base.h"

void TakeBackChanges(SDKDriverBaseC& driver, int mark) {
    if (mark == Journal::NoMark || !driver.m_Journal.Close(mark)) return;
    std::vector<SDKTagBaseC*> changed;
    for (const TagRegistryEntry& entry : driver.m_Tags)
        if (entry.tag->TakeBackChanges(mark)) changed.push_back(entry.tag);
    for (SDKTagBaseC* tag : changed) tag->OnTakenBack(); // when all are back
}
void HandOverChanges(SDKDriverBaseC& driver, int mark, int heir) {
    if (mark == Journal::NoMark || !driver.m_Journal.Close(mark)) return;
    driver.m_Journal.Note(heir);
    for (const TagRegistryEntry& entry : driver.m_Tags) entry.tag->HandOverChanges(mark, heir);
}
