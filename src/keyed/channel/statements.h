// Declarations that the files of this folder share.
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

// Returns the channel that a statement's clause names. Raises `otherwise` if it is of another kind.
KeyedChannel& KeyedChannelOf(Interpreter& in, Error otherwise);

// Returns the format of new files: from OPT=, or else from the parameter KF.
KeyedFormat FormatFor(Interpreter& in, std::string_view options);

// Reads one key as programs define it, [..]+[..], and appends it to the definition.
void ReadKeyDefinition(Interpreter& in, Cursor& c, KeyedDefinition& definition);
void MakeKeyedFile(Interpreter& in, std::string_view name, const KeyedDefinition& definition);

}  // namespace vlt
