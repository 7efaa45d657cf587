// Files of the repository that tests read
#include "tests/project_files.h"

std::string ProjectFile(const std::string& relativePath) { return PROJECT_FOLDER "/" + relativePath; }
