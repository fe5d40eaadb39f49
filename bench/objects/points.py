class Point:
    def __init__(self):
        self.x = self.y = 0

    def sum(self):
        return self.x + self.y


for i in range(1, 100001):
    p = Point()
    p.x = i
    p.y = 1
    s = p.sum()
    del p
print(s)
