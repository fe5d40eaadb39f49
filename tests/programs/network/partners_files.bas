! Random programs do the same on a partner's keyed file as on one of their own.
! beside: mkdir public; exec "$VLT_BUILD/vltwin" "-A:[tcp];$PORT" public
OPEN (1,TIM=20)"[tcp]127.0.0.1;"+ENV("PORT"); CLOSE (1)
SERIAL "public/text"; OPEN LOCK (1)"public/text"; PRINT (1)"one and twenty"; PRINT (1)"words"; CLOSE (1)
SHELL WAIT "python3 programs.py"                            ! => 40 of 40 did the same
