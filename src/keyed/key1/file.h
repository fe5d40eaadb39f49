// Creates and opens "key]" files.
#pragma once

#include "keyed/keyed_file.h"

namespace vlt {

// Returns true if records in blocks of this size can keep their addresses when they grow (Key1Header::KeepPlaces).
bool CanKeepPlaces(const KeyedDefinition& definition, uint32_t blockSize);

// Returns the size of a new file, with room for the expected records.
uint64_t ExpectedSize(const KeyedDefinition& definition, uint32_t blockSize);

void CreateKey1(File& file, const KeyedDefinition& definition, uint32_t stamp);
std::shared_ptr<OpenKeyedFile> OpenKey1(File& file, const KeyedHost& host, BlockCache& cache);

}  // namespace vlt
