// Making and opening "key]" files.
#pragma once

#include "keyed/keyed_file.h"

namespace vlt {

void CreateKey1(File& file, const KeyedDefinition& definition, uint32_t stamp);
std::shared_ptr<OpenKeyedFile> OpenKey1(File& file, const KeyedHost& host, BlockCache& cache);

}  // namespace vlt
