! The desktop opens a document by the name that it has there, however the program writes it.
SHELL WAIT "PATH=$PWD:$PATH $VLT_BUILD/vltwin opens"
! => Price List.pdf
! => -new.pdf
! => Price List.pdf#prices
