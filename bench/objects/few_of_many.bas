! Calls a method that uses few variables, in a program that has many.
DEF CLASS "Order"
PROPERTY Net,Tax
METHOD Load() LOADS
METHOD Due(DISCOUNT) DUES
END_DEF
O=NEW("Order"); O'Load()
FOR I=1 TO 200000
S=O'Due(I)
NEXT I
PRINT S
END
LOADS: FOR I=1 TO 100; EXECUTE "V"+STR(I)+"=1; T"+STR(I)+"$=""text"""; NEXT I
Net=100; Tax=19
RETURN 0
DUES: ENTER DISCOUNT
RETURN Net+Tax-DISCOUNT
