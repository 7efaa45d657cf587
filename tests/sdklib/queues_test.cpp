#include "KorClassLib/throw_error.h"
#include "sdklib/session/queues.h"
#include "tests/thrown_code.h"
#include <chrono>
#include <future>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {
MsgPtr Data(size_t size) { return std::make_unique<SDKMsgDataC>(size); }
MsgPtr Tag(int value) { return std::make_unique<SDKMsgTagLongC>(1, value); }
MsgPtr WindowDone() { return std::make_unique<SDKMsgWindowDoneC>(); }

// A call on its own thread: its code, 0 when it returned
std::future<int> Start(const std::function<void()>& call) {
    return std::async(std::launch::async, [=] { return ThrownCode(call); });
}
bool IsWaiting(const std::future<int>& call) { return call.wait_for(20ms) == std::future_status::timeout; }
} // namespace

TEST(Queues, ReaderWakesWithTheMessageAndInOrder) {
    SDKQueueC queue;
    auto reader = Start([&] {
        for (int expected = 1; expected <= 2; ++expected)
            if (static_cast<SDKMsgTagLongC&>(*queue.GetBuffer()).m_lValue != expected) throw -1;
    });
    EXPECT_TRUE(IsWaiting(reader));
    queue.PutBuffer(Tag(1));
    queue.PutBuffer(Tag(2));
    EXPECT_EQ(reader.get(), 0);
    EXPECT_EQ(queue.GetBuffer(SDKQueueC::AtOnce), nullptr);
    EXPECT_EQ(queue.GetBuffer(5), nullptr);
}

TEST(Queues, HostIsCalledWhileItsThreadWaitsAndCanAbort) {
    static std::atomic<int> calls;
    calls = 0;
    SDKQueueC queue;
    queue.PutBuffer(Tag(7));
    EXPECT_EQ(Start([&] { queue.GetBuffer(SDKQueueC::Forever, [] { return PixError::Cancelled; }); }).get(),
              PixError::Cancelled);
    EXPECT_FALSE(queue.IsEmpty());
    queue.Clear();
    EXPECT_EQ(
        Start([&] { queue.GetBuffer(SDKQueueC::Forever, [] { return ++calls < 3 ? 0 : PixError::Cancelled; }); }).get(),
        PixError::Cancelled);
}

TEST(Queues, WriterWaitsAboveTheByteLimitOnly) {
    SDKFlowQueueC queue;
    queue.SetMaxBytes(100);
    queue.PutBuffer(Data(100));
    queue.PutBuffer(Tag(1));
    auto writer = Start([&] { queue.PutBuffer(Data(50)); });
    EXPECT_TRUE(IsWaiting(writer));
    queue.GetBuffer();
    EXPECT_EQ(writer.get(), 0);
}

TEST(Queues, WriterWaitsAfterTheLastWindowItMayFinishAhead) {
    SDKScanAheadQueueC queue;
    queue.SetWindowLimit(3);
    queue.FinishedWindow(); // of a window that never waited: one more is free, and no second
    queue.FinishedWindow();
    for (int i = 0; i < 3; ++i) queue.PutBuffer(WindowDone());
    auto writer = Start([&] { queue.PutBuffer(WindowDone()); });
    EXPECT_TRUE(IsWaiting(writer));
    queue.FinishedWindow();
    EXPECT_EQ(writer.get(), 0);
}

TEST(Queues, ClearingMakesRoomForTheWriter) {
    SDKFlowQueueC queue;
    auto writer = Start([&] { queue.PutBuffer(Data(1)); });
    EXPECT_TRUE(IsWaiting(writer));
    queue.Clear();
    EXPECT_EQ(writer.get(), 0);
}

TEST(Queues, ClosingWakesBothSidesAndKeepsTheMessages) {
    SDKFlowQueueC full, empty;
    auto writer = Start([&] { full.PutBuffer(Data(1)); });
    auto reader = Start([&] { empty.GetBuffer(); });
    EXPECT_TRUE(IsWaiting(writer) && IsWaiting(reader));
    full.Close();
    empty.Close();
    EXPECT_EQ(writer.get(), PixError::Cancelled);
    EXPECT_EQ(reader.get(), PixError::Cancelled);
    EXPECT_EQ(full.GetBuffer()->GetMsgType(), SDK_MSG_DATA);
    full.Open();
    full.SetMaxBytes(1);
    EXPECT_EQ(Start([&] { full.PutBuffer(Data(1)); }).get(), 0);
}

TEST(Messages, JoinedDataEndWithThePadding) {
    SDKMsgDataListC list;
    for (const char* text : {"abc", "", "de"}) {
        auto data = std::make_unique<SDKMsgDataC>(8);
        data->SetSize(std::string(text).copy(reinterpret_cast<char*>(data->GetData().data()), 8));
        list.PutBufferData(std::move(data));
    }
    const DataMsgPtr joined = list.JoinBufferData(2);
    const Bytes bytes = joined->GetData();
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), std::string("abcde\0\0", 7));
    EXPECT_TRUE(list.IsEmpty());
}

TEST(Messages, OnlyAnEmptyFeederHasItsTime) {
    EXPECT_NE(SDKMsgErrorC(PixError::NoPage).m_dwTick, 0u);
    EXPECT_EQ(SDKMsgErrorC(PixError::BatchSeparation).m_dwTick, 0u);
}
