! Where nothing opens documents, About names the reference in a box, and the form keeps what was typed.
SHELL WAIT "VLTTERM=window VLTUSER=steps QT_QPA_PLATFORM=offscreen PATH= $VLT_BUILD/vltwin form"
OPEN (1)"Ann"; PRINT "stored"        ! => stored
