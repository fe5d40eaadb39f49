! Each prefix has its own SQL dialect.
! databases: postgresql
OPEN (9)"[odb]test;;"; WRITE RECORD (9)"create table cust(id varchar(6) primary key, ""order"" integer)"
OPEN (1)"[db2]test;public.cust;KEY=id"
WRITE (1)"A1",1; PRINT KEF(1)                    ! => A1
PRINT KEN(1)  ! => SELECT id,"order" FROM public.cust ORDER BY id FETCH FIRST 1 ROWS ONLY
READ (1,KEY="A1"); PRINT ORDER                   ! =>  1
PURGE (1); PRINT KEN(1)                          ! => DELETE FROM public.cust
OPEN (2)"[oci]test;public.cust;KEY=id"
A$=KEF(2,ERR=*NEXT)
PRINT KEN(2)  ! => SELECT  * FROM (SELECT id,"order" FROM public.cust ORDER BY id) WHERE ROWNUM <= 1
PRINT SYSTEM_INFO(200),SYSTEM_INFO(201),SYSTEM_INFO(202)  ! =>  1 1 1
OPEN (3)"[oci]test;public.cust"; PRINT SYSTEM_INFO(202),SYSTEM_INFO(203)  ! =>  2 1
