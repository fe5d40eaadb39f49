// Base of lists, list views and trees: numbered items, and rows through which the user moves. Items count
// from 1, as in programs; visible rows from 0.
#pragma once

#include "controls/kinds/letter_search.h"
#include "controls/kinds/list_control.h"

namespace vlt::gui {

inline constexpr char kNothingIsChosen[] = "Nothing is selected in this list";

class ItemControl : public ListControl, protected ui::Rows {
 public:
  using ListControl::ListControl;

  virtual int count() const = 0;
  virtual std::string TextOf(int item) const = 0;  // throws Error::NoRecord
  virtual void SetItemText(int item, std::string_view text) = 0;

  virtual int ItemInRow(int row) const { return row + 1; }

  virtual bool TakesSeveral() const { return false; }
  virtual int ChosenCount() const = 0;
  virtual int Chosen(int index = 1) const = 0;  // the first, second ... chosen item; 0: none
  virtual void Choose(int item, bool on = true) = 0;
  virtual void ChooseNone() = 0;

  int item = 0;         // the item to which 'ItemText refers
  int selectIndex = 0;  // index of the chosen item that 'SelectItem returns
  int droppedOn = 0;

  std::string ItemText(int item) override { return TextOf(item); }
  void Do(ListRequest& request) override;
  void ObserveEvent(const ui::Event& event) override;
  bool HandleEvent(const ui::Event& event) override;
  void FocusLost() override { search_.End(); }
  void OnContextMenu(const ui::Event& click) override;
  void ShowChanges() override;
  void AllowDrag() override;
  void ShowLook() override;
  ui::ControlView* view() override { return rows_.get(); }
  void ShowRowsLook();

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  virtual void ShowItems() = 0;  // together with their columns
  virtual ui::RowsLook LookOfRows() const;
  // Takes the items of a LOAD of the whole list from the request. Each item ends with the last character of
  // the text.
  std::vector<std::string> TakeItems(ListRequest& request);

  // Throws Error::NoRecord, with a message that explains it for a list.
  [[noreturn]] void FailWithoutChoice() const;
  // The item that a program wants to choose.
  [[noreturn]] void FailWithoutItem(std::string_view text) const;

  int PictureHeight() const override;
  virtual int CurrentRow() const = 0;  // -1: none
  // Effect of moving to a row on the selection.
  enum class Choice {
    kAlone,
    kTurned,  // toggles this row and keeps the others
    kUpTo,    // selects all rows from the start of the selection to this one
    kNotYet,  // selects nothing: the user continues from this row
  };
  virtual void MoveTo(int row, Choice choice) = 0;
  virtual std::string LabelOf(int row) const = 0;  // text in which typed letters are searched
  virtual bool TakeKey(const ui::Event& event);
  // The user can change items with keys that are reported at once.
  virtual bool ChangesItems() const { return false; }
  virtual bool TakeText(std::string_view typed);
  virtual bool TakeSpace() { return false; }  // returns false if the space is an ordinary character

  // Returns the index of a picture in pictures_, and loads it if necessary. Returns -1 if it can't be loaded.
  int PictureNamed(std::string_view name);
  struct NamedPicture {
    std::string name;
    Picture picture;
  };
  std::vector<NamedPicture> pictures_;

  std::unique_ptr<ui::RowsView> rows_;
  static constexpr int kNotShown = -2;
  // The row to which the list was last scrolled; the user may have scrolled since.
  int shownRow_ = kNotShown;

 private:
  LetterSearch search_;
};

}  // namespace vlt::gui
