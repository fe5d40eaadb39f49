/*
 * Keeps the drawings of a window so that parts of it can be repainted. The member painter_ stays
 * at the end of the current group and measures new drawings with the tools in force there, while
 * Draw makes a painter of its own and replays the tools of each visible group from the start.
 * Whatever leaves painter_ with the tools of another group must finish with Select. Items cache
 * their boxes, which Move recomputes, and the findings of their last drawing, which Move forgets.
 */
#include "drawing/drawing_list.h"

#include <algorithm>
#include <array>
#include <ranges>

#include "base/error.h"
#include "base/text.h"
#include "drawing/mnemonic_data.h"
#include "drawing/window_mnemonics.h"

namespace vlt {

Box DrawingList::Group::Bounds() const {
  Box box;
  for (const Item& item : items) box = box.Around(item.bounds);
  return box;
}

Box DrawingList::Add(Drawing drawing) {
  Box changed;
  if (const auto* picture = std::get_if<PictureDrawing>(&drawing.what)) {
    changed = RemovePicture(*picture);
    if (picture->picture.IsEmpty()) return changed;
  }
  const Box bounds = painter_.Bounds(drawing), inked = painter_.Inked(drawing);
  const Box covered = painter_.Covered(drawing);
  if (drawing.IsTool()) painter_.Draw(drawing);
  // Comes before the new item is stored, or a drawing that covers its own ink would be deleted at
  // once.
  if (!covered.IsEmpty()) RemoveCovered(covered);
  groups_[current_].items.push_back({std::move(drawing), bounds, inked});
  return changed.Around(bounds);
}

// Programs update a clock by drawing over it, so drawings that are completely covered are deleted,
// and so are pens, brushes and fonts with which nothing is drawn. If there is a flood, everything
// stays: it may end at lines that something else covers.
void DrawingList::RemoveCovered(Box covered) {
  const bool hasFlood = std::ranges::any_of(groups_, [](const Group& group) {
    return std::ranges::any_of(group.items, [](const Item& item) {
      return std::holds_alternative<FloodDrawing>(item.drawing.what);
    });
  });
  if (hasFlood) return;
  std::vector<Item>& items = groups_[current_].items;
  const size_t gone = std::erase_if(items, [&](const Item& item) {
    // An item is covered if the common part is the whole of its inked box: ink from 10 to 20 under
    // a cover from 0 to 100 goes, ink from 90 to 110 stays.
    return !item.drawing.IsTool() && !item.inked.IsEmpty() &&
           covered.Common(item.inked) == item.inked;
  });
  if (gone == 0) return;
  // By kind: true if the next tool of that kind comes before anything is drawn.
  std::array<bool, Drawing::kTools> isReplaced{};
  std::vector<Item> left;
  // Goes backwards, because the use of a tool depends on what follows it. With pen A, pen B and a
  // line, the line clears the marks, B is kept and sets its mark, and A is dropped. The last tool
  // of a kind stays even if nothing follows, since the next drawing will use it.
  for (Item& item : std::views::reverse(items)) {
    const size_t kind = item.drawing.what.index();
    if (!item.drawing.IsTool()) {
      isReplaced = {};
    } else if (isReplaced[kind]) {
      continue;
    } else {
      // A font without a name continues with the face before it.
      const auto* font = std::get_if<FontRequest>(&item.drawing.what);
      isReplaced[kind] = !font || !font->face.empty();
    }
    left.push_back(std::move(item));
  }
  std::ranges::reverse(left);
  items = std::move(left);
}

Box DrawingList::RemovePicture(const PictureDrawing& like) {
  Box changed;
  std::erase_if(groups_[current_].items, [&](const Item& item) {
    const auto* picture = std::get_if<PictureDrawing>(&item.drawing.what);
    if (!picture || picture->from != like.from || picture->to != like.to) return false;
    changed = changed.Around(item.bounds);
    return true;
  });
  return changed;
}

Box DrawingList::RenewPictures(const std::function<Picture(std::string_view page)>& drawn) {
  Box changed;
  for (Group& group : groups_) {
    for (Item& item : group.items) {
      auto* picture = std::get_if<PictureDrawing>(&item.drawing.what);
      if (!picture || !picture->name.starts_with('#')) continue;
      Picture now = drawn(picture->name);
      if (now.IsEmpty() || now.pixels == picture->picture.pixels) continue;
      picture->picture = std::move(now);
      changed = changed.Around(item.bounds);
    }
  }
  return changed;
}

void DrawingList::Select(size_t group) {
  current_ = group;
  painter_.Reset();
  // Replaying the tools restores the pen, brush and font at the end of the group. Without this,
  // the next drawing would be measured with the tools of the group selected before.
  for (const Item& item : groups_[group].items)
    if (item.drawing.IsTool()) painter_.Draw(item.drawing);
}

Box DrawingList::ChangeGroup(std::string_view bytes) {
  using namespace window_mnemonic;
  MnemonicData data(bytes);
  const int operation = data.Byte();
  const std::string_view name = data.CountedText();
  if (data.missing || data.left() > 0) Fail(Error::Position);

  // Starts after the first group, so the unnamed one is never found and an empty name leads to
  // end().
  const auto found = std::find_if(groups_.begin() + 1, groups_.end(), [name](const Group& group) {
    return EqualIgnoringCase(group.name, name);
  });
  // Kept as an index because push_back may invalidate `found`. For an unknown name it equals the
  // old number of groups, which is where the new one lands: with 3 groups, place is 3.
  const size_t place = static_cast<size_t>(found - groups_.begin());
  if (operation == kSelectGroup) {
    if (!name.empty() && found == groups_.end()) groups_.push_back({.name = std::string(name)});
    Select(name.empty() ? 0 : place);
    return {};
  }
  if (found == groups_.end()) {
    if (operation == kDeleteGroup && !name.empty()) return {};
    Fail(Error::Position);
  }
  const Box changed = found->Bounds();
  if (operation == kDeleteGroup) {
    groups_.erase(found);
    // If an earlier group goes, the current one moves down, say from 3 to 2, and painter_ still
    // matches it. Only deleting the current group itself calls for a new selection.
    if (current_ == place)
      Select(0);
    else if (current_ > place)
      --current_;
  } else if (operation == kHideGroup || operation == kShowGroup) {
    found->isHidden = operation == kHideGroup;
  }
  return changed;
}

Box DrawingList::Clear() {
  Box changed;
  for (const Group& group : groups_) changed = changed.Around(group.Bounds());
  // One unnamed group must remain, since current_ has to refer to an existing group.
  groups_.assign(1, {});
  Select(0);
  return changed;
}

void DrawingList::Move(const DrawingPlace& place) {
  place_ = place;
  painter_ = Painter(place);
  for (Group& group : groups_) {
    painter_.Reset();
    for (Item& item : group.items) {
      // The boxes depend on the tools before the item in its group, so those are drawn along the
      // way.
      item.bounds = painter_.Bounds(item.drawing);
      item.inked = painter_.Inked(item.drawing);
      item.isOnOwnGround.reset();
      item.flooded.reset();
      if (item.drawing.IsTool()) painter_.Draw(item.drawing);
    }
  }
  // The loop has left painter_ with the tools of the last group.
  Select(current_);
}

bool DrawingList::HasFloodIn(Box region) const {
  constexpr int kEdge = 2;  // the width of the line that stops the flood
  return std::ranges::any_of(groups_, [&](const Group& group) {
    return !group.isHidden && std::ranges::any_of(group.items, [&](const Item& item) {
      if (!std::holds_alternative<FloodDrawing>(item.drawing.what)) return false;
      // Not drawn since it was added or moved, so its reach is unknown and counts as everywhere.
      if (!item.flooded) return true;
      const Box& box = *item.flooded;
      const Box reached{box.x - kEdge, box.y - kEdge, box.width + 2 * kEdge,
                        box.height + 2 * kEdge};
      return !reached.Common(region).IsEmpty();
    });
  });
}

void DrawingList::Draw(Box region) {
  Painter painter(place_);
  painter.KeepInside(region);
  for (Group& group : groups_) {
    if (group.isHidden) continue;
    painter.Reset();
    for (Item& item : group.items) {
      // Tools apply wherever the region lies, as later drawings inside it may need them.
      if (item.drawing.IsTool()) {
        painter.Draw(item.drawing);
        continue;
      }
      const bool isFlood = std::holds_alternative<FloodDrawing>(item.drawing.what);
      const Box& place = isFlood && item.flooded ? *item.flooded : item.bounds;
      if (!region.IsEmpty() && place.Common(region).IsEmpty()) continue;
      // A partial repaint keeps the last answer, because the rest of the drawing covers its ground.
      if (!item.isOnOwnGround || region.IsEmpty() || region.Common(item.inked) == item.inked)
        item.isOnOwnGround = painter.IsOnOwnGround(item.inked);
      const Box flooded = painter.Draw(item.drawing, *item.isOnOwnGround);
      if (isFlood) item.flooded = flooded;
    }
  }
  painter.KeepInside({});
}

}  // namespace vlt
