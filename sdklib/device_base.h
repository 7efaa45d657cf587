// The way to the scanner, as the framework sees it. This one is a connection without a scanner.
#pragma once
#include "KorClassLib/bytes.h"
#include <string>

class SDKDriverBaseC;

class SDKDeviceBaseC {
public:
    SDKDeviceBaseC() = default;
    SDKDeviceBaseC(const SDKDeviceBaseC&) = delete;
    virtual ~SDKDeviceBaseC() = default;

    virtual void Initialize(int /*flags*/) {}
    virtual void Terminate() {}
    virtual void RescanBus() {}
    virtual void Open(const std::string& /*connection*/) {}
    virtual void Close() {}
    virtual int SetTimeout(int milliseconds) { return milliseconds; } // answers the time-out before
    virtual void IterateBegin() { m_bIterationDone = false; }
    virtual bool IterateNext(std::string& name, std::string& description);
    virtual bool Match(const std::string& /*inquiryTemplate*/, const std::string& /*mask*/, int /*length*/) {
        return true;
    }
    virtual bool MatchSTI(const std::string& /*deviceName*/) { return false; }
    virtual int Read(Bytes buffer); // zeros
    virtual void Send(ConstBytes) {}
    virtual void CheckError(int code, const unsigned char* request = nullptr); // throws a negative code
    virtual int GetAspiFileVersion() { return 0; }
    void SetDriver(SDKDriverBaseC* driver) { m_pDriver = driver; }
    bool IsNoDevice() const { return m_bNoDevice; }

protected:
    SDKDriverBaseC* m_pDriver = nullptr;
    bool m_bNoDevice = false; // the connection "None"
private:
    bool m_bIterationDone = false;
};
