"""The tasks of orders.bas with Python's database clients: orders.py sqlite|postgresql|mariadb PLACE ROWS"""
import sys

system, place, rows = sys.argv[1], sys.argv[2], int(sys.argv[3])
if system == "sqlite":
    import sqlite3
    connection, mark = sqlite3.connect(place, isolation_level=None), "?"
elif system == "postgresql":
    import psycopg2
    connection, mark = psycopg2.connect(host=place, user="tester", dbname="bench"), "%s"
    connection.autocommit = True
else:
    import MySQLdb
    connection, mark = MySQLdb.connect(unix_socket=place, user="root", db="bench"), "%s"
    connection.autocommit(True)
cursor = connection.cursor()
by_key = f"SELECT id,customer,item,pieces,price FROM orders WHERE id = {mark}"
cursor.execute(by_key, (1,))
cursor.fetchone()
print("start", flush=True)

n = 1
for _ in range(rows):
    n = n * 54321 % 1000003
    cursor.execute(by_key, (n % 1000000 + 1,))
    number, customer, item, pieces, price = cursor.fetchone()
print("by key", flush=True)

# The usual query for the next row.
for _ in range(rows):
    n = n * 54321 % 1000003
    cursor.execute(by_key, (n % 999999 + 1,))
    row = cursor.fetchone()
    cursor.execute(f"SELECT id,customer,item,pieces,price FROM orders WHERE id > {mark} ORDER BY id LIMIT 1", (row[0],))
    row = cursor.fetchone()
print("and the next", flush=True)

cursor.execute(f"SELECT id,customer,item,pieces,price FROM orders WHERE id > 1 ORDER BY id LIMIT {rows * 10}")
while row := cursor.fetchone():
    number, customer, item, pieces, price = row
print("in order", flush=True)

for i in range(1, rows + 1):
    cursor.execute(f"INSERT INTO fresh (id,customer,item,pieces,price) VALUES ({','.join([mark] * 5)})",
                   (i, "C00017", "A-100", 5, 12.5))
print("new", flush=True)
