// A hostile service returns unsuitable descriptions of members, values and errors, calls back,
// sends signals or doesn't answer. Programs get errors, and nothing else happens.
#include <gtest/gtest.h>
#include <sys/socket.h>

#include <cmath>
#include <random>

#include "embed/varlenta.h"
#include "long_run.h"
#include "platform/wait.h"
#include "vltocx64/buses.h"
#include "vltocx64/library.h"
#include "vltocx64/type_names.h"

namespace vlt::ocx {
namespace {

// Draws every choice of the test from one seeded engine, so the run depends only on the seed and
// the order of the calls. One more draw anywhere shifts all the later ones.
class Chance {
 public:
  explicit Chance(unsigned seed) : engine_(seed) {}
  // The end itself is excluded and must be above 0, because the remainder of a division by 0 is
  // undefined.
  int Below(int end) { return static_cast<int>(engine_() % static_cast<unsigned>(end)); }
  bool OneIn(int many) { return Below(many) == 0; }
  template <typename T, size_t N>
  T Of(const T (&list)[N]) {
    return list[Below(N)];
  }
  std::string Text() {
    std::string text;
    // One text in 50 may have up to 39,999 pieces, the others up to 11. The pieces are whole
    // characters of one to four bytes, so the text is valid UTF-8, which sd-bus demands of
    // strings.
    for (int i = Below(OneIn(50) ? 40000 : 12); i > 0; --i)
      text +=
          Of({"a", "Z", "0", " ", "-", ".", "\xC3\xA4", "\xF0\x9F\x98\x80", "\xE2\x82\xAC", "<"});
    return text;
  }

 private:
  std::mt19937 engine_;
};

// The test serves both ends. So if there is nothing left to do, no answer will come, and the test
// simulates Ctrl+C.
class Host : public ComponentHost {
 public:
  int OnReadable(int descriptor, std::function<void()> handler) override {
    return wait_.OnReadable(descriptor, Counted(std::move(handler)));
  }
  // Drops the delay, so that timers are due at once and the test needn't wait for them.
  int After(int, std::function<void()> handler) override { return Soon(std::move(handler)); }
  int Soon(std::function<void()> handler) override {
    return wait_.After(0, Counted(std::move(handler)));
  }
  int ScheduleCallback(CallbackSource source, std::function<void()> handler,
                       std::string from) override {
    return wait_.ScheduleCallback(std::move(source), Counted(std::move(handler)), std::move(from));
  }
  void Forget(int number) override { wait_.Forget(number); }
  // Waits until a handler has started since the call, with 5 as the limit of the wait. One that
  // ran earlier doesn't count, because the number at entry is the reference.
  bool Serve(const std::string&) override {
    const int before = served_;
    return wait_.Until([&] { return served_ != before; }, 5);
  }
  // The result depends on the number of arguments alone: 2 gives 0, and 3 gives 1.
  int Notify(int32_t, VltBlock& block) override { return block.count % 2; }
  std::shared_ptr<Component> NewWidget(std::string_view, Box, Failure& why) override {
    why.Set(kNoClass);
    return nullptr;
  }
  std::vector<std::string> WidgetNames() override { return {}; }
  std::string Choose(const std::vector<std::string>&) override { return {}; }
  Picture FindPicture(std::string_view, Failure&) override { return {}; }
  std::string FilePath(std::string_view, bool) override { return {}; }

 private:
  // Counts before it runs the handler. If the handler itself calls Serve, that call starts from
  // the new number and waits for a further handler, not for the one it is in.
  std::function<void()> Counted(std::function<void()> handler) {
    return [this, handler = std::move(handler)] {
      ++served_;
      handler();
    };
  }

