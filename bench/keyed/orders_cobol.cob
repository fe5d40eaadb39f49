      *> The task of orders.bas in an indexed COBOL file, used by one program alone.
       IDENTIFICATION DIVISION.
       PROGRAM-ID. ORDERS.
       ENVIRONMENT DIVISION.
       INPUT-OUTPUT SECTION.
       FILE-CONTROL.
           SELECT ORDERS-FILE ASSIGN TO "orders.idx"
               ORGANIZATION IS INDEXED
               ACCESS MODE IS DYNAMIC
               LOCK MODE IS EXCLUSIVE
               RECORD KEY IS ORDER-KEY.
       DATA DIVISION.
       FILE SECTION.
       FD  ORDERS-FILE.
       01  ORDER-RECORD.
           05  ORDER-KEY PIC 9(9).
           05  ORDER-DATA PIC X(100).
       WORKING-STORAGE SECTION.
       01  N PIC 9(18) COMP-5.
       01  I PIC 9(9) COMP-5.
       PROCEDURE DIVISION.
       MAIN-PARAGRAPH.
           OPEN OUTPUT ORDERS-FILE
           MOVE ALL "x" TO ORDER-DATA
           MOVE 1 TO N
           PERFORM VARYING I FROM 1 BY 1 UNTIL I > 200000
               COMPUTE N = FUNCTION MOD(N * 54321, 200003)
               MOVE N TO ORDER-KEY
               WRITE ORDER-RECORD
           END-PERFORM
           DISPLAY "write"
           CLOSE ORDERS-FILE
           OPEN INPUT ORDERS-FILE
           MOVE 1 TO N
           PERFORM VARYING I FROM 1 BY 1 UNTIL I > 200000
               COMPUTE N = FUNCTION MOD(N * 54321, 200003)
               MOVE N TO ORDER-KEY
               READ ORDERS-FILE KEY IS ORDER-KEY
           END-PERFORM
           DISPLAY "read by key"
           CLOSE ORDERS-FILE
           OPEN INPUT ORDERS-FILE
           PERFORM VARYING I FROM 1 BY 1 UNTIL I > 200000
               READ ORDERS-FILE NEXT RECORD
           END-PERFORM
           DISPLAY "read in order"
           CLOSE ORDERS-FILE
           STOP RUN.
