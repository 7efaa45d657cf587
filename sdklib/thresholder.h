// The optional software thresholder of the host system; no model here asks for it
#pragma once
#include <string>
#include <vector>

struct SDKThresholderC {
    void* m_hModule = nullptr;
    std::string m_szVersion = "Thresholder Not Used";
    std::vector<long> m_aModes;
};
