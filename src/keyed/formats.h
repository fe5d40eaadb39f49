// Tells the formats apart by their headers, and does what all of them need when a file is opened.
#pragma once

#include "keyed/keyed_file.h"

namespace vlt {

// Writes an empty file as defined.
void CreateByFormat(File& file, const KeyedDefinition& definition, uint32_t stamp);

// Throws Error::FileType if the file has none of these formats.
std::shared_ptr<OpenKeyedFile> OpenByFormat(File& file, const KeyedHost& host, BlockCache& cache);

// Makes a file in memory. Of the definition, only the keys, the separator and the packing count.
std::shared_ptr<OpenKeyedFile> MakeInMemory(const KeyedDefinition& definition, BlockCache& cache);

// Sets up the trees of the file's keys, as its definition has them now.
void DefineTrees(OpenKeyedFile& file);

}  // namespace vlt
