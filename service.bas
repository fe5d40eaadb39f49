SERIAL "out"; OPEN LOCK (1)"out"; PRINT (1)"ready"
INPUT A$
