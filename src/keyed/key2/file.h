// Creates and opens "ky2]" files.
#pragma once

#include "keyed/keyed_file.h"

namespace vlt {

void CreateKey2(File& file, const KeyedDefinition& definition, uint32_t stamp);
std::shared_ptr<OpenKeyedFile> OpenKey2(File& file, const KeyedHost& host, BlockCache& cache);

}  // namespace vlt
