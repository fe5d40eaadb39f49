// Key definitions: each sequence of key bytes has a value, which either edits the line or ends the input.
//
// An ordinary key is one byte. All others begin with a zero byte:
//
//     00 modifiers code      Tab, arrows, function keys ...: Shift 1, Ctrl 2, and the key's code
//     00 80 high low         event `high low` of a control
//     00 FF buttons          mouse button          00 FE wheel      wheel step
//     00 FC text 00          a pasted text
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

enum KeyModifier : uint8_t { kShift = 1, kCtrl = 2, kAltKey = 4 };  // kAltKey only with characters

enum KeyCode : uint8_t {
  kKeyTab = 9,
  kKeyPageUp = 33,
  kKeyPageDown = 34,
  kKeyEnd = 35,
  kKeyHome = 36,
  kKeyLeft = 37,
  kKeyUp = 38,
  kKeyRight = 39,
  kKeyDown = 40,
  kKeyInsert = 45,
  kKeyDelete = 46,
  kKeyF1 = 112,
};
constexpr int kFunctionKeys = 24;

// Values that edit the line instead of ending the input. Programs use these numbers.
enum EditCode : int {
  kEditGoOn = -1000,
  kEditBackspace = -1003,
  kEditLeft = -1004,
  kEditRight = -1005,
  kEditDelete = -1007,
  kEditInsertMode = -1009,
  kEditHome = -1010,
  kEditUp = -1011,
  kEditDown = -1012,
  kEditPageUp = -1013,
  kEditPageDown = -1014,
  kEditOffer = -1017,  // only from type-ahead: a text to edit, which a whole line replaces
  kEditEnd = -1018,
  kEditNextWord = -1021,
  kEditPreviousWord = -1022,
  kEditLine = -1025,  // only from type-ahead: a program line to edit
  kEditDeleteWord = -1081,
  kEditDeleteToStart = -1082,
  kEditDeleteToEnd = -1083,
};

// Keys with any other value end the input.
constexpr bool IsEditCode(int value) {
  return (value <= kEditGoOn && value >= kEditLine) ||
         (value <= kEditDeleteWord && value >= kEditDeleteToEnd);
}

// Event when the user closes the terminal's window.
constexpr int kWindowClosed = -1999;

struct KeyDefinition {
  std::string key;  // bytes of the key; empty if the definition is for an edit code
  int code = 0;     // the edit code whose value changes
  int value = 0;
  bool marked = false;  // "+" in DEFCTL
  // True if the key ends the input with a value for the program: not for edit codes and Enter.
  bool EndsInput() const { return value != 0 && !IsEditCode(value); }
};

class KeyDefinitions {
 public:
  static constexpr size_t kLongestKey = 10;

  // Returns the default definitions of every terminal.
  static KeyDefinitions Usual();

  void Define(std::string_view key, int value, bool marked = false);
  void DefineCode(int code, int value, bool marked = false);
  void Remove(std::string_view key);
  void RemoveCode(int code);

  const KeyDefinition* Find(std::string_view key) const;
  const KeyDefinition* FindCode(int code) const;
  // Returns true if a longer key begins with these bytes.
  bool Continues(std::string_view begin) const;
  bool MouseWanted() const { return Continues({"\0\xFF", 2}) || Continues({"\0\xFE", 2}); }

  const std::vector<KeyDefinition>& all() const { return definitions_; }  // newest first

 private:
  void Put(KeyDefinition definition);
  std::vector<KeyDefinition> definitions_;
};

// Returns the bytes of a key without a character.
std::string SpecialKey(int modifiers, int code);
// Returns the character if these bytes begin with one typed with Alt.
std::optional<char> AltLetterOf(std::string_view bytes);

}  // namespace vlt
