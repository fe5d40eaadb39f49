! The desktop opens a document by the name that it has there, however the program writes it.
SHELL WAIT "PATH=$PWD:$PATH "+ARG(0)+" opens"
! => Price List.pdf
! => -new.pdf
! => Price List.pdf#prices
