// What the scan thread tells of a page
#pragma once
#include "sdklib/session/messages.h"
#include <initializer_list>
#include <utility>

class SDK_DRIVERC;

void PutTags(SDK_DRIVERC& driver, std::initializer_list<std::pair<int, int>> tags); // ids and values, into m_qScan
void PutColourForm(SDK_DRIVERC& driver);                                            // red, green, blue, pixel by pixel
void PutCarried(SDK_DRIVERC& driver, MsgPtr message); // for the host, behind the page: the filter thread hands it on
