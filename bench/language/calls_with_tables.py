def tables():
    a, b = [0] * 20001, [0] * 20001
    a[20000] = 1


for i in range(1, 2001):
    tables()
print(i + 1)
