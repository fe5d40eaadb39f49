with open("lines", "w") as f:
    for i in range(1, 1000001):
        f.write("customer" + "|" + str(i) + "|\n")
print("ok")
