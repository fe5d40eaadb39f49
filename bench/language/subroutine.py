s = 0
def add():
    global s
    s = i
for i in range(1, 3000001):
    add()
print(s)