  WaitPoint wait_;
  int served_ = 0;
};

// Used for both the descriptions and the calls, so that some calls meet a member that was
// described.
constexpr const char* kMembers[] = {"Get",        "SET", "Name", "x", "Total",
                                    "Introspect", "_",   "Val",  "9"};
// Each entry is one complete, valid type, because Append has to write a value for it. Broken types
// are in Type.
constexpr const char* kTypes[] = {"i",       "s",         "v", "ay", "a{sv}",     "(is)", "o",
                                  "a(iv)",   "a{oa{sv}}", "d", "t",  "as",        "g",    "aai",
                                  "a{s(b)}", "y",         "n", "x",  "((((i))))", "u"};

// Plays the other end of the connection. Serve takes the messages that have arrived, and Answer
// replies to calls with an error, a description or random values, sometimes after Disturb has sent
// something unrequested. It owns its bus but only borrows the source of chance, which must live
// longer.
class Service {
 public:
  Service(sd_bus* bus, Chance& chance) : bus_(bus), chance_(chance) {}
  ~Service() { sd_bus_close_unref(bus_); }

  void Serve() {
    // Goes on until sd-bus has nothing left, because messages that it has already read into its
    // buffer don't make the socket readable again. A positive result can come without a message,
    // hence the check of the call.
    for (sd_bus_message* message = nullptr; sd_bus_process(bus_, &message) > 0; message = nullptr)
      if (const Message call(message); call) Answer(*call);
    sd_bus_flush(bus_);
  }

 private:
  void Answer(sd_bus_message& call) {
    uint8_t type = 0;
    sd_bus_message_get_type(&call, &type);
    // Signals and replies can't be answered. One call in 2000 gets no answer either, so the caller
    // has to give up by itself.
    if (type != SD_BUS_MESSAGE_METHOD_CALL || chance_.OneIn(2000)) return;
    // Comes before the reply, so the client gets the unrequested message while it still waits for
    // its answer.
    if (chance_.OneIn(5)) Disturb();
    if (chance_.OneIn(10)) {
      sd_bus_reply_method_errorf(&call, "org.example.Error", "%s", chance_.Text().c_str());
      return;
    }
    sd_bus_message* made = nullptr;
    if (sd_bus_message_new_method_return(&call, &made) < 0) return;
    const Message answer(made);
    const std::string member = sd_bus_message_get_member(&call);
    if (member == "Introspect" && !chance_.OneIn(20)) {
      sd_bus_message_append(made, "s", Description().c_str());
    } else {
      // Counts down to 0 inclusive, so there are one to three values: a draw of 2 gives three.
      for (int i = chance_.Below(3); i >= 0; --i) Append(made, chance_.Of(kTypes), 0);
    }
    sd_bus_send(bus_, made, nullptr);
  }

  // Sends unrequested calls and signals.
  void Disturb() {
    sd_bus_message* made = nullptr;
    // There is no destination, because the two ends are connected directly, without a bus daemon
    // that would need one.
    const int result =
        chance_.OneIn(2)
            ? sd_bus_message_new_signal(bus_, &made, "/a", "org.example.A", "Changed")
            : sd_bus_message_new_method_call(bus_, &made, nullptr, "/Varlenta/Object/_3a1/1",
                                             "Varlenta.Object", "Execute");
    if (result < 0) return;
    const Message message(made);
    Append(made, chance_.Of(kTypes), 0);
    sd_bus_send(bus_, made, nullptr);
  }

