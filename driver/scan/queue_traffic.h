// What the scan thread tells of a page
#pragma once
#include <initializer_list>
#include <utility>

class SDK_DRIVERC;

void PutTags(SDK_DRIVERC& driver, std::initializer_list<std::pair<int, int>> tags); // ids and values, into m_qScan
void PutColourForm(SDK_DRIVERC& driver);                                            // red, green, blue, pixel by pixel
