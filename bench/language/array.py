a = [[0] * 301 for _ in range(301)]
for r in range(50):
    for i in range(300):
        for j in range(300):
            a[i][j] = a[i][j] + i * j
print(a[299][299])
