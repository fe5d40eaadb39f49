// What lists, list views and trees share: items that have numbers, and rows among which people move. Items
// count from 1, as in programs, the rows in view from 0.
#pragma once

#include "controls/kinds/letter_search.h"
#include "controls/kinds/list_control.h"

namespace vlt::gui {

inline constexpr char kNothingIsChosen[] = "Nothing is chosen in this list";

class ItemControl : public ListControl, protected ui::Rows {
 public:
  using ListControl::ListControl;

  virtual int count() const = 0;
  virtual std::string TextOf(int item) const = 0;  // Error::NoRecord
  virtual void SetItemText(int item, std::string_view text) = 0;

  virtual int ItemInRow(int row) const { return row + 1; }

  virtual bool TakesSeveral() const { return false; }
  virtual int ChosenCount() const = 0;
  virtual int Chosen(int index = 1) const = 0;  // the first, second ... one; 0: none
  virtual void Choose(int item, bool on = true) = 0;
  virtual void ChooseNone() = 0;

  int item = 0;         // the one that 'ItemText means
  int selectIndex = 0;  // which of the chosen ones 'SelectItem tells
  int droppedOn = 0;

  std::string ItemText(int item) override { return TextOf(item); }
  void Do(ListRequest& request) override;
  void Note(const ui::Event& event) override;
  bool Take(const ui::Event& event) override;
  void FocusLost() override { search_.End(); }
  void MenuWished(const ui::Event& click) override;
  void ShowChanges() override;
  void AllowDrag() override;
  void ShowLook() override;
  ui::ControlView* view() override { return rows_.get(); }
  void ShowRowsLook();

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  virtual void ShowItems() = 0;  // with their columns
  virtual ui::RowsLook LookOfRows() const;
  // The items of a LOAD of the whole list, out of the request. The text's last character stands behind each.
  std::vector<std::string> TakeItems(ListRequest& request);

  // Error::NoRecord, with a text that says what it means in a list.
  [[noreturn]] void FailWithoutChoice() const;
  [[noreturn]] void FailWithoutItem(std::string_view text) const;  // that a program wants to choose

  int PictureHeight() const override;
  virtual int CurrentRow() const = 0;  // -1: none
  // What becomes of the others, where several can be chosen, and of the row itself.
  enum class Choice {
    kAlone,
    kTurned,  // it is chosen when it was not, and the others stay
    kUpTo,    // it and all rows from where the choice was begun
    kNotYet,  // somebody goes on from there
  };
  virtual void MoveTo(int row, Choice choice) = 0;
  virtual std::string LabelOf(int row) const = 0;  // by which typed letters find it
  virtual bool TakeKey(const ui::Event& event);
  virtual bool ChangesItems() const { return false; }  // people do, by keys that are told at once
  virtual bool TakeText(std::string_view typed);
  virtual bool TakeSpace() { return false; }  // false where it is a letter like others

  // Its place among the pictures of this control; -1 when there is none of that name.
  int PictureNamed(std::string_view name);
  struct NamedPicture {
    std::string name;
    Picture picture;
  };
  std::vector<NamedPicture> pictures_;

  std::unique_ptr<ui::RowsView> rows_;
  static constexpr int kNotShown = -2;
  int shownRow_ = kNotShown;  // the one that was brought into view; people may have scrolled since

 private:
  LetterSearch search_;
};

}  // namespace vlt::gui
