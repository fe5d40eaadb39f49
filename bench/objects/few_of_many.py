class Order:
    def load(self):
        for i in range(1, 101):
            exec(f"v{i} = 1; t{i} = 'text'")
        self.net, self.tax = 100, 19

    def due(self, discount):
        return self.net + self.tax - discount


o = Order()
o.load()
for i in range(1, 200001):
    s = o.due(i)
print(s)
