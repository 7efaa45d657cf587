// Text tags whose values are escaped in settings files
#pragma once
#include <string>
#include <vector>

class SDKTagBaseC;

class StringTagList {
public:
    void AddIfAscii(SDKTagBaseC& tag);
    void Clear() { m_Tags.clear(); }
    bool Contains(const SDKTagBaseC& tag) const;

private:
    std::vector<const SDKTagBaseC*> m_Tags;
};
std::string EscapeText(const std::string& text); // survives an ini file unchanged
std::string UnescapeText(const std::string& text);
