/*
 * Converts the state of a widget to XML text and back. WriteState writes one element for each
 * property whose type is in kTypes and whose value can become text. ReadState runs a Reader over
 * the XML: at each element below the root, Start notes name and type, Text collects the content,
 * and End converts it and stores the property. Both directions use the same table, so a number
 * that is written is also understood.
 */
#include "vltocx64/state_file.h"

#include <cstdlib>

#include "base/encoding.h"
#include "base/text.h"
#include "vltocx64/interface_description.h"
#include "vltocx64/xml_walk.h"

namespace vlt::ocx {
namespace {

constexpr std::string_view kPropertyPrefix = "P_";

// Each type and each number occurs once, so the loops over this table add a property at most once.
// Values of a type without a row, such as kObject, are not saved.
constexpr struct {
  VariantType type;
  int number;
} kTypes[] = {
    {VariantType::kShort, 2},  {VariantType::kInteger, 3},  {VariantType::kSingle, 4},
    {VariantType::kDouble, 5}, {VariantType::kCurrency, 6}, {VariantType::kDate, 7},
    {VariantType::kText, 8},   {VariantType::kBoolean, 11}, {VariantType::kDecimal, 14},
    {VariantType::kByte, 17},  {VariantType::kLong, 20},
};

class Reader : private XmlWalk {
 public:
  WidgetState Read(std::string_view xml) {
    // Broken XML fails in Walk; a root with another name, or without a CLSID, leaves the type
    // empty. The result is moved out, so a Reader serves for one text.
    if (!Walk(xml) || state_.type.empty())
      throw Failure{kWrongVariant, "This is not a saved widget"};
    return std::move(state_);
  }

 private:
  static std::string Attribute(const char** attributes, std::string_view name) {
    // Expat passes names and values in turn and ends the list with a null pointer.
    for (; *attributes; attributes += 2)
      if (EqualIgnoringCase(attributes[0], name)) return FromUtf8(attributes[1]);
    return {};
  }

  void Start(std::string_view name, const char** attributes) override {
    // Drops the line breaks between elements, which would otherwise count as text of the next
    // property.
    text_.clear();
    if (depth_ == 1 && EqualIgnoringCase(name, "Object"))
      state_.type = Attribute(attributes, "CLSID");
    if (depth_ != 2) return;
    name_ = BeginsIgnoringCase(name, kPropertyPrefix) ? name.substr(kPropertyPrefix.size()) : "";
    // A missing or unreadable number becomes 0, which no row has, so End leaves the property out.
    type_ = std::atoi(Attribute(attributes, "VT").c_str());
  }

  // Expat may deliver the text of one element in several pieces.
  void Text(std::string_view text) override { text_ += text; }

  void End() override {
    if (depth_ != 2 || name_.empty()) return;
    Variant value = Variant::TextFromUtf8(text_);
    for (const auto& row : kTypes)
      if (row.number == type_ && ChangeType(value, row.type))
        state_.properties.emplace_back(name_, value);
  }

  WidgetState state_;
  int type_ = 0;
  std::string name_, text_;
};

}  // namespace

WidgetState ReadState(std::string_view xml) {
  return Reader().Read(xml);
}

std::string StateFileName(std::string_view name) {
  // Without a dot, rfind returns npos, which substr would reject; the name's size gives an empty
  // ending instead. "form" becomes "form.xml", "form.v2" becomes "form.v2.xml", and "form.XML"
  // stays.
  const size_t dot = std::min(name.rfind('.'), name.size());
  const bool isNamed = BeginsIgnoringCase(name.substr(dot), ".xml");
  return std::string(name) + (isNamed ? "" : ".xml");
}

std::string WriteState(const WidgetState& state) {
  std::string xml = "<Object CLSID=\"" + EscapeXml(state.type) + "\">\r\n";
  for (const auto& [name, value] : state.properties) {
    const std::optional<Variant> text = ToText(value);
    for (const auto& row : kTypes) {
      if (row.type != value.type || !text) continue;
      const std::string element = std::string(kPropertyPrefix) + name;
      xml += "<" + element + " VT=\"" + std::to_string(row.number) + "\"";
      xml += text->text.empty() ? "/>" : ">" + EscapeXml(Utf8Of(*text)) + "</" + element + ">";
      xml += "\r\n";
    }
  }
  return xml + "</Object>\r\n";
}

}  // namespace vlt::ocx
