// CHART: numbers as a picture that can be clicked.
#pragma once

#include "controls/kinds/chart/scene.h"
#include "controls/kinds/list_control.h"

namespace vlt::gui {

struct ChartRequest : ListRequest {
  Element element;  // of FIND and WRITE
};

class ChartControl : public ListControl {
 public:
  ChartControl(Controls& owner, const ControlKind& kind, const ListRequest& request);

  using ListControl::Do;
  void Do(ChartRequest& request) override;
  Chart chart;
  Element current;      // what properties mean
  char behindSet;       // ends the numbers of a set
  int selectIndex = 0;  // kept for programs alone
  void Changed() { isStale_ = true, MarkStale(); }
  const Scene& scene();  // as it is now
  // Error::Component for a font that there is not; without a name it is the chart's own again.
  void SetFont(std::string_view text);

  bool Take(const ui::Event& event) override;
  bool CanHaveFocus() const override { return false; }
  void ShowChanges() override;
  ui::ControlView* view() override { return view_.get(); }

  void Read(ListRequest&) override { Fail(Error::NotAllowed); }
  void Write(const ListRequest&) override { Fail(Error::NotAllowed); }

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void PlaceViews(Box place) override {
    view_->Place(place);
    Changed();
  }

 private:
  std::optional<Font> FontOf(std::string_view text) const;
  Sheet SheetNow() const;
  char Point() const { return owner_.arithmetic->localText ? owner_.arithmetic->point : '.'; }

  std::unique_ptr<ui::DrawnView> view_;
  Sheet sheet_;
  Scene scene_;
  bool isStale_ = true;
  int clicked_ = 0;  // the set
};

}  // namespace vlt::gui
