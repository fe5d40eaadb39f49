! Links that a colleague has created lead other users only to files that the colleague could open.
! root
SHELL WAIT "./make_links >place"; OPEN (1)"place"; READ RECORD (1)PLACE$; CLOSE (1)
CHDIR PLACE$; DEF OBJECT X,"*XML"
SHELL WAIT "tar c private readable | cksum >before"

DIM T$[1:20]
T$[1]="OPEN (1)""@.list""; READ (1)A$"
T$[2]="OPEN LOCK (1)""@.folder/list""; WRITE (1)""x"""
T$[3]="OPEN PURGE (1)""@.list""; PRINT (1)""x"""
T$[4]="REFILE ""@.folder/list"""
T$[5]="SERIAL ""@.folder/new"""
T$[6]="ERASE ""@.folder/old"""
T$[7]="ERASE ""@.folder/empty"""
T$[8]="RENAME ""@.folder/moved"" TO ""taken@"""
T$[9]="RENAME ""here"" TO ""@.folder/back"""
T$[10]="DIRECTORY ""@.folder/made"""
T$[11]="SAVE ""@.list"""
T$[12]="OPEN (1)""*pdf*;FILE=@.folder/a.pdf""; PRINT (1)""x"""
T$[13]="E=13*(X'CREATE(""@.folder/a.xml"",""DOC_ROOT=a"")<>1)"
T$[14]="OPEN LOCK (1)""@.link""; WRITE (1)""x"""
T$[15]="SAVE ""@.link"""
T$[16]="OPEN (1)""@.device""; PRINT (1)""x"""
T$[17]="OPEN (1)""@.short""; PRINT (1)""x"""
T$[18]="OPEN (1)""[odb];;CONNECT={Driver=SQLite3;Database=@.folder/a.db}""; WRITE RECORD (1)""create table t(a)"""
T$[19]="OPEN (1)""*pdf*;FILE=@.list""; PRINT (1)""x"""
T$[20]="CHDIR ""@.folder"""

SIDE$="private"; GOSUB TRY
! => 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13
SIDE$="readable"; GOSUB TRY
! => 0 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13 13
SIDE$="shared"; GOSUB TRY
! => 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0
CHDIR PLACE$
SHELL WAIT "tar c private readable | cksum | cmp - before && ls -m shared/folder"
! => a.db, a.pdf, a.xml, back, device.pdf, list, made, new, short.pdf
SHELL WAIT "rm -r "+PLACE$
END

TRY: FOR I=1 TO 20
  E=0; SERIAL "here",ERR=*PROCEED
  EXECUTE REPLACE(T$[I],"@",SIDE$),ERR=REFUSED
  GOTO DONE
  REFUSED: E=ERR
  DONE: CLOSE (1,ERR=*PROCEED); PRINT STR(E)+" ",
NEXT I
PRINT
RETURN
