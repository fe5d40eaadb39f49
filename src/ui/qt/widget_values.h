// Between the values of programs and those of widgets.
#pragma once

#include <QMetaEnum>
#include <QVariant>
#include <string>

#include "ui/component.h"

namespace vlt::ui::qt {

Variant FromQt(const QVariant& value);  // Empty for what programs have nothing for
bool ToQt(const Variant& value, QMetaType type, QVariant& converted);
bool ToEnumeration(const Variant& value, const QMetaEnum& names, QVariant& converted);
std::string TypeLetter(QMetaType type);  // see ComponentValue

}  // namespace vlt::ui::qt
