// The formats by their headers, and what all of them share at opening.
#pragma once

#include "keyed/keyed_file.h"

namespace vlt {

// Writes an empty file as defined.
void CreateByFormat(File& file, const KeyedDefinition& definition, uint32_t stamp);

// Error::FileType when it is none of ours.
std::shared_ptr<OpenKeyedFile> OpenByFormat(File& file, const KeyedHost& host, BlockCache& cache);

// Without a file: only the keys, the separator and the packing of the definition count.
std::shared_ptr<OpenKeyedFile> MakeInMemory(const KeyedDefinition& definition, BlockCache& cache);

// The trees of its keys, by the definition that it has now.
void DefineTrees(OpenKeyedFile& file);

}  // namespace vlt
