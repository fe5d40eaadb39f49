/*
 * Keeps the table that gives key bytes and edit codes their values, and builds and recognizes the
 * bytes of special keys. Both kinds of definition share one vector: those of keys have code 0,
 * those of edit codes a negative code and an empty key. Define and DefineCode enforce this before
 * they call Put, and the functions that find or remove entries rely on it.
 */
#include "terminal/key_definitions.h"

#include <algorithm>

#include "base/error.h"

namespace vlt {

// Example: Ctrl+Left is 00 02 25. The bytes are given as a list, because a C string would end at
// the zero.
std::string SpecialKey(int modifiers, int code) {
  return {'\0', static_cast<char>(modifiers), static_cast<char>(code)};
}

std::optional<char> AltLetterOf(std::string_view bytes) {
  // Alt must be the only modifier. More bytes may follow, so a whole queue can be passed.
  if (bytes.size() < 3 || bytes[0] != '\0' || bytes[1] != kAltKey) return std::nullopt;
  return bytes[2];
}

KeyDefinitions KeyDefinitions::Usual() {
  constexpr struct {
    int modifiers, code, value;
  } kSpecial[] = {
      {0, kKeyLeft, kEditLeft},
      {0, kKeyRight, kEditRight},
      {kCtrl, kKeyLeft, kEditPreviousWord},
      {kCtrl, kKeyRight, kEditNextWord},
      {0, kKeyHome, kEditHome},
      {0, kKeyEnd, kEditEnd},
      {0, kKeyUp, kEditUp},
      {0, kKeyDown, kEditDown},
      {0, kKeyPageUp, kEditPageUp},
      {0, kKeyPageDown, kEditPageDown},
      {0, kKeyInsert, kEditInsertMode},
      {0, kKeyDelete, kEditDelete},
  };
  // Enter has the value 0, so it ends the line without a value for the program.
  constexpr struct {
    char key;
    int value;
  } kPlain[] = {
      {'\r', 0},
      {'\b', kEditBackspace},
      {'\x01', kEditHome},  // Ctrl+A, E, K, U and W as in shells
      {'\x05', kEditEnd},
      {'\x0B', kEditDeleteToEnd},
      {'\x15', kEditDeleteToStart},
      {'\x17', kEditDeleteWord},
  };
  KeyDefinitions keys;
  for (auto& k : kSpecial) keys.Define(SpecialKey(k.modifiers, k.code), k.value);
  for (auto& k : kPlain) keys.Define({&k.key, 1}, k.value);
  // F1 to F24 get the values 1 to 24.
  for (int f = 1; f <= kFunctionKeys; ++f) keys.Define(SpecialKey(0, kKeyF1 + f - 1), f);
  return keys;
}

void KeyDefinitions::Put(KeyDefinition definition) {
  auto same = [&](const KeyDefinition& d) {
    return d.key == definition.key && d.code == definition.code;
  };
  auto old = std::find_if(definitions_.begin(), definitions_.end(), same);
  // A changed definition keeps its place; a new one goes to the front.
  if (old != definitions_.end())
    *old = std::move(definition);
  else
    definitions_.insert(definitions_.begin(), std::move(definition));
}

void KeyDefinitions::Define(std::string_view key, int value, bool marked) {
  if (key.empty() || key.size() > kLongestKey) Fail(Error::Length);
  Put({std::string(key), 0, value, marked});
}

void KeyDefinitions::DefineCode(int code, int value, bool marked) {
  // Code 0 would make this a definition of a key.
  if (code >= 0) Fail(Error::Range);
  Put({"", code, value, marked});
}

void KeyDefinitions::Remove(std::string_view key) {
  // The test of the code protects definitions of edit codes, whose key is empty, if `key` is empty
  // too.
  std::erase_if(definitions_, [&](const KeyDefinition& d) { return d.code == 0 && d.key == key; });
}

void KeyDefinitions::RemoveCode(int code) {
  // Code 0 would remove the definitions of all keys.
  if (code < 0) std::erase_if(definitions_, [&](const KeyDefinition& d) { return d.code == code; });
}

// The pointer refers to an element of the vector, so it must not be used after definitions are
// added or removed.
const KeyDefinition* KeyDefinitions::Find(std::string_view key) const {
  for (const KeyDefinition& d : definitions_)
    if (d.code == 0 && d.key == key) return &d;
  return nullptr;
}

const KeyDefinition* KeyDefinitions::FindCode(int code) const {
  for (const KeyDefinition& d : definitions_)
    if (d.code == code && code != 0) return &d;
  return nullptr;
}

bool KeyDefinitions::Continues(std::string_view begin) const {
  return std::any_of(definitions_.begin(), definitions_.end(), [&](const KeyDefinition& d) {
    // The key must be longer, so an exact match alone doesn't make a reader wait for more.
    return d.key.size() > begin.size() && std::string_view(d.key).starts_with(begin);
  });
}

}  // namespace vlt
