! examples/shop.bas, as browsers and other clients use it.
! commas
! beside: "$VLT_BUILD/vltwin" "$VLT_ROOT/examples/shop.bas" -ARG $PORT
SHELL WAIT "python3 browser.py"
! => 400 Please choose an article and enter 1 to 9999 pieces and your name. Back
! => 403 403 Forbidden
! => 200 Log in
! => 303
! => 200 Imported articles: 3Not imported: LAMP Lamp ask usNot imported: SET Set 2.000Back
! => 200 Imported articles: 2Back
! => 200 Thank you, &#321;ukasz Müller &lt;b&gt;. This is order 1: 12 Flügelmutter, 1.56. More
! => 200 Orders1&#321;ukasz Müller &lt;b&gt;NUT121.56Price list Import
! => 413
! => still open
OPEN (1)"articles"; READ (1,KEY="KEY")*,NAME$,PRICE; PRINT NAME$,PRICE  ! => Sestihran 1.5
READ (1,KEY="SAW")*,*,PRICE; PRINT PRICE                               ! =>  12.05
! Another program has locked an article: customers still see it, and a new price is refused. The stock stays the same.
WRITE (1)"NUT","Wing nut",.13,500; EXTRACT (1,KEY="NUT")*
ASK$="curl -s -m 20 http://localhost:"+ENV("PORT")
SHELL WAIT ASK$+"/ | grep -c 'Wing nut, 0.13'"                         ! => 1
SHELL WAIT ASK$+"/login -d 'password=%8Arouby%26bolts' -c cookies -o /dev/null"
UPLOAD$="printf 'code;name;price\nNUT;Nut;0,14\nSAW;Saw;13\n' | "+ASK$+"/prices -b cookies -F list=@- | sed 's/.*<p>\(.*\)<p>.*/\1/'; echo"
SHELL WAIT UPLOAD$                     ! => Imported articles: 1<br>Not imported: NUT Nut 0,14
READ (1,KEY="SAW")*; SHELL WAIT UPLOAD$ ! => Imported articles: 2
READ (1,KEY="NUT")*,*,PRICE,STOCK; PRINT PRICE,STOCK                   ! =>  0.14 500
SHELL WAIT ASK$+"'/?from=letter' | grep -c 'Wing nut\|Nut, 0.14'"      ! => 1
! With an empty password, every visitor could log in as the office.
SHELL WAIT "mkdir none; cd none; echo >password; ""$VLT_BUILD/vltwin"" ""$VLT_ROOT/examples/shop.bas""; echo $?"
! => The first line of the file "password" is empty
! => 1
