// SET_CHANNEL, CHANNEL_NAME and MNEMONIC: attributes of an open channel that programs can change.
#include "base/text.h"
#include "builtins/state.h"
#include "channels/field_list.h"
#include "channels/state.h"
#include "channels/statements.h"

namespace vlt {
namespace {

constexpr size_t kDeviceName = 12;

std::string DeviceName(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  if (text.empty() || text.size() > kDeviceName) RaiseError(in, Error::Length);
  std::string name = PadRight(text, kDeviceName);
  c.ErrClause();
  return name;
}

}  // namespace

std::shared_ptr<StoredFieldList>& ListOfChannel(Interpreter& in, Cursor& c, Channel& channel) {
  if (!c.Accept(Token::Colon)) return channel.fieldList;
  switch (c.Take()) {
    case Token::Star:
      return channel.ownList;
    case Token::Power:
      return channel.otherList;
    case Token::Hash:
      return channel.thirdList;
    default:
      RaiseError(in, Error::Syntax);
  }
}

namespace {

void SetFieldList(Interpreter& in, Cursor& c) {
  auto list = std::make_shared<StoredFieldList>(ItemsFrom(LocateFieldList(in, c).items));
  ListOfChannel(in, c, LiveChannel(in, CurrentRequest(in))) = std::move(list);
}

void SetKeyName(Interpreter& in, Cursor& c) {
  c.Expect(Token::OpenParen);
  const int key = c.Integer();
  c.Expect(Token::CloseParen);
  std::string name(c.Text());
  Channel& channel = LiveChannel(in, CurrentRequest(in));
  if (key < 0 || key > channel.highestKey || name.starts_with('#')) RaiseError(in, Error::Key);
  channel.SetKeyName(key, name);
}

void SetChannelStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::FnFileMagic)) {
    do in.builtins->fileMarks.emplace_back(c.Text());
    while (c.Accept(Token::Comma));
    return;
  }
  if (!ReadChannelClause(in, c, Token::SetChannel)) return;
  auto channel = [&]() -> Channel& { return LiveChannel(in, CurrentRequest(in)); };
  if (c.Accept(Token::Hash)) {
    SetKeyName(in, c);
  } else if (c.Accept(Token::Program)) {
    const std::string_view program = c.Text();
    if (!channel().trigger.empty()) RaiseError(in, Error::NoRecord);
    channel().trigger = program;
    channel().missingLabels = 0;
    c.ErrClause();
  } else if (c.Accept(Token::VarSep)) {
    std::string_view text = c.Text();
    if (text.size() > 1) RaiseError(in, Error::Length);
    channel().separator = text.empty() ? -1 : static_cast<uint8_t>(text[0]);
  } else if (c.Accept(Token::Iol)) {
    SetFieldList(in, c);
  } else {
    const std::string name = DeviceName(in, c);
    channel().deviceType = name;
  }
}

void ChannelNameStatement(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::ChannelName)) return;
  const std::string name = DeviceName(in, c);
  LiveChannel(in, CurrentRequest(in)).givenName = name;
}

void MnemonicStatement(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::Mnemonic)) return;
  do {
    c.Expect(Token::LitMnemonic);
    uint16_t code = static_cast<uint16_t>(c.Short());
    MnemonicDefinition definition;
    definition.text = c.Text();
    if (c.Accept(Token::Colon)) {
      definition.columns = c.Integer(0, 255);
      c.Expect(Token::Comma);
      definition.lines = c.Integer(0, 255);
    }
    Channel& channel = LiveChannel(in, CurrentRequest(in));
    channel.definitions.erase(code);
    if (!definition.text.empty()) channel.definitions[code] = std::move(definition);
  } while (c.Accept(Token::Comma));
}

}  // namespace

void RegisterAttributeStatements(Interpreter& in) {
  in.handlers.Set(Token::Mnemonic, MnemonicStatement);
  in.handlers.Set(Token::SetChannel, SetChannelStatement);
  in.handlers.Set(Token::ChannelName, ChannelNameStatement);
}

}  // namespace vlt
