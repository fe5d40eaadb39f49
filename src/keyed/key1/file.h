// Making and opening "key]" files.
#pragma once

#include "keyed/keyed_file.h"

namespace vlt {

// Records in blocks of this size can keep their places when they grow (Key1Header::KeepPlaces).
bool CanKeepPlaces(const KeyedDefinition& definition, uint32_t blockSize);

// Of a new file, with the room for the records that are expected.
uint64_t ExpectedSize(const KeyedDefinition& definition, uint32_t blockSize);

void CreateKey1(File& file, const KeyedDefinition& definition, uint32_t stamp);
std::shared_ptr<OpenKeyedFile> OpenKey1(File& file, const KeyedHost& host, BlockCache& cache);

}  // namespace vlt
