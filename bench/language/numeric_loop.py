a = 0
for i in range(1, 3000001):
    a = a + i * 2 - 1
    if a > 1000000:
        a = a - 1000000
print("ok" if a > 0 else "")
