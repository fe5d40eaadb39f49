class Point:
    def __init__(self, x, y):
        self.x = x
        self.y = y


for i in range(1, 300001):
    p = Point(i, 1)
    s = p.x + p.y
    del p
print(s)
