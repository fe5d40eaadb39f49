f = [0] * 200001
for r in range(5):
    c = 0
    for i in range(2, 200001):
        f[i] = 1
    for i in range(2, 200001):
        if f[i] == 0:
            continue
        c = c + 1
        j = i + i
        while j <= 200000:
            f[j] = 0
            j = j + i
print(c)
