// The scanner's lines of black and white, the file that keeps them, and the program that measures them anew.
// No scan needs the lines: the scanner corrects its images itself.
#pragma once
#include "driver/host_side/maintenance.h"
#include "KorClassLib/bytes.h"
#include "KorClassLib/rational.h"
#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

class BexaDriver;

struct ShadingData {
    // Emphasis and enhancement have the types that follow; this family has no data for them.
    enum Type { Black, Gray, ColorR, ColorG, ColorB, DropOutR, DropOutG, DropOutB, Types = 19 };

    std::array<std::vector<unsigned char>, Types> lines; // two bytes a sample; empty: no data
    int lineLength = 0;                                  // samples
    Rational resolution;
};

std::span<const Rational> GetShadingResolutionTable();
std::string GetShadingFileName(SDK_DRIVERC& driver); // empty: the maker's folder is unknown
void ConvertShadingData(Bytes data);                 // the first byte of each pair, then the second of each
bool NeedShadingLoad();                              // true once in a process
bool CheckShadingChanged(BexaDriver& driver);        // asks the scanner for its stamp, and keeps that
// The first time from the file, and from the scanner whenever its stamp has changed. `data` gets the last resolution.
void LoadShadingTable(BexaDriver& driver, ShadingData& data);

std::optional<MaintenanceCommand> GetMaintenanceCommand(SDK_DRIVERC& driver); // none: as for the file's name