  // Writes one value of one complete type and calls itself for the contents of containers. The
  // type must not be empty, and a container must be closed before the next value.
  void Append(sd_bus_message* message, std::string_view type, int depth) {
    // The basic types in the default case read as many bytes of this number as they need. On a
    // little-endian machine, INT64_MIN + 3 is thus 3 for 'i' or 'y' but close to the lower limit
    // for 'x'.
    const int64_t number = chance_.OneIn(2) ? chance_.Below(100) : INT64_MIN + chance_.Below(9);
    switch (type[0]) {
      case 's':
        sd_bus_message_append(message, "s", chance_.Text().c_str());
        return;
      case 'g':
        sd_bus_message_append(message, "g", chance_.Of(kTypes));
        return;
      case 'o':
        sd_bus_message_append(message, "o",
                              chance_.Of({"/", "/a", "/a/b/c", "/Varlenta/Object/_3a1/1"}));
        return;
      case 'd': {
        const double real = chance_.Of({0.5, 1e300, -1e-300, HUGE_VAL, std::nan(""), 1e17});
        sd_bus_message_append_basic(message, 'd', &real);
        return;
      }
      case 'v': {
        // Variants can contain types with variants, so nothing else would end the recursion. Below
        // depth 6, counted over all containers, they hold a plain integer.
        const char* inner = depth > 6 ? "i" : chance_.Of(kTypes);
        sd_bus_message_open_container(message, 'v', inner);
        Append(message, inner, depth + 1);
        sd_bus_message_close_container(message);
        return;
      }
      case 'a': {
        // What follows the 'a' is the element type: "a{sv}" gives "{sv}". The copy is needed
        // because sd-bus expects a terminated string, which a part of a view isn't.
        const std::string inner(type.substr(1));
        sd_bus_message_open_container(message, 'a', inner.c_str());
        for (int i = chance_.Below(4); i > 0; --i) Append(message, inner, depth + 1);
        sd_bus_message_close_container(message);
        return;
      }
      case '(':
      case '{': {
        // Cuts off the brackets, so "(is)" becomes "is". The loop then takes one type after the
        // other from the front until nothing is left.
        std::string_view parts = type.substr(1, type.size() - 2);
        sd_bus_message_open_container(message, type[0] == '(' ? 'r' : 'e',
                                      std::string(parts).c_str());
        while (!parts.empty()) Append(message, TakeType(parts), depth + 1);
        sd_bus_message_close_container(message);
        return;
      }
      case 'b': {
        // For 'b', sd-bus reads an int, not a bool.
        const int truth = chance_.Below(2);
        sd_bus_message_append_basic(message, 'b', &truth);
        return;
      }
      default:
        sd_bus_message_append_basic(message, type[0], &number);
    }
  }

  std::string Description() {
    std::string xml = "<!DOCTYPE node PUBLIC \"-//x\" \"http://example.org/x.dtd\"><node>";
    // Interfaces get different names, but members are drawn anew each time, so one interface can
    // have the same member twice, with different types.
    for (int i = chance_.Below(4); i > 0; --i) {
      xml += "<interface name=\"org.example.I" + std::to_string(i) + "\">";
      for (int k = chance_.Below(9); k > 0; --k) {
        const char* element = chance_.Of({"method", "signal", "property"});
        xml += std::string("<") + element + " name=\"" + chance_.Of(kMembers) + "\" type=\"" +
               Type() + "\" access=\"" + chance_.Of({"read", "readwrite", "write", ""}) + "\">";
        for (int a = chance_.Below(4); a > 0; --a)
          xml += std::string("<arg type=\"") + Type() + "\" direction=\"" +
                 chance_.Of({"in", "out"}) + "\"/>";
        xml += std::string("</") + element + ">";
      }
      xml += "</interface>";
    }
    xml += "<node name=\"b\"/></node>";
    // One description in six breaks off at a random place, possibly before its first character.
    if (chance_.OneIn(6))
      xml.resize(static_cast<size_t>(chance_.Below(static_cast<int>(xml.size()))));
    return xml;
  }
  std::string Type() {
    if (!chance_.OneIn(8)) return chance_.Of(kTypes);
    // These can't be used as they stand, for example a variant as a key, an entry outside an array
    // or a bracket that is never closed. Up to two more open brackets follow.
    return chance_.Of({"a", "a{", "(", "()", "a{vs}", "{si}", "ii)", "",
                       "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaai"}) +
           std::string(static_cast<size_t>(chance_.Below(3)), '(');
  }

  sd_bus* bus_;
  Chance& chance_;
};

std::pair<sd_bus*, sd_bus*> Connect() {
  int ends[2];
  // Neither end may block, because a single thread serves both. ASSERT_EQ isn't possible in a
  // function that returns a value.
  EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0, ends), 0);
  std::pair<sd_bus*, sd_bus*> both;
  for (sd_bus** bus : {&both.first, &both.second}) {
    sd_bus_new(bus);
    const int end = ends[bus == &both.second];
    sd_bus_set_fd(*bus, end, end);
    sd_bus_set_anonymous(*bus, 1);
  }
  sd_id128_t id;
  sd_id128_randomize(&id);
  // The server role must be set before the start. The handshake finishes later, when both ends
  // process their input.
  sd_bus_set_server(both.second, 1, id);
  sd_bus_start(both.second);
  sd_bus_start(both.first);
  return both;
}

