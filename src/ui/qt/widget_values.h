// Converts between the values of programs and those of Qt widgets.
#pragma once

#include <QMetaEnum>
#include <QVariant>
#include <string>

#include "ui/component.h"

namespace vlt::ui::qt {

Variant FromQt(const QVariant& value);  // Returns Empty for types that programs don't have.
bool ToQt(const Variant& value, QMetaType type, QVariant& converted);
bool ToEnumeration(const Variant& value, const QMetaEnum& names, QVariant& converted);
std::string TypeLetter(QMetaType type);  // type in the notation of ComponentValue

}  // namespace vlt::ui::qt
