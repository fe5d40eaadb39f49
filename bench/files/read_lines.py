with open("lines", "w") as f:
    for i in range(1, 1000001):
        f.write("customer" + "|" + str(i) + "|\n")
with open("lines") as f:
    for line in f:
        a, n, _ = line.split("|")
        s = int(n)
print(s)
