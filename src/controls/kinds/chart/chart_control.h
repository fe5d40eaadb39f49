// CHART: displays numbers as a chart whose parts can be clicked.
#pragma once

#include "controls/kinds/chart/scene.h"
#include "controls/kinds/list_control.h"

namespace vlt::gui {

struct ChartRequest : ListRequest {
  Element element;  // for FIND and WRITE
};

class ChartControl : public ListControl {
 public:
  ChartControl(Controls& owner, const ControlKind& kind, const ListRequest& request);

  using ListControl::Do;
  void Do(ChartRequest& request) override;
  Chart chart;
  Element current;      // the element to which properties refer
  char behindSet;       // separator of the sets in a string of numbers
  int selectIndex = 0;  // only stored for programs
  void Changed() { isStale_ = true, MarkStale(); }
  const Scene& scene();  // updated if necessary
  // Throws Error::Component for an invalid font. An empty name restores the chart's own font.
  void SetFont(std::string_view text);

  bool HandleEvent(const ui::Event& event) override;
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
  int clicked_ = 0;  // number of the clicked set
};

}  // namespace vlt::gui
