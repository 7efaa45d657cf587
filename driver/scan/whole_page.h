// Pages that are read into the driver's buffers before the host gets them
#pragma once
#include "driver/sdk_driver.h"

struct ImageBlock {
    DataMsgPtr data;
    int lineBytes;
    bool isLast;
};
ImageBlock ReceiveBlock(Driver& driver, const ImageForm& form = {}); // the next one from the scanner

void ReadPageToEnd(Driver& driver); // into the front buffer, whichever side it is; nothing while a page is buffered
void EraseSideInWork(Driver& driver);
// The next block is its first. Without a scanner, it ends after the bytes that its settings ask for.
void BeginImage(Driver& driver, const ImageForm& form = {});

// Half a page must not be taken for the next one.
template <class Step> void EraseOnFailure(Driver& driver, Step step) {
    try {
        step();
    } catch (...) {
        driver.DataErase(BothSidesOfSheet);
        throw;
    }
}

// A spread: both sides of the sheet beside each other in one image. No model offers it.
void PreReadPage(Driver& driver, int procCode);
void CopyPageToScanData(Driver& driver); // filters both buffers and leaves the joined image in the front one
