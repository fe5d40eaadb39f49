! A vlt.ini in a folder that others can write sets how numbers are read, but not which programs run. The vlt.ini in which
! windows save their settings doesn't replace it.
SHELL WAIT "mkdir -p firm varlenta/windows; chmod 777 firm; printf '[WindowFrame]\nCaption=Mine\n' >varlenta/windows/vlt.ini"
SHELL WAIT "cd firm; printf '[Config]\nCommandline=evil -DP=44 -!D -FT -DR=/\nLibrary=/evil\n' >vlt.ini; chmod 644 vlt.ini"
SHELL WAIT "cd firm; cp ../own .; XDG_CONFIG_HOME=$PWD/.. $VLT_BUILD/vltwin own 2>said" ! => 1,50 0 1
SHELL WAIT "grep -c 'other users may have written' firm/said" ! => 1
