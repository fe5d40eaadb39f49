! If no program can open documents, About shows the path of the reference in a box, and the form keeps its values.
SHELL WAIT "VLTTERM=window VLTUSER=steps QT_QPA_PLATFORM=offscreen PATH= $VLT_BUILD/vltwin form"
OPEN (1)"Ann"; PRINT "stored"        ! => stored
