// The interpreter as a program of its own.
#include "host/session.h"

int main(int argc, char** argv) {
  vlt::Session session(std::vector<std::string>(argv + 1, argv + argc));
  return session.Run();
}
