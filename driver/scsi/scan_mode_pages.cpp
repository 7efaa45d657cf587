#include "driver/scsi/scan_mode_pages.h"
#include "driver/sdk_driver.h"

void SendScanModePage(Driver& driver, const SDKCmdC& page) {
    Command<DefineScanModeCDB> cdb;
    cdb.Set<"ParameterListLength">(page.GetLength());
    driver.ExecuteWriteData(cdb, page);
}

unsigned short LimitBatch(Driver& driver, bool batch) {
    const bool prescan = driver.TagPreScan != 0;
    const int pages = static_cast<unsigned short>(driver.m_lScanAheadPagesLeft);
    const int sheets = prescan ? 1 : driver.ImageCountToPageCount(pages, driver.m_bBothSides);
    if (!driver.m_ScannerState.Is(bScan)) driver.m_wMaxDocuments = static_cast<unsigned short>(sheets);
    driver.m_bBatchMode = batch && !prescan;
    return static_cast<unsigned short>(sheets);
}

// ---- The imprinter ----

bool PrintsOnPaper(Driver& driver) {
    return !driver.EndorserString.GetAscii().empty() && driver.EndorserPrintType != 0;
}

static Command<DefineScanModeDateData> Now() {
    SYSTEMTIME time;
    GetLocalTime(&time);
    Command<DefineScanModeDateData> page;
    page.Set<"Year">(time.wYear);
    page.Set<"Month">(time.wMonth);
    page.Set<"Day">(time.wDay);
    page.Set<"Hour">(time.wHour);
    page.Set<"Minute">(time.wMinute);
    page.Set<"Second">(time.wSecond);
    return page;
}

void SendImprinterPages(Driver& driver) {
    if (!PrintsOnPaper(driver) && driver.EndorserAddonEnable != 1) return;
    SendScanModePage(driver, Now());
    int count = 0;
    int counter1 = driver.EndorserIncStart, counter2 = driver.EndorserIncStart2;
    driver.GetEndorserCounterDigits(count, counter1, counter2); // the scanner has counted on
    driver.DefineImprinter(counter1, counter2);
}
