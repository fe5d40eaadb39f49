! Random errors, and objects that are dropped or emptied: programs keep the variables that they had.
! beside: python3 against_model.py
! beside => as the model says
END
