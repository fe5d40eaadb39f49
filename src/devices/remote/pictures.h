// Pictures of a program that a client displays. Their files are on the program's machine, so each
// one is sent to the client before the first text or request that names it, and again when it has
// changed.
//
//   i     name, page that it was drawn on, the bytes of its file; no bytes: there is no such picture
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/interpreter.h"
#include "devices/remote/fields.h"
#include "drawing/canvas.h"

namespace vlt {

class ClientLink;
class Permissions;
class RemoteLink;

enum class PictureSent { kDone, kMissing, kLeftOut };

class SentPictures {
 public:
  // The name is one for 'PICTURE'(. In a printed text, and in any text for an untrusted client, it
  // only leads to some pictures (MadePicture).
  PictureSent Send(Interpreter& in, ClientLink& client, std::string_view name, bool isPrinted);
  // Sends pages again to which the program has drawn more.
  void Renew(ClientLink& client,
             const std::function<Picture(std::string_view page)>& pictureOfPage);

 private:
  struct Sent {
    std::string version, page;
    std::weak_ptr<const std::vector<uint32_t>> pixels;  // of a page
  };
  static void SendPage(ClientLink& client, std::string_view name, Sent& sent, const Picture& shown);

  std::map<std::string, Sent, std::less<>> sent_;
};

// Sends the pictures that are named in a caption, "{open.png|shut.png}&Open", or in the items of a
// list that has a column of pictures. Does nothing if the link doesn't lead to a client that takes
// pictures.
enum class PicturePlaces { kInBraces, kInFields };
void SendPicturesIn(Interpreter& in, RemoteLink& link, std::string_view text,
                    PicturePlaces where = PicturePlaces::kInBraces);
// Sends the pictures that the drawings in a printed text name.
void SendDrawnPictures(Interpreter& in, RemoteLink& link, std::string_view printed);
// Returns the picture that a drawing mnemonic names; empty for most mnemonics.
std::string_view PictureNamedBy(uint8_t kind, std::string_view data);

// Writes the fields of a request whose strings may name pictures, and sends those first.
class FieldsWithPictures : public FieldWriter {
 public:
  FieldsWithPictures(Interpreter& in, RemoteLink& link,
                     PicturePlaces where = PicturePlaces::kInBraces);
  void Text(std::string_view text) {
    SendPicturesIn(in_, link_, text, where_);
    FieldWriter::Text(text);
  }
  void TextOrNone(const std::optional<std::string>& text) {
    if (text) SendPicturesIn(in_, link_, *text, where_);
    FieldWriter::TextOrNone(text);
  }
  void Rest(std::string_view text) {
    SendPicturesIn(in_, link_, text, where_);
    FieldWriter::Rest(text);
  }

 private:
  Interpreter& in_;
  RemoteLink& link_;
  const PicturePlaces where_;
};

void RegisterPictureAnswers(Interpreter& in, const Permissions& permissions);

}  // namespace vlt
