! The shop among the examples, as browsers and others ask it.
! commas
! beside: "$VLT_BUILD/vltwin" "$VLT_ROOT/examples/shop.bas" -ARG $PORT
SHELL WAIT "python3 browser.py"
! => 400 Please choose an article, up to 9999 pieces, and tell your name. Back
! => 403 403 Forbidden
! => 200 Log in
! => 303
! => 200 3 articles are taken in.Not taken: LAMP Lamp ask usBack
! => 200 2 articles are taken in.Back
! => 200 Thank you, &#321;ukasz Müller &lt;b&gt;. This is order 1: 12 Flügelmutter, 1.56. More
! => 200 Orders1&#321;ukasz Müller &lt;b&gt;NUT121.56Price list Take it in
! => 413
! => still open
OPEN (1)"articles"; READ (1,KEY="KEY")*,NAME$,PRICE; PRINT NAME$,PRICE  ! => Sestihran 1.5
READ (1,KEY="SAW")*,*,PRICE; PRINT PRICE                               ! =>  12.05
