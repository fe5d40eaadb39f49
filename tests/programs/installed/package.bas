! The Debian package, unpacked into a folder, contains all that programs, PDF files and windows need.
SHELL WAIT "$VLT_ROOT/tools/package . >made && dpkg-deb -x varlenta_*.deb there"
SHELL WAIT "apt-get install -s --no-install-recommends ./varlenta_*.deb 2>/dev/null | grep -c '^Inst varlenta '" ! => 1
SHELL WAIT "there/usr/bin/vltwin $VLT_ROOT/examples/hello.bas"                 ! => Hello, world
SHELL WAIT "there/usr/bin/vltwin page -ARG made; pdftotext page.pdf - | head -n 1; rm page.pdf begun" ! => Printed
SHELL WAIT "VLTTERM=window VLTUSER=/dev/null QT_QPA_PLATFORM=offscreen there/usr/bin/vltwin window" ! => shown
SHELL WAIT "cat there/usr/share/applications/*.desktop | grep -cE '^MimeType|%[fFuU]'" ! => 0

! An update while programs run: they continue with the old version, also if they are embedded in another program.
SHELL "there/usr/bin/vltwin page -ARG updated; touch ended"
SHELL WAIT "cc $(readlink -f $VLT_BUILD | sed -n ""s/.*sanitize$/-fsanitize=address,undefined/p"") -I$VLT_ROOT/src/embed embedded.c -o embedded there/usr/lib/varlenta/libvltwin.so"
SHELL "LD_LIBRARY_PATH=there/usr/lib/varlenta ./embedded >inside.txt; touch inside.ended"
SHELL WAIT "until test -e begun -a -e inside; do sleep .02; done; for L in there/usr/lib/varlenta/*.so; do echo new >new; mv new $L; done"
SHELL WAIT "touch updated; until test -e ended -a -e inside.ended; do sleep .02; done; pdftotext page.pdf - | head -n 1" ! => Printed
SHELL WAIT "cat inside.txt" ! => Printed
