! Messages and month names in another language, created as the manual describes it.
SHELL WAIT "mkdir sources made; cp -r $VLT_ROOT/library sources; cp -r $VLT_BUILD/library there"
SHELL WAIT "sed -i s/March/März/ sources/library/messages.txt; $VLT_BUILD/tools/library/make_library sources made there"
SHELL WAIT "$VLT_BUILD/vltwin -L:there date" ! => 1. März 2027
