! A damaged font file doesn't prevent a report from being printed.
SHELL WAIT "python3 damage.py; for i in 1 2 3 4; do VLTPDFFONTDIR=$PWD/$i $VLT_BUILD/vltwin prints; pdftotext page.pdf - | grep Invoice; rm page.pdf; done"
! => Invoice
! => Invoice
! => Invoice
! => Invoice
