// Requests that are carried out on the user's machine: by this interpreter, or by the client that
// shows its terminal. One struct serves both the statement and the client, so the fields,
// permissions and action of a request are defined only once:
//
//   struct HelpRequest {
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

template <class UserRequest>
void RunAtUserTerminal(Interpreter& in, UserRequest& userRequest) {
  TerminalOf(in).Flush();
  ClientLink* client = ClientOf(in);
  if (!client) return userRequest.Do(in);
  if constexpr (requires { UserRequest::kLeastLevel; })
    if (client->level < UserRequest::kLeastLevel) Fail(Error::NotAvailable);
  auto fields = [&] {
    if constexpr (requires { UserRequest::kNamesPictures; })
      return FieldsWithPictures(in, *client);
    else
      return client->Fields();
  }();
  userRequest.Fields(fields);
  if constexpr (requires { userRequest.Answer(fields); }) {
    const std::string bytes = client->Ask(UserRequest::kCommand, UserRequest::kCode, fields);
    FieldReader answer(bytes);
    userRequest.Answer(answer);
  } else {
    client->Tell(in, UserRequest::kCommand, UserRequest::kCode, fields);
  }
}

template <class UserRequest>
void HandleClientRequest(Interpreter& in) {
  SetAnswer(in, UserRequest::kCommand, UserRequest::kCode, [](RemoteCall& call) {
    UserRequest userRequest;
    userRequest.Fields(call.fields);
    if constexpr (requires { userRequest.DoFor(call); })
      userRequest.DoFor(call);
    else
      userRequest.Do(call.in);
    FieldWriter answer(kOwnLevel);
    if constexpr (requires { userRequest.Answer(answer); }) userRequest.Answer(answer);
    call.answer = std::move(answer.bytes);
  });
}

}  // namespace vlt
