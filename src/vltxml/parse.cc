/*
 * Reads a document in pieces, lets expat parse them and builds the tree from its callbacks. Run
 * fetches the pieces through ReadPiece; the handlers lead to Begin, Text and End, which add
 * elements, attributes and values below current_, the innermost open element. expat delivers
 * UTF-8, which AppendBytes converts before the tree keeps it. The first error is stored in
 * failure_ and stops expat, and Run throws it once expat has returned. A DTD goes through a second
 * expat parser that reports to the same object, with isInDtd_ set meanwhile.
 */
#include "vltxml/parse.h"

#include <expat.h>

#include <algorithm>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "base/encoding.h"
#include "platform/character_set.h"
#include "platform/whole_file.h"

// Newer releases recommend functions for files of more than 2 GB, which Debian 12 doesn't have.
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

namespace vlt::xml {
namespace {

// expat calls its functions. No exception may pass through expat, so whatever must end the parsing
// is kept in `failure_`.
class Parser {
 public:
  // Keeps a reference to the source, which must outlive the parser.
  explicit Parser(const Source& source);
  ~Parser() { XML_ParserFree(expat_); }
  // expat holds the address of this object, and tree_ refers to its own parsed_, so a copy would
  // point into the original.
  Parser(const Parser&) = delete;
  Parsed Run();

 private:
  static Parser& Of(void* data) { return *static_cast<Parser*>(data); }
  // The tree also throws bad_alloc when it runs out of indexes or a text is too long, so those
  // cases end here as well.
  template <typename Work>
  void Guarded(Work work) {
    try {
      work();
    } catch (const std::bad_alloc&) {
      Fail("The memory is used up");
    }
  }
  void SetHandlers();

  void Begin(const char* name, const char** attributes);
  void End();
  void Text(std::string_view utf8);
  void EndText();
  const Attribute* KeepAttributes(const char** attributes);
  Index NameOf(std::string_view utf8);
  void AppendBytes(std::string& out, std::string_view utf8) const;

  void Declared(const char* encoding);
  int TakeEncoding(const char* name, XML_Encoding& encoding);
  int TakeExternal(XML_Parser parser, const char* context, const char* file);
  XML_Status ReadPiece(uint64_t& at);
  void CheckReferences();

  void Fail(std::string text);
  std::string Place(size_t line, size_t column) const;
  std::string Explain(XML_Error error) const;
  std::string WordAt(int at, char16_t end) const;
  std::string LineOf(const Element& element) const;
  // expat gives -1 when it has no position. As an unsigned number that is the largest value, which
  // ReadPiece's min turns into "nothing left".
  uint64_t Here() const { return static_cast<uint64_t>(XML_GetCurrentByteIndex(expat_)); }
  // Returns a code unit of the current tag or text, counted from its first one.
  char16_t UnitAt(int at) const;

  const Source& source_;
  XML_Parser expat_;
  Parsed parsed_;
  Tree& tree_ = parsed_.tree;
  // 0 outside the root element.
  Index current_ = 0;
  std::string first_;        // the first bytes of the document
  // An empty text_ means that no value has begun. name_ is separate because NameOf runs while
  // text_ holds an attribute's value.
  std::string text_, name_;  // being put together
  std::vector<Attribute> attributes_;

