#include "platform/socket.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace vlt {
namespace {

// The system lists closed connections as root's, whoever owned them.
TEST(Sockets, TrustNobodyWhoHasLeftAlready) {
  Socket listener = Socket::Listen(LookUp("127.0.0.1", 0).front());
  Socket ours = Socket::Connect(listener.Own());
  const Socket fromUs = listener.Accept();
  ASSERT_TRUE(fromUs.IsOpen());
  EXPECT_TRUE(IsPeerTrusted(fromUs));
  ours.Send("exit\n");
  ours.Close();
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  EXPECT_FALSE(IsPeerTrusted(fromUs));
}

}  // namespace
}  // namespace vlt
