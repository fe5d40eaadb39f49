/*
 * Carries out the CHART statement and keeps the control behind it. ChartStatement parses a whole
 * statement into a ChartRequest, passes it on, and stores results afterwards; ChartControl::Do
 * then reads or changes the chart. Changes end in Changed(), which marks the layout as stale, so
 * that scene() lays the chart out again when it is next needed. ShowChanges draws that scene and
 * HandleEvent looks up clicks in it, which lets a later READ return the clicked set.
 */
#include "controls/kinds/chart/chart_control.h"

#include "base/characters.h"
#include "controls/kinds/kinds.h"
#include "controls/remote_controls.h"
#include "controls/statements.h"
#include "drawing/font_text.h"
#include "terminal/forms.h"

namespace vlt::gui {

ChartControl::ChartControl(Controls& owner, const ControlKind& k, const ListRequest& request)
    : ListControl(owner, k, request), behindSet(owner.separator) {
  separator = request.separator.value_or(',');
  // The two separators must differ, or the end of a set would look like the end of a number. If
  // both are ',', behindSet becomes '\0'; if both are '\0', it becomes '\n'.
  if (separator == behindSet) behindSet = behindSet ? '\0' : '\n';
  chart.SetKind(request.format);
}

void ChartControl::NewView(ui::ControlMaker& maker, Box place) {
  view_ = maker.NewDrawn(place);
  if (!view_) Fail(Error::NotAvailable);
  view_->TakeNoKeys();
  Changed();
}

// --- Appearance ---

std::optional<Font> ChartControl::FontOf(std::string_view text) const {
  const ui::System* system = owner_.terminal().forms()->system();
  const ui::Desktop desktop = system ? system->desktop() : ui::Desktop();
  // An empty text yields the menu font without any parsing, so FontOf("") always has a value.
  // SheetNow relies on this when it dereferences the result.
  if (text.empty()) return desktop.menuFont;
  const std::optional<FontRequest> wish = ParseFontText(text);
  if (!wish) return std::nullopt;
  return MakeFont(*wish,
                  {.lineHeight = owner_.terminal().forms()->LetterHeightOf(*window),
                   .usual = desktop.fixedFont,
                   .system = desktop.menuFont,
                   .menu = desktop.menuFont},
                  desktop.menuFont);
}

void ChartControl::SetFont(std::string_view text) {
  const std::optional<Font> font = FontOf(text);
  // Failing before the loop leaves all texts as they were if the font is invalid.
  if (!font) Fail(Error::Component);
  // This can be null. The loop then changes nothing, unless current stands for all texts.
  ChartText* named = chart.PartOf(current);
  for (ChartText& part : chart.texts)
    if (current.IsAll() || &part == named) part.fontText = text, part.font = font;
}

// On a dark desktop the chart is dark, unless the program has chosen any of its colours, which were made for
// white.
Sheet ChartControl::SheetNow() const {
  const Box place = PlaceInPoints();
  Forms& forms = *owner_.terminal().forms();
  const ui::System* system = forms.system();
  const bool isDark = system && system->desktop().isDark && !colours.behind && !chart.HasOwnLook();
  const Rgb usual = isDark ? system->desktop().field : kWhite;
  return {.size = {place.width, place.height},
          .font = FontOf(font).value_or(*FontOf("")),
          .ground = colours.behind.value_or(usual),
          .wall = usual,
          .growth = forms.growth(),
          .point = Point()};
}

const Scene& ChartControl::scene() {
  Sheet sheet = SheetNow();
  // The exchange comes first so that the flag is cleared whatever the sheets say. Comparing the
  // sheets catches a new size, font or ground, but a change to the chart itself is noticed only if
  // somebody has called Changed().
  if (!std::exchange(isStale_, false) && sheet == sheet_) return scene_;
  sheet_ = std::move(sheet);
  scene_ = LayOut(chart, sheet_, view_->pane().canvas());
  return scene_;
}

void ChartControl::ShowChanges() {
  ui::Pane& pane = view_->pane();
  Draw(scene(), chart, sheet_, pane.canvas());
  if (!HasOption('B')) {
    constexpr Rgb kBorder = {128, 128, 128};
    // sheet_ matches the drawing here because scene() has just updated it.
    pane.canvas().Shape({.box = {0, 0, sheet_.size.width, sheet_.size.height}}, {.colour = kBorder},
                        {});
  }
  const std::string& title = chart.texts[ChartText::kTitle].text;
  view_->SetSpoken(spokenName.empty() ? title : spokenName, message.empty() ? tip : message);
}

// --- The user's actions ---

bool ChartControl::HandleEvent(const ui::Event& event) {
  if (event.kind == ui::Event::kRescaled) ShowChanges();
  // Anything but the left button ends here. Keys are returned as not handled, all other events as
  // handled.
  if (event.code != ui::kLeftButton) return event.kind != ui::Event::kKey;
  // The press decides between click and double click, but the place of the release decides the
  // set. Pressing on set 1 and releasing on set 2 therefore reports set 2.
  if (event.kind == ui::Event::kPress) nextCode_ = event.twice ? kDoubleClicked : kClicked;
  if (event.kind == ui::Event::kRelease && nextCode_) {
    clicked_ = SetAt(scene_, {event.x, event.y});
    Report();
  }
  return true;
}

// --- The statement ---

void ChartControl::Do(ChartRequest& request) {
  if (request.verb == Token::Read) {
    request.foundNumber = Number(clicked_);
    request.code = TakeCode();
    return;
  }
  if (DoAsAnyControl(request)) return;  // the chart may have been destroyed
  const Element element = request.element;
  if (request.verb == Token::Find || request.verb == Token::Write) {
    // Properties refer to the element of the last FIND or WRITE. It is stored before the check, so
    // it stays current even if the check fails.
    current = element;
    const bool meansNumber =
        request.verb == Token::Find ? request.wantsNumber : request.value.has_value();
    if (!(meansNumber ? element.IsValue() : element.IsText())) Fail(Error::Range);
  }
  switch (request.verb) {
    case Token::Find:
      if (request.wantsNumber)
        request.foundNumber = FromDouble(*owner_.arithmetic, chart.At(element));
      else
        request.found = chart.TextOf(element);
      // Nothing has changed, so FIND returns before Changed() and the layout stays valid.
      return;
    case Token::Write:
      // Exactly one of value and text must be set: the text is dereferenced without a check if
      // there is no value.
      if (request.value)
        chart.Write(element, ToDouble(*request.value));
      else
        chart.SetText(element, *request.text);
      break;
    case Token::Load:
      if (!request.text->empty() && IsDigit(request.text->back())) {
        if (owner_.interpreter)
          Advise(*owner_.interpreter, Error::Component,
                 "The last character ends each set, so it can't be a digit: \"12,18|\"");
        Fail(Error::Component);
      }
      if (!chart.Load(*request.text, separator, behindSet, Point())) {
        if (owner_.interpreter)
          Advise(*owner_.interpreter, Error::Component,
                 std::string("A name can't contain the separator \"") + separator +
                     "\": choose another one with SEP=");
        Fail(Error::Component);
      }
      // The new numbers may have no such element, so current returns to its default.
      current = {};
      break;
    case Token::Clear:
      chart.ClearNumbers();
      current = {};
      break;
    case Token::Delete:
      chart.ClearAll();
      break;
    default:
      Fail(Error::NoObject);
  }
  Changed();
}

namespace {

constexpr Token kVerbs[] = {Token::Clear,  Token::Delete, Token::Remove, Token::Disable,
                            Token::Enable, Token::Show,   Token::Hide,   Token::Load,
                            Token::Find,   Token::Read,   Token::Write};

void ChartStatement(Interpreter& in, Cursor& c) {
  Controls& controls = ControlsInWindow(in, "A chart");
  ChartRequest request;
  request.kind = kChart;
  // Testing for None first makes sure that no second verb is consumed once one has been accepted.
  for (Token verb : kVerbs)
    if (request.verb == Token::None && c.Accept(verb)) request.verb = verb;
  request.number = ReadNumber(c);
  const bool finds = request.verb == Token::Find, reads = request.verb == Token::Read;
  if (request.verb == Token::None) ReadNewList(c, controls, request);
  if (finds || request.verb == Token::Write) {
    c.Expect(Token::Comma);
    request.element.set = c.Integer();
    c.Expect(Token::Comma);
    request.element.point = c.Integer();
  }
  if (request.verb == Token::Load) {
    c.Expect(Token::Comma);
    request.text = c.Text();
  } else if (request.verb == Token::Write) {
    ReadWritten(c, request);
  }
  std::optional<Place> target, code;
  if (finds || reads) {
    c.Expect(Token::Comma);
    target = c.Target();
    if (c.Accept(Token::Comma)) code = c.Target();
    // The type of the target decides what FIND looks up: a number for a numeric target, otherwise
    // a text.
    request.wantsNumber = !target->IsText();
  }
  c.ErrClause();

  // Both targets have been parsed by now but are filled only after this call, so a request that
  // fails leaves them untouched.
  controls.Do(request);
  if (code) Store(in, *code, std::string_view(&request.code, 1));
  if (target)
    Store(
        in, *target,
        request.foundNumber ? Value(*request.foundNumber) : Value(std::string_view(request.found)));
}

}  // namespace

void AddCharts(Kinds& kinds) {
  kinds.push_back({kChart, "CHART", 0x0800, MakeControl<ChartControl, ChartRequest>});
}

void RegisterChartStatement(HandlerTables& t) {
  t.Set(Token::Chart, ChartStatement);
}

}  // namespace vlt::gui
