! The desktop opens a document by its real name, whichever form of the name the program uses.
SHELL WAIT "PATH=$PWD:$PATH $VLT_BUILD/vltwin opens"
! => Price List.pdf
! => -new.pdf
! => Price List.pdf#prices
