// The scanner's lines of black and white, the file that keeps them, and the program that measures them anew.
// No scan needs the lines: the scanner corrects its images itself.
#pragma once
#include "driver/host_side/maintenance.h"
#include "KorClassLib/bytes.h"
#include "KorClassLib/rational.h"
#include <optional>
#include <span>
#include <string>

class BexaDriver;

std::span<const Rational> GetShadingResolutionTable();
std::string GetShadingFileName(SDK_DRIVERC& driver); // empty: the maker's folder is unknown
void ConvertShadingData(Bytes data);                 // the first byte of each pair, then the second of each
bool NeedShadingLoad();                              // true once in a process
bool CheckShadingChanged(BexaDriver& driver);        // asks the scanner for its stamp, and keeps that
// The first time from the file, and from the scanner whenever its stamp has changed. m_ShadingData keeps the lines of
// the last resolution.
void LoadShadingTable(BexaDriver& driver);

std::optional<MaintenanceCommand> GetMaintenanceCommand(SDK_DRIVERC& driver); // none: as for the file's name