  std::string dtd_;                           // the file that the DOCTYPE names
  // Also keeps the DTD from pulling in further files.
  bool isInDtd_ = false;                      // while it is read
  // Makes Begin look for undeclared entities in attributes.
  bool lacksDeclarations_ = false;            // some were not read
  std::set<std::string> entities_;            // declared, with a text
  std::map<std::string, std::string> files_;  // external entities by the files that they name
  std::string failure_;
};

// A null encoding lets expat go by the document's own bytes and declaration.
Parser::Parser(const Source& source) : source_(source), expat_(XML_ParserCreate(source.encoding)) {
  if (!expat_) throw std::bad_alloc();
  SetHandlers();
  first_.resize(4);
  // Cut to what was read, for documents of fewer than four bytes.
  first_.resize(source.read(0, first_.data(), first_.size()));
  // Provisional until the declaration is read, which makes a difference for single-byte encodings
  // only.
  parsed_.encoding =
      Encoding::Find(first_, source.encoding ? source.encoding : "").value_or(Encoding());
}

// Handlers get this object back through the user data, which the parser for the DTD inherits.
void Parser::SetHandlers() {
  XML_SetUserData(expat_, this);
  XML_SetElementHandler(
      expat_,
      [](void* p, const char* name, const char** attributes) {
        Of(p).Guarded([&] { Of(p).Begin(name, attributes); });
      },
      [](void* p, const char*) { Of(p).Guarded([&] { Of(p).End(); }); });
  XML_SetCharacterDataHandler(expat_, [](void* p, const char* text, int length) {
    Of(p).Guarded([&] { Of(p).Text({text, static_cast<size_t>(length)}); });
  });
  // Each of these ends a value, but text in CDATA doesn't.
  XML_SetCommentHandler(expat_, [](void* p, const char*) { Of(p).EndText(); });
  XML_SetProcessingInstructionHandler(expat_,
                                      [](void* p, const char*, const char*) { Of(p).EndText(); });
  // Marks even an empty or blank section as text, so that FindInsertPosition adds no line breaks
  // beside it.
  XML_SetStartCdataSectionHandler(expat_,
                                  [](void* p) { Of(p).tree_[Of(p).current_].hasText = true; });

  XML_SetXmlDeclHandler(expat_, [](void* p, const char* version, const char* encoding, int) {
    // expat passes no version for the text declaration of an external file, so the DTD's encoding
    // doesn't replace the document's.
    if (version) Of(p).Declared(encoding);
  });
  XML_SetUnknownEncodingHandler(
      expat_,
      [](void* p, const char* name, XML_Encoding* encoding) {
        return Of(p).TakeEncoding(name, *encoding);
      },
      this);
  // Without this, expat would not ask for the DTD. With standalone="yes" it still doesn't.
  XML_SetParamEntityParsing(expat_, XML_PARAM_ENTITY_PARSING_UNLESS_STANDALONE);
  XML_SetStartDoctypeDeclHandler(expat_,
                                 [](void* p, const char*, const char* file, const char*, int) {
                                   if (file) Of(p).dtd_ = file;
                                 });
  XML_SetEntityDeclHandler(
      expat_, [](void* p, const char* name, int isParameter, const char* value, int, const char*,
                 const char* file, const char*, const char*) {
        // Parameter entities can't be referred to in elements or attributes, so they matter
        // neither to CheckReferences nor to messages.
        if (isParameter) return;
        if (value) Of(p).entities_.insert(name);
        if (file) Of(p).files_.emplace(file, name);
      });
  // A general entity without a text would leave a gap in the content, so it ends the parsing. A
  // skipped parameter entity merely means that declarations may be missing.
  XML_SetSkippedEntityHandler(expat_, [](void* p, const char* name, int isParameter) {
    if (!isParameter)
      Of(p).Fail("&" + std::string(name) + "; has no text: its DTD was not read");
    else
      Of(p).lacksDeclarations_ = true;
  });
  // `parser` may be the one that reads the DTD. TakeExternal needs whichever made the call.
  XML_SetExternalEntityRefHandler(expat_, [](XML_Parser parser, const char* context, const char*,
                                             const char* file, const char*) {
    return Of(XML_GetUserData(parser)).TakeExternal(parser, context, file ? file : "");
  });
}

// Elements and texts
// ------------------------------------------------------------------------------------------------

void Parser::AppendBytes(std::string& out, std::string_view utf8) const {
  // Copies runs of ASCII at once and decodes the characters between them singly. The loop ends
  // because NextUtf8 also removes what it decoded: "aé" is one copied byte, then one decoded
  // character.
  while (!utf8.empty()) {
    const auto other = std::find_if(utf8.begin(), utf8.end(), [](char c) { return c < 0; });
    out.append(utf8.begin(), other);
    utf8.remove_prefix(other - utf8.begin());
    if (!utf8.empty()) parsed_.encoding.AppendByteFor(out, NextUtf8(utf8));
  }
}

Index Parser::NameOf(std::string_view utf8) {
  name_.clear();
  AppendBytes(name_, utf8);
  return tree_.Name(name_);
}

const Attribute* Parser::KeepAttributes(const char** attributes) {
  attributes_.clear();
  // The array alternates names and values and ends with a null pointer.
  for (; *attributes; attributes += 2) {
    text_.clear();
    AppendBytes(text_, attributes[1]);
    attributes_.push_back({NameOf(attributes[0]), tree_.Keep(text_)});
  }
  // Otherwise Text would continue the last attribute's value as the text of the element.
  text_.clear();
  return tree_.Keep(attributes_);
}

void Parser::Begin(const char* name, const char** attributes) {
  // Must come before current_ changes, since the text collected so far belongs to the parent.
  EndText();
  const Index index = tree_.Add(NameOf(name));
  if (current_)
    tree_.Hang(index, current_);
  else
    parsed_.root = index;
  current_ = index;
  Element& element = tree_[current_];
  element.begin = Here();
  // Inside an entity, the position is that of its name.
  element.isFromEntity = UnitAt(0) != '<';
  if (!*attributes) return;
  element.attributes = KeepAttributes(attributes);
  // Elements from an entity are left out, because their tag isn't in the input at this position.
  if (lacksDeclarations_ && !element.isFromEntity) CheckReferences();
}

void Parser::End() {
  // Stores a pending value first, so that the test for an empty tag sees it.
  EndText();
  Element& element = tree_[current_];
  element.end = Here();
  // For <a/>, expat's position is now behind "/>". The test for children is needed because in
  // <a><b/></a> the end tag of a also follows "/>".
  element.isEmptyTag = !element.isFromEntity && !element.firstChild && !element.hasText &&
                       UnitAt(-1) == '>' && UnitAt(-2) == '/';
  current_ = element.parent;
}

// Called for each piece of a text: pieces end at every line end and entity.
void Parser::Text(std::string_view utf8) {
  Element& element = tree_[current_];
  // Later texts of an element that has a value are dropped.
  if (element.value) return;
  // Leading blanks are skipped while nothing is collected, so a blank text leaves text_ empty and
  // EndText stores nothing. The pieces "\n" and "  x " collect "x ", which EndText trims to "x".
  if (text_.empty()) utf8.remove_prefix(std::ranges::find_if_not(utf8, IsBlank) - utf8.begin());
  AppendBytes(text_, utf8);
}

// The first text that isn't blank is the element's value.
void Parser::EndText() {
  if (text_.empty()) return;
  tree_[current_].SetValue(tree_.Keep(Trimmed(text_)));
  text_.clear();
}

// Encodings
// ------------------------------------------------------------------------------------------------

void Parser::Declared(const char* encoding) {
  // An encoding set by the caller wins over the declared one.
  if (source_.encoding || !encoding) return;
  if (const auto found = Encoding::Find(first_, encoding)) parsed_.encoding = *found;
}

// expat asks this for encodings that it doesn't have built in. The map gives the character for
// each byte; without a convert function, no byte may begin a longer sequence.
int Parser::TakeEncoding(const char* name, XML_Encoding& encoding) {
  const auto characters = SingleByteCharacters(name);
  if (!characters) {
    Fail("The encoding " + std::string(name) + " is not known");
    return XML_STATUS_ERROR;
  }
  std::copy(characters->begin(), characters->end(), encoding.map);
  encoding.data = nullptr;
  encoding.convert = nullptr;
  encoding.release = nullptr;
  return XML_STATUS_OK;
}

// Entities
// ------------------------------------------------------------------------------------------------

int Parser::TakeExternal(XML_Parser parser, const char* context, const char* file) {
  // A context means an entity used in the content. Without one, the DTD or a parameter entity is
  // wanted.
  if (context) {
    const auto entity = files_.find(file);
    Fail("&" + (entity == files_.end() ? std::string() : entity->second) + "; stands in the file " +
         file + ", which is not read");
    return XML_STATUS_ERROR;
  }
  // Reads the file that the DOCTYPE names and no other, and nothing while the DTD itself is being
  // parsed.
  const std::optional<std::string> text =
      isInDtd_ || file != dtd_ ? std::nullopt : ReadWithin(source_.folder, file);
  lacksDeclarations_ |= !text;
  // A DTD that isn't read is no error by itself: the document may not use its declarations.
  if (!text) return XML_STATUS_OK;
  XML_Parser dtd = XML_ExternalEntityParserCreate(parser, nullptr, nullptr);
  if (!dtd) return XML_STATUS_ERROR;
  isInDtd_ = true;
  const XML_Status status = XML_Parse(dtd, text->data(), static_cast<int>(text->size()), true);
  isInDtd_ = false;
  // A failure noted by a handler is kept, as it tells more than expat's code. This has to precede
  // XML_ParserFree, which discards the line number.
  if (status != XML_STATUS_OK && failure_.empty())
    Fail(dtd_ + ", line " + std::to_string(XML_GetCurrentLineNumber(dtd)) + ": " +
         XML_ErrorString(XML_GetErrorCode(dtd)));
  XML_ParserFree(dtd);
  return status;
}

// An entity without a declaration vanishes from the value of an attribute without any error, so
// this looks for such entities.
void Parser::CheckReferences() {
  char16_t quote = 0;
  for (int at = 0;; ++at) {
    const char16_t c = UnitAt(at);
    // A ">" inside quotes doesn't end the tag. In <a b="x>&y;"> the scan goes on to y and reports
    // it unless it is declared.
    if (!c || (c == '>' && !quote)) return;
    if (c == quote)
      quote = 0;
    else if (!quote && (c == '"' || c == '\''))
      quote = c;
    if (c != '&') continue;
    const std::string name = WordAt(at + 1, ';');
    static constexpr std::string_view kKnown[] = {"lt", "gt", "amp", "quot", "apos"};
    // "#" begins a character number such as &#65; which needs no declaration.
    const bool isKnown = name.starts_with('#') || entities_.contains(name) ||
                         std::find(std::begin(kKnown), std::end(kKnown), name) != std::end(kKnown);
    if (!isKnown) return Fail("&" + name + "; has no text: its DTD was not read");
  }
}

// Errors
// ------------------------------------------------------------------------------------------------

// Users count columns from 1.
std::string Parser::Place(size_t line, size_t column) const {
  return "Line " + std::to_string(line) + ", column " + std::to_string(column + 1) + ": ";
}

void Parser::Fail(std::string text) {
  // The first failure counts. expat may still call some handlers after it was told to stop, and
  // they must not replace the message.
  if (!failure_.empty()) return;
  failure_ = std::move(text);
  // While the DTD is read, expat_ doesn't stand at the place of the error.
  if (!isInDtd_)
    failure_ =
        Place(XML_GetCurrentLineNumber(expat_), XML_GetCurrentColumnNumber(expat_)) + failure_;
  XML_StopParser(expat_, false);
}

// Returns the word from a position up to the given end, a blank or ">".
std::string Parser::WordAt(int at, char16_t end) const {
  // Keeps messages short when the end is missing. A code of 0, behind the input, also ends the
  // word.
  constexpr size_t kLongest = 60;
  std::string word;
  for (;; ++at) {
    const char16_t c = UnitAt(at);
    if (c == end || c <= ' ' || c == '>' || word.size() >= kLongest) return word;
    parsed_.encoding.AppendByteFor(word, c);
  }
}

std::string Parser::Explain(XML_Error error) const {
  if (error == XML_ERROR_TAG_MISMATCH && current_) {
    const Element& open = tree_[current_];
    return "</" + WordAt(0, '>') + "> ends <" + std::string(tree_.NameText(open.name)) +
           "> of line " + LineOf(open);
  }
  if (error == XML_ERROR_UNDEFINED_ENTITY) return "&" + WordAt(1, ';') + "; is not declared";
  return XML_ErrorString(error);
}

// Elements store offsets but no lines, so this reads the document again from its start, which is
// acceptable for an error message.
std::string Parser::LineOf(const Element& element) const {
  char piece[1 << 16];
  int line = 1;
  for (uint64_t at = 0; at < element.begin;) {
    const size_t size =
        source_.read(at, piece, std::min<uint64_t>(sizeof piece, element.begin - at));
    if (!size) break;
    line += static_cast<int>(std::count(piece, piece + size, '\n'));
    at += size;
  }
  return std::to_string(line);
}

// Running
// ------------------------------------------------------------------------------------------------

char16_t Parser::UnitAt(int at) const {
  int here = 0, size = 0;
  const char* bytes = XML_GetInputContext(expat_, &here, &size);
  here += at * parsed_.encoding.UnitSize();
  // A position before expat's buffer yields 0, which matches none of the characters looked for.
  if (!bytes || here < 0) return 0;
  return parsed_.encoding.UnitAt({bytes, static_cast<size_t>(size)}, static_cast<size_t>(here));
}

// expat returns what it could not use yet with the next piece. The pieces grow with that; otherwise
// a long tag would be parsed again and again.
XML_Status Parser::ReadPiece(uint64_t& at) {
  constexpr uint64_t kPiece = 1 << 18, kMost = 1 << 29;
  // The bytes read but not yet used. In a tag that began at 0, 256 KB read leave 256 KB, then 512
  // KB, so each piece doubles what is there.
  const uint64_t left = at ? at - std::min(at, Here()) : 0;
  const int room = static_cast<int>(std::clamp(left, kPiece, kMost));
  void* buffer = XML_GetBuffer(expat_, room);
  if (!buffer) throw std::bad_alloc();
  const int size = static_cast<int>(source_.read(at, static_cast<char*>(buffer), room));
  at += size;
  // A short read marks the last piece. If the document fills its last piece exactly, an empty one
  // follows and ends it.
  return XML_ParseBuffer(expat_, size, size < room);
}

Parsed Parser::Run() {
  using namespace std::string_view_literals;
  // The zeros belong to the patterns, hence the sv literals. FF FE 00 00 would otherwise pass for
  // the mark of UTF-16.
  for (std::string_view wide : {"<\0\0\0"sv, "\0\0\0<"sv, "\xFF\xFE\0\0"sv, "\0\0\xFE\xFF"sv})
    if (first_ == wide) throw ParseError("The encoding UTF-32 is not known");
  uint64_t at = 0;
  XML_ParsingStatus status;
  do {
    const bool isGood = ReadPiece(at) == XML_STATUS_OK;
    // Checked before expat's status, which after a stop says no more than that parsing was
    // aborted.
    if (!failure_.empty()) throw ParseError(failure_);
    if (!isGood)
      throw ParseError(Place(XML_GetCurrentLineNumber(expat_), XML_GetCurrentColumnNumber(expat_)) +
                       Explain(XML_GetErrorCode(expat_)));
    XML_GetParsingStatus(expat_, &status);
  } while (!status.finalBuffer);
  // Gives the tree away, so Run works once per parser.
  return std::move(parsed_);
}

}  // namespace

Parsed Parse(const Source& source) {
  return Parser(source).Run();
}

}  // namespace vlt::xml
