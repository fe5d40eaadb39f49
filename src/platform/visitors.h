// Program code that comes from outside: by the timer, the typed lines, a port, the signals of a service, the calls of
// other programs. Who may run now is decided here alone.
//
// Through one door comes one after the other, also when the one inside waits. What the program is in the midst of may
// keep all of them out. But nobody stands outside for more than five seconds: somebody inside may wait for just him.
#pragma once

#include <climits>
#include <cstdint>
#include <deque>
#include <functional>
#include <list>
#include <string>
#include <vector>

namespace vlt {

struct Door {
  std::string name;
  // Callers, and the clients of a port: what they want is not the program's own work, as its events are.
  bool isForOthers = false;

  bool operator==(const Door&) const = default;
};

// What somebody waits for. Only people have to be patient for the others: a window keeps their keys and clicks
// until the program asks for them.
enum class Awaited {
  kAnything,
  kAnythingAndPeople,  // a program that hears of keys by an event takes them at any time
  kTime,               // the program has nothing to do
  kPeople,
};

class Visitors {
 public:
  using Handler = std::function<void()>;

  // What is going on while they wait.
  struct Doing {
    Awaited awaited = Awaited::kAnything;
    std::string answerOf;  // the program whose answer is awaited

    bool IsAtLeisure() const { return awaited == Awaited::kTime || awaited == Awaited::kPeople; }
  };

  // Whether somebody lets others in by that door: a visitor who is inside, by his number, or the program itself, which
  // has the number 0. He is in the midst of some work or at leisure.
  std::function<bool(const Door&, int who, bool isAtLeisure)> admits;
  // Somebody has waited too long. What has kept him out so far keeps nobody out any more.
  std::function<void()> onPatienceEnds;

  // `number`: for Forget. `from`: the program that sends him; he comes in at once while its answer is awaited.
  void Add(int number, Door door, Handler handler, std::string from, int64_t now);
  void Forget(int number);

  // When the next one may come in, as things stand; INT64_MAX: nobody.
  int64_t NextAt(const Doing& doing) const;
  // Whether the next one at that door need not wait.
  bool MayCome(const Door& door, const Doing& doing, int64_t now) const;
  // All who stand outside now and may come in, one after the other. Others may come in while one of them waits.
  void LetIn(const Doing& doing, const std::function<int64_t()>& now);

  // Whose code is running, by a number that nobody else has had; 0: the program's own is.
  int current() const { return inside_.empty() ? 0 : inside_.back().number; }
  bool IsInside(int who) const;
  bool IsInside(const Door& door) const;
  bool IsExpected(const Door& door) const;  // he is inside or outside
  // He works for somebody else, and the program doesn't wait for him.
  bool IsStranger() const { return !inside_.empty() && inside_.back().isStranger; }

 private:
  struct Outside {
    int number;
    int order;  // of all who have come
    Handler handler;
    std::string from;
    int64_t since;
  };
  struct Entrance {
    Door door;
    std::deque<Outside> line;
  };
  struct Inside {
    int number;
    Door door;
    int64_t since;
    Doing interrupted;
    bool isStranger;
    bool keepsDoor = true;  // for himself
  };
  struct Next {
    std::list<Entrance>::const_iterator entrance;
    size_t place = 0;
    int64_t at = INT64_MAX;
    bool isAwaited = false;
  };

  bool IsAdmitted(const Door& door, const Doing& doing) const;
  Next NextAt(std::list<Entrance>::const_iterator entrance, const Doing& doing) const;
  void Receive(const Next& next, const Doing& doing, int64_t now);
  void CheckState() const;  // what is true whenever somebody has come or gone: for debug builds

  std::list<Entrance> entrances_;  // where somebody stands
  std::vector<Inside> inside_;     // the innermost last
  int last_ = 0;
};

}  // namespace vlt