// Uses a member in a random way, which may be right or wrong.
bool UseMember(Library& library, std::vector<int32_t>& handles, Chance& chance) {
  constexpr const char* kNames[] = {"VltForEach", "VltDescribe", "VltEvents",      "*",
                                    "VltError",   "VltRecords",  "VltAllocRecord", "VltISA",
                                    "Next",       "Data",        "GetData",        "UBound"};
  std::string name = chance.OneIn(3) ? chance.Of(kNames) : chance.Of(kMembers);
  if (chance.OneIn(6)) name += chance.Of({".GET", ".PUT", ".CALLV", ".GETB", ".PUTREF", ".X"});
  const std::string text = chance.OneIn(3) ? chance.Of(kTypes) : chance.Text();
  CommandBlock block;
  block.verb = static_cast<uint32_t>(1 + chance.Below(3));
  if (chance.OneIn(2)) block.verb |= kBeginsChain;
  if (chance.OneIn(4)) block.verb |= kMemberFollows;
  block.handle = handles[static_cast<size_t>(chance.Below(static_cast<int>(handles.size())))];
  // The block only points to the name and the text, so both strings must stay unchanged until Run
  // returns.
  block.name = name.c_str();
  block.answer.type = chance.OneIn(2) ? kText : kInteger;
  // Bit 2 is set in the verbs 2 and 3 but not in 1, which therefore comes without arguments.
  block.count = block.verb & 2 ? chance.Below(4) : 0;
  for (int32_t i = 0; i < block.count; ++i) {
    BlockValue& argument = block.arguments[i];
    argument.type = chance.Of({kMissing, kInteger, kReal, kText, kHandle});
    if (argument.type == kText) {
      argument.length = static_cast<uint32_t>(text.size());
      argument.text = text.data();
    } else if (argument.type == kReal) {
      argument.real = chance.Of({0.5, -3.0, 1e300});
    } else {
      // Serves kMissing and kHandle too, so a handle may be a small number that was never given
      // out.
      argument.integer = chance.OneIn(2) ? chance.Below(5) : handles[0];
    }
  }
  const bool done = library.Run(block);
  if (block.answer.type == kHandle) handles.push_back(block.answer.integer);
  // Keeps the list short. The newest handle is released by itself and the rest through the first
  // one, which stays, because the next call needs at least one handle to choose from.
  if (handles.size() > 40) {
    library.Release(handles.back());
    handles.erase(handles.begin() + 1, handles.end());
    library.ReleaseChildren(handles[0]);
  }
  return done;
}

}  // namespace

TEST(HostileService, ProgramsGetErrorsAndNothingElse) {
  const int rounds = IsLongRun() ? 100'000 : 3'000;
  Chance chance(7);
  Host host;
  const auto [client, server] = Connect();
  Service service(server, chance);
  // The service runs in the wait loop of the host, so while a call of the client waits there, the
  // server can answer it.
  const int watch = host.OnReadable(sd_bus_get_fd(server), [&] { service.Serve(); });
  {
    // Has a scope of its own, so that it ends while the host and the service still exist.
    Library library;
    library.buses().UseForUser(Bus::Adopt(host, client));
    std::string why;
    std::vector<int32_t> handles;
    int done = 0;
    for (int i = 0; i < rounds; ++i) {
      if (handles.empty() || chance.OneIn(200)) {  // a new object, with other members
        library.ReleaseAll();
        handles.clear();
        // A handle of 0 means failure. The list then stays empty, and the next round tries again.
        if (const int32_t handle = library.Create("org.example.A/a", host, {}, why))
          handles.push_back(handle);
        continue;
      }
      done += UseMember(library, handles, chance);
    }
    // With 3,000 rounds, more than 150 calls must succeed. Otherwise the test would also pass if
    // each call failed at once.
    EXPECT_GT(done, rounds / 20);  // some of the calls succeed
    library.ReleaseAll();
  }
  // The handler refers to the service, which is destroyed before the host.
  host.Forget(watch);
}

}  // namespace vlt::ocx
