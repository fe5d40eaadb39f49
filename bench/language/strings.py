n = p = 0
for r in range(30):
    a = ""
    for i in range(1, 8001):
        a = a + "abcde"
        if a[i - 1:i] == "c":
            n = n + 1
    for i in range(200):
        p = p + a.find("x") + 1
print(len(a), n, p)
