! Whatever fails, goes or is emptied: programs keep the variables that they had.
! beside: python3 against_model.py
! beside => as the model says
END
