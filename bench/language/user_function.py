def tax(price, rate):
    return price * rate


s = 0
for i in range(1, 2000001):
    s = s + tax(i, 2)
print(s)
