// Makes the framework's controls known to the system
#pragma once

// Window classes belong to the process: they are registered while any driver has one of these.
class SDKControlClassesC {
public:
    SDKControlClassesC();
    SDKControlClassesC(const SDKControlClassesC&) = delete;
    ~SDKControlClassesC();
};

void UnregisterAnimateCtrlClass();
