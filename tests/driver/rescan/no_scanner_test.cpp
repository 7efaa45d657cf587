// Those who write a scanning program can try every feature without a scanner
#include "tests/driver/rescan/marked_sheets.h"

TEST(WithoutAScanner, ImagesThatTheDriverReadsForItselfHaveLines) {
    for (const char* settings : {"TagAutoSize=1", "TagAutoSize=1, TagAutoSizeMedthod=1", "ScanType=3, TagBlankSkip=1",
                                 "BitsPerSample=8, TagAutoSize=1", "BitsPerSample=8, ScanType=3, TagBlankSkip=1"}) {
        SCOPED_TRACE(settings);
        MarkedScans host(settings, [] { WritePrivateProfileStringA("TQ7730X", "Connection", "None", "setscan.ini"); });
        EXPECT_EQ(host.AskForPaper(), host.Paper);
        EXPECT_EQ(host.ScanPage(), 0);
        EXPECT_GT(host.page.Tag("ImageLength"), 100);
        EXPECT_EQ(host.page.data.size(), host.page.LineBytes() * host.page.Tag("ImageLength"));
    }
}
