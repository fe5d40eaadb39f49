// Requests that are carried out on the user's machine: by this interpreter, or by the client that
// shows its terminal. One struct serves both the statement and the client, so the fields,
// permissions and action of a request are defined only once:
//
//   struct HelpErrand {
//     static constexpr char kCommand = 'H', kCode = ' ';
//     std::string file, topic;
//     int control = 0;
//     void Fields(auto& f) { f.Text(file), f.Text(topic), f.Short(control); }
//     void Do(Interpreter& in);
//     void DoFor(RemoteCall& call);  // for a remote program, if that needs permissions
//     void Answer(auto& f);          // the fields of the answer, if there is one
//   };
#pragma once

#include "devices/remote/answers.h"
#include "devices/remote/pictures.h"
#include "host/remote/remote_terminal.h"
#include "host/terminal_channel.h"

namespace vlt {

template <class Errand>
void DoWherePersonSits(Interpreter& in, Errand& errand) {
  TerminalOf(in).Flush();
  ClientLink* client = ClientOf(in);
  if (!client) return errand.Do(in);
  if constexpr (requires { Errand::kLeastLevel; })
    if (client->level < Errand::kLeastLevel) Fail(Error::NotAvailable);
  auto fields = [&] {
    if constexpr (requires { Errand::kNamesPictures; })
      return FieldsWithPictures(in, *client);
    else
      return client->Fields();
  }();
  errand.Fields(fields);
  if constexpr (requires { errand.Answer(fields); }) {
    const std::string bytes = client->Ask(Errand::kCommand, Errand::kCode, fields);
    FieldReader answer(bytes);
    errand.Answer(answer);
  } else {
    client->Tell(in, Errand::kCommand, Errand::kCode, fields);
  }
}

template <class Errand>
void AnswerErrand(Interpreter& in) {
  SetAnswer(in, Errand::kCommand, Errand::kCode, [](RemoteCall& call) {
    Errand errand;
    errand.Fields(call.fields);
    if constexpr (requires { errand.DoFor(call); })
      errand.DoFor(call);
    else
      errand.Do(call.in);
    FieldWriter answer(kOwnLevel);
    if constexpr (requires { errand.Answer(answer); }) errand.Answer(answer);
    call.answer = std::move(answer.bytes);
  });
}

}  // namespace vlt
