for r in range(10):
    a = [0]
    for i in range(1, 100001):
        a.append(0)
        a[i] = a[i - 1] + i
print(a[100000])
