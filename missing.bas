OPEN (1)"none"
