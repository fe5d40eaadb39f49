s = 0
def add():
    global s
    s = s + i
for i in range(1, 1500001):
    add()
print(s)
