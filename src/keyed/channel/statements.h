// What the files of this folder share.
#pragma once

#include "core/interpreter.h"
#include "keyed/definition.h"

namespace vlt {

void RegisterKeyedCreation(Interpreter& in);
void RegisterKeyStatements(Interpreter& in);
void RegisterDescribedFiles(Interpreter& in);
void RegisterKeyedTransactions(Interpreter& in);
void RegisterKeyedPasswords(Interpreter& in);

class KeyedChannel;

// The channel that a statement's clause names; the error otherwise when it is of another kind.
KeyedChannel& KeyedChannelOf(Interpreter& in, Error otherwise);

// The format of new files, by OPT= or else by the parameter KF.
KeyedFormat FormatFor(Interpreter& in, std::string_view options);

// One key as programs define it, [..]+[..], behind those that are there already.
void ReadKeyDefinition(Interpreter& in, Cursor& c, KeyedDefinition& definition);
void MakeKeyedFile(Interpreter& in, std::string_view name, const KeyedDefinition& definition);

}  // namespace vlt
