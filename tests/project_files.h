// Files of the repository that tests read
#pragma once
#include <string>

std::string ProjectFile(const std::string& relativePath);
