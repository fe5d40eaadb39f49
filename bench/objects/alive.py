class Point:
    def __init__(self):
        self.x = 0
        self.y = 0


points = [None] * 99001
for i in range(1, 99001):
    p = Point()
    p.x = i
    points[i] = p
s = 0
for i in range(1, 99001):
    p = points[i]
    s += p.x
    points[i] = None
print(s)
