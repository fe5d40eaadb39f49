/*
 * Sends pictures to a client ahead of the text or request that names them, and takes in pictures
 * that arrive the same way. Captions and lists go through SendPicturesIn, printed drawings through
 * SendDrawnPictures; both end in SentPictures::Send. The map sent_ remembers per name what the
 * client was last told, so an unchanged picture isn't sent again. Renew works only on pages that
 * Send has entered there.
 */
#include "devices/remote/pictures.h"

#include <algorithm>
#include <set>

#include "base/text.h"
#include "channels/named_pictures.h"
#include "core/parameter_names.h"
#include "devices/remote/answers.h"
#include "devices/remote/client_link.h"
#include "drawing/mnemonic_data.h"
#include "drawing/mnemonic_stream.h"
#include "drawing/picture_file.h"
#include "drawing/window_mnemonics.h"
#include "platform/folder.h"

namespace vlt {
namespace {

constexpr char kCommand = 'i';

// The order is what the handler in RegisterPictureAnswers reads. The bytes come last because Rest
// has no end of its own.
void SendFile(ClientLink& client, std::string_view name, std::string_view page,
              std::string_view bytes) {
  FieldWriter fields = client.Fields();
  fields.Text(name);
  fields.Text(page);
  fields.Rest(bytes);
  client.Note(kCommand, ' ', fields);
}

bool IsPictureFile(std::string_view name) {
  constexpr std::string_view kEndings[] = {".png", ".jpg", ".jpeg", ".bmp", ".gif", ".ico"};
  return std::ranges::any_of(kEndings,
                             [name](std::string_view end) { return EndsIgnoringCase(name, end); });
}

// True if the data begins like a file with one of those extensions.
bool BeginsAsPicture(std::string_view bytes) {
  // The last entry needs its length: it begins with a zero byte, so without the 4 it would be an
  // empty text, with which any data begins.
  constexpr std::string_view kBegins[] = {
      "\x89PNG\r\n\x1a\n", "\xFF\xD8\xFF", "GIF8", {"\0\0\1\0", 4}};
  return std::ranges::any_of(kBegins, [=](std::string_view one) { return bytes.starts_with(one); });
}

// Returns an empty string if the file can't be read, or is larger than any client would take. A
// text in braces can name any file, also one that is no picture and none of the client's business,
// so the contents are checked.
std::string BytesOf(const PictureFile& file, bool isForUntrusted) {
  // 16 << 20 is 16,777,216 bytes. The size is compared before Bytes() loads the file.
  constexpr uint64_t kMost = uint64_t{16} << 20;
  const std::optional<FileInfo> info = file.path.empty() ? std::nullopt : FindFile(file.path);
  if (!info || info->size > kMost) return {};
  try {
    std::string bytes = file.Bytes();
    // For an untrusted client the extension doesn't count, only the contents.
    const bool isPicture = isForUntrusted ? BeginsAsPicture(bytes) : IsPictureFile(file.path);
    // The decoded picture is dropped. The call is a test: a ValueError from it leads to the empty
    // result below.
    if (!isPicture) ReadPicture(bytes);
    return bytes;
  } catch (const ValueError&) {
    return {};
  }
}

ClientLink* ClientWithPictures(RemoteLink& link) {
  auto* client = dynamic_cast<ClientLink*>(&link);
  return client && client->TakesPictures() ? client : nullptr;
}

}  // namespace

void SentPictures::SendPage(ClientLink& client, std::string_view name, Sent& sent,
                            const Picture& shown) {
  // The same pointer means the same pixels, since the vector is const. A weak pointer doesn't keep
  // an old page in memory, and once that page is freed it yields null, so a new page at the same
  // address still counts as changed.
  if (shown.IsEmpty() || sent.pixels.lock() == shown.pixels) return;
  sent.pixels = shown.pixels;
  SendFile(client, name, sent.page, WritePicture(shown, PictureFormat::kPng));
}

PictureSent SentPictures::Send(Interpreter& in, ClientLink& client, std::string_view typed,
                               bool isPrinted) {
  using enum PictureSent;
  // "open.png,16" gives "open.png". Without a comma, find returns npos and the whole text is the
  // name.
  const std::string_view name = typed.substr(0, typed.find(','));  // the rest are options
  if (name.empty() || name == "!" || BeginsIgnoringCase(name, "[rmt]")) return kDone;
  const bool isForUntrusted = client.IsUntrusted(), isFromText = isPrinted || isForUntrusted;
  if (name.starts_with('#')) {
    if (isFromText && !HasMadePicture(in, name)) return kLeftOut;
    const std::string page = NameOfPage(in, name);
    const Picture shown = PictureOfPage(in, page);
    if (const auto known = sent_.find(name); shown.IsEmpty() && known != sent_.end()) {
      sent_.erase(known);  // controls and drawings keep the last version
      SendFile(client, name, {}, {});
      return kMissing;
    }
    if (!WhyNoPictures().empty()) return kDone;
    if (shown.IsEmpty()) return kMissing;
    Sent& sent = sent_[std::string(name)];
    // With name "#3" and page "#3:2", this keeps "2"; Renew joins the two again with the colon.
    // Another page resets the entry, so its pixels are forgotten and SendPage can't skip it.
    if (const std::string now = page.substr(name.size() + 1); sent.page != now)
      sent = {{}, now, {}};
    SendPage(client, name, sent, shown);
    return kDone;
  }
  const std::optional<PictureFile> file = FileOfOwnPicture(in, name, isFromText);
  // The client is told about a missing picture, so that it doesn't use a file of its own. But
  // braces may contain other texts, too.
  if (!file) return kDone;
  const PictureSent without = file->isLeftOut ? kLeftOut : kMissing;
  if (file->path.empty() && !IsPictureFile(name)) return without;
  const auto [sent, isNew] = sent_.try_emplace(std::string(name));
  // A missing file has an empty path, so the text changes when the file appears, and it is then
  // sent.
  const std::string version = file->path + "," + file->version;
  if (isNew || sent->second.version != version) {
    // Noted even if BytesOf returns nothing, so an unreadable file is reported once and tried
    // again only when its path or version changes.
    sent->second.version = version;
    SendFile(client, name, {}, BytesOf(*file, isForUntrusted));
  }
  return file->path.empty() ? without : kDone;
}

void SentPictures::Renew(ClientLink& client,
                         const std::function<Picture(std::string_view page)>& pictureOfPage) {
  // Entries for files have an empty page and are passed over.
  for (auto& [name, sent] : sent_)
    if (!sent.page.empty()) SendPage(client, name, sent, pictureOfPage(name + ":" + sent.page));
}

void SendPicturesIn(Interpreter& in, RemoteLink& link, std::string_view text, PicturePlaces where) {
  ClientLink* const client = ClientWithPictures(link);
  if (!client) return;
  // The cast keeps bytes from 0x80 up from being negative where char is signed, which would make
  // them count as control characters and split names.
  const auto ends = [parts = static_cast<char>(in.parameters[param::kFieldSeparator])](char c) {
    return static_cast<uint8_t>(c) < ' ' || c == parts || c == '{' || c == '}' || c == '|' ||
           c == ';';
  };
  std::set<std::string_view> seen;  // most items of a list name the same few
  bool isInBraces = false;
  // Without a brace this is npos, and the loop doesn't run.
  size_t at = where == PicturePlaces::kInBraces ? text.find('{') : 0;
  for (; at < text.size(); ++at) {
    size_t end = at;
    while (end < text.size() && !ends(text[end])) ++end;
    std::string_view name = text.substr(at, end - at);
    // "&" and the character after it are no part of the name. The minimum covers a lone "&".
    if (isInBraces && name.starts_with('&')) name.remove_prefix(std::min<size_t>(name.size(), 2));
    const bool isName = isInBraces || (where == PicturePlaces::kInFields && IsPictureFile(name));
    if (isName && seen.insert(name).second) client->pictures.Send(in, *client, name, false);
    // Comes after the name is judged, as the brace at its end only affects what follows. In
    // "{open.png|shut.png}&Open", "|" leaves the state alone, so both names are sent, and "}" ends
    // it before "&Open".
    if (end < text.size() && (text[end] == '{' || text[end] == '}')) isInBraces = text[end] == '{';
    at = end;
  }
}

std::string_view PictureNamedBy(uint8_t kind, std::string_view data) {
  using namespace window_mnemonic;
  MnemonicData bytes(data);
  if (kind == kPicture) {
    // The name follows four words, which must be read to get to it.
    for (int corner = 0; corner < 4; ++corner) bytes.Word();
    return bytes.CountedText();
  }
  // The option's own name is read first, so the next counted text is its value.
  if (kind != kOption || !EndsIgnoringCase(bytes.CountedText(), "ICON")) return {};
  return bytes.CountedText();
}

void SendDrawnPictures(Interpreter& in, RemoteLink& link, std::string_view printed) {
  struct Drawings : TextSink {
    void Print(std::string_view) override {}
    void Mnemonic(uint16_t) override {}
    void MoveTo(int, int) override {}
    void MoveToColumn(int) override {}
    void WindowMnemonic(uint8_t kind, std::string_view data) override {
      // Other mnemonics give an empty name, for which Send returns at once.
      client->pictures.Send(in, *client, PictureNamedBy(kind, data), true);
    }
    Interpreter& in;
    ClientLink* client;
    Drawings(Interpreter& i, ClientLink* c) : in(i), client(c) {}
  } drawings(in, ClientWithPictures(link));
  // WindowMnemonic uses the client unchecked, so nothing may be written to the sink without one.
  if (drawings.client) MnemonicStream().Write(printed, drawings);
}

FieldsWithPictures::FieldsWithPictures(Interpreter& in, RemoteLink& link, PicturePlaces where)
    : FieldWriter(link.level), in_(in), link_(link), where_(where) {}

void RegisterPictureAnswers(Interpreter& in, const Permissions& permissions) {
  // The permissions are captured by reference, so they must live as long as this function can be
  // called.
  ShowSentPictures(in, [&](const std::string& path) { return permissions.HasAllowed(path); });
  SetAnswer(in, kCommand, kAnyCode, [](RemoteCall& call) {
    const std::string name(call.fields.Text()), page(call.fields.Text());
    TakeSentPicture(call.in, name, {page, std::make_shared<const std::string>(call.fields.Rest())});
  });
}

}  // namespace vlt
